#pragma once

#include <string>

namespace hollyfen {

// A player as the social network knows him. Not built yet.
class SocApiUser {
public:
    static constexpr const char* MALE = "2";
    static constexpr const char* FEMALE = "1";
    std::string network_id, first_name, last_name, photo, sex;
    int level = 0, score = 0;
    bool vip = false, jammed = false, online = false;
};

} // namespace hollyfen
