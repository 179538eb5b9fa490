#include "minesweeper/dialogs/MinerPlayerItem.h"

#include "base/Dispatchers.h"
#include "base/lang/LangManager.h"
#include "base/lang/Translit.h"
#include "data/ShopListItems.h"
#include "level/dialogs/ItemPicture.h"
#include "level/dialogs/Portrait.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/dialogs/MinerTopListWinner.h"
#include "minesweeper/dialogs/MinesweeperTopCash.h"
#include "social/PellSocApi.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int goldPrize = 0;
struct Prize {
    int lastRank;
    const char* text;
    int booster;
};
constexpr Prize prizes[] = {
    {1, "500", goldPrize},
    {2, "400", goldPrize},
    {3, "300", goldPrize},
    {4, "200", goldPrize},
    {5, "100", goldPrize},
    {7, "x3", ShopListItems::BOOST_CAT},
    {8, "x3", ShopListItems::BOOST_LOCUST},
    {9, "x3", ShopListItems::BOOST_PLUS_1},
    {10, "x3", ShopListItems::BOOST_PICK},
    {30, "", ShopListItems::BOOST_CAT},
    {50, "", ShopListItems::BOOST_LOCUST},
    {75, "", ShopListItems::BOOST_PLUS_1},
    {std::numeric_limits<int>::max(), "", ShopListItems::BOOST_PICK},
};

// Returns true while MinerManager loads the names and photos of all players in the top list.
bool areAllProfilesLoading() { return MinerManager::instance().waitCallBackAPI(); }

} // namespace

// Returns the name under which the player sees themselves in the top list of the minesweeper mini-game: their first name, or
// "You" if the name is unknown.
std::string MinerPlayerItem::currentPlayerName() {
    const std::string name = PellSocApi::socApiUser() ? PellSocApi::socApiUser()->first_name : "";
    const bool isGuest = PellSocApi::isNO(); // a guest plays without a login
    return name.empty() || isGuest ? LangManager::get("miner_you") : Translit::convertFromRu(name); // in Latin letters
}

// Fills one row of the top list in the minesweeper mini-game. `topListEntry_` contains the data of the player in this row.
void MinerPlayerItem::onCreated() {
    Container::onCreated();

    // Names from the social network can be Russian. convertFromRu() writes them in Latin letters.
    const bool own = topListEntry_["me"].boolean(); // true if this row shows the player of this device
    topListEntry_.set("name", own ? currentPlayerName() : Translit::convertFromRu(topListEntry_["name"].text()));

    // Show the number of stars. The player's own row has another background.
    setTextOf("top_star_counter", std::to_string(topListEntry_["stars"].integer()));
    getChild("top_item_bg").setVisible(!own);
    getChild("top_item_bg_second").setVisible(own);

    showAvatar(); // the player's photo
    showPrize();  // what the player wins if they keep this place

    // Show the name. If it is unknown, load it from the social network.
    const std::string name = topListEntry_["name"].text();
    if (name.empty())
        loadName();
    else
        showName(name);
}

void MinerPlayerItem::loadName() {
    showName(LangManager::get("loading"));
    if (areAllProfilesLoading()) // then wait, because loadProfile() can use the result
        Dispatchers::network().on(TopEventMinesweeper::FIRST_TOP_LOADING_COMPLETE, this, &MinerPlayerItem::loadProfile);
    else
        loadProfile();
}

void MinerPlayerItem::showName(const std::string& name) {
    setTextOf("top_name", std::to_string(topListEntry_["place"].integer()) + ". " + name);
}

void MinerPlayerItem::showAvatar() {
    if (MinerManager::miner_type.text() == MinerManager::BIG_TOP)
        return Portrait{topListEntry_["photo"].text()}.showIn(*this, "avatar", "vip_sticker");
    for (const char* part : {"avatar", "avatar_frame", "vip_sticker"}) getChild(part).setVisible(false);
    rt::DisplayObject& name = getChild("top_name");
    name.setX(name.x() - getChild("avatar").width());
}

void MinerPlayerItem::showPrize() {
    const int place = topListEntry_["place"].integer();
    const Prize& prize = *std::ranges::find_if(prizes, [place](const Prize& each) { return place <= each.lastRank; });
    setTextOf("prize_counter", prize.text);
    showItemPicture(*this, MinerTopListWinner::prizeTexture(prize.booster), "prize_img");
}

void MinerPlayerItem::loadProfile() {
    Dispatchers::network().off(TopEventMinesweeper::FIRST_TOP_LOADING_COMPLETE, this);
    UserLoaderTop::load(topListEntry_["id"].text(), {this, [this](const SocApiUser& user) { onProfileLoaded(user); }});
}

void MinerPlayerItem::onProfileLoaded(const SocApiUser& user) {
    if (user.network_id != topListEntry_["id"].text()) return;
    topListEntry_.set("name", user.first_name);
    topListEntry_.set("photo", user.photo);
    showName(Translit::convertFromRu(user.first_name));
    Portrait{user.photo}.showIn(*this, "avatar", "vip_sticker");
}

} // namespace hollyfen
