// Every effect as a new object runs it, and the further settings whose speed we watch.
#include <map>

#include "bench/copies.h"
#include "effects/effect_table.h"

namespace {

using vantrel::EffectArgs;

// The goals of the effects that must do better than real time, by id.
const std::map<int32_t, double> kGoals = {
    {1001, 18},  {1002, 45},  {1003, 4.4}, {1004, 60},  {1005, 60},  {1006, 4.1}, {1007, 5},   {1009, 20},
    {1010, 3.3}, {1011, 8},   {1012, 22},  {1013, 1.2}, {1014, 2.7}, {1016, 3.8}, {1017, 36},  {1018, 12},
    {1019, 8},   {1020, 12},  {1031, 8},   {1033, 8},   {1034, 8},   {1035, 8},   {1036, 3.3}, {1050, 52},
    {1051, 52},  {1052, 52},  {1053, 52},  {1054, 33},  {1057, 30},  {1059, 1.3}, {1060, 1.2}, {1061, 1.2},
    {1062, 1.2}, {1063, 1.2}, {1064, 1.2}, {1065, 1.2}, {1066, 1.2}, {1067, 21},  {1070, 60},
};

struct Case {
  std::string name;
  int32_t id;
  // Without a value the effect runs with the settings it was made with.
  std::optional<EffectArgs> settings;
  double goal;
};

// Settings stand in the order in which SetEffectArgs reads them. For Edge Detect that is mode,
// then variant: {3, 1} takes the first mask filter, Laplace, with the 5x5 mask. The goals are in
// copies of a frame, not milliseconds.
const Case kFurtherCases[] = {
    {"Red/Blue depth 10", 1071, EffectArgs{10, 0, 0, 0, 0, 1071}, 8},
    {"BrightnessAndContrastAndSaturation all set", 1040, EffectArgs{20, 50, 80}, kRealTime},
    {"Edge Detect Sobel", 1008, EffectArgs{1, 0}, 8.5},
    {"Edge Detect Sobel vertical", 1008, EffectArgs{1, 1}, 8.5},
    {"Edge Detect Laplace 3x3", 1008, EffectArgs{3, 0}, 22},
    {"Edge Detect Roberts", 1008, EffectArgs{2, 0}, 8.5},
    {"Edge Detect Laplace 5x5", 1008, EffectArgs{3, 1}, 22},
    {"Edge Detect high-pass 5x5", 1008, EffectArgs{4, 1}, 22},
    {"Edge Detect Gauss 5x5", 1008, EffectArgs{5, 1}, 13},
    {"Edge Detect low-pass 5x5", 1008, EffectArgs{6, 1}, 22},
    {"Explode radius 30", 1050, EffectArgs{0, 30}, kRealTime},
    {"Whirl twist 100", 1053, EffectArgs{3, 100, 0}, kRealTime},
    {"Box 3x3", 1001, EffectArgs{3}, 18},
    {"Linear sharpening", 1012, EffectArgs{10}, 22},
    {"Guess 5x5", 1011, EffectArgs{1}, 13},
    {"Median 3x3", 1057, EffectArgs{3}, 6},
    {"Median 5x5", 1057, EffectArgs{5}, 20},
    {"Median 9x9", 1057, EffectArgs{9}, 50},
    {"Wiener 5x5", 1058, EffectArgs{5, 0, 0, 0}, 60},
    {"Max Filter 10x10", 1056, EffectArgs{10}, 7.4},
};

// The case is captured by value because the function runs later, from main, when the temporary
// that was passed in for a table row is long gone.
void add(const Case& what) {
  AddBenchmark(what.name, [what](benchmark::State& state) {
    VantrelEffect* effect = Vantrel_NewInstance(what.id);
    // Leaves before any counter is set, so the table prints no line for this case.
    if (!effect) return state.SkipWithError("no such effect");
    if (what.settings) Vantrel_SetEffectArgs(effect, what.settings->data());
    // One object serves all rounds, so whatever it sets up and keeps in the first round is not
    // paid for again in the timed ones.
    MeasureInCopies(state, what.goal,
                    [&](Picture& frame) { Vantrel_Proc(effect, frame.pixels.data(), frame.width, frame.height); });
    Vantrel_Destory(effect);
  });
}

// Runs while static objects are initialised, before main looks for benchmarks. It must stay below
// kGoals and kFurtherCases: objects of one source file are initialised in the order of their
// definition, and these two hold a map and strings.
[[maybe_unused]] const bool kAdded = [] {
  for (const auto& row : vantrel::gEffectTable) {
    // An id without a goal of its own, such as 1008, has to meet real time, 80 copies.
    add({row.name, row.id, std::nullopt, kGoals.contains(row.id) ? kGoals.at(row.id) : kRealTime});
  }
  for (const Case& further : kFurtherCases) add(further);
  return true;
}();

}  // namespace
