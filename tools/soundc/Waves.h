#pragma once

#include "Audio.h"
#include "Score.h"

// Adds the notes of an oscillator, such as the thump, breath or bubble below a sampled instrument.
void addWaves(const Voice& voice, Audio& audio);

// Returns the pitch of a note after `time` seconds, including glide and vibrato.
double keyAt(const Note& note, const Instrument& instrument, double time);
