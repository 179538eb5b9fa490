#pragma once

#include "runtime/data/Value.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace hollyfen {

// The game's texts in the player's language.
class LangManager {
public:
    static constexpr const char* RU = "ru";
    static constexpr const char* EN = "en";
    static constexpr const char* DE = "de";
    static constexpr const char* FR = "fr";
    static constexpr const char* ES = "es";
    static constexpr const char* PT = "pt";
    static constexpr const char* IT = "it";
    // All languages, in the order in which the language button selects them.
    static constexpr std::array ALL{RU, EN, DE, FR, ES, PT, IT};
    static const std::vector<std::string> QUEST_COMPLETE_TAGS;

    static inline std::string language; // code of the current language, for example "en"

    static void load(const std::string& wanted = EN); // dispatches LANG_READY after the texts are loaded
    static std::string get(std::string_view key);     // returns "{key}" if the key has no text
    // Returns the text in which {0}, {1} ... are replaced by the arguments. If the only argument is a list, the list's items are
    // the arguments.
    template <class... Args>
    static std::string getText(std::string_view key, const Args&... args) {
        return fillPlaceholders(get(key), {rt::Value(args)...});
    }
    // Texts can contain a male and a female form: "[his|her]". Returns the text with the first form if `sex` is "2" (male),
    // otherwise with the second form.
    static std::string getSexText(std::string_view key, std::string_view sex);
    static std::string getRandomTagFrom(const std::vector<std::string>& keys);
    static std::string getRandomTextFrom(const std::vector<std::string>& keys, std::string_view sex, int number = -1);
    // Returns the plural form that Slavic languages use after `number`. `keys`: the text keys of three forms of the word, as used
    // after the numbers 1, 2 and 5.
    static std::string getForms(int number, const std::vector<std::string>& keys);
    static std::string getDays(int count); // returns only the word: "day" for 1, "days" for 2
    static std::string getHour(int count);
    static std::string getMinutes(int count);
    static std::string getDate(int seconds);             // formats a duration in a single unit, rounded up: "3 days"
    static std::string getSimpleDateString(int seconds); // for example "25:01:01"
    static std::string getLanguageOfPriority();          // returns the language code that is sent to the servers

    static void setNextLang();
    static bool isValidLang(std::string_view code);
    static std::string currentUIFrame(); // name of the language button's picture for the current language

private:
    static std::string fillPlaceholders(const std::string& text, const std::vector<rt::Value>& arguments);
};

} // namespace hollyfen
