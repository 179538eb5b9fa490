#include "notices/CompetitionDialog.h"

#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "notices/StartWindowsManager.h"
#include "runtime/device/Device.h"
#include "server/NetworkChecker.h"
#include "social/PellSocApi.h"

namespace hollyfen {
namespace {
constexpr const char* lastShownTimeKey = "_time";
}

bool CompetitionDialog::isNew(const rt::Value& invitation) {
    const std::string time = invitation["time"].text();
    return !time.empty() && !invitation["text"].text().empty() &&
           time != SharedManager::getSetting(SharedManager::KEY_COMPETITION, lastShownTimeKey).text();
}

void CompetitionDialog::setParam(const rt::Value& invitation) {
    if (!isNew(invitation)) return;
    latestInvitation_ = invitation;
    StartWindowsManager::instance().add_to_show("CompetitionDialog");
}

void CompetitionDialog::show() {
    if (isNew(invitation_) && !PellSocApi::APP_GROUP_URL.empty())
        SingletonDialog::show();
    else
        destruct();
}

// This dialog invites the player to a competition on the social network. Writes its texts and connects its button.
void CompetitionDialog::fillLayout() {
    setTextOf("header", LangManager::get("competition_title"));
    setTextOf("desc_text", invitation_["text"].text());

    // The button opens the page of the game's group on this network.
    onPress("btnJoin", LangManager::get("competition_button"), [this] {
        if (isClosingOrClosed() || !NetworkChecker::getInstance().networkAvailable()) return;
        rt::device().systemServices->openLink(PellSocApi::APP_GROUP_URL);
        hide();
    });
}

void CompetitionDialog::onShow() {
    SingletonDialog::onShow();
    SharedManager::setSetting(SharedManager::KEY_COMPETITION, lastShownTimeKey, invitation_["time"]);
}

} // namespace hollyfen
