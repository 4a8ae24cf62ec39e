// The generator behind all noise: a subtract-with-borrow sequence added to a linear congruential one.
#pragma once

#include <cstdint>

namespace vantrel {
namespace {

class RandomWords {
 public:
  explicit RandomWords(uint32_t seed) : newest(seed), middle(congruential(newest)), oldest(congruential(middle)) {}

  int32_t next() {
    const uint32_t difference = middle - oldest + borrow;
    borrow = int32_t(difference) >> 31;
    oldest = middle;
    middle = newest;
    newest = difference - (borrow & 18);

    // Two congruential words are under way, each taking double steps, so that no step waits for the one before.
    const uint32_t word = nextWord;
    nextWord = wordAfterNext;
    wordAfterNext = congruential(congruential(word));
    return int32_t(newest + word);
  }

  // What a later generator should start from.
  uint32_t seed() const { return newest; }

 private:
  static constexpr uint32_t congruential(uint32_t word) { return 69069 * word + 1013904243; }

  uint32_t nextWord = congruential(1131199209), wordAfterNext = congruential(nextWord);
  uint32_t newest, middle, oldest;
  int32_t borrow = -1;
};

}  // namespace
}  // namespace vantrel
