#pragma once

#include <functional>
#include <string>
#include <vector>

/// A benchmark measures our own figure and the bare figure beside it in the same run, in the same
/// unit; smaller is better.
struct Benchmark {
    std::string name;
    double limit;  // of ours to bare
    std::function<double()> bare;
    std::function<double()> ours;
};

/// Runs the benchmarks that the arguments name (all without arguments), prints a line for each and
/// returns 1 where a limit is passed.
int runBenchmarks(const std::vector<Benchmark> &benchmarks, int argc, char **argv);

/// The seconds that a piece of work takes.
double seconds(const std::function<void()> &work);

/// The best of three, as other programs disturb.
double bestOfThree(const std::function<double()> &measure);

/// The most memory, in MB, that the process holds while it does the work.
double peakMegabytes(const std::function<void()> &work);
