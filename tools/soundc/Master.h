#pragma once

#include "Audio.h"
#include "Score.h"

// Prepares a sound for the game: removes the silence at the beginning, fades out the end or makes the loop seamless, sets the
// loudness that is given in its text, and limits the peaks so that they are not clipped.
Audio master(const Sound& sound, Audio audio);

// In LUFS. For sounds shorter than five seconds: the loudest moment. For longer ones: the mean without pauses.
double loudness(const Audio& audio);

double peak(const Audio& audio); // 1 is full scale
