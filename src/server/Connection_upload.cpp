#include "server/Connection.h"

#include "app/Display.h"
#include "base/GuiEvent.h"
#include "base/SharedManager.h"
#include "base/TimeoutUtil.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "data/SeedPacksList.h"
#include "map/MainPanelMobile.h"
#include "map/Map.h"
#include "minesweeper/MinerManager.h"
#include "notices/StartDialogManagerMobile.h"
#include "notices/SyncDialog.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Digest.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/Command.h"
#include "server/MobileNetworkingManager.h"
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "shop/ActionDialogMobile.h"
#include "shop/BuySeedsPopupMobile.h"
#include "shop/ReturnGoldPopup.h"
#include "shop/ShopDialogMobile.h"
#include "shop/billing/OrderBook.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <stdexcept>

namespace hollyfen {

// A request to the save server. Also handles the server's answer.
struct Connection::Upload {
    static void send(Upload upload);
    void bindToGameService() const;
    void offerGuestProgress();
    rt::HttpRequest buildRequest();
    void handleAnswer(const std::string& text, int status);
    ServerLoader::FormFields formFields(const rt::Value& save) const;
    void applyAnswer(const std::string& text, int status) const;
    void onSendComplete(const rt::Value& answer) const;
    void onSendMobRequestError() const;
    bool isGuestUpload() const { return method == MOBILE_METHOD_SAVE && saveNetwork == PellSocApi::NO; }

    // The device has one save for each social network and one for the guest. `saveNetwork` selects the save that is sent.
    std::string method, saveNetwork, socialParameter;
    bool force = false;
    // True if the spinner must be hidden when this request ends. False if the next command or the login still needs the spinner.
    bool hidesSpinner = true;
    OneTimeCallback onDone{{}};
    // True: sends a newly created save without any progress instead of the stored save.
    bool sendsNewSave = false;
    // Asks the save server for the guest's data before the upload overwrites this data. Null if the game does not need to ask.
    std::shared_ptr<Command> guestDataCommand;
    KnownServerData sentSave;
};

namespace {

using Networking = MobileNetworkingManager;

constexpr std::size_t maxLoggedLength = 3000;
constexpr int mapUpdateDelay = 30; // frames of 1/30 s
// Name of a member of the guest's save. This member contains the id of the account that may take over the guest's progress. The
// game removes the member as soon as the save server or the game has decided whether this account gets the progress.
constexpr const char* guestProgressReceiverKey = "open_offer";

std::string currentAccountId() { return PellSocApi::network() + "/" + PellSocApi::network_user_id(); }

std::weak_ptr<const void> queuedGuestUpload; // valid while an upload of the guest's save is in the queue
bool hasGuestSentCommand = false;            // true if the guest has sent a command since the last upload

bool isValidAmount(const rt::Value& value) { return value.number() >= 1 && value.number() <= SaveRecord::MAX_GOLD; }

void switchToGuestSave() {
    Connection::clearUserData(PellSocApi::NO);
    if (Connection::IS_QUESTS_ENABLE) Connection::questsSynchronize();
    // If the game was closed before it could report a level win, `applyUnconfirmedChanges` applies this win now. The win can add
    // progress to the quests, so the quests must already be loaded.
    Connection::applyUnconfirmedChanges();
}

// -- conflicts between the save on this device and the save server's copy, which another device has uploaded

void keepDeviceSave() {
    Log::i("onSendComplete:: onDevice1Callback() loc->server");
    Connection::sendSaveToMobServer(true, {}, Connection::MOBILE_METHOD_SAVE, {}, PellSocApi::NO);
}

void takeServerSave(rt::Value copy) {
    Log::i("onSendComplete:: onDevice2Callback() server->loc");
    const Connection::SaveTransaction together;
    const rt::Value here = Connection::load(PellSocApi::NO);
    // Keep `gs_uid`, the id of the guest to whom this save belongs. With a different id, the next upload would treat the save as
    // another guest's save.
    copy.set("gs_uid", here["gs_uid"]);
    copy.set(guestProgressReceiverKey, here[std::string_view(guestProgressReceiverKey)]);
    // Keep the id of the account to which the guest has logged in. Without this id, the next account would get the guest's
    // progress too.
    if (here["user"]["uid"].exists()) copy["user"].set("uid", here["user"]["uid"]);
    Connection::replaceSave(copy, PellSocApi::NO);
    if (!PellSocApi::isNO()) return;
    switchToGuestSave();
    if (!Map::hasInited) return;
    TimeoutUtil::callAfterFrames(rt::permanentOwner(), mapUpdateDelay, [] {
        Display::dispEvent(GuiEvent::UPDATE_MAP, rt::Value::record({{"updateMap", true}}));
        Display::dispEvent(GuiEvent::UI_UPDATE_USER);
    });
}

void offerSaveChoice(const rt::Value& answer) {
    Log::w("onSendComplete:: !!!rewrite!!!");
    const rt::Value copy =
        answer["save"].isText() ? rt::json::parse(answer["save"].text()).value_or(rt::Value()) : answer["save"];
    if (!SaveRecord::isComplete(copy)) return Log::w("onSendComplete:: the server's copy of the save is invalid");
    if (const std::string owner = copy["user"]["sn"].text(); !owner.empty() && owner != PellSocApi::NO) {
        Log::w("onSendComplete:: Save is from SOC!!! It's bad... u_u  r.save.user.sn=" + owner);
        return keepDeviceSave();
    }
    SyncDialog::onDevice1Callback = keepDeviceSave;
    SyncDialog::onDevice2Callback = [copy] { takeServerSave(copy); };
    SyncDialog::rewriteFromServer = rt::Value::record({{"save", copy}, {"device_is_tablet", answer["device_is_tablet"]}});
    if (!Networking::isPlaying() && !Connection::passingToMapScreen) SyncDialog::checkRewriteFromServer();
}

// -- answers about refunds, sales and gold packs

void onSendCompleteMoneyBack(const rt::Value& answer) {
    if (!isValidAmount(answer["money_back"])) return Log::i("no money refunded");
    Connection::refundMoneyAmount = answer["money_back"].integer();
    Log::i("moneyAmount", Connection::refundMoneyAmount);
    rt::runGuarded("notice of a refund", [] { ReturnGoldPopup::getInstance().show(); });
    Connection::onUseBtnCallback();
}

void onSendCompleteGetStock(const rt::Value& answer) {
    // The server sends an empty list instead of an empty record.
    if (const rt::Value coins = answer["coins"]; coins.isRecord() || coins.isList())
        BuySeedsPopupMobile::setSales(coins, answer["coins_time"]);
    if (answer["booster"].isList()) ShopDialogMobile::setSales(answer["booster"]);
    if (answer["settings"].exists()) MinerManager::setEnabled(answer["settings"]["miner"].integer() == 1);
    if (auto* const panel = dynamic_cast<MainPanelMobile*>(MainPanel::instance)) panel->updateActionLabels();
    StartDialogManagerMobile::startMainMenuWindows();
    ActionDialogMobile::openIfSalesExist();
}

// Removes packs with an invalid amount of gold, because they could not be credited after the payment.
void onSendCompleteGetLocPacks(rt::Value answer) {
    if (!answer.isList()) return;
    std::erase_if(answer.items(), [](const rt::Value& pack) { return !isValidAmount(pack["count"]); });
    SeedPacksList::updateList(answer);
}

} // namespace

// -- the request

void Connection::sendSaveToMobServer(bool force, const std::string& social, const std::string& method, OwnedCallback<> callback,
                                     const std::string& saveName) {
    Upload::send({.method = method,
                  .saveNetwork = saveName.empty() ? PellSocApi::network() : saveName,
                  .socialParameter = social,
                  .force = force,
                  .hidesSpinner = method != MOBILE_METHOD_CHECK_UPGRADE,
                  .onDone = OneTimeCallback(callback)});
}

void Connection::Upload::send(Upload upload) {
    Log::i("[Connection] sendSaveToMobServer ::", upload.method, "force", upload.force);
    const bool upgrade = upload.method == MOBILE_METHOD_CHECK_UPGRADE;
    // `offerGuestProgress` stores which account may take over the guest's progress. Call this function even if there is no save
    // server: the game itself then decides whether the account gets the progress, see `mergeGuestProgress`.
    if (upgrade) upload.offerGuestProgress();
    if (MOBILE_BACKEND.empty() || (upload.method == MOBILE_METHOD_SAVE && TemporarySave::isTemporary(load(upload.saveNetwork))))
        return upload.onDone();
    if (upload.method != MOBILE_METHOD_MONEY_BACK && upload.method != GET_STOCK) upload.bindToGameService();

    const auto way = std::make_shared<Upload>(std::move(upload));
    if (way->isGuestUpload()) {
        queuedGuestUpload = way;
        hasGuestSentCommand = false;
    }
    ServerLoader::getInstance().enqueue(
        MOBILE_BACKEND, [way] { return way->buildRequest(); },
        [way](const std::string& text, int status) { way->handleAnswer(text, status); }, [way] { way->onSendMobRequestError(); },
        upgrade ? ServerLoader::OnCancel::CallErrorHandler : ServerLoader::OnCancel::RemoveSilently);
}

rt::HttpRequest Connection::Upload::buildRequest() {
    // If the answer to an earlier command was lost, the guest's save on the server may contain changes that are missing in the
    // save on this device. So ask for the server's data before the upload overwrites it.
    if (isGuestUpload() && PellSocApi::isNO() && KnownServerData::readFrom(load(saveNetwork))) {
        guestDataCommand = std::make_shared<Command>(COMMAND_UP);
        return guestDataCommand->buildRequest();
    }
    // The upload replaces the guest's save on the server. So delete what the game has stored about the server's old save.
    if (isGuestUpload()) KnownServerData::removeFrom(load(saveNetwork));
    const rt::Value save = sendsNewSave ? createNewSave() : load(saveNetwork).copy();
    // The save may also contain a copy of the server's last known data. The server does not need this copy.
    KnownServerData::removeFrom(save);
    sentSave = KnownServerData(save);
    return ServerLoader::createRequest(MOBILE_BACKEND, formFields(save));
}

void Connection::Upload::handleAnswer(const std::string& text, int status) {
    if (!guestDataCommand) return applyAnswer(text, status);
    std::exchange(guestDataCommand, {})->handleAnswer(text, status);
    const rt::Value save = load(saveNetwork);
    if (KnownServerData::readFrom(save) && !Command::shouldGiveUpAfterMissingPlayerData())
        throw std::runtime_error("the response does not contain the guest's data");
    KnownServerData::removeFrom(save);
    ServerLoader::getInstance().repeatRequest();
}

// Assigns the save to the account with which the player has signed in to the device's game services. If the guest's save already
// belongs to a different account, opens the save of the signed-in account instead.
void Connection::Upload::bindToGameService() const {
    const std::string account = Networking::gameService ? Networking::gameService->playerId : "";
    const std::string bound = load(saveNetwork)["gs_uid"].text();
    const bool isAnother = !bound.empty() && saveNetwork == PellSocApi::NO;
    // During a level, do not switch to another guest, because the level belongs to the current guest.
    if (account.empty() || account == bound || (isAnother && Networking::isPlaying())) return;
    isAnother ? Log::w("GS new gsuid! old:" + bound, "new:" + account) : Log::i("GS pryvyazka:", account);
    if (saveNetwork != PellSocApi::NO) return void(Connection::save(rt::Value::record({{"gs_uid", account}}), saveNetwork));
    openOrClaimSaveOf(account, saveNetwork);
    if (!isAnother || !PellSocApi::isNO()) return;
    switchToGuestSave();
    getStock(); // loads the special offers for the new guest
}

void Connection::bindGuestToGameService() { Upload{.saveNetwork = PellSocApi::NO}.bindToGameService(); }

// Only the first account to which the guest logs in can get the guest's progress. For all later accounts, a new save without
// progress is sent.
void Connection::Upload::offerGuestProgress() {
    bindToGameService();
    rt::Value guest = load(saveNetwork), user = guest["user"];
    const bool isFirst = user["uid"].text().empty();
    // If the player is still logged in from an earlier run of the game, and the account's progress was already loaded, do not
    // send the guest's progress. It could replace the account's progress on the save server.
    sendsNewSave = !isFirst || (!Networking::hasSwitchedNetwork && !TemporarySave::isTemporary(load()));
    if (isFirst && sendsNewSave) return;
    if (const std::string account = PellSocApi::network_user_id(); !account.empty()) {
        if (isFirst) {
            guest.set(guestProgressReceiverKey, currentAccountId());
            OrderBook::reassignOrders({saveNetwork, saveOwnerId(saveNetwork)}, {PellSocApi::network(), account});
        }
        user.set("uid", account);
    }
    Connection::save(guest, saveNetwork);
}

// This function is called before each command. So it does not use `load`, which would write the guest's save to disk each
// time.
bool Connection::isGuestProgressOffered() {
    return SharedManager::getStoreData(std::string("as/") + PellSocApi::NO)[std::string_view(guestProgressReceiverKey)].text() ==
           currentAccountId();
}

bool Connection::mergeGuestProgress(rt::Value account, int level) {
    if (!isGuestProgressOffered()) return false;
    rt::Value guest = load(PellSocApi::NO), his = guest["user"], beginner = createNewSave(), user = beginner["user"];
    guest.remove(guestProgressReceiverKey);
    if (his["level"].integer() <= level) return false;
    // If the answer lacks one of these lists, use the list from the account's save on this device.
    for (const std::string_view list : {"user_boosters", "levels"})
        if (!account.has(list)) account.set(list, load()[list].copy());
    if (rt::Value told = account["user"]; !told.has("max_life")) told.set("max_life", load()["user"]["max_life"]);
    // `beginner` is the save of a new player. `addLocalChangesTo` compares the guest's save with `beginner`, and adds the
    // difference to the account. But the guest's lives must not be added. So give `beginner` the same number of lives as the
    // guest.
    //
    // A new player can have at most 5 lives. If the guest has more lives, because of the amulet of life, `addLocalChangesTo` adds
    // the additional lives to the account.
    for (const std::string_view member : {"life", "life_time"}) user.set(member, his[member]);
    // The guest has received free boosters for some levels, and the account must get these boosters too. So give `beginner` the
    // guest's level. With a lower level, `addLocalChangesTo` would leave out the boosters for levels that the account has also
    // reached.
    user.set("level", his["level"]);
    user.set("coins", std::min(user["coins"].integer(), his["coins"].integer()));
    KnownServerData(beginner).addLocalChangesTo(account, guest);
    account["user"].set("level", std::max(account["user"]["level"].integer(), his["level"].integer()));
    mergeGuestQuests(account);
    return true;
}

ServerLoader::FormFields Connection::Upload::formFields(const rt::Value& save) const {
    const bool upgrade = method == MOBILE_METHOD_CHECK_UPGRADE;
    rt::Value form = rt::Value::record({{"method", method},
                                        {"command", method},
                                        {"save", rt::json::write(save)},
                                        {"mob_version", VersionGame::getVersion()},
                                        {"isint", 1},
                                        {"user_id", getUserID()}});
    if (!socialParameter.empty()) form.set("social", socialParameter);
    if (force) form.set("rewrite", 1);
    form.set(upgrade ? "from_gs" : "gs_uid", load(saveNetwork)["gs_uid"].text());
    form.set("device_is_tablet", Networking::device_is_tablet);
    form.set("device_name", Networking::device_name);
    setIDs(form);
    form.set("mob_platform", "android");
    // The server expects a hash that is computed without a secret key.
    form.set("sig", rt::md5(method + form["save"].text() + form["udid"].text("undefined")));
    if ((upgrade || method == MOBILE_METHOD_SAVE) && !PellSocApi::isNO())
        form.set("third_party_id", PellSocApi::KT_network_user_id());

    ServerLoader::FormFields fields;
    for (const auto& [name, value] : form.members()) fields.emplace_back(name, value.text());
    return fields;
}

// -- the answer

void Connection::Upload::applyAnswer(const std::string& text, int status) const {
    Log::i("[Connection] save server ::", method, text.substr(0, maxLoggedLength));
    const std::optional<rt::Value> parsed = rt::json::parse(text);
    if (!parsed) Log::w("[Connection] save server :: parse error");
    const rt::Value answer = ServerLoader::checkedAnswer(parsed.value_or(rt::Value()), status);
    const bool heard = answer.isRecord() && !answer["error"].exists() && SaveRecord::removeInvalidMembers(answer.copy());
    if (isGuestUpload()) guestSaveOnServer() = heard && answer["rewrite"].integer() != 1 ? sentSave : KnownServerData();
    if (method == MOBILE_METHOD_CHECK_UPGRADE && heard && !sendsNewSave && isGuestProgressOffered()) {
        load(saveNetwork).remove(guestProgressReceiverKey);
        SaveTransaction::write();
    }
    if (method == GET_LOC_PACKS) return onSendCompleteGetLocPacks(answer);
    if (force || checkUrgentDialog(answer)) return;
    if (method == MOBILE_METHOD_MONEY_BACK) return onSendCompleteMoneyBack(answer);
    if (method == GET_STOCK) return onSendCompleteGetStock(answer);
    onSendComplete(answer);
}

void Connection::Upload::onSendComplete(const rt::Value& answer) const {
    onDone();
    if (answer["rewrite"].integer() == 1 && !SyncDialog::isSync && PellSocApi::isNO()) offerSaveChoice(answer);
    Log::i("Try SendAdLinkData 1");
    sendAdLinkData();
    if (hidesSpinner) LevelLoadingPanel::getInstance().hideWithoutCook();
}

void Connection::Upload::onSendMobRequestError() const {
    Log::w("[Connection] onSendMobRequestError!");
    if (isGuestUpload()) guestSaveOnServer() = {};
    if (hidesSpinner) LevelLoadingPanel::getInstance().hideWithoutCook(true);
    onDone();
}

// -- the server's copy of the guest's save

KnownServerData& Connection::guestSaveOnServer() {
    static KnownServerData copy;
    return copy;
}

void Connection::uploadGuestSave(const std::string& network) {
    if (network == PellSocApi::NO && PellSocApi::isNO()) sendSaveToMobServer();
}

// After each command of a guest, the guest's save on the server may differ from the save on this device. So the game uploads the
// save again before the next command.
void Connection::uploadGuestSaveIfOutdated() {
    if (hasGuestSentCommand || (queuedGuestUpload.expired() && !guestSaveOnServer().matches(load())))
        Upload::send({.method = MOBILE_METHOD_SAVE, .saveNetwork = PellSocApi::NO, .hidesSpinner = false});
    hasGuestSentCommand = true;
}

void Connection::getStock() {
    Log::i("MobileNetworkingManager getStock::");
    for (const char* const method : {GET_STOCK, GET_LOC_PACKS}) sendSaveToMobServer(false, {}, method);
}

void Connection::onUseBtnCallback() { changeGold(PellSocApi::network(), std::exchange(refundMoneyAmount, 0)); }

int Connection::countBoosters(const rt::Value& list) {
    int count = 0;
    for (const rt::Value& entry : list.items()) count += entry["count"].integer();
    return count;
}

// Must be called after the player's data was loaded from the current save, because the player's level decides which quests start
// and end.
void Connection::questsSynchronize() { questStorage().syncWithCurrentSave(); }

} // namespace hollyfen
