#pragma once

#include <cstdint>
#include <string>
#include <vector>

// How a voice sounds. Times are milliseconds, volumes decibels.
struct Instrument {
    double bank = 0, program = -1; // of the sampled instrument
    double drum = -1;              // the key of a drum kit; its notes are only "x"
    std::string wave;              // sine, triangle or noise, in place of samples
    double volume = 0, pan = 0;    // pan: -1 left, 1 right
    double reverb = 30, chorus = 0;
    double touch = 88;            // how hard notes are struck, 1 to 127
    double ring = 0;              // a note sounds at least this long
    double hold = 0.92;           // the part of its slot that a note sounds
    double strum = 0;             // between the notes of a chord
    double loose = 0;             // how far a player strays from the beat
    double vibrato = 0;           // cents
    double up = 0;                // semitones
    double from = 48;             // the lowest key for notes taken from the chords
    double at = 0;                // the whole voice starts later
    double attack = 2, decay = 0; // waves only; decay 0: even until the end of the note
    double focus = 1.5;           // noise only: how narrow the band around its pitch is

    bool operator==(const Instrument&) const = default;
};

// One note; a glide passes through several keys. Seconds from the start of the sound.
struct Note {
    double start = 0, length = 0;
    std::vector<double> keys;
    double touch = 0;
};

struct Voice {
    Instrument instrument;
    std::vector<Note> notes;
};

struct Sound {
    std::string name;
    bool loop = false;
    double loudness = -18; // LUFS: of the whole music, of the loudest moment of an effect
    double treble = 0;     // decibels above 3 kHz
    double cut = 0;        // milliseconds after which an effect has faded out; 0: when it is silent
    double length = 0;     // seconds from the first beat to the end of the last bar
    std::vector<Voice> voices;
    std::string text; // all that decides how it sounds, to see whether a file is up to date
};
