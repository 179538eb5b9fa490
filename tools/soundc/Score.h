#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The settings of an instrument. If the files in art/sound use another name for a setting, its comment begins with this name in
// quotes. Times are in milliseconds unless stated otherwise.
struct Instrument {
    double bank = 0, program = -1;  // "gm" for `program`: number of a recorded instrument in this bank of the soundfont
    double drumKey = -1;            // number of a drum in a drum kit; the notation file contains an "x" for each stroke
    std::string waveform;           // a computed sound: "sine", "triangle" or "noise"; empty: a recorded instrument
    double volume = 0, pan = 0;     // `volume`: decibels; `pan`: -1 is left, 0 is the middle, 1 is right
    double reverb = 30, chorus = 0; // strength of these two effects, from 0 to 127
    double velocity = 88;           // "touch": how hard the notes are struck, from 1 to 127
    double minLength = 0;           // "ring": shortest time that a note sounds, in seconds
    double lengthFactor = 0.92;     // "hold": how long a note sounds, as a fraction of its written length
    double strumDelay = 0;          // delay between the notes of a chord
    double maxTimingError = 0;      // "loose": each note starts at a random time, at most this much too early or too late
    double vibrato = 0;             // how far the pitch of a note moves up and down, in cents
    double transposition = 0;       // "up": number of semitones by which all notes are raised
    double lowestChordKey = 48;     // "from": lowest MIDI key of notes from the chord, such as "1" (lowest note) or "R" (bass)
    double delay = 0;               // "at": delay of all notes
    double attack = 2;              // time until a note reaches its full volume; only if `waveform` is set
    double decay = 0;          // time in which a note fades to 37 % of its volume; 0: does not fade; only if `waveform` is set
    double pitchClarity = 1.5; // a higher value makes the pitch clearer; only if `waveform` is "noise"

    bool operator==(const Instrument&) const = default;
};

// A note of a voice.
struct Note {
    double start = 0, length = 0; // seconds; `start` is counted from the beginning of the sound
    std::vector<double> midiKeys; // MIDI keys; a note that glides from pitch to pitch has several keys
    double velocity = 0;          // how hard the note is struck, from 1 to 127
};

struct Voice {
    Instrument instrument;
    std::vector<Note> notes;
};

struct Sound {
    std::string name;
    bool isLoop = false;
    double loudness = -18;      // in LUFS, see loudness() in Master.h
    double treble = 0;          // number of decibels that are added to frequencies above 3 kHz
    double maxMilliseconds = 0; // milliseconds after which the sound has faded out; 0: the sound ends when its echo has faded
    double length = 0;          // seconds from the first beat to the end of the last bar, without the echo
    std::vector<Voice> voices;
    // All parts of the notation files that affect this sound. Used to check whether the sound's MP3 file is up to date.
    std::string notationText;
};
