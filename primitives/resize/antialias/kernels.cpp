// The kernels of the filter path: the ring of filtered rows, and the columns and rows of the bands.
#include "primitives/resize/antialias/kernels.h"

#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"
#include "primitives/resize/summing.h"

namespace vantrel {
namespace {

// The positions between a table's bands.
struct Interior {
  int32_t begin, end;
};

template <class Real>
Interior interiorOf(const AntialiasTapTable<Real>& table, int32_t count) {
  if (kRules == Rules::Sse2 || table.lowBandCount >= count - table.highBandCount) return {0, 0};
  return {table.lowBandCount, count - table.highBandCount};
}

// The order in which a band column adds its slots. Where SSE4.1 and AVX have lanes of their own, these begin at a whole
// vector of weights.
template <class Element, int Channels>
constexpr SumOrder bandOrder() {
  constexpr SumOrder kInPairs = {2, 2};
  constexpr bool k32f = std::is_same_v<Element, float>, k64f = std::is_same_v<Element, double>;
  constexpr int kVector = (kRules == Rules::Avx ? 32 : 16) / sizeof(AntialiasReal<Element>);
  if (kRules == Rules::Sse2 || kRules == Rules::Ssse3 || std::is_same_v<Element, uint8_t>) {
    return Channels == 1 || (Channels == 3 && k64f) ? kInPairs : kInTurn;
  }
  if (kRules == Rules::Sse41) {
    if (Channels > 1) return k64f ? SumOrder{2, 2, Fold::Halves, kVector} : kInTurn;
    if (k32f || k64f) return {4, k32f ? 16 : 8, Fold::Halves, kVector};
    return {8, 8, Fold::EvenAndOdd, kVector};
  }
  if (Channels > 1) return k32f || k64f ? SumOrder{4, 4, Fold::Halves, kVector} : kInTurn;
  return {8, k64f ? 16 : 8, Fold::Halves, kVector};
}

// A band column is summed in double precision. `place` is that of its first weight in the work buffer.
template <int Channels, class Element, class Real>
void filterBandColumn(const Element* src, Real* dst, int32_t taps, const int32_t* index, const Real* weights,
                      ptrdiff_t place) {
  for (int c = 0; c < Channels; ++c) {
    const auto product = [=](ptrdiff_t at) {
      return load<Element>(src + index[at - place] + c) * double(weights[at - place]);
    };
    dst[c] = Real(addTerms<bandOrder<Element, Channels>()>(0.0, place, place + taps, product));
  }
}

// The same in vectors, for the pixels that ResizeImage brings.
template <>
void filterBandColumn<4>(const uint8_t* src, float* dst, int32_t taps, const int32_t* index, const float* weights,
                         ptrdiff_t) {
  __m128d low{}, high{};
  for (int32_t k = 0; k < taps; ++k) {
    const __m128i pixel = widenPixel(src + index[k]);
    low += _mm_cvtepi32_pd(pixel) * double(weights[k]);
    high += _mm_cvtepi32_pd(_mm_unpackhi_epi64(pixel, pixel)) * double(weights[k]);
  }
  _mm_storeu_ps(dst, _mm_movelh_ps(_mm_cvtpd_ps(low), _mm_cvtpd_ps(high)));
}

// SSE2 rounds the product and the sum; the other builds form both in double precision and round once.
template <int Channels, class Real>
void addBandTap(const Real* row, Real weight, Real* __restrict accumRow, int32_t width, int32_t stride) {
  using Wide = std::conditional_t<kRules == Rules::Sse2, Real, double>;
  forEachChannel<Channels>(width, stride,
                           [=](ptrdiff_t i) { accumRow[i] = Real(accumRow[i] + row[i] * Wide(weight)); });
}

template <class Element, int Channels>
class Kernel {
  using Real = AntialiasReal<Element>;

 public:
  Kernel(const AntialiasJob<Real>& job, AntialiasFlushRow<Element>* flushRow,
         AntialiasRowFilter<Element>* rowFilter = nullptr, AntialiasColumnFilter<Element>* columnFilter = nullptr)
      : job(job), flushRow(flushRow), rowFilter(rowFilter), columnFilter(columnFilter) {}

  void run() {
    filterRow(0, job.firstRow);
    const Interior rows = interiorOf(job.y, job.dstHeight);
    for (ptrdiff_t y = 0; y < job.dstHeight; ++y) {
      Element* dst = rowAt(static_cast<Element*>(job.dst), job.dstStep, y);
      const int32_t* index = job.y.index + y * job.y.taps;
      const Real* weights = job.y.weights + y * job.y.taps;
      if (y >= rows.begin && y < rows.end) {
        makeInteriorRow(dst, index[0], weights);
      } else {
        makeBandRow(dst, index, weights);
      }
    }
  }

 private:
  ptrdiff_t rowLength() const { return ptrdiff_t(job.dstWidth) * job.stride; }

  void filterBand(const Element* src, Real* dst, int32_t begin, int32_t end) const {
    for (ptrdiff_t x = begin; x < end; ++x) {
      const ptrdiff_t slot = x * job.x.taps;
      filterBandColumn<Channels>(src, dst + x * job.stride, job.x.taps, job.x.index + slot, job.x.weights + slot,
                                 job.xWeightsPlace + slot);
    }
  }

  [[gnu::noinline]] void filterRow(ptrdiff_t y, Real* dst) const {
    const Element* src = rowAt(static_cast<const Element*>(job.src), job.srcStep, y);
    const auto [begin, end] = interiorOf(job.x, job.dstWidth);
    if (begin < end) {
      const ptrdiff_t slot = ptrdiff_t(begin) * job.x.taps;
      filterBand(src, dst, 0, begin);
      rowFilter(src, dst + ptrdiff_t(begin) * job.stride, job.x.taps, end - begin, job.x.index + slot,
                job.x.weights + slot, job.stride);
    }
    filterBand(src, dst, end, job.dstWidth);
  }

  // Windows only move down and fit the ring, so a row that was asked for before is still there.
  const Real* ringRow(int32_t y) {
    Real* row = job.ring + y % job.ringRows * rowLength();
    if (y > lastFiltered) {
      filterRow(y, row);
      lastFiltered = y;
    }
    return row;
  }

  void makeInteriorRow(Element* dst, int32_t first, const Real* weights) {
    for (int32_t k = 0; k < job.y.taps; ++k) ringRow(first + k);
    columnFilter(job.ring, dst, job.y.taps, job.dstWidth, first % job.ringRows, weights, job.stride);
  }

  void makeBandRow(Element* dst, const int32_t* index, const Real* weights) {
    for (int32_t k = 0; k < job.y.taps; ++k) {
      // A window that begins with row 0 must bring it into the ring, where the column filter will look for it.
      const Real* row = k > 0 && index[k] == 0 ? job.firstRow : ringRow(index[k]);
      addBandTap<Channels>(row, weights[k], job.accumRow, job.dstWidth, job.stride);
    }
    flushRow(job.accumRow, dst, job.dstWidth, job.stride);
  }

  const AntialiasJob<Real> job;
  AntialiasFlushRow<Element>* const flushRow;
  AntialiasRowFilter<Element>* const rowFilter;
  AntialiasColumnFilter<Element>* const columnFilter;
  int32_t lastFiltered = -1;
};

}  // namespace

// The passes that a Kernel of a format is given.
#if BUILD_IS(Sse2)
#define PASSES(format) IN_BUILD(ResizeAntialiasFlushRow_##format)
#else
#define PASSES(format)                                                                     \
  IN_BUILD(ResizeAntialiasFlushRow_##format), IN_BUILD(ResizeAntialiasRowFilter_##format), \
      IN_BUILD(ResizeAntialiasColumnFilter_##format)
#endif

#define DEFINE(type, layout)                                                                                 \
  void IN_BUILD(ResizeAntialias_##type##_##layout)(const AntialiasJob<AntialiasReal<Element_##type>>& job) { \
    Kernel<Element_##type, layout::kChannels>(job, PASSES(type##_##layout)).run();                           \
  }
FOR_EACH_ANTIALIAS_FORMAT(DEFINE)

}  // namespace vantrel
