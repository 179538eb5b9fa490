#include "base/lang/LangManager.h"

#include "assets/Res.h"
#include "base/Dispatchers.h"
#include "base/NetworkEvent.h"
#include "base/SharedManager.h"
#include "base/Shell.h"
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

void parseLang(const std::string& file) {
    Log::add("parseLang");
    std::string error;
    const auto root = rt::xml::parse(file, &error);
    if (!root) return loadEnglishInstead(error);
    texts.clear();
    for (const auto& element : root->children) texts[element.name] = element.text;
    announceLanguageReady();
}

bool isLetter(char character) { return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z'); }

} // namespace

const std::vector<std::string> LangManager::QUEST_COMPLETE_TAGS{"ready_quest_post_1"_text, "ready_quest_post_2"_text};

void LangManager::load(const std::string& wanted) {
    // Accept only letters, because the language code becomes part of a URL.
    const std::string code = !wanted.empty() && std::all_of(wanted.begin(), wanted.end(), isLetter) ? wanted : EN;
    Log::i("LangManager.load, lang:", code);
    language = code;
    SharedManager::setSetting(SharedManager::KEY_COOKIES, SharedManager::LANG, code);
    rt::http().cancel(languageRequest);
    Log::add("Load language", code);
    if (const auto embedded = Res::langData.find(code); embedded != Res::langData.end()) return parseLang(embedded->second);
    const std::string root = Shell::get().languageServerUrl();
    if (root.empty()) return loadEnglishInstead("No server for languages is set");
    languageRequest =
        rt::http().get(VersionGame::doAntiCache(root + code + ".xml"), rt::permanentOwner(), [](const rt::HttpResult& result) {
            result.ok ? parseLang(result.body) : loadEnglishInstead(result.error);
        });
}

std::string LangManager::get(std::string_view key) {
    const auto found = texts.find(key);
    if (found == texts.end() || found->second.empty()) {
        if (!texts.empty()) rt::log::warn("No text named {}", key);
        return "{" + std::string(key) + "}";
    }
    std::string text = found->second;
    for (std::size_t at = 0; (at = text.find("\\n", at)) != std::string::npos; ++at) text.replace(at, 2, "\n");
    return text;
}

// Replaces all placeholders in one pass, because an argument such as a player's name may itself contain a placeholder.
std::string LangManager::fillPlaceholders(const std::string& text, std::vector<rt::Value> args) {
    if (args.size() == 1 && args[0].isList()) args = rt::Value(args[0]).items();
    std::string filled;
    std::size_t from = 0;
    for (std::size_t open; (open = text.find('{', from)) != std::string::npos;) {
        const char* const end = text.data() + text.size();
        std::size_t index = 0;
        const auto [after, error] = std::from_chars(text.data() + open + 1, end, index);
        const bool known = error == std::errc() && after != end && *after == '}' && index < args.size();
        filled += text.substr(from, open - from) + (known ? args[index].text() : "{");
        from = known ? std::size_t(after + 1 - text.data()) : open + 1;
    }
    return filled + text.substr(from);
}

std::string LangManager::getSexText(std::string_view key, std::string_view sex) {
    static const std::regex group(R"(\[(.+?)\])"); // only matches if both brackets are in the same line
    const std::string text = get(key);
    std::string chosen;
    auto from = text.cbegin();
    for (std::sregex_iterator it(text.begin(), text.end(), group), end; it != end; ++it) {
        const std::string forms = (*it)[1];
        const std::size_t bar = forms.find('|');
        chosen.append(from, (*it)[0].first);
        if (sex == maleSexCode || bar == std::string::npos)
            chosen += forms.substr(0, bar);
        else
            chosen += forms.substr(bar + 1, forms.find('|', bar + 1) - bar - 1);
        from = (*it)[0].second;
    }
    return chosen.append(from, text.cend());
}

std::string LangManager::getRandomTagFrom(const std::vector<std::string>& keys) {
    return keys.empty() ? std::string() : keys[std::size_t(rt::visualRandom().integerBelow(int(keys.size())))];
}

std::string LangManager::getRandomTextFrom(const std::vector<std::string>& keys, std::string_view sex, int number) {
    const std::string text = getSexText(getRandomTagFrom(keys), sex);
    return fillPlaceholders(text, {rt::Value(number >= 0 ? number : Shell::get().playerLevel() - 1)});
}

std::string LangManager::getForms(int number, const std::vector<std::string>& keys) {
    std::vector<std::string> forms; // only the plural forms that exist in the current language
    for (const std::string& key : keys)
        if (const auto found = texts.find(key); found != texts.end() && !found->second.empty()) forms.push_back(get(key));
    if (forms.empty()) return {};
    const int ones = number % 10, tens = number % 100;
    const std::size_t form = ones == 1 && tens != 11 ? 0 : ones >= 2 && ones <= 4 && (tens < 12 || tens > 14) ? 1 : 2;
    return form < forms.size() ? forms[form] : forms[0];
}

namespace {

std::string durationWord(int count, const char* one, const char* few, const char* many) {
    const int tens = std::abs(count % 100), ones = tens % 10;
    return LangManager::get(tens >= 11 && tens <= 19 ? many : ones == 1 ? one : ones >= 2 && ones <= 4 ? few : many);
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
    const auto in = [seconds](int unit) { return (seconds + unit - 1) / unit; };
    if (seconds <= Timestamp::HOUR) return fmt::format("{} {}", in(Timestamp::MINUTE), getMinutes(in(Timestamp::MINUTE)));
    if (seconds <= Timestamp::DAY) return fmt::format("{} {}", in(Timestamp::HOUR), getHour(in(Timestamp::HOUR)));
    return fmt::format("{} {}", in(Timestamp::DAY), getDays(in(Timestamp::DAY)));
}

std::string LangManager::getSimpleDateString(int seconds) {
    return fmt::format("{}:{:02}:{:02}", seconds / Timestamp::HOUR, seconds % Timestamp::HOUR / Timestamp::MINUTE,
                       seconds % Timestamp::MINUTE);
}

std::string LangManager::getLanguageOfPriority() {
    constexpr std::array<std::string_view, 8> known{"fr", "de", "it", "es", "sp", "pt", "ko", "ru"};
    const std::string own = rt::device().info->language();
    if (own == "ja" || own == "jp") return "jp";
    if (std::find(known.begin(), known.end(), own) != known.end()) return own;
    // The device's language is English or not supported by the servers. Prefer the player's language in the social network.
    const std::string network = Shell::get().socialNetworkLanguage();
    return !network.empty() && network != EN ? network : language;
}

void LangManager::setNextLang() {
    const std::size_t place = indexOfLanguage(language);
    load(place + 1 < ALL.size() ? ALL[place + 1] : ALL[0]);
    SharedManager::flushData();
}

bool LangManager::isValidLang(std::string_view code) { return indexOfLanguage(code) < ALL.size(); }

std::string LangManager::currentUIFrame() { return isValidLang(language) ? std::to_string(indexOfLanguage(language) + 1) : "1"; }

} // namespace hollyfen
