/*
 * Holds the texts of one language in a single map and turns keys into finished strings. load()
 * fills the map from an embedded XML text and parseLang() announces LANG_READY; get() looks up a
 * key, and the methods for gender, number and duration choose a form on top of it.
 * getRandomTextFrom() picks a key, settles the gendered groups and fills in the number last, so an
 * argument is not searched for brackets.
 */
#include "lang/LangManager.h"

#include "Main.h"
#include "Res.h"
#include "data/Random.h"
#include "data/Xml.h"
#include "device/Device.h"
#include "events/NetworkEvent.h"
#include "net/Connection.h"
#include "net/socialapi/PellSocApi.h"
#include "utils/Log.h"
#include "utils/SharedManager.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <unordered_map>

namespace hollyfen {
namespace {

constexpr std::array order{LangManager::RU, LangManager::EN, LangManager::DE, LangManager::FR, LangManager::ES, LangManager::PT, LangManager::IT};
constexpr int minute = 60, hour = 3600, day = 86400;

// Lets find() take a string_view without building a std::string for each lookup.
struct TransparentHash : std::hash<std::string_view> {
    using is_transparent = void;
};
std::unordered_map<std::string, std::string, TransparentHash, std::equal_to<>> texts;

std::size_t placeOf(std::string_view code) { return std::size_t(std::find(order.begin(), order.end(), code) - order.begin()); }

void parseLang(const std::string& file) {
    Log::add("parseLang");
    texts.clear();
    std::string error;
    const auto root = rt::xml::parse(file, &error);
    if (root)
        for (const auto& element : root->children) texts[element.name] = element.text;
    else Log::e("[LangManager] parseLang ::", error);
    Log::add("dispatch LANG_READY");
    // Sent after a failed parse too; the map is empty then, and get() answers with the key in
    // braces.
    Connection::GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::LANG_READY));
}

} // namespace

const std::vector<std::string> LangManager::QUEST_COMPLETE_TAGS{"ready_quest_post_1", "ready_quest_post_2"};

void LangManager::load(const std::string& code) {
    Log::i("LangManager.load, lang:", code);
    language = code;
    SharedManager::setSetting(SharedManager::KEY_COOKIES, SharedManager::LANG, code);
    Log::add("Load language", code);
    if (const auto embedded = Res::langData.find(code); embedded != Res::langData.end()) return parseLang(embedded->second);
}

std::string LangManager::get(std::string_view key) {
    const auto found = texts.find(key);
    if (found == texts.end() || found->second.empty()) return "{" + std::string(key) + "}";
    std::string text = found->second;
    // Turns a written backslash and n, two characters, into one line break.
    for (std::size_t at = 0; (at = text.find("\\n", at)) != std::string::npos; ++at) text.replace(at, 2, "\n");
    return text;
}

// In one pass, because a player's name may itself hold a placeholder.
std::string LangManager::fill(const std::string& text, std::vector<rt::Value> args) {
    // The copy keeps the list alive while args, which holds it, is overwritten.
    if (args.size() == 1 && args[0].isList()) args = rt::Value(args[0]).items();
    std::string filled;
    for (std::size_t at = 0; at < text.size();) {
        std::size_t end = at + 1, index = 0;
        if (text[at] == '{')
            for (; end < text.size() && text[end] >= '0' && text[end] <= '9' && index < args.size(); ++end) index = index * 10 + std::size_t(text[end] - '0');
        if (text[at] == '{' && end > at + 1 && end < text.size() && text[end] == '}' && index < args.size()) {
            filled += args[index].text();
            at = end + 1;
        } else {
            filled += text[at++];
        }
    }
    return filled;
}

// A group holds its forms between bars: [she|he] gives she for sex 2 and he for any other value. A
// group without a bar loses only its brackets, and one that spans a line break is left as it is.
std::string LangManager::getSexText(std::string_view key, std::string_view sex) {
    std::string text = get(key);
    for (std::size_t open = 0; (open = text.find('[', open)) != std::string::npos;) {
        const std::size_t close = text.find(']', open + 2);
        if (close == std::string::npos) break;
        const std::string group = text.substr(open + 1, close - open - 1);
        if (group.find('\n') != std::string::npos) {
            ++open;
            continue;
        }
        const std::size_t bar = group.find('|');
        const std::string form = sex == "2" || bar == std::string::npos ? group.substr(0, bar) : group.substr(bar + 1, group.find('|', bar + 1) - bar - 1);
        text.replace(open, close - open + 1, form);
        // Goes on behind the inserted form, so that its text isn't scanned again.
        open += form.size();
    }
    return text;
}

std::string LangManager::getRandomTagFrom(const std::vector<std::string>& keys) {
    return keys.empty() ? std::string() : keys[std::size_t(rt::looks().below(int(keys.size())))];
}

std::string LangManager::getRandomTextFrom(const std::vector<std::string>& keys, std::string_view sex, int number) {
    const std::string text = getSexText(getRandomTagFrom(keys), sex);
    // A negative number stands for the player's level less one.
    return fill(text, {rt::Value(number >= 0 ? number : Main::player.level() - 1)});
}

std::string LangManager::getForms(int number, const std::vector<std::string>& keys) {
    std::vector<std::string> forms; // a missing one leaves no gap
    for (const std::string& key : keys)
        if (const auto found = texts.find(key); found != texts.end() && !found->second.empty()) forms.push_back(get(key));
    if (forms.empty()) return {};
    const int ones = number % 10, tens = number % 100;
    // 1 and 21 take the first form, 3 and 24 the second, 5, 11 and 13 the third. When there are
    // too few forms, the first one serves.
    const std::size_t form = ones == 1 && tens != 11 ? 0 : ones >= 2 && ones <= 4 && (tens < 12 || tens > 14) ? 1 : 2;
    return form < forms.size() ? forms[form] : forms[0];
}

namespace {

std::string durationWord(int count, const char* one, const char* few, const char* many) {
    // 11 to 19 take the many form, and so does 111 through its remainder 11; 21 takes one and 22
    // takes few.
    const int tens = std::abs(count % 100), ones = tens % 10;
    return LangManager::get(tens >= 11 && tens <= 19 ? many : ones == 1 ? one : ones >= 2 && ones <= 4 ? few : many);
}

} // namespace

std::string LangManager::getDays(int count) { return durationWord(count, "duration_day", "duration_day_rod", "duration_days"); }
std::string LangManager::getHour(int count) { return durationWord(count, "duration_hour", "duration_hour_rod", "duration_hours"); }
std::string LangManager::getMinutes(int count) { return durationWord(count, "duration_minute_one", "duration_minutes", "duration_minute_rod"); }

std::string LangManager::getDate(int seconds) {
    // Rounds up, so 61 seconds give 2 minutes and 3601 seconds give 2 hours.
    const auto in = [seconds](int unit) { return (seconds + unit - 1) / unit; };
    if (seconds <= hour) return fmt::format("{} {}", in(minute), getMinutes(in(minute)));
    if (seconds <= day) return fmt::format("{} {}", in(hour), getHour(in(hour)));
    return fmt::format("{} {}", in(day), getDays(in(day)));
}

std::string LangManager::getSimpleDateString(int seconds) {
    // 3725 gives 1:02:05; hours aren't cut at 24, so 90000 gives 25:00:00.
    return fmt::format("{}:{:02}:{:02}", seconds / hour, seconds % hour / minute, seconds % minute);
}

std::string LangManager::getLanguageOfPriority() {
    constexpr std::array<std::string_view, 8> known{"fr", "de", "it", "es", "sp", "pt", "ko", "ru"};
    const std::string own = rt::device().facts->language();
    if (own == "ja" || own == "jp") return "jp";
    if (std::find(known.begin(), known.end(), own) != known.end()) return own;
    return language;
}

void LangManager::setNextLang() {
    const std::size_t place = placeOf(language);
    // An unknown language has the place order.size(), so it goes to the first one, just as the
    // last language does.
    load(place + 1 < order.size() ? order[place + 1] : order[0]);
}

bool LangManager::isValidLang(std::string_view code) { return placeOf(code) < order.size(); }

// Frames count from 1 in the sequence of order; an unknown language gets the first.
std::string LangManager::currentUIFrame() { return isValidLang(language) ? std::to_string(placeOf(language) + 1) : "1"; }

} // namespace hollyfen
