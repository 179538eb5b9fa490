#pragma once

namespace rt {

// Ends the process after shutDown(), or when its display server has gone. What lives for the whole run is not taken apart: such
// objects know each other, and main's return would destroy them in an order that nobody has chosen.
[[noreturn]] void endProcess(int code);

} // namespace rt
