#include "server/Connection.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/Actions.h"
#include "data/AmuletData.h"
#include "data/LocationList.h"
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
#include "server/PlayerSave.h"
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

constexpr double loadingScreenHideDelay = 500; // milliseconds until the loading screen is hidden after "new_hardcore_game"

enum class ValueKind { Any, Number, Text, List, Record };

// A member of a server's answer, and the function that applies this member.
struct AnswerPartHandler {
    std::string_view key;
    ValueKind kind;
    void (*apply)(const rt::Value& value);
};

// Returns true for a number, and for a text that contains a number.
bool isNumeric(const rt::Value& value) {
    constexpr double fallback = 0, otherFallback = 1; // `number` returns the fallback if the value is not numeric
    return value.number(fallback) == value.number(otherFallback);
}

// Returns true if a value from the server can be used as the expected type. Numbers and texts are converted to each other: the
// text "5" is also a number, and each number is also a text.
bool isOfKind(const rt::Value& value, ValueKind kind) {
    switch (kind) {
    case ValueKind::Any: return true;
    case ValueKind::Number: return isNumeric(value); // a number, or a text that contains a number
    case ValueKind::Text: return value.isText() || value.isNumber();
    case ValueKind::List: return value.isList();
    case ValueKind::Record: return value.isRecord();
    }
    return false;
}

// Updates the game with a server's answer. `members` is a table that contains a function for each possible member of the answer,
// for example for "levels". Calls these functions in the order of the table.
void callAnswerHandlers(std::span<const AnswerPartHandler> members, const rt::Value& answer) {
    for (const AnswerPartHandler& member : members) {
        if (!answer.has(member.key)) continue; // most answers contain only a few members

        // Ignore a value of the wrong type, for example a text instead of a list.
        const rt::Value value = answer[member.key];
        if (!isOfKind(value, member.kind)) {
            Log::w("[Connection] parseResponse :: ignored an invalid value:", member.key);
            continue;
        }

        // Call the function for this member. If it throws an exception, continue with the next member.
        rt::runGuarded("part of the game server's answer", [&] { member.apply(value); });
    }
}

// Returns a list that contains the higher of the two numbers at each position.
rt::Value pairwiseMaximum(const rt::Value& numbers, const rt::Value& otherNumbers) {
    rt::Value higher = numbers.copy();
    while (higher.size() < otherNumbers.size()) higher.push(0);
    for (std::size_t i = 0; i < otherNumbers.size(); ++i)
        higher.items()[i] = std::max(numbers[i].integer(), otherNumbers[i].integer());
    return higher;
}

bool hasAllLives(const rt::Value& user) { return user["life"].integer() >= user["max_life"].integer(); }

// The player gets a lost life back after 25 minutes, and `secondsLeft` of this time are left. Stores in `user` when the 25
// minutes began (`life_time`).
void storeLifeRefillStart(rt::Value& user, int secondsLeft) {
    // For example, if 10 minutes are left, the 25 minutes began 15 minutes ago.
    const int secondsPassed = User::DEFAULT_LIFE_REFILL_TIME - secondsLeft;
    const std::int64_t refillStart = std::int64_t(Timestamp::serverTime()) - secondsPassed;

    // Ignore a difference of one second, because the server's answer may have taken that long to arrive.
    if (std::abs(refillStart - user["life_time"].longInteger()) > 1) user.set("life_time", refillStart);
}

// Returns true if the server's answer contains all these values: the list of boosters, or members of the record `user`.
bool containsAll(const rt::Value& answer, const std::vector<const char*>& names) {
    return std::ranges::all_of(names, [&answer](std::string_view name) {
        return name == "user_boosters" ? answer.has(name) : answer["user"].has(name);
    });
}

// Called when the server has sent new data about the player, `newUser`. Copies the level, the lives, the gold and the like into
// `user`, the player's data in the save on this device.
void copyLevelLivesAndGold(const rt::Value& newUser, rt::Value& user) {
    const bool hadAllLives = hasAllLives(user); // read this before the next step changes the number of lives

    // Copy the numbers that the server has sent. `user` keeps all other numbers. Some names are not obvious:
    // - "coins": the player's gold; "seeds" is an older name for the same number
    // - "my_time": seconds until the player gets the next life
    // - "first_vip_duration": seconds until a special offer for new players ends
    for (const char* const name : {"level", "seeds", "life", "max_life", "my_time", "coins", "first_vip", "first_vip_duration"})
        if (newUser.has(name)) user.set(name, newUser[std::string_view(name)].number());

    // Store when the next life began to refill. Usually, the server has sent how long this life still needs.
    const int secondsUntilNextLife = newUser["my_time"].integer();
    const bool hasJustLostFirstLife = hadAllLives && !hasAllLives(user);
    if (secondsUntilNextLife > 0)
        storeLifeRefillStart(user, secondsUntilNextLife);
    else if (hasJustLostFirstLife)
        storeLifeRefillStart(user, User::DEFAULT_LIFE_REFILL_TIME); // the lost life begins to refill now

    // After the end of the special offer, its remaining time can be negative. Store 0 instead.
    const bool hasOfferEnded = user["first_vip_duration"].number() < 0;
    if (hasOfferEnded) user.set("first_vip_duration", 0);
}

// The answer and the save both contain how often the player has started each level. These numbers never decrease, so stores the
// higher numbers in both.
void mergeStartCounts(rt::Value& newUser, rt::Value& user) {
    if (!newUser.has("level_played")) return;
    const rt::Value startCounts = pairwiseMaximum(newUser["level_played"], user["level_played"]);
    user.set("level_played", startCounts);
    newUser.set("level_played", startCounts); // the game also reads them from the answer
}

void removeMembers(rt::Value& answer, std::vector<const char*> names) {
    names.push_back("my_time"); // the time until the next life; it may fit only the removed number of lives
    rt::Value user = answer["user"];
    for (const char* const name : names) {
        answer.remove(name);
        user.remove(name);
    }
}

// If a server has no data of some kind, it sends a text, an empty list, false or 0 instead of a record. Returns true for these
// values.
bool isEmptyValue(const rt::Value& value) {
    return value.isText() || value == rt::Value::list() || value == rt::Value(false) || value == rt::Value(0);
}

// Calls a callback that waits for this kind of answer. Clears the callback first, so that it is called only once.
template <class... Args>
void callAndClear(OwnedCallback<Args...>& callback, std::type_identity_t<Args>... args) {
    std::exchange(callback, {})(args...);
}

} // namespace

// Updates the player's save and everything on the screen with a server's answer. Returns the answer, or an absent value if the
// answer could not be used.
rt::Value Connection::parseResponse(rt::Value answer) {
    if (!answer.isRecord()) return {};

    // The server can demand a newer version of the game. checkUrgentDialog() then asks the player to install it.
    const bool isGameTooOld = checkUrgentDialog(answer);
    if (isGameTooOld) return {};

    const SaveTransaction together; // writes all changes of the save to the disk in one step

    // Remove invalid data from the answer, for example an empty list of levels that would delete the levels in the save.
    PlayerSave::removeInvalidMembers(answer, /*save=*/load());

    // Set the game's clock to the server's time. Do this before the save is updated, because the number of refilled lives depends
    // on this clock.
    if (answer.has("timestamp")) Timestamp::setTime(std::uint32_t(answer["timestamp"].longInteger()));

    // Use the answer. First update the save, because the next steps read the player's new data from it.
    mergeIntoSave(answer);
    applyPlayerData(answer); // updates what the player sees, for example the gold
    applyGameData(answer);   // for example, opens the dialog of a level
    onAnswerApplied(answer); // for example, starts the quests for a new level
    return answer;
}

// Called when the game has taken over all data from a server's answer. Does what depends on the player's new data.
void Connection::onAnswerApplied(const rt::Value& answer) {
    // If a function is waiting for the purchase of a gift, notify it.
    const bool isPurchaseAccepted = answer["buy_status"] == rt::Value("ok");
    if (isPurchaseAccepted && buyGiftCallback_) callAndClear(buyGiftCallback_);

    // The player gets some boosters for free after some hours. Boosters are items that help the player in a level.
    updateBoostersTimers(); // adds the boosters whose time has come
    saveBoostersTimers();   // stores when the player gets the next ones

    // If a function is waiting until a New Year's gift is opened, notify it.
    if (openNYGiftCall_) callAndClear(openNYGiftCall_);

    // If the player has completed a location of the map, start the timer that opens the next location.
    LocationList::checkStartOpenLocationTimer();

    // The player may have reached a new level, which can start or complete a quest.
    if (IS_QUESTS_ENABLE) trackQuests();
}

bool Connection::checkUrgentDialog(const rt::Value& answer) {
    if (!isGameOutdated(answer)) return false;
    // Hide the spinner, because it would cover the dialog's button.
    LevelLoadingPanel::getInstance().hideWithoutCook(LevelLoadingPanel::discardSuperImmortal);
    UrgentUpdateDialog::getInstance().showDialog();
    return true;
}

// The server has answered a command that changes, for example, the player's gold and lives. `changed` then contains "coins" and
// "life". Writes the answer into the save, but uses the new gold and lives only if the answer contains both. Returns false if
// they were not used. The caller must then change them itself, as if there was no server.
bool Connection::applyResponseIfComplete(rt::Value answer, const std::vector<const char*>& changed) {
    const bool isComplete = containsAll(answer, changed);
    if (!isComplete) removeMembers(answer, changed);
    const bool isApplied = parseResponse(answer).exists(); // false if the server demands a newer version of the game
    return isComplete && isApplied;
}

void Connection::applyLoginResponse(rt::Value answer) {
    rt::Value user = load()["user"].copy();
    for (const auto& [name, value] : answer["user"].members()) user.set(name, value);
    answer.set("user", user);
    parseResponse(answer);
}

// Copies the player's data from the server's answer into the save. Must be called before listeners are notified, so that they
// find the new data in the save.
void Connection::mergeIntoSave(rt::Value& answer) {
    rt::Value save = load(), user = save["user"], newUser = answer["user"]; // no copies, but parts of `save` and `answer`
    copyLevelLivesAndGold(newUser, user);
    mergeStartCounts(newUser, user); // how often the player has started each level
    for (const char* const list : {"levels", "user_boosters", "friends_level"})
        if (answer.has(list)) save.set(list, answer[std::string_view(list)]);
    Connection::save(save);
}

// Updates the game with the data about the player and the friends from the server's answer.
void Connection::applyPlayerData(const rt::Value& answer) {
    static constexpr AnswerPartHandler members[] = {
        {"instance", ValueKind::Number, [](const rt::Value& value) { instance_key = value.integer(); }},
        {"error", ValueKind::Record,
         [](const rt::Value& value) {
             ErrorDialog::errorData = value;
             ErrorDialog::showError();
         }},
        {"user_boosters", ValueKind::List,
         [](const rt::Value& value) {
             UserBoosters::setList(value);
             GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, value));
         }},
        {"levels", ValueKind::List,
         [](const rt::Value& value) {
             Userlevels::setLevels(value);
             if (Map::hasInited) Map::getInstance().updateMapElements();
         }},
        {"user", ValueKind::Record,
         [](const rt::Value& value) { GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER, value)); }},
        {"help_jammed_level", ValueKind::Text, [](const rt::Value& value) { Main::player.haveHelpOnJammedLevel = value.text(); }},
        {"lock_time", ValueKind::Number, [](const rt::Value& value) { LocationList::setOpenLocationTimer(value.integer()); }},
        {"unl", ValueKind::Record, [](const rt::Value& value) { LocationList::setUnLocksConfig(value); }},
        {"user_lock", ValueKind::List, [](const rt::Value& value) { UserLock::instance().setList(value); }},
        {"mail_in", ValueKind::List, [](const rt::Value& value) { UserMail::setInMail(value); }},
        {"gifts", ValueKind::Any,
         [](const rt::Value& value) {
             GiftManager::instance().setData(value);
             callAndClear(openGiftCall_);
         }},
        {"friends_level", ValueKind::List, [](const rt::Value& value) { FriendsHelper::setLevelDataForAppFriendsBy(value); }},
        {"vip_friends", ValueKind::List, [](const rt::Value& value) { FriendsHelper::setVipForAppFriendsBy(value); }},
        {"collected_friends", ValueKind::List,
         [](const rt::Value& value) {
             FriendsHelper::setCollectedForAppFriendsBy(value);
             GLOBAL_DISPATCHER().dispatch(NetworkEvent::FRIEND_COLLECTED);
         }},
        {"friends_lock", ValueKind::List, [](const rt::Value& value) { FriendsLock::instance().setList(value); }},
        {"friends_jammed", ValueKind::List, [](const rt::Value& value) { StuckManager::instance().setStuckList(value); }},
        {"jammed_status", ValueKind::Any, [](const rt::Value& value) { onJammedCallback_(value); }},
        {"show_fb_perm_dialog_ext", ValueKind::Record,
         [](const rt::Value& value) {
             IS_NEED_SHOW_PUBLISH_PERMISSION_DIALOG = value["publish_action"].boolean();
             IS_NEED_SHOW_USER_FRIEND_PERMISSION_DIALOG = value["friend_list"].boolean();
             Log::i("[Connection] parsePermission ::", IS_NEED_SHOW_PUBLISH_PERMISSION_DIALOG,
                    IS_NEED_SHOW_USER_FRIEND_PERMISSION_DIALOG);
         }},
        {"v_help", ValueKind::Any,
         [](const rt::Value& value) {
             UserVirality::setData(value);
             callAndClear(useViralHelpCall_, true);
         }},
        {"curr_top", ValueKind::Record, [](const rt::Value& value) { storeTopScores(value); }},
        {"next_top", ValueKind::Record, [](const rt::Value& value) { storeTopScores(value); }},
        {"miner_data", ValueKind::Any,
         [](const rt::Value& value) {
             MinerManager::instance().setData(value);
             callAndClear(minesweeperDataCallback_);
             MinerManager::instance().isStarting = false;
         }},
    };
    callAnswerHandlers(members, answer);
}

// Updates the game with the parts of a server's answer that need the player's new data or open a dialog. So it must be called
// after `applyPlayerData`. The table lists each possible member of the answer, its type, and the function that uses it.
void Connection::applyGameData(const rt::Value& answer) {
    static constexpr AnswerPartHandler members[] = {
        {"quest_data", ValueKind::Any, [](const rt::Value& value) { applyQuests(value); }},
        {"wheel_prizes", ValueKind::Any, [](const rt::Value& value) { WheelOfFortuneManager::instance().setData(value); }},
        // special offers in the shop
        {"stock", ValueKind::List, [](const rt::Value& value) { Actions::setActions(value); }},
        // the friends who have helped the player to open a location of the map
        {"friends_unlocks", ValueKind::List,
         [](const rt::Value& value) { LocationList::getInstance().initFriendsUnlock(value); }},
        // seconds until the player gets the next life
        {"my_time", ValueKind::Number, [](const rt::Value& value) { Main::player.setTimeLeftForNewLife(value.integer()); }},
        // seconds until the New Year's amulet, a special item, refills all lives
        {"new_year_amulet_time", ValueKind::Number,
         [](const rt::Value& value) { AmuletData::setNewYearAmuletTime(value.integer()); }},
        // an invitation to a competition
        {"interview", ValueKind::Any, [](const rt::Value& value) { CompetitionDialog::setParam(value); }},
        // the level that the player has tapped on the map
        {"new_game", ValueKind::Any, [](const rt::Value& value) { openLevelInfo(value); }},
        // the level that the player will start in the dialog `SelectBossDamage`
        {"new_hardcore_game", ValueKind::Record, [](const rt::Value& value) { prepareHardcoreLevel(value); }},
        // news about the minesweeper mini-game
        {"miner_up", ValueKind::Any, [](const rt::Value& value) { MinerManager::instance().updateFromServer(value); }},
    };
    callAnswerHandlers(members, answer); // calls the functions for all members that the answer contains
}

// Stores the friends' results of a level. If there are no results, the server sends false instead of a list as `top`.
void Connection::storeTopScores(const rt::Value& level) {
    if (Main::instance)
        Main::instance->setTopScoresByLevel(level["id"].integer(), level["top"].isList() ? level["top"] : rt::Value());
}

// The server has sent a level that the player will start in the dialog `SelectBossDamage`. This dialog reads `levelData`.
void Connection::prepareHardcoreLevel(const rt::Value& level) {
    storeTopScores(level);
    levelData = level;
    rt::timers().afterMilliseconds(loadingScreenHideDelay, rt::permanentCallbackOwner(),
                                   [] { LevelLoadingPanel::getInstance().hide(); });
}

// Called when the player has tapped a level on the map, and the level's data has arrived. Opens the dialog from which the player
// starts the level.
void Connection::openLevelInfo(const rt::Value& level) {
    LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner that was shown while the player was waiting

    // Open no dialog if the server has refused the level, or if the player has returned to the menu.
    const bool isRefused = !isLevelData(level); // for example because the player has no life left
    if (isRefused || Display::isMenu()) {
        Map::IS_LEVEL_INFO_SHOWN = false; // otherwise, the player could not tap a level again
        return;
    }

    // Store the level's data and the friends' results for the dialog.
    storeTopScores(level);
    levelData = level;

    // A level with a boss has its own dialog.
    if (Game::getLevelById(level["id"].integer())["type"].text() == Game::ON_BOSS)
        return BossIntroDialog::instance().startNewGame(level);
    LevelInfoDialog::setLevelData(level);
    LevelInfoDialog::createAndShow();
}

// Returns the object that stores the player's quests on this device. The first call creates this object.
QuestMobileLocalStorage& Connection::questStorage() {
    QuestManager& quests = QuestManager::instance();
    if (!quests.localStorage()) {
        const auto storage = std::make_shared<QuestMobileLocalStorage>();
        // setLocalStorage() reads the quests from the save, and may change them. Do not upload them now. They would overwrite the
        // quests on the server, which the game has not read yet.
        storage->lockSaveToSever = true;
        quests.setLocalStorage(storage);
        storage->lockSaveToSever = false;
    }
    return *quests.localStorage();
}

// Called when the server has sent the player's quests, `value`. Adds them to the quests on this device.
void Connection::applyQuests(const rt::Value& value) {
    if (!IS_QUESTS_ENABLE) return; // the server has switched the quests off

    // The quests are a record. The server can also send this record as a JSON text.
    const bool isJson = value.isText() && !value.text().empty();
    const std::optional<rt::Value> quests = isJson ? rt::json::parse(value.text()) : value;
    if (!quests) return Log::w("[Connection] parseResponse :: ignored an invalid value: quest_data");

    // Add the server's quests. If the server has no quests, they may still be in an old file on this device. Adding a quest twice
    // does no harm, because the higher progress counts.
    const bool hasServerQuests = !isEmptyValue(*quests);
    if (hasServerQuests)
        questStorage().syncFromSave(load(), *quests);
    else
        questStorage().migrateFromBinary(); // adds the quests from the old file, if it exists
}

void Connection::trackQuests() {
    StartCheckers::checkPlayerLvl();
    CompleteCheckers::checkPlayerLvl();
}

} // namespace hollyfen
