#include "base/lang/Translit.h"

#include "base/lang/LangManager.h"
#include "runtime/data/Utf8.h"

#include <array>

namespace hollyfen {
namespace {

// Latin spelling of the letters from а to я. The letter ё has its own constant, because it is not in this range of Unicode.
constexpr std::array<const char*, 32> latinLetters{"a",  "b",  "v",  "g",   "d", "e", "zh", "z", "i",  "iy", "k",
                                                   "l",  "m",  "n",  "o",   "p", "r", "s",  "t", "u",  "f",  "h",
                                                   "ts", "ch", "sh", "sch", "`", "i", "`",  "e", "yu", "ya"};
constexpr const char* yo = "yo";

std::string toLatin(char32_t letter) {
    if (letter == U'ё') return yo;
    if (letter == U'Ё') return rt::utf8::upper(yo);
    if (letter >= U'а' && letter <= U'я') return latinLetters[letter - U'а'];
    if (letter >= U'А' && letter <= U'Я') return rt::utf8::upper(latinLetters[letter - U'А']);
    return rt::utf8::encode(letter);
}

} // namespace

std::string Translit::convertFromRu(const std::string& name) {
    if (LangManager::language == LangManager::RU) return name;
    std::string converted;
    for (const char32_t letter : rt::utf8::decode(name)) converted += toLatin(letter);
    return converted;
}

} // namespace hollyfen
