// The medians of 5 x 5, 7 x 7 and 9 x 9 windows, in real time: eight neighbouring windows share most of their sorting.
// Compiled once, for SSE2, since the networks are large and later instruction sets add nothing to them.
#include "primitives/core/simd.h"
#include "primitives/filters/median/candidates.h"
#include "primitives/filters/median/median.h"

namespace vantrel {
namespace {

constexpr int kStrips = 16;  // one per lane
constexpr int kGroup = 4;    // pixels that are converted, and windows of a row that are filtered, in one go
constexpr int kColors = 3;

// Turns four pixels of each of 16 strips into their 16 bytes across all strips, and back: a 16 x 16 transpose.
void transpose(__m128i (&vectors)[16]) {
  UNROLLED for (int round = 0; round < 4; ++round) {
    __m128i mixed[16];
    UNROLLED for (int i = 0; i < 8; ++i) {
      mixed[2 * i] = _mm_unpacklo_epi8(vectors[i], vectors[i + 8]);
      mixed[2 * i + 1] = _mm_unpackhi_epi8(vectors[i], vectors[i + 8]);
    }
    UNROLLED for (int i = 0; i < 16; ++i) vectors[i] = mixed[i];
  }
}

// A row cut into 16 strips that are filtered side by side. In this form a row is three planes, one per colour, and
// lane k of a plane's vector x is pixel x of strip k. So a neighbouring pixel is simply the neighbouring vector, and no
// lane is spent on fourth bytes. Strips that would pass the end of the row start earlier and overlap the others.
class Strips {
 public:
  Strips(int32_t width, int32_t side)
      : length(roundUp<ptrdiff_t>(width, kStrips * kGroup) / kStrips), planeSize(length + side - 1) {
    for (int k = 0; k < kStrips; ++k) offsets[k] = 4 * minOf(k * length, width - length);
  }

  // Converts a source row, with the pixels beyond each strip that its last windows reach.
  WHOLE_NETWORK void split(const uint8_t* row, Bytes* planes) const {
    for (ptrdiff_t next = 0; next < planeSize; next += kGroup) {
      const ptrdiff_t x = minOf(next, planeSize - kGroup);
      __m128i group[16];
      UNROLLED for (int k = 0; k < kStrips; ++k) group[k] = load16(row + offsets[k] + 4 * x);
      transpose(group);
      UNROLLED for (int i = 0; i < kGroup; ++i) {
        UNROLLED for (int c = 0; c < kColors; ++c) planes[c * planeSize + x + i] = Bytes(group[4 * i + c]);
      }
    }
  }

  // Converts results back into the colour bytes of a destination row.
  WHOLE_NETWORK void join(const Bytes* planes, uint8_t* row) const {
    for (ptrdiff_t x = 0; x < length; x += kGroup) {
      __m128i group[16];
      UNROLLED for (int i = 0; i < kGroup; ++i) {
        UNROLLED for (int c = 0; c < kColors; ++c) group[4 * i + c] = __m128i(planes[c * planeSize + x + i]);
        group[4 * i + 3] = _mm_setzero_si128();
      }
      transpose(group);
      UNROLLED for (int k = 0; k < kStrips; ++k) {
        uint8_t* pixels = row + offsets[k] + 4 * x;
        store16(pixels, group[k] | onlyFourth(load16(pixels)));
      }
    }
  }

  const ptrdiff_t length;     // pixels of a strip, a multiple of kGroup
  const ptrdiff_t planeSize;  // vectors of a plane

 private:
  ptrdiff_t offsets[kStrips];  // of the strips in a row, in bytes
};

// A source and a destination row that will soon be converted. The processor can't foresee 16 short streams in a row,
// so we ask for them while the networks keep it busy: for each pixel of the strips, one cache line of each.
struct UpcomingRows {
  void prefetchGroup(ptrdiff_t x) const {
    UNROLLED for (int i = 0; i < kGroup; ++i) {
      prefetch(src, 4 * kStrips * (x + i));
      prefetch(dst, 4 * kStrips * (x + i));
    }
  }

  const uint8_t *src, *dst;
};

// The last `Count` items of a sequence, by their places in the whole of it.
template <class Item, size_t Count>
struct Latest {
  Item& operator[](size_t place) { return items[place % Count]; }

  Item items[Count];
};

// sum = a + b, as a network of its own: long lists spill less when they have all the registers to themselves.
template <class A, class B, class Sum>
WHOLE_NETWORK void addApart(const A& __restrict a, const B& __restrict b, Sum& __restrict sum) {
  sum = a + b;
}

// Filters one plane of two rows, a group of 2 x 4 windows at a time. For Side = 7 the group reads these values:
//
//     column   0   1 2   3 4   5 6   7 8   9
//              .   t t   T T   T T   t t   .      the top row, which only the upper windows have
//              c   p p   P P   P P   p p   c
//              :   : :   : :   : :   : :   :      the six rows that all have: sorted columns, merged in pairs
//              c   p p   P P   P P   p p   c
//              .   b b   B B   B B   b b   .      the bottom row, which only the lower windows have
//
// What is written in capitals lies in the windows at all four positions. Those at 0 and 1 add columns 1 and 2, those at
// 2 and 3 columns 7 and 8. That leaves each position one column of its own: 0, 7, 2 and 9.
template <int Side>
class RowPairFilter {
 public:
  // `rows` are the planes that the windows cover, from the top. Columns are sorted just ahead of the groups.
  void run(const Bytes* const (&rows)[Side + 1], ptrdiff_t length, Bytes* upper, Bytes* lower, UpcomingRows upcoming) {
    for (ptrdiff_t x = 0, sorted = 0; x < length; x += kGroup) {
      upcoming.prefetchGroup(x);
      for (; sorted < x + kGroup + kShared; sorted += 2) sortTwoColumns(rows + 1, sorted);
      filterGroup(x, rows[0] + x, rows[Side] + x, upper + x, lower + x);
    }
  }

 private:
  static constexpr int kShared = Side - 1;  // the rows, or the columns, that two neighbouring windows share

  template <int Seen>
  using Part = Candidates<Bytes, Side * Side, Seen>;
  using Cell = Part<1>;
  using Column = Part<kShared>;
  using Core = Part<kShared * kShared>;  // what a block of 2 x 2 windows shares

  // `Count` neighbours in a row, from x on.
  template <int Count>
  static Part<Count> runAt(const Bytes* row, int x) {
    Cell cells[Count];
    UNROLLED for (int i = 0; i < Count; ++i) cells[i] = {row[x + i]};
    return sumOf<Count>(cells);
  }

  static Column columnAt(const Bytes* const* rows, size_t x) {
    Cell cells[kShared];
    UNROLLED for (int y = 0; y < kShared; ++y) cells[y] = {rows[y][x]};
    return sumOf<kShared>(cells);
  }

  // Sorts columns x and x + 1, and merges what the first of them completes.
  WHOLE_NETWORK void sortTwoColumns(const Bytes* const* rows, size_t x) {
    columns[x] = columnAt(rows, x);
    columns[x + 1] = columnAt(rows, x + 1);
    if (x < 2) return;
    const size_t i = x / 2 - 1;
    pairs[i] = columns[x - 1] + columns[x];
    if constexpr (Side == 9) {
      if (i > 0) addApart(pairs[i - 1], pairs[i], quads[i - 1]);
    }
  }

  // The cores that start with pair i and with pair i + 1, each size by the way with the fewest comparisons.
  void findCores(size_t i, Core (&cores)[2]) {
    if constexpr (Side == 5) {
      cores[0] = pairs[i] + pairs[i + 1];
      cores[1] = pairs[i + 1] + pairs[i + 2];
    } else if constexpr (Side == 7) {
      Part<4 * kShared> inner;
      addApart(pairs[i + 1], pairs[i + 2], inner);
      addApart(inner, pairs[i], cores[0]);
      addApart(inner, pairs[i + 3], cores[1]);
    } else {
      addApart(quads[i], quads[i + 2], cores[0]);
      addApart(quads[i + 1], quads[i + 3], cores[1]);
    }
  }

  // The picture above, from the inside out. Its column 0 is column `left` of the plane.
  WHOLE_NETWORK void filterGroup(size_t left, const Bytes* top, const Bytes* bottom, Bytes* upper, Bytes* lower) {
    Core cores[2];
    findCores(left / 2, cores);
    const auto innerTop = runAt<kShared - 2>(top, 3), innerBottom = runAt<kShared - 2>(bottom, 3);
    UNROLLED for (int half = 0; half < 2; ++half) {
      const int outer = half == 0 ? 1 : Side;
      const auto above = innerTop + runAt<2>(top, outer), below = innerBottom + runAt<2>(bottom, outer);
      UNROLLED for (int x = 2 * half; x < 2 * half + 2; ++x) {
        const int own = x % 2 == 0 ? x : x + kShared;
        const auto body = cores[half] + columns[left + own];
        upper[x] = medianOf(body + above + Cell{top[own]});
        lower[x] = medianOf(body + below + Cell{bottom[own]});
      }
    }
  }

  // Each reaches as far back as a group of 9 x 9 windows does: 12 columns, 5 pairs, 4 quads.
  Latest<Column, 16> columns;
  Latest<Part<2 * kShared>, 8> pairs;  // pair i is columns 2 i + 1 and 2 i + 2
  Latest<Part<4 * kShared>, 4> quads;  // for 9 x 9: quad i is pairs i and i + 1
};

// Each source row is converted once, into a ring of the Side + 1 rows that two rows of windows cover.
template <int Side>
bool filterSquare(WorkMemory& work, const uint8_t* origin, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                  int32_t width, int32_t height) {
  const Strips strips(width, Side);
  const ptrdiff_t rowSize = kColors * strips.planeSize;
  Bytes* const ring = work.take<Bytes>((Side + 3) * rowSize);
  if (!ring) return false;
  Bytes *const upper = ring + (Side + 1) * rowSize, *const lower = upper + rowSize;  // the two rows of results
  RowPairFilter<Side> filter;

  // With an odd height the last pair's lower row doesn't exist: it reads a repeated row, and is dropped.
  const auto srcRow = [&](ptrdiff_t y) { return rowAt(origin, srcStep, minOf(y, ptrdiff_t(height) + Side - 2)); };
  const auto dstRow = [&](ptrdiff_t y) { return rowAt(dst, dstStep, minOf(y, ptrdiff_t(height) - 1)); };
  const auto ringRow = [&](ptrdiff_t y) { return ring + y % (Side + 1) * rowSize; };

  for (ptrdiff_t y = 0, converted = 0; y < height; y += 2) {
    for (; converted <= y + Side; ++converted) strips.split(srcRow(converted), ringRow(converted));
    for (int color = 0; color < kColors; ++color) {
      const ptrdiff_t plane = color * strips.planeSize;
      const Bytes* rows[Side + 1];
      for (int i = 0; i <= Side; ++i) rows[i] = ringRow(y + i) + plane;
      // Two rows of each image are due next; the first two colours fetch one each.
      const UpcomingRows upcoming = {srcRow(converted + color % 2), dstRow(y + color % 2)};
      filter.run(rows, strips.length, upper + plane, lower + plane, upcoming);
    }
    strips.join(upper, dstRow(y));
    if (y + 1 < height) strips.join(lower, dstRow(y + 1));
  }
  return true;
}

}  // namespace

bool MedianStrips_8u_AC4(WorkMemory& work, const uint8_t* origin, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                         int32_t width, int32_t height, int32_t side) {
  if (width < kGroup) return false;
  switch (side) {
    case 5: return filterSquare<5>(work, origin, srcStep, dst, dstStep, width, height);
    case 7: return filterSquare<7>(work, origin, srcStep, dst, dstStep, width, height);
    case 9: return filterSquare<9>(work, origin, srcStep, dst, dstStep, width, height);
    default: return false;
  }
}

}  // namespace vantrel
