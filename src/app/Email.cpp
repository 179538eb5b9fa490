#include "app/Email.h"

#include "app/Main.h"
#include "base/VersionGame.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/device/Device.h"
#include "runtime/net/Http.h"
#include "server/Connection.h"
#include "server/MobileDevicePropertiesUtil.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {

using Networking = MobileNetworkingManager;

std::string encodedMailText(const std::string& text) {
    std::string lines; // e-mails need CR LF at the end of each line
    for (const char character : text) lines += character == '\n' ? std::string("\r\n") : std::string(1, character);
    return rt::urlEncode(lines);
}

// Opens a new e-mail to the support team in the player's mail program. The player can then send it. If the settings contain no
// address of the support team, the recipient stays empty.
void openSupportEmail(const std::string& subject, const std::string& body) {
    // Each language has its own address.
    Log::add("[Email] Lang:", LangManager::language);
    const std::string address = Connection::REPORT_EMAILS_LIST[LangManager::language].text();

    // Encode the address for a link, but keep the "@".
    const std::size_t at = address.find('@');
    std::string recipient;
    if (at != std::string::npos) recipient = rt::urlEncode(address.substr(0, at)) + "@" + rt::urlEncode(address.substr(at + 1));

    // A "mailto" link opens the mail program.
    rt::device().systemServices->openLink("mailto:" + recipient + "?subject=" + encodedMailText(subject) +
                                          "&body=" + encodedMailText(body));
}

std::string socialId() {
    const std::string id = PellSocApi::network_user_id();
    return PellSocApi::network() + " " + (id.empty() ? Main::player.user_id : id);
}

std::string gameServiceId() {
    const auto& service = Networking::gameService;
    return service && service->authenticated ? service->playerId : std::string();
}

std::string lineIfNotEmpty(const std::string& title, const std::string& value) {
    return value.empty() ? value : title + value + "\n";
}

} // namespace

// Called when the player wants to write to the support team from the window for rating the game. Opens an e-mail that contains
// `text`, and the ids of the player and the device.
void Email::sendFeedback(const std::string& text) {
    Log::add("[Email] Send sendFeedback:");

    // Without an internet connection, this call shows a message to the player.
    if (!NetworkChecker::getInstance().networkAvailable()) return;

    // Write one line for each id that is known. A guest (a player without a login) has no id on a social network.
    const bool isGuest = PellSocApi::isNO();
    std::string body;
    if (!isGuest) body += lineIfNotEmpty("Soc UID: ", socialId());
    body += lineIfNotEmpty("Udid: ", Networking::udid);
    body += lineIfNotEmpty("Adv_id: ", Networking::adv_id);
    body += lineIfNotEmpty("Orvo_id: ", Networking::orvo_id);
    body += lineIfNotEmpty("ServiceID: ", gameServiceId());

    // Add the device's model and the game's version.
    body += "Model: " + MobileDevicePropertiesUtil::model() + "\n";
    body += "Build: " + VersionGame::appVersionString() + "\n\n";

    // Open the e-mail. The subject means "From the window for rating the game".
    openSupportEmail("Из окна оценки игры", body + "\n" + text);
}

// The game can send its log files to the support team. Called when the log server has received them. Opens an e-mail to the
// support team, which tells the team who the player is. `uploadResponse` is the log server's response.
void Email::sendMail(const std::string& uploadResponse) {
    Log::add("[Email] Send mail log:", uploadResponse);

    // Without an internet connection, this call only shows a message to the player.
    if (!NetworkChecker::getInstance().networkAvailable()) return;

    // Collect the player's ids: in the social network, and in the game services of the device. A guest has no social network.
    const bool isGuest = PellSocApi::isNO();
    const std::string social = "Soc UID: " + (isGuest ? std::string() : socialId());
    const std::string service = Networking::gsName + ": " + gameServiceId(); // `gsName`: short name of the game services

    // Collect the ids of the device. `orvo_id` is the id of this installation of the game.
    std::string device =
        "Device ID: \n" + lineIfNotEmpty("\t\tudid: ", Networking::udid) + lineIfNotEmpty("\t\tadv_id: ", Networking::adv_id);
    if (!Networking::orvo_id.empty()) device += "\t\torvo_id: " + Networking::orvo_id;

    // Open the e-mail in the player's mail program. getText() puts the ids into the text "support_email_body".
    openSupportEmail(LangManager::getText("support_email_title"),
                     LangManager::getText("support_email_body", social, service, device, MobileDevicePropertiesUtil::model(),
                                          VersionGame::appVersionString()) +
                         "\n\n" + uploadResponse);
}

} // namespace hollyfen
