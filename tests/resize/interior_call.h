// Calls an interior function on guarded memory. Tests give and get plain doubles, whatever the entry's formats are.
#pragma once

#include <algorithm>
#include <list>

#include "primitives/resize/interior/interior.h"
#include "primitives/resize/resize.h"
#include "tests/support/images.h"

namespace vantrel::interior_test {

using Numbers = std::vector<double>;

// The order carries meaning: Format compares families with <= to find their taps and whether they
// take fractions, and entry uses the value as an index.
enum Family { Nearest, LinearAlt, Linear, CubicNewton, Cubic, Lanczos3Alt, Lanczos3 };

struct Format {
  Family family;
  ResizeDataType type;
  // Both count values, not bytes. A stride of 4 with 3 channels steps over a fourth value that the
  // function does not process.
  int32_t stride = 1, channels = 1;

  int32_t taps() const { return family == Nearest ? 1 : family <= Linear ? 2 : family <= Cubic ? 4 : 6; }
  // Gives 0, 0, 1 and 2 for 1, 2, 4 and 6 taps: how far the first tap lies before the position's
  // own pixel.
  int32_t tapsBefore() const { return (taps() - 1) / 2; }
  // These families take one fraction for each position; the others take one weight for each tap.
  bool takesFractions() const { return family <= CubicNewton; }
  bool holdsIntegers() const { return type != Resize_32f && type != Resize_64f; }
  // Linear uses 16-bit weights for bytes alone, LinearAlt for all integer types.
  bool fixedPoint() const { return family == Linear ? type == Resize_8u : family == LinearAlt && holdsIntegers(); }

  // Spelled out in numbers, so that ResizeInteriorEntry is no part of what the tables are held against. -1 for none.
  int32_t entry() const {
    const bool one = channels == 1;
    if (family == Nearest) return type == Resize_64f ? 12 + channels / 2 : type + (one ? 4 : channels == 4 ? 8 : 0);
    // First entry of each family's block, and how many types it has. Nearest has returned by now,
    // so its zeros go unused.
    constexpr int32_t kBlock[] = {0, 15, 23, 33, 39, 49, 55}, kTypes[] = {0, 4, 5, 3, 5, 3, 5};
    if (type >= kTypes[family]) return -1;
    // Entries for several channels come first, then those for one, then doubles. Linear starts at
    // 23, so its doubles are 23 + 8 = 31 for one channel and 32 for more, right before CubicNewton
    // at 33.
    return kBlock[family] + (type == Resize_64f ? 8 + !one : type + one * std::min(kTypes[family], 4));
  }
};

struct Table {
  const char* name;
  ResizeInteriorFunction* const* entries;
};

// The order tests look these names up in their lists of builds and tell tables apart by address,
// so neither may be duplicated.
inline const Table kSse2{"Sse2", gResizeInteriorTable_Sse2}, kSsse3{"Ssse3", gResizeInteriorTable_Ssse3},
    kSse41{"Sse41", gResizeInteriorTable_Sse41}, kAvx{"Avx", gResizeInteriorTable_Avx},
    kPlain{"Plain", gResizeInteriorPlainTable};

// Sse2 and Plain are taken to run anywhere. The rest are asked about first, because an instruction
// the processor lacks would end the whole test program.
inline std::vector<const Table*> RunnableTables() {
  std::vector<const Table*> tables = {&kSse2, &kPlain};
  if (ProcessorRuns(Rules::Ssse3)) tables.push_back(&kSsse3);
  if (ProcessorRuns(Rules::Sse41)) tables.push_back(&kSse41);
  if (ProcessorRuns(Rules::Avx)) tables.push_back(&kAvx);
  return tables;
}

// The destination's columns or rows: for each its source pixel, and its fraction or its weights.
struct Axis {
  int32_t srcSize = 0;
  // One source pixel for each destination position, counted from the start of the stored source,
  // including those that lie before pixel 0.
  std::vector<int32_t> pixels;
  Numbers weights;
  int32_t before = 0;  // source pixels that Lanczos3Alt is told to lie before pixel 0; srcSize includes them

  int32_t size() const { return int32_t(pixels.size()); }
};

constexpr double kUnwritten = GuardedRows<>::kMark;

// A test fills in the fields and calls run, which picks the value type and the type of the
// weights. runAs then places each array in guarded memory, calls the table's entry and turns the
// destination back into doubles.
struct Call {
  Format format;
  Axis x, y;
  Numbers src = {};  // rows without gaps, the top one first
  RowLayout srcLayout = {}, dstLayout = {};
  size_t xWeightsOffset = 0;  // bytes past a multiple of 16

  // The destination, with kUnwritten where the function has left it alone.
  Numbers run(const Table& table) const {
    switch (format.type) {
      case Resize_8u: return runAs<uint8_t, float>(table);
      case Resize_16u: return runAs<uint16_t, float>(table);
      case Resize_16s: return runAs<int16_t, float>(table);
      case Resize_32f: return runAs<float, float>(table);
      default: return runAs<double, double>(table);
    }
  }

 private:
  using Blocks = std::list<GuardedBlock>;

  template <class T, class Items>
  static T* place(Blocks& blocks, const Items& items, size_t offset = 0) {
    // The blocks sit in a list because adding to it moves none of its elements, so pointers handed
    // out earlier stay valid.
    T* block = reinterpret_cast<T*>(blocks.emplace_back(items.size() * sizeof(T), offset).data());
    std::transform(items.begin(), items.end(), block, [](auto item) { return T(item); });
    return block;
  }

  template <class Real>
  const void* placeWeights(Blocks& blocks, const Axis& axis, bool pairs, size_t offset) const {
    // Weights that are not fixed point are stored as given, and pairs has no effect on them.
    if (!format.fixedPoint()) return place<Real>(blocks, axis.weights, offset);
    Numbers fixed;
    for (double fraction : axis.weights) {
      // A row pass reads both weights of a position: a fraction of 0.25 is stored as 12288 and
      // 4096. For the columns just the 4096 is stored.
      if (pairs) fixed.push_back(16384 * (1 - fraction));
      fixed.push_back(16384 * fraction);
    }
    return place<uint16_t>(blocks, fixed, offset);
  }

  static const int32_t* placeIndices(Blocks& blocks, const Axis& axis, int32_t origin, int32_t step) {
    std::vector<int32_t> indices;
    // Offsets count from the origin pixel, so pixels before it come out negative. Pixel 3 with
    // origin 1 and step 4 gives 8.
    for (int32_t pixel : axis.pixels) indices.push_back((pixel - origin) * step);
    return place<int32_t>(blocks, indices);
  }

  template <class T, class Real>
  Numbers runAs(const Table& table) const {
    // Owns the weights, indices and work rows, so it has to outlive the call below.
    Blocks blocks;
    const GuardedRows<T> source(x.srcSize * format.stride, y.srcSize, srcLayout);
    const GuardedRows<T> destination(x.size() * format.stride, y.size(), dstLayout);
    for (size_t i = 0; i < src.size(); ++i) source.row(i / source.width)[i % source.width] = T(src[i]);

    // Points at pixel 0 as the function sees it, with the before pixels lying at negative offsets.
    // srcWidth and srcHeight leave those out.
    ResizeInterior interior = {.pSrc = source.row(y.before) + x.before * format.stride,
                               .pDst = destination.row(0),
                               .srcStep = source.pitch,
                               .dstStep = destination.pitch,
                               .width = x.size(),
                               .height = y.size(),
                               .yIndex = placeIndices(blocks, y, y.before, source.pitch),
                               .xIndex = placeIndices(blocks, x, x.before, format.stride),
                               .yWeights = placeWeights<Real>(blocks, y, false, 0),
                               .xWeights = placeWeights<Real>(blocks, x, true, xWeightsOffset),
                               .stride = format.channels == 1 ? 0 : format.stride,
                               .channels = format.channels == 1 ? 0 : format.channels,
                               .leftCols = x.before,
                               .topRows = y.pixels[0],
                               .srcWidth = x.srcSize - x.before,
                               .srcHeight = y.srcSize - y.before};
    const size_t valueSize = format.fixedPoint() ? 2 : sizeof(Real);
    // One work row for each tap. The offset of a single value keeps the rows off 16-byte
    // boundaries, so a function that assumes alignment is caught.
    for (int32_t k = 0; k < format.taps(); ++k) {
      interior.workRows[k] = blocks.emplace_back(x.size() * format.channels * valueSize, valueSize).data();
    }
    // The format must have an entry: -1 would index before the table.
    table.entries[format.entry()](interior);
    const std::vector<T> result = destination.contents();
    return {result.begin(), result.end()};
  }
};

}  // namespace vantrel::interior_test
