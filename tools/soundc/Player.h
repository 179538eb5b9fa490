#pragma once

#include "Audio.h"
#include "Score.h"

// Plays all voices of a sound together: samples by the soundfont, waves by our own oscillators.
// The result goes on until the last note and its echo have died away.
Audio play(const Sound& sound);
