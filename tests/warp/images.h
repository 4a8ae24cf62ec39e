// An image of any of the warp's formats, in guarded memory of exactly its size.
#pragma once

#include "primitives/warp/warp.h"
#include "tests/support/images.h"

namespace vantrel {

constexpr int32_t kSmoothLinear = InterpolationLinear | InterpolationFlagSmoothEdge;

// In the order of the tables.
inline std::vector<int32_t> AllFormatCodes() {
  std::vector<int32_t> codes;
  for (int32_t i = 0; i < 24; ++i) codes.push_back(i / 6 * 8 + i % 6);
  return codes;
}

class WarpImage : public AnyImage {
 public:
  // Random elements; `gap` bytes between rows.
  WarpImage(int32_t code, int32_t width, int32_t height, int32_t gap = 0)
      : AnyImage(kTypes[code / 8], kLayouts[code % 8], {width, height}, {.gap = gap}),
        type(code & ~7),
        layout(code & 7) {
    forEachElement([&](int x, int y, int c) { set(x, y, c, randomValue()); });
  }

  bool integral() const { return type == WarpType_8u || type == WarpType_16u; }
  double largest() const { return type == WarpType_8u ? 255 : 65535; }
  int written() const { return pixelFormat.channels; }
  ImageSize size() const { return {width, height}; }
  ImageRect whole() const { return wholeOf(size()); }
  uint8_t* bytes() const { return static_cast<uint8_t*>(data()); }

  const int32_t type, layout;

 private:
  // In the order of WarpFormatCode.
  static constexpr ElementType kTypes[] = {Type_8u, Type_32f, Type_16u, Type_64f};
  static constexpr PixelFormat kLayouts[] = {kC1, kC3, kAC4, kP3, kC4, kP4};

  double randomValue() const { return integral() ? RandomInt(0, int32_t(largest())) : RandomReal(-100, 100); }
};

// Rows of gray values.
using GrayPicture = std::vector<std::vector<int>>;

// Expects draw(src, dst) to make `expected` of a black AC4 image, and to leave its fourth bytes 0. The source is
//   10  20  30  40
//   50  60  70  80
//   90 100 110 120
void ExpectRampDrawnAs(const GrayPicture& expected, auto draw) {
  WarpImage src(WarpLayout_AC4, 4, 3, 1), dst(WarpLayout_AC4, expected[0].size(), expected.size());
  src.forEachElement([&](int x, int y, int c) { src.set(x, y, c, 10 + 10 * x + 40 * y); });
  dst.forEachElement([&](int x, int y, int c) { dst.set(x, y, c, 0); });
  ASSERT_EQ(draw(src, dst), StatusOk);
  dst.forEachElement([&](int x, int y, int c) {
    EXPECT_EQ(dst.get(x, y, c), c < 3 ? expected[y][x] : 0) << "byte " << c << " at " << x << ", " << y;
  });
}

}  // namespace vantrel
