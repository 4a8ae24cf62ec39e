// The fixed filters: the ten primitives, and their workers in all types and layouts.
#include "primitives/filters/fixed/fixed.h"

#include <xmmintrin.h>

#include <map>

#include "primitives/filters/filters.h"
#include "tests/filters/images.h"

namespace vantrel {
namespace {

using AnyFilter = std::function<Status(const uint8_t*, int32_t, uint8_t*, int32_t, int32_t, int32_t)>;

// Calls check(filter, mask) for every build of the fourteen filters.
void forEachFilter(const std::function<void(const AnyFilter&, const TestMask&)>& check) {
  // maskCode is empty for filters with one mask and a single code for those with two sizes. It
  // goes after the image arguments, so both kinds fit the signature of AnyFilter.
  const auto each = [&](const auto& builds, const TestMask& mask, auto... maskCode) {
    for (const auto& build : builds) {
      SCOPED_TRACE(build.name + (" of radius " + std::to_string(mask.radius())));
      // The filter handed to check refers to locals of this call, so a check must not keep it. The
      // mask is a reference to the constant itself, which lets checks tell masks apart by address.
      check([&](auto... images) { return build.call(images..., maskCode...); }, mask);
    }
  };
  each(ALL_BUILDS(FilterPrewittHoriz), kPrewittHoriz);
  each(ALL_BUILDS(FilterPrewittVert), kPrewittVert);
  each(ALL_BUILDS(FilterSobelHoriz), kSobelHoriz);
  each(ALL_BUILDS(FilterSobelVert), kSobelVert);
  each(ALL_BUILDS(FilterRobertsDown), kRobertsDown);
  each(ALL_BUILDS(FilterRobertsUp), kRobertsUp);
  each(ALL_BUILDS(FilterLaplace), kHipass3, Mask3x3);
  each(ALL_BUILDS(FilterLaplace), kLaplace5, Mask5x5);
  each(ALL_BUILDS(FilterHipass), kHipass3, Mask3x3);
  each(ALL_BUILDS(FilterHipass), kHipass5, Mask5x5);
  each(ALL_BUILDS(FilterGauss), kGauss3, Mask3x3);
  each(ALL_BUILDS(FilterGauss), kGauss5, Mask5x5);
  each(ALL_BUILDS(FilterLowpass), kLowpass3, Mask3x3);
  each(ALL_BUILDS(FilterLowpass), kLowpass5, Mask5x5);
}

// Integer results must not depend on the host's rounding mode, which must be left as it was.
template <class In, class Out>
void expectMask(const auto& filter, const TestMask& mask, PixelFormat format) {
  for (const int32_t width : kTestWidths) {
    const int32_t height = RandomInt(1, 18);
    const TestImage<In> src(width, height, format, mask.radius());
    const TestImage<Out> dst(width, height, format);
    const auto run = [&] {
      EXPECT_EQ(filter(src.data(), src.step(), dst.data(), dst.step(), width, height), StatusOk);
    };
    const auto runTruncating = [&] {
      const HostRounding host(FE_TOWARDZERO);
      const uint32_t mode = _MM_GET_ROUNDING_MODE();
      run();
      EXPECT_EQ(_MM_GET_ROUNDING_MODE(), mode);
    };
    const bool truncating = std::is_integral_v<Out> && RandomInt(0, 1);
    // becomes() works out the expected pixels before it calls the lambda, so Quotient still rounds
    // to nearest. Float results are left out of the truncating runs, as their products would then
    // round differently from the expected ones.
    ASSERT_TRUE(dst.becomes(mask.over<Out>(src), [&] { truncating ? runTruncating() : run(); }));
  }
}

TEST(FixedFilters, ApplyTheirMasks) {
  forEachFilter(
      [](const AnyFilter& filter, const TestMask& mask) { expectMask<uint8_t, uint8_t>(filter, mask, kAC4); });
}

// Wide images are taken in tiles of 64 x 32, which may overlap on the right and be cut short below.
TEST(FixedFilters, ApplyTheirMasksAcrossTiles) {
  // 63 and 64 fit one tile across, 65 is one column more. 128 x 35 is two whole tiles across and
  // leaves 3 rows below the first 32; 139 x 66 leaves 11 columns after two tiles and 2 rows after
  // two.
  const std::pair<int32_t, int32_t> sizes[] = {{63, 5}, {64, 1}, {65, 32}, {128, 35}, {139, 66}};
  forEachFilter([&](const AnyFilter& filter, const TestMask& mask) {
    if (&mask != &kGauss5 && &mask != &kLaplace5) return;
    for (const auto& size : sizes) {
      const TestImage<uint8_t> src(size.first, size.second, kAC4, 2), dst(size.first, size.second);
      ASSERT_TRUE(dst.becomes(mask.over<uint8_t>(src),
                              [&] { filter(src.data(), src.step(), dst.data(), dst.step(), dst.width, dst.height); }));
    }
  });
}

TEST(FixedFilters, KeepEveryFlatValueUnderGauss) {
  const TestImage<uint8_t> src(69, 9, kAC4, 2), dst(69, 9);
  for (const int32_t maskCode : {Mask3x3, Mask5x5}) {
    for (int32_t value = 0; value < 256; ++value) {
      // This fills the margins too, so the window meets no other value. The weights add up to the
      // divisor, 16 or 571: for 255 the 5x5 sum is 571 * 255 = 145605, and the quotient must be
      // 255 again, however the filter divides.
      src.fill(uint8_t(value));
      ASSERT_TRUE(dst.becomes([=](auto...) { return uint8_t(value); },
                              [&] { FilterGauss(src.data(), src.step(), dst.data(), dst.step(), 69, 9, maskCode); }));
    }
  }
}

TEST(FixedFilters, RefuseInOrder) {
  uint8_t pixel[4] = {};
  forEachFilter([&](const AnyFilter& filter, const TestMask&) {
    // Where a call has two bad arguments, the status shows which check comes first: a null pointer
    // before a width of 0, and a height of 0 before a step of 0.
    EXPECT_EQ(filter(nullptr, 4, pixel, 4, 0, 1), StatusNullPointer);
    EXPECT_EQ(filter(pixel, 4, nullptr, 4, 1, 1), StatusNullPointer);
    EXPECT_EQ(filter(pixel, 0, pixel, 4, 1, 0), StatusBadSize);
    EXPECT_EQ(filter(pixel, 4, pixel, 0, 1, 1), StatusBadStep);
  });
  for (const auto& filter : {FilterLaplace, FilterHipass, FilterGauss, FilterLowpass}) {
    EXPECT_EQ(filter(pixel, 0, pixel, 4, 1, 1, 44), StatusBadStep);
    EXPECT_EQ(filter(pixel, 4, pixel, 4, 1, 1, 35), StatusBadMaskSize);
  }
}

TEST(FixedFilters, AskForOneBufferAndChangeNothingWithoutIt) {
  const std::map<const TestMask*, size_t> bytes = {
      {&kPrewittHoriz, 1024}, {&kSobelHoriz, 1024}, {&kLaplace5, 12 * 160}, {&kGauss5, 12 * 160}};
  const TestImage<uint8_t> src(17, 1, kAC4, 2), dst(17, 1);
  forEachFilter([&](const AnyFilter& filter, const TestMask& mask) {
    if (&mask == &kRobertsDown || &mask == &kRobertsUp) return;
    const AllocationWatch watch(0);
    const HostRounding host(FE_TOWARDZERO);
    for (const int32_t width : {17, 1 << 29, INT32_MAX}) {  // the last two need more than can be asked for
      EXPECT_TRUE(dst.survives(
          [&] { EXPECT_EQ(filter(src.data(), src.step(), dst.data(), dst.step(), width, 1), StatusNoMemory); }));
    }
    // Three calls but one request: only the width of 17 may reach the allocator. The wider two
    // must give StatusNoMemory on the size alone, before asking.
    EXPECT_EQ(watch.requests, std::vector<size_t>{bytes.contains(&mask) ? bytes.at(&mask) : 384});
    EXPECT_EQ(_MM_GET_ROUNDING_MODE(), _MM_ROUND_TOWARD_ZERO);
  });
}

using AnyWorker = std::function<Status(const void*, int32_t, void*, int32_t, int32_t, int32_t, int32_t, int32_t)>;

template <class In, class Out = In>
void expectWorker(const AnyWorker& worker, const TestMask& mask, FixedFilterDataType type, int32_t channelCode) {
  SCOPED_TRACE(testing::Message() << "type " << type << ", channel code " << channelCode);
  // Indexed by channel code less one, so code 2 means C4 and code 4 means AC4, not a number of
  // channels.
  const PixelFormat formats[] = {kC1, kC4, kC3, kAC4};
  expectMask<In, Out>([&](auto... images) { return worker(images..., type, channelCode); }, mask,
                      formats[channelCode - 1]);
}

void expectAllFormats(const AnyWorker& worker, const TestMask& mask) {
  for (int32_t channelCode = 1; channelCode <= 4; ++channelCode) {
    expectWorker<uint8_t>(worker, mask, FixedType8u, channelCode);
    expectWorker<int16_t>(worker, mask, FixedType16s, channelCode);
    expectWorker<float>(worker, mask, FixedType32f, channelCode);
  }
  // These two masks stand for the Laplace workers, which also widen to 16 bits. There sums come
  // through unclipped: the positive weights of kLaplace5 total 44, so bytes give at most 44 * 255
  // = 11220.
  if (&mask != &kHipass3 && &mask != &kLaplace5) return;
  expectWorker<uint8_t, int16_t>(worker, mask, FixedType8u16s, FixedChannelsC1);
  expectWorker<int8_t, int16_t>(worker, mask, FixedType8s16s, FixedChannelsC1);
}

TEST(FixedFilterWorkers, ServeEveryTypeAndLayout) {
  const auto each = [](const auto& builds, const TestMask& mask, auto... flag) {
    for (const auto& build : builds) {
      SCOPED_TRACE(build.name);
      // One work memory serves a build through all types, layouts and widths, so no result may
      // depend on what earlier calls left in it.
      WorkMemory work;
      expectAllFormats(
          [&](const void* src, int32_t srcStep, void* dst, int32_t dstStep, int32_t width, int32_t height,
              auto... format) {
            return build.call(work, src, srcStep, dst, dstStep, width, height, flag..., format...);
          },
          mask);
    }
  };
  each(FIVE_BUILDS(FixedFilterHorizWorker), kPrewittHoriz, FlagPrewitt);
  each(FIVE_BUILDS(FixedFilterHorizWorker), kSobelHoriz, FlagSobel);
  each(FIVE_BUILDS(FixedFilterVertWorker), kPrewittVert, FlagPrewitt);
  each(FIVE_BUILDS(FixedFilterVertWorker), kSobelVert, FlagSobel);
  each(ALL_BUILDS(FixedFilterLaplaceWorker3x3), kHipass3);
  each(ALL_BUILDS(FixedFilterGaussWorker3x3), kGauss3);
  each(ALL_BUILDS(FixedFilterLowpassWorker3x3), kLowpass3);
  each(ALL_BUILDS(FixedFilterLaplaceGaussWorker5x5), kLaplace5, FlagLaplace);
  each(ALL_BUILDS(FixedFilterLaplaceGaussWorker5x5), kGauss5, FlagGauss);
  each(ALL_BUILDS(FixedFilterHipassWorker5x5), kHipass5);
  each(ALL_BUILDS(FixedFilterLowpassWorker5x5), kLowpass5);
}

TEST(FixedFilterWorkers, LeaveFloatsToTheHostsRoundingMode) {
  const TestImage<float> src(1, 1, kC1, 2);
  src.fill(3);
  float lowpass = 0, gauss = 0;
  {
    const HostRounding host(FE_TOWARDZERO);
    WorkMemory work;
    // The window adds up to 25 * 3 = 75, and 0.04 as a float lies just below 1/25. The product,
    // about 2.99999993, rounds to 3 to nearest but to the next float below 3 when truncating.
    // Gauss multiplies 571 * 3 = 1713 by a rounded 1/571 with the same outcome, so a worker that
    // switched to nearest for floats would fail.
    FixedFilterLowpassWorker5x5_Sse2(work, src.data(), src.step(), &lowpass, 4, 1, 1, FixedType32f, FixedChannelsC1);
    FixedFilterLaplaceGaussWorker5x5_Sse2(work, src.data(), src.step(), &gauss, 4, 1, 1, FlagGauss, FixedType32f,
                                          FixedChannelsC1);
  }
  EXPECT_EQ(lowpass, std::nextafter(3.0f, 0.0f));
  EXPECT_EQ(gauss, std::nextafter(3.0f, 0.0f));
}

TEST(FixedFilterDifference, ScalesByAnyPowerOfTwoAlsoInPlace) {
  for (const auto& build : ALL_BUILDS(FixedFilterDiffWorker)) {
    for (int32_t scale = -10; scale <= 10; ++scale) {
      const TestImage<uint8_t> first(23, 9), second(23, 9), third(23, 9);
      const auto expected = [&](int32_t x, int32_t y, int32_t c) {
        // This is (second - first) / 2^scale, held in units of 1/1024 so that the shift is never
        // negative. For a difference of 10, scale 2 gives 2560 / 1024 = 2.5, which goes to the
        // even 2; scale -10 gives 10240, limited to 255.
        return Quotient<uint8_t>(int64_t(second.at(x, y, c) - first.at(x, y, c)) << (10 - scale), 1024);
      };
      // third goes first, while both operands are whole. Then odd scales write over first and even
      // ones over second, which is why the images are drawn anew for each scale.
      for (const auto* dst : {&third, scale % 2 ? &first : &second}) {
        EXPECT_TRUE(dst->becomes(expected,
                                 [&] {
                                   EXPECT_EQ(build.call(first.data(), first.step(), second.data(), second.step(),
                                                        dst->data(), dst->step(), 23, 9, scale),
                                             StatusOk);
                                 }))
            << build.name << ", scale " << scale;
      }
    }
    uint8_t pixel[4] = {};
    EXPECT_EQ(build.call(pixel, 4, nullptr, 4, pixel, 4, 1, 0, 0), StatusNullPointer);
    EXPECT_EQ(build.call(pixel, 4, pixel, 4, pixel, 4, 1, 0, 0), StatusBadSize);
  }
}

TEST(FixedFilterDifference, RowsMayEndWithinAPixel) {
  const Guarded first(std::vector<uint8_t>{1, 1, 1, 1, 1, 9, 1}), second(std::vector<uint8_t>{2, 4, 6, 8, 4, 2, 8});
  const Guarded dst(std::vector<uint8_t>(7, 99));
  // Seven bytes are one pixel and three bytes of the next. Halved, the differences 1, 3 and 5 are
  // ties that go to the even 0, 2 and 2; then 3, -7 and 7 give 2, 0 by clamping, and 4. The fourth
  // byte stays 99.
  FixedFilterDiffRowShiftRight_8u_AC4_Sse2(first.data(), second.data(), dst.data(), 7, 1);
  EXPECT_EQ(dst.contents(), (std::vector<uint8_t>{0, 2, 2, 99, 2, 0, 4}));
}

}  // namespace
}  // namespace vantrel
