#pragma once

#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

// The log of the statistics client. A method such as `e` writes nothing until `overrideLogMethod("e", outlet)` has set the
// function that receives its messages.
class SimpleLogger {
public:
    using LogFunction = std::function<void(const std::vector<std::string>& parts)>;

    template <class... Parts>
    static void a(const Parts&... parts) {
        write('a', {parts...});
    }
    template <class... Parts>
    static void i(const Parts&... parts) {
        write('i', {parts...});
    }
    template <class... Parts>
    static void n(const Parts&... parts) {
        write('n', {parts...});
    }
    template <class... Parts>
    static void w(const Parts&... parts) {
        write('w', {parts...});
    }
    template <class... Parts>
    static void e(const Parts&... parts) {
        write('e', {parts...});
    }

    // `name`: the first letter of the method, for example "e" for `e`. Returns false if there is no such method.
    static bool overrideLogMethod(const std::string& name, LogFunction outlet);

private:
    static void write(char outlet, const std::vector<std::string>& parts);
};

} // namespace hollyfen
