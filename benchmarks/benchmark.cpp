#include "benchmark.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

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
