#pragma once

#include "Audio.h"
#include "Score.h"

// Plays all voices of a sound together. Sampled instruments use the soundfont, waves use our own oscillators.
// The result includes the echo of the last note.
Audio play(const Sound& sound);
