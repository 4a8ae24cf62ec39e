// The Wiener effect. The filter takes noise levels below 1 only, so any noise setting but 0 leaves the frame as it is.
#include "effects/wiener.h"

namespace vantrel {
namespace {

constinit SetupRecord gWienerCache;

}  // namespace

int32_t CWiener::SetEffectArgs(const int32_t* args) {
  maskSize = clamp(args[0], 3, 10);
  for (int c = 0; c < 3; ++c) noise[c] = clamp(args[1 + c], 0, 9);
  return 0;
}

int32_t CWiener::GetEffectArgs(int32_t* args) {
  args[0] = maskSize;
  for (int c = 0; c < 3; ++c) args[1 + c] = noise[c];
  return 0;
}

void CWiener::ProcessFrame(Frame frame) {
  if (!setup || !gWienerCache.isFrom(this) || !gWienerCache.isFor(frame.size())) setUp(frame.size());
  if (!prepareBlocks(frame)) {
    setup.reset();
    return;
  }
  const int32_t side = setup->maskSize;
  FilterWiener(paddedImage.origin(), paddedImage.step(), frame.pixels, frame.step(), frame.width, frame.height, side,
               side, side / 2, side / 2, setup->noiseLevels, workBuffer.data());
}

void CWiener::setUp(ImageSize size) {
  setup = Setup{maskSize, {float(noise[0]), float(noise[1]), float(noise[2])}};
  gWienerCache.note(this, size);
}

bool CWiener::prepareBlocks(Frame frame) {
  const int32_t side = setup->maskSize;
  int32_t bufferSize = 0;
  return GetWienerBufferSize(frame.width, frame.height, side, side, 4, &bufferSize) == StatusOk &&
         workBuffer.prepareBuffer(bufferSize) && paddedImage.copyFrom(frame, side / 2);
}

}  // namespace vantrel
