#include "base/lang/LangManager.h"

#include "app/GameApiProvider.h"
#include "app/Main.h"
#include "assets/Res.h"
#include "base/NetworkEvent.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/lang/Translit.h"
#include "data/EmbeddedData.h"
#include "runtime/device/Scripted.h"
#include "server/Connection.h"
#include "toolkit/TextFieldUni.h"

using namespace hollyfen;

namespace {

class Languages : public SteppedApp {
protected:
    Languages() {
        for (const char* code : LangManager::ALL) Res::langData[code] = embeddedFile(std::string("lang/") + code + ".xml");
    }
    // Loads a language file that only contains the XML elements in `elements`.
    static void loadTexts(const std::string& elements, const std::string& code = "en") {
        Res::langData[code] = "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<text>" + elements + "</text>";
        LangManager::load(code);
    }
};

} // namespace

TEST_F(Languages, PlaceholdersInArgumentsAreNotReplaced) {
    loadTexts(R"(<a>{0} &amp; {1}, {0}\n\n{2}</a><empty></empty><!-- not a text -->)");
    EXPECT_EQ(LangManager::getText("a", "{1}", "Ann"), "{1} & Ann, {1}\n\n{2}")
        << "the argument {1} must not be replaced, because it may be the name of a player";
    EXPECT_EQ(LangManager::getText("a", rt::Value::list({1, 2.5})), "1 & 2.5, 1\n\n{2}");
    EXPECT_EQ(LangManager::getText("a"), "{0} & {1}, {0}\n\n{2}");
    EXPECT_EQ(LangManager::get("empty"), "{empty}");
    EXPECT_EQ(LangManager::get("missing"), "{missing}");
}

TEST_F(Languages, PlayersGenderSelectsTheWordForm) {
    loadTexts("<a>[He|She] gave [his|her] [seeds] to {0} []</a><many>{0} [one|two]</many>");
    EXPECT_EQ(LangManager::getSexText("a", "2"), "He gave his seeds to {0} []");
    EXPECT_EQ(LangManager::getSexText("a", "1"), "She gave her seeds to {0} []");
    EXPECT_EQ(LangManager::getSexText("a", ""), "She gave her seeds to {0} []");

    Main::MAX_LVL_AVAILABLE = 8;
    GameApiProvider::registerGameApi();
    Main::player.setLevel(8);
    EXPECT_EQ(LangManager::getRandomTextFrom({"many"}, "2"), "7 one");
    EXPECT_EQ(LangManager::getRandomTextFrom({"many"}, "2", 3), "3 one");
}

TEST_F(Languages, NumberSelectsThePluralForm) {
    loadTexts("<one>one</one><few>few</few><many>many</many>"
              "<duration_minute_one>one</duration_minute_one><duration_minutes>few</duration_minutes><duration_minute_rod>many</"
              "duration_minute_rod>");
    for (const auto& [form, numbers] : std::map<std::string, std::vector<int>>{
             {"one", {1, 21, 101, 1001}}, {"few", {2, 3, 4, 22, 104}}, {"many", {0, 5, 11, 12, 14, 19, 20, 25, 111, 112, 1000}}})
        for (const int number : numbers) {
            EXPECT_EQ(LangManager::getForms(number, {"one", "few", "many"}), form) << "wrong plural form for " << number;
            EXPECT_EQ(LangManager::getMinutes(number), form) << "wrong plural form for " << number;
        }
    EXPECT_EQ(LangManager::getForms(2, {"missing", "few", "many"}), "many") << "a key without a text must be ignored";
    EXPECT_EQ(LangManager::getForms(5, {"one", "missing"}), "one");
    EXPECT_EQ(LangManager::getForms(5, {"missing"}), "");
}

TEST_F(Languages, DurationsAreRoundedUpToWholeUnits) {
    LangManager::load("en");
    const auto word = [](int count, const std::string& unit) { return std::to_string(count) + " " + unit; };
    EXPECT_EQ(LangManager::getDate(0), word(0, LangManager::getMinutes(0)));
    EXPECT_EQ(LangManager::getDate(60), word(1, LangManager::getMinutes(1)));
    EXPECT_EQ(LangManager::getDate(61), word(2, LangManager::getMinutes(2)));
    EXPECT_EQ(LangManager::getDate(3600), word(60, LangManager::getMinutes(60)));
    EXPECT_EQ(LangManager::getDate(3601), word(2, LangManager::getHour(2)));
    EXPECT_EQ(LangManager::getDate(86400), word(24, LangManager::getHour(24)));
    EXPECT_EQ(LangManager::getDate(86401), word(2, LangManager::getDays(2)));
    EXPECT_EQ(LangManager::getSimpleDateString(90061), "25:01:01");

    EXPECT_EQ(Timestamp::formatTime(3725.9), "1:02:05");
    EXPECT_EQ(Timestamp::formatTime(36000), "10:00:00");
    EXPECT_EQ(Timestamp::formatTimeShort(90061), word(1, LangManager::getDays(1)) + " " + word(1, LangManager::getHour(1)));
    EXPECT_EQ(Timestamp::formatTimeShort(3660), word(1, LangManager::getHour(1)) + " " + word(1, LangManager::getMinutes(1)));
    EXPECT_EQ(Timestamp::formatTimeShort(59), word(0, LangManager::getMinutes(0)));
    EXPECT_EQ(Timestamp::getDateInDays(1), word(1, LangManager::getDays(1)));
    EXPECT_EQ(Timestamp::getDateInDays(86401), word(2, LangManager::getDays(2)));
}

class ServerTime : public SteppedApp {};

TEST_F(ServerTime, ReplacesTheDeviceTime) {
    rt::setWallClock(1010.7);
    EXPECT_EQ(Timestamp::serverTime(), 1010u);
    Timestamp::setTime(1000);
    EXPECT_EQ(Timestamp::serverTime(), 1000u);
}

TEST_F(Languages, SwitchingLanguageUpdatesTextsAndFonts) {
    int told = 0;
    rt::CallbackOwner listener;
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::LANG_READY, &listener, [&told] { ++told; });
    LangManager::load("ru");
    const auto field = rt::make<TextFieldUni>(100, 20, "text", "Verdana", 20, 0xffffff, true);
    int frame = 0;
    for (const char* code : LangManager::ALL) {
        EXPECT_EQ(LangManager::language, code);
        EXPECT_EQ(LangManager::currentUIFrame(), std::to_string(++frame));
        EXPECT_EQ(field->format().font, LangManager::language == "ru" ? "FontCyr" : "FontLat");
        EXPECT_NE(LangManager::get("button_play"), "{button_play}") << LangManager::language;
        LangManager::setNextLang();
    }
    EXPECT_EQ(LangManager::language, "ru");
    EXPECT_EQ(SharedManager::getSetting(SharedManager::KEY_COOKIES, SharedManager::LANG).text(), "ru");
    EXPECT_EQ(told, frame + 1);
    EXPECT_FALSE(field->format().bold);
    EXPECT_EQ(field->format().size, 20);
}

TEST_F(Languages, RussianNamesAreTransliteratedInOtherLanguages) {
    LangManager::load("en");
    EXPECT_EQ(Translit::convertFromRu("Ёж Щукин-Йода 7 Bob ъ"), "YOzh SCHukin-IYoda 7 Bob `");
    LangManager::load("ru");
    EXPECT_EQ(Translit::convertFromRu("Ёж"), "Ёж");
}
