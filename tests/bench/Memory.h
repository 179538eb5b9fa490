#pragma once

#include <fstream>
#include <malloc.h>
#include <unistd.h>

// Returns how much memory this process uses. This includes textures, because the benchmarks use software rendering.
inline double megabytesInUse() {
    malloc_trim(0);
    long pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return double(resident) * double(sysconf(_SC_PAGESIZE)) / (1 << 20);
}
