// The morphology effects. The primitives take squares in place, so the frame is read and written once.
#include "effects/morphology.h"

#include <array>

#include "primitives/morphology/morphology.h"

namespace vantrel {
namespace {

constexpr int32_t kLargestSide = 10;

void morphFrame(const DispatchTable<DilateImageSignature>& morph, Frame frame, int32_t side) {
  std::array<uint8_t, kLargestSide * kLargestSide> ones;
  ones.fill(1);
  MorphState* state = nullptr;
  if (MorphStateCreate(frame.width, ones.data(), side, side, side / 2, side / 2, &state) != StatusOk) return;
  morph(frame.pixels, frame.step(), frame.pixels, frame.step(), frame.width, frame.height, BorderReplicate, state);
  MorphStateFree(state);
}

void filterFrame(const DispatchTable<FilterMaxBorderSignature>& filter,
                 const DispatchTable<GetFilterMaxBufferSizeSignature>& sizeQuery, Frame frame, int32_t side,
                 ScratchImage& buffer) {
  int32_t bytes = 0;
  if (sizeQuery(frame.width, side, side, &bytes) != StatusOk || !buffer.prepareBuffer(bytes)) return;
  filter(frame.pixels, frame.step(), frame.pixels, frame.step(), frame.width, frame.height, side, side, side / 2,
         side / 2, buffer.data());
}

}  // namespace

void Dilate::ProcessFrame(Frame frame) { morphFrame(DilateImage, frame, maskSize); }

void Erode::ProcessFrame(Frame frame) { morphFrame(ErodeImage, frame, maskSize); }

void MinFilter::ProcessFrame(Frame frame) {
  filterFrame(FilterMinBorder, GetFilterMinBufferSize, frame, maskSize, workBuffer);
}

void CMaxFilter::ProcessFrame(Frame frame) {
  filterFrame(FilterMaxBorder, GetFilterMaxBufferSize, frame, maskSize, workBuffer);
}

}  // namespace vantrel
