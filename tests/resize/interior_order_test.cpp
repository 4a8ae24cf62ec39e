// The order in which each pass of each build adds its products, to the last bit.
#include <cmath>
#include <string>

#include "tests/resize/interior_call.h"

namespace vantrel::interior_test {
namespace {

// An order names the terms by digits and adds from left to right, brackets first: "(01)(23)".
template <class Real>
Real add(const char*& order, const std::vector<Real>& terms) {
  // Starting from 0 changes no sum except one made of negative zeros, which comes out as +0. The
  // last test deals with that.
  Real sum = 0;
  while (*order && *order != ')') {
    const char symbol = *order++;
    // A nested call moves the shared order pointer up to its closing bracket, and the next line
    // steps over it. "(01)(23)" thus becomes (t0 + t1) + (t2 + t3). A digit without a term throws.
    sum += symbol == '(' ? add(order, terms) : terms.at(symbol - '0');
    order += symbol == '(';
  }
  return sum;
}

// One term for each source pixel under the taps; taps that fall on the same one add their weights first.
template <class Real>
double weightedSum(const char* order, const Format& format, const Axis& axis, int32_t i, const Numbers& samples) {
  std::vector<Real> terms;
  Real weight = 0;
  for (int32_t k = 0; k < format.taps(); ++k) {
    const auto pixel = [&](int32_t tap) {
      return std::clamp(axis.pixels[i] - format.tapsBefore() + tap, 0, axis.srcSize - 1);
    };
    weight += Real(axis.weights[i * format.taps() + k]);
    // The weight is carried on to the next tap, so edges yield fewer terms. Six taps at pixel 0
    // fall on 0, 0, 0, 1, 2, 3, which leaves four terms, as in the order "0(123)".
    if (k + 1 < format.taps() && pixel(k + 1) == pixel(k)) continue;
    terms.push_back(weight * Real(samples[pixel(k)]));
    weight = 0;
  }
  return add(order, terms);
}

Numbers randomNumbers(size_t count) {
  Numbers numbers(count);
  // Fractions of mixed sign round differently in different orders, which is what makes an order
  // visible.
  for (double& number : numbers) number = RandomReal(-1, 1);
  return numbers;
}

enum Direction { Across, Down };

struct OrderCase {
  // Names of tables, separated by spaces and searched as text.
  std::string builds;
  Format format;
  std::vector<const char*> orders;  // one for each position along the axis
  size_t xWeightsOffset = 0;
  int32_t before = 0;
};

// Filters along one axis, with the other one's weights set to pass their pixel through.
void expectOrdersOnce(const Table& table, Direction direction, const OrderCase& test) {
  const Format& format = test.format;
  const int32_t count = int32_t(test.orders.size()), taps = format.taps();
  // Lanczos3Alt handles taps beyond the edges itself, so its source has just one pixel for each
  // position, plus those before. The other families need taps - 1 more pixels so that no tap
  // leaves the source.
  const bool toEdges = format.family == Lanczos3Alt;
  Axis filtered = {count + (toEdges ? test.before : taps - 1), {}, randomNumbers(count * taps), test.before};
  for (int32_t i = 0; i < count; ++i) filtered.pixels.push_back(i + (toEdges ? test.before : format.tapsBefore()));
  // A single position whose own pixel has weight 1 and the rest 0, so this axis adds no rounding
  // of its own.
  Axis through = {taps, {format.tapsBefore()}, Numbers(taps)};
  through.weights[format.tapsBefore()] = 1;

  Call call = {.format = format,
               .x = direction == Across ? filtered : through,
               .y = direction == Across ? through : filtered,
               .xWeightsOffset = test.xWeightsOffset};
  const Numbers samples = randomNumbers(filtered.srcSize);
  for (int32_t y = 0; y < call.y.srcSize; ++y) {
    for (int32_t i = 0; i < call.x.srcSize * format.stride; ++i) {
      // Samples vary along the filtered axis alone, and the channels of a pixel are equal, so
      // checking the first channel is enough.
      call.src.push_back(samples[direction == Across ? i / format.stride : y]);
    }
  }
  const Numbers actual = call.run(table);
  // The reference has to add in the precision the function works in, or its last bits would
  // differ.
  const auto sum = format.type == Resize_64f ? weightedSum<double> : weightedSum<float>;
  for (int32_t i = 0; i < count; ++i) {
    ASSERT_EQ(actual[i * format.stride], sum(test.orders[i], format, filtered, i, samples))
        << table.name << " entry " << format.entry() << ", position " << i << ", " << test.orders[i];
  }
}

void expectOrders(Direction direction, const std::vector<OrderCase>& cases) {
  for (const OrderCase& test : cases) {
    for (const Table* table : RunnableTables()) {
      if (test.builds.find(table->name) == std::string::npos) continue;
      // Two orders can agree by chance on one set of numbers, hence the repeats. The macro is
      // needed because a failed ASSERT leaves just the helper, not this loop.
      for (int round = 0; round < 40; ++round) ASSERT_NO_FATAL_FAILURE(expectOrdersOnce(*table, direction, test));
    }
  }
}

// kAll does not include Plain; a case that covers it has to name it.
constexpr auto kSse = "Sse2 Ssse3 Sse41", kAll = "Sse2 Ssse3 Sse41 Avx";
constexpr auto kPairs4 = "(01)(23)", kEvenOdd4 = "(02)(13)";
constexpr auto kPairs6 = "(01)(23)(45)", kEvenOdd6 = "(024)(135)", kOuterFirst = "(042)(153)";

// The position along the row can decide the order. Six float weights take 24 bytes, so positions 0
// and 1 start 0 and 8 bytes past a multiple of 16; with an offset of 8 it is the other way round,
// and in the kSse rows of one-channel Lanczos3 floats their two orders swap.
TEST(ResizeInteriorOrder, RowPasses) {
  const std::vector<OrderCase> cases = {
      {kSse, {Cubic, Resize_32f, 4, 4}, {"(03)(12)"}},
      {"Avx", {Cubic, Resize_32f, 4, 4}, {kEvenOdd4}},
      {kAll, {Cubic, Resize_32f, 3, 3}, {"(03)(12)"}},
      {kAll, {Cubic, Resize_32f}, {kPairs4, kPairs4, kPairs4, kPairs4, kEvenOdd4, kEvenOdd4}},
      {kAll, {Cubic, Resize_64f, 4, 4}, {"0123"}},
      {"Sse2", {Cubic, Resize_64f}, {kEvenOdd4, kEvenOdd4, kEvenOdd4}},
      {"Ssse3 Sse41 Avx", {Cubic, Resize_64f}, {kPairs4, kPairs4, kEvenOdd4}},
      {kSse, {Lanczos3, Resize_32f, 4, 4}, {kPairs6}},
      {"Avx", {Lanczos3, Resize_32f, 4, 4}, {kEvenOdd6}},
      {kAll, {Lanczos3, Resize_32f, 4, 3}, {kPairs6}},
      {kSse, {Lanczos3, Resize_32f}, {kOuterFirst, kEvenOdd6, kOuterFirst}},
      {kSse, {Lanczos3, Resize_32f}, {kEvenOdd6, kOuterFirst, kOuterFirst}, 8},
      {"Avx", {Lanczos3, Resize_32f}, {kPairs6, "(01)((23)(45))", kPairs6, "(01)((23)(45))", kEvenOdd6, kEvenOdd6}},
      {"Sse2 Ssse3 Sse41 Plain", {Lanczos3, Resize_64f, 3, 3}, {"012345"}},
      {"Avx", {Lanczos3, Resize_64f, 3, 3}, {kPairs6}},
      {kSse, {Lanczos3, Resize_64f}, {kEvenOdd6, kEvenOdd6, kEvenOdd6}},
      {"Avx", {Lanczos3, Resize_64f}, {"(04)(15)(23)", "(04)(15)(23)", kEvenOdd6}},
  };
  expectOrders(Across, cases);
}

// Six positions on six pixels have 4, 5, 6, 5, 4 and 3 distinct pixels under their taps, which is
// why the digits run out sooner near the ends. One pixel before moves the start along, so the
// first position already has five.
TEST(ResizeInteriorOrder, ColumnsAtTheEdges) {
  const std::vector<OrderCase> cases = {
      {kSse, {Lanczos3Alt, Resize_32f, 4, 4}, {"0(123)", "0(1234)", kPairs6, "4(3012)", "3(201)", "2(01)"}},
      {kSse, {Lanczos3Alt, Resize_32f}, {"0(1234)", kEvenOdd6, kOuterFirst, "4(0123)", "3(012)", "2(01)"}, 0, 1},
      {"Avx", {Lanczos3Alt, Resize_32f, 3, 3}, {"0(123)", "0((12)(34))", kPairs6, "4((01)(23))", "3(201)", "2(01)"}},
      {"Avx", {Lanczos3Alt, Resize_32f}, {kPairs4, "0((12)(34))", "(01)(23)45", "4((01)(23))", kPairs4, "2(01)"}},
  };
  expectOrders(Across, cases);
}

// The same check down the columns, where the weighted rows are added up. Each case has a single
// position.
TEST(ResizeInteriorOrder, CombinePasses) {
  const std::vector<OrderCase> cases = {
      {kAll, {Cubic, Resize_32f, 4, 4}, {kPairs4}},     {kAll, {Cubic, Resize_32f, 4, 3}, {kPairs4}},
      {kAll, {Cubic, Resize_64f, 4, 4}, {kPairs4}},     {kAll, {Cubic, Resize_64f, 4, 3}, {"0123"}},
      {kSse, {Lanczos3, Resize_32f, 4, 4}, {"012345"}}, {"Avx", {Lanczos3, Resize_32f, 4, 4}, {kPairs6}},
      {kAll, {Lanczos3, Resize_32f, 4, 3}, {"012345"}}, {kAll, {Lanczos3, Resize_64f, 4, 4}, {kPairs6}},
      {kAll, {Lanczos3, Resize_64f, 4, 3}, {"012345"}},
  };
  expectOrders(Down, cases);
}

// Every product is -0. Only a sum that starts from 0 loses the sign.
TEST(ResizeInteriorOrder, Lanczos3CombinesFloatsFromZeroExceptInAvx) {
  // Both axes have one position at pixel 2 with six weights of 1, so each product keeps the sign
  // of its -0 sample.
  const Axis axis = {6, {2}, Numbers(6, 1)};
  for (const Table* table : RunnableTables()) {
    const Numbers dst = Call{{Lanczos3, Resize_32f}, axis, axis, Numbers(36, -0.0)}.run(*table);
    // The sign needs its own check because 0 == -0 holds, so the comparisons above cannot see it.
    EXPECT_EQ(std::signbit(dst[0]), table == &kAvx || table == &kPlain) << table->name;
  }
}

}  // namespace
}  // namespace vantrel::interior_test
