#include "runtime/app/Process.h"

#include <cstdio>
#include <cstdlib>
#include <iostream>

namespace rt {

void endProcess(int code) {
    std::cout.flush();
    std::fflush(nullptr);
    std::_Exit(code);
}

} // namespace rt
