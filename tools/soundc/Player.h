#pragma once

#include "Audio.h"
#include "Score.h"

// Creates the samples of a sound from its notes. The samples include the echo after the last note. A synthesizer plays the
// notes of recorded instruments, and addWaves() computes all other notes.
Audio play(const Sound& sound);
