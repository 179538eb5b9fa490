#include "Aims.h"

#include <fstream>
#include <sstream>

namespace levelbench {

std::map<int, Aim> readAims(const std::string& file) {
    std::map<int, Aim> aims;
    std::ifstream lines(file);
    for (std::string line; std::getline(lines, line);) {
        int level = 0;
        Aim aim;
        if (std::istringstream(line) >> level >> aim.kind >> aim.intendedWinPercent) aims[level] = aim;
    }
    return aims;
}

} // namespace levelbench
