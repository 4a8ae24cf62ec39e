// Gauss and low-pass filters for whole 16u images.
#include "primitives/filters/fixed/passes.h"
#include "primitives/filters/fixed/unlisted.h"

namespace vantrel {
namespace {

// A square mask, as one quarter from its centre outwards, and the way from its sum to a result.
struct ImageFilter {
  int32_t radius;
  int32_t weights[3][3];
  int32_t (*result)(int32_t sum);
};

int32_t sixteenth(int32_t sum) { return shiftToNearestEven(sum, 4); }

template <int Cells, bool FollowsRoundingMode>
int32_t mean(int32_t sum) {
  return FollowsRoundingMode ? meanByFactor<Cells>(sum) : meanByDivision<Cells>(sum);
}

// Each filter is a template over the layout, though only the last depends on it.
template <class L>
constexpr ImageFilter kGauss3x3 = {1, {{4, 2}, {2, 1}}, sixteenth};
template <class L>
constexpr ImageFilter kGauss5x5 = {2, {{127, 52, 12}, {52, 31, 7}, {12, 7, 2}}, mean<571, false>};

// The low-pass follows the thread's rounding mode, except in the SSE2 build for 3 x 3 and for C3.
template <class L>
constexpr ImageFilter kLowpass3x3 = {1, {{1, 1}, {1, 1}}, mean<9, kRules != Rules::Sse2>};
template <class L>
constexpr ImageFilter kLowpass5x5 = {
    2, {{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}, mean<25, kRules != Rules::Sse2 || L::kStride != 3>};

int32_t windowSum(const ImageFilter& filter, const uint16_t* centre, int32_t srcStep, int32_t stride) {
  int32_t sum = 0;
  for (int32_t y = -filter.radius; y <= filter.radius; ++y) {
    for (int32_t x = -filter.radius; x <= filter.radius; ++x) {
      const int32_t weight = filter.weights[__builtin_abs(y)][__builtin_abs(x)];
      sum += weight * load<uint16_t>(rowAt(centre, srcStep, y) + x * stride);
    }
  }
  return sum;
}

void filterRow(const ImageFilter& filter, const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t width,
               int32_t stride, int32_t channels) {
  for (ptrdiff_t pixel = 0; pixel < ptrdiff_t(width) * stride; pixel += stride) {
    for (ptrdiff_t i = pixel; i < pixel + channels; ++i) {
      store(dst + i, saturate<uint16_t>(filter.result(windowSum(filter, src + i, srcStep, stride))));
    }
  }
}

}  // namespace

#define DEFINE_IMAGE_FILTER(name, L)                                                                                   \
  void IN_BUILD(FixedFilter##name##Image_16u_##L)(const uint16_t* src, int32_t srcStep, uint16_t* dst,                 \
                                                  int32_t dstStep, int32_t width, int32_t height) {                    \
    for (int32_t y = 0; y < height; ++y) {                                                                             \
      filterRow(k##name<L>, rowAt(src, srcStep, y), srcStep, rowAt(dst, dstStep, y), width, L::kStride, L::kChannels); \
    }                                                                                                                  \
  }
FOR_EACH_INTERLEAVED_LAYOUT(DEFINE_IMAGE_FILTER, Gauss3x3)
FOR_EACH_INTERLEAVED_LAYOUT(DEFINE_IMAGE_FILTER, Gauss5x5)
FOR_EACH_LOWPASS_IMAGE_LAYOUT(DEFINE_IMAGE_FILTER, Lowpass3x3)
FOR_EACH_LOWPASS_IMAGE_LAYOUT(DEFINE_IMAGE_FILTER, Lowpass5x5)

}  // namespace vantrel
