#pragma once

#include "Audio.h"
#include "Score.h"

// Computes the notes of a voice whose instrument has a `wave`, and adds them to `audio`. Such voices are used for thumps, breaths
// and bubbles.
void addWaves(const Voice& voice, Audio& audio);

// Returns the pitch of a note `time` seconds after its start, including glide and vibrato. The pitch is a MIDI key with a
// fraction.
double keyAt(const Note& note, const Instrument& instrument, double time);
