// The Wiener effect.
#include "effects/wiener.h"

namespace vantrel {
namespace {

// Filters each frame from a padded copy straight back into the frame, with noise levels that
// outlive the call. They are set from the settings again when the settings or the frame size
// change, or when another CWiener was the last to set up. This record is shared by the class, so
// two objects that take turns set up on each frame.
constinit SetupRecord gWienerCache;

}  // namespace

int32_t CWiener::SetEffectArgs(const int32_t* args) {
  settings.maskSize = clamp(args[0], 3, 10);
  for (int c = 0; c < 3; ++c) settings.noise[c] = clamp(args[1 + c], 0, 9);
  return 0;
}

int32_t CWiener::GetEffectArgs(int32_t* args) {
  args[0] = settings.maskSize;
  for (int c = 0; c < 3; ++c) args[1 + c] = settings.noise[c];
  return 0;
}

void CWiener::ProcessFrame(Frame frame) {
  // Setting up also discards an estimate that the filter left in noiseLevels, so a new frame size
  // gets a new estimate.
  if (setUpWith != settings || !gWienerCache.isFrom(this) || !gWienerCache.isFor(frame.size())) setUp(frame.size());
  if (!prepareBlocks(frame)) {
    // An empty optional equals no settings, so the next frame sets up again even if nothing else
    // has changed.
    setUpWith.reset();
    return;
  }
  const int32_t side = settings.maskSize;
  // The anchor side / 2 matches the border of the padded copy: a side of 10 reaches 5 pixels one
  // way and 4 the other.
  FilterWiener(paddedImage.origin(), paddedImage.step(), frame.pixels, frame.step(), frame.width, frame.height, side,
               side, side / 2, side / 2, noiseLevels, workBuffer.data());
}

void CWiener::setUp(ImageSize size) {
  // A setting of 5 becomes 0.5. A 0 asks the filter for its own estimate.
  for (int c = 0; c < 3; ++c) noiseLevels[c] = settings.noise[c] / 10.0f;
  setUpWith = settings;
  gWienerCache.note(this, size);
}

bool CWiener::prepareBlocks(Frame frame) {
  const int32_t side = settings.maskSize;
  int32_t bufferSize = 0;
  // The order matters: the buffer's size must be known before it is prepared, and the first
  // failure skips the rest.
  return GetWienerBufferSize(frame.width, frame.height, side, side, 4, &bufferSize) == StatusOk &&
         workBuffer.prepareBuffer(bufferSize) && paddedImage.copyFrom(frame, side / 2);
}

}  // namespace vantrel
