#pragma once

namespace rt {

// Ends the process without destroying static objects. Static objects refer to each other, and returning from main() would destroy
// them in an unsafe order. Call this function after shutDown(), or when the connection to the display server is lost.
[[noreturn]] void endProcess(int code);

} // namespace rt
