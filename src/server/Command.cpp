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

Connection::Command::Command(std::string command, const rt::Value& parameters, Outcome outcome)
    : name(std::move(command)), parameters_(parameters.copy()), outcome_(std::move(outcome)), network_(PellSocApi::network()) {}

void Connection::Command::checkAccount() const {
    if (network_ != PellSocApi::network()) throw std::runtime_error("a command of an account that the player has left");
}

rt::HttpRequest Connection::Command::write() {
    checkAccount();
    const rt::Value save = load();
    const bool isGuest = PellSocApi::isNO(), isLogin = name == COMMAND_AUTH, isUnheard = save["lostNetOnSoc"].boolean();
    if (InterimSave::is(save) && !isLogin) throw std::runtime_error("the server has not told of this account yet");
    if (step_ == Step::None && (isUnheard || isGuestOffered()) && !isLogin)
        step_ = Step::Ask;
    else
        step_ = step_ == Step::Ask && isUnheard ? Step::Bring : Step::Itself;
    if (step_ == Step::Itself && outcome_.leaves) outcome_.leaves();

    const KnownSave whole(save, unreportedUses[network_]);
    keptBefore_ = KnownSave::keptIn(save);
    if (step_ == Step::Bring) {
        known_ = whole;
        keptBefore_.inDoubt(save).keepIn(save); // until it is answered the server may have taken this or not
    } else {
        known_ = keptBefore_ || isUnheard ? keptBefore_ : isGuest ? std::exchange(guestAtServer(), {}) : whole;
        if (isGuest && !known_) throw std::runtime_error("the server has no copy of this guest");
        if (isGuest) known_.inDoubt(save, outcome_.price).keepIn(save); // until it is answered that copy may hold more
    }
    OneSave::write();
    localAnswersBefore_ = localAnswers;

    const std::string command = step_ == Step::Itself ? name : COMMAND_UP;
    const rt::Value record =
        commandRecord(command, step_ == Step::Itself ? parameters_ : rt::Value(), step_ == Step::Bring ? known_ : KnownSave());
    Log::i("[Connection] sendCommand ::", command, network_, record["user_id"].text());
    const std::string json = rt::json::write(record, {.ascii = true}); // names in any script pass the one-byte letters of Base64
    return ServerLoader::createRequest(endpoint(),
                                       {{"data", VersionGame::SECURE ? Base64::Encode(json) : json}, {"command", command}});
}

bool Connection::Command::read(const std::string& body, int status) {
    checkAccount();
    const std::string text = VersionGame::SECURE ? Base64::Decode(body) : body;
    const bool isOwn = step_ == Step::Itself || (step_ == Step::Bring && name == COMMAND_UP);
    if (text == "error" && isOwn) return refuse(), true;
    const rt::Value news = ServerLoader::heard(rt::json::parse(text).value_or(rt::Value()), status);
    if (!news.isRecord()) throw std::runtime_error("not an answer of the game server");
    Log::i("[Connection] answer ::", name, Log::optimize(news));

    const OneSave together;
    const bool tellsPlayer = take(news);
    if (isOwn || isBlocking(news)) {
        end([this, &news] { outcome_.answered ? outcome_.answered(news) : void(parseResponse(news)); });
        return true;
    }
    if (!tellsPlayer && load()["lostNetOnSoc"].boolean()) throw std::runtime_error("the server has not told what it has");
    parseResponse(news);
    return false;
}

// Leaves in the answer what is right about the player. True when it tells of him at all.
bool Connection::Command::take(rt::Value news) {
    rt::Value save = load();
    const bool interim = InterimSave::is(save), isGuest = PellSocApi::isNO();
    bool isUnheard = save["lostNetOnSoc"].boolean();
    if (interim) known_ = InterimSave::end(save, news);
    if (isGuest && known_.isAheadOf(news, outcome_.price)) known_ = {};         // it was made from an older copy of his
    const bool isSound = SaveRecord::check(news, interim ? rt::Value() : save); // a new account's lists are empty by right
    const bool tellsPlayer = news["user"].has("coins") && news["user"].has("level") && !news["error"].exists();
    if (!known_ && isUnheard && !interim) known_ = KnownSave(save).after(news).inDoubt(save); // an older version has kept nothing
    if (step_ == Step::Bring && !tellsPlayer) known_ = {}; // it may not have looked at what it was brought

    const KnownSave told = known_ ? known_.after(news) : known_;
    known_.reconcile(news, save);
    const bool tellsAccount = tellsPlayer && known_ && (name == COMMAND_AUTH || step_ == Step::Ask);
    if (tellsAccount && bringGuest(news, told.record()["user"]["level"].integer())) save.set("lostNetOnSoc", isUnheard = true);

    const bool hasHeardAll = step_ == Step::Bring && tellsPlayer && isSound && localAnswersBefore_ == localAnswers;
    if (hasHeardAll) save.set("lostNetOnSoc", false);
    if (hasHeardAll || (isGuest && !news["error"].exists() && (tellsPlayer || !keptBefore_)))
        KnownSave::forgetIn(save);
    else if (isUnheard && told)
        told.keepIn(save);
    OneSave::write();
    return tellsPlayer;
}

void Connection::Command::refuse() {
    Log::e("[Connection] the server answered with an error ::", name);
    const auto& call = outcome_.refused ? outcome_.refused : outcome_.failed;
    end([&call] { rt::guarded("refused command", call); });
}

void Connection::Command::fail() {
    const OneSave together;
    if (ServerLoader::getInstance().isUnsent()) { // nobody has heard it: what `write` has left in doubt is none
        const rt::Value save = load(network_);
        if (known_ && (step_ == Step::Bring || network_ == PellSocApi::NO))
            keptBefore_ ? keptBefore_.keepIn(save) : KnownSave::forgetIn(save);
        step_ = Step::None;
    }
    end(outcome_.failed);
}

// What the game has answered itself the server may have done as well. A guest is what his device says, unless his copy may hold
// more since an earlier command; an account may have been on another device.
void Connection::Command::end(const std::function<void()>& call) {
    const int before = localAnswers;
    if (call) call();
    const rt::Value save = load(network_);
    const KnownSave kept = KnownSave::keptIn(save);
    if (step_ != Step::Itself || !kept || localAnswers == before) return;
    if (network_ == PellSocApi::NO && !keptBefore_)
        KnownSave::forgetIn(save);
    else
        kept.inDoubt(save, outcome_.price).keepIn(save);
    OneSave::write();
}

} // namespace hollyfen
