// Timing in copies: a time divided by that of a plain copy of the same frame, so that figures compare across machines.
#pragma once

#include <benchmark/benchmark.h>

#include <functional>
#include <string>

#include "examples/picture.h"

// Sixty frames a second.
constexpr double kRealTime = 80;

// Times `work` on a fresh 1920 x 1080 test card per round, after one round in which it may set up. Reports the median
// round ("copies"), the fastest one ("best": steadier on a busy machine), the goal, and the first round's time.
void MeasureInCopies(benchmark::State& state, double goal, const std::function<void(Picture& frame)>& work);
// The same on another picture of that size, for work whose time depends on what it sees.
void MeasureInCopies(benchmark::State& state, double goal, const Picture& picture,
                     const std::function<void(Picture& frame)>& work);

// Adds such a measurement to the benchmark.
template <class Function>
void AddBenchmark(const std::string& name, Function function) {
  benchmark::RegisterBenchmark(name.c_str(), function)->UseManualTime()->Iterations(60)->Unit(benchmark::kMillisecond);
}
