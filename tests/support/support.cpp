// The tests' shared tools and their main function.
#include "tests/support/support.h"

#include <sanitizer/asan_interface.h>

#include <cstdlib>

#include "primitives/core/cpu.h"
#include "primitives/core/memory.h"
#include "primitives/core/pixels.h"

namespace vantrel {
namespace {

// Gives the tests repeatable random data, memory that notices stray writes, an allocator that can
// run dry, and a way to run effects on frames. Guarded blocks are filled with one known byte, and
// their destructors look for changes to it. The allocation watch swaps the global hooks while it
// lives. The main function registers the reseeding listener and redirects the documents folder
// before any test runs.
constexpr size_t kGuardBytes = 256;
constexpr uint8_t kGuardValue = 0xA7;

// The hooks are plain function pointers and can't capture anything, so they find their watch here.
// Only one watch may live at a time.
AllocationWatch* gWatch = nullptr;

// Seeding with the default before each test makes its data independent of which tests ran earlier.
class RestartRandom : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { Random().seed(); }
};

}  // namespace

bool ProcessorRuns(Rules rules) {
  // Indexed by the value of Rules, so the entries must keep the order of that enum. The processor
  // is asked once, on the first call.
  static const bool runs[] = {true, CpuHasSsse3(), CpuHasSse41(), CpuHasAvx()};
  return runs[int(rules)];
}

std::mt19937& Random() {
  static std::mt19937 generator;
  return generator;
}

int32_t RandomInt(int32_t low, int32_t high) { return std::uniform_int_distribution(low, high)(Random()); }

double RandomReal(double low, double high) { return std::uniform_real_distribution(low, high)(Random()); }

std::vector<uint8_t> RandomBytes(size_t count) {
  std::vector<uint8_t> bytes(count);
  for (uint8_t& byte : bytes) byte = uint8_t(Random()());
  return bytes;
}

// Aligning uses up at most 63 of the 64 spare bytes, so at least 256 guard bytes remain on each
// side whatever the offset. The start is computed from memory, which must therefore stay declared
// before it.
GuardedBlock::GuardedBlock(size_t size, size_t offset)
    : memory(2 * kGuardBytes + 64 + offset + size, kGuardValue),
      start(alignUp(memory.data() + kGuardBytes, 64) + offset),
      size(size) {
  ASAN_POISON_MEMORY_REGION(memory.data(), memory.size());
  ASAN_UNPOISON_MEMORY_REGION(start, size);
}

GuardedBlock::~GuardedBlock() {
  // The guards must be readable again before the checks below, or the sanitizer would report the
  // checks themselves.
  ASAN_UNPOISON_MEMORY_REGION(memory.data(), memory.size());
  const auto intact = [](uint8_t byte) { return byte == kGuardValue; };
  EXPECT_TRUE(std::all_of(memory.data(), start, intact)) << "written before a block of " << size << " bytes";
  EXPECT_TRUE(std::all_of(start + size, memory.data() + memory.size(), intact))
      << "written behind a block of " << size << " bytes";
}

AllocationWatch::AllocationWatch(size_t granted, size_t refused) : granted(granted), refused(refused) {
  gWatch = this;
  gAllocHooks.allocate = [](size_t size) -> void* {
    const size_t earlier = gWatch->requests.size();
    gWatch->requests.push_back(size - sizeof(void*) - kBlockAlignment);
    // With granted = 1 and refused = 2, request 0 succeeds, 1 and 2 fail, and 3 succeeds again.
    // Subtracting, rather than adding the two limits, avoids an overflow when refused is SIZE_MAX.
    if (earlier >= gWatch->granted && earlier - gWatch->granted < gWatch->refused) return nullptr;
    ++gWatch->liveBlocks;
    return malloc(size);
  };
  gAllocHooks.release = [](void* memory) {
    --gWatch->liveBlocks;
    free(memory);
  };
}

AllocationWatch::~AllocationWatch() {
  gAllocHooks.allocate = malloc;
  gAllocHooks.release = free;
}

TemporaryFolder::TemporaryFolder() {
  std::string name = std::filesystem::temp_directory_path() / "vantrel-XXXXXX";
  // mkdtemp replaces the X's in place, so name holds the real path afterwards.
  if (!mkdtemp(name.data())) throw std::runtime_error("can't create " + name);
  path = name;
}

TemporaryFolder::~TemporaryFolder() { std::filesystem::remove_all(path); }

const Pixel& TestFrame::nearest(int32_t x, int32_t y) const {
  return at(std::clamp(x, 0, width - 1), std::clamp(y, 0, height - 1));
}

TestFrame RandomFrame(int32_t width, int32_t height) {
  TestFrame frame(width, height);
  for (Pixel& pixel : frame.pixels) store<uint32_t>(pixel.data(), Random()());
  return frame;
}

testing::AssertionResult SameFrame(const TestFrame& actual, const TestFrame& expected, int32_t tolerance) {
  // Must come first: the loop indexes both frames by the size of the actual one.
  if (actual.width != expected.width || actual.height != expected.height) {
    return testing::AssertionFailure() << "the sizes differ";
  }
  for (size_t i = 0; i < actual.pixels.size(); ++i) {
    for (int c = 0; c < 4; ++c) {
      if (std::abs(actual.pixels[i][c] - expected.pixels[i][c]) <= tolerance) continue;
      // Index 13 in a frame 5 wide is reported as pixel (3, 2). The unary plus prints a byte as a
      // number, not as a character.
      return testing::AssertionFailure() << "byte " << c << " of pixel (" << i % actual.width << ", "
                                         << i / actual.width << ") of " << actual.width << " x " << actual.height
                                         << " is " << +actual.pixels[i][c] << ", not " << +expected.pixels[i][c];
    }
  }
  return testing::AssertionSuccess();
}

Args TestEffect::get() {
  Args args = {};
  EXPECT_EQ(Vantrel_GetEffectArgs(handle, args.data()), 0);
  return args;
}

TestFrame TestEffect::operator()(const TestFrame& frame) {
  const Guarded<Pixel> pixels(frame.pixels, 1);  // hosts promise no alignment
  EXPECT_EQ(Vantrel_Proc(handle, pixels[0].data(), frame.width, frame.height), 0);
  TestFrame result(frame.width, frame.height);
  result.pixels = pixels.contents();
  return result;
}

}  // namespace vantrel

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  // The listener list takes ownership of the object and deletes it.
  testing::UnitTest::GetInstance()->listeners().Append(new vantrel::RestartRandom);
  const vantrel::TemporaryFolder documents;  // keeps the log out of the developer's own documents
  setenv("XDG_DOCUMENTS_DIR", documents.path.c_str(), 1);
  return RUN_ALL_TESTS();
}
