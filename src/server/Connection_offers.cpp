#include "server/Connection.h"

#include "base/log/Log.h"
#include "data/SeedPacksList.h"
#include "map/MainPanelMobile.h"
#include "minesweeper/MinerManager.h"
#include "notices/StartDialogManagerMobile.h"
#include "runtime/data/Guard.h"
#include "server/PlayerSave.h"
#include "server/SaveServerRequest.h"
#include "server/ServerLoader.h"
#include "shop/ActionDialogMobile.h"
#include "shop/BuySeedsPopupMobile.h"
#include "shop/ReturnGoldPopup.h"
#include "shop/ShopDialogMobile.h"
#include "social/PellSocApi.h"

#include <utility>

namespace hollyfen {
namespace {

void updateSalesInShop(const rt::Value& answer) {
    const rt::Value goldSales = answer["coins"], itemSales = answer["booster"];
    // If there are no sales of gold, the server sends an empty list instead of an empty record.
    const bool containsGoldSales = goldSales.isRecord() || goldSales.isList();
    if (containsGoldSales) BuySeedsPopupMobile::setSales(goldSales, answer["coins_time"]);
    if (itemSales.isList()) ShopDialogMobile::setSales(itemSales);
}

// The windows that open by themselves in the menu. They do nothing if the player has already left the menu.
void openMenuWindows() {
    StartDialogManagerMobile::startMainMenuWindows(); // asks the player to install an urgent update, if there is one
    ActionDialogMobile::openIfSalesExist();
}

void onSendCompleteGetStock(const rt::Value& answer) {
    updateSalesInShop(answer);
    if (answer["settings"].exists()) MinerManager::setEnabled(answer["settings"]["miner"].integer() == 1);
    if (auto* const panel = dynamic_cast<MainPanelMobile*>(MainPanel::instance)) panel->updateActionLabels();
    openMenuWindows();
}

bool isValidAmount(const rt::Value& value) { return value.number() >= 1 && value.number() <= PlayerSave::MAX_GOLD; }

// The player can buy packs of gold for real money. Called when the server has sent the current list of these packs. Stores the
// list for the shop.
void onSendCompleteGetLocPacks(const rt::Value& answer) {
    if (!answer.isList()) return;

    // Leave out packs with an invalid amount of gold, because the player could not get this gold after the payment.
    const auto isInvalid = [](const rt::Value& pack) { return !isValidAmount(pack["count"]); };
    rt::Value packs = answer.copy();
    std::erase_if(packs.items(), isInvalid);

    SeedPacksList::updateList(packs);
}

} // namespace

void Connection::requestRefund() {
    SaveServerRequest::logStart(MOBILE_METHOD_MONEY_BACK);
    askSaveServer(MOBILE_METHOD_MONEY_BACK, [](const rt::Value& answer) {
        if (!checkUrgentDialog(answer)) onSendCompleteMoneyBack(answer);
    });
}

// The save server has answered whether the player gets gold back. Shows the amount to the player, and adds it to the player's
// gold.
void Connection::onSendCompleteMoneyBack(const rt::Value& answer) {
    const rt::Value amount = answer["money_back"];
    if (!isValidAmount(amount)) return Log::i("no money refunded");
    refundMoneyAmount = amount.integer();
    Log::i("moneyAmount", refundMoneyAmount);
    rt::runGuarded("notice of a refund", [] { ReturnGoldPopup::getInstance().show(); });
    onUseBtnCallback(); // adds the amount to the player's gold
}

void Connection::getStock() {
    Log::i("MobileNetworkingManager getStock::");
    requestSales();
    requestGoldPacks();
}

void Connection::requestSales() {
    SaveServerRequest::logStart(GET_STOCK);
    askSaveServer(GET_STOCK, [](const rt::Value& answer) {
        if (!checkUrgentDialog(answer)) onSendCompleteGetStock(answer);
    });
}

// Asks the save server which packs of gold the player can buy.
void Connection::requestGoldPacks() {
    SaveServerRequest::logStart(GET_LOC_PACKS);
    if (MOBILE_BACKEND.empty()) return;         // there is no save server
    updateGameServiceId(PellSocApi::network()); // the request contains the player's id at the device's game services
    askSaveServer(GET_LOC_PACKS, onSendCompleteGetLocPacks);
}

// Asks the save server something that does not change the player's save, for example for the current sales. `method` is the name
// of the question. `onAnswer` gets the answer, which can be an error message. It is not called if the request fails.
void Connection::askSaveServer(const std::string& method, void (*onAnswer)(const rt::Value& answer)) {
    if (MOBILE_BACKEND.empty()) return; // there is no save server
    const std::string network = PellSocApi::network();

    // The game sends its requests one after the other, so this request first waits in a queue. The queue calls the three
    // functions below: first `buildRequest`, and then either `answered` or `failed`.

    // Called when it is this request's turn. Creates the request. The server expects a save in each request.
    const auto buildRequest = [method, network] {
        const rt::Value save = load(network);
        return SaveServerRequest{.method = method, .save = save, .gameServiceId = save["gs_uid"].text()}.toHttpRequest();
    };

    // Called when the server has answered. If parseAnswer() throws an exception, `failed` is also called.
    const auto answered = [method, onAnswer](const std::string& text, int status) {
        onAnswer(SaveServerRequest::parseAnswer(method, text, status).content);
    };

    // Called if the request has failed. Writes this to the log, and hides the spinner if the player sees one.
    const auto failed = [] { onSendMobRequestError(SpinnerAction::Hide); };

    // Put the request into the queue. If the queue is cancelled before it is this request's turn, none of the functions is
    // called.
    ServerLoader::getInstance().enqueue(MOBILE_BACKEND, buildRequest, answered, failed, ServerLoader::OnCancel::RemoveSilently);
}

void Connection::onUseBtnCallback() { addGoldToSave(PellSocApi::network(), std::exchange(refundMoneyAmount, 0)); }

} // namespace hollyfen
