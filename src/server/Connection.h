#pragma once

#include "base/NetworkEvent.h"
#include "base/OwnedCallback.h"
#include "server/ServerCommands.h"

#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace rt {
class Bitmap;
}

namespace hollyfen {

class Booster;
class OneTimeCallback;
class PlayerDataOnServer;
class QuestMobileLocalStorage;

// Manages the player's progress, such as gold, lives, items and won levels. The device stores this progress in a record that is
// called the save. After a login, the game server stores the progress too.
//
// The commands that start a level, end a level or buy items have a local answer: a function that changes the save in the same way
// as the server would. The game calls this function if the server does not answer. For a guest (a player without a login), it
// usually calls the function immediately.
class Connection : public ServerCommands {
public:
    using IdList = std::vector<std::string>;

    // While a SaveTransaction object exists, changes to saves stay in memory. When the last SaveTransaction object is destroyed,
    // all changes are written to disk in one step.
    class SaveTransaction {
    public:
        SaveTransaction() { ++openTransactionCount_; }
        SaveTransaction(const SaveTransaction&) = delete;
        ~SaveTransaction();
        // Writes the changes of all saves to disk. If a SaveTransaction object exists, the changes are written when the last
        // SaveTransaction object is destroyed.
        static void write();

    private:
        static inline int openTransactionCount_ = 0;
        static inline bool isWriteWaiting_ = false;
    };

    static rt::EventDispatcher& GLOBAL_DISPATCHER(); // dispatches NetworkEvent and BodyEvent

    // -- Connection_save.cpp: the saves on this device
    //
    // The device has one current save for each social network and one for the guest. The saves of other accounts stay on the
    // device until their owners log in again.
    //
    // The parameter `network` is the code of a social network, or "no" for the guest. Empty: the current social network.

    // Returns the save itself, not a copy. Creates the save if there is none, and adds the lives that have refilled since the
    // last call.
    static rt::Value load(const std::string& network = {});
    static rt::Value loadGuestSave() { return load("no"); } // like `load`, but always returns the guest's save
    // Copies the members of `record` into the save, and writes the save to disk. `record` can also be the save itself, which
    // `load` has returned. Returns true if `record` was rejected because it contains fewer won levels than the save.
    static bool save(rt::Value record, const std::string& network = {});
    // Replaces the player's data in the save with `record`, even if the player loses progress.
    static void replaceSave(const rt::Value& record, const std::string& network = {});
    // Returns the id of the account to which the save belongs. For a guest, this is the account with which the player has signed
    // in to the device's game services. Returns an empty text if the save has no owner yet.
    static std::string ownerIdOfSave(const std::string& network = {});
    // Returns the save (not a copy) of the account `owner`, even if another account is logged in. Returns an absent value if the
    // device has no such save.
    static rt::Value findAccountSave(const std::string& network, const std::string& owner);
    // Opens the save of the account that is logged in. If the current save has no owner yet, this account becomes its owner. Does
    // nothing for a guest.
    static void openSaveOfCurrentAccount();
    // Like `openSaveOfCurrentAccount`, but does nothing if the current save has no owner yet. Must be used while a login is
    // running.
    static void ensureOwnSaveIsOpen();
    static rt::Value createNewSave();
    // Marks the account's save as not synchronized (see `PlayerDataOnServer`). The game then loads the account's data from the
    // game server before it sends the next command. Must be called in two cases:
    // - before the game changes the save on this device without an answer from the game server
    // - after the game server's answer to a command was lost
    static void checkSocNetLost(const std::string& network = {});
    // Must be called if the save on this device differs from the server's data, for example after a lost answer.
    static void uploadSaveWithNextCommand(const std::string& network = {}) { checkSocNetLost(network); }
    // Resets the player's data in memory, and then loads it from the save.
    static void clearUserData(const std::string& network);
    // Stores the player's photo, which is shown if there is no internet connection.
    static void savePhoto(const rt::Bitmap& picture);
    static std::shared_ptr<rt::Bitmap> getPhoto(); // null: no photo is stored
    static std::string getSODump();                // returns a summary of all saves for an error report
    // Key: code of a social network. Value: number of days for which the save of this social network was not used.
    static inline std::map<std::string, int> daysInActive;

    // -- Connection.cpp: sending commands

    static void setIDs(rt::Value record); // adds the device's ids to `record`
    static std::string getUserID();
    static void addLock(const IdList& friendIds, int requestType);
    static void sendFriendsRequests(const IdList& friendIds, int requestType, const std::string& message);

    // -- Connection_answer.cpp

    // Applies a server's answer to the player's save and to the game, and returns the answer. If the answer was not applied,
    // `exists()` of the returned value is false.
    //
    // This function also changes the caller's `answer`, because copies of an rt::Value share their data. If `answer` must not
    // change, for example because it is a part of a save, pass `answer.copy()`.
    static rt::Value parseResponse(rt::Value answer);
    static rt::Value parseResponse(const std::string& text) = delete; // parse the text as JSON first
    static bool hasError(const rt::Value& value) { return value == rt::Value("no_life"); }
    // Returns true if `value` describes a level. `value` is the member "new_game" of a server's answer.
    static bool isLevelData(const rt::Value& value) { return value["id"].integer() > 0; }
    // The last record "new_game" or "new_hardcore_game" that `parseResponse` has applied.
    static inline rt::Value levelData;
    static inline bool IS_NEED_SHOW_PUBLISH_PERMISSION_DIALOG = false;
    static inline bool IS_NEED_SHOW_USER_FRIEND_PERMISSION_DIALOG = false;

    // -- Connection_auth.cpp: the login to the game server

    // Applies a level win and gold changes that the server did not confirm before the game was closed.
    static void applyPendingChanges();
    // `Silent`: the game repeats a failed login by itself. The player then sees no message if the login fails again.
    enum class LoginMode { Normal, Silent };
    // Logs the player in to the game server, which sends the account's data. Then dispatches AUTH_OK. If the login fails, only
    // the mode `Normal` dispatches AUTH_OK. Without an account or without a connection, the player continues with the save on
    // this device.
    static void auth(LoginMode mode = LoginMode::Normal);
    // Repeats `auth` if it has failed and the game server has never sent the account's data to this device.
    static void retryFailedAuth();
    // Until the next call of `auth` has ended, `retryFailedAuth` does nothing.
    static void forbidAuthRetry() { networkOfLastLogin.clear(); }
    // Asks the game server which levels the player's friends have reached. Does nothing if the game already knows all these
    // levels.
    static void loadFriendLevels();
    static inline bool AuthSocReady = false; // true once a login has ended in this run, successful or not

    // -- Connection_timers.cpp: amulets and free boosters

    // Updates the remaining time of all amulets by the device's clock, without asking a server.
    static void emulateBoostersTimersChecking();

    // -- Connection_urls.cpp: the servers' addresses

    // Reads the files that come with the game: the server addresses, and the lists of items, gold packs and locations.
    static void initFromJSONs();
    static void getUrlsFromJson(const rt::Value& config);
    // Reads only the server addresses in `config`. The game needs these addresses before `initFromJSONs` is called.
    static void readUrls(const rt::Value& config);
    // Returns the address of the small file that the game requests to check the internet connection.
    static std::string pingUrl(const rt::Value& config);
    static constexpr const char* IS_QUESTS = "is_quests";
    static constexpr const char* IS_PACKS = "is_packs";
    static constexpr const char* IS_NEW_VIP = "is_new_vip";
    static inline bool IS_QUESTS_ENABLE = false, IS_PACKS_ENABLE = false;
    static inline std::string SOCIAL_BACKEND_FB, SOCIAL_BACKEND_VK, SOCIAL_BACKEND_OK, SOCIAL_BACKEND_MM, MOBILE_BACKEND;
    static inline std::string MM_CONNECT_URL, OK_CONNECT_URL, OK_MOBILE_SHARE_URL, POSTS_IMAGES_URL, STORE_LINK;
    static inline std::string REPORT_URL, VERIFY_PURCHASE, PUSH_TOKEN_URL, LOCALPUSH_URL;
    static inline rt::Value REPORT_EMAILS_LIST; // key: language; value: e-mail address of the support

    // -- Connection_levels.cpp

    // Loads the friends' results on a level, and then opens the dialog that starts the level.
    static void loadLevelTopResults(const std::string& levelID);
    // Starts a level, which costs a life. The keys of `amulets` are the ids of the chosen boosters.
    static void startLevel(const rt::Value& amulets, OwnedCallback<> callback = {});
    // True from `startLevel` until `endGame`. While it is true, `startLevel` does nothing. To restart a level without `endGame`,
    // set this variable to false first.
    static inline bool startLevelBeenCalled = false;
    // Reports the end of the level `id`. `endCode` is one of the constants `BubbleMain::END_GAME_...`: 0 for a win, any other
    // value for a loss.
    static void endGame(int id = 0, int score = 0, int endCode = 0, OwnedCallback<> onDone = {});
    // Must be called as soon as a win is certain. The win then counts even if the game is closed before `endGame`.
    static void saveWin(int id, int score);
    static void accept_help_jammed_level(const rt::Value& params, OwnedCallback<const rt::Value&> callback = {});
    static void loadJammedFriends(OwnedCallback<const rt::Value&> handler, OwnedCallback<> failed = {});

    // -- Connection_shop.cpp: purchases for gold

    // Returns the price in gold that the player sees and pays for `item`. `inLevel`: true for a single item that is bought during
    // a level.
    static int priceOf(const Booster& item, bool inLevel = false);
    static bool canAfford(int price); // true if the player has enough gold that is not reserved for running purchases
    // The next two functions buy an item for gold, and later call `callback` or `failed`. If the player has too little gold, they
    // call `failed` immediately and return false.
    static bool buyBoosterForSeeds(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback = {},
                                   OwnedCallback<> failed = {});
    static bool buyLevelBooster(const std::shared_ptr<Booster>& booster, OwnedCallback<> callback = {},
                                OwnedCallback<> failed = {});
    // For tests: buys an item without the server. `amount` is the number of items; 0: the usual number.
    static void emulateBuy(int itemID, OwnedCallback<> callback = {}, bool getForFree = false, int amount = 0,
                           bool isInLevel = false);
    // Adds `count` to the player's gold, and reports the change to the game server if the player is not a guest. `count` can be
    // negative. The gold may change only after `callback` was called.
    static void sendSeeds(int count, OwnedCallback<> callback = {}, const std::string& social = {});
    // Like `sendSeeds`, but without a command to the game server. A negative `amount` takes gold from the player. If the
    // player has too little gold, returns false and changes nothing.
    static bool addCoins(int amount);
    // Opens the window that sells gold. If `answer` is given, passes `answer` to `parseResponse` first.
    static void getSeedPackCallback(const rt::Value& answer = {});

    // -- Connection_store.cpp: purchases for money, and the wheel of fortune

    static inline int ACTION_COINS_COUNT = 100; // amount of gold in the sale pack "sell_out"
    // Buys a pack of gold for real money. `callback` is called when the gold has been credited. `pack` must contain the member
    // `pack_id`.
    static void buyCoinsPack(const rt::Value& pack, OwnedCallback<> callback = {}, OwnedCallback<> failed = {});
    // Like `buyCoinsPack`, but for a pack in a sale. `pack` must contain the members `price` and `pack_name`.
    static void buySaleActionPack(const rt::Value& pack, OwnedCallback<> callback = {}, OwnedCallback<> failed = {});
    static bool canDeliverProduct(const std::string& itemName);
    // Returns the amount of gold that the player currently gets for this product, including the bonus of a sale.
    static int goldInProduct(const std::string& itemName);
    // Adds the product of a paid order to the save of the buyer (`network` and `owner`), even if another account is logged in.
    // If `network` is empty, the current one is used. If `owner` is empty, the current save of this network is used. Returns
    // false if the product or the save does not exist.
    static bool deliverProduct(const rt::Value& order, const std::string& network, const std::string& owner);
    // An older name for `deliverProduct`.
    static bool onOrderSeedsComplete(const rt::Value& order, bool /*upload*/ = false, const std::string& network = {},
                                     const std::string& owner = {}) {
        return deliverProduct(order, network, owner);
    }
    static void sendWheelCommand(const rt::Value& params, OwnedCallback<> failed = {},
                                 OwnedCallback<const rt::Value&> handler = {});
    // Loads the data of the wheel of fortune. `handler` gets an absent value if the server refuses the request. Without an
    // answer, `handler` is not called.
    static void getWheelData(OwnedCallback<const rt::Value&> handler);
    // `callback` is called when the server has answered, but not if this function was called again in the meantime.
    static void updateWheelData(OwnedCallback<> callback = {});

    // -- Connection_items.cpp

    // Removes a used booster from the player's save, and reports the use to the server. `callback` gets false if the server has
    // refused the report. It gets true if the server cannot be reached, because the booster is already removed from the save.
    static void updateBooster(int idBooster, OwnedCallback<bool> callback = {});
    // Tells the server again that a booster was used, without taking another booster from the save.
    static void repeatBoosterUseReport(int idBooster, OwnedCallback<> onEnded);
    static inline bool updBoosterIsProcessing_ = false;
    // Called when the game has finished reporting the use of a booster to the server. If the player has tapped another booster in
    // the meantime, this callback handles the tap.
    static inline OwnedCallback<> updBoosterAfterBuy_;
    static void updateAmulet();
    static void updateNewYearAmulet();
    static void openLocation();
    static void syncPlayerData();
    static void trackEvent(const std::string& name);
    // Sends the player's quests to the game server. Changes that are made while the command is waiting in the queue are included.
    static void questsAll();
    static void sendPermissionData(const rt::Value& permission);
    static void sendPacksCommand(const rt::Value& action);
    static void enableEasement();

    // -- Connection_friends.cpp

    // Sends a request to friends, for example for a life. `onOk` is called only if the game server has answered.
    static void sendRequestsToFriends(const IdList& ids, int requestType, int value, OwnedCallback<const IdList&> onOk = {});
    static void friendRequest(const std::string& friendId, int requestType, int value, OwnedCallback<const IdList&> onOk = {});
    static void finalizeSendRequestsToFriends(const IdList& ids, const std::string& messageKey, int requestType, int value,
                                              OwnedCallback<> onAnswered = {});
    static void friendRequestSendSeeds(const std::string& friendId, int requestType, int value);
    static void friendRequestDailyBonus(const std::string& friendId, int requestType, int value);
    // Accepts a friend's request from the player's mail. `onEnded` is called when the command has ended, but before the server's
    // answer is written to the save. The argument of `onEnded` is true if the server has answered.
    static void acceptRequest(const rt::Value& mail, OwnedCallback<bool> onEnded = {});
    static void getSocialMail();
    static void sendPostingToWall(const std::string& name);
    static void useViralHelp(int level, OwnedCallback<bool> callback = {});
    static void viralActionProgress(const rt::Value& step);
    static void viralActionPayOut();
    static void sendGiftToFriend(const rt::Value& gift, const IdList& ids, OwnedCallback<> onBought = {});
    static void openGift(int id, OwnedCallback<> callback = {}, OwnedCallback<> failed = {});
    static void openFreeCoinsGift(int id, OwnedCallback<> callback = {}, OwnedCallback<> failed = {});
    static void accept_NY_Gift(int id, OwnedCallback<> callback = {});

    // -- Connection_miner.cpp: the mini-game

    enum class Spinner { Show, None };
    // Loads the data of the mini-game's tournament. `callback` is called only if the server has sent this data.
    static void getTopMinerGame(OwnedCallback<> callback = {}, Spinner spinner = Spinner::Show);
    static void onErrorGetTop();
    static void discardStartingMinesweeper();
    static void startMinerGame(int difficulty, OwnedCallback<> callback = {},
                               OwnedCallback<> failed = {}); // `difficulty`: from 1
    // Reports the result of the mini-game to the server. The result stays in the save until it is sent.
    static void endMinerGame(int status, const rt::Value& results);
    static void getTipMiner(OwnedCallback<> callback = {});
    static void upMinerData(OwnedCallback<> callback = {});

    // -- Connection_upload.cpp: uploads to the save server

    // Uploads the current save. If another device has uploaded a different save, the server keeps that save, and a guest then
    // chooses one of the two. `social`: code of a social network that is named in the request; empty: none.
    //
    // `callback` is called when the upload has ended, even if it has failed. It is not called if the server demands a newer
    // version of the game, or if the upload is cancelled while it is waiting in the queue.
    static void sendSaveToMobServer(const std::string& social = {}, OwnedCallback<> callback = {});
    // Like `sendSaveToMobServer`, but the current save also replaces the save of another device.
    static void forceSaveUpload(const std::string& social);
    // Must be called right after the player has signed in to the device's game services. If the guest's save has no owner yet,
    // the signed-in account becomes its owner. If the save belongs to a different account, this function opens the save of the
    // signed-in account instead, unless a level is running.
    //
    // Each upload of the guest's save makes the same check. But do not rely on the next upload: that upload may be part of a
    // purchase, and it is then too late to open a different save.
    static void openGuestSaveOfCurrentPlayer();
    static int countBoosters(const rt::Value& list);
    // Loads the quests from the current save.
    static void questsSynchronize();
    static inline bool passingToMapScreen = false;

    // -- Connection_guest.cpp: a guest's progress after the guest has logged in

    // Asks the save server whether the account that has just logged in gets the guest's progress. `callback` is called when the
    // request has ended, even if it has failed. It is not called if the server demands a newer version of the game.
    static void offerGuestProgressToAccount(OwnedCallback<> callback);
    // Returns true while it is not decided yet whether the current account gets the guest's progress.
    static bool mayAccountGetGuestProgress();

    // -- Connection_offers.cpp: refunds and sales

    static void requestRefund(); // asks the save server whether the player gets gold back
    static void getStock();      // asks the save server for the current sales, packs of gold and settings
    // True if the dialog about sales must not open, because the game is still starting or because the dialog was already shown in
    // this run.
    static inline bool isActionDialogWasShown = true;
    static inline int refundMoneyAmount = 0;
    static void onUseBtnCallback(); // adds `refundMoneyAmount` to the player's gold

    // -- Connection_link.cpp: the reward for opening the game through an advertising link

    // Asks for the reward. If the player has not logged in yet, tries again later, even if no link was opened until now.
    static void sendAdLinkData();
    static void sendAdLinkData_complte(const rt::Value& answer); // applies the answer and shows the player the reward
    static inline std::string invokeArguments;                   // the link that opened the game
    static inline bool IsSendAdLinkDataComplte = false;
    // Parts of the reward code from the link that opened the game. The game sends them to the analytics server.
    static inline std::string kt_notify_reward_id, kt_notify_reward_desc, kt_notify_n, kt_notify_slice;

private:
    struct Command;
    struct AccountCommand;
    struct GuestCommand;
    struct ServerAnswer;
    struct AnswerReceiver;
    struct Purchase;
    struct GoldChange;
    struct BoughtGold;
    struct BoosterUse;
    struct SaveUpload;
    struct GuestSaveUpload;
    using AnswerHandler = std::function<void(const rt::Value& answer)>;
    using ServerAnswerHandler = std::function<void(ServerAnswer& answer)>;

    // The callbacks of a command, and the gold that the command costs. One of `onAnswer`, `onRefused` and `onFailed` is called at
    // the end. If `onAnswer` throws an exception, `onFailed` is called too.
    struct CommandOptions {
        // Gets the server's answer, and may change it. If `onAnswer` is not set, `parseResponse` gets the answer.
        AnswerHandler onAnswer;
        // Called if the server has answered with the single word "error". If `onRefused` is not set, `onFailed` is called
        // instead.
        std::function<void()> onRefused;
        // Called if there is no usable answer. While the game is offline, a waiting command with `onFailed` fails immediately. A
        // waiting command without `onFailed` stays in the queue until the game sends the next command.
        std::function<void()> onFailed;
        // Called as soon as the connection for the request is open. From then on, the server may carry out the command.
        std::function<void()> onSent;
        // The price of the command; 0: the command is free. The server may take less, for example if a free game is left.
        int goldServerMayTake;
        // True: `onAnswer` gets only the data about friends. The rest of the answer is ignored, because it could disturb a
        // running level.
        bool onlyFriendsData;
    };
    // First sends older data that the server does not know yet.
    static void sendCommand(const std::string& commandName, const rt::Value& parameters = {}, CommandOptions options = {});
    static void sendOlderData(const std::string& nextCommand);

    // The next two functions send a command that the game can also carry out itself. `onEnded` is always called, even if the
    // server does not answer. If an exception prevents the game from applying the answer, `onEnded` is called a second time,
    // without an answer. `options` may contain the gold that the command costs, and a function `onFailed` that logs a failure.
    static void askServer(const char* command, const rt::Value& parameters, ServerAnswerHandler onEnded,
                          CommandOptions options = {});
    static void askServerIfReachable(const char* command, const rt::Value& parameters, ServerAnswerHandler onEnded,
                                     CommandOptions options = {}); // checks the connection first

    static bool isOnline(); // returns the result of the last regular connection check
    // Checks the internet connection. `canSendCommand` is also false if the player is a guest, or has switched to another social
    // network during the check.
    static void checkNetwork(std::function<void(bool canSendCommand)> then);
    // Returns the data of a request to the game server. If `saveToUpload` exists, the request also uploads this save.
    static rt::Value commandRecord(const std::string& command, const rt::Value& parameters, const rt::Value& saveToUpload);
    static void sign(rt::Value& record);
    static const std::string& commandServerUrl();
    static std::string joinIds(const IdList& ids); // returns the ids separated by commas, as the game server expects them
    // Must be called before the game changes `save` without asking the server. If `save` belongs to an account and not to a
    // guest, this function makes sure that `save` contains a copy of the game server's data. The game later compares `save` with
    // this copy to find the changes that the server does not know.
    static void markSaveAsChanged(rt::Value save, const std::string& network);
    static void openSaveForPlayer(const std::string& owner, const std::string& network = {});
    static void assignSaveOwner(const std::string& network, const std::string& owner);
    static void switchSave(const std::string& code, const std::string& from, const std::string& to);
    static void forgetServerDataOfGuest(rt::Value& guestSave);
    static void addRefilledLives(const std::string& network) { load(network); } // `load` adds them each time

    // Applies the server's answer to a command that changes the player's data. `changed` names the data that the command changes,
    // for example "coins". If the answer lacks some of this data, the function ignores all of it and returns false. The caller
    // must then change the save in the same way as the server would have done.
    static bool applyResponseIfComplete(rt::Value answer, const std::vector<const char*>& changed);
    // Applies the answer to a login. If the answer lacks some of the player's data, uses the data in the save instead. Otherwise
    // the previous account's data would stay in memory.
    static void applyLoginResponse(rt::Value answer);
    static bool isGameOutdated(const rt::Value& answer) { return answer["error"] == rt::Value("invalid_game_version"); }
    // Returns true if the answer contains an error whose dialog blocks the game.
    static bool needsErrorDialog(const rt::Value& answer) { return isGameOutdated(answer) || answer["error"].isRecord(); }
    // `answer` is the answer to a request for a level. Returns true if the player cannot start this level, for example because no
    // life is left.
    static bool isLevelRefused(const rt::Value& answer) { return hasError(answer["new_game"]) || needsErrorDialog(answer); }
    // If the server demands a newer version of the game, shows a dialog that says so and returns true.
    static bool checkUrgentDialog(const rt::Value& answer);
    static void mergeIntoSave(rt::Value& answer);
    static void applyPlayerData(const rt::Value& answer);
    static void applyGameData(const rt::Value& answer);
    static void onAnswerApplied(const rt::Value& answer);
    static QuestMobileLocalStorage& questStorage(); // creates the storage if there is none
    static void applyQuests(const rt::Value& value);
    static void storeTopScores(const rt::Value& level);
    static void openLevelInfo(const rt::Value& level);
    static void applyWithoutOpeningLevel(ServerAnswer& answer);
    static void prepareHardcoreLevel(const rt::Value& level);
    static void trackQuests();

    // The next six functions are used instead of a server's answer, for example if the player is offline or a guest. They change
    // the player's save in the same way as the server would. The player has one save for each social network, and `network`
    // selects the save.
    static void changeSaveWithoutServer(const std::string& network, const std::function<void(rt::Value& save)>& change);
    static void updateGameFromSave(const std::string& network, const rt::Value& answer);
    static void spendLifeAndBoosters(const std::string& network, const IdList& boosterIds); // at the start of a level
    static void endLevelWithoutServer(const std::string& network, int id, int score, bool isWin, const OwnedCallback<>& onDone);
    static void countWinWithoutServer(const std::string& network, int id, int score);
    static void countLossWithoutServer(const std::string& network);

    // The next four functions ask the game server to start or end a level. If there is no usable answer, they call one of the
    // functions above.
    static void startLevelAtServer(const IdList& boosterIds, OwnedCallback<> callback);
    static void endLevelAtServer(int id, int score, int endCode, OwnedCallback<> onDone);
    static void reportWin(int id, int score, OwnedCallback<> onDone);
    static void reportLoss(int id, int score, int endCode, OwnedCallback<> onDone);
    static void sendLevelResult(int id, int score, int endCode, ServerAnswerHandler onEnded);
    static bool applyAnswerAfterWin(ServerAnswer& answer, const std::vector<const char*>& changedData, int id, int score);
    static void removeUnreportedWin(const std::string& network, int id);
    // Adds a level win to the player's progress if the game was closed before it could do this.
    static void applyUnreportedWin();
    static void addMissingWin(const std::string& network, const rt::Value& win);
    // Unlocks the next level for a guest who has already won the highest unlocked level. This is needed after an update that adds
    // levels, because the next level did not exist before.
    static void unlockLevelAfterGameUpdate();

    // The next two functions ask the server to take the gold and to add the item. If the server does not answer, they call
    // `buyWithoutServer`.
    static void buyShopItemAtServer(const Booster& item, const Purchase& purchase);
    static void buyLevelItemAtServer(const Booster& item, const Purchase& purchase);
    static void buyWithoutServer(const Purchase& purchase);
    static void uploadSaveAfterOneTimeOffer(const std::string& network);
    static void addGoldToSave(const std::string& network, int amount);
    static void changeGoldAtServer(int amount, OwnedCallback<> callback);
    static void addMissingGold(const std::string& network, int amount);
    static void applyPendingGoldChanges(); // applies the gold changes that the server did not confirm during the previous run
    // Must be called after the game has added a win or a gold change from its previous run to the save. The game server may
    // already know this change. So this function stores two possible versions of the server's data: with and without the changes
    // since `saveBefore`. The server's next answer shows which version is right. For a guest, the function stores these versions
    // only if the answer to an earlier command was lost.
    static void storePossibleServerData(const rt::Value& saveBefore);
    // Calls `change`, which changes the save, and then the function above. So the change does not count twice if the server
    // already knows it.
    static void applyMissingChange(const std::function<void()>& change);

    static void removeFromSaveAndAccount(int boosterId, std::function<void(bool isAccepted)> onEnded);

    // Shows a spinner until the returned function is called. Until then, the player cannot buy, choose or close anything.
    static OneTimeCallback blockScreen();
    static void buyInMinigame(const char* command, const rt::Value& parameters, int maxPrice,
                              std::function<void(bool isAccepted)> onEnded);
    // Asks the game server for the reward that an advertising link promises.
    static void requestAdLinkReward(const std::string& code, const std::string& signature);
    static void sendMinigameResults();
    static void sendMinigameResult(const rt::Value& report, std::function<void()> removeFromSave);
    static void uploadQuestsIfNeeded(); // sends the quests if the server does not know their latest state

    // Says whether the spinner is hidden when a request to the save server has ended. `Keep`: the player is still waiting for the
    // next request.
    enum class SpinnerAction { Hide, Keep };
    static void onSendMobRequestError(SpinnerAction spinner);
    static void requestSales();
    static void requestGoldPacks();
    static void askSaveServer(const std::string& method, void (*onAnswer)(const rt::Value& answer));
    static void updateGameServiceId(const std::string& network);
    static void storeGameServiceId(const std::string& network);
    static void openSaveOfOtherGuest(const std::string& guest);
    static void onSendCompleteMoneyBack(const rt::Value& answer);
    // Uploads the guest's save after the game has changed it without asking the server. `network` says which save was changed:
    // "no" for the guest's save, otherwise the code of a social network. Does nothing if a different save was changed, or if the
    // player is no longer a guest.
    static void uploadGuestSave(const std::string& network);
    // Must be called before the game sends a command to the server for a guest. Uploads the guest's save if the save server's
    // copy may be outdated.
    static void uploadGuestSaveIfOutdated();
    // Returns the guest's data that is stored on the save server. Returns an empty object if the game does not know this data.
    static PlayerDataOnServer& guestSaveOnServer();
    // Returns true if the save server has stored the guest's last upload, and has certainly not changed this save since then.
    static bool hasServerStoredGuestSave();

    // Member of the guest's save: the id of the account that may get the guest's progress. The game removes this member as soon
    // as the save server or the game itself has decided whether the account gets the progress.
    static constexpr std::string_view linkedAccountKey = "open_offer";
    // From now on, `mayAccountGetGuestProgress` returns false.
    static void forbidLaterGuestProgressTransfer(rt::Value& guestSave) { guestSave.remove(linkedAccountKey); }
    static void reportLogin(bool sendsProgress, const OneTimeCallback& continueLogin);
    static void continueUnlessGameOutdated(const rt::Value& answer, const OneTimeCallback& continueLogin);
    // Says whether a guest has logged in to an account, and whether this was the guest's first login.
    enum class GuestLogin {
        None,  // no guest has logged in: the player was already logged in when the game was started
        First, // the guest has never logged in before
        Later  // the guest has logged in before, to the same account or to another one
    };
    static GuestLogin findGuestLogin(const rt::Value& guest);
    static void storeCurrentAccount(rt::Value& guest, GuestLogin login);
    static void allowGuestProgressTransfer(rt::Value& guest, const std::string& account);
    static void markGuestProgressAsTransferred();
    static void copyGuestQuestsToSave(const rt::Value& answer);
    // Adds the guest's progress to `accountData`, which the game server has sent. `accountLevel` is the level that the account
    // has reached. If the guest has not reached a higher level, returns false and does not change `accountData`.
    static bool mergeGuestProgress(rt::Value& accountData, int accountLevel);
    // Returns true if the device's clock is probably wrong, because it is more than 30 days behind a time that it has shown
    // earlier. `save` contains this earlier time.
    static bool isClockWrong(const rt::Value& save);
    static bool isClockWrong(const rt::Value& save, std::int64_t now);
    static bool canTrustClock(rt::Value& save, std::int64_t now);

    // The social network of the last call of `auth` that has ended, successfully or not. Empty while `auth` is running.
    static inline std::string networkOfLastLogin;
    static rt::Value openSaveForLogin();
    static void requestPlayerProgress(const std::string& network, LoginMode mode);
    static void onAuthAnswer(const std::string& network, LoginMode mode, const rt::Value& answer);
    static void finishLogin(const std::string& network, bool hasNewLevels);
    static void continueWithStoredProgress(const std::string& network, LoginMode mode);
    // Must be the last step of a login, successful or not. From now on, the next command repeats this login if it has failed.
    // Listeners of AUTH_OK may send commands, and these must not repeat the login yet.
    static void markLoginAsEnded(const std::string& network) { networkOfLastLogin = network; }
    static void updateBoostersTimers();
    static void saveBoostersTimers();

    // The number that the game server has last sent as the member `instance` of an answer. The game sends this number back with
    // every command.
    static inline int instance_key = 0;
    // Counts how often the game has changed a save without asking a server. The class `Command` uses this number to find out
    // whether the game has changed a save while a command was running.
    static inline int localChangeCount = 0;
    // Key: code of a social network. Value: ids of the boosters whose use the server has not confirmed yet.
    static inline std::map<std::string, std::vector<int>> unreportedBoosterUses;

    // `applyGiftAnswer` sets one of these callbacks before it calls `parseResponse`, and clears the callback afterwards.
    static inline OwnedCallback<> buyGiftCallback_; // called when the player has bought a gift for a friend
    static inline OwnedCallback<> openGiftCall_;    // called when the player has opened a gift
    static inline OwnedCallback<> openNYGiftCall_;  // called when the player has opened a New Year's gift
    static void applyGiftAnswer(const rt::Value& answer, OwnedCallback<>& giftCall, const OwnedCallback<>& callback);

    // Each of these callbacks belongs to a command. `parseResponse` calls the callback as soon as it applies an answer with the
    // expected data.
    static inline OwnedCallback<> minesweeperDataCallback_; // waits for the data of the mini-game
    static inline OwnedCallback<bool> useViralHelpCall_;
    static inline OwnedCallback<const rt::Value&> onJammedCallback_; // waits for the result of a friend's help with a level
};

} // namespace hollyfen
