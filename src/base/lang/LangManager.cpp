#include "base/lang/LangManager.h"

#include "assets/Res.h"
#include "base/Dispatchers.h"
#include "base/GameApi.h"
#include "base/GameUtils.h"
#include "base/NetworkEvent.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/VersionGame.h"
#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "runtime/data/Log.h"
#include "runtime/data/Random.h"
#include "runtime/data/Xml.h"
#include "runtime/device/Device.h"
#include "runtime/net/Http.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <regex>
#include <unordered_map>

namespace hollyfen {
namespace {

constexpr std::string_view maleSexCode = "2";

struct TransparentHash : std::hash<std::string_view> {
    using is_transparent = void;
};
std::unordered_map<std::string, std::string, TransparentHash, std::equal_to<>> texts;

// Returns the language's position in LangManager::ALL, or the size of this list if the language is unknown.
std::size_t indexOfLanguage(std::string_view code) {
    return std::size_t(std::ranges::find(LangManager::ALL, code) - LangManager::ALL.begin());
}

rt::RequestId languageRequest = 0; // id of the request that downloads a language which is not part of the installed game

void announceLanguageReady() {
    Log::add("dispatch LANG_READY");
    Dispatchers::network().dispatch(NetworkEvent(NetworkEvent::LANG_READY));
}

void loadEnglishInstead(const std::string& reason) {
    Log::e("[LangManager] load ::", LangManager::language, reason);
    if (LangManager::language == LangManager::EN)
        announceLanguageReady(); // even English is not available; send LANG_READY anyway, because the game waits for this event
    else
        LangManager::load();
}

// Called when the file of a language is available. Reads all texts of the game from this XML file.
void parseLang(const std::string& file) {
    Log::add("parseLang");

    // If the file is damaged, use English.
    std::string error;
    const auto root = rt::xml::parse(file, &error);
    if (!root) return loadEnglishInstead(error);

    // Replace the texts of the old language. Each XML element is one text. Its name is the key with which the game finds the
    // text.
    texts.clear();
    for (const auto& element : root->children) texts[element.name] = element.text;

    announceLanguageReady(); // tells the rest of the game, for example the buttons, to use the new texts
}

// In Slavic languages, a noun has three forms after a number. Returns the form after `number`:
// - 0: after 1, 21, 31 ...
// - 1: after 2, 3, 4, 22 ...
// - 2: after all other numbers, such as 5, 11, 12 and 20
std::size_t pluralFormIndex(int number) {
    const int lastDigit = number % 10, lastTwoDigits = number % 100;
    const bool isTeen = lastTwoDigits >= 11 && lastTwoDigits <= 19;
    if (lastDigit == 1 && !isTeen) return 0;
    if (lastDigit >= 2 && lastDigit <= 4 && !isTeen) return 1;
    return 2;
}

bool isLetter(char character) { return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z'); }

} // namespace

const std::vector<std::string> LangManager::QUEST_COMPLETE_TAGS{"ready_quest_post_1"_text, "ready_quest_post_2"_text};

// Loads the game's texts in a language. Called when the game starts. `wanted` is the code of the language, for example "de". When
// the texts are ready, the game receives the event LANG_READY.
void LangManager::load(const std::string& wanted) {
    // Accept only letters, because the code becomes part of a URL. If the code is invalid, use English.
    const bool isValidCode = !wanted.empty() && std::ranges::all_of(wanted, isLetter);
    const std::string code = isValidCode ? wanted : EN;
    Log::i("LangManager.load, lang:", code);

    // Remember the language, also for the next start of the game. KEY_COOKIES is the name of the game's general settings.
    language = code;
    SharedManager::setSetting(SharedManager::KEY_COOKIES, SharedManager::LANG, code);

    // If another language is still being downloaded, cancel this download.
    rt::http().cancel(languageRequest);

    // Use the file that was installed with the game, if there is one for this language.
    Log::add("Load language", code);
    const auto installed = Res::langData.find(code);
    if (installed != Res::langData.end()) return parseLang(installed->second);

    // Otherwise, download the file from a server. If this is impossible, use English.
    const std::string serverUrl = GameApi::get().languageFilesUrl();
    if (serverUrl.empty()) return loadEnglishInstead("No server for languages is set");
    const std::string url = VersionGame::doAntiCache(serverUrl + code + ".xml"); // adds the game's version to the URL
    languageRequest = rt::http().get(url, rt::permanentCallbackOwner(), [](const rt::HttpResult& result) {
        if (result.ok)
            parseLang(result.body);
        else
            loadEnglishInstead(result.error);
    });
}

// Returns the text with this key in the player's language. For example, the key "shop_title" stands for the title of the shop.
std::string LangManager::get(std::string_view key) {
    // If there is no such text, return the key in braces, for example "{shop_title}".
    const auto found = texts.find(key);
    if (found == texts.end() || found->second.empty()) {
        if (!texts.empty()) rt::log::warn("No text named {}", key); // no warning if the language is not loaded yet
        return "{" + std::string(key) + "}";
    }

    // In the language files, a backslash and the letter "n" stand for a line break. Replace them by a real line break.
    std::string text = found->second;
    std::size_t position = text.find("\\n");
    while (position != std::string::npos) {
        text.replace(position, 2, "\n");
        position = text.find("\\n", position + 1);
    }
    return text;
}

// Replaces the placeholders {0}, {1} ... in a text by the arguments. For example, "Level {0}" becomes "Level 5" if the first
// argument is 5.
std::string LangManager::fillPlaceholders(const std::string& text, const std::vector<rt::Value>& arguments) {
    // The caller can also pass a single list that contains all arguments.
    const bool isSingleList = arguments.size() == 1 && arguments[0].isList();
    const std::vector<rt::Value>& args = isSingleList ? arguments[0].items() : arguments;

    // Copy the text to `filled`, from one opening brace to the next. Search for braces only in the original text. An argument,
    // such as a player's name, may also contain braces, and these must stay.
    std::string filled;
    std::size_t done = 0; // number of characters of `text` that have been processed
    for (std::size_t open = text.find('{'); open != std::string::npos; open = text.find('{', done)) {
        // Copy the text before the brace.
        filled += text.substr(done, open - done);

        // Read the number after the brace. In a placeholder, a closing brace follows, and there is an argument with this number.
        std::size_t index = 0;
        const char* const end = text.data() + text.size();
        const auto [afterNumber, error] = std::from_chars(text.data() + open + 1, end, index);
        const bool isPlaceholder = error == std::errc() && afterNumber != end && *afterNumber == '}' && index < args.size();

        if (isPlaceholder) {
            filled += args[index].text();
            done = std::size_t(afterNumber + 1 - text.data()); // go on after the closing brace
        } else {
            filled += "{"; // an ordinary brace, which stays in the text
            done = open + 1;
        }
    }

    // Add the rest of the text.
    return filled + text.substr(done);
}

// Returns the text with this key in the form for a man or a woman. Such a text contains groups with both forms, the male form
// first: "[his|her]". `sex` is "2" for a man. For all other values, the result contains the second form.
std::string LangManager::getSexText(std::string_view key, std::string_view sex) {
    static const std::regex groupPattern(R"(\[(.+?)\])"); // only matches if both brackets are in the same line
    const std::string text = get(key);

    // Go through all groups in brackets.
    std::string result, textAfterLastGroup = text;
    for (std::sregex_iterator group(text.begin(), text.end(), groupPattern), end; group != end; ++group) {
        result += group->prefix().str(); // the text between the previous group and this group

        // Replace the group by one of its forms.
        const std::string textInBrackets = group->str(1);
        const std::vector<std::string> forms = GameUtils::split(textInBrackets, '|');
        const bool usesMaleForm = sex == maleSexCode || forms.size() == 1; // a group can also contain only one form
        result += usesMaleForm ? forms[0] : forms[1];

        textAfterLastGroup = group->suffix().str();
    }
    return result + textAfterLastGroup;
}

std::string LangManager::getRandomTagFrom(const std::vector<std::string>& keys) {
    if (keys.empty()) return {};
    const int index = rt::visualRandom().integerBelow(int(keys.size()));
    return keys[std::size_t(index)];
}

// `number` replaces the placeholder in the text. If `number` is negative, the last level that the player has won is used.
std::string LangManager::getRandomTextFrom(const std::vector<std::string>& keys, std::string_view sex, int number) {
    const std::string text = getSexText(getRandomTagFrom(keys), sex);
    const int lastWonLevel = GameApi::get().playerLevel() - 1;
    return fillPlaceholders(text, {rt::Value(number >= 0 ? number : lastWonLevel)});
}

// `keys`: the keys of the plural forms, in this order: after 1, after 2 to 4, and after larger numbers.
std::string LangManager::getForms(int number, const std::vector<std::string>& keys) {
    std::vector<std::string> forms; // only the plural forms that exist in the current language
    for (const std::string& key : keys)
        if (const auto found = texts.find(key); found != texts.end() && !found->second.empty()) forms.push_back(get(key));
    if (forms.empty()) return {};
    const std::size_t form = pluralFormIndex(number);
    return form < forms.size() ? forms[form] : forms[0];
}

namespace {

// Returns the unit of a duration in the right form, for example "days" after 2. The arguments are the text keys of the unit as it
// is used after the numbers 1, 2 and 5.
std::string durationWord(int count, const char* afterOne, const char* afterTwo, const char* afterFive) {
    const char* const keys[] = {afterOne, afterTwo, afterFive};
    return LangManager::get(keys[pluralFormIndex(std::abs(count % 100))]);
}

} // namespace

std::string LangManager::getDays(int count) {
    return durationWord(count, "duration_day"_text, "duration_day_rod"_text, "duration_days"_text);
}
std::string LangManager::getHour(int count) {
    return durationWord(count, "duration_hour"_text, "duration_hour_rod"_text, "duration_hours"_text);
}
std::string LangManager::getMinutes(int count) {
    return durationWord(count, "duration_minute_one"_text, "duration_minutes"_text, "duration_minute_rod"_text);
}

std::string LangManager::getDate(int seconds) {
    const auto roundedUp = [seconds](int unit) { return (seconds + unit - 1) / unit; };
    const int minutes = roundedUp(Timestamp::MINUTE), hours = roundedUp(Timestamp::HOUR), days = roundedUp(Timestamp::DAY);
    if (seconds <= Timestamp::HOUR) return fmt::format("{} {}", minutes, getMinutes(minutes));
    if (seconds <= Timestamp::DAY) return fmt::format("{} {}", hours, getHour(hours));
    return fmt::format("{} {}", days, getDays(days));
}

std::string LangManager::getSimpleDateString(int seconds) {
    return fmt::format("{}:{:02}:{:02}", seconds / Timestamp::HOUR, seconds % Timestamp::HOUR / Timestamp::MINUTE,
                       seconds % Timestamp::MINUTE);
}

// Returns the code of the language that the player probably prefers, for example "de". The game sends this code to the servers.
std::string LangManager::getLanguageOfPriority() {
    // First choice: the language of the device, if the servers support it. They use the code "jp" for Japanese.
    constexpr std::array<std::string_view, 8> supportedByServers{"fr", "de", "it", "es", "sp", "pt", "ko", "ru"};
    const std::string deviceLanguage = rt::device().info->language();
    if (deviceLanguage == "ja" || deviceLanguage == "jp") return "jp";
    if (std::ranges::find(supportedByServers, deviceLanguage) != supportedByServers.end()) return deviceLanguage;

    // Second choice: any language other than English that the player has chosen in the social network. It need not be in the list
    // above.
    const std::string networkLanguage = GameApi::get().socialNetworkLanguage(); // empty if the player is not logged in
    const bool isHelpful = !networkLanguage.empty() && networkLanguage != EN;

    // Third choice: the language in which the game shows its texts.
    const std::string& gameLanguage = language;
    return isHelpful ? networkLanguage : gameLanguage;
}

void LangManager::setNextLang() {
    const std::size_t next = indexOfLanguage(language) + 1;
    load(next < ALL.size() ? ALL[next] : ALL[0]);
    SharedManager::flushData();
}

bool LangManager::isValidLang(std::string_view code) { return indexOfLanguage(code) < ALL.size(); }

std::string LangManager::currentUIFrame() {
    const std::size_t index = isValidLang(language) ? indexOfLanguage(language) : 0;
    return std::to_string(index + 1); // the frames are numbered from 1
}

} // namespace hollyfen
