#pragma once

#include "Audio.h"
#include "Score.h"

// Adds the notes of a voice to `audio`. The voice must have an artificial instrument, whose sound is computed from a sine wave, a
// triangle wave or noise. All other instruments are recordings.
void addWaves(const Voice& voice, Audio& audio);

// Returns the pitch of a note `time` seconds after its start, including glide and vibrato. The unit is MIDI keys.
double midiKeyAt(const Note& note, const Instrument& instrument, double time);
