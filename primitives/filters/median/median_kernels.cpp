// The medians of small centred windows, 16 bytes at a time, down bands of rows. A row is a run of elements whose
// neighbours lie one pixel away, so one body per window and element type serves every layout.
#include "primitives/core/simd.h"
#include "primitives/filters/median/candidates.h"
#include "primitives/filters/median/median.h"

namespace vantrel {
namespace {

// Higher bands sort fewer rows twice, but overflow the first-level cache when the step is a multiple of 4096.
constexpr ptrdiff_t kBandRows = 12;
static_assert(kBandRows % 2 == 0, "the squares go down two rows at a time");
// A band has more rows than the processor follows by itself, so each row is fetched this far ahead.
constexpr ptrdiff_t kPrefetchBytes = 128;

// A place in both images, one vector or one element wide, on its way down.
template <class Lanes>
struct Cursor {
  Lanes at(int dx, int dy) const {
    Lanes values = load<Lanes>(rowAt(src, srcStep, dy) + dx * pixelBytes);
    // Pins a vector to a register. The compiler would rather load it again, across a cache line, than copy it.
    if constexpr (sizeof(Lanes) == 16) asm("" : "+x"(values));
    return values;
  }

  void putAndMoveDown(Lanes median) {
    store<Lanes>(dst, (median & ~kept) | (load<Lanes>(dst) & kept));
    prefetch(src, srcStep + kPrefetchBytes);
    prefetch(dst, kPrefetchBytes);
    src += srcStep;
    dst += dstStep;
  }

  const uint8_t* src;
  uint8_t* dst;
  ptrdiff_t srcStep, dstStep, pixelBytes;
  Lanes kept;  // all bits set where the destination keeps its value
};

// A row and a column through the centre. With one radius of 0 it is a line.
template <int RadiusX, int RadiusY>
struct Cross {
  template <class Lanes>
  static void filterDown(Cursor<Lanes> cursor, int rows) {
    constexpr int kArms = 2 * RadiusX + 2 * RadiusY;
    using Cell = Candidates<Lanes, kArms + 1, 1>;
    for (; rows > 0; --rows) {
      Cell arms[kArms];
      int count = 0;
      UNROLLED for (int sign = -1; sign <= 1; sign += 2) {
        UNROLLED for (int dx = 1; dx <= RadiusX; ++dx) arms[count++] = {cursor.at(sign * dx, 0)};
        UNROLLED for (int dy = 1; dy <= RadiusY; ++dy) arms[count++] = {cursor.at(0, sign * dy)};
      }
      cursor.putAndMoveDown(medianOf(sumOf<kArms>(arms) + Cell{cursor.at(0, 0)}));
    }
  }
};

// The `Side` values of a square window's row `dy`, sorted. The squares below sort each row once on their way down, and
// go two windows at a time, since these share all their rows but one.
template <int Side, class Lanes>
Candidates<Lanes, Side * Side, Side> sortedRow(const Cursor<Lanes>& cursor, int dy) {
  Candidates<Lanes, Side * Side, 1> cells[Side];
  UNROLLED for (int i = 0; i < Side; ++i) cells[i] = {cursor.at(i - Side / 2, dy)};
  return sumOf<Side>(cells);
}

// Three sorted rows need no merging. Their median is that of three values: the highest of the rows' lows, the median
// of their middles and the lowest of their highs.
struct Square3x3 {
  // `own` comes last in each formula, so that the work on the shared rows is done once for two windows.
  template <class Row>
  static auto medianOfRows(const Row& sharedA, const Row& sharedB, const Row& own) {
    const auto &a = sharedA.values.at, &b = sharedB.values.at, &c = own.values.at;
    const auto highestLow = maxOf(maxOf(a[0], b[0]), c[0]);
    const auto lowestHigh = minOf(minOf(a[2], b[2]), c[2]);
    return medianOfThree(highestLow, lowestHigh, medianOfThree(a[1], b[1], c[1]));
  }

  template <class Lanes>
  static void filterDown(Cursor<Lanes> cursor, int rows) {
    auto above = sortedRow<3>(cursor, -1), centre = sortedRow<3>(cursor, 0);
    // With a fixed bound the loop unrolls, and the sorted rows are handed down without being copied.
    UNROLLED for (int y = 0; y < kBandRows; y += 2) {
      if (y == rows) break;
      const auto below = sortedRow<3>(cursor, 1);
      cursor.putAndMoveDown(medianOfRows(centre, below, above));
      if (y + 1 == rows) break;
      const auto next = sortedRow<3>(cursor, 1);
      cursor.putAndMoveDown(medianOfRows(centre, below, next));
      above = below;
      centre = next;
    }
  }
};

struct Square5x5 {
  template <class Lanes>
  static void filterDown(Cursor<Lanes> cursor, int rows) {
    Candidates<Lanes, 25, 5> sorted[6];  // the rows of both windows
    UNROLLED for (int i = 0; i < 4; ++i) sorted[i] = sortedRow<5>(cursor, i - 2);
    for (; rows > 0; rows -= 2) {
      sorted[4] = sortedRow<5>(cursor, 2);
      const auto shared = sumOf<4>(sorted + 1);
      cursor.putAndMoveDown(medianOf(shared + sorted[0]));
      if (rows == 1) break;
      sorted[5] = sortedRow<5>(cursor, 2);
      cursor.putAndMoveDown(medianOf(shared + sorted[5]));
      UNROLLED for (int i = 0; i < 4; ++i) sorted[i] = sorted[i + 2];
    }
  }
};

using Horiz3 = Cross<1, 0>;
using Horiz5 = Cross<2, 0>;
using Vert3 = Cross<0, 1>;
using Vert5 = Cross<0, 2>;
using Cross3x3 = Cross<1, 1>;
using Cross5x5 = Cross<2, 2>;

// A kernel's arguments, with the layout as numbers.
struct Images {
  const uint8_t* src;
  uint8_t* dst;
  ptrdiff_t srcStep, dstStep, pixelBytes, rowBytes, height;
  uint8_t keptBytes[32];  // 255 for those of a row's first bytes that keep their value; repeats every 16
};

// Band by band, from left to right. The last vector overlaps the one before it, so that only the windows are read.
template <class Window, class Lanes>
WHOLE_NETWORK void filterBands(const Images& images) {
  constexpr ptrdiff_t kBytes = sizeof(Lanes);
  for (ptrdiff_t y = 0; y < images.height; y += kBandRows) {
    const uint8_t* src = rowAt(images.src, images.srcStep, y);
    uint8_t* dst = rowAt(images.dst, images.dstStep, y);
    const int rows = int(minOf(kBandRows, images.height - y));
    for (ptrdiff_t next = 0; next < images.rowBytes; next += kBytes) {
      const ptrdiff_t x = minOf(next, images.rowBytes - kBytes);
      const Lanes kept = load<Lanes>(images.keptBytes + (x & 15));
      const Cursor<Lanes> top = {src + x, dst + x, images.srcStep, images.dstStep, images.pixelBytes, kept};
      Window::filterDown(top, rows);
    }
  }
}

// Rows that don't fill a vector go element by element.
template <class Window, class Element, class Layout>
void filterImage(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width, int32_t height) {
  using Vector = std::conditional_t<sizeof(Element) == 1, Bytes, Shorts>;
  constexpr ptrdiff_t kPixelBytes = Layout::kStride * sizeof(Element);
  constexpr ptrdiff_t kWrittenBytes = Layout::kChannels * sizeof(Element);
  Images images = {src, dst, srcStep, dstStep, kPixelBytes, width * kPixelBytes, height, {}};
  for (int i = 0; i < 32; ++i) images.keptBytes[i] = i % kPixelBytes < kWrittenBytes ? 0 : 255;
  if (images.rowBytes < 16) {
    filterBands<Window, Element>(images);
  } else {
    filterBands<Window, Vector>(images);
  }
}

template <class Element>
void sortThree(uint64_t& low, uint64_t& middle, uint64_t& high) {
  using Lanes [[gnu::vector_size(8)]] = Element;
  Lanes a = Lanes(low), b = Lanes(middle), c = Lanes(high);
  order(a, b);
  order(a, c);
  order(b, c);
  low = uint64_t(a);
  middle = uint64_t(b);
  high = uint64_t(c);
}

}  // namespace

// The kernel of a window and a format, under any name.
#define DEFINE_AS(name, window, type, layout)                                                                          \
  void IN_BUILD(name)(const void* src, int32_t srcStep, void* dst, int32_t dstStep, int32_t width, int32_t height) {   \
    filterImage<window, Element_##type, layout>(static_cast<const uint8_t*>(src), srcStep, static_cast<uint8_t*>(dst), \
                                                dstStep, width, height);                                               \
  }
#define DEFINE_KERNEL(window, type, layout) DEFINE_AS(Median##window##_##type##_##layout, window, type, layout)
FOR_EACH_MEDIAN_KERNEL(DEFINE_KERNEL)

#if BUILD_IS(Sse2)
#define DEFINE_COLUMN_KERNEL(window, type) DEFINE_AS(Median##window##_##type, window, type, C1)
#define DEFINE_MMX_KERNEL(window, type, layout) DEFINE_AS(Median##window##Mmx_##type##_##layout, window, type, layout)
FOR_EACH_MEDIAN_MMX_KERNEL(DEFINE_MMX_KERNEL)
#else
#define DEFINE_COLUMN_KERNEL(window, type) DEFINE_KERNEL(window, type, C1)
#endif
FOR_EACH_MEDIAN_COLUMN_KERNEL(DEFINE_COLUMN_KERNEL)

// Each build has its own name for the sort of three vectors.
#if BUILD_IS(Sse2)
#define SORT_OF_THREE(type) MedianNetwork3_##type##_Mmx
#elif BUILD_IS(Ssse3)
#define SORT_OF_THREE(type) MedianSort3_##type##_Ssse3
#elif BUILD_IS(Sse41)
#define SORT_OF_THREE(type) MedianNetwork3_##type##_Sse41
#else
#define SORT_OF_THREE(type) MedianNetworkSort3_##type##_Avx
#endif
void SORT_OF_THREE(8u)(uint64_t& low, uint64_t& middle, uint64_t& high) { sortThree<uint8_t>(low, middle, high); }
void SORT_OF_THREE(16s)(uint64_t& low, uint64_t& middle, uint64_t& high) { sortThree<int16_t>(low, middle, high); }

}  // namespace vantrel
