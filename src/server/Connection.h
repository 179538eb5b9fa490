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

// The player's account: his progress on this device, and the game server. Each command has a local answer, which the game gives
// itself for a guest, without a network and when the server fails; both kinds change the player's state by the same way,
// `parseResponse`. `SaveRecord` says what may be stored, `KnownSave` which of the two answers wins. Each concern has a source
// file of its own.
class Connection : public ServerCommands {
public:
    using Ids = std::vector<std::string>;

    // While one lives, saves are only kept in memory: what belongs together reaches the device in one piece, or not at all when
    // the game is killed meanwhile.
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

    static rt::Dispatcher& GLOBAL_DISPATCHER(); // of the whole application: NetworkEvent, BodyEvent

    // -- Connection_save.cpp: the progress on each network, a guest's included. An empty code means the present network.

    // The live record: lives that came back meanwhile are in it, and it is written at once.
    static rt::Value load(const std::string& network = {});
    // Takes over the members of `record`. True when it was refused, because levels would be lost.
    static bool save(rt::Value record, const std::string& network = {});
    // Puts another save in its place, whatever is lost by that. What belongs to the device stays.
    static void replaceSave(const rt::Value& record, const std::string& network = {});
    // Whose the save of a network is: his id there, of a guest that at the game services. Empty while it has none.
    static std::string ownerOf(const std::string& network = {});
    // The live record of that owner, who may have left it aside; absent when this device has none.
    static rt::Value saveOf(const std::string& network, const std::string& owner);
    static void openOwnSave();      // puts that of another account on this network aside until he is back
    static void leaveForeignSave(); // the same while a login is under way: a save that has no owner yet gets none
    static rt::Value createNewSave();
    static void checkSocNetLost(const std::string& network = {}); // from now on the server may know of less or more than the save
    static void clearUserData(const std::string& network);        // makes that record the player's state
    static void savePhoto(const rt::Bitmap& picture);             // the player's picture, for the time without a network
    static std::shared_ptr<rt::Bitmap> getPhoto();                // or none
    static std::string getSODump();                               // of all networks, for a report
    static inline std::map<std::string, int> daysInActive;        // by network, before the game was started

    // -- Connection.cpp: the commands' way to the server

    static void setIDs(rt::Value record); // adds what is known of the device
    static std::string getUserID();
    static void addLock(const Ids& friendIds, int requestType);
    static void sendFriendsRequests(const Ids& friendIds, int requestType, const std::string& message);

    // -- Connection_answer.cpp

    // Applies an answer by its keys and returns it; absent when it is none. This changes `answer`: what must not be stored is
    // taken out of it, and its lists become the save's own. So a part of a save goes in as a copy.
    static rt::Value parseResponse(rt::Value answer);
    static rt::Value parseResponse(const std::string& text) = delete; // a text is parsed where it arrives
    static bool hasError(const rt::Value& value) { return value == rt::Value("no_life"); }
    static bool isLevel(const rt::Value& value) { return value["id"].integer() > 0; } // a "new_game" record: `id`, `top`
    static inline rt::Value levelData;                                                // the last one
    static inline bool IS_NEED_SHOW_PUBLISH_PERMISSION_DIALOG = false;
    static inline bool IS_NEED_SHOW_USER_FRIEND_PERMISSION_DIALOG = false;

    // -- Connection_auth.cpp

    static void finishLastRun(); // counts what it still waited for, and opens the level behind one that is won
    // Ends with AUTH_OK; quietly: only when the server has answered.
    static void auth(bool quietly = false);
    static void authAgain(); // quietly, if the server has not told of this account yet
    // Of whom it has not told yet: the network may tell of them late, or the player allow it later.
    static void askAboutFriends();
    static void emulateBoostersTimersChecking(); // counts the amulets' time by the device's clock
    static inline bool AuthSocReady = false;     // a login has ended in this run

    // -- Connection_urls.cpp: where the servers are

    static void initFromJSONs(); // those that ship with the game, and the catalogues
    static void getUrlsFromJson(const rt::Value& set);
    static void readAddresses(const rt::Value& set);  // alone, for a login that comes before the rest is read
    static std::string pingUrl(const rt::Value& set); // of the small file by which the network is seen
    static constexpr const char* IS_QUESTS = "is_quests";
    static constexpr const char* IS_PACKS = "is_packs";
    static constexpr const char* IS_NEW_VIP = "is_new_vip";
    static inline bool IS_QUESTS_ENABLE = false, IS_PACKS_ENABLE = false;
    static inline std::string SOCIAL_BACKEND_FB, SOCIAL_BACKEND_VK, SOCIAL_BACKEND_OK, SOCIAL_BACKEND_MM, MOBILE_BACKEND;
    static inline std::string MM_CONNECT_URL, OK_CONNECT_URL, OK_MOBILE_SHARE_URL, POSTS_IMAGES_URL, STORE_LINK;
    static inline std::string REPORT_URL, VERIFY_PURCHASE, PUSH_TOKEN_URL, LOCALPUSH_URL;
    static inline rt::Value REPORT_EMAILS_LIST; // language to address

    // -- Connection_levels.cpp

    static void loadLevelTopResults(const std::string& levelID); // opens the level's window
    // Does nothing while the last start has no end; who restarts a level clears the flag. The keys of `amulets` are the ids of
    // what was chosen.
    static void startLevel(const rt::Value& amulets, OwnedCall<> callback = {});
    static inline bool startLevelBeenCalled = false;
    // `success`: the end code, 0 for a win.
    static void endGame(int id = 0, int score = 0, int success = 0, OwnedCall<> onDone = {});
    // From the moment that a win is sure until `endGame` has reported it: if the game ends before that, the next start counts it.
    static void keepWin(int id, int score);
    static void accept_help_jammed_level(const rt::Value& params, OwnedCall<const rt::Value&> callback = {});
    static void loadJammedFriends(OwnedCall<const rt::Value&> handler, OwnedCall<> failed = {});

    // -- Connection_shop.cpp: what is bought for gold. No callback of a purchase runs before its call has returned, and until
    // then a spinner holds the screen.

    static int priceOf(const Booster& item, bool inLevel = false); // to show and to charge; in a level that of one piece
    static bool canAfford(int price);                              // beside the purchases that are still under way
    // False when the gold does not suffice: then `failed` has run and the bank is open. It also runs when the server refuses.
    static bool buyBoosterForSeeds(const std::shared_ptr<Booster>& booster, OwnedCall<> callback = {}, OwnedCall<> failed = {});
    static bool buyLevelBooster(const std::shared_ptr<Booster>& booster, OwnedCall<> callback = {}, OwnedCall<> failed = {});
    // Without the server; nothing calls it, for the two above answer for a missing server by themselves. `amount` above 0 takes
    // the place of the catalogue's count; `fake`: one piece, as in a level.
    static void emulateBuy(int itemID, OwnedCall<> callback = {}, bool getForFree = false, int amount = 0, bool fake = false);
    static void sendSeeds(int count, OwnedCall<> callback = {}, const std::string& social = {}); // below 0: he pays
    static bool addCoins(int amount);                              // false when the gold does not suffice
    static void getSeedPackCallback(const rt::Value& answer = {}); // opens the bank

    // -- Connection_store.cpp: what is bought for money, and the wheel

    static inline int ACTION_COINS_COUNT = 100; // gold of the sale pack "sell_out"
    static void buyCoinsPack(const rt::Value& pack, OwnedCall<> callback = {}, OwnedCall<> failed = {}); // `pack_id`
    static void buySaleActionPack(const rt::Value& pack, OwnedCall<> callback = {},
                                  OwnedCall<> failed = {}); // `price`, `pack_name`
    static bool canCredit(const std::string& itemName);
    static int goldOf(const std::string& itemName); // as it is sold now, with the bonus of a sale
    // Writes a paid order into the save of its buyer, also one that lies aside. Empty: whoever is present. False, and nothing has
    // changed, for a product that it cannot credit, or a buyer of whom this device knows nothing.
    static bool onOrderSeedsComplete(const rt::Value& order, bool upload = false, const std::string& network = {},
                                     const std::string& owner = {});
    static void wheel(const rt::Value& params, OwnedCall<> failed = {}, OwnedCall<const rt::Value&> handler = {});
    static void getWheelData(OwnedCall<const rt::Value&> handler); // absent when the server refuses
    static void updateWheelData(OwnedCall<> callback = {});

    // -- Connection_items.cpp

    static void updateBooster(int idBooster, OwnedCall<bool> callback = {}); // spends one; false: the server refused
    static void reportBoosterUse(int idBooster, OwnedCall<bool> callback);   // tells once more of a use; spends nothing here
    static inline bool updBoosterIsProcessing_ = false;
    static inline OwnedCall<> updBoosterAfterBuy_; // what the player asked for meanwhile; runs once the spending is done
    static void updateAmulet();
    static void updateNewYearAmulet();
    static void openLocation();
    static void up();
    static void trackEvent(const std::string& name);
    static void questsAll(); // brings them as they are when the command's turn has come
    static void sendPermissionData(const rt::Value& permission);
    static void packs(const rt::Value& action);
    static void enableEasement();

    // -- Connection_friends.cpp

    // A record at the game server, which the friends' games show as mail. Once that has heard it, the player is told, `onOk` is
    // called, and a message goes to them in the social network. Else they can be asked again.
    static void sendRequestsToFriends(const Ids& ids, int requestType, int value, OwnedCall<const Ids&> onOk = {});
    static void friendRequest(const std::string& friendId, int requestType, int value, OwnedCall<const Ids&> onOk = {});
    static void finalizeSendRequestsToFriends(const Ids& ids, const std::string& messageKey, int requestType, int value,
                                              OwnedCall<> heard = {});
    static void friendRequestSendSeeds(const std::string& friendId, int requestType, int value);
    static void friendRequestDailyBonus(const std::string& friendId, int requestType, int value);
    static void acceptRequest(const rt::Value& mail, OwnedCall<bool> ended = {}); // true: an answer came, and is applied next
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
    static void endMinerGame(int status, const rt::Value& results); // its report stands in the save until it has left
    static void getTipMiner(OwnedCall<> callback = {});
    static void upMinerData(OwnedCall<> callback = {});

    // -- Connection_upload.cpp: the save server, which settles between two devices of one player

    // `force` overwrites the server's copy. `callback` runs once the request has ended, unless the game has to be updated.
    static void sendSaveToMobServer(bool force = false, const std::string& social = {},
                                    const std::string& method = MOBILE_METHOD_SAVE, OwnedCall<> callback = {},
                                    const std::string& saveName = {});
    // To the account at the game services, as soon as the device has signed in: a later upload would change the guest in the
    // middle of what he buys.
    static void bindGuest();
    static bool isGuestOffered(); // to the present account, and the save server has not answered
    static void getStock();
    static inline bool isActionDialogWasShown = true; // the sale is offered once in a run, after the start has cleared this
    static inline int refundMoneyAmount = 0;
    static void onUseBtnCallback(); // adds it to the gold
    static int countBoosters(const rt::Value& list);
    static void questsSynchronize(); // with the save that is in force now
    static inline bool passingToMapScreen = false;

    // -- Connection_link.cpp: the reward for opening the game by an advertising link

    static void sendAdLinkData();
    static void sendAdLinkData_complte(const rt::Value& answer); // hands over the gifts of such a link
    static inline std::string invokeArguments;                   // the link that opened the game
    static inline bool IsSendAdLinkDataComplte = false;
    // What it promised, for the analytics.
    static inline std::string kt_notify_reward_id, kt_notify_reward_desc, kt_notify_n, kt_notify_slice;

private:
    struct Command;
    struct Purchase;
    struct Upload;
    using Handler = std::function<void(const rt::Value& answer)>;

    // What the end of a command calls: one of the first three at most, and one for sure where there is a `failed`. Only an
    // `answered` that throws is followed by `failed`.
    struct Outcome {
        Handler answered;              // with a record of its own, which it may change; left out: `parseResponse`
        std::function<void()> refused; // the server tells a fault of its own, by the one word "error"; left out: `failed`
        std::function<void()> failed;  // there is no answer
        std::function<void()> sent;    // before all that: a server is there to hear it, and may have done it whatever comes
        int price;                     // gold that the server takes for it; left out: none
        int booster;                   // id of the piece that it takes, and that the save has spent already; left out: none
        bool onlyFriends;              // what else the answer tells is not taken: the player may be in the middle of something
    };
    static void sendCommand(const std::string& command, const rt::Value& parameters = {}, Outcome outcome = {});
    static bool isOnline(); // as last seen
    // Asks anew. It counts as unreachable for a guest, and for a player who has left his network meanwhile.
    static void probeNetwork(std::function<void(bool reachable)> then);
    static rt::Value commandRecord(const std::string& command, const rt::Value& parameters, const KnownSave& carried);
    static void sign(rt::Value record);
    static const std::string& endpoint();
    static std::string joined(const Ids& ids);                            // as the game server takes them
    static void leaveUnheard(rt::Value save, const std::string& network); // notes that the server does not know all of it
    static void changeOwner(const std::string& owner, const std::string& network = {});

    // Applies an answer to a command that changes these members of the player, among which "user_boosters" may be. One that does
    // not tell them all gives false and is taken without them: the local answer counts those.
    static bool parsePlayer(rt::Value answer, const std::vector<const char*>& changed);
    // What the answer to a login leaves out of the player is as his save has it, and not as the last account left him.
    static rt::Value parseLogin(rt::Value answer);
    static bool isOutdated(const rt::Value& answer) { return answer["error"] == rt::Value("invalid_game_version"); }
    // Nobody plays on behind the dialogs of these errors.
    static bool isBlocking(const rt::Value& answer) { return isOutdated(answer) || answer["error"].isRecord(); }
    static bool checkUrgentDialog(const rt::Value& answer); // true: he has to update, and was told so
    static void mergeIntoSave(rt::Value answer);
    static void applyState(const rt::Value& answer);
    static void applyEvents(const rt::Value& answer);
    static QuestMobileLocalStorage& questStorage(); // attached when there is none
    static void applyQuests(const rt::Value& value);
    static void storeTop(const rt::Value& level);
    static void openLevelInfo(const rt::Value& level);
    static void trackQuests();

    // The game's own answer to a command: it changes the save as the server would, and reaches the player like a server's. One
    // about an account that he has left stays in its save.
    static void changeLocally(const std::string& network, const std::function<void(rt::Value save)>& change);
    static void answerLocally(const std::string& network, const rt::Value& answer);
    static void startLocally(const std::string& network, const Ids& chosen);
    static void endLocally(const std::string& network, int id, std::optional<int> score); // no score: lost
    static void forgetWin(const std::string& network, int id);
    static void finishAwaitedWin(); // of the last run: never reported, or not answered
    static void passWonLevel();     // a guest's, which was an older version's last one

    static void buyAtServer(const char* command, const rt::Value& order, const Purchase& purchase, OwnedCall<> callback,
                            OwnedCall<> failed);
    static void buyLocally(const Purchase& purchase, OwnedCall<> callback);
    static void changeGold(const std::string& network, int amount);
    static void awaitGold(const std::string& network, int amount);
    static void finishAwaitedGold(); // of the last run
    // What the last run has asked for as well: the server may have counted it.
    static void changeAsAsked(const std::function<void()>& change);

    // Until one of the two has been called a spinner holds the screen, so that nothing else can be bought, chosen or closed.
    static void holdScreen(OwnedCall<>& done, OwnedCall<>& failed);
    static std::function<void()> notGiven(OwnedCall<> failed); // for a lost answer to what is paid for
    static void sendMinerReports();
    static void bringQuests(); // if the server has still to hear of them

    static void uploadGuest(const std::string& network); // nothing for another network
    static void bringGuestUpToDate();                    // at the server, before a command of his
    static KnownSave& guestAtServer();

    static bool hasLostTime(const rt::Value& save); // the device: nothing can be counted by its clock now
    static void takeQuestsOfGuest(const rt::Value& answer);
    // Adds to the present account the guest whom it was offered without an answer, if he has come further than `level`.
    static bool bringGuest(rt::Value account, int level);
    static void authLocally(const std::string& network, bool quietly = false);
    static void updateBoostersTimers();
    static void saveBoostersTimers();

    static inline int instance_key = 0; // of the server's process that keeps the player; goes with every command
    static inline int localAnswers = 0; // how many ran
    static inline std::map<std::string, std::vector<int>> unreportedUses; // by network: boosters whose command has not left yet

    // Calls that wait for one kind of news in an answer.
    static inline OwnedCall<> openGiftCall_, topMinerCallback_, callback_, openNYGiftCall_;
    static inline OwnedCall<bool> useViralHelpCall_;
    static inline OwnedCall<const rt::Value&> onJammedCallback_;
};

} // namespace hollyfen
