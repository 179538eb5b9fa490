#pragma once

namespace rt {

// Ends the process without destroying static objects, because their order is unsafe. Normally, call shutDown() first.
[[noreturn]] void endProcess(int code);

} // namespace rt
