// Surfaces, vertex buffers and the multisampled back buffer.
#include "platform/graphics/resources.h"

#include <algorithm>
#include <bit>

#include "primitives/core/memory.h"

namespace vantrel::graphics {
namespace {

template <class Item>
Block<Item> allocate(int64_t count) {
  return Block<Item>(static_cast<Item*>(MemAllocAligned(count * sizeof(Item))));
}

uint32_t meanColor(std::span<const uint32_t> colors) {
  uint32_t mean = kOpaque;
  for (const int shift : {0, 8, 16}) {
    uint32_t sum = colors.size() / 2;
    for (const uint32_t color : colors) sum += color >> shift & 0xFF;
    mean |= sum / colors.size() << shift;
  }
  return mean;
}

}  // namespace

void FreeBlock::operator()(void* block) const { MemFreeAligned(block); }

std::unique_ptr<Surface> Surface::Create(ImageSize size) {
  std::unique_ptr<Surface> surface = CreateTarget(size);
  if (!surface) return nullptr;
  const int32_t slack = size.width + 1;
  if (!(surface->memory = allocate<uint32_t>(surface->pixelCount() + slack))) return nullptr;
  surface->pixels = surface->memory.get();
  std::fill_n(surface->row(size.height), slack, 0);
  return surface;
}

std::unique_ptr<Surface> Surface::CreateTarget(ImageSize size) {
  if (size.width > kLongestSide || size.height > kLongestSide) return nullptr;
  return std::unique_ptr<Surface>(new (std::nothrow) Surface(size));
}

std::unique_ptr<VertexBuffer> VertexBuffer::Create(std::span<const Vertex> vertices) {
  Block<Vertex> copy = allocate<Vertex>(vertices.size());
  if (!copy) return nullptr;
  std::ranges::copy(vertices, copy.get());
  return std::unique_ptr<VertexBuffer>(new (std::nothrow) VertexBuffer(std::move(copy)));
}

std::unique_ptr<BackBuffer> BackBuffer::Create(ImageSize size) {
  constexpr int64_t kEdgesAcross = 16;  // room for so many edges from corner to corner
  std::unique_ptr<BackBuffer> buffer(new (std::nothrow) BackBuffer);
  if (!buffer || !(buffer->image = Surface::Create(size))) return nullptr;
  buffer->edgePixelRoom = std::min(kEdgesAcross * (size.width + size.height), buffer->image->pixelCount());
  buffer->edgePixels = allocate<EdgePixel>(buffer->edgePixelRoom);
  return buffer->edgePixels ? std::move(buffer) : nullptr;
}

void BackBuffer::Clear(uint32_t color) {
  std::fill_n(image->row(0), image->pixelCount(), color | kOpaque);
  edgePixelCount = 0;
}

void BackBuffer::WriteSamples(int32_t x, int32_t y, uint32_t sampleBits, uint32_t color) {
  uint32_t& pixel = image->row(y)[x];
  if (pixel >= kOpaque) {
    if (edgePixelCount == edgePixelRoom) {  // further edges stay hard
      if (2 * std::popcount(sampleBits) >= kSamples) pixel = color;
      return;
    }
    EdgePixel& split = edgePixels[edgePixelCount];
    split.position = &pixel - image->row(0);
    std::ranges::fill(split.samples, pixel);
    pixel = edgePixelCount++;
  }
  for (int sample = 0; sample < kSamples; ++sample) {
    if (sampleBits >> sample & 1) edgePixels[pixel].samples[sample] = color;
  }
}

const Surface& BackBuffer::Resolve() {
  for (uint32_t i = 0; i < edgePixelCount; ++i) {
    uint32_t& pixel = image->row(0)[edgePixels[i].position];
    if (pixel == i) pixel = meanColor(edgePixels[i].samples);  // unless it has been painted over
  }
  edgePixelCount = 0;
  return *image;
}

}  // namespace vantrel::graphics
