#include "social/mail/FriendPickerDialog.h"

#include "base/Dispatchers.h"
#include "base/GuiEvent.h"
#include "base/lang/LangManager.h"
#include "server/NetworkChecker.h"
#include "social/FriendData.h"
#include "social/mail/FriendAvatar.h"
#include "social/mail/UserIdSelector.h"
#include "toolkit/buttons/CheckBoxRow.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr const char* pictureNames[] = {"life", "gate", "letter"};

class FriendRow : public CheckBoxRow {
public:
    explicit FriendRow(const FriendData& data) : CheckBoxRow("FriendRow"), avatar_(data.photoUrl) {}
    void setVisible(bool on) override {
        CheckBoxRow::setVisible(on);
        if (on) avatar_.showIn(*this);
    }

private:
    FriendAvatar avatar_;
};

void setSelected(const SocApiUser& user, bool isSelected) {
    if (isSelected)
        UserIdSelector::instance().selectUser(user.network_id);
    else
        UserIdSelector::instance().unSelectOnly(user.network_id);
}

} // namespace

std::vector<std::string> FriendPickerDialog::idsOf(const SocApiUsers& friends) {
    std::vector<std::string> ids;
    for (const SocApiUserPtr& user : friends) ids.push_back(user->network_id);
    return ids;
}

void FriendPickerDialog::onCreated() {
    ListDialog::onCreated();
    UserIdSelector::instance().unselectAll();
}

void FriendPickerDialog::destruct() {
    const bool isFirstCall = isParsed_; // a later call must not clear the selection of a newer window
    if (isFirstCall) UserIdSelector::instance().unselectAll();
    ListDialog::destruct();
}

// Fills this window, in which the player selects friends and sends them a request. For example, the player can ask them for a
// life.
void FriendPickerDialog::fillLayout() {
    // Show the texts and the picture for this kind of request. Hide the pictures for the other kinds.
    const Wording words = wording();
    setTextOf("header", LangManager::get(words.title));
    setTextOf("desc_text", LangManager::get(words.description));
    setTextOf("nobody_text", LangManager::get(words.noFriends));
    for (const std::string_view name : pictureNames) getChild(name).setVisible(name == words.pictureName);

    // Connect the buttons.
    getChild("btnInvite").setVisible(false); // a subclass can show this button
    onPress("btnSend", LangManager::get("button_send"), [this] { onSend(); });
    // This button selects all friends. If all friends are already selected, it selects none.
    onPress("all", LangManager::get("select_all"), [this] {
        const bool areAllSelected = selectedFriends().size() == friends_.size();
        for (const SocApiUserPtr& user : friends_) setSelected(*user, !areAllSelected);
        showSelection();
    });

    // Show the friends. Do this again whenever the list of friends who can get a request has changed.
    Dispatchers::gui().on(GuiEvent::UI_UPDATE_FRIENDS, this, &FriendPickerDialog::showFriends);
    showFriends();
}

// Shows the friends to whom the player can send the request. Called when the window opens, and whenever these friends have
// changed.
void FriendPickerDialog::showFriends() {
    if (isClosingOrClosed()) return;
    friends_ = possibleRecipients();

    // Each row of the list needs its own name. showRows() keeps the rows that already exist, and calls the function below to
    // create the missing rows.
    std::vector<std::string> names;
    for (const std::string& id : idsOf(friends_)) names.push_back("friend_" + id);
    showRows(names, [this](std::size_t index) {
        const SocApiUserPtr user = friends_[index];
        const FriendData data(*user);
        const auto row = rt::make<FriendRow>(data);
        row->setLabel(data.secondName.empty() ? data.firstName : data.firstName + " " + data.secondName);
        // A tap on the row selects the friend, or ends the selection.
        row->on(Button::TRIGGERED, this, [this, user] {
            setSelected(*user, !UserIdSelector::instance().isSelected(user->network_id));
            showSelection();
        });
        return row;
    });

    // If there are no friends, show a message instead of the buttons.
    for (const char* const name : {"nobody", "nobody_text"}) getChild(name).setVisible(friends_.empty());
    for (const char* const name : {"all", "btnSend"}) getChild(name).setVisible(!friends_.empty());

    showSelection(); // ticks the selected friends
}

void FriendPickerDialog::showSelection() {
    for (std::size_t i = 0; i < friends_.size(); ++i)
        static_cast<CheckBoxRow&>(*rows()[i]).setTicked(UserIdSelector::instance().isSelected(friends_[i]->network_id));
    const std::size_t count = selectedFriends().size();
    getChild<CheckBoxRow>("all").setTicked(count == friends_.size());
    getChild<Button>("btnSend").setDisabled(count == 0);
}

SocApiUsers FriendPickerDialog::selectedFriends() const {
    SocApiUsers list = friends_;
    std::erase_if(list, [](const SocApiUserPtr& user) { return !UserIdSelector::instance().isSelected(user->network_id); });
    return list;
}

void FriendPickerDialog::onSend() {
    const SocApiUsers list = selectedFriends();
    if (isClosingOrClosed() || list.empty() || !NetworkChecker::getInstance().networkAvailable()) return;
    hide();
    sendRequests(list);
}

} // namespace hollyfen
