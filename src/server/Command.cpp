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
int silentAnswers = 0; // number of answers in a row without the player's data

} // namespace

Connection::Command::Command(std::string command, const rt::Value& parameters, Outcome outcome)
    : name(std::move(command)), parameters_(parameters.copy()), outcome_(std::move(outcome)), network_(PellSocApi::network()) {}

void Connection::Command::checkAccount() const {
    if (network_ != PellSocApi::network()) throw std::runtime_error("the player has switched to another account");
}

rt::HttpRequest Connection::Command::write() {
    checkAccount();
    const rt::Value save = load();
    // Another player may have logged in since the save was opened. This save must not be sent to that player's account.
    const std::string owner = ownerOf(), player = getUserID();
    if (!isGuest() && !owner.empty() && !player.empty() && player != "0" && player != owner)
        throw std::runtime_error("the save belongs to another player");
    if (InterimSave::is(save) && name != COMMAND_AUTH)
        throw std::runtime_error("the server has not sent the data of this account yet");
    step_ = nextStep(save["lostNetOnSoc"].boolean());
    keptBefore_ = KnownSave::keptIn(save);
    known_ = knownToServer(save);
    if (isGuest() && !known_) throw std::runtime_error("it is unknown what the server's copy of this guest's save contains");
    if (isGuest()) guestAtServer() = {}; // the command will change the server's copy of the save
    // Until the answer arrives, it is unknown whether the server has carried out the request. So the save must contain all
    // possible states of the server: the earlier ones and `known_`.
    if (step_ == Step::Bring || isGuest()) keptBefore_.orElse(known_).keepIn(save);
    OneSave::write();
    localAnswersBefore_ = localAnswers;

    const std::string command = step_ == Step::Itself ? name : COMMAND_UP;
    const rt::Value record =
        commandRecord(command, step_ == Step::Itself ? parameters_ : rt::Value(), step_ == Step::Bring ? known_ : KnownSave());
    Log::i("[Connection] sendCommand ::", command, command == name ? "" : "before " + name, network_, record["user_id"].text());
    // Replace non-ASCII characters by escape sequences, because `Base64::Encode` keeps only one byte of each character.
    const std::string json = rt::json::write(record, {.ascii = true});
    return ServerLoader::createRequest(endpoint(),
                                       {{"data", VersionGame::SECURE ? Base64::Encode(json) : json}, {"command", command}});
}

Connection::Command::Step Connection::Command::nextStep(bool isUnheard) const {
    if (isGuest() || name == COMMAND_AUTH) return Step::Itself;
    if (step_ == Step::None && (isUnheard || isGuestOffered())) return Step::Ask;
    // Send quests before the save. Otherwise the server would get the gold of a reward, but not the completed quest, and another
    // device would offer the same reward again.
    const bool goesFirst = name == COMMAND_QUEST_SAVE;
    return step_ == Step::Ask && isUnheard && !goesFirst ? Step::Bring : Step::Itself;
}

KnownSave Connection::Command::knownToServer(const rt::Value& save) const {
    // `Upload` sends the command "up" to find out which of the stored states the server has.
    if (isGuest()) return keptBefore_ && name == COMMAND_UP ? keptBefore_ : guestAtServer();
    const bool hearsAll = step_ == Step::Bring || !save["lostNetOnSoc"].boolean();
    return hearsAll ? KnownSave(save, unreportedUses[network_]) : keptBefore_;
}

bool Connection::Command::read(const std::string& body, int status) {
    checkAccount();
    const std::string text = VersionGame::SECURE ? Base64::Decode(body) : body;
    if (text == "error" && (step_ == Step::Itself || name == COMMAND_UP)) return refuse(), true;
    const rt::Value news = ServerLoader::heard(rt::json::parse(text).value_or(rt::Value()), status);
    if (!news.isRecord()) throw std::runtime_error("not a valid response from the game server");
    Log::i("[Connection] answer ::", name, Log::optimize(news));
    if (outcome_.onlyFriends) {
        outcome_.answered(
            SaveRecord::some(news, {"instance", "friends_level", "vip_friends", "collected_friends", "friends_jammed"}));
        return true;
    }

    const OneSave together;
    const bool tellsPlayer = take(news), isUnheard = load()["lostNetOnSoc"].boolean(), isRefused = news["error"].exists();
    // If the command is "up", the steps Ask and Bring have already sent it. So the command ends after Bring, or after Ask if the
    // server then knows the whole save.
    if (step_ == Step::Itself || (name == COMMAND_UP && (step_ == Step::Bring || !isUnheard)) || isBlocking(news)) {
        if (isRefused) dropDoubt();
        end([this, &news] { outcome_.answered ? outcome_.answered(news) : void(parseResponse(news)); });
        return true;
    }
    parseResponse(news);
    if (step_ == Step::Ask && !tellsPlayer && isUnheard && (isRefused || !staysSilent()))
        throw std::runtime_error("the response does not contain the data of this account");
    return false;
}

// Adds to `news`, the server's answer, all changes that were made on this device since the request was sent. Also updates the
// members of the save that store what the server knows. Returns true if the answer contains the player's data.
bool Connection::Command::take(rt::Value news) {
    rt::Value save = load();
    const bool isInterim = InterimSave::is(save);
    if (isInterim) known_ = InterimSave::end(save, news);
    // An empty list in the answer must not replace a list with content. But if the save is temporary, accept empty lists, because
    // the account may be new.
    const bool isSound = SaveRecord::check(news, isInterim ? rt::Value() : save);
    const bool tellsPlayer = news["user"].has("coins") && news["user"].has("level") && !news["error"].exists();
    // If the answer matches the server's old state better than the save that was sent, the server has not accepted this save.
    const bool hasTaken = step_ == Step::Bring && tellsPlayer && !keptBefore_.fitsBetter(news, known_);
    if (!isInterim) known_ = knownBefore(news, hasTaken);
    if (tellsPlayer) silentAnswers = 0;

    const KnownSave told = known_.after(news);
    const int level = news["user"]["level"].integer(); // the account's level, without the progress made on this device
    (step_ == Step::Itself ? known_.afterTaking(0, outcome_.booster) : known_).reconcile(news, save);
    const bool tellsAccount = tellsPlayer && known_ && (name == COMMAND_AUTH || step_ == Step::Ask);
    const bool isGuestBrought = tellsAccount && bringGuest(news, level);

    // Check whether the save contains changes that the server does not know.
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

// Returns the state that the server had just before it carried out the command. If the answer does not show which state this was,
// returns several possible states, or an empty object.
KnownSave Connection::Command::knownBefore(const rt::Value& news, bool hasTaken) const {
    // If the answer contains less progress than the server's last known copy of the guest's save, the server has used an older
    // copy, and the state of that copy is unknown.
    if (isGuest()) return known_.isAheadOf(news, outcome_.price) ? KnownSave() : known_;
    if (step_ == Step::Bring && !hasTaken) return news["error"].exists() ? keptBefore_ : keptBefore_.orElse(known_);
    const rt::Value save = load();
    if (known_ || !save["lostNetOnSoc"].boolean()) return known_;
    // An older version of the game did not store what the server knows. For each number, use the lower one of the save and the
    // answer, so that the player does not lose anything.
    return KnownSave(save).after(news).orElse(KnownSave(save)).least();
}

bool Connection::Command::staysSilent() { return ++silentAnswers >= mostQuestions; }

// Called if the server has certainly not carried out the request. Removes the possible states that `write` has added to the save,
// and prevents `end` from adding more.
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
    // The server may have carried out the command although its answer was lost. So the next command must first ask the server for
    // its data. This is not necessary after a login, because a login changes nothing on the server.
    if (step_ != Step::None && !isGuest() && name != COMMAND_AUTH) checkSocNetLost(network_);
}

// Calls `call`, which is one of the command's callbacks. If the callback changes the save in place of the server, the server may
// have made the same change. So the save must then store both possible states of the server: with the change and without it. For
// a guest, this is necessary only if an earlier command was not answered either. Otherwise the next upload of the guest's save
// replaces the server's copy.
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
        // Add the state that the server has if it has carried out the command: its old state plus the changes that the callback
        // has made. If the callback has taken the price from the player's gold, these changes include the price. Otherwise the
        // price is subtracted here, for example for a hint in the mini-game, which cannot be bought without the server.
        const bool hasPaid = save["user"]["coins"].integer() < before["user"]["coins"].integer();
        const KnownSave taken = known_.afterTaking(hasPaid ? 0 : outcome_.price, outcome_.booster);
        kept.orElse(taken.afterChange(before, save)).keepIn(save);
    }
    OneSave::write();
}

} // namespace hollyfen
