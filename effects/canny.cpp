// The Canny effect: gray, both 5 x 5 derivatives, edges, and back into the frame.
#include "effects/canny.h"

#include <initializer_list>

#include "primitives/core/simd.h"
#include "primitives/edges/edges.h"
#include "primitives/point/point.h"

namespace vantrel {
namespace {

// Gives each of a run of pixels one gray byte as its colour.
void storeGrayAsColor(const uint8_t* gray, uint8_t* pixels, ptrdiff_t count) {
  ptrdiff_t i = 0;
  for (; i + 8 <= count; i += 8) {
    const __m128i bytes = load8(gray + i), pairs = _mm_unpacklo_epi8(bytes, bytes);
    uint8_t* to = pixels + 4 * i;
    store16(to, keepFourth(_mm_unpacklo_epi16(pairs, pairs), load16(to)));
    store16(to + 16, keepFourth(_mm_unpackhi_epi16(pairs, pairs), load16(to + 16)));
  }
  for (; i < count; ++i) memset(pixels + 4 * i, gray[i], 3);
}

}  // namespace

int32_t Canny::SetEffectArgs(const int32_t* args) {
  lowThreshold = clamp(args[0], 0, 100);
  highThreshold = clamp(args[1], 0, 100);
  return 0;
}

bool Canny::prepare(int32_t width, int32_t height) {
  int32_t dxBytes, dyBytes, cannyBytes;
  return GetSobelDxBufferSize(width, height, Mask5x5, &dxBytes) == StatusOk &&
         GetSobelDyBufferSize(width, height, Mask5x5, &dyBytes) == StatusOk &&
         GetCannyBufferSize(width, height, &cannyBytes) == StatusOk &&
         workBuffer.prepareBuffer(maxOf(maxOf(dxBytes, dyBytes), cannyBytes)) && grayImage.prepare(width, height, 1) &&
         gradientX.prepare(width, height, 2) && gradientY.prepare(width, height, 2);
}

void Canny::release() {
  for (ScratchImage* image : {&grayImage, &gradientX, &gradientY, &workBuffer}) image->release();
}

void Canny::ProcessFrame(Frame frame) {
  const auto [width, height] = frame.size();
  if (lowThreshold > highThreshold) return;
  if (!prepare(width, height)) return release();  // memory is short, and a part of it is of no use
  uint8_t *gray = grayImage.data(), *work = workBuffer.data();
  int16_t *dx = gradientX.data<int16_t>(), *dy = gradientY.data<int16_t>();
  const int32_t step = gradientX.step();

  ColorToGray(frame.pixels, frame.step(), gray, width, width, height);
  FilterSobelDxBorder(gray, width, dx, step, width, height, Mask5x5, BorderReplicate, 0, work);
  FilterSobelDyBorder(gray, width, dy, step, width, height, Mask5x5, BorderReplicate, 0, work);
  uint8_t* edgeMap = gray;  // which has served its purpose
  CannyEdges(dx, step, dy, step, edgeMap, width, width, height, 10.0f * lowThreshold, 10.0f * highThreshold, work);
  storeGrayAsColor(edgeMap, frame.pixels, frame.pixelCount());
}

}  // namespace vantrel
