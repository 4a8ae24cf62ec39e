// Supersampling by any ratio: footprints cut through source pixels, and neighbours share the pixel that they cut.
#include "primitives/resize/super/sums.h"

namespace vantrel {
namespace {

template <int Channels>
constexpr SumOrder kOrder = Channels == 4   ? orderByBuild({2, 2}, {2, 2}, {4, 4}, {8, 8})
                            : Channels == 3 ? orderByBuild({2, 2}, {2, 2}, {4, 8}, {8, 16})
                                            : orderByBuild({8, 8, Fold::Halves}, {8, 8}, {8, 8}, {16, 16});

// A footprint along one axis: the positions begin to end - 1 in full, and a share of the one on either side.
struct Footprint {
  int32_t begin, end;
  double shareBefore, shareAfter;
};

bool counts(double share) { return share > kSuperTolerance; }

// Yields the footprints of an axis in turn. Each takes what the one before has left of a position, so the shares of
// every position add up to 1 however the ratio was rounded.
class FootprintWalk {
 public:
  FootprintWalk(double ratio, double startCover) : ratio(ratio) {
    // Only AVX lets a ratio just below a whole number count as whole in a footprint that starts on an edge.
    constexpr double kEdgeStartTolerance = kRules == Rules::Avx ? kSuperTolerance : 0;
    current = counts(startCover) ? from(1, startCover, kSuperTolerance) : from(0, 0, kEdgeStartTolerance);
  }

  const Footprint* operator->() const { return &current; }
  void advance() { current = from(current.end + 1, 1 - current.shareAfter, kSuperTolerance); }

 private:
  Footprint from(int32_t begin, double shareBefore, double tolerance) const {
    const double rest = ratio - shareBefore;
    const int32_t whole = truncateToInt(rest + tolerance);
    return {begin, begin + whole, shareBefore, rest - whole};
  }

  double ratio;
  Footprint current;
};

// A share is taken in double precision and rounded to a float before it is added. Not inlined, to have it once.
template <int Channels, class Element>
[[gnu::noinline]] void addShare(const Element* row, double share, float* __restrict sums, int32_t width,
                                int32_t stride) {
  forEachChannel<Channels>(width, stride, [=](ptrdiff_t i) { sums[i] += float(load<Element>(row + i) * share); });
}

template <int Channels>
PixelSum<float, Channels> shareOf(const float* pixel, double share) {
  PixelSum<float, Channels> part;
  if constexpr (Channels == 4) {
    const auto scaled = [=](const float* pair) { return _mm_cvtpd_ps(_mm_cvtps_pd(__m128(load8(pair))) * share); };
    part.of = _mm_movelh_ps(scaled(pixel), scaled(pixel + 2));
  } else {
    for (int c = 0; c < Channels; ++c) part.of[c] = float(pixel[c] * share);
  }
  return part;
}

template <class Element, int Channels>
void sumCoveredRows(const ResizeSuperJob& job, const FootprintWalk& rows, float* sums) {
  const int32_t width = job.srcCount, stride = job.pixelStride;
  const auto row = [&](int32_t position) { return coveredRow<Element>(job, position); };
  clearSums<Channels>(sums, width, stride);
  if (counts(rows->shareBefore)) addShare<Channels>(row(rows->begin - 1), rows->shareBefore, sums, width, stride);
  for (int32_t y = rows->begin; y < rows->end; ++y) addRow<Channels>(row(y), sums, width, stride);
  if (counts(rows->shareAfter)) addShare<Channels>(row(rows->end), rows->shareAfter, sums, width, stride);
}

// Takes a copy of the job, which the stores to `dst` then can't change.
template <class Element, int Channels>
void averageColumns(const ResizeSuperJob job, const float* sums, Element* dst) {
  const ptrdiff_t stride = strideOf<Channels>(job.pixelStride);
  const int32_t width = job.leftCount + job.srcCount + job.rightCount;
  FootprintWalk columns(job.xInvFactor, job.xStartCover);
  for (ptrdiff_t x = 0; x < job.dstWidth; ++x, columns.advance()) {
    PixelSum<float, Channels> sum{};
    if (counts(columns->shareBefore)) {
      sum = shareOf<Channels>(sums + (columns->begin - 1) * stride, columns->shareBefore);
    }
    sum = addPixels<kOrder<Channels>>(sum, sums, stride, columns->begin, columns->end);
    // Rounding can leave the last footprint a sliver of a position that the row doesn't hold.
    if (counts(columns->shareAfter) && columns->end < width) {
      sum = sum + shareOf<Channels>(sums + columns->end * stride, columns->shareAfter);
    }
    storeMean(dst + x * stride, sum, job.pixelArea);
  }
}

template <class Element, int Channels>
void averageFootprints(const ResizeSuperJob& job, ResizeSuperExtendRow* extendRow) {
  float* sums = static_cast<float*>(job.buffer);
  FootprintWalk rows(job.yInvFactor, job.yStartCover);
  for (int32_t y = 0; y < job.dstHeight; ++y, rows.advance()) {
    sumCoveredRows<Element, Channels>(job, rows, sums);
    extendRow(sums, job.srcCount, job.leftCount, job.rightCount, job.pixelStride);
    averageColumns<Element, Channels>(job, sums, rowAt(static_cast<Element*>(job.dst), job.dstStep, y));
  }
}

}  // namespace

#define DEFINE(type, layout)                                                                            \
  void IN_BUILD(ResizeSuperGeneral_##type##_##layout)(const ResizeSuperJob& job) {                      \
    averageFootprints<Element_##type, layout::kChannels>(job, IN_BUILD(ResizeSuperExtendRow_##layout)); \
  }
FOR_EACH_SUPER_FORMAT(DEFINE)

}  // namespace vantrel
