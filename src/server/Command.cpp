#include "server/Command.h"

#include "base/Base64.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/AccountCommand.h"
#include "server/GuestCommand.h"
#include "server/PlayerSave.h"
#include "server/ServerLoader.h"
#include "server/TemporarySave.h"
#include "social/PellSocApi.h"

#include <stdexcept>
#include <utility>

namespace hollyfen {
namespace {

// Returns only the data about the player's friends. Also keeps `instance`, a number that the next command must send back.
rt::Value selectFriendsData(const rt::Value& answer) {
    return PlayerSave::selectMembers(answer, {"instance", "friends_level", "vip_friends", "collected_friends", "friends_jammed"});
}

} // namespace

std::shared_ptr<Connection::Command> Connection::Command::create(const std::string& name, const rt::Value& parameters,
                                                                 CommandOptions options) {
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) return std::make_shared<GuestCommand>(name, parameters, std::move(options));
    return std::make_shared<AccountCommand>(name, parameters, std::move(options));
}

// Adds the command to the queue of requests, which are sent to the server one after the other.
void Connection::Command::enqueue(const std::shared_ptr<Command>& command) {
    // The queue calls these functions later. They keep the command alive until it has ended.
    const auto buildRequest = [command] { return command->buildRequest(); }; // when it is the command's turn
    const auto answered = [command](const std::string& body, int status) { command->handleAnswer(body, status); };
    const auto failed = [command] { command->onFailed(); };
    const auto sent = [command] { command->onSent(); };

    // The queue is cancelled if, for example, the player logs out. Some commands have a callback for failures. It must then be
    // called, because otherwise a purchase or a win could be lost.
    const bool hasFailureCallback = bool(command->options_.onFailed);
    const auto onCancel = hasFailureCallback ? ServerLoader::OnCancel::CallErrorHandler : ServerLoader::OnCancel::RemoveSilently;

    ServerLoader::getInstance().enqueue(commandServerUrl(), buildRequest, answered, failed, onCancel, sent);
}

Connection::Command::Command(std::string name, const rt::Value& parameters, CommandOptions options)
    : name_(std::move(name)), parameters_(parameters.copy()), options_(std::move(options)),
      usedBooster_(name_ == COMMAND_UPDATE_BOOSTER ? parameters_["booster_id"].integer() : 0),
      socialNetwork_(PellSocApi::network()) {
    if (!options_.onAnswer) options_.onAnswer = [](const rt::Value& answer) { parseResponse(answer); };
}

// -- the request

rt::HttpRequest Connection::Command::buildRequest() {
    throwIfAccountChanged();
    const rt::Value save = load();
    throwIfSaveMustNotBeSent(save);
    return createNextRequest(save);
}

void Connection::Command::throwIfAccountChanged() const {
    if (socialNetwork_ != PellSocApi::network()) throw std::runtime_error("the player has switched to another account");
}

// Called before each request of a command. Throws an exception if the server could store wrong progress for the player. The
// command then fails.
void Connection::Command::throwIfSaveMustNotBeSent(const rt::Value& save) const {
    // Another player may have logged in since the save was opened.
    const std::string owner = save["user"]["uid"].text(), player = getUserID();
    const bool isLoggedIn = !player.empty() && player != "0";
    if (isLoggedIn && !owner.empty() && owner != player) throw std::runtime_error("the save belongs to another player");

    // After the first login on a device, the player has a temporary save until the server has sent the account's progress. Until
    // then, only the login itself may be sent, because its answer contains this progress.
    if (TemporarySave::isTemporary(save) && name_ != COMMAND_AUTH)
        throw std::runtime_error("the server has not sent the data of this account yet");
}

// Creates one of the requests for this command. For example, the command "buy_booster" can take two requests: first "up", which
// exchanges the player's data with the server, and then "buy_booster" itself. `requestName` says which of them to create.
rt::HttpRequest Connection::Command::createHttpRequest(const std::string& requestName, const rt::Value& parameters,
                                                       const rt::Value& saveToUpload) const {
    const rt::Value record = commandRecord(requestName, parameters, saveToUpload); // everything that the server needs to know

    // Write to the log what is sent, and for which command.
    const bool isPreparation = requestName != name_;
    const std::string purpose = isPreparation ? "before " + name_ : ""; // for example "before buy_booster"
    Log::i("[Connection] sendCommand ::", requestName, purpose, socialNetwork_, record["user_id"].text());

    // Convert the data to JSON. Replace non-ASCII characters by escape sequences, because `Base64::Encode` keeps only one byte of
    // each character.
    const std::string json = rt::json::write(record, {.asciiOnly = true});
    return ServerLoader::createRequest(commandServerUrl(),
                                       {{"data", VersionGame::SECURE ? Base64::Encode(json) : json}, {"command", requestName}});
}

// -- the answer

// Called when the server has answered one of the command's requests. Reads the answer, and writes the player's new data into the
// save. If this function throws an exception, the command fails.
void Connection::Command::handleAnswer(const std::string& body, int status) {
    throwIfAccountChanged(); // the answer belongs to the account that has sent the command

    // Decode the answer. The server refuses a command with the single word "error".
    const std::string text = VersionGame::SECURE ? Base64::Decode(body) : body;
    if (hasServerRefusedCommand(text)) return onRefused();

    // All other answers are records in the format JSON. `status` is the HTTP status.
    const rt::Value answer = ServerLoader::checkedAnswer(rt::json::parse(text).value_or(rt::Value()), status);
    if (!answer.isRecord()) throw std::runtime_error("not a valid response from the game server");
    Log::i("[Connection] answer ::", name_, Log::shortenedJson(answer));

    // Some commands only ask for data about friends. Ignore the rest of the answer, because it could disturb a running level.
    if (options_.onlyFriendsData) return options_.onAnswer(selectFriendsData(answer));

    const SaveTransaction together; // writes all changes of the save to the disk at the end of this function
    applyAnswer(answer);
}

// The server refuses a request with the single word "error". But before a command, for example a purchase, the game may have to
// upload the save. If the server refuses only this upload, it has not refused the command, and the function returns false.
bool Connection::Command::hasServerRefusedCommand(const std::string& answer) const {
    const bool isUploadCommand = name_ == COMMAND_UP; // the upload is then the command itself
    const bool wasCommandSent = mayHaveBeenExecuted() || isUploadCommand;
    return answer == "error" && wasCommandSent;
}

bool Connection::Command::containsPlayerData(const rt::Value& answer) {
    return answer["user"].has("coins") && answer["user"].has("level") && !answer["error"].exists();
}

void Connection::Command::throwIfServerMayHavePlayerData(const char* reason) {
    ++answersWithoutPlayerData_; // an answer with the player's data sets this number back to 0
    const bool hasServerNoData = answersWithoutPlayerData_ >= 3;
    if (!hasServerNoData) throw std::runtime_error(reason);
}

// -- the end of the command

// The server has carried out the player's command, or has refused it with an error message.
void Connection::Command::endCommandWithAnswer(const rt::Value& answer) {
    const bool isRefused = answer["error"].exists();
    if (isRefused) onRequestNotExecuted();
    endCommandWithCallback([this, &answer] { options_.onAnswer(answer); }); // also handles the error message
}

void Connection::Command::onRefused() {
    const SaveTransaction together;
    onRequestNotExecuted();
    Log::e("[Connection] the server answered with an error ::", name_);
    rt::runGuarded("refused command",
                   [this] { endCommandWithCallback(options_.onRefused ? options_.onRefused : options_.onFailed); });
}

void Connection::Command::onFailed() {
    const SaveTransaction together;
    if (ServerLoader::getInstance().isRequestUnsent()) onRequestNotExecuted();
    endCommandWithCallback(options_.onFailed);
}

// Ends the command by calling `callback`, one of the command's callbacks. If the answer is missing, this callback may change the
// save in the same way as the server would have done. It is then uncertain whether the server has carried out the command too.
void Connection::Command::endCommandWithCallback(const std::function<void()>& callback) {
    const int localChangesBefore = localChangeCount;
    const rt::Value saveBefore = PlayerSave::selectMembers(load(socialNetwork_), {"user", "user_boosters", "levels"}).copy();
    if (callback) callback();
    const rt::Value save = load(socialNetwork_);
    const bool hasCallbackChangedSave = localChangeCount != localChangesBefore;
    if (hasCallbackChangedSave && mayHaveBeenExecuted()) storePossibleServerData(saveBefore, save);
}

// The server's answer is missing, so the game has changed the save itself. But the server may have carried out the command. So
// stores two possible versions of the server's data in the save: without the command and with the command. The server's next
// answer shows which version is right.
void Connection::Command::storePossibleServerData(const rt::Value& saveBefore, rt::Value save) const {
    const PlayerDataOnServer withoutCommand = PlayerDataOnServer::readFrom(save);
    if (!withoutCommand) return; // the server's data was already unknown
    const PlayerDataOnServer withCommand = predictServerData(saveBefore, save);
    PlayerDataOnServer::combineGuesses(withoutCommand, withCommand).writeTo(save);
    SaveTransaction::write();
}

// Returns the data that the server has if it has carried out the command: it has then made the same changes as the game.
PlayerDataOnServer Connection::Command::predictServerData(const rt::Value& saveBefore, const rt::Value& save) const {
    // If the game has cancelled a purchase because of the missing answer, only the server has taken the price.
    const bool hasGameTakenPrice = save["user"]["coins"].integer() < saveBefore["user"]["coins"].integer();
    const int priceTakenByServerOnly = hasGameTakenPrice ? 0 : options_.goldServerMayTake;
    return serverData_.afterPaying(priceTakenByServerOnly, usedBooster_).withChangesBetween(saveBefore, save);
}

} // namespace hollyfen
