// Generators of uniform noise.
#include "primitives/core/numbers.h"
#include "primitives/point/dither.h"
#include "primitives/point/random_words.h"

namespace vantrel {
namespace {

// What a NoiseGeneratorState holds.
struct Generator {
  // Written by create and compared in fill, so a state made for one sample type is refused by the
  // generator of the other.
  NoiseGeneratorTag tag;
  // The signed words span -2^31 to 2^31 - 1, so scaling by the range over 2^32 and adding the
  // midpoint covers low to high.
  double mean, scale;
  RandomWords words;
};

template <class Value>
constexpr NoiseGeneratorTag kTag = std::is_integral_v<Value> ? NoiseTag16s : NoiseTag32f;

template <class Value>
Status create(NoiseGeneratorState** state, Value low, Value high, uint32_t seed) {
  constexpr double kWordToUnit = 2.3283064365387e-10;  // a little more than 2^-32
  if (!state) return StatusNullPointer;
  void* block = MemAllocAligned(sizeof(Generator));
  if (!block) return StatusNoMemory;
  // Two 16-bit limits are added and subtracted as int, so they can't overflow. For limits -100 and
  // 100 the mean is 0, and the word 2^30 gives about 50. `*state` is set only after this succeeds;
  // an early return leaves it as it was.
  store(block, Generator{kTag<Value>, (low + high) * 0.5, (high - low) * kWordToUnit, RandomWords(seed)});
  *state = static_cast<NoiseGeneratorState*>(block);
  return StatusOk;
}

template <class Value>
Status fill(Value* dst, int32_t length, NoiseGeneratorState* state) {
  if (!dst || !state) return StatusNullPointer;
  if (length < 1) return StatusBadSize;
  Generator& generator = *reinterpret_cast<Generator*>(state);
  if (generator.tag != kTag<Value>) return StatusBadObject;
  for (int32_t i = 0; i < length; ++i) {
    // Each sample advances the words held in the state, so a later call continues the sequence
    // rather than restarting it.
    dst[i] = towardZero<Value>(generator.words.next() * generator.scale + generator.mean);
  }
  return StatusOk;
}

}  // namespace

Status IN_BUILD(NoiseUniformInit_16s)(NoiseGeneratorState** state, int16_t low, int16_t high, uint32_t seed) {
  return create(state, low, high, seed);
}

Status IN_BUILD(NoiseUniform_16s)(int16_t* dst, int32_t length, NoiseGeneratorState* state) {
  return fill(dst, length, state);
}

Status IN_BUILD(NoiseUniformInit_32f)(NoiseGeneratorState** state, float low, float high, uint32_t seed) {
  return create(state, low, high, seed);
}

Status IN_BUILD(NoiseUniform_32f)(float* dst, int32_t length, NoiseGeneratorState* state) {
  return fill(dst, length, state);
}

}  // namespace vantrel
