#pragma once

#include "base/NetworkEvent.h"
#include "base/OwnedCall.h"
#include "server/ServerCommands.h"

#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace rt {
class Bitmap;
}

namespace hollyfen {

class Booster;
class KnownSave;
class QuestMobileLocalStorage;

// The player's account: the progress stored on this device, and the commands to the game server. Most commands that change the
// progress also have a local answer: the game makes the same change itself. It does this for a guest, if there is no network
// connection, and if the server fails. `parseResponse` applies both kinds of answers. `SaveRecord` defines what may be stored,
// and `KnownSave` merges the server's answers with the changes that were made on this device. Each topic has its own source file.
class Connection : public ServerCommands {
public:
    using Ids = std::vector<std::string>;

    // While a OneSave exists, changes to saves stay in memory. Changes that belong together are then written to the device in one
    // step, or not at all if the game is killed before that.
    class OneSave {
    public:
        OneSave() { ++open_; }
        OneSave(const OneSave&) = delete;
        ~OneSave();
        static void write();

    private:
        static inline int open_ = 0;
        static inline bool waiting_ = false;
    };

    static rt::Dispatcher& GLOBAL_DISPATCHER(); // events of the whole application: NetworkEvent, BodyEvent

    // -- Connection_save.cpp: one save for each network, and one for the guest. An empty `network` means the present one.

    // Returns the save itself, not a copy. Adds the lives that were refilled since the last call, and writes the save.
    static rt::Value load(const std::string& network = {});
    // Copies the members of `record` into the save. Returns true if it has copied nothing, because the save contains more levels
    // than `record`.
    static bool save(rt::Value record, const std::string& network = {});
    // Replaces the whole save, even if progress is lost. Keeps the members that belong to the device.
    static void replaceSave(const rt::Value& record, const std::string& network = {});
    // Returns the id of the account that owns the network's save; for the guest's save, the account at the game services. Empty:
    // no owner yet.
    static std::string ownerOf(const std::string& network = {});
    // Returns the save of the account `owner` (not a copy), even if it was put aside for another account. Absent if this device
    // has no save of this account.
    static rt::Value saveOf(const std::string& network, const std::string& owner);
    // Opens the save of the account that is logged in. If another account's save is open, it is put aside until that account
    // returns.
    static void openOwnSave();
    // Like `openOwnSave`, but for use while a login is running: if the open save has no owner yet, it is not assigned to the
    // account.
    static void leaveForeignSave();
    static rt::Value createNewSave();
    // Notes in the save that the server may not know all its changes, or may have made changes that the save does not contain.
    static void checkSocNetLost(const std::string& network = {});
    // Clears the player's state in memory and loads it from the network's save.
    static void clearUserData(const std::string& network);
    // The player's picture, shown when there is no network.
    static void savePhoto(const rt::Bitmap& picture);
    static std::shared_ptr<rt::Bitmap> getPhoto(); // null: no picture stored
    static std::string getSODump();                // describes the saves of all networks, for an error report
    // By network: days between the last time its save was written and this start.
    static inline std::map<std::string, int> daysInActive;

    // -- Connection.cpp: sending commands

    static void setIDs(rt::Value record); // adds the device's ids
    static std::string getUserID();
    static void addLock(const Ids& friendIds, int requestType);
    static void sendFriendsRequests(const Ids& friendIds, int requestType, const std::string& message);

    // -- Connection_answer.cpp

    // Applies everything that `answer` reports, and returns `answer`. Returns an absent value if `answer` is not a record, or if
    // the game has to be updated first. `answer` itself is changed: invalid members are removed, and the save shares its lists
    // afterwards. Pass a copy if it is part of a save.
    static rt::Value parseResponse(rt::Value answer);
    static rt::Value parseResponse(const std::string& text) = delete; // parse the text first
    static bool hasError(const rt::Value& value) { return value == rt::Value("no_life"); }
    // Returns true if a "new_game" record describes a level: `id` is its number, `top` contains the friends' results.
    static bool isLevel(const rt::Value& value) { return value["id"].integer() > 0; }
    static inline rt::Value levelData; // the last "new_game" record
    static inline bool IS_NEED_SHOW_PUBLISH_PERMISSION_DIALOG = false;
    static inline bool IS_NEED_SHOW_USER_FRIEND_PERMISSION_DIALOG = false;

    // -- Connection_auth.cpp

    // Counts a win and gold changes of the last run that the server has not confirmed. For a guest, also opens the next level if
    // an older version of the game did not.
    static void finishLastRun();
    // Logs in and dispatches AUTH_OK at the end. If `quietly` is true, AUTH_OK is dispatched only if the server has answered.
    static void auth(bool quietly = false);
    // Repeats a failed login quietly, if the server has never reported this account's state.
    static void authAgain();
    // If the server has not reported the level of every friend yet, asks for the levels. The social network may have listed some
    // friends late, or the player may have allowed access to them only now.
    static void askAboutFriends();
    static void emulateBoostersTimersChecking(); // updates the amulets' remaining time by the device's clock
    static inline bool AuthSocReady = false;     // true once a login has ended in this run, even without an answer

    // -- Connection_urls.cpp: the servers' addresses

    // Reads the addresses and the catalogues that ship with the game.
    static void initFromJSONs();
    static void getUrlsFromJson(const rt::Value& set);
    // Reads only the addresses, for a login that starts before the rest is read.
    static void readAddresses(const rt::Value& set);
    // Returns the address of the small file that is requested to check the network.
    static std::string pingUrl(const rt::Value& set);
    static constexpr const char* IS_QUESTS = "is_quests";
    static constexpr const char* IS_PACKS = "is_packs";
    static constexpr const char* IS_NEW_VIP = "is_new_vip";
    static inline bool IS_QUESTS_ENABLE = false, IS_PACKS_ENABLE = false;
    static inline std::string SOCIAL_BACKEND_FB, SOCIAL_BACKEND_VK, SOCIAL_BACKEND_OK, SOCIAL_BACKEND_MM, MOBILE_BACKEND;
    static inline std::string MM_CONNECT_URL, OK_CONNECT_URL, OK_MOBILE_SHARE_URL, POSTS_IMAGES_URL, STORE_LINK;
    static inline std::string REPORT_URL, VERIFY_PURCHASE, PUSH_TOKEN_URL, LOCALPUSH_URL;
    static inline rt::Value REPORT_EMAILS_LIST; // support e-mail addresses by language

    // -- Connection_levels.cpp

    // Loads the friends' results and opens the level's window.
    static void loadLevelTopResults(const std::string& levelID);
    // Starts a level. Does nothing if the previously started level has not ended yet. To restart a level, clear
    // `startLevelBeenCalled` first. The keys of `amulets` are the ids of the chosen boosters.
    static void startLevel(const rt::Value& amulets, OwnedCall<> callback = {});
    static inline bool startLevelBeenCalled = false;
    // `success`: the end code; 0: the level was won.
    static void endGame(int id = 0, int score = 0, int success = 0, OwnedCall<> onDone = {});
    // Stores a win in the save as soon as it is certain. If the game ends before `endGame` has reported the win, the next start
    // counts it.
    static void keepWin(int id, int score);
    static void accept_help_jammed_level(const rt::Value& params, OwnedCall<const rt::Value&> callback = {});
    static void loadJammedFriends(OwnedCall<const rt::Value&> handler, OwnedCall<> failed = {});

    // -- Connection_shop.cpp: purchases for gold

    // Returns the price to show and to charge. `inLevel`: the price of a single piece during a level.
    static int priceOf(const Booster& item, bool inLevel = false);
    static bool canAfford(int price); // gold for purchases that are still running does not count
    // Starts a purchase. A spinner blocks the screen until `callback` or `failed` is called, which happens after this function
    // has returned. Returns false if the player has too little gold. In that case `failed` has been called already, and the bank
    // (`BuySeedsPopup`) is open.
    static bool buyBoosterForSeeds(const std::shared_ptr<Booster>& booster, OwnedCall<> callback = {}, OwnedCall<> failed = {});
    static bool buyLevelBooster(const std::shared_ptr<Booster>& booster, OwnedCall<> callback = {}, OwnedCall<> failed = {});
    // Buys without asking the server. The game does not call it, because the two functions above handle a missing server
    // themselves. `amount` above 0 replaces the catalogue's count. `fake`: buys a single piece, as in a level.
    static void emulateBuy(int itemID, OwnedCall<> callback = {}, bool getForFree = false, int amount = 0, bool fake = false);
    // Gives the player `count` gold. A negative `count` takes gold from the player.
    static void sendSeeds(int count, OwnedCall<> callback = {}, const std::string& social = {});
    // A negative `amount` takes gold from the player. Returns false if the player has too little.
    static bool addCoins(int amount);
    static void getSeedPackCallback(const rt::Value& answer = {}); // opens the bank

    // -- Connection_store.cpp: purchases for money, and the wheel of fortune

    static inline int ACTION_COINS_COUNT = 100; // gold in the sale pack "sell_out"
    // `pack` contains `pack_id`.
    static void buyCoinsPack(const rt::Value& pack, OwnedCall<> callback = {}, OwnedCall<> failed = {});
    // `pack` contains `price` and `pack_name`.
    static void buySaleActionPack(const rt::Value& pack, OwnedCall<> callback = {}, OwnedCall<> failed = {});
    static bool canCredit(const std::string& itemName);
    // Returns the gold that the product currently brings, including the bonus of a sale.
    static int goldOf(const std::string& itemName);
    // Credits a paid order to its buyer's save, even if that save was put aside for another account. An empty `network` or
    // `owner` means the present one. Returns false and changes nothing if the product is unknown, or if this device has no save
    // of the buyer.
    static bool onOrderSeedsComplete(const rt::Value& order, bool upload = false, const std::string& network = {},
                                     const std::string& owner = {});
    static void wheel(const rt::Value& params, OwnedCall<> failed = {}, OwnedCall<const rt::Value&> handler = {});
    // `handler` gets an absent value if the server refuses.
    static void getWheelData(OwnedCall<const rt::Value&> handler);
    static void updateWheelData(OwnedCall<> callback = {});

    // -- Connection_items.cpp

    // Uses one booster. `callback` gets false if the server refused.
    static void updateBooster(int idBooster, OwnedCall<bool> callback = {});
    // Reports the use of a booster once more, without taking another booster from the save.
    static void reportBoosterUse(int idBooster, OwnedCall<bool> callback);
    static inline bool updBoosterIsProcessing_ = false;
    // Set if the player taps another booster while a use is being reported. Called after that report.
    static inline OwnedCall<> updBoosterAfterBuy_;
    static void updateAmulet();
    static void updateNewYearAmulet();
    static void openLocation();
    static void up();
    static void trackEvent(const std::string& name);
    // Sends the quests, in their state at the moment when the command leaves the queue.
    static void questsAll();
    static void sendPermissionData(const rt::Value& permission);
    static void packs(const rt::Value& action);
    static void enableEasement();

    // -- Connection_friends.cpp

    // Creates requests at the game server, which the friends' games show as mail. When the server has answered, `onOk` is
    // called, and the friends get a message in the social network. If the player has sent or asked for a life, a notice is shown
    // too. If the server does not answer, the player can ask the same friends again.
    static void sendRequestsToFriends(const Ids& ids, int requestType, int value, OwnedCall<const Ids&> onOk = {});
    static void friendRequest(const std::string& friendId, int requestType, int value, OwnedCall<const Ids&> onOk = {});
    static void finalizeSendRequestsToFriends(const Ids& ids, const std::string& messageKey, int requestType, int value,
                                              OwnedCall<> heard = {});
    static void friendRequestSendSeeds(const std::string& friendId, int requestType, int value);
    static void friendRequestDailyBonus(const std::string& friendId, int requestType, int value);
    // `ended` is called first, with true if the server has answered. Then the answer is applied.
    static void acceptRequest(const rt::Value& mail, OwnedCall<bool> ended = {});
    static void ask3Moves(const std::string& friendId);
    static void getSocialMail();
    static void sendPostingToWall(const std::string& name);
    static void useViralHelp(int level, OwnedCall<bool> callback = {});
    static void viralActionProgress(const rt::Value& step);
    static void viralActionPayOut();
    static void sendGiftToFriend(const rt::Value& gift, const Ids& ids, OwnedCall<> callback = {});
    static void openGift(int id, OwnedCall<> callback = {}, OwnedCall<> failed = {});
    static void openFreeCoinsGift(int id, OwnedCall<> callback = {}, OwnedCall<> failed = {});
    static void accept_NY_Gift(int id, OwnedCall<> callback = {});

    // -- Connection_miner.cpp: the mini-game

    static void getTopMinerGame(OwnedCall<> callback = {}, bool spinner = true);
    static void onErrorGetTop();
    static void discardStartingMinesweeper();
    static void startMinerGame(int type, OwnedCall<> callback = {}, OwnedCall<> failed = {});
    // Reports the result of a mini-game. The report stays in the save until it is sent.
    static void endMinerGame(int status, const rt::Value& results);
    static void getTipMiner(OwnedCall<> callback = {});
    static void upMinerData(OwnedCall<> callback = {});

    // -- Connection_upload.cpp: the save server

    // `force` overwrites the server's copy. `callback` is only for saves and upgrade checks. It runs when the request has ended,
    // with three exceptions: the server has answered a request with `force`, the game has to be updated, or a save was cancelled
    // while it was waiting in the queue.
    static void sendSaveToMobServer(bool force = false, const std::string& social = {},
                                    const std::string& method = MOBILE_METHOD_SAVE, OwnedCall<> callback = {},
                                    const std::string& saveName = {});
    // Binds the guest's save to the account at the game services. Call it as soon as the device has signed in. Otherwise the next
    // upload does it, which may switch to another guest's save during a purchase.
    static void bindGuest();
    // True if the guest's progress was offered to the present account and the save server has not answered yet.
    static bool isGuestOffered();
    static void getStock();
    // Cleared when the game starts, so that the sale is offered once per run.
    static inline bool isActionDialogWasShown = true;
    static inline int refundMoneyAmount = 0;
    static void onUseBtnCallback(); // adds the refund to the player's gold
    static int countBoosters(const rt::Value& list);
    // Loads the quests from the present save.
    static void questsSynchronize();
    static inline bool passingToMapScreen = false;

    // -- Connection_link.cpp: the reward for opening the game through an advertising link

    static void sendAdLinkData();
    static void sendAdLinkData_complte(const rt::Value& answer); // gives the player the link's reward
    static inline std::string invokeArguments;                   // the link that opened the game
    static inline bool IsSendAdLinkDataComplte = false;
    // What the link promised, for the analytics.
    static inline std::string kt_notify_reward_id, kt_notify_reward_desc, kt_notify_n, kt_notify_slice;

private:
    struct Command;
    struct Purchase;
    struct Upload;
    using Handler = std::function<void(const rt::Value& answer)>;

    // What a command calls when it ends, and what it costs. At most one of `answered`, `refused` and `failed` is called; if
    // `failed` is set, exactly one of them is called. The only exception: if `answered` throws, `failed` is called as well.
    struct Outcome {
        Handler answered;              // gets the answer and may change it; not set: `parseResponse` is called
        std::function<void()> refused; // the server has answered with the word "error"; not set: `failed` is called
        std::function<void()> failed;  // there is no usable answer
        // Called first, when the server has been reached. The server may process the command even if no answer comes.
        std::function<void()> sent;
        int price;        // gold that the server takes for the command; 0: none
        int booster;      // id of the booster that the server takes and the save has already spent; 0: none
        bool onlyFriends; // apply only the news about friends, because the player may be in the middle of something
    };
    static void sendCommand(const std::string& command, const rt::Value& parameters = {}, Outcome outcome = {});
    static bool isOnline(); // result of the last network check
    // Checks the network again. Reports it as unreachable for a guest, and if the player has left the social network meanwhile.
    static void probeNetwork(std::function<void(bool reachable)> then);
    static rt::Value commandRecord(const std::string& command, const rt::Value& parameters, const KnownSave& carried);
    static void sign(rt::Value record);
    static const std::string& endpoint();
    static std::string joined(const Ids& ids); // comma-separated, as the game server expects them
    // Notes that the server does not know all changes in the save.
    static void leaveUnheard(rt::Value save, const std::string& network);
    static void changeOwner(const std::string& owner, const std::string& network = {});

    // Applies the answer to a command that changes the player. `changed` names the members that the answer must contain: members
    // of `user`, or "user_boosters". If one is missing, applies the answer without any of them and returns false. The caller then
    // runs its local answer.
    static bool parsePlayer(rt::Value answer, const std::vector<const char*>& changed);
    // Applies the answer to a login. Takes missing members of the player's record from the account's save, so that none of the
    // previous account's values remain.
    static rt::Value parseLogin(rt::Value answer);
    static bool isOutdated(const rt::Value& answer) { return answer["error"] == rt::Value("invalid_game_version"); }
    // True for errors whose dialog blocks the game.
    static bool isBlocking(const rt::Value& answer) { return isOutdated(answer) || answer["error"].isRecord(); }
    // Returns true if the game has to be updated, and shows the dialog that says so.
    static bool checkUrgentDialog(const rt::Value& answer);
    static void mergeIntoSave(rt::Value answer);
    static void applyState(const rt::Value& answer);
    static void applyEvents(const rt::Value& answer);
    static QuestMobileLocalStorage& questStorage(); // creates the storage if there is none
    static void applyQuests(const rt::Value& value);
    static void storeTop(const rt::Value& level);
    static void openLevelInfo(const rt::Value& level);
    static void trackQuests();

    // The game's own answers to commands. They change the save as the server would, and are applied like a server's answer. If
    // the player has left the account meanwhile, only the save of that account changes.
    static void changeLocally(const std::string& network, const std::function<void(rt::Value save)>& change);
    static void answerLocally(const std::string& network, const rt::Value& answer);
    static void startLocally(const std::string& network, const Ids& chosen);
    static void endLocally(const std::string& network, int id, std::optional<int> score); // no score: the level was lost
    static void forgetWin(const std::string& network, int id);
    // Counts a win of the last run that was not reported or not answered.
    static void finishAwaitedWin();
    // Opens the next level for a guest who has won the last level of an older version.
    static void passWonLevel();

    static void buyAtServer(const char* command, const rt::Value& order, const Purchase& purchase, OwnedCall<> callback,
                            OwnedCall<> failed);
    static void buyLocally(const Purchase& purchase, OwnedCall<> callback);
    static void changeGold(const std::string& network, int amount);
    static void awaitGold(const std::string& network, int amount);
    static void finishAwaitedGold(); // counts gold from the last run that the server has not confirmed
    // Makes a change that the last run may have sent to the server already. The save notes that the server may have counted it.
    static void changeAsAsked(const std::function<void()>& change);

    // Shows a spinner until `done` or `failed` is called, so that the player cannot buy, choose or close anything else.
    static void holdScreen(OwnedCall<>& done, OwnedCall<>& failed);
    // Returns the `failed` callback for a command that costs gold. Before it calls `failed`, it notes in the save that the server
    // may have taken the gold although its answer was lost.
    static std::function<void()> notGiven(OwnedCall<> failed);
    static void sendMinerReports();
    static void bringQuests(); // sends the quests if the server does not know their latest state

    static void uploadGuest(const std::string& network); // does nothing unless the player is a guest and `network` is the guest's
    // Uploads the guest's save before a command if the server's copy is outdated.
    static void bringGuestUpToDate();
    static KnownSave& guestAtServer();

    // True if the device's clock is so far behind that it cannot be used to measure time.
    static bool hasLostTime(const rt::Value& save);
    static void takeQuestsOfGuest(const rt::Value& answer);
    // Adds the guest's progress to `account` and returns true, if two conditions are met: the progress was offered to the save
    // server, which has not answered, and the guest's level is higher than `level`.
    static bool bringGuest(rt::Value account, int level);
    static void authLocally(const std::string& network, bool quietly = false);
    static void updateBoostersTimers();
    static void saveBoostersTimers();

    // Identifies the server process that holds the player's state. Sent with every command.
    static inline int instance_key = 0;
    static inline int localAnswers = 0; // number of changes made without the server in this run
    // By network: ids of boosters whose use the server has not confirmed yet.
    static inline std::map<std::string, std::vector<int>> unreportedUses;

    // Callbacks that wait until an answer contains a certain member.
    static inline OwnedCall<> openGiftCall_, topMinerCallback_, callback_, openNYGiftCall_;
    static inline OwnedCall<bool> useViralHelpCall_;
    static inline OwnedCall<const rt::Value&> onJammedCallback_;
};

} // namespace hollyfen
