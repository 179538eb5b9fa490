#pragma once

#include "Audio.h"
#include "Score.h"

// Makes a played sound ready for the game: no silence before it, a soft end or a seamless loop, the loudness that
// its text asks for, and no peak that a player's loudspeaker would clip.
Audio master(const Sound& sound, Audio audio);

// LUFS: the mean of a piece of music without its pauses, or the loudest moment of something shorter than five seconds.
double loudness(const Audio& audio);

double peak(const Audio& audio); // 1 is full scale
