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

// Returns true if the player must first choose between the uploaded save and a save from another device. `stored` is the last
// save of a guest, with the guest's id as `guest`.
bool mustChooseSave(const Value& stored, const Fields& form, const Value& sent) {
    const Value stamp = stored["save"]["stamp"]; // only a save from another device has a stamp
    if (!stamp.exists()) return false;
    // uploadFromOtherDevice() stores a save without a guest's id. The save then belongs to the next guest who uploads one.
    const bool belongsToOtherGuest = stored.has("guest") && stored["guest"].text() != form["gs_uid"];
    if (belongsToOtherGuest) return false;
    // When the player has chosen, the game sends the stamp or the field `rewrite`.
    const bool hasChosen = sent["stamp"] == stamp || form["rewrite"] == "1";
    return !hasChosen;
}

// Stores the uploaded save. If the server has a save from another device, returns that save instead, so that the player can
// choose one of the two.
Response save(World& world, const Fields& form, const Value& sent) {
    // This server does not store the saves of players who have logged in to a social network. The game server keeps their
    // progress.
    if (sent["user"]["sn"].text() != "no") return createAnswer("ok", 1);
    Value stored = world.serverData("guest copy");
    const bool mustChoose = mustChooseSave(stored, form, sent);
    stored.set("guest", form["gs_uid"]);
    if (mustChoose)
        return Response::withJson(
            Value::record({{"rewrite", 1}, {"save", stored["save"]}, {"device_is_tablet", stored["tablet"]}}));
    stored.set("save", sent);
    const char* const device = form.has("udid") ? "udid" : form.has("advertising_id") ? "advertising_id" : "orvo_id";
    copyProgress(account(world, "no", form[device]), sent); // the game server uses this account for the guest's commands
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
    stored.remove("guest"); // the save then belongs to the next guest who uploads one, see save()
    stored.set("save", copy);
    stored.set("tablet", tablet ? "1" : "0");
}

Value lastGuestSave(World& world) { return world.serverData("guest copy")["save"]; }

} // namespace world
