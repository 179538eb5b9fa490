#pragma once

#include "drive/Console.h"

namespace drive {

// The functions of the commands that play a level. The table in GameCommands.cpp contains the names and descriptions of these
// commands.
std::string startLevel(Driver& driver, Arguments& arguments);
std::string showField(Driver& driver, Arguments& arguments);
std::string showMoves(Driver& driver, Arguments& arguments);
std::string makeMove(Driver& driver, Arguments& arguments);
std::string playLevel(Driver& driver, Arguments& arguments);
std::string showStatus(Driver& driver, Arguments& arguments);
std::string traceLevel(Driver& driver, Arguments& arguments);

} // namespace drive
