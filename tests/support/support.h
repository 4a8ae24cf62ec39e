// What tests share: all builds of a function, guarded memory, random data, an allocator that fails, frames and effects.
// Images for primitives are in images.h.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cfenv>
#include <cstdint>
#include <filesystem>
#include <random>
#include <vector>

#include "primitives/core/build.h"
#include "vantrel.h"

namespace vantrel {

// Builds

template <class Function>
struct Build {
  const char* name;
  Rules rules;
  Function* call;
};

bool ProcessorRuns(Rules rules);

template <class Function>
std::vector<Build<Function>> RunnableBuilds(std::vector<Build<Function>> builds) {
  std::erase_if(builds, [](const auto& build) { return !ProcessorRuns(build.rules); });
  return builds;
}

// One entry of such a list: BUILD_OF(Avx, Name_Avx).
// clang-format off
#define BUILD_OF(rules, function) {#function, Rules::rules, function}
// clang-format on

// The bodies of a function that this processor can run: for (const auto& build : ALL_BUILDS(Name)) build.call(...)
#define ALL_BUILDS(name) BUILDS_NAMED(name, name, name, name)
// The same for a function whose stem differs by build.
#define BUILDS_NAMED(sse2, ssse3, sse41, avx)                                                         \
  RunnableBuilds<decltype(sse2##_Sse2)>({BUILD_OF(Sse2, sse2##_Sse2), BUILD_OF(Ssse3, ssse3##_Ssse3), \
                                         BUILD_OF(Sse41, sse41##_Sse41), BUILD_OF(Avx, avx##_Avx)})

// The thread rounds in one of the modes of <cfenv> while it lives, as a host's might.
class HostRounding {
 public:
  explicit HostRounding(int mode) { std::fesetround(mode); }
  HostRounding(const HostRounding&) = delete;
  HostRounding& operator=(const HostRounding&) = delete;
  ~HostRounding() { std::fesetround(FE_TONEAREST); }
};

// Random data: the same sequence in every run of a test.

std::mt19937& Random();
int32_t RandomInt(int32_t low, int32_t high);  // both included
double RandomReal(double low, double high);
std::vector<uint8_t> RandomBytes(size_t count);

auto RandomOf(const auto& values) { return values[RandomInt(0, std::size(values) - 1)]; }

// Memory

// Exactly `size` bytes, `offset` past a multiple of 64, between two guards. A write to a guard fails the test when the
// block goes; under the address sanitizer a read does too.
class GuardedBlock {
 public:
  GuardedBlock(size_t size, size_t offset);
  GuardedBlock(const GuardedBlock&) = delete;
  GuardedBlock& operator=(const GuardedBlock&) = delete;
  ~GuardedBlock();
  uint8_t* data() const { return start; }

 private:
  std::vector<uint8_t> memory;
  uint8_t* start;
  size_t size;
};

// An array in such a block. Made from a count it holds junk, as a work buffer does.
template <class T = uint8_t>
class Guarded {
 public:
  explicit Guarded(size_t count, size_t byteOffset = 0) : block(count * sizeof(T), byteOffset), count(count) {}
  explicit Guarded(const std::vector<T>& items, size_t byteOffset = 0) : Guarded(items.size(), byteOffset) {
    if (count) memcpy(block.data(), items.data(), count * sizeof(T));
  }

  T* data() const { return reinterpret_cast<T*>(block.data()); }
  size_t size() const { return count; }
  T& operator[](size_t i) const { return data()[i]; }
  std::vector<T> contents() const {
    std::vector<T> items(count);
    if (count) memcpy(items.data(), block.data(), count * sizeof(T));
    return items;
  }

 private:
  GuardedBlock block;
  size_t count;
};

// While it lives, it records what the aligned allocator asks for, and memory runs out after `granted` requests: for
// good, or for `refused` requests.
class AllocationWatch {
 public:
  explicit AllocationWatch(size_t granted = SIZE_MAX, size_t refused = SIZE_MAX);
  AllocationWatch(const AllocationWatch&) = delete;
  AllocationWatch& operator=(const AllocationWatch&) = delete;
  ~AllocationWatch();

  std::vector<size_t> requests;  // block sizes, without the allocator's own bytes; refused ones too
  int32_t liveBlocks = 0;        // granted minus released
  size_t granted, refused;
};

// A new, empty folder that goes with everything in it.
class TemporaryFolder {
 public:
  TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;
  ~TemporaryFolder();

  std::filesystem::path path;
};

// Effects

using Pixel = std::array<uint8_t, 4>;  // blue, green, red, fourth
using Args = std::array<int32_t, VANTREL_ARG_COUNT>;

struct TestFrame {
  TestFrame(int32_t width, int32_t height, Pixel fill = {})
      : width(width), height(height), pixels(size_t(width) * height, fill) {}

  Pixel& at(int32_t x, int32_t y) { return pixels[size_t(y) * width + x]; }
  const Pixel& at(int32_t x, int32_t y) const { return pixels[size_t(y) * width + x]; }
  // The nearest pixel inside the frame.
  const Pixel& nearest(int32_t x, int32_t y) const;
  bool operator==(const TestFrame&) const = default;

  int32_t width, height;
  std::vector<Pixel> pixels;
};

TestFrame RandomFrame(int32_t width, int32_t height);

// The frame with each colour byte replaced by rule(x, y, channel), limited to 0 to 255. It asks in memory order.
TestFrame ByRule(const TestFrame& frame, auto rule) {
  TestFrame result = frame;
  for (int32_t y = 0; y < frame.height; ++y) {
    for (int32_t x = 0; x < frame.width; ++x) {
      for (int c = 0; c < 3; ++c) result.at(x, y)[c] = uint8_t(std::clamp<double>(rule(x, y, c), 0, 255));
    }
  }
  return result;
}

// For EXPECT_TRUE: names the first pixel that differs by more than the tolerance.
testing::AssertionResult SameFrame(const TestFrame& actual, const TestFrame& expected, int32_t tolerance = 0);

// An effect object, driven through the exported functions.
class TestEffect {
 public:
  explicit TestEffect(int32_t id) : handle(Vantrel_NewInstance(id)) {}
  TestEffect(int32_t id, Args args) : TestEffect(id) { set(args); }
  TestEffect(const TestEffect&) = delete;
  TestEffect& operator=(const TestEffect&) = delete;
  ~TestEffect() { Vantrel_Destory(handle); }

  int32_t set(Args args) { return Vantrel_SetEffectArgs(handle, args.data()); }
  Args get();  // fields that the effect doesn't write are 0
  // What the effect makes of the frame, in guarded memory. Expects the result 0.
  TestFrame operator()(const TestFrame& frame);
  Pixel operator()(Pixel pixel) { return (*this)(TestFrame(1, 1, pixel)).at(0, 0); }

  VantrelEffect* const handle;
};

}  // namespace vantrel
