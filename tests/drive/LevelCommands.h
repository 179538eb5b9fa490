#pragma once

#include "drive/Console.h"

namespace drive {

// The functions of the commands that play a level. The table in GameCommands.cpp contains the names and descriptions of these
// commands.
std::string startLevel(Driver& driver, Words& words);
std::string showField(Driver& driver, Words& words);
std::string showMoves(Driver& driver, Words& words);
std::string makeMove(Driver& driver, Words& words);
std::string playLevel(Driver& driver, Words& words);
std::string showStatus(Driver& driver, Words& words);
std::string traceLevel(Driver& driver, Words& words);

} // namespace drive
