#include "analytics/OrvoReferralExtension.h"

#include "analytics/OrvoReferralExtensionEvent.h"
#include "base/NativeExtension.h"
#include "runtime/net/Http.h"

#include <algorithm>
#include <cctype>
#include <sstream>

namespace hollyfen {
namespace {

NativeExtension& nativeExtension() {
    static auto& one = *new NativeExtension("OrvoReferralExtension", &rt::Device::referrer);
    return one;
}

// Splits the text at the separator into pairs of name and value. Leaves out parts that do not have the form "name=value".
std::vector<std::pair<std::string, std::string>> splitIntoPairs(const std::string& text, char separator) {
    std::vector<std::pair<std::string, std::string>> pairs;
    std::istringstream parts(text);
    for (std::string part; std::getline(parts, part, separator);)
        if (std::ranges::count(part, '=') == 1)
            pairs.emplace_back(part.substr(0, part.find('=')), part.substr(part.find('=') + 1));
    return pairs;
}

// Decodes a part of a link: "utm_source%3Dpromo" becomes "utm_source=promo". Here, "%3D" is an escape: a percent sign and two
// hexadecimal digits, which stand for one character. Returns an empty text if an escape is invalid.
std::string percentDecoded(const std::string& text) {
    // Returns true if there is a hexadecimal digit at this position.
    const auto isDigit = [&](std::size_t at) { return at < text.size() && std::isxdigit(static_cast<unsigned char>(text[at])); };

    // Copy the text, and check all escapes. Replace each plus sign with its escape, because urlDecode() would convert a plus sign
    // to a space.
    std::string escaped;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const bool isInvalidEscape = text[at] == '%' && !(isDigit(at + 1) && isDigit(at + 2));
        if (isInvalidEscape) return {};
        if (text[at] == '+')
            escaped += "%2B";
        else
            escaped += text[at];
    }

    return rt::urlDecode(escaped);
}

} // namespace

bool OrvoReferralExtension::isSupported() { return nativeExtension().isSupported(); }
bool OrvoReferralExtension::isInited() { return nativeExtension().isInited(); }
void OrvoReferralExtension::init() {
    if (!isInited()) nativeExtension().init<OrvoReferralExtensionEvent>();
}
rt::EventDispatcher& OrvoReferralExtension::dispatcher() { return nativeExtension().dispatcher(); }

std::string OrvoReferralExtension::getVersion() { return nativeExtension().call("getAneVersion").text(); }
// Returns everything that the app store has told the game, for example "a=b;referrer=utm_source%3Dpromo".
std::string OrvoReferralExtension::getAndroidStoreIntentRaw() { return nativeExtension().call("getAndroidStoreReferral").text(); }

// Returns the tag of the link through which the player has come to the app store, for example "utm_source=promo". Returns an
// empty text if there was no such link.
std::string OrvoReferralExtension::getAndroidStoreReferralString() {
    // The app store has given the game a text such as "a=b;referrer=utm_source%3Dpromo". Find the value of "referrer", and decode
    // it.
    for (const auto& [name, value] : splitIntoPairs(getAndroidStoreIntentRaw(), ';'))
        if (name.find("referrer") != name.npos) return percentDecoded(value);
    return {};
}

// Returns the referrer as a record, for example {utm_source: "promo"}.
rt::Value OrvoReferralExtension::getAndroidStoreReferralObject() {
    const std::string referrer = getAndroidStoreReferralString();
    if (referrer.empty()) return {};
    rt::Value record = rt::Value::record();
    for (const auto& [name, value] : splitIntoPairs(referrer, '&')) record.set(name, value);
    return record;
}

} // namespace hollyfen
