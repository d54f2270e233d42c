/*
 * Runs the chosen benchmarks, each by taking the yardstick's figure and then ours, and holds their
 * ratio against a limit. Failures travel as exceptions from require or from the measured work up
 * to run, which prints them, so that the next benchmark still gets its turn. The other functions
 * make figures: elapsed time, the best of several runs and peak memory.
 */
#include "benchmark.h"

#include <malloc.h>
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <stdexcept>

double seconds(const std::function<void()> &work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

Yardstick bare(Measure measure) {
    return {"bare", std::move(measure)};
}

Yardstick ourOwn(Measure measure) {
    return {"our own", std::move(measure)};
}

Yardstick constant(double figure) {
    return {"constant", [figure] { return figure; }};
}

namespace {
bool run(const Benchmark &benchmark) {
    const char *name = benchmark.name.c_str();
    try {
        const double against = benchmark.against.measure();
        const double ours = benchmark.ours();
        const double ratio = ours / against;
        // Ours at 0.5 against 0.25 gives 2, which is over a limit of 1.5. A yardstick of 0 gives
        // infinity or no number, and neither passes.
        const bool within = ratio <= benchmark.limit;
        std::printf("%-28s %10.4f   %-8s %10.4f   ratio %5.2f   limit %5.2f%s\n", name, ours,
                    benchmark.against.kind, against, ratio, benchmark.limit,
                    within ? "" : "   OVER ITS LIMIT");
        return within;
    } catch (const std::exception &failure) {
        std::printf("%-28s FAILED: %s\n", name, failure.what());
        return false;
    }
}
}  // namespace

int runBenchmarks(const std::vector<Benchmark> &benchmarks, int argc, char **argv) {
    const std::vector<std::string> chosen(argv + 1, argv + argc);
    int status = 0;
    for (const Benchmark &benchmark : benchmarks) {
        if (!chosen.empty() && std::find(chosen.begin(), chosen.end(), benchmark.name) == chosen.end())
            continue;
        if (!run(benchmark)) status = 1;
        std::fflush(stdout);
    }
    return status;
}

void require(bool condition, const char *failure) {
    if (!condition) throw std::runtime_error(failure);
}

Measure bestOf(int runs, Measure measure) {
    // The values are copied into the function, since it is called after bestOf has returned.
    return [=] {
        double best = measure();
        for (int run = 1; run < runs; ++run) best = std::min(best, measure());
        return best;
    };
}

double peakMegabytes(const std::function<void()> &work) {
    // Memory that earlier work has freed goes back to the system, or it would count as held.
    malloc_trim(0);
    // Writing 5 sets the kernel's peak, VmHWM, back to what the process holds now.
    if (!(std::ofstream("/proc/self/clear_refs") << "5" << std::flush))
        throw std::runtime_error("no memory figures");
    work();
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    // The number after the label is in kB: 153600 gives 150.
    for (std::string word; status >> word;)
        if (word == "VmHWM:" && status >> kilobytes) return kilobytes / 1024;
    throw std::runtime_error("no memory figures");
}
