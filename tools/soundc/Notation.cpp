#include "Notation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>
#include <map>
#include <optional>
#include <random>
#include <set>
#include <sstream>
#include <stdexcept>

namespace {

using StringList = std::vector<std::string>;

struct Fault : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A line of a text file in the folder art/sound, together with the lines that continue it.
struct Line {
    std::string fileAndLine;     // name of the file and number of the line, as in "map.txt:3"
    StringList wordsBeforeColon; // the words before the colon
    std::string notes;           // the text after the colon
    bool hasColon = false;
};

struct NumberSetting {
    const char* name;
    double Instrument::*member;
};
constexpr NumberSetting numberSettings[] = {
    {"bank", &Instrument::bank},         {"gm", &Instrument::program},       {"drum", &Instrument::drumKey},
    {"volume", &Instrument::volume},     {"pan", &Instrument::pan},          {"reverb", &Instrument::reverb},
    {"chorus", &Instrument::chorus},     {"touch", &Instrument::velocity},   {"ring", &Instrument::minLength},
    {"hold", &Instrument::lengthFactor}, {"strum", &Instrument::strumDelay}, {"loose", &Instrument::maxTimingError},
    {"vibrato", &Instrument::vibrato},   {"up", &Instrument::transposition}, {"at", &Instrument::delay},
    {"attack", &Instrument::attack},     {"decay", &Instrument::decay},      {"focus", &Instrument::pitchClarity},
};

struct ChordQuality {
    const char* name;
    std::array<int, 4> semitones; // the notes of the chord, in semitones above its root; -1 if the chord has no fourth note
};
constexpr ChordQuality chordQualities[] = {
    {"", {0, 4, 7, -1}},     {"m", {0, 3, 7, -1}},    {"7", {0, 4, 7, 10}},    {"maj7", {0, 4, 7, 11}},
    {"m7", {0, 3, 7, 10}},   {"6", {0, 4, 7, 9}},     {"m6", {0, 3, 7, 9}},    {"add9", {0, 2, 4, 7}},
    {"sus4", {0, 5, 7, -1}}, {"sus2", {0, 2, 7, -1}}, {"dim", {0, 3, 6, -1}},  {"dim7", {0, 3, 6, 9}},
    {"aug", {0, 4, 8, -1}},  {"9", {0, 2, 4, 10}},    {"m7b5", {0, 3, 6, 10}}, {"7sus4", {0, 5, 7, 10}},
};

struct Chord {
    double start = 0;
    int root = 0, bass = 0; // semitones above c, from 0 to 11
    std::array<int, 4> semitones{};
};

StringList split(const std::string& text) {
    std::istringstream in(text);
    StringList words;
    for (std::string word; in >> word;) words.push_back(word);
    return words;
}

// Converts a text such as "-9" or "0.5" to a number. Throws a Fault if the text is not a number.
double readNumber(const std::string& text) {
    std::size_t used = 0; // how many characters belong to the number
    double value = 0;
    try {
        value = std::stod(text, &used);
    } catch (const std::exception&) {
        // The text does not begin with a number, so `used` is still 0.
    }
    // Also reject a text such as "12x", which only begins with a number.
    if (used == 0 || used != text.size()) throw Fault("\"" + text + "\" is not a number");
    return value;
}

// Reads a note such as "c", "f#" or "bb" at the position `at`, and moves `at` behind the note. Returns the number of semitones
// from c.
int readPitchClass(const std::string& text, std::size_t& at) {
    constexpr std::array classes{9, 11, 0, 2, 4, 5, 7}; // semitones above c for the notes from a to g
    // Read the letter of the note.
    const char letter = at < text.size() ? char(std::tolower(text[at])) : '\0';
    if (letter < 'a' || letter > 'g') throw Fault("\"" + text + "\" is not a note");
    int result = classes[std::size_t(letter - 'a')];
    ++at;

    // Each "#" raises the note by a semitone, and each "b" lowers it by a semitone.
    for (; at < text.size() && (text[at] == '#' || text[at] == 'b'); ++at) result += text[at] == '#' ? 1 : -1;

    return result;
}

// Converts a note such as "e5" to its MIDI key. A note without a number, such as "e", is in the octave of the previous note.
double readMidiKey(const std::string& text, int& octave) {
    std::size_t at = 0;
    const int pitch = readPitchClass(text, at);
    if (at < text.size()) octave = int(readNumber(text.substr(at)));
    return 12 * (octave + 1) + pitch;
}

// Splits a text at each `mark`. For example, "c e|g" is split at '|' into "c e" and "g".
StringList splitAt(const std::string& text, char mark) {
    StringList parts(1); // begin with one empty part
    for (const char letter : text) {
        if (letter == mark)
            parts.emplace_back(); // begin the next part
        else
            parts.back() += letter;
    }
    return parts;
}

// The settings in one line of a notation file, such as "volume=-9". After the last readAndRemove(), call rejectUnknownSettings(),
// which throws a Fault if there are unknown settings.
class Settings {
public:
    explicit Settings(const StringList& head) {
        for (const std::string& word : head) {
            const std::size_t equals = word.find('=');
            values_[word.substr(0, equals)] = equals == std::string::npos ? "" : word.substr(equals + 1);
        }
    }
    bool readAndRemove(const char* name, std::string& value) {
        const auto found = values_.find(name);
        if (found == values_.end()) return false;
        value = found->second;
        values_.erase(found);
        return true;
    }
    void readAndRemove(const char* name, double& value) {
        if (std::string text; readAndRemove(name, text)) value = readNumber(text);
    }
    void rejectUnknownSettings() const {
        if (!values_.empty()) throw Fault("unknown setting \"" + values_.begin()->first + "\"");
    }

private:
    std::map<std::string, std::string> values_;
};

void readInstrumentSettings(Settings& settings, Instrument& instrument) {
    for (const NumberSetting& setting : numberSettings) settings.readAndRemove(setting.name, instrument.*setting.member);
    settings.readAndRemove("wave", instrument.waveform);
    int octave = 3;
    if (std::string low; settings.readAndRemove("from", low)) instrument.lowestChordKey = readMidiKey(low, octave);
}

// A note, chord or rest in a notation file, with the time at which it begins.
struct TimedNote {
    double start, length; // seconds
    std::string noteOrChord;
    bool isFirstOfBar;
};

// Joins the notes between two brackets into one item, because together they last as long as a single note. For example, the words
// "[c5", "d5]" and "e5" become the items "[c5 d5]" and "e5".
StringList joinNotesInBrackets(const StringList& words) {
    StringList items;
    int depth = 0; // number of brackets that are open
    for (const std::string& word : words) {
        // If no bracket is open, the word begins a new item. Otherwise, it belongs to the last item.
        if (depth == 0)
            items.push_back(word);
        else
            items.back() += " " + word;

        depth += int(std::count(word.begin(), word.end(), '[') - std::count(word.begin(), word.end(), ']'));
    }

    if (depth != 0) throw Fault("the brackets do not match");
    return items;
}

// Divides a time evenly among notes, chords and rests, and adds them with their times to `slots`. A group in brackets gets as
// much time as a single note. For example, if "c5 [d5 e5]" lasts 1 second, c5 lasts 0.5 seconds, and d5 and e5 last 0.25 seconds
// each.
void addTimedNotes(const StringList& words, double start, double length, std::vector<TimedNote>& slots) {
    const StringList items = joinNotesInBrackets(words);
    const double each = length / double(std::max<std::size_t>(1, items.size())); // seconds for each item

    for (std::size_t i = 0; i < items.size(); ++i) {
        const std::string& item = items[i];
        if (item.front() == '[' && item.back() != ']') throw Fault("\"" + item + "\" must end with the closing bracket");

        // Divide the time of a group among its notes. Add any other item to the result.
        if (item.front() == '[')
            addTimedNotes(split(item.substr(1, item.size() - 2)), start + double(i) * each, each, slots);
        else
            slots.push_back({start + double(i) * each, each, item, false}); // false: isFirstOfBar; the caller sets it later
    }
}

// Removes the comment at the end of the line. A "#" starts a comment only if it stands alone. In a word such as "f#", it raises
// the note by a semitone.
void removeComment(std::string& line) {
    for (std::size_t at = line.find('#'); at != std::string::npos; at = line.find('#', at + 1)) {
        const bool isStart = at == 0 || line[at - 1] == ' ', isEnd = at + 1 == line.size() || line[at + 1] == ' ';
        if (isStart && isEnd) return line.resize(at);
    }
}

// Splits the notes of a line into bars, which are separated by "|". Each bar is a list of words, such as notes and rests. The
// word "%" repeats the previous bar.
std::vector<StringList> splitIntoBars(const std::string& notes) {
    std::vector<StringList> result;
    for (const std::string& part : splitAt(notes, '|')) {
        const StringList words = split(part);
        if (words.empty()) continue; // for example before the first "|"

        if (words == StringList{"%"}) {
            if (result.empty()) throw Fault("there is no bar to repeat");
            result.push_back(result.back());
        } else
            result.push_back(words);
    }
    return result;
}

struct Section {
    std::vector<Line> voices; // one line for each voice; a later line for the same voice replaces the earlier line
    std::string chords;
};

class SongbookReader {
public:
    Songbook read(const std::filesystem::path& folder) {
        std::vector<std::filesystem::path> files;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
            if (entry.path().extension() == ".txt") files.push_back(entry.path());
        std::sort(files.begin(), files.end());
        std::vector<Line> lines;
        for (const auto& file : files) readLines(file, file.lexically_relative(folder).string(), lines);

        // Read instruments and phrases first, so that a sound can use them even if they are defined later or in another file.
        for (const Line& line : lines) runAndReportFault(line, [&] { readDefinition(line); });
        for (const Line& line : lines) runAndReportFault(line, [&] { readSoundLine(line); });
        addSoundToSongbook();
        return std::move(songbook_);
    }

private:
    template <class Work>
    void runAndReportFault(const Line& line, Work work) {
        try {
            work();
        } catch (const Fault& fault) {
            songbook_.errorMessages.push_back(line.fileAndLine + ": " + fault.what());
            hasFault_ = true;
        }
    }

    void readLines(const std::filesystem::path& file, const std::string& name, std::vector<Line>& lines) {
        std::ifstream in(file);
        int lineNumber = 0;
        for (std::string text; std::getline(in, text);) {
            ++lineNumber;
            removeComment(text);
            const StringList words = split(text);
            if (words.empty()) continue;
            const bool continuesLine = words.front().front() == '|' && !lines.empty();
            if (continuesLine) {
                lines.back().notes += " " + text;
                continue;
            }
            Line line;
            line.fileAndLine = name + ":" + std::to_string(lineNumber);
            const std::size_t colon = text.find(':');
            line.wordsBeforeColon = split(text.substr(0, colon));
            line.hasColon = colon != std::string::npos;
            if (line.hasColon) line.notes = text.substr(colon + 1);
            if (line.wordsBeforeColon.empty())
                songbook_.errorMessages.push_back(line.fileAndLine + ": a name is missing before the colon");
            else
                lines.push_back(line);
        }
    }

    void readDefinition(const Line& line) {
        if (line.wordsBeforeColon.size() < 2) return;
        const std::string& name = line.wordsBeforeColon[1];
        if (line.wordsBeforeColon[0] == "phrase") {
            if (!phrases_.emplace(name, line.notes).second) throw Fault("there are two phrases " + name);
        } else if (line.wordsBeforeColon[0] == "instrument") {
            Instrument instrument;
            Settings settings(StringList(line.wordsBeforeColon.begin() + 2, line.wordsBeforeColon.end()));
            ::readInstrumentSettings(settings, instrument);
            settings.rejectUnknownSettings();
            if (instrument.program < 0 && instrument.drumKey < 0 && instrument.waveform.empty())
                throw Fault("an instrument needs one of the settings gm, drum and wave");
            if (!instrument.waveform.empty() && instrument.waveform != "sine" && instrument.waveform != "triangle" &&
                instrument.waveform != "noise")
                throw Fault("the setting wave must be sine, triangle or noise");
            if (!instruments_.emplace(name, instrument).second) throw Fault("there are two instruments " + name);
            std::string text;
            for (const std::string& word : line.wordsBeforeColon) text += word + " ";
            instrumentDefinitions_[name] = text;
        }
    }

    void readSoundLine(const Line& line) {
        const std::string& word = line.wordsBeforeColon.front();
        if (word == "phrase" || word == "instrument") return;
        if (word == "sound") return beginSound(line);
        if (sound_.name.empty()) throw Fault("there must be a line \"sound NAME\" above this line");
        if (word == "section") return beginSection(line);
        if (!line.hasColon) throw Fault("a colon is missing");
        if (word == "play")
            sectionOrder_ = split(line.notes);
        else if (word == "chords")
            readChords(sections_[currentSection_].chords = expandPhrases(line.notes), 1);
        else
            addVoice(line);
    }

    void beginSound(const Line& line) {
        addSoundToSongbook();
        if (line.wordsBeforeColon.size() < 2) throw Fault("the sound needs a name");
        sound_ = {};
        sound_.name = line.wordsBeforeColon[1];
        soundDefinition_ = line;
        sections_.clear();
        sectionOrder_.clear();
        currentSection_.clear();
        hasFault_ = false;
        noteStepMilliseconds_ = 100, tempo_ = 120, beatsPerBar_ = 4, swing_ = 0.5;
        if (!soundNames_.insert(sound_.name).second) throw Fault("there are two sounds " + sound_.name);
        Settings settings(StringList(line.wordsBeforeColon.begin() + 2, line.wordsBeforeColon.end()));
        if (std::string none; settings.readAndRemove("loop", none)) sound_.isLoop = true;
        settings.readAndRemove("loudness", sound_.loudness);
        settings.readAndRemove("treble", sound_.treble);
        settings.readAndRemove("cut", sound_.maxMilliseconds);
        settings.readAndRemove("step", noteStepMilliseconds_);
        settings.readAndRemove("tempo", tempo_);
        settings.readAndRemove("meter", beatsPerBar_);
        settings.readAndRemove("swing", swing_);
        settings.rejectUnknownSettings();
        if (tempo_ <= 0 || beatsPerBar_ <= 0 || noteStepMilliseconds_ <= 0) throw Fault("tempo, meter and step must be above 0");
        for (const std::string& text : line.wordsBeforeColon) sound_.notationText += text + " ";
    }

    void beginSection(const Line& line) {
        if (line.wordsBeforeColon.size() != 2 && !(line.wordsBeforeColon.size() == 4 && line.wordsBeforeColon[2] == "like"))
            throw Fault("expected: section NAME [like OTHER]");
        currentSection_ = line.wordsBeforeColon[1];
        if (line.wordsBeforeColon.size() == 2) return;
        const auto other = sections_.find(line.wordsBeforeColon[3]);
        if (other == sections_.end()) throw Fault("there is no section " + line.wordsBeforeColon[3]);
        sections_[currentSection_] = Section(other->second);
    }

    void addVoice(const Line& line) {
        if (!instruments_.contains(instrumentName(line))) throw Fault("there is no instrument " + instrumentName(line));
        std::vector<Line>& voices = sections_[currentSection_].voices;
        const auto same = std::find_if(voices.begin(), voices.end(),
                                       [&](const Line& voice) { return voice.wordsBeforeColon[0] == line.wordsBeforeColon[0]; });
        Line& voice = same != voices.end() ? *same : voices.emplace_back();
        voice = line;
        voice.notes = expandPhrases(line.notes);
    }

    // Returns the part of the voice's name before the dot. For example, the voice "flute.high" uses the instrument "flute".
    static std::string instrumentName(const Line& line) { return splitAt(line.wordsBeforeColon[0], '.').front(); }

    std::string expandPhrases(const std::string& notes, int depth = 0) {
        if (depth > 8) throw Fault("a phrase contains itself");
        std::string result;
        for (const std::string& word : split(notes)) {
            if (word.front() != '@') {
                result += " " + word;
                continue;
            }
            const auto phrase = phrases_.find(word.substr(1));
            if (phrase == phrases_.end()) throw Fault("there is no phrase " + word.substr(1));
            result += expandPhrases(phrase->second, depth + 1);
        }
        return result;
    }

    void addSoundToSongbook() {
        if (sound_.name.empty() || hasFault_) return;
        if (sectionOrder_.empty()) sectionOrder_.push_back("");
        double start = 0;
        for (const std::string& name : sectionOrder_) {
            runAndReportFault(soundDefinition_, [&] {
                const auto section = sections_.find(name);
                if (section == sections_.end())
                    throw Fault(name.empty() ? "the sound has no notes" : "there is no section " + name);
                start += addSectionNotes(section->second, start);
            });
        }
        sound_.length = start;
        if (!hasFault_) songbook_.sounds.push_back(std::move(sound_));
        sound_ = {};
    }

    // Adds the notes of a section, which begins after `start` seconds, to the sound. Returns the section's length in seconds.
    double addSectionNotes(const Section& section, double start) {
        const double barLength = beatsPerBar_ * 60 / tempo_; // seconds
        // The longest line determines the number of bars. Short sounds have no bars: each of their notes lasts one step.
        std::size_t barCount = splitIntoBars(section.chords).size();
        for (const Line& line : section.voices)
            if (line.notes.find('|') != std::string::npos) barCount = std::max(barCount, splitIntoBars(line.notes).size());
        readChords(section.chords, barLength);

        double length = double(barCount) * barLength;
        for (const Line& line : section.voices) {
            runAndReportFault(line, [&] {
                for (const std::string& word : line.wordsBeforeColon) sound_.notationText += word + " ";
                sound_.notationText += instrumentDefinitions_[instrumentName(line)] + section.chords + line.notes + "\n";

                Instrument instrument = instruments_.at(instrumentName(line));
                Settings settings(StringList(line.wordsBeforeColon.begin() + 1, line.wordsBeforeColon.end()));
                ::readInstrumentSettings(settings, instrument);
                settings.rejectUnknownSettings();

                std::vector<TimedNote> slots;
                if (barCount > 0) {
                    // If the line has fewer bars than its section, repeat the line until the section ends.
                    const std::vector<StringList> bars = splitIntoBars(line.notes);
                    for (const StringList& bar : bars) checkNoteCount(bar);
                    for (std::size_t i = 0; i < barCount && !bars.empty(); ++i) {
                        const std::size_t first = slots.size();
                        addTimedNotes(bars[i % bars.size()], double(i) * barLength, barLength, slots);
                        if (slots.size() > first) slots[first].isFirstOfBar = true;
                    }
                } else {
                    const StringList words = split(line.notes);
                    const double lineLength = double(joinNotesInBrackets(words).size()) * noteStepMilliseconds_ / 1000;
                    addTimedNotes(words, 0, lineLength, slots);
                    length = std::max(length, lineLength);
                }
                addNotes(instrument, slots, start);
            });
        }
        return length;
    }

    // Throws a Fault if the number of notes in the bar does not fit the meter. All notes of a bar have the same length, which
    // must be a whole number of sixteenths. Notes in brackets count as a single note.
    void checkNoteCount(const StringList& bar) const {
        const int count = int(joinNotesInBrackets(bar).size());
        if (int(beatsPerBar_ * 4) % count == 0) return;
        std::string text;
        for (const std::string& word : bar) text += " " + word;
        throw Fault("the number of notes does not fit the meter: " + std::to_string(count) + ":" + text);
    }

    void readChords(const std::string& text, double barLength) {
        chords_.clear();
        std::vector<TimedNote> slots;
        const std::vector<StringList> written = splitIntoBars(text);
        for (std::size_t bar = 0; bar < written.size(); ++bar)
            addTimedNotes(written[bar], double(bar) * barLength, barLength, slots);
        for (const TimedNote& slot : slots) {
            if (slot.noteOrChord == "-") continue;
            const StringList halves = splitAt(slot.noteOrChord, '/');
            std::size_t at = 0;
            Chord chord;
            chord.start = slot.start;
            chord.root = (readPitchClass(halves[0], at) + 12) % 12;
            const std::string quality = halves[0].substr(at);
            const auto known = std::find_if(std::begin(chordQualities), std::end(chordQualities),
                                            [&](const ChordQuality& each) { return each.name == quality; });
            if (known == std::end(chordQualities)) throw Fault("\"" + slot.noteOrChord + "\" is not a chord");
            chord.semitones = known->semitones;
            at = 0;
            chord.bass = halves.size() > 1 ? (readPitchClass(halves[1], at) + 12) % 12 : chord.root;
            chords_.push_back(chord);
        }
    }

    const Chord& chordAt(double time) const {
        if (chords_.empty()) throw Fault("the section has no chords");
        auto next = std::upper_bound(chords_.begin(), chords_.end(), time + 1e-6,
                                     [](double t, const Chord& chord) { return t < chord.start; });
        return next == chords_.begin() ? chords_.front() : *std::prev(next);
    }

    static double lowestKeyAtOrAbove(double low, int pitch) {
        const int above = ((pitch - int(low)) % 12 + 12) % 12;
        return low + above;
    }

    // Returns the MIDI keys of a word that stands for notes of the current chord, or none for any other word:
    // - "1", "2", "3" and so on: the notes of the chord from the lowest upwards
    // - "x": the whole chord
    // - "R": the chord's bass note
    // - "V": the chord's fifth
    std::optional<std::vector<double>> midiKeysFromChord(const std::string& word, const Instrument& instrument,
                                                         double time) const {
        const bool digit = std::isdigit(word[0]);
        if (!digit && word != "x" && word != "R" && word != "V") return {};
        const Chord& chord = chordAt(time);
        if (word == "R") return {{lowestKeyAtOrAbove(instrument.lowestChordKey, chord.bass)}};
        if (word == "V") {
            // The fifth is the third note of most chords, but the last note of "add9".
            const int fifth = chord.semitones[3] == 7 ? chord.semitones[3] : chord.semitones[2];
            return {{lowestKeyAtOrAbove(instrument.lowestChordKey, chord.root + fifth)}};
        }
        std::vector<double> keys;
        for (const int step : chord.semitones)
            if (step >= 0) keys.push_back(lowestKeyAtOrAbove(instrument.lowestChordKey, chord.root + step));
        std::sort(keys.begin(), keys.end());
        if (!digit) return keys;
        const int index = int(readNumber(word)) - 1;
        if (index < 0) throw Fault("the notes of a chord are counted from 1");
        const int size = int(keys.size());
        const int octavesUp = index / size; // for example, "4" is the lowest note of a chord with three notes, one octave higher
        return {{keys[std::size_t(index % size)] + 12 * octavesUp}};
    }

    // Returns a list for each note that the word stands for. It contains the note's MIDI key, or several keys if the note glides
    // from pitch to pitch. `octave` is the octave of the previous note, see readMidiKey().
    std::vector<std::vector<double>> midiKeysOfNotes(const std::string& word, const Instrument& instrument, double time,
                                                     int& octave) const {
        std::vector<std::vector<double>> notes;
        if (instrument.drumKey >= 0) {
            if (word != "x") throw Fault("the only note of a drum is x");
            notes.push_back({instrument.drumKey});
        } else if (const auto chord = midiKeysFromChord(word, instrument, time)) {
            for (const double key : *chord) notes.push_back({key + instrument.transposition});
        } else {
            for (const std::string& note : splitAt(word, '+')) {
                notes.emplace_back();
                for (const std::string& pitch : splitAt(note, '>'))
                    notes.back().push_back(readMidiKey(pitch, octave) + instrument.transposition);
            }
        }
        return notes;
    }

    void addNotes(const Instrument& instrument, const std::vector<TimedNote>& slots, double start) {
        auto voice = std::find_if(sound_.voices.begin(), sound_.voices.end(),
                                  [&](const Voice& each) { return each.instrument == instrument; });
        if (voice == sound_.voices.end()) voice = sound_.voices.insert(sound_.voices.end(), Voice{instrument, {}});

        std::minstd_rand generator(unsigned(sound_.voices.size() * 977 + voice->notes.size() + 1));
        std::uniform_real_distribution<double> randomFactor(-1, 1);
        const bool playsLoosely =
            instrument.maxTimingError > 0; // like a person, who never plays two notes in exactly the same way
        int octave = 4;
        double averageKey = 0; // average pitch of the previous notes; notes above this pitch are played louder
        // Index of the first note that belongs to the previous word. A word such as "c4+e4" stands for several notes. If the next
        // word is "-", it lengthens all these notes.
        std::size_t firstOfPreviousWord = voice->notes.size();
        for (const TimedNote& slot : slots) {
            const double begin = timeWithSwing(slot.start), end = timeWithSwing(slot.start + slot.length);
            if (slot.noteOrChord == "-") {
                for (std::size_t i = firstOfPreviousWord; i < voice->notes.size(); ++i) voice->notes[i].length += end - begin;
                continue;
            }
            firstOfPreviousWord = voice->notes.size();
            const bool isRest = slot.noteOrChord == ".";
            if (isRest) continue;

            std::string word = slot.noteOrChord;
            double velocity = instrument.velocity + (slot.isFirstOfBar ? 5 : 0);
            // Each "!" after a note makes it louder, and each "?" makes it softer.
            for (; word.size() > 1 && (word.back() == '!' || word.back() == '?'); word.pop_back())
                velocity += word.back() == '!' ? 16 : -20;
            const std::vector<std::vector<double>> notes = midiKeysOfNotes(word, instrument, slot.start, octave);
            const double timingError = instrument.maxTimingError * randomFactor(generator) / 1000;
            if (playsLoosely && instrument.drumKey < 0) {
                const double key = notes.back().front();
                averageKey = averageKey == 0 ? key : averageKey + (key - averageKey) * 0.1;
                velocity += key - averageKey;
            }
            for (std::size_t i = 0; i < notes.size(); ++i) {
                const double strumDelay = double(i) * instrument.strumDelay / 1000;
                const double noteStart = start + begin + instrument.delay / 1000 + timingError + strumDelay;
                const double noteVelocity = velocity + (playsLoosely ? 5 * randomFactor(generator) : 0);
                voice->notes.push_back({std::max(0.0, noteStart), end - begin, notes[i], std::clamp(noteVelocity, 1.0, 127.0)});
            }
        }
    }

    // Changes the time of a note as the setting "swing" requires. With "swing=0.66", the second half of each beat starts after 66
    // % of the beat.
    double timeWithSwing(double time) const {
        if (swing_ == 0.5) return time;
        const double beat = 60 / tempo_, whole = std::floor(time / beat + 1e-6);
        const double part = std::max(0.0, time / beat - whole);
        return beat * (whole + (part < 0.5 ? part * 2 * swing_ : swing_ + (part - 0.5) * 2 * (1 - swing_)));
    }

    Songbook songbook_;
    std::map<std::string, std::string> phrases_, instrumentDefinitions_;
    std::map<std::string, Instrument> instruments_;
    std::set<std::string> soundNames_;

    // These members belong to the sound that is being read.
    Sound sound_;
    Line soundDefinition_;
    std::map<std::string, Section> sections_;
    std::string currentSection_; // name of the current section; empty before the first line "section"
    StringList sectionOrder_;
    std::vector<Chord> chords_;
    double noteStepMilliseconds_ = 0, tempo_ = 0, beatsPerBar_ = 0, swing_ = 0;
    bool hasFault_ = false;
};

} // namespace

Songbook readSongbook(const std::filesystem::path& folder) { return SongbookReader().read(folder); }
