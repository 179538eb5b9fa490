#include "social/mail/GiftManager.h"

#include "app/Display.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "server/Connection.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/mail/GiftContentDialog.h"
#include "social/mail/MailDialog.h"
#include "social/mail/UserMail.h"

namespace hollyfen {
namespace {

// Reads the game server's list of the gifts that the player has not opened yet. Leaves out invalid entries.
std::vector<Gift> readGifts(const rt::Value& list) {
    std::vector<Gift> gifts;
    for (const rt::Value& entry : list.items()) {
        // `r_id` is the gift's id, and `user_id` is the sender's id.
        const Gift gift{entry["r_id"].integer(), entry["user_id"].text(), entry["price"].integer()};
        if (!entry["r_id"].exists() || gift.user_id.empty())
            Log::w("[GiftManager] setData :: ignored an invalid gift");
        else
            gifts.push_back(gift);
    }
    return gifts;
}

// Called when the player has opened a gift. Shows its content in a window.
void showGiftContent(const rt::Value& content) {
    const auto window = rt::make<GiftContentDialog>(content);

    // The player usually opens a gift in the mail window. Only one of the two windows can be open, so close the mail window. Open
    // it again later if there is more mail.
    if (MailDialog::isOnScreen()) {
        MailDialog::hideIfOpen();
        window->onHideComplete = [] {
            if (Display::isMap() && UserMail::hasMail() > 0) MailDialog::getInstance().show();
        };
    }

    window->show();
}

} // namespace

GiftManager::GiftManager() : gift_to_buy(rt::Value::record({{"id", ShopListItems::LIFE}})) {}

GiftManager& GiftManager::instance() {
    static GiftManager manager;
    return manager;
}

void GiftManager::setData(const rt::Value& data) {
    if (data["list"].isList()) gifts_ = readGifts(data["list"]);
    MailDialog::notifyMailChanged();
    if (const rt::Value content = data["gift_content"]; content["content"].isRecord()) showGiftContent(content);
}

std::vector<Gift> GiftManager::gifts() const {
    if (PellSocApi::isNO()) return {};
    std::vector<Gift> list = gifts_;
    std::erase_if(list, [](const Gift& gift) {
        return gift.user_id != Gift::FROM_THE_GAME && !FriendsManager::instance().allFriendsHash().contains(gift.user_id);
    });
    return list;
}

void GiftManager::openGift(const Gift& gift, OwnedCallback<> callback, OwnedCallback<> failed) {
    const bool isFree = gift.price <= 0;
    const auto open = isFree ? Connection::openFreeCoinsGift : Connection::openGift;
    open(gift.r_id, std::move(callback), std::move(failed));
}

} // namespace hollyfen
