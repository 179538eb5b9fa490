#include "Res.h"

#include "data/Json.h"

#include <stdexcept>

namespace hollyfen {

rt::Value Res::getLevels() {
    std::string error;
    if (const auto parsed = rt::json::parse(levels, &error)) return *parsed;
    throw std::runtime_error("The levels file is damaged: " + error);
}

} // namespace hollyfen
