#pragma once

#include "base/Timestamp.h"
#include "runtime/data/Event.h"
#include "server/services/IGameService.h"

namespace hollyfen {

// The device's game services: achievements, a leaderboard, gifts of lives, and quests. On a device without game services, these
// functions do nothing.
class GP : public IGameService, public rt::CallbackOwner {
public:
    // Names of events in the game, such as a won boss level. The device's game services count these events for their own quests.
    // The settings under "game_services" contain the ids of the events.
    static constexpr const char* AUBERGINE_QUEST = "aubergines";
    static constexpr const char* VEGETABLES_QUEST = "vegetables";
    static constexpr const char* SUPERBOMB_QUEST = "super_pieces";
    static constexpr const char* LBOMB_QUEST = "bombs";
    static constexpr const char* TBOMB_QUEST = LBOMB_QUEST; // both kinds of bombs count as the same event
    static constexpr const char* PLUS_QUEST = "plus_ones";
    static constexpr const char* WHEEL_ROLL_QUEST = "wheel_spins";
    static constexpr const char* WIN_BOSS_QUEST = "bosses";
    static constexpr const char* FROG_QUEST = "frogs";
    // Name of the layout for the gift icon. Friends see this icon when the player sends a gift or asks for a gift.
    static constexpr const char* ICON_GIFT = "ICON_GIFT";
    static constexpr int FREE_GPG_GIFTS_COUNT = 5; // number of gifts that the player may accept per day
    static constexpr double DAY_MS = Timestamp::DAY * 1000.0;

    static void incrementQuestData(const char* event, int amount); // works even if the player is not signed in

    GP();
    bool isSupported() const override;
    void signIn(OwnedCallback<> onDone = {}) override;
    void showLeaderboard(const std::string& id = {}) override;
    void signOut() override;
    void submitScore(int score, const std::string& id = {}) override;
    void unlockAchievement(int number) override;

    void showAchievements();
    void questsShow(const std::string& selector = {});
    void requestGift();
    void requestWish();
    void giftsShowInbox();
    void giftsAcceptRequests(const std::string& ids); // `ids`: ids of requests, separated by commas

private:
    void onLoginSuccess();
    void onLoginFailed(rt::Event& event);
    void endSignIn(bool success);
    void onQuestRewarded(rt::Event& event);
    void logEvent(rt::Event& event);
    void sendRequest(int type, const char* payloadPrefix, const char* textKey);
    void onGiftsChosen();
    void onInboxClosed();
    void onGiftsAccepted(rt::Event& event);

    OwnedCallback<> onDone_;
    rt::Value achievementsList_; // ids of the achievements; the first entry belongs to achievement number 1
};

} // namespace hollyfen
