// ResizeImage alone, also in the modes that no effect runs: the frame shrunk to two thirds.
#include "primitives/resize/resize.h"

#include "bench/copies.h"

namespace {

using namespace vantrel;

void add(const std::string& name, int32_t interpolation) {
  // Captures by value, since the function runs after add has returned.
  AddBenchmark("ResizeImage " + name, [=](benchmark::State& state) {
    constexpr ImageRect kSrc = {0, 0, 1920, 1080}, kDst = {0, 0, 1280, 720};
    int32_t bufferBytes = 0;
    // The mode passed here must be the one passed to ResizeImage, as the buffer is sized for it.
    // Both vectors are allocated once, outside the timed work.
    GetResizeBufferSize(kSrc, kDst, 4, interpolation, &bufferBytes);
    std::vector<uint8_t> dst(4 * kDst.width * kDst.height), buffer(bufferBytes);
    MeasureInCopies(state, kRealTime, [&](Picture& frame) {
      // The factors must agree with the rectangles: 1920 and 1080 times 2/3 give 1280 and 720.
      ResizeImage(frame.pixels.data(), {frame.width, frame.height}, 4 * frame.width, kSrc, dst.data(), 4 * kDst.width,
                  kDst, 2.0 / 3, 2.0 / 3, 0, 0, interpolation, buffer.data());
    });
  });
}

[[maybe_unused]] const bool kAdded = [] {
  add("nearest", InterpolationNearest);
  add("linear", InterpolationLinear);
  add("cubic", InterpolationCubic);
  add("Lanczos-3", InterpolationLanczos3);
  add("area average", InterpolationSuper);
  add("linear, antialiased", InterpolationLinear | InterpolationFlagAntialias);
  return true;
}();

}  // namespace
