// Frames and images of any format in guarded rows.
#include "tests/support/images.h"

namespace vantrel {
namespace {

// Builds test frames and images on guarded rows and reaches their elements through a type chosen
// at run time. The switch here hands its visitor a zero of the matching C++ type, so a generic
// lambda can take the type from its argument. Element sizes, reads and writes all go through it.
// Reads and writes find their place from a plane's top row and a step, which is negative when rows
// lie bottom-up.
template <class Visit>
auto withElement(ElementType type, Visit visit) {
  switch (type) {
    case Type_8u: return visit(uint8_t());
    case Type_16u: return visit(uint16_t());
    case Type_16s: return visit(int16_t());
    case Type_32f: return visit(float());
    default: return visit(double());
  }
}

}  // namespace

StoredFrame::StoredFrame(const TestFrame& frame, RowLayout layout)
    : width(frame.width), height(frame.height), step(layout.pitchOf(4 * width)), rows(4 * width, height, layout) {
  for (int32_t y = 0; y < height; ++y) memcpy(rows.row(y), &frame.at(0, y), 4 * width);
}

TestFrame StoredFrame::frame() const {
  TestFrame result(width, height);
  for (int32_t y = 0; y < height; ++y) memcpy(&result.at(0, y), rows.row(y), 4 * width);
  return result;
}

int32_t ElementBytes(ElementType type) {
  return withElement(type, [](auto element) { return int32_t(sizeof element); });
}

AnyImage::AnyImage(ElementType type, PixelFormat format, ImageSize size, RowLayout layout)
    : elementType(type),
      pixelFormat(format),
      width(size.width),
      height(size.height),
      step(layout.pitchOf(width * format.stride * ElementBytes(type))) {
  for (int32_t k = 0; k < (format.planar ? format.channels : 1); ++k) {
    // One block per plane, or a single one for interleaved elements. A deque grows without moving
    // its blocks, and GuardedRows can be neither copied nor moved.
    planes[k] = memory.emplace_back(width * format.stride * ElementBytes(type), height, layout).row(0);
  }
}

void* AnyImage::data() const { return pixelFormat.planar ? (void*)planes : planes[0]; }

uint8_t* AnyImage::address(int32_t x, int32_t y, int32_t e) const {
  const int32_t stride = pixelFormat.stride;
  // With stride 4 and 16-bit elements, e = 2 at x = 3 lies in plane 0, (3 * 4 + 2) * 2 = 28 bytes
  // into the row. With stride 1, e = 3 picks plane 3 and adds nothing to x.
  return rowAt(planes[e / stride], step, y) + (x * stride + e % stride) * ElementBytes(elementType);
}

double AnyImage::get(int32_t x, int32_t y, int32_t e) const {
  return withElement(elementType, [&]<class T>(T) { return double(load<T>(address(x, y, e))); });
}

void AnyImage::set(int32_t x, int32_t y, int32_t e, double value) {
  // The cast cuts fractions off for integer types, so the value must fit the type.
  withElement(elementType, [&]<class T>(T) { store(address(x, y, e), T(value)); });
}

void AnyImage::forEachElement(const std::function<void(int32_t, int32_t, int32_t)>& visit) const {
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) {
      for (int32_t e = 0; e < elements(); ++e) visit(x, y, e);
    }
  }
}

std::vector<double> AnyImage::values() const {
  std::vector<double> all;
  forEachElement([&](int32_t x, int32_t y, int32_t e) { all.push_back(get(x, y, e)); });
  return all;
}

}  // namespace vantrel
