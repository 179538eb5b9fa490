#pragma once

#include "Audio.h"
#include "Score.h"

// Prepares a sound for the game. If the sound is a loop, the function removes the gap between its end and its beginning.
// Otherwise, the function removes the silence at the beginning and fades out the end. For all sounds, the function sets the
// loudness to `sound.loudness` and limits the peaks, so that they are not clipped.
Audio master(const Sound& sound, Audio audio);

// Returns the loudness in LUFS. For a sound shorter than five seconds, this is the loudness of its loudest moment. For a longer
// sound, it is the mean loudness without the pauses.
double loudness(const Audio& audio);

double peak(const Audio& audio); // returns the largest absolute value of all samples; 1 is full scale
