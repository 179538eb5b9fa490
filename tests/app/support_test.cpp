#include "app/Email.h"
#include "app/HelpFunctions.h"
#include "app/LogLoader.h"
#include "app/Main.h"
#include "assets/Res.h"
#include "base/VersionGame.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "data/EmbeddedData.h"
#include "play/WorldTest.h"
#include "runtime/device/Scripted.h"
#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "social/PellSocApi.h"
#include "toolkit/Root3d.h"
#include "world/LoopbackServer.h"

using namespace hollyfen;

namespace {

class Support : public SteppedApp {
protected:
    Support() {
        Res::langData["en"] = embeddedFile("lang/en.xml");
        LangManager::load("en");
        // The game needs this object to show short messages (toasts).
        Root3d::instance = rt::stage().content().add(rt::make<Root3d>()).get();
        NetworkChecker::getInstance().setPingUrl(pingServer.url("/ping"));
        rt::app().runUntilIdle();
    }
    ~Support() override { Root3d::instance = nullptr; }
    // Returns the decoded subject and text of the e-mail that the game has opened.
    std::pair<std::string, std::string> emailSubjectAndText() {
        EXPECT_EQ(fakeDevice.systemServices->openedLinks.size(), 1u);
        const std::string link =
            fakeDevice.systemServices->openedLinks.empty() ? "" : fakeDevice.systemServices->openedLinks.back();
        const std::size_t subject = link.find("?subject="), body = link.find("&body=");
        EXPECT_EQ(link.find_first_of(" \n\"<", 0), std::string::npos) << link;
        if (body == std::string::npos) return {};
        EXPECT_EQ(link.find('&', body + 1), std::string::npos) << "a \"&\" in the player's text must be encoded";
        recipient = link.substr(0, subject);
        std::string text = rt::urlDecode(link.substr(body + 6));
        std::erase(text, '\r');
        return {rt::urlDecode(link.substr(subject + 9, body - subject - 9)), text};
    }

    rt::scripted::FakeDevice fakeDevice;
    std::string recipient;
    LoopbackServer pingServer{[](const std::string&) { return LoopbackServer::createResponse("200 OK", "1"); }};
};

} // namespace

TEST_F(Support, FeedbackFromGuestContainsOnlyDeviceData) {
    Connection::REPORT_EMAILS_LIST = rt::Value::record({{"en", "help@garden.example"}});
    Email::sendFeedback("Fine & 100% good?\nYes");
    const auto [subject, body] = emailSubjectAndText();
    EXPECT_EQ(recipient, "mailto:help@garden.example");
    EXPECT_EQ(subject, "Из окна оценки игры");
    EXPECT_EQ(body, "Model: unknown\nBuild: " + VersionGame::appVersionString() + "\n\n\nFine & 100% good?\nYes");
}

TEST_F(Support, MailToSupportIdentifiesPlayerAndUploadedLog) {
    Connection::REPORT_EMAILS_LIST = {};
    PellSocApi::setNetwork("vkm");
    Main::player.user_id = "77";
    MobileNetworkingManager::adv_id = "abc";
    Email::sendMail("ticket 5");
    const auto [subject, body] = emailSubjectAndText();
    EXPECT_EQ(recipient, "mailto:") << "if no address is configured, the recipient must be empty";
    EXPECT_EQ(subject, LangManager::get("support_email_title"));
    EXPECT_EQ(body, LangManager::getText("support_email_body", "Soc UID: vkm 77", "LOC: ", "Device ID: \n\t\tadv_id: abc\n",
                                         "unknown", VersionGame::appVersionString()) +
                        "\n\nticket 5");
}

TEST_F(Support, MailAppDoesNotOpenWhileOffline) {
    NetworkChecker::getInstance().setPingUrl("");
    Email::sendFeedback("text");
    EXPECT_TRUE(fakeDevice.systemServices->openedLinks.empty());
}

TEST_F(Support, LogIsUploadedBeforeMailToSupportOpens) {
    LoopbackServer server([](const std::string& request) {
        const bool whole = rt::urlDecode(request).find("the last line") != std::string::npos;
        return LoopbackServer::createResponse("200 OK", whole ? "thanks" : "no log");
    });
    Connection::REPORT_URL = server.url("/log");
    int done = 0;
    Log::add("the last line");
    LogLoader::sendReport([&done] { ++done; });
    LogLoader::sendReport([&done] { ++done; }); // must do nothing, because the first report has not been sent yet
    rt::app().runFor(0.3);
    rt::app().runUntilIdle();
    EXPECT_EQ(done, 1);
    EXPECT_EQ(server.requestCount(), 1);
    EXPECT_TRUE(emailSubjectAndText().second.ends_with("\n\nthanks"));
}

TEST_F(Support, GameTriesFourTimesToUploadItsLog) {
    LoopbackServer server([](const std::string&) { return LoopbackServer::createResponse("500 Oh", ""); });
    Connection::REPORT_URL = server.url("/log");
    LogLoader loader;
    loader.doWork(Log::getLoggerData(), [] { FAIL(); });
    EXPECT_FALSE(loader.workDone());
    for (int i = 0; i < 6; ++i) rt::app().runUntilIdle();
    EXPECT_TRUE(loader.workDone());
    EXPECT_EQ(server.requestCount(), 4);
}

using ReportButton = WorldTest;
TEST_F(ReportButton, IsDisabledWhileAReportIsUploaded) {
    startAsGuest(20);
    const auto toggle = [this] {
        driver.pressKey("menu");
        driver.run(1);
    };
    const std::string address = std::exchange(Connection::REPORT_URL, {});
    toggle();
    EXPECT_FALSE(driver.find("btnMail"));
    toggle();
    Connection::REPORT_URL = address; // simulates that the game has now received the address from the server
    toggle();
    world.setServerCondition({world::Condition::Late, 10}, "logs");
    driver.press("btnMail");
    driver.run(1);
    Display::switchScreen(Display::MAP_SCREEN);
    driver.run(3);
    toggle();
    EXPECT_EQ(driver.find("btnMail")->alpha(), 0.5);
    driver.press("btnMail");
    driver.run(10);
    EXPECT_EQ(driver.find("btnMail")->alpha(), 1);
    EXPECT_EQ(world.requestNames("logs"), "log");
}

TEST_F(Support, UnavailableLanguagesFallBackToEnglish) {
    for (const char* code : {"ja", "../x", ""}) {
        LangManager::load(code);
        rt::app().runUntilIdle();
        EXPECT_EQ(LangManager::language, "en") << "the language \"" << code << "\" does not exist";
        EXPECT_NE(LangManager::get("button_play"), "{button_play}");
    }
    Res::langData["de"] = "<text><broken";
    LangManager::load("de");
    EXPECT_EQ(LangManager::language, "en");
}

TEST(UncaughtErrors, AreSummarizedInAShortCode) {
    using Error = HelpFunctions::UncaughtError;
    EXPECT_EQ(HelpFunctions::shortErrorText(Error{.message = "boom"}), "boom");
    EXPECT_EQ(HelpFunctions::shortErrorText(Error{.message = "boom", .stackTrace = "Error\n\tat f::Field/go\r\tat Main"}),
              "Error; Field/go; at Main");
    EXPECT_EQ(HelpFunctions::shortErrorText(Error{.stackTrace = std::string(500, 'x')}).size(), 100u);
}
