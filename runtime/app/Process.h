#pragma once

namespace rt {

// Ends the process without destroying static objects. Returning from main() would destroy them in an unsafe order. Normally, call
// shutDown() first.
[[noreturn]] void endProcess(int code);

} // namespace rt
