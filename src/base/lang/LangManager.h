#pragma once

#include "runtime/data/Value.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// Every text that the player reads, in one of the languages that ship with the game.
class LangManager {
public:
    static constexpr const char* RU = "ru";
    static constexpr const char* EN = "en";
    static constexpr const char* DE = "de";
    static constexpr const char* FR = "fr";
    static constexpr const char* ES = "es";
    static constexpr const char* PT = "pt";
    static constexpr const char* IT = "it";
    static constexpr std::array ALL{RU, EN, DE, FR, ES, PT, IT}; // as the button in the settings goes through them
    static const std::vector<std::string> QUEST_COMPLETE_TAGS;

    static inline std::string language; // code of the loaded language

    static void load(const std::string& wanted = EN); // sends LANG_READY when the texts are there
    static std::string get(std::string_view key);     // "{key}" when there is no such text
    // Puts the arguments in the place of {0}, {1} ...; a single list gives its items.
    template <class... Args>
    static std::string getText(std::string_view key, const Args&... args) {
        return fill(get(key), {rt::Value(args)...});
    }
    static std::string getSexText(std::string_view key, std::string_view sex); // "2": male
    static std::string getRandomTagFrom(const std::vector<std::string>& keys);
    static std::string getRandomTextFrom(const std::vector<std::string>& keys, std::string_view sex, int number = -1);
    // Texts for one, few and many, by the Slavic rule.
    static std::string getForms(int number, const std::vector<std::string>& keys);
    static std::string getDays(int count); // only the word
    static std::string getHour(int count);
    static std::string getMinutes(int count);
    static std::string getDate(int seconds);             // the largest unit, rounded up
    static std::string getSimpleDateString(int seconds); // "25:01:01"
    static std::string getLanguageOfPriority();          // for the servers

    static void setNextLang();
    static bool isValidLang(std::string_view code);
    static std::string currentUIFrame(); // of the language button

private:
    static std::string fill(const std::string& text, std::vector<rt::Value> args);
};

} // namespace hollyfen
