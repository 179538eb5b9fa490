#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Not built yet.
class UserMail {
public:
    static void setInMail(const rt::Value&) {}
    static void setOutMail(const rt::Value&) {}
    static int hasMail() { return 0; }
};

} // namespace hollyfen
