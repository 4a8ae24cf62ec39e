// Canny's time depends on the picture: its easiest and its hardest ones must run in real time too.
#include <random>

#include "bench/copies.h"
#include "effects/effect_table.h"

namespace {

struct Case {
  const char* name;
  uint32_t levels;  // bytes are drawn from 0 to levels - 1
  vantrel::EffectArgs thresholds;
};

const Case kCases[] = {
    {"Canny on a flat frame", 1, {60, 80}},
    {"Canny on noise", 256, {60, 80}},
    {"Canny on noise near the low threshold", 64, {60, 80}},
    {"Canny on noise, nearly all edges weak", 64, {0, 100}},
};

void measure(benchmark::State& state, const Case& what) {
  Picture picture(1920, 1080);
  std::mt19937 random;
  for (uint8_t& byte : picture.pixels) byte = uint8_t(random() % what.levels);
  VantrelEffect* canny = Vantrel_NewInstance(1002);
  Vantrel_SetEffectArgs(canny, what.thresholds.data());
  MeasureInCopies(state, kRealTime, picture,
                  [&](Picture& frame) { Vantrel_Proc(canny, frame.pixels.data(), frame.width, frame.height); });
  Vantrel_Destory(canny);
}

[[maybe_unused]] const bool kAdded = [] {
  for (const Case& what : kCases) AddBenchmark(what.name, [&](benchmark::State& state) { measure(state, what); });
  return true;
}();

}  // namespace
