// The memory that the 3D device works on. Its factories return null when memory is short or a size doesn't fit.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "platform/graphics/matrix.h"
#include "primitives/core/pixels.h"

namespace vantrel::graphics {

struct FreeBlock {
  void operator()(void* block) const;
};
template <class Item>
using Block = std::unique_ptr<Item[], FreeBlock>;

// An image of 0xXXRRGGBB pixels.
class Surface {
 public:
  static constexpr int32_t kLongestSide = INT16_MAX;

  // A texture.
  static std::unique_ptr<Surface> Create(ImageSize size);
  // The target of a resolve or a read-back. All our memory is of one kind, so it needs no pixels of its own: it shows
  // those of its source.
  static std::unique_ptr<Surface> CreateTarget(ImageSize size);
  void Show(const Surface& source) { pixels = source.pixels; }

  // The pixels, for the caller to read or write until Unlock. Rows are `pitch` bytes apart.
  struct Locked {
    uint8_t* pixels;
    int32_t pitch;
  };
  Locked Lock() { return {reinterpret_cast<uint8_t*>(pixels), 4 * size.width}; }
  void Unlock() {}

  // For the device. Rows have no gaps, and one row and one pixel more can be read than there are.
  uint32_t* row(ptrdiff_t y) const { return pixels + y * size.width; }
  ptrdiff_t pixelCount() const { return ptrdiff_t(size.width) * size.height; }

  const ImageSize size;

 private:
  explicit Surface(ImageSize size) : size(size) {}

  Block<uint32_t> memory;
  uint32_t* pixels = nullptr;
};

struct Vertex {
  Vector3 position, normal;
  uint32_t diffuse;  // 0xAARRGGBB
  float u, v;        // 0 to 1 from the texture's top left corner
};

class VertexBuffer {
 public:
  static std::unique_ptr<VertexBuffer> Create(std::span<const Vertex> vertices);

  const Vertex& operator[](size_t i) const { return vertices[i]; }

 private:
  explicit VertexBuffer(Block<Vertex> vertices) : vertices(std::move(vertices)) {}

  Block<Vertex> vertices;
};

// The image that is drawn into, with kSamples colours for each pixel. Nearly all pixels have the same colour in every
// sample and hold just that colour, opaque; a pixel that an edge runs through holds the index of its samples instead.
class BackBuffer {
 public:
  static constexpr int kSamples = 8;

  static std::unique_ptr<BackBuffer> Create(ImageSize size);

  ImageSize size() const { return image->size; }
  void Clear(uint32_t color);

  // Pixels that are covered whole are written here, as opaque colours.
  uint32_t* row(int32_t y) { return image->row(y); }
  // Gives an opaque colour to those samples of a pixel whose bits are set.
  void WriteSamples(int32_t x, int32_t y, uint32_t sampleBits, uint32_t color);

  // Gives each pixel the mean of its samples.
  const Surface& Resolve();

 private:
  struct EdgePixel {
    ptrdiff_t position;
    uint32_t samples[kSamples];
  };

  BackBuffer() = default;

  std::unique_ptr<Surface> image;
  Block<EdgePixel> edgePixels;
  uint32_t edgePixelCount = 0, edgePixelRoom = 0;
};

constexpr uint32_t kOpaque = 0xFF000000;

}  // namespace vantrel::graphics
