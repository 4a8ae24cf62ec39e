// The border bands of a cubic or Lanczos-3 resize: 4 x 4 or 6 x 6 taps, clamped to the source, summed across and then
// down in single precision. A pixel's channels are the lanes of one vector.
#include "primitives/core/simd.h"
#include "primitives/resize/arithmetic.h"
#include "primitives/resize/direct.h"

namespace vantrel {
namespace {

constexpr int kCubicTaps = 4, kLanczos3Taps = 6;

enum class Band { Top, Left, Right, Bottom };

// The taps of one destination column or row.
template <int Count>
struct Taps {
  ptrdiff_t offset[Count];  // in the source, clamped
  float weight[Count];
  bool mergedAway[Count];

  Taps() = default;

  // With `merge`, taps that fall on the same edge pixel hand their weights to the outermost of them.
  Taps(const ResizeAxis& axis, int32_t position, bool merge) {
    int first = 0, last = Count - 1;  // the taps that lie inside
    for (int k = 0; k < Count / 2; ++k) {
      first += position < axis.leading[k];
      last -= position >= axis.count - axis.trailing[k];
    }
    const float* weights = static_cast<const float*>(axis.weights) + ptrdiff_t(position) * Count;
    for (int tap = 0; tap < Count; ++tap) {
      offset[tap] = axis.index[position] + ptrdiff_t(clamp(tap, first, last) - (Count / 2 - 1)) * axis.pitch;
      weight[tap] = weights[tap];
      mergedAway[tap] = false;
    }
    if (!merge) return;
    for (int tap = 1; tap <= first; ++tap) mergeInto(0, tap);
    for (int tap = last; tap < Count - 1; ++tap) mergeInto(tap + 1, tap);
  }

  void mergeInto(int to, int from) {
    weight[to] += weight[from];
    mergedAway[from] = true;
  }
};

// The term of a tap that is merged away. Adding it changes nothing, not even the sign of a zero.
constexpr __m128 kNoTerm = {-0.0f, -0.0f, -0.0f, -0.0f};

// The order in which terms are added shows in the last bit of a sum. It depends on band, format and build.

template <int Count>
__m128 sumInOrder(const __m128 (&t)[Count]) {
  __m128 sum = t[0];
  for (int tap = 1; tap < Count; ++tap) sum += t[tap];
  return sum;
}

template <int Count>
__m128 sumPairsFirst(const __m128 (&t)[Count]) {
  __m128 sum = (t[0] + t[1]) + (t[2] + t[3]);
  for (int tap = 4; tap < Count; ++tap) sum += t[tap];
  return sum;
}

// The AVX build adds four of the terms as two pairs, except in the left band and down the top band.
constexpr bool kAddsPairs = kRules == Rules::Avx;

template <int Channels, int Count>
__m128 sumAcross(const __m128 (&t)[Count], Band band, int rowTap) {
  if (band == Band::Left) return sumInOrder(t);
  if (band == Band::Right) return kAddsPairs ? sumPairsFirst(t) : sumInOrder(t);
  if constexpr (Count == kCubicTaps) {
    return kAddsPairs ? sumPairsFirst(t) : t[1] + t[2] + t[3] + t[0];
  } else {
    if (kAddsPairs) return (t[1] + t[2]) + (t[3] + t[4]) + t[5] + t[0];
    if (Channels > 1) return t[2] + t[3] + t[4] + t[1] + t[5] + t[0];
    return band == Band::Bottom && rowTap == 5 ? t[0] + t[1] + t[3] + t[4] + t[5] + t[2] : sumInOrder(t);
  }
}

template <class Element, int Channels, int Count>
__m128 sumDown(const __m128 (&t)[Count], Band band) {
  constexpr bool k16s = std::is_same_v<Element, int16_t>;
  if constexpr (Count == kCubicTaps) {
    if (k16s && !kAddsPairs) return t[0] + t[3] + t[2] + t[1];
  } else {
    if (k16s) return t[0] + t[4] + t[5] + t[3] + t[2] + t[1];
    if (Channels == 1 && !kAddsPairs) return t[0] + t[4] + t[3] + t[2] + t[1] + t[5];
  }
  return kAddsPairs && band != Band::Top ? sumPairsFirst(t) : sumInOrder(t);
}

template <int Channels, class Element>
__m128 loadPixel(const Element* pixel) {
  if constexpr (Channels == 4 && sizeof(Element) == 1) return pixelAsFloats(pixel);
  __m128 lanes = {};
  for (int c = 0; c < Channels; ++c) lanes[c] = pixel[c];
  return lanes;
}

// One destination column's sums across the source rows under the row taps.
template <int Channels, class Element, int Count>
void filterAcross(const Element* src, const Taps<Count>& columns, const Taps<Count>& rows, Band band,
                  __m128 (&sums)[Count]) {
  for (int r = 0; r < Count; ++r) {
    const Element* row = src + rows.offset[r];
    __m128 terms[Count];
    for (int c = 0; c < Count; ++c) {
      terms[c] = columns.mergedAway[c] ? kNoTerm : loadPixel<Channels>(row + columns.offset[c]) * columns.weight[c];
    }
    sums[r] = sumAcross<Channels>(terms, band, r);
  }
}

template <int Channels, class Element, int Count>
void filterDown(const __m128 (&sums)[Count], const Taps<Count>& rows, Band band, Element* pixel) {
  __m128 terms[Count];
  for (int r = 0; r < Count; ++r) terms[r] = rows.mergedAway[r] ? kNoTerm : sums[r] * rows.weight[r];
  const __m128 sum = sumDown<Element, Channels>(terms, band);
  for (int c = 0; c < Channels; ++c) pixel[c] = roundInDouble<Element>(sum[c]);
}

// A band is written in strips of this many columns, so that what they keep from row to row fits the stack.
constexpr int32_t kStripWidth = 32;

// The top band merges the weights of its rows, the side bands those of their columns. Destination rows that lie between
// the same two source rows, as many do in an enlargement, share their sums across.
template <class Element, int Channels, int Count>
[[gnu::noinline]] void writeStrip(const ResizeBorder& border, Band band, ImageRect strip) {
  const Element* src = static_cast<const Element*>(border.pSrc);
  Element* dst = static_cast<Element*>(border.pDst) + ptrdiff_t(strip.x) * border.x.pitch;
  Taps<Count> columns[kStripWidth];
  for (int32_t i = 0; i < strip.width; ++i) {
    columns[i] = {border.x, strip.x + i, band == Band::Left || band == Band::Right};
  }

  __m128 sums[kStripWidth][Count];
  for (int32_t y = strip.y; y < strip.y + strip.height; ++y) {
    const Taps<Count> rows(border.y, y, band == Band::Top);
    if (y == strip.y || border.y.index[y] != border.y.index[y - 1]) {
      for (int32_t i = 0; i < strip.width; ++i) filterAcross<Channels>(src, columns[i], rows, band, sums[i]);
    }
    Element* dstRow = dst + ptrdiff_t(y) * border.dstStep;
    for (int32_t i = 0; i < strip.width; ++i) filterDown<Channels>(sums[i], rows, band, dstRow + i * border.x.pitch);
  }
}

template <class Element, int Channels, int Count>
void writeBand(const ResizeBorder& border, Band band, ImageRect area) {
  while (area.width > 0 && area.height > 0) {
    const int32_t width = minOf(area.width, kStripWidth);
    writeStrip<Element, Channels, Count>(border, band, {area.x, area.y, width, area.height});
    area.x += width;
    area.width -= width;
  }
}

template <class Element, int Channels, int Count>
void writeBands(const ResizeBorder& border) {
  const int32_t width = border.x.count, left = border.x.leading[0], right = border.x.trailing[0];
  const int32_t height = border.y.count, top = border.y.leading[0], bottom = border.y.trailing[0];
  constexpr auto write = writeBand<Element, Channels, Count>;
  write(border, Band::Top, {0, 0, width, top});
  write(border, Band::Left, {0, top, left, height - top - bottom});
  write(border, Band::Right, {width - right, top, right, height - top - bottom});
  write(border, Band::Bottom, {0, height - bottom, width, bottom});
}

}  // namespace

#define DEFINE_BORDER(family, type)                                                          \
  void IN_BUILD(Resize##family##Border_##type##_Cn)(const ResizeBorder& border) {            \
    if (border.channels == 3) return writeBands<Element_##type, 3, k##family##Taps>(border); \
    writeBands<Element_##type, 4, k##family##Taps>(border);                                  \
  }                                                                                          \
  void IN_BUILD(Resize##family##Border_##type##_C1)(const ResizeBorder& border) {            \
    writeBands<Element_##type, 1, k##family##Taps>(border);                                  \
  }
FOR_EACH_DIRECT_TYPE(DEFINE_BORDER, Cubic)
FOR_EACH_DIRECT_TYPE(DEFINE_BORDER, Lanczos3)

}  // namespace vantrel
