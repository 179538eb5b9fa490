#include "server/Command.h"

#include "base/Base64.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/SaveRecord.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "social/PellSocApi.h"

#include <stdexcept>
#include <utility>

namespace hollyfen {
namespace {

constexpr int maxAnswersWithoutPlayerData = 3;
int answersWithoutPlayerData = 0; // number of answers in a row without the player's data

} // namespace

Connection::Command::Command(std::string command, const rt::Value& parameters, CommandOptions outcome)
    : name(std::move(command)), parameters_(parameters.copy()), options_(std::move(outcome)), network_(PellSocApi::network()) {}

void Connection::Command::throwIfAccountChanged() const {
    if (network_ != PellSocApi::network()) throw std::runtime_error("the player has switched to another account");
}

rt::HttpRequest Connection::Command::buildRequest() {
    throwIfAccountChanged();
    const rt::Value save = load();
    // Do not send this save if another player has logged in since the save was opened.
    const std::string owner = saveOwnerId(), player = getUserID();
    if (!isGuest() && !owner.empty() && !player.empty() && player != "0" && player != owner)
        throw std::runtime_error("the save belongs to another player");
    if (TemporarySave::isTemporary(save) && name != COMMAND_AUTH)
        throw std::runtime_error("the server has not sent the data of this account yet");
    step_ = nextStep(save["lostNetOnSoc"].boolean());
    storedServerData_ = KnownServerData::readFrom(save);
    expectedServerData_ = findExpectedServerData(save);
    if (isGuest() && !expectedServerData_)
        throw std::runtime_error("it is unknown what the server's copy of this guest's save contains");
    // The command may change the guest's data on the server. So from now on, it is uncertain which data the server has.
    if (isGuest()) guestSaveOnServer() = {};
    // Until the server answers, it is unknown whether the server still has its old data (`storedServerData_`) or already the
    // uploaded data (`expectedServerData_`). So store both in the save.
    if (step_ == Step::SendSave || isGuest()) storedServerData_.withVersionsOf(expectedServerData_).writeTo(save);
    SaveTransaction::write();
    localChangeCountAtRequest_ = localChangeCount;

    const std::string command = step_ == Step::SendCommand ? name : COMMAND_UP;
    const rt::Value record = commandRecord(command, step_ == Step::SendCommand ? parameters_ : rt::Value(),
                                           step_ == Step::SendSave ? expectedServerData_ : KnownServerData());
    Log::i("[Connection] sendCommand ::", command, command == name ? "" : "before " + name, network_, record["user_id"].text());
    // Replace non-ASCII characters by escape sequences, because `Base64::Encode` keeps only one byte of each character.
    const std::string json = rt::json::write(record, {.asciiOnly = true});
    return ServerLoader::createRequest(commandServerUrl(),
                                       {{"data", VersionGame::SECURE ? Base64::Encode(json) : json}, {"command", command}});
}

Connection::Command::Step Connection::Command::nextStep(bool isUnheard) const {
    if (isGuest() || name == COMMAND_AUTH) return Step::SendCommand;
    if (step_ == Step::None && (isUnheard || isGuestProgressOffered())) return Step::FetchServerData;
    // Quests must reach the server before the save, see `uploadQuestsIfNeeded`.
    const bool goesFirst = name == COMMAND_QUEST_SAVE;
    return step_ == Step::FetchServerData && isUnheard && !goesFirst ? Step::SendSave : Step::SendCommand;
}

KnownServerData Connection::Command::findExpectedServerData(const rt::Value& save) const {
    // For a guest, `storedServerData_` is set only if the answer to an earlier command was lost. The game must then ask the
    // server for the guest's data with the command "up", before it can send other commands.
    if (isGuest()) return storedServerData_ && name == COMMAND_UP ? storedServerData_ : guestSaveOnServer();
    const bool hearsAll = step_ == Step::SendSave || !save["lostNetOnSoc"].boolean();
    return hearsAll ? KnownServerData(save, unreportedBoosterUses[network_]) : storedServerData_;
}

bool Connection::Command::handleAnswer(const std::string& body, int status) {
    throwIfAccountChanged();
    const std::string text = VersionGame::SECURE ? Base64::Decode(body) : body;
    if (text == "error" && (step_ == Step::SendCommand || name == COMMAND_UP)) return onRefused(), true;
    const rt::Value news = ServerLoader::checkedAnswer(rt::json::parse(text).value_or(rt::Value()), status);
    if (!news.isRecord()) throw std::runtime_error("not a valid response from the game server");
    Log::i("[Connection] answer ::", name, Log::shortenedJson(news));
    if (options_.onlyFriendsData) {
        options_.onAnswer(
            SaveRecord::selectMembers(news, {"instance", "friends_level", "vip_friends", "collected_friends", "friends_jammed"}));
        return true;
    }

    const SaveTransaction together;
    const bool tellsPlayer = mergeLocalChangesInto(news), isUnheard = load()["lostNetOnSoc"].boolean(),
               isRefused = news["error"].exists();
    // The steps `FetchServerData` and `SendSave` already send the command "up". So if `name` is "up", the step `SendCommand` is
    // not needed after these steps.
    const bool isUpDone = name == COMMAND_UP && (step_ == Step::SendSave || !isUnheard);
    if (step_ == Step::SendCommand || isUpDone || hasBlockingError(news)) {
        if (isRefused) restoreStoredServerData();
        endWithCallback([this, &news] { options_.onAnswer ? options_.onAnswer(news) : void(parseResponse(news)); });
        return true;
    }
    parseResponse(news);
    if (step_ == Step::FetchServerData && !tellsPlayer && isUnheard && (isRefused || !shouldGiveUpAfterMissingPlayerData()))
        throw std::runtime_error("the response does not contain the data of this account");
    return false;
}

// `news` is the server's answer. Adds to this answer the changes that were made on this device and that the server does not know
// yet. Returns true if the server has sent the player's data.
bool Connection::Command::mergeLocalChangesInto(rt::Value news) {
    rt::Value save = load();
    const bool isInterim = TemporarySave::isTemporary(save);
    if (isInterim) expectedServerData_ = TemporarySave::makePermanent(save, news);
    // Do not pass a temporary save to `removeInvalidMembers`. For a new account, an empty list of levels in the server's answer
    // is correct. But `removeInvalidMembers` would remove this list if the player has already won levels with the temporary save.
    const bool isSound = SaveRecord::removeInvalidMembers(news, isInterim ? rt::Value() : save);
    const bool tellsPlayer = news["user"].has("coins") && news["user"].has("level") && !news["error"].exists();
    // If the answer is more similar to the server's old data than to the uploaded save, the server has not accepted the upload.
    const bool hasTaken = step_ == Step::SendSave && tellsPlayer && !storedServerData_.isCloserTo(news, expectedServerData_);
    if (!isInterim) expectedServerData_ = serverDataBeforeCommand(news, hasTaken);
    if (tellsPlayer) answersWithoutPlayerData = 0;

    const KnownServerData told = expectedServerData_.updatedWith(news);
    const int level = news["user"]["level"].integer(); // the account's level, without the progress made on this device
    (step_ == Step::SendCommand ? expectedServerData_.afterPaying(0, options_.boosterId) : expectedServerData_)
        .addLocalChangesTo(news, save);
    const bool tellsAccount = tellsPlayer && expectedServerData_ && (name == COMMAND_AUTH || step_ == Step::FetchServerData);
    const bool isGuestBrought = tellsAccount && mergeGuestProgress(news, level);

    // Check whether the save contains changes that the server does not know.
    const KnownServerData next = KnownServerData(save, unreportedBoosterUses[network_]).updatedWith(news);
    const bool holdsMore = isGuestBrought || !told.matches(next.certainRecord());
    const bool hasHeardAll =
        tellsPlayer && (!holdsMore || (hasTaken && isSound && localChangeCountAtRequest_ == localChangeCount));
    if (isGuestBrought) save.set("lostNetOnSoc", true);
    if (isGuest()) {
        if (tellsPlayer || (!storedServerData_ && !news["error"].exists())) KnownServerData::removeFrom(save);
    } else if (hasHeardAll) {
        save.set("lostNetOnSoc", false);
        KnownServerData::removeFrom(save);
    } else if (save["lostNetOnSoc"].boolean() && told) {
        told.writeTo(save);
    }
    SaveTransaction::write();
    return tellsPlayer;
}

// Returns the player's data as it was on the server immediately before the command. Empty: this data is unknown.
KnownServerData Connection::Command::serverDataBeforeCommand(const rt::Value& news, bool hasTaken) const {
    // For a guest, `expectedServerData_` is the data that the save server should have. If the server's answer contains less
    // progress, the server has applied the command to older data. The game does not know this older data, so return an empty
    // object.
    if (isGuest()) return expectedServerData_.isAheadOf(news, options_.price) ? KnownServerData() : expectedServerData_;
    if (step_ == Step::SendSave && !hasTaken)
        return news["error"].exists() ? storedServerData_ : storedServerData_.withVersionsOf(expectedServerData_);
    const rt::Value save = load();
    if (expectedServerData_ || !save["lostNetOnSoc"].boolean()) return expectedServerData_;
    // Saves from older versions of the game do not contain a copy of the account's data on the game server. So assume that the
    // server had the lowest possible amounts of gold, lives and boosters. Everything above these amounts counts as won on this
    // device, and is added to the account. So if the assumption is wrong, the player gets too much rather than too little.
    return KnownServerData(save).updatedWith(news).withVersionsOf(KnownServerData(save)).withLowestAmounts();
}

bool Connection::Command::shouldGiveUpAfterMissingPlayerData() {
    return ++answersWithoutPlayerData >= maxAnswersWithoutPlayerData;
}

// Must be called if the server has certainly not carried out the request. Resets the save's member `known_to_server` to the value
// before the request.
void Connection::Command::restoreStoredServerData() {
    if (step_ == Step::SendSave || (step_ == Step::SendCommand && isGuest())) storedServerData_.writeTo(load(network_));
    step_ = Step::None; // tells `endWithCallback` and `onFailed` that the server has not carried out the request
}

void Connection::Command::onRefused() {
    const SaveTransaction together;
    restoreStoredServerData();
    Log::e("[Connection] the server answered with an error ::", name);
    rt::runGuarded("refused command", [this] { endWithCallback(options_.onRefused ? options_.onRefused : options_.onFailed); });
}

void Connection::Command::onFailed() {
    const SaveTransaction together;
    if (ServerLoader::getInstance().isRequestUnsent()) restoreStoredServerData();
    endWithCallback(options_.onFailed);
    // The server may have carried out the command, so the next command must first ask for the server's data. This is not needed
    // after a login, because a login changes nothing on the server.
    if (step_ != Step::None && !isGuest() && name != COMMAND_AUTH) checkSocNetLost(network_);
}

// Calls `call`, one of the command's callbacks. If the game has received no usable answer, this callback may add the command's
// result to the save on this device.
//
// The game then does not know whether the server has carried out the command, too. So this function stores two possible versions
// of the server's data in the save: with the command's result and without it. For a guest, the function does this only if the
// answer to an earlier command was also lost.
void Connection::Command::endWithCallback(const std::function<void()>& call) {
    const int answersBefore = localChangeCount;
    const rt::Value before = SaveRecord::selectMembers(load(network_), {"user", "user_boosters", "levels"}).copy();
    if (call) call();
    const rt::Value save = load(network_);
    const KnownServerData kept = KnownServerData::readFrom(save);
    if (step_ != Step::SendCommand || !kept || localChangeCount == answersBefore) return;
    if (isGuest() && !storedServerData_) {
        // There is no usable answer, but the command's callback has added the command's result to the save on this device. So the
        // next upload may simply replace the guest's save on the server, without asking for the server's data first.
        KnownServerData::removeFrom(save);
    } else {
        // The server may have carried out the command. Calculate the server's data for this case: subtract the command's price
        // and booster, and repeat the changes that the command's callback has made in the save. If these changes already include
        // the price, do not subtract the price twice.
        const bool hasPaid = save["user"]["coins"].integer() < before["user"]["coins"].integer();
        const KnownServerData taken = expectedServerData_.afterPaying(hasPaid ? 0 : options_.price, options_.boosterId);
        // The game does not know whether the server has carried out the command. So store both possible versions of the server's
        // data: before the command (`kept`) and after the command.
        kept.withVersionsOf(taken.withSameChanges(before, save)).writeTo(save);
    }
    SaveTransaction::write();
}

} // namespace hollyfen
