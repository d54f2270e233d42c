#pragma once

#include <functional>
#include <string>
#include <vector>

/// A figure, of which less is better. It throws where the work that it measures was not done.
using Measure = std::function<double()>;

/// What our figure is held against, in the same unit and in the same run.
struct Yardstick {
    const char *kind;  // as the benchmark's line names it
    Measure measure;
};
Yardstick bare(Measure measure);    // the best that the library alone does with the same job
Yardstick ourOwn(Measure measure);  // our own code on a smaller or a different job
Yardstick constant(double figure);

struct Benchmark {
    std::string name;
    double limit;  // of ours to the yardstick
    Yardstick against;
    Measure ours;
};

/// Runs the benchmarks that the arguments name (all without arguments), prints a line for each and
/// returns 1 where one fails or passes its limit.
int runBenchmarks(const std::vector<Benchmark> &benchmarks, int argc, char **argv);

/// Fails the benchmark unless the condition holds.
void require(bool condition, const char *failure);

/// The seconds that a piece of work takes.
double seconds(const std::function<void()> &work);

/// The least of several figures, as other programs disturb.
Measure bestOf(int runs, Measure measure);

/// The most memory, in MB, that the process holds while it does the work.
double peakMegabytes(const std::function<void()> &work);
