// The measuring loop and the benchmark's main function.
#include "bench/copies.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>

namespace {

// The barrier makes the compiler assume that memory is read and written there, so the stores of
// the work can't be dropped as unused or moved past the second clock reading.
template <class Work>
double secondsOf(const Work& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  benchmark::ClobberMemory();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// One line per measurement.
class Table : public benchmark::BenchmarkReporter {
  bool ReportContext(const Context&) override {
    printf("%-44s %8s %8s %8s %8s %10s\n", "1920 x 1080", "ms", "copies", "best", "goal", "first ms");
    return true;
  }

  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      // A run that was skipped with an error never reached the lines that fill the counters, and
      // at() would throw on it.
      if (run.counters.empty()) continue;
      const auto value = [&](const char* counter) { return run.counters.at(counter).value; };
      printf("%-44s %8.2f %8.1f %8.1f %8.1f %10.1f%s\n", run.run_name.function_name.c_str(), run.GetAdjustedRealTime(),
             value("copies"), value("best"), value("goal"), value("first ms"),
             value("copies") > value("goal") ? "  missed" : "");
      fflush(stdout);
    }
  }
};

}  // namespace

void MeasureInCopies(benchmark::State& state, double goal, const std::function<void(Picture& frame)>& work) {
  static const Picture card = TestCard(1920, 1080);
  MeasureInCopies(state, goal, card, work);
}

void MeasureInCopies(benchmark::State& state, double goal, const Picture& picture,
                     const std::function<void(Picture& frame)>& work) {
  // Shared by all measurements and full of the last one's output until copied over. The copy takes
  // its length from the picture, which must therefore be no larger than this frame.
  static Picture frame(1920, 1080);
  const auto copy = [&] { memcpy(frame.pixels.data(), picture.pixels.data(), picture.pixels.size()); };

  std::vector<double> copies(100), rounds;
  // These copies also leave a fresh picture in the frame for the first round below.
  for (double& seconds : copies) seconds = secondsOf(copy);
  const double first = secondsOf([&] { work(frame); });
  for (auto _ : state) {
    // Work may change the frame in place, so each round starts from a new copy, made outside the
    // timed part.
    copy();
    rounds.push_back(secondsOf([&] { work(frame); }));
    state.SetIterationTime(rounds.back());
  }

  std::ranges::sort(copies);
  std::ranges::sort(rounds);
  // The median, or the upper of the two middle values: index 30 of 60 rounds. A round of 8 ms
  // against a copy of 0.1 ms gives 80 copies.
  state.counters["copies"] = rounds[rounds.size() / 2] / copies[copies.size() / 2];
  state.counters["best"] = rounds.front() / copies.front();
  state.counters["goal"] = goal;
  state.counters["first ms"] = 1000 * first;
}

int main(int argc, char** argv) {
  benchmark::Initialize(&argc, argv);
  Table table;
  // The exit code tells only whether any benchmark matched the command line. A missed goal doesn't
  // change it.
  return benchmark::RunSpecifiedBenchmarks(&table) > 0 ? 0 : 1;
}
