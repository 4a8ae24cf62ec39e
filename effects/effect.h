// What every effect is made of: the base class, the frame it is handed, and the shared ways of taking settings.
#pragma once

#include <cstdint>
#include <new>

#include "primitives/core/float_modes.h"
#include "primitives/core/numbers.h"
#include "primitives/core/pixels.h"

namespace vantrel {

// The host's frame, checked: at least one pixel of blue, green, red and a fourth byte; no gaps between rows.
struct Frame {
  uint8_t* pixels;
  int32_t width, height;

  ImageSize size() const { return {width, height}; }
  ptrdiff_t pixelCount() const { return ptrdiff_t(width) * height; }
  uint8_t* row(int32_t y) const { return rowAt(pixels, 4 * ptrdiff_t(width), y); }
  // For primitives. A row too long for their 32-bit steps has the step 0: don't pass it to one that doesn't check.
  int32_t step() const { return fitsInt32(4 * int64_t(width)) ? 4 * width : 0; }

  // For work on single pixels: calls work(run) for one-row pieces of the frame that fit the first-level cache.
  static constexpr int32_t kRunLength = 4096;
  template <class Work>
  void forEachRun(Work work) const {
    for (ptrdiff_t done = 0; done < pixelCount(); done += kRunLength) {
      work(Frame{pixels + 4 * done, int32_t(minOf<ptrdiff_t>(kRunLength, pixelCount() - done)), 1});
    }
  }
};

// All that the exported functions know of an effect.
class Effect_Base {
 public:
  virtual ~Effect_Base() = default;
  virtual int32_t Proc(uint8_t* pixels, int32_t width, int32_t height) = 0;
  virtual int32_t SetEffectArgs(const int32_t* args) = 0;
  virtual int32_t GetEffectArgs(int32_t* args) = 0;
};

// The ways of taking and reporting settings that several classes share. They accept any record and return 0.

inline int32_t Effect_IgnoreArgs(const int32_t* /*args*/) { return 0; }

inline int32_t Effect_SetArgClamp(int32_t& setting, const int32_t* args, int32_t low, int32_t high) {
  setting = clamp(args[0], low, high);
  return 0;
}
inline int32_t Effect_SetArgClamp1To10(int32_t& setting, const int32_t* args) {
  return Effect_SetArgClamp(setting, args, 1, 10);
}
inline int32_t Effect_SetArgClamp2To10(int32_t& setting, const int32_t* args) {
  return Effect_SetArgClamp(setting, args, 2, 10);
}
inline int32_t Effect_SetArgClamp200(int32_t& setting, const int32_t* args) {
  return Effect_SetArgClamp(setting, args, -200, 200);
}

inline int32_t Effect_GetFirstArg(int32_t first, int32_t* args) {
  args[0] = first;
  return 0;
}
inline int32_t Effect_GetTwoArgs(int32_t first, int32_t second, int32_t* args) {
  args[0] = first;
  args[1] = second;
  return 0;
}

// Answers a null frame or a side below 1: with a log message and -1, or, for a class without a log name, with 0.
int32_t RefuseFrame(const char* logName, const uint8_t* pixels, int32_t width, int32_t height);

// The base of the class Self. It brings the factory and the frame check; Self brings
//   void ProcessFrame(Frame frame);     the work, which leaves the frame as it was if it can't be done
//   kLogName                            if it reports bad frames
//   SetEffectArgs, GetEffectArgs        if it has settings
template <class Self>
class Effect : public Effect_Base {
 public:
  static constexpr const char* kLogName = nullptr;

  static Effect_Base* Create() { return new (std::nothrow) Self; }

  int32_t Proc(uint8_t* pixels, int32_t width, int32_t height) final {
    if (!pixels || width < 1 || height < 1) return RefuseFrame(Self::kLogName, pixels, width, height);
    const RoundToNearestScope rounding;  // a frame must not depend on the mode of the host's thread
    static_cast<Self*>(this)->ProcessFrame(Frame{pixels, width, height});
    return 0;
  }
  int32_t SetEffectArgs(const int32_t* args) override { return Effect_IgnoreArgs(args); }
  int32_t GetEffectArgs(int32_t* args) override { return Effect_IgnoreArgs(args); }
};

}  // namespace vantrel
