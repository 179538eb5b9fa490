#pragma once

namespace hollyfen {

// Not built yet.
class SnowballMachine {
public:
    SnowballMachine(int, double) {}
};

} // namespace hollyfen
