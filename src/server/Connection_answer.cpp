#include "server/Connection.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/Actions.h"
#include "data/AmuletData.h"
#include "data/LocationList.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "data/UserLock.h"
#include "data/Userlevels.h"
#include "level/Game.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/dialogs/boss/BossIntroDialog.h"
#include "map/Map.h"
#include "minesweeper/MinerManager.h"
#include "notices/CompetitionDialog.h"
#include "notices/UrgentUpdateDialog.h"
#include "quests/CompleteCheckers.h"
#include "quests/QuestManager.h"
#include "quests/StartCheckers.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/FriendsHelper.h"
#include "social/FriendsLock.h"
#include "social/StuckManager.h"
#include "social/mail/GiftManager.h"
#include "social/mail/UserMail.h"
#include "social/mail/UserVirality.h"
#include "toolkit/windows/ErrorDialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <optional>
#include <span>
#include <string_view>

namespace hollyfen {
namespace {

constexpr double loadingScreenDelay = 500; // milliseconds until the loading screen is hidden after "new_hardcore_game"

enum class Kind { Any, Number, Text, List, Record };

// A member of a server's answer, and the function that applies this member.
struct AnswerMember {
    std::string_view key;
    Kind kind;
    void (*apply)(const rt::Value& value);
};

// Returns true for a number, and for a text that contains a number.
bool isNumeric(const rt::Value& value) {
    constexpr double fallback = 0, otherFallback = 1; // `number` returns the fallback if the value is not numeric
    return value.number(fallback) == value.number(otherFallback);
}

bool isOfKind(const rt::Value& value, Kind kind) {
    switch (kind) {
    case Kind::Any: return true;
    case Kind::Number: return isNumeric(value);
    case Kind::Text: return value.isText() || value.isNumber();
    case Kind::List: return value.isList();
    case Kind::Record: return value.isRecord();
    }
    return false;
}

// Applies each member of the server's answer separately, so that an error in one member does not affect the other members.
void applyMembers(std::span<const AnswerMember> members, const rt::Value& answer) {
    for (const AnswerMember& member : members) {
        if (!answer.has(member.key)) continue;
        const rt::Value value = answer[member.key];
        if (!isOfKind(value, member.kind)) {
            Log::w("[Connection] parseResponse :: ignored an invalid value:", member.key);
            continue;
        }
        rt::runGuarded("part of the game server's answer", [&] { member.apply(value); });
    }
}

// Raises each number in `counts` to the number at the same position in `minimums`.
void raiseToAtLeast(rt::Value counts, const rt::Value& minimums) {
    while (counts.size() < minimums.size()) counts.push(0);
    for (std::size_t i = 0; i < minimums.size(); ++i) counts.items()[i] = std::max(counts[i].integer(), minimums[i].integer());
}

bool hasAllLives(const rt::Value& user) { return user["life"].integer() >= user["max_life"].integer(); }

// The save stores when the next life began to refill (`life_time`), but the server sends how long this life still needs
// (`secondsLeft`). So this function calculates `life_time`.
void setRefillStart(rt::Value user, int secondsLeft) {
    const int secondsPassed = User::DEFAULT_LIFE_REFILL_TIME - secondsLeft;
    const std::int64_t refillStart = std::int64_t(Timestamp::serverTime()) - secondsPassed;
    // Ignore a difference of one second, because the answer may have taken that long to arrive.
    if (std::abs(refillStart - user["life_time"].longInteger()) > 1) user.set("life_time", refillStart);
}

// Calls a callback that waits for this kind of answer. Clears the callback first, so that it is called only once.
template <class... Args>
void callAndClear(OwnedCallback<Args...>& callback, std::type_identity_t<Args>... args) {
    std::exchange(callback, {})(args...);
}

} // namespace

// Called with each answer from a server. Updates the player's stored progress and everything on the screen.
rt::Value Connection::parseResponse(rt::Value answer) {
    if (!answer.isRecord()) return {};
    const bool isGameTooOld = checkUrgentDialog(answer); // if true, the player must first install an update
    if (isGameTooOld) return {};

    const SaveTransaction together; // writes all changes to the disk at the end of this function
    SaveRecord::removeInvalidMembers(answer, load());
    // Set the game's clock to the server's time first, because the number of refilled lives depends on this clock.
    if (answer.has("timestamp")) Timestamp::setTime(std::uint32_t(answer["timestamp"].longInteger()));
    mergeIntoSave(answer);
    applyPlayerData(answer);
    applyRemainingData(answer); // may open dialogs, which show the player's new data

    const bool hasBoughtGift = answer["buy_status"] == rt::Value("ok");
    if (hasBoughtGift) callAndClear(buyGiftCallback_);
    updateBoostersTimers();
    saveBoostersTimers();
    callAndClear(openNYGiftCall_); // set only if this is the answer to the opening of a New Year's gift
    LocationList::checkStartOpenLocationTimer();
    if (IS_QUESTS_ENABLE) trackQuests();
    return answer;
}

bool Connection::checkUrgentDialog(const rt::Value& answer) {
    if (!isGameOutdated(answer)) return false;
    // Hide the spinner, because it would cover the dialog's button.
    LevelLoadingPanel::getInstance().hideWithoutCook(LevelLoadingPanel::discardSuperImmortal);
    UrgentUpdateDialog::getInstance().showDialog();
    return true;
}

// Called when the server has answered a command that changes the player's data. `changed` names this data, for example "coins".
// If the function returns false, the answer was not used for this data. The caller must then change the data itself, in the same
// way as the server would have done.
bool Connection::applyResponseIfComplete(rt::Value answer, const std::vector<const char*>& changed) {
    rt::Value user = answer["user"]; // not a copy, but a part of `answer`
    const auto isInAnswer = [&](std::string_view name) { return name == "user_boosters" ? answer.has(name) : user.has(name); };
    const bool isComplete = std::ranges::all_of(changed, isInAnswer);
    if (isComplete) return parseResponse(answer).exists(); // false if the game must be updated before it can use answers

    // A part of the changed data is missing. The caller will change all of it, so apply only the rest of the answer here.
    for (const char* const name : changed) {
        answer.remove(name);
        user.remove(name);
    }
    // Ignore the time until the next life, too, because it may fit only the removed number of lives.
    answer.remove("my_time");
    user.remove("my_time");
    parseResponse(answer);
    return false;
}

// Applies the server's answer to a command. `changed`: the names of the values that the command changes. If the answer lacks one
// of them, calls `localAnswer`, which changes these values in the save without the server.
bool Connection::applyResponseOrCall(const rt::Value& answer, const std::vector<const char*>& changed,
                                     const OneTimeCallback& localAnswer) {
    const bool isApplied = applyResponseIfComplete(answer, changed);
    if (isApplied)
        localAnswer.cancel(); // the save must not be changed twice, even if the command fails later
    else
        localAnswer();
    return isApplied;
}

rt::Value Connection::applyLoginResponse(rt::Value answer) {
    rt::Value user = load()["user"].copy();
    for (const auto& [name, value] : answer["user"].members()) user.set(name, value);
    answer.set("user", user);
    return parseResponse(answer);
}

// Copies the player's data from the server's answer into the save. Must be called before listeners are notified, so that they
// find the new data in the save.
void Connection::mergeIntoSave(rt::Value answer) {
    rt::Value save = load(), user = save["user"];
    const rt::Value newUser = answer["user"];
    const bool hadAllLives = hasAllLives(user);
    for (const char* const name : {"level", "seeds", "life", "max_life", "my_time", "coins", "first_vip", "first_vip_duration"})
        if (newUser.has(name)) user.set(name, newUser[std::string_view(name)].number());

    const int secondsUntilNextLife = newUser["my_time"].integer();
    const bool hasLostFirstLife = hadAllLives && !hasAllLives(user);
    if (secondsUntilNextLife > 0)
        setRefillStart(user, secondsUntilNextLife);
    else if (hasLostFirstLife)
        setRefillStart(user, User::DEFAULT_LIFE_REFILL_TIME); // this life starts to refill now

    if (user["first_vip_duration"].number() < 0) user.set("first_vip_duration", 0);
    if (newUser.has("level_played")) {
        // `level_played` contains how often the player has started each level. These numbers never decrease. Also correct them in
        // the answer, because the game reads them from there.
        raiseToAtLeast(newUser["level_played"], user["level_played"]);
        user.set("level_played", newUser["level_played"]);
    }
    for (const char* const list : {"levels", "user_boosters", "friends_level"})
        if (answer.has(list)) save.set(list, answer[std::string_view(list)]);
    Connection::save(save);
}

// Updates the game with the data about the player and the friends from the server's answer.
void Connection::applyPlayerData(const rt::Value& answer) {
    static constexpr AnswerMember members[] = {
        {"instance", Kind::Number, [](const rt::Value& value) { instance_key = value.integer(); }},
        {"error", Kind::Record,
         [](const rt::Value& value) {
             ErrorDialog::errorData = value;
             ErrorDialog::showError();
         }},
        {"user_boosters", Kind::List,
         [](const rt::Value& value) {
             UserBoosters::setList(value);
             GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, value));
         }},
        {"levels", Kind::List,
         [](const rt::Value& value) {
             Userlevels::setLevels(value);
             if (Map::hasInited) Map::getInstance().updateMapElements();
         }},
        {"user", Kind::Record,
         [](const rt::Value& value) { GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER, value)); }},
        {"help_jammed_level", Kind::Text, [](const rt::Value& value) { Main::player.haveHelpOnJammedLevel = value.text(); }},
        {"lock_time", Kind::Number, [](const rt::Value& value) { LocationList::setOpenLocationTimer(value.integer()); }},
        {"unl", Kind::Record, [](const rt::Value& value) { LocationList::setUnLocksConfig(value); }},
        {"user_lock", Kind::List, [](const rt::Value& value) { UserLock::instance().setList(value); }},
        {"mail_in", Kind::List, [](const rt::Value& value) { UserMail::setInMail(value); }},
        {"gifts", Kind::Any,
         [](const rt::Value& value) {
             GiftManager::instance().setData(value);
             callAndClear(openGiftCall_);
         }},
        {"friends_level", Kind::List, [](const rt::Value& value) { FriendsHelper::setLevelDataForAppFriendsBy(value); }},
        {"vip_friends", Kind::List, [](const rt::Value& value) { FriendsHelper::setVipForAppFriendsBy(value); }},
        {"collected_friends", Kind::List,
         [](const rt::Value& value) {
             FriendsHelper::setCollectedForAppFriendsBy(value);
             GLOBAL_DISPATCHER().dispatch(NetworkEvent::FRIEND_COLLECTED);
         }},
        {"friends_lock", Kind::List, [](const rt::Value& value) { FriendsLock::instance().setList(value); }},
        {"friends_jammed", Kind::List, [](const rt::Value& value) { StuckManager::instance().setStuckList(value); }},
        {"jammed_status", Kind::Any, [](const rt::Value& value) { onJammedCallback_(value); }},
        {"show_fb_perm_dialog_ext", Kind::Record,
         [](const rt::Value& value) {
             IS_NEED_SHOW_PUBLISH_PERMISSION_DIALOG = value["publish_action"].boolean();
             IS_NEED_SHOW_USER_FRIEND_PERMISSION_DIALOG = value["friend_list"].boolean();
             Log::i("[Connection] parsePermission ::", IS_NEED_SHOW_PUBLISH_PERMISSION_DIALOG,
                    IS_NEED_SHOW_USER_FRIEND_PERMISSION_DIALOG);
         }},
        {"v_help", Kind::Any,
         [](const rt::Value& value) {
             UserVirality::setData(value);
             callAndClear(useViralHelpCall_, true);
         }},
        {"curr_top", Kind::Record, [](const rt::Value& value) { storeTopScores(value); }},
        {"next_top", Kind::Record, [](const rt::Value& value) { storeTopScores(value); }},
        {"miner_data", Kind::Any,
         [](const rt::Value& value) {
             MinerManager::instance().setData(value);
             callAndClear(topMinerCallback_);
             MinerManager::instance().isStarting = false;
         }},
    };
    applyMembers(members, answer);
}

// Applies the parts of the server's answer that open a dialog or need the player's new data. Must be called after
// `applyPlayerData`.
void Connection::applyRemainingData(const rt::Value& answer) {
    static constexpr AnswerMember members[] = {
        {"quest_data", Kind::Any, [](const rt::Value& value) { applyQuests(value); }},
        {"wheel_prizes", Kind::Any, [](const rt::Value& value) { WheelOfFortuneManager::instance().setData(value); }},
        {"stock", Kind::List, [](const rt::Value& value) { Actions::setActions(value); }},
        {"friends_unlocks", Kind::List, [](const rt::Value& value) { LocationList::getInstance().initFriendsUnlock(value); }},
        {"my_time", Kind::Number, [](const rt::Value& value) { Main::player.setTimeLeftForNewLife(value.integer()); }},
        {"new_year_amulet_time", Kind::Number, [](const rt::Value& value) { AmuletData::setNewYearAmuletTime(value.integer()); }},
        {"interview", Kind::Any, [](const rt::Value& value) { CompetitionDialog::setParam(value); }},
        {"new_game", Kind::Any, [](const rt::Value& value) { openLevelInfo(value); }},
        {"new_hardcore_game", Kind::Record,
         [](const rt::Value& value) {
             storeTopScores(value);
             levelData = value; // `SelectBossDamage` starts this level
             rt::timers().afterMilliseconds(loadingScreenDelay, rt::permanentOwner(),
                                            [] { LevelLoadingPanel::getInstance().hide(); });
         }},
        {"miner_up", Kind::Any, [](const rt::Value& value) { MinerManager::instance().updateFromServer(value); }},
    };
    applyMembers(members, answer);
}

// Stores the friends' results of a level. If there are no results, the server sends false instead of a list as `top`.
void Connection::storeTopScores(const rt::Value& level) {
    if (Main::instance)
        Main::instance->setTopScoresByLevel(level["id"].integer(), level["top"].isList() ? level["top"] : rt::Value());
}

void Connection::openLevelInfo(const rt::Value& level) {
    LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner
    if (hasError(level) || !isLevelRecord(level) || Display::isMenu()) {
        Map::IS_LEVEL_INFO_SHOWN = false; // this flag is normally cleared by the dialog, but no dialog will open
        return;
    }
    storeTopScores(level);
    levelData = level;
    if (Game::getLevelById(level["id"].integer())["type"].text() == Game::ON_BOSS)
        return BossIntroDialog::instance().startNewGame(level);
    LevelInfoDialog::setLevelData(level);
    LevelInfoDialog::createAndShow();
}

QuestMobileLocalStorage& Connection::questStorage() {
    QuestManager& quests = QuestManager::instance();
    if (!quests.localStorage()) {
        const auto storage = std::make_shared<QuestMobileLocalStorage>();
        // Do not send the quests now. They would overwrite the quests on the server, which the game has not read yet.
        storage->lockSaveToSever = true;
        quests.setLocalStorage(storage);
        storage->lockSaveToSever = false;
    }
    return *quests.localStorage();
}

void Connection::applyQuests(const rt::Value& value) {
    if (!IS_QUESTS_ENABLE) return;
    const bool isJson = value.isText() && !value.text().empty();
    const std::optional<rt::Value> quests = isJson ? rt::json::parse(value.text()) : value;
    if (!quests) return Log::w("[Connection] parseResponse :: ignored an invalid value: quest_data");
    // If the server has no quests, it sends an empty text, an empty list, false or 0.
    const bool serverHasNone =
        quests->isText() || *quests == rt::Value::list() || *quests == rt::Value(false) || *quests == rt::Value(0);
    if (serverHasNone)
        questStorage().migrateFromBinary(); // loads the quests that an old version of the game has stored in a file
    else
        questStorage().syncFromSave(load(), *quests);
}

void Connection::trackQuests() {
    StartCheckers::checkPlayerLvl();
    CompleteCheckers::checkPlayerLvl();
}

} // namespace hollyfen
