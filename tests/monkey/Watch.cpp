#include "monkey/Watch.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/log/Log.h"
#include "base/log/Logger.h"
#include "data/ShopListItems.h"
#include "level/balls/BaseBall.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/field/MinerField.h"
#include "monkey/Sight.h"
#include "notices/SyncDialog.h"
#include "play/PlayedLevel.h"
#include "runtime/store/Stores.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/Dialog.h"
#include "tutorial/HelperHF.h"

#include <algorithm>
#include <fstream>

namespace monkey {
namespace {

using namespace hollyfen;
using rt::Value;

// Seconds.
constexpr double worryingSilence = 5, longestSilence = 180; // a won level may play on by itself for two minutes
constexpr double longestSameView = 400, longestLateNews = 60;
constexpr double afterthought = 5; // until what was paid or used shows

// What the game has to say of a world that fails.
constexpr std::string_view complaints[] = {
    "[ServerLoader] failed",
    "[Connection] parseResponse :: the server answered with an error",
    "parseResponse:: JSON.parse error",
    "[Connection] COMMAND_END_GAME Error",
    "FriendRequest ERROR",
    "StuckManager.updateStuckList:: ERROR",
    "MMConnect::onComplete error",
    "OkConnect::onComplete error",
    "[AssetsLoader] A request failed",
    "[AssetsLoader] The configuration is damaged",
    "[AssetsLoader] The list of the host is damaged",
    "ошибка загрузки",
    "ошибка создания авок друзей", // the top list has come, the friends have not
};

// Without its numbers, so that the lines of one kind are counted together.
std::string kindOf(std::string line) {
    constexpr std::size_t longest = 70;
    std::erase_if(line, [](char each) { return each >= '0' && each <= '9'; });
    return "\n   " + line.substr(0, longest);
}

Value saveOf(const std::string& network) { return rt::stores().open("as/" + network); }

Value possessions(const Value& save) {
    const Value levels = save["levels"], items = save["user_boosters"];
    Value owned = Value::record({{"level", save["user"]["level"].integer()}, {"gold", save["user"]["coins"].integer()}});
    for (const Value& level : levels.items()) owned.set("score " + level["level_id"].text(), level["score"].integer());
    for (const Value& item : items.items())
        if (!ShopListItems::isBoosterIsAmuletWithTime(item["booster_id"].integer()))
            owned.set("item " + item["booster_id"].text(), item["count"].integer());
    return owned;
}

} // namespace

void Watch::look(double now) {
    now_ = now;
    readLog();
    checkAnswers();
    checkPossessions();
    checkWin();
}

void Watch::readLog() {
    Log::writeBufferToFile();
    std::ifstream log(habitat_.driver.options.storage + "/" + Logger::FILE_NAME);
    log.seekg(logRead_);
    for (std::string line; std::getline(log, line);) {
        logRead_ += std::ssize(line) + 1;
        const std::string message = line.substr(line.find(' ') + 1);
        if (message.starts_with("W:")) countIn(memory_["warnings"], kindOf(message));
        if (!message.starts_with("E:")) continue;
        if (message.starts_with("E: Time parse level:")) continue; // a measurement, which the game writes as an error
        const auto isMeant = [&](std::string_view complaint) { return message.find(complaint) != std::string::npos; };
        if (!std::ranges::any_of(complaints, isMeant) || !habitat_.everSpoiled()) throw Find("an error line: " + line);
    }
}

// -- answers

bool Watch::isWorried() const { return now_ - lastAwaited_ > worryingSilence; }

bool Watch::awaitsPlayer() const {
    if (!habitat_.driver.devices.desk->alerts.empty() || habitat_.driver.devices.web->shown) return true;
    if (sight::isLoading()) return false;
    if (HelperHF::onScreen || sight::hasOpenMines()) return true;
    if (Dialog::createdDialogs().empty() && Display::isMinesweeperGame()) return false;
    if (Dialog::createdDialogs().empty() && Display::isGame()) {
        if (!sight::hasOpenField()) return false;
        const auto moves = LevelPlayer().moves();
        return moves.empty() || sight::placeOf(*LevelPlayer().field().getBallByPosition(moves[0].column, moves[0].row));
    }
    return std::ranges::any_of(sight::targets(), &sight::Target::isButton);
}

void Watch::checkAnswers() {
    std::string view = sight::scene();
    if (LevelPlayer::hasLevel()) view += LevelPlayer().picture();
    if (MinesweeperManager::activeGame()) view += std::to_string(MinesweeperManager::engine()->openedCell());
    if (std::exchange(view_, view) != view) lastChange_ = now_;
    if (now_ - lastAwaited_ > worryingSilence / 3 && awaitsPlayer()) lastAwaited_ = now_; // looking takes its time
    if (now_ - lastAwaited_ > longestSilence) throw Find("a screen that takes no touches: " + sight::scene());
    if (now_ - lastChange_ > longestSameView) throw Find("a screen that nothing changes: " + sight::scene());
}

// -- possessions

// Levels and scores never fall. Gold falls only where something is sold, and items only where they are used.
void Watch::checkPossessions() {
    if (sight::isLoading()) return void(lastShownRight_ = now_);
    const bool playing = Display::isGame() || Display::isMinesweeperGame();
    if (playing || !Dialog::createdDialogs().empty()) lastChanceToPay_ = now_;
    if (playing) lastChanceToUse_ = now_;
    if (SyncDialog::isSync) lastChoiceOfSave_ = now_;
    const auto isRecent = [this](double& time) {
        if (habitat_.lags() && now_ - time < afterthought) time = now_;
        return now_ - time < afterthought;
    };
    const bool mayPay = isRecent(lastChanceToPay_), mayUse = isRecent(lastChanceToUse_);
    if (isRecent(lastChoiceOfSave_)) return memory_["owned"].clear();

    const std::string who = PellSocApi::network();
    const Value before = memory_["owned"][who], owned = possessions(saveOf(who));
    for (const auto& [what, had] : before.members()) {
        if (owned[what].integer() >= had.integer() || (what == "gold" && mayPay) || (what.starts_with("item") && mayUse))
            continue;
        throw Find(fmt::format("a loss: {} of \"{}\" was {} and is {}", what, who, had.integer(), owned[what].integer()));
    }
    memory_["owned"].set(who, owned);

    const bool shown = owned["level"].integer() == Main::player.level() && owned["gold"].integer() == Main::player.coins();
    if (shown || !Display::isMap()) lastShownRight_ = now_;
    if (now_ - lastShownRight_ > longestLateNews)
        throw Find(
            fmt::format("a map that does not show the save: level {}, gold {}", owned["level"].text(), owned["gold"].text()));
}

// A level that was won has to reach the save, also across a kill.
void Watch::checkWin() {
    const std::string who = PellSocApi::network();
    if (LevelPlayer::hasLevel() && LevelPlayer().level().endCode() == BubbleMain::END_GAME_WIN)
        memory_["wins"].set(who, LevelPlayer().level().gdata->level);
    if (SyncDialog::isSync) memory_["wins"].clear();
    const Value won = memory_["wins"][who];
    if (!won.exists() || sight::isLoading() || habitat_.lags() || memory_["owned"][who].has("score " + won.text()))
        lastExcuseForWin_ = now_;
    if (now_ - lastExcuseForWin_ > longestLateNews)
        throw Find(fmt::format("a loss: the win of level {} by \"{}\"", won.text(), who));
}

// What the world has not answered yet may be taken by the next run.
void Watch::keep() {
    if (!habitat_.lags()) return;
    Value owned = memory_["owned"][PellSocApi::network()];
    for (const Value all = owned.copy(); const auto& [what, count] : all.members())
        if (what == "gold" || what.starts_with("item")) owned.remove(what);
}

} // namespace monkey
