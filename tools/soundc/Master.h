#pragma once

#include "Audio.h"
#include "Score.h"

// Prepares a sound for the game. If the sound is a loop, makes it repeat without a gap. Otherwise, removes the silence at the
// beginning and end. Sets the loudness to `sound.loudness`.
Audio master(const Sound& sound, Audio audio);

// Returns the loudness in LUFS. For sounds below five seconds, this is the loudest moment. For longer sounds, this is the mean.
double loudness(const Audio& audio);

double peak(const Audio& audio); // returns the largest absolute value of all samples; 1 is full scale
