// The medians of small centred windows, 16 bytes at a time. A row is a run of elements whose neighbours lie one pixel
// away, so one body per window and element type serves every layout.
#include "primitives/filters/median/candidates.h"
#include "primitives/filters/median/median.h"

namespace vantrel {
namespace {

// The values around a position of the source.
template <class Lanes>
struct Neighbours {
  Lanes operator()(int dx, int dy) const { return load<Lanes>(centre + dy * rowBytes + dx * pixelBytes); }

  const uint8_t* centre;
  ptrdiff_t rowBytes, pixelBytes;
};

// A window shape gives the medians at a position and at the `Rows` - 1 below it; it does best with kRowsAtOnce.

// A row and a column through the centre. With one radius of 0 it is a line.
template <int RadiusX, int RadiusY>
struct Cross {
  static constexpr int kRowsAtOnce = 1;

  template <class Lanes>
  static void medians(Neighbours<Lanes> at, Lanes (&results)[1]) {
    constexpr int kArea = 2 * RadiusX + 2 * RadiusY + 1;
    Candidates<Lanes, kArea, 1> cells[kArea];
    int count = 0;
    UNROLLED for (int dx = -RadiusX; dx <= RadiusX; ++dx) {
      if (dx != 0) cells[count++] = {at(dx, 0)};
    }
    UNROLLED for (int dy = -RadiusY; dy <= RadiusY; ++dy) cells[count++] = {at(0, dy)};
    results[0] = medianOf(sumOf<kArea - 1>(cells) + cells[kArea - 1]);
  }
};

// Each row is sorted once, and two windows, one below the other, share all their rows but one.
template <int Radius>
struct Square {
  static constexpr int kSide = 2 * Radius + 1;
  static constexpr int kRowsAtOnce = kSide == 3 ? 4 : 2;  // as many as the registers hold

  template <class Lanes, int Rows>
  static void medians(Neighbours<Lanes> at, Lanes (&results)[Rows]) {
    Candidates<Lanes, kSide * kSide, kSide> rows[Rows + kSide - 1];
    UNROLLED for (int y = 0; y < Rows + kSide - 1; ++y) {
      Candidates<Lanes, kSide * kSide, 1> cells[kSide];
      UNROLLED for (int x = 0; x < kSide; ++x) cells[x] = {at(x - Radius, y - Radius)};
      rows[y] = sumOf<kSide>(cells);
    }
    UNROLLED for (int y = 0; y < Rows; y += 2) {
      const auto shared = sumOf<kSide - 1>(rows + y + 1);
      results[y] = medianOf(shared + rows[y]);
      if constexpr (Rows > 1) results[y + 1] = medianOf(shared + rows[y + kSide]);
    }
  }
};

using Horiz3 = Cross<1, 0>;
using Horiz5 = Cross<2, 0>;
using Vert3 = Cross<0, 1>;
using Vert5 = Cross<0, 2>;
using Cross3x3 = Cross<1, 1>;
using Cross5x5 = Cross<2, 2>;
using Square3x3 = Square<1>;
using Square5x5 = Square<2>;

// A kernel's images, in bytes.
struct Images {
  const uint8_t* src;
  ptrdiff_t srcStep;
  uint8_t* dst;
  ptrdiff_t dstStep, pixelBytes, rowBytes;
  bool keepsFourth;
};

// All bits set in those lanes that must keep their value, for lanes that start at element `first` of a row.
template <class Element, class Lanes>
Lanes keptLanes(bool keepsFourth, ptrdiff_t first) {
  Element lanes[sizeof(Lanes) / sizeof(Element)];
  for (Element& lane : lanes) lane = keepsFourth && first++ % 4 == 3 ? Element(-1) : 0;
  return load<Lanes>(lanes);
}

// Filters the bytes from `x` on that fill one Lanes, in `Rows` rows from `y` on.
template <class Window, int Rows, class Lanes>
void filterBlock(const Images& images, ptrdiff_t x, ptrdiff_t y, Lanes kept) {
  Lanes results[Rows];
  Window::medians(Neighbours<Lanes>{rowAt(images.src, images.srcStep, y) + x, images.srcStep, images.pixelBytes},
                  results);
  UNROLLED for (int i = 0; i < Rows; ++i) {
    uint8_t* to = rowAt(images.dst, images.dstStep, y + i) + x;
    store<Lanes>(to, (results[i] & ~kept) | (load<Lanes>(to) & kept));
  }
}

// Rows of 16 bytes or more. The last vector overlaps the one before it, so that nothing beyond the windows is read.
template <class Window, class Element, int Rows>
WHOLE_NETWORK void filterWideRows(Images images, ptrdiff_t y) {
  const auto kept = keptLanes<Element, VectorOf<Element>>(images.keepsFourth, 0);
  for (ptrdiff_t x = 0; x < images.rowBytes; x += 16) {
    filterBlock<Window, Rows>(images, minOf(x, images.rowBytes - 16), y, kept);
  }
}

template <class Window, class Element>
WHOLE_NETWORK void filterNarrowRow(Images images, ptrdiff_t y) {
  for (ptrdiff_t x = 0; x < images.rowBytes; x += sizeof(Element)) {
    filterBlock<Window, 1>(images, x, y, keptLanes<Element, Element>(images.keepsFourth, x / sizeof(Element)));
  }
}

template <class Window, class Element>
[[gnu::noinline]] void filterImage(const Images& images, ptrdiff_t height) {
  constexpr int kRows = Window::kRowsAtOnce;
  ptrdiff_t y = 0;
  if (images.rowBytes < 16) {
    for (; y < height; ++y) filterNarrowRow<Window, Element>(images, y);
  } else {
    for (; y + kRows <= height; y += kRows) filterWideRows<Window, Element, kRows>(images, y);
    for (; y < height; ++y) filterWideRows<Window, Element, 1>(images, y);
  }
}

template <class Window, class Element, class Layout>
void filterLayout(const void* src, int32_t srcStep, void* dst, int32_t dstStep, int32_t width, int32_t height) {
  constexpr ptrdiff_t kPixelBytes = Layout::kStride * sizeof(Element);
  filterImage<Window, Element>({static_cast<const uint8_t*>(src), srcStep, static_cast<uint8_t*>(dst), dstStep,
                                kPixelBytes, width * kPixelBytes, Layout::kKeepsFourth},
                               height);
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

#define DEFINE_AS(name, window, type, layout)                                                                        \
  void IN_BUILD(name)(const void* src, int32_t srcStep, void* dst, int32_t dstStep, int32_t width, int32_t height) { \
    filterLayout<window, Element_##type, layout>(src, srcStep, dst, dstStep, width, height);                         \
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
