#include "base/NativeExtension.h"

#include <fmt/format.h>

namespace hollyfen {

rt::EventDispatcher& NativeExtension::dispatcher() const {
    if (!isInited()) throw std::logic_error(fmt::format("{0} is not inited! Call {0}.init() first!", name_));
    return *dispatcher_;
}

rt::Value NativeExtension::call(const char* function, const rt::Value& arguments) const {
    dispatcher(); // throws an exception if `init` was not called
    const NativeModulePtr module = connection_.lock();
    if (!module) throw std::logic_error("ERROR - Extension context is null");
    return module->call(function, arguments);
}

} // namespace hollyfen
