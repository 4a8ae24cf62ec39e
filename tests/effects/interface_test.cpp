// The nine calls, and the promises that every effect keeps.
#include <set>
#include <thread>

#include "effects/effect_table.h"
#include "tests/effects/published.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

TEST(Interface, EnumeratesTheEffects) {
  EXPECT_EQ(Vantrel_AllEffectCount(), 48);
  for (int32_t i = 0; i < 48; ++i) {
    // The index order is part of the check, so a moved table row fails here even if its contents
    // are right.
    const PublishedEffect& effect = kPublishedEffects[i];
    EXPECT_EQ(Vantrel_EffectID(i), effect.id);
    EXPECT_STREQ(Vantrel_EffectName(effect.id), effect.name);
    EXPECT_EQ(Vantrel_EffectType(effect.id), effect.type) << effect.name;
  }
}

TEST(Interface, RefusesUnknownNumbersAndNullPointers) {
  EXPECT_EQ(Vantrel_EffectID(48), -1);
  EXPECT_EQ(Vantrel_EffectID(-1), -1);
  EXPECT_EQ(Vantrel_EffectType(1021), -1);
  EXPECT_EQ(Vantrel_EffectName(1021), nullptr);
  EXPECT_EQ(Vantrel_NewInstance(1021), nullptr);

  // A valid handle makes the null settings pointer the only possible reason for a refusal.
  const TestEffect gray(1036);
  Args args = {};
  Pixel pixel = {};
  EXPECT_EQ(Vantrel_SetEffectArgs(nullptr, args.data()), -1);
  EXPECT_EQ(Vantrel_GetEffectArgs(nullptr, args.data()), -1);
  EXPECT_EQ(Vantrel_SetEffectArgs(gray.handle, nullptr), -1);
  EXPECT_EQ(Vantrel_GetEffectArgs(gray.handle, nullptr), -1);
  EXPECT_EQ(Vantrel_Proc(nullptr, pixel.data(), 1, 1), -1);
  // Nothing is returned to compare. The test passes if the call comes back.
  Vantrel_Destory(nullptr);
}

class EveryEffect : public testing::TestWithParam<int32_t> {
 protected:
  bool isOneOf(std::set<int32_t> ids) const { return ids.contains(id); }
  bool isRotate() const { return isOneOf({1017, 1018, 1019, 1020}); }
  // Not Explode, Rand and Cube, which draw on chance or the clock.
  bool isRepeatable() const { return !isOneOf({1050, 1055, 1070}); }

  const int32_t id = GetParam();
};

TEST_P(EveryEffect, LeavesABadFrameAlone) {
  // Effects 1050 to 1070 report success for a frame they cannot use, and the others return -1. In
  // either case the pixel must stay as it is.
  const bool silent = id >= 1050 && id <= 1070;
  TestEffect effect(id);
  Pixel pixel = {1, 2, 3, 4};
  EXPECT_EQ(Vantrel_Proc(effect.handle, nullptr, 1, 1), silent ? 0 : -1);
  for (const auto& [width, height] : {std::pair{0, 1}, {1, 0}, {-1, -1}, {INT32_MIN, 1}}) {
    EXPECT_EQ(Vantrel_Proc(effect.handle, pixel.data(), width, height), silent ? 0 : -1);
  }
  EXPECT_EQ(pixel, (Pixel{1, 2, 3, 4}));
}

TEST_P(EveryEffect, TakesAnySettingsAndSizeAndTreatsTheFourthByteAsPromised) {
  // Three promises differ from keeping the byte: the listed ids may write anything, rotations
  // write 0, and 1050 to 1054 write 255 unless they return the frame unchanged.
  const bool replacesFourth = isOneOf({1003, 1006, 1007, 1056, 1070}), opaque = id >= 1050 && id <= 1054;
  const int32_t values[] = {INT32_MIN, -200, -3, 0, 1, 2, 3, 5, 9, 10, 45, 200, INT32_MAX};
  const auto any = [&] { return RandomOf(values); };
  TestEffect effect(id);
  for (int round = 0; round < 200; ++round) {
    // Even rounds keep the width to 3 and every third round keeps the height to 3, so rounds
    // divisible by 6 have tiny frames.
    const TestFrame frame = RandomFrame(RandomInt(1, round % 2 ? 70 : 3), RandomInt(1, round % 3 ? 40 : 3));
    const TestFrame result = effect(frame);
    if (!replacesFourth && !(opaque && result == frame)) {
      for (size_t i = 0; i < frame.pixels.size(); ++i) {
        ASSERT_EQ(result.pixels[i][3], isRotate() ? 0 : opaque ? 255 : frame.pixels[i][3]) << "round " << round;
      }
    }
    // Settings first change at the end of round 20, so rounds 0 to 20 run on the defaults. The
    // last value is the effect's own id, without which the stereoscopic effects would ignore a
    // depth's sign.
    if (round >= 20) effect.set({any(), round % 4 ? any() : 0, round % 4 ? any() : 0, 0, any(), id});
  }
}

// The window filters take a frame of this width in bands of 8 to 24 rows.
constexpr int32_t kWideFrame = 4100;

TEST_P(EveryEffect, DoesAllOrNothingWhicheverAllocationFailsAndLeaksNothing) {
  const TestFrame frame = RandomFrame(kWideFrame, 51), expected = TestEffect(id)(frame);
  // Effects that draw on chance or the clock have no fixed result, so any change to the frame
  // counts as done.
  const auto isDone = [&](const TestFrame& result) { return isRepeatable() ? result == expected : result != frame; };
  // Either a single request is refused and later ones succeed, or all are refused from that point
  // on.
  for (const size_t refused : {size_t(1), SIZE_MAX}) {
    bool anyFailed = true;
    // Each pass grants one request more. An effect that makes three requests fails with 0, 1 and 2
    // granted, and the pass with 3 granted ends the loop after checking an undisturbed run.
    for (size_t granted = 0; anyFailed; ++granted) {
      SCOPED_TRACE(testing::Message() << granted << " granted, then " << refused << " refused");
      AllocationWatch watch(granted, refused);
      {
        // The instance is created under the watch, so its own allocation can be the one that
        // fails.
        TestEffect effect(id);
        const TestFrame starved = effect(frame);
        // Counted before the second run below adds requests of its own.
        anyFailed = watch.requests.size() > granted;
        EXPECT_TRUE(anyFailed ? starved == frame || starved == expected : isDone(starved));
        // With memory back, the same instance has to recover without being created anew.
        watch.granted = SIZE_MAX;
        const bool staysOff = anyFailed && id == 1070;  // Cube tries once per frame size
        EXPECT_TRUE(staysOff ? effect(frame) == frame : isDone(effect(frame)));
      }
      // The block above ends first, so the effect and its frames are gone before the live blocks
      // are counted.
      EXPECT_EQ(watch.liveBlocks, 0);
    }
  }
}

TEST_P(EveryEffect, AllocatesNoMoreOftenForAHigherFrame) {
  const auto allocations = [&](int32_t height) {
    const AllocationWatch watch;
    TestEffect{id}(TestFrame(kWideFrame, height));
    return watch.requests.size();
  };
  // At most 24 rows make a band, so 51 rows need at least three bands where 8 rows fit in one.
  // Equal counts mean that no band allocates for itself.
  EXPECT_EQ(allocations(51), allocations(8));
}

TEST_P(EveryEffect, IgnoresAndKeepsTheHostsRoundingMode) {
  // The expected frame is made before the host's mode changes.
  const TestFrame frame = RandomFrame(161, 91), expected = TestEffect(id)(frame);
  for (const int mode : {FE_UPWARD, FE_DOWNWARD, FE_TOWARDZERO}) {
    const HostRounding host(mode);
    const uint32_t before = CpuGetMxcsr() & kMxcsrRoundingBits;
    const TestFrame result = TestEffect(id)(frame);
    const uint32_t after = CpuGetMxcsr() & kMxcsrRoundingBits;
    EXPECT_EQ(after, before);
    // For effects without a fixed result, only the kept rounding mode is checked.
    EXPECT_TRUE(!isRepeatable() || SameFrame(result, expected)) << "mode " << mode;
  }
}

TEST_P(EveryEffect, RunsOnSeveralThreadsAtOnce) {
  std::vector<std::pair<TestFrame, TestFrame>> jobs;
  for (int i = 0; i < 4; ++i) {
    const TestFrame frame = RandomFrame(20 + 17 * i, 40 - 7 * i);
    // Expected frames are made one after another, before any thread starts.
    jobs.emplace_back(frame, TestEffect(id)(frame));
  }
  // Declared after `jobs`, so the threads are joined before the frames they refer to go away.
  std::vector<std::jthread> threads;
  for (const auto& job : jobs) {
    threads.emplace_back([&] {
      // Each thread has its own instance, so a mismatch points to state that instances share.
      TestEffect effect(id);
      for (int round = 0; round < 30; ++round) {
        const TestFrame result = effect(job.first);
        if (isRepeatable()) {
          ASSERT_TRUE(SameFrame(result, job.second));
        }
      }
    });
  }
}

// The ids come from the effect table itself, so a new row there gets all these tests without a
// change here.
std::vector<int32_t> allIds() {
  std::vector<int32_t> ids;
  for (const EffectTableRow& row : gEffectTable) ids.push_back(row.id);
  return ids;
}

INSTANTIATE_TEST_SUITE_P(Id, EveryEffect, testing::ValuesIn(allIds()), testing::PrintToStringParamName());

}  // namespace
}  // namespace vantrel
