// The kernels of the filter path: the ring of filtered rows, and the columns and rows of the bands.
#include "primitives/resize/antialias/kernels.h"

#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"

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

// A band column is summed in double precision: slot by slot, except that single channels and 64f C3 add their even and
// their odd slots apart, and then the last.
template <int Channels, class Element, class Real>
void filterBandColumn(const Element* src, Real* dst, int32_t taps, const int32_t* index, const Real* weights) {
  const auto addTap = [&](double* sum, int32_t k) {
    for (int c = 0; c < Channels; ++c) sum[c] += load<Element>(src + index[k] + c) * double(weights[k]);
  };
  double sum[Channels] = {};
  int32_t k = 0;
  if constexpr (Channels == 1 || (Channels == 3 && std::is_same_v<Element, double>)) {
    double odd[Channels] = {};
    for (; k + 1 < taps; k += 2) {
      addTap(sum, k);
      addTap(odd, k + 1);
    }
    for (int c = 0; c < Channels; ++c) sum[c] += odd[c];
  }
  for (; k < taps; ++k) addTap(sum, k);
  for (int c = 0; c < Channels; ++c) dst[c] = Real(sum[c]);
}

// The same in vectors, for the pixels that ResizeImage brings.
template <>
void filterBandColumn<4>(const uint8_t* src, float* dst, int32_t taps, const int32_t* index, const float* weights) {
  __m128d low{}, high{};
  for (int32_t k = 0; k < taps; ++k) {
    const __m128i pixel = widenPixel(src + index[k]);
    low += _mm_cvtepi32_pd(pixel) * double(weights[k]);
    high += _mm_cvtepi32_pd(_mm_unpackhi_epi64(pixel, pixel)) * double(weights[k]);
  }
  _mm_storeu_ps(dst, _mm_movelh_ps(_mm_cvtpd_ps(low), _mm_cvtpd_ps(high)));
}

// SSE2 rounds the product and the sum; the other builds form both in double precision and round once.
template <class Real>
void addBandTap(const Real* row, Real weight, Real* __restrict accumRow, ptrdiff_t count) {
  using Wide = std::conditional_t<kRules == Rules::Sse2, Real, double>;
  for (ptrdiff_t i = 0; i < count; ++i) accumRow[i] = Real(accumRow[i] + row[i] * Wide(weight));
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
      Element* dst = static_cast<Element*>(job.dst) + y * job.dstStep;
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
    const ptrdiff_t taps = job.x.taps;
    for (ptrdiff_t x = begin; x < end; ++x) {
      filterBandColumn<Channels>(src, dst + x * job.stride, taps, job.x.index + x * taps, job.x.weights + x * taps);
    }
  }

  [[gnu::noinline]] void filterRow(ptrdiff_t y, Real* dst) const {
    const Element* src = static_cast<const Element*>(job.src) + y * job.srcStep;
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
      addBandTap(row, weights[k], job.accumRow, rowLength());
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
