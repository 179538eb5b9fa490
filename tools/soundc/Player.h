#pragma once

#include "Audio.h"
#include "Score.h"

// Creates the samples of a sound from its notes. The samples include the echo after the last note. The notes of recorded
// instruments are played by a synthesizer, the notes of waves by addWaves().
Audio play(const Sound& sound);
