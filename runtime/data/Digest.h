#pragma once

#include <string>
#include <string_view>

namespace rt {

std::string md5(std::string_view bytes);  // lower-case hexadecimal
std::string sha1(std::string_view bytes); // lower-case hexadecimal

} // namespace rt
