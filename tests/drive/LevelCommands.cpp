#include "drive/LevelCommands.h"

#include "app/HollyfenLauncherMobile.h"
#include "app/Main.h"
#include "assets/Res.h"
#include "level/BubbleLog.h"
#include "play/PlayedLevel.h"
#include "runtime/data/Json.h"
#include "tutorial/HelperHF.h"

#include <iostream>

namespace drive {
namespace {

using hollyfen::LevelPlayer;
using hollyfen::PlayedLevel;

constexpr double frameSeconds = 1 / 60.0;
// The maximum number of seconds that the field may stay locked after a move. Levels with few kinds of pieces can have long chains
// of matches.
constexpr double maxCascadeSeconds = 180;

// The level that startLevel() has opened without the rest of the game. Never destroyed, because ~PlayedLevel() needs the stage,
// which no longer exists at the end of the process.
std::unique_ptr<PlayedLevel>& startedLevel = *new std::unique_ptr<PlayedLevel>;

rt::Value readLevelRecord(const std::string& name) {
    if (name.find_first_not_of("0123456789") != std::string::npos) {
        if (const auto record = rt::json::parse(readFile(name)); record && record->isRecord()) return *record;
        throw ActionError("the file " + name + " does not contain a level record");
    }
    const rt::Value record = hollyfen::levelRecord(int(std::strtol(name.c_str(), nullptr, 10)));
    if (!hollyfen::Res::getLevels().has(record["id"].text())) throw ActionError("there is no level " + name);
    return record;
}

LevelPlayer levelPlayer() {
    if (!LevelPlayer::hasLevel()) throw ActionError("no level is running");
    return {};
}

void waitForTurn(Driver& driver, const LevelPlayer& player) {
    const auto takesMoves = [&] { return player.isOpen() && !hollyfen::HelperHF::noNoGodPleasesNoNoooooClick; };
    for (double waited = 0; !takesMoves() && !player.hasEnded(); waited += frameSeconds) {
        if (waited > maxCascadeSeconds) throw ActionError("the field stays locked for too long");
        driver.run(frameSeconds);
    }
}

} // namespace

// If the game has finished loading, opens the level in the game. Otherwise, opens only the field, without the rest of the game.
std::string startLevel(Driver& driver, Arguments& arguments) {
    const rt::Value record = readLevelRecord(arguments.readRest());
    startedLevel.reset(); // close the previous level first, because only one level can exist at a time
    if (hollyfen::Main::instance && !hollyfen::HollyfenLauncherMobile::isLoading())
        hollyfen::openLevelOnScreen(driver, record);
    else
        startedLevel = std::make_unique<PlayedLevel>(record);
    return {};
}

std::string showField(Driver&, Arguments& arguments) {
    const std::string what = arguments.expectLast(arguments.readText("pieces"));
    if (what == "cells") return levelPlayer().obstacleCodes();
    if (what == "grounds") return levelPlayer().groundCodes();
    if (what == "pieces") return levelPlayer().pieceCodes();
    throw ActionError("expected pieces, cells or grounds");
}

std::string showMoves(Driver&, Arguments&) {
    std::string lines;
    for (const auto& move : levelPlayer().possibleMoves())
        lines += fmt::format("{} {} {}\n", move.column, move.row, move.down ? "down" : "right");
    return lines;
}

std::string makeMove(Driver& driver, Arguments& arguments) {
    constexpr int last = int(hollyfen::FieldMeasures::FIELD_SIZE) - 1;
    const int column = int(arguments.readInteger(0, last)), row = int(arguments.readInteger(0, last));
    const std::string direction = arguments.expectLast(arguments.readText());
    if (direction != "right" && direction != "down") throw ActionError("the direction must be right or down");
    const LevelPlayer hand = levelPlayer();
    waitForTurn(driver, hand);
    if (hand.hasEnded()) throw ActionError("the level has ended");
    const bool inside = hollyfen::BubblePosition{column, row}.isValid();
    if (!inside || !hand.field().getBallByPosition(column, row)) throw ActionError("there is no piece at this position");
    hand.makeMove({column, row, direction == "down"});
    waitForTurn(driver, hand);
    return {};
}

std::string playLevel(Driver& driver, Arguments& arguments) {
    const LevelPlayer hand = levelPlayer();
    int left = int(arguments.expectLast(arguments.readInteger(1, 1000, 1000)));
    for (waitForTurn(driver, hand); !hand.hasEnded() && left > 0; waitForTurn(driver, hand), --left)
        if (!hand.makeGoodMove()) throw ActionError("the field has no possible move");
    return levelPlayer().statusText(); // levelPlayer() throws an ActionError if the game has already closed the level
}

std::string showStatus(Driver&, Arguments&) { return levelPlayer().statusText(); }

std::string traceLevel(Driver&, Arguments& arguments) {
    const std::string on = arguments.expectLast(arguments.readText());
    if (on != "on" && on != "off") throw ActionError("expected on or off");
    hollyfen::BubbleLog::logLineListener = nullptr;
    if (on == "on")
        hollyfen::BubbleLog::logLineListener = [](const std::string& line) {
            std::cout << fmt::format("{:9.3f} {}\n", rt::seconds(rt::gameTime()), line);
        };
    return {};
}

} // namespace drive
