// Supersampling and the filter path take rows at any distance: bottom-up, padded, or not a whole number of elements.
#include "primitives/resize/antialias/antialias.h"
#include "primitives/resize/super/super.h"
#include "tests/resize/worker_support.h"

namespace vantrel {
namespace {

// The planes of an image, laid out anew at an odd address. Gaps count in bytes.
template <class T>
class LaidOut {
 public:
  // The planes follow one another in a single block of rows: in a planar image 20 rows high, plane
  // 2 starts at row 40. A packed image counts as one plane.
  LaidOut(const Image<T>& image, RowLayout layout)
      : planar(image.format.planar),
        planeCount(planar ? image.format.channels : 1),
        rows(image.step(), image.size.height * planeCount, {layout.gap, layout.bottomUp, 1}) {
    const int32_t height = image.size.height;
    for (int32_t i = 0; i < planeCount; ++i) {
      planes[i] = rows.row(i * height);
      for (int32_t y = 0; y < height; ++y) memcpy(rows.row(i * height + y), &image.at(0, y, i), image.step());
    }
  }

  // A planar image is passed as the array of its plane pointers, which lives in this object, so
  // the object must outlast the call.
  void* origin() { return planar ? static_cast<void*>(planes) : planes[0]; }

  // These three are initialised in the order of declaration, and each needs the one before it, so
  // they can't be rearranged.
  const bool planar;
  const int32_t planeCount;
  const GuardedRows<> rows;

 private:
  uint8_t* planes[4] = {};
};

template <class T>
std::vector<uint8_t> resized(Rules rules, const Image<T>& srcImage, const Image<T>& dstImage, const ResizeContext& c,
                             RowLayout srcLayout, RowLayout dstLayout) {
  // The destination starts from dstImage in every layout, so elements that the call leaves alone,
  // such as the spare one of kAC4, compare equal as well.
  LaidOut<T> src(srcImage, srcLayout), dst(dstImage, dstLayout);
  const ImageSize size = srcImage.size;
  const auto [stride, channels, planar] = srcImage.format;
  if (c.mode == InterpolationSuper) {
    const Guarded<> buffer(ResizeSuperBufferNeed_Sse2(size, c, stride));
    // The rules serve as the index, so the list must hold its builds in the order of Rules.
    const auto call = ALL_BUILDS(ResizeSuper)[int(rules)].call;
    call(src.origin(), size, src.rows.step, dst.origin(), dst.rows.step, c, buffer.data(), stride, channels,
         kTypeCode<T>, planar);
  } else {
    const Guarded<> buffer(ResizeAntialiasBufferNeed_Sse2(size, c, stride, kTypeCode<T>));
    const auto call = ALL_BUILDS(ResizeAntialiasWorker)[int(rules)].call;
    call(src.origin(), size.width, size.height, src.rows.step, dst.origin(), dst.rows.step, c.dstX, c.dstY, c.dstWidth,
         c.dstHeight, c.xInvFactor, c.yInvFactor, c.xOffset, c.yOffset, c.mode, buffer.data(), stride, channels,
         kTypeCode<T>, planar);
  }
  return dst.rows.contents();
}

template <class T>
void expectSameAtAnyStep(int32_t mode, Mapping mapping, PixelFormat format) {
  const Image<T> src({24, 20}, format);
  const ResizeContext context = ContextOf(src.size, mapping, mode);
  const Image<T> dst(DstSizeOf(context), format);
  // The list of ResizeSuper only supplies names and rules here; resized picks the function to call
  // by the mode.
  for (const auto& build : ALL_BUILDS(ResizeSuper)) {
    SCOPED_TRACE(testing::Message() << build.name << ", mode " << mode << ", type " << kTypeCode<T> << ", "
                                    << format.channels << " of " << format.stride << ", factor " << mapping.xFactor);
    const auto packed = resized(build.rules, src, dst, context, {0, false}, {0, false});
    // All gaps are odd, so with 2-byte and 4-byte elements the step is no whole number of
    // elements: 24 floats take 96 bytes, and a gap of 3 makes 99. Source and destination take
    // turns at being bottom-up.
    EXPECT_EQ(resized(build.rules, src, dst, context, {3, true}, {1, false}), packed);
    EXPECT_EQ(resized(build.rules, src, dst, context, {1, false}, {5, true}), packed);
  }
}

TEST(ByteSteps, ChangeNoResult) {
  const struct {
    int32_t mode;
    Mapping mapping;
  } kCases[] = {
      {InterpolationSuper, {0.4, 0.7, 1.3, 1.2}}, {InterpolationSuper, {1 / 3.0, 1 / 3.0, 1, 1}},
      {InterpolationSuper, {0.25, 0.25, 1, 1}},  // square blocks
      {InterpolationSuper, {0.25, 0.5, 1, 1}},   // oblong blocks
      {InterpolationCubic, {0.8, 0.6, 1.3, 1.2}},
  };
  for (const auto& [mode, mapping] : kCases) {
    for (const PixelFormat format : {kC1, kC3, kAC4, kC4, kP3}) {
      expectSameAtAnyStep<uint8_t>(mode, mapping, format);
      expectSameAtAnyStep<int16_t>(mode, mapping, format);
      expectSameAtAnyStep<float>(mode, mapping, format);
    }
  }
}

}  // namespace
}  // namespace vantrel
