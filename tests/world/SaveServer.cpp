#include "world/SaveServer.h"

#include "runtime/data/Json.h"

namespace world {
namespace {

Response createAnswer(const char* member, Value value) { return Response::withJson(Value::record({{member, std::move(value)}})); }

void copyProgress(Value account, const Value& save) {
    const Value user = save["user"];
    for (const auto& [name, value] : user.members())
        if (name != "user_id") account["user"].set(name, value.copy());
    for (const std::string_view list : {"user_boosters", "levels"}) account.set(list, save[list].copy());
}

// Returns true if the server has a save from another device, and the player has not yet chosen between that save and
// `uploadedSave`. `stored` contains the server's save and the id of the guest who owns it.
bool mustChooseSave(const Value& stored, const Value& uploadedSave, const Fields& form) {
    const Value stamp = stored["save"]["stamp"];
    const bool isFromOtherDevice = stamp.exists(); // uploadFromOtherDevice() adds the stamp
    if (!isFromOtherDevice) return false;
    const bool belongsToOtherGuest = stored.has("guest") && stored["guest"].text() != form["gs_uid"];
    if (belongsToOtherGuest) return false;
    // When the player has chosen, the game uploads a save with the same stamp, or sends the field `rewrite`.
    const bool hasChosen = uploadedSave["stamp"] == stamp || form["rewrite"] == "1";
    return !hasChosen;
}

// Returns the id of the guest's account at the game server. The game can send three ids of the device. The first of them that is
// not missing is also the account's id.
std::string accountIdOfGuest(const Fields& form) {
    const char* const device = form.has("udid") ? "udid" : form.has("advertising_id") ? "advertising_id" : "orvo_id";
    return form[device];
}

// Stores the uploaded save of a guest. If the server has a save from another device, returns that save instead, so that the
// player can choose one of the two.
Response save(World& world, const Fields& form, const Value& uploadedSave) {
    const bool isGuest = uploadedSave["user"]["sn"].text() == "no";
    if (!isGuest) return createAnswer("ok", 1);    // the game server keeps the progress of players who have logged in
    Value stored = world.serverData("guest copy"); // the only save on this server; not a copy, so changes are kept
    const bool mustChoose = mustChooseSave(stored, uploadedSave, form);
    stored.set("guest", form["gs_uid"]); // the server offers this save to no other guest
    if (mustChoose)
        return Response::withJson(
            Value::record({{"rewrite", 1}, {"save", stored["save"]}, {"device_is_tablet", stored["tablet"]}}));
    stored.set("save", uploadedSave);
    copyProgress(account(world, "no", accountIdOfGuest(form)), uploadedSave);
    return createAnswer("ok", 1);
}

// Replaces the account's progress with the guest's progress if the guest has reached a higher level.
Response transferGuestProgress(World& world, const Fields& form, const Value& sent) {
    const Value player = account(world, form["social"], form["user_id"]);
    const bool guestIsFurther = sent["user"]["level"].integer() > player["user"]["level"].integer();
    if (guestIsFurther) copyProgress(player, sent);
    return createAnswer("upgraded", guestIsFurther);
}

// Removes a member from a record and returns its value; absent: there is no such member.
Value take(Value record, std::string_view member) {
    const Value value = record[member];
    record.remove(member);
    return value;
}

// Returns the amount of gold that the player gets back. Each refund is paid only once. SaveServer.h describes where a test stores
// the refunds.
Response refundGold(World& world, const Fields& form, const Value& sent) {
    const std::string network = sent["user"]["sn"].text();
    const bool isGuest = network == "no";
    const Value refund =
        isGuest ? take(world.serverData("refunds"), "guest") : take(account(world, network, form["user_id"]), "refund");
    return refund.isAbsent() ? Response::withJson("none") : createAnswer("money_back", refund);
}

Response answerRequest(World& world, const Request& request) {
    const Fields& form = request.form;
    const std::string method = form["method"];
    if (form["sig"] != md5(method + form["save"] + (form.has("udid") ? form["udid"] : "undefined")))
        return createAnswer("error", "The signature is wrong.");
    const Value sent = parseJson(form["save"]), stock = world.serverData("stock");
    if (method == "save") return save(world, form, sent);
    if (method == "check_upgrade") return transferGuestProgress(world, form, sent);
    if (method == "money_back") return refundGold(world, form, sent);
    if (method == "get_stock") return Response::withJson(stock);
    if (method == "get_loc_packs") return Response::withJson(stock.has("packs") ? stock["packs"] : Value::list());
    return createAnswer("error", "There is no such method.");
}

const Routes routes{{"save", "/mobile", answerRequest, "method"}};

} // namespace

void uploadFromOtherDevice(World& world, const Value& save, bool tablet) {
    const auto locked = world.lock();
    Value stored = world.serverData("guest copy"), copy = save.copy();
    addAmount(stored, "uploads", 1);
    copy.set("stamp", stored["uploads"]);
    stored.remove("guest"); // the owner of the save; the next guest whose game uploads a save becomes the new owner
    stored.set("save", copy);
    stored.set("tablet", tablet ? "1" : "0");
}

Value lastGuestSave(World& world) { return world.serverData("guest copy")["save"]; }

} // namespace world
