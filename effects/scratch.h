// The memory that an effect keeps from frame to frame.
#pragma once

#include <atomic>
#include <bit>

#include "effects/effect.h"
#include "primitives/core/memory.h"

namespace vantrel {

// An aligned image without gaps between its rows, or a work buffer. It releases itself.
class ScratchImage {
 public:
  // Makes room for the image; nothing changes if it has this size already. False, and no block, when the size is not
  // positive, its bytes don't fit int32_t, or memory is short.
  [[nodiscard]] bool prepare(int64_t width, int64_t height, int32_t pixelBytes = 4);
  [[nodiscard]] bool prepareBuffer(int64_t bytes) { return prepare(bytes, 1, 1); }
  void release();
  // For an image of four-byte pixels.
  void fill(uint32_t pixel);

  template <class Element = uint8_t>
  Element* data() const {
    return static_cast<Element*>(memory.data());
  }
  int32_t step() const { return rowBytes; }
  int32_t bytes() const { return rowBytes * rows; }

 private:
  WorkMemory memory;
  int32_t rowBytes = 0, rows = 0;
};

// The colour bytes of a frame inside a border that repeats its edge pixels: what a window filter reads.
class PaddedFrame {
 public:
  // False when there is no room for the copy.
  [[nodiscard]] bool copyFrom(Frame frame, int32_t border);

  // The copy of the frame's first pixel.
  const uint8_t* origin() const { return first; }
  int32_t step() const { return image.step(); }

 private:
  ScratchImage image;
  const uint8_t* first = nullptr;
};

// The last set-up of any object of one class. It only decides whether an object sets up again; each object works from
// its own numbers. So two objects on two threads can at worst set up once more than needed.
class SetupRecord {
 public:
  void note(const Effect_Base* object, ImageSize size) {
    lastObject.store(object, std::memory_order_relaxed);
    lastSize.store(std::bit_cast<uint64_t>(size), std::memory_order_relaxed);
  }
  bool isFrom(const Effect_Base* object) const { return lastObject.load(std::memory_order_relaxed) == object; }
  bool isFor(ImageSize size) const { return lastSize.load(std::memory_order_relaxed) == std::bit_cast<uint64_t>(size); }

 private:
  std::atomic<const Effect_Base*> lastObject = nullptr;
  std::atomic<uint64_t> lastSize = 0;  // an ImageSize in one word
};

}  // namespace vantrel
