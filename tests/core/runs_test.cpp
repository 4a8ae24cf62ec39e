// Vector operations and row utilities: every length around the vector sizes, at odd addresses, in every build.
#include "primitives/core/pixels.h"
#include "primitives/core/rows.h"
#include "primitives/core/vectors.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

using Bytes = std::vector<uint8_t>;

// Runs call(function, src, dst, n) on n items and compares byte i of dst with expected(src, old dst, i).
template <class Builds, class Call, class Expected>
void checkRuns(const Builds& builds, int srcItem, int dstItem, Call call, Expected expected) {
  // Lengths 1 to 70 cover runs shorter than a vector as well as several vectors with each kind of
  // remainder. The old contents are random too, so that `expected` can demand a byte that was left
  // alone.
  for (const auto& build : builds) {
    for (int n = 1; n <= 70; ++n) {
      const Bytes from = RandomBytes(n * srcItem), old = RandomBytes(n * dstItem);
      // The offsets follow n with different periods, so source and destination are rarely
      // misaligned alike, and dst meets all 16 offsets.
      const Guarded src(from, n % 5), dst(old, n % 16);
      call(build.call, src.data(), dst.data(), n);
      for (int i = 0; i < n * dstItem; ++i) {
        ASSERT_EQ(dst[i], expected(from, old, i)) << build.name << ", " << n << " items, byte " << i;
      }
    }
  }
}

const auto kDirect = [](auto function, const uint8_t* src, uint8_t* dst, int n) { function(src, dst, n); };
const auto kCopied = [](const Bytes& src, const Bytes&, int i) { return src[i]; };
// For fills: only the first `size` bytes of src matter, and byte i of the result repeats byte i %
// size.
auto repeated(int size) {
  return [=](const Bytes& src, const Bytes&, int i) { return src[i % size]; };
}

TEST(Vectors, FillZeroAndCopy) {
  // Fill values are passed as bits, also to the 32f and 64f fills, so any random pattern, even
  // that of a NaN, must come out unchanged.
  const auto fill32 = [](auto function, auto src, auto dst, int n) { function(load<uint32_t>(src), dst, n); };
  const auto fill64 = [](auto function, auto src, auto dst, int n) { function(load<uint64_t>(src), dst, n); };
  const auto fill128 = [](auto function, auto src, auto dst, int n) {
    function(load<uint64_t>(src), load<uint64_t>(src + 8), dst, n);
  };
  const auto zero = [](auto function, auto, auto dst, int n) { function(dst, n); };
  checkRuns(ALL_BUILDS(FillVector_32f), 4, 4, fill32, repeated(4));
  checkRuns(ALL_BUILDS(FillVector_32s), 4, 4, fill32, repeated(4));
  checkRuns(ALL_BUILDS(FillVector_64f), 8, 8, fill64, repeated(8));
  checkRuns(ALL_BUILDS(MemFill128), 16, 16, fill128, repeated(16));
  checkRuns(ALL_BUILDS(ZeroVector_8u), 1, 1, zero, [](auto...) { return 0; });
  checkRuns(ALL_BUILDS(ZeroVector_16s), 1, 2, zero, [](auto...) { return 0; });
  checkRuns(ALL_BUILDS(CopyVector_8u), 1, 1, kDirect, kCopied);
  checkRuns(ALL_BUILDS(CopyVector_32s), 4, 4, kDirect, kCopied);
  checkRuns(ALL_BUILDS(MoveVector_16s), 2, 2, kDirect, kCopied);
}

TEST(Vectors, MovesMayOverlap) {
  for (const auto& build : ALL_BUILDS(MoveVector_32s)) {
    std::vector<int32_t> run = {1, 2, 3, 4, 5};
    // Moving up by one needs the last item copied first; a plain forward loop would spread the 1
    // over the whole run. The result is 1, 1, 2, 3, 4, and the second call then moves 2, 3 down by
    // one.
    build.call(&run[0], &run[1], 4);
    build.call(&run[2], &run[1], 2);
    EXPECT_EQ(run, (std::vector{1, 2, 3, 3, 4})) << build.name;
  }
}

TEST(Vectors, MaximumAndMinimumAreUnsigned) {
  const auto extreme = [](int size, bool maximum) {
    return [=](const Bytes& src, const Bytes& old, int i) {
      // A 16-bit item is chosen as a whole: bytes 6 and 7 both look at the word at 6. Random bytes
      // often have their top bit set, so a signed comparison would be noticed. On a tie both sides
      // hold the same bytes.
      const auto item = [&](const Bytes& run) { return size == 1 ? run[i] : load<uint16_t>(&run[i & ~1]); };
      return (item(src) > item(old)) == maximum ? src[i] : old[i];
    };
  };
  checkRuns(ALL_BUILDS(MaxVectorInPlace_8u), 1, 1, kDirect, extreme(1, true));
  checkRuns(ALL_BUILDS(MinVectorInPlace_8u), 1, 1, kDirect, extreme(1, false));
  checkRuns(ALL_BUILDS(MemMaxInPlace_16u), 2, 2, kDirect, extreme(2, true));
  checkRuns(ALL_BUILDS(MemMinInPlace_16u), 2, 2, kDirect, extreme(2, false));
}

// With a null pointer and a zero count at once, the pointer decides the status. The calls that
// fail must leave `item` at 7; only the last one may write.
TEST(Vectors, CheckPointersBeforeTheCount) {
  int32_t item = 7;
  EXPECT_EQ(FillVector_32f_Sse2(0, nullptr, 0), StatusNullPointer);
  EXPECT_EQ(FillVector_32f_Sse2(0, &item, 0), StatusBadSize);
  EXPECT_EQ(ZeroVector_8u_Ssse3b(&item, -1), StatusBadSize);
  EXPECT_EQ(CopyVector_32s_X87(nullptr, &item, 0), StatusNullPointer);
  EXPECT_EQ(MaxVectorInPlace_8u_Sse2(&item, nullptr, 0), StatusNullPointer);
  EXPECT_EQ(item, 7);
  EXPECT_EQ(FillVector_32s_Sse2(0, &item, 1), StatusOk);
}

TEST(Rows, CopiesKeepWhatTheyShould) {
  // The color copies count samples, not pixels, hence 4 * n.
  const auto timesFour = [](auto function, auto src, auto dst, int n) { function(src, dst, 4 * n); };
  // The last argument takes both values in turn, and neither may change the bytes.
  const auto block = [](auto function, auto src, auto dst, int n) { function(src, dst, n, n % 2); };
  checkRuns(ALL_BUILDS(CopyBlock), 1, 1, block, kCopied);
  checkRuns(ALL_BUILDS(CopyColorBytes_8u_AC4), 4, 4, timesFour,
            [](auto& src, auto& old, int i) { return i % 4 < 3 ? src[i] : old[i]; });
  checkRuns(ALL_BUILDS(CopyColorWords_16u_AC4), 8, 8, timesFour,
            [](auto& src, auto& old, int i) { return i % 8 < 6 ? src[i] : old[i]; });
  // Byte k of the source becomes the first byte of pixel k, and the pixel's other three stay.
  // GatherBytesFromC4 goes the opposite way.
  checkRuns(ALL_BUILDS(SpreadBytesToC4), 1, 4, kDirect,
            [](auto& src, auto& old, int i) { return i % 4 ? old[i] : src[i / 4]; });
  checkRuns(ALL_BUILDS(GatherBytesFromC4), 4, 1, kDirect, [](auto& src, auto&, int i) { return src[4 * i]; });
}

TEST(Rows, ACountBelowOneWritesNothing) {
  const Bytes src = RandomBytes(64), old = RandomBytes(64);
  for (const auto& build : ALL_BUILDS(CopyColorBytes_8u_AC4)) {
    for (const int count : {0, -4, -20}) {
      Bytes dst = old;
      // Both pointers start in the middle, so that even 20 bytes written backwards would land
      // inside `dst` and be seen.
      build.call(&src[32], &dst[32], count);
      EXPECT_EQ(dst, old) << build.name << ", count " << count;
    }
  }
}

TEST(Rows, FillsRepeatTheElement) {
  for (const auto& [builds, size] : {std::pair{ALL_BUILDS(FillPattern16), 1},
                                     {ALL_BUILDS(FillElements2), 2},
                                     {ALL_BUILDS(FillElements3), 3},
                                     {ALL_BUILDS(FillElements4), 4},
                                     {ALL_BUILDS(FillElements6), 6},
                                     {ALL_BUILDS(FillElements8), 8},
                                     {ALL_BUILDS(FillElements12), 12},
                                     {ALL_BUILDS(FillElements16), 16}}) {
    // Lengths are passed in bytes, here always whole elements. With 3, 6 or 12 bytes the pattern
    // does not fit a 16-byte vector and lines up again only after 48 bytes.
    const auto fill = [size = size](auto function, auto src, auto dst, int n) { function(src, dst, n * size, n % 2); };
    checkRuns(builds, size, size, fill, repeated(size));
  }
}

TEST(Rows, MasksSelectByAnyBit) {
  Bytes mask(70);
  // A mask byte is zero or has one bit set at a random place. Code that tested only the top bit,
  // as the SSE byte blends and masks do, would fail.
  for (uint8_t& byte : mask) byte = RandomInt(0, 1) << RandomInt(0, 7);
  const auto masked = [&](auto function, auto src, auto dst, int n) { function(src, dst, n, mask.data()); };
  const auto check = [&](const auto& copies, const auto& fills, int size) {
    checkRuns(copies, size, size, masked,
              [&](auto& src, auto& old, int i) { return mask[i / size] ? src[i] : old[i]; });
    // The fills take one element for the whole run, the copies above a new one per mask byte.
    checkRuns(fills, size, size, masked,
              [&](auto& src, auto& old, int i) { return mask[i / size] ? src[i % size] : old[i]; });
  };
// Pastes the size into both names, so a size added to the list is tested for copies and fills
// alike.
#define CHECK_SIZE(size) check(ALL_BUILDS(CopyMasked##size), ALL_BUILDS(FillMasked##size), size);
  FOR_EACH_MASKED_SIZE(CHECK_SIZE)
}

}  // namespace
}  // namespace vantrel
