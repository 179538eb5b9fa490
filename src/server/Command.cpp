#include "server/Command.h"

#include "base/Base64.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/InterimSave.h"
#include "server/SaveRecord.h"
#include "server/ServerLoader.h"
#include "social/PellSocApi.h"

#include <stdexcept>
#include <utility>

namespace hollyfen {
namespace {

constexpr int mostQuestions = 3;
int silentAnswers = 0; // in a row, to the question what the server has

} // namespace

Connection::Command::Command(std::string command, const rt::Value& parameters, Outcome outcome)
    : name(std::move(command)), parameters_(parameters.copy()), outcome_(std::move(outcome)), network_(PellSocApi::network()) {}

void Connection::Command::checkAccount() const {
    if (network_ != PellSocApi::network()) throw std::runtime_error("a command of an account that the player has left");
}

rt::HttpRequest Connection::Command::write() {
    checkAccount();
    const rt::Value save = load();
    // The session may be another player's already, while the network still tells of him: this save must not reach his account.
    const std::string owner = ownerOf(), player = getUserID();
    if (!isGuest() && !owner.empty() && !player.empty() && player != "0" && player != owner)
        throw std::runtime_error("the save of a player who has left");
    if (InterimSave::is(save) && name != COMMAND_AUTH) throw std::runtime_error("the server has not told of this account yet");
    step_ = nextStep(save["lostNetOnSoc"].boolean());
    keptBefore_ = KnownSave::keptIn(save);
    known_ = knownToServer(save);
    if (isGuest() && !known_) throw std::runtime_error("the server has no copy of this guest");
    if (isGuest()) guestAtServer() = {}; // this command changes it
    // Until the answer comes nobody knows whether the server has taken the save, or has given a guest something.
    if (step_ == Step::Bring || isGuest()) keptBefore_.orElse(known_).keepIn(save);
    OneSave::write();
    localAnswersBefore_ = localAnswers;

    const std::string command = step_ == Step::Itself ? name : COMMAND_UP;
    const rt::Value record =
        commandRecord(command, step_ == Step::Itself ? parameters_ : rt::Value(), step_ == Step::Bring ? known_ : KnownSave());
    Log::i("[Connection] sendCommand ::", command, command == name ? "" : "before " + name, network_, record["user_id"].text());
    const std::string json = rt::json::write(record, {.ascii = true}); // names in any script pass the one-byte letters of Base64
    return ServerLoader::createRequest(endpoint(),
                                       {{"data", VersionGame::SECURE ? Base64::Encode(json) : json}, {"command", command}});
}

Connection::Command::Step Connection::Command::nextStep(bool isUnheard) const {
    if (isGuest() || name == COMMAND_AUTH) return Step::Itself;
    if (step_ == Step::None && (isUnheard || isGuestOffered())) return Step::Ask;
    const bool goesFirst = name == COMMAND_QUEST_SAVE; // or the server has a reward's gold, and offers it on another device
    return step_ == Step::Ask && isUnheard && !goesFirst ? Step::Bring : Step::Itself;
}

KnownSave Connection::Command::knownToServer(const rt::Value& save) const {
    if (isGuest()) return keptBefore_ && name == COMMAND_UP ? keptBefore_ : guestAtServer(); // `Upload` asks for what was kept
    const bool hearsAll = step_ == Step::Bring || !save["lostNetOnSoc"].boolean();
    return hearsAll ? KnownSave(save, unreportedUses[network_]) : keptBefore_;
}

bool Connection::Command::read(const std::string& body, int status) {
    checkAccount();
    const std::string text = VersionGame::SECURE ? Base64::Decode(body) : body;
    if (text == "error" && (step_ == Step::Itself || name == COMMAND_UP)) return refuse(), true;
    const rt::Value news = ServerLoader::heard(rt::json::parse(text).value_or(rt::Value()), status);
    if (!news.isRecord()) throw std::runtime_error("not an answer of the game server");
    Log::i("[Connection] answer ::", name, Log::optimize(news));
    if (outcome_.onlyFriends) {
        outcome_.answered(
            SaveRecord::some(news, {"instance", "friends_level", "vip_friends", "collected_friends", "friends_jammed"}));
        return true;
    }

    const OneSave together;
    const bool tellsPlayer = take(news), isUnheard = load()["lostNetOnSoc"].boolean(), isRefused = news["error"].exists();
    // "up" asks by itself, and has ended when nothing is left to be brought.
    if (step_ == Step::Itself || (name == COMMAND_UP && (step_ == Step::Bring || !isUnheard)) || isBlocking(news)) {
        if (isRefused) dropDoubt();
        end([this, &news] { outcome_.answered ? outcome_.answered(news) : void(parseResponse(news)); });
        return true;
    }
    parseResponse(news);
    if (step_ == Step::Ask && !tellsPlayer && isUnheard && (isRefused || !staysSilent()))
        throw std::runtime_error("the server has not told what it has");
    return false;
}

// Leaves in the answer what is right about the player. True when it tells of him at all.
bool Connection::Command::take(rt::Value news) {
    rt::Value save = load();
    const bool isInterim = InterimSave::is(save);
    if (isInterim) known_ = InterimSave::end(save, news);
    const bool isSound = SaveRecord::check(news, isInterim ? rt::Value() : save); // a new account's lists are empty by right
    const bool tellsPlayer = news["user"].has("coins") && news["user"].has("level") && !news["error"].exists();
    const bool hasTaken = step_ == Step::Bring && tellsPlayer && !keptBefore_.fitsBetter(news, known_); // and not its old state
    if (!isInterim) known_ = knownBefore(news, hasTaken);
    if (tellsPlayer) silentAnswers = 0;

    // The answer, with what the device has changed since on top.
    const KnownSave told = known_.after(news);
    const int level = news["user"]["level"].integer(); // without the device's own
    (step_ == Step::Itself ? known_.afterTaking(0, outcome_.booster) : known_).reconcile(news, save);
    const bool tellsAccount = tellsPlayer && known_ && (name == COMMAND_AUTH || step_ == Step::Ask);
    const bool isGuestBrought = tellsAccount && bringGuest(news, level);

    // What has the server still to hear of?
    const KnownSave next = KnownSave(save, unreportedUses[network_]).after(news);
    const bool holdsMore = isGuestBrought || !told.matches(next.record());
    const bool hasHeardAll = tellsPlayer && (!holdsMore || (hasTaken && isSound && localAnswersBefore_ == localAnswers));
    if (isGuestBrought) save.set("lostNetOnSoc", true);
    if (isGuest()) {
        if (tellsPlayer || (!keptBefore_ && !news["error"].exists())) KnownSave::forgetIn(save);
    } else if (hasHeardAll) {
        save.set("lostNetOnSoc", false);
        KnownSave::forgetIn(save);
    } else if (save["lostNetOnSoc"].boolean() && told) {
        told.keepIn(save);
    }
    OneSave::write();
    return tellsPlayer;
}

// What the server had when the request left, as far as the answer shows.
KnownSave Connection::Command::knownBefore(const rt::Value& news, bool hasTaken) const {
    if (isGuest()) return known_.isAheadOf(news, outcome_.price) ? KnownSave() : known_; // it was made from an older copy of his
    if (step_ == Step::Bring && !hasTaken) return news["error"].exists() ? keptBefore_ : keptBefore_.orElse(known_);
    const rt::Value save = load();
    if (known_ || !save["lostNetOnSoc"].boolean()) return known_;
    return KnownSave(save).after(news).orElse(KnownSave(save)).least(); // an older version has kept nothing
}

bool Connection::Command::staysSilent() { return ++silentAnswers >= mostQuestions; }

// Nobody has done what was asked: neither `write` nor `end` leaves a doubt.
void Connection::Command::dropDoubt() {
    if (step_ == Step::Bring || (step_ == Step::Itself && isGuest())) keptBefore_.keepIn(load(network_));
    step_ = Step::None;
}

void Connection::Command::refuse() {
    const OneSave together;
    dropDoubt();
    Log::e("[Connection] the server answered with an error ::", name);
    rt::guarded("refused command", [this] { end(outcome_.refused ? outcome_.refused : outcome_.failed); });
}

void Connection::Command::fail() {
    const OneSave together;
    if (ServerLoader::getInstance().isUnsent()) dropDoubt();
    end(outcome_.failed);
    // The server may have given him something; but not for a login, which only asks.
    if (step_ != Step::None && !isGuest() && name != COMMAND_AUTH) checkSocNetLost(network_);
}

// What the game has answered itself the server may have done as well. A guest is what his device says, unless his copy may hold
// more since an earlier command; an account may have been on another device.
void Connection::Command::end(const std::function<void()>& call) {
    const int answersBefore = localAnswers;
    const rt::Value before = SaveRecord::some(load(network_), {"user", "user_boosters", "levels"}).copy();
    if (call) call();
    const rt::Value save = load(network_);
    const KnownSave kept = KnownSave::keptIn(save);
    if (step_ != Step::Itself || !kept || localAnswers == answersBefore) return;
    if (isGuest() && !keptBefore_) {
        KnownSave::forgetIn(save);
    } else {
        // What this command asks for, and nothing that has come in meanwhile. A purchase that the game has made itself has paid
        // already; a game or a hint that it could not give has not.
        const bool hasPaid = save["user"]["coins"].integer() < before["user"]["coins"].integer();
        const KnownSave taken = known_.afterTaking(hasPaid ? 0 : outcome_.price, outcome_.booster);
        kept.orElse(taken.afterChange(before, save)).keepIn(save);
    }
    OneSave::write();
}

} // namespace hollyfen
