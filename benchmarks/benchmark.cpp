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

int runBenchmarks(const std::vector<Benchmark> &benchmarks, int argc, char **argv) {
    const std::vector<std::string> chosen(argv + 1, argv + argc);
    int status = 0;
    for (const Benchmark &benchmark : benchmarks) {
        if (!chosen.empty() && std::find(chosen.begin(), chosen.end(), benchmark.name) == chosen.end())
            continue;
        const double bare = benchmark.bare();
        const double ours = benchmark.ours();
        const double ratio = ours / bare;
        std::printf("%-28s %10.4f   bare %10.4f   ratio %5.2f   limit %5.2f%s\n", benchmark.name.c_str(),
                    ours, bare, ratio, benchmark.limit, ratio > benchmark.limit ? "   OVER ITS LIMIT" : "");
        std::fflush(stdout);
        if (ratio > benchmark.limit) status = 1;
    }
    return status;
}

double bestOfThree(const std::function<double()> &measure) {
    return std::min({measure(), measure(), measure()});
}

double peakMegabytes(const std::function<void()> &work) {
    malloc_trim(0);
    if (!(std::ofstream("/proc/self/clear_refs") << "5" << std::flush))
        throw std::runtime_error("no memory figures");
    work();
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    for (std::string word; status >> word;)
        if (word == "VmHWM:" && status >> kilobytes) return kilobytes / 1024;
    throw std::runtime_error("no memory figures");
}
