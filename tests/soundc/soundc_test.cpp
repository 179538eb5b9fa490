#include "Build.h"
#include "Check.h"
#include "Master.h"
#include "Mp3.h"
#include "Notation.h"
#include "Player.h"

#include <chrono>
#include <cmath>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

class SoundCompiler : public testing::Test {
protected:
    const fs::path folder = fs::temp_directory_path() / ("soundc" + std::to_string(getpid())), sourceFolder = folder / "texts",
                   outputFolder = folder / "out";

    SoundCompiler() { fs::create_directories(sourceFolder); }
    ~SoundCompiler() override { fs::remove_all(folder); }

    void writeSource(const std::string& name, const std::string& text) const {
        std::ofstream(sourceFolder / name) << "instrument marimba gm=12\n" << text;
    }
};

// Lists all notes of a sound as "START+LENGTH KEY", for example "0+2 60". If a note glides to other keys, these keys follow after
// ">".
std::string notesOf(const Sound& sound) {
    std::ostringstream text;
    for (const Voice& voice : sound.voices)
        for (const Note& note : voice.notes) {
            text << (text.tellp() > 0 ? ", " : "") << note.start << "+" << note.length << " " << note.midiKeys.front();
            for (std::size_t i = 1; i < note.midiKeys.size(); ++i) text << ">" << note.midiKeys[i];
        }
    return text.str();
}

TEST_F(SoundCompiler, NotationProducesExpectedNotes) {
    const std::string band = "sound s tempo=60 meter=2\n", effect = "sound s step=1000\n";
    const struct {
        std::string text, notes;
    } cases[] = {
        {effect + "marimba: c4 - . d", "0+2 60, 3+1 62"},
        {effect + "marimba: c#4 [bb4 b] # a remark", "0+1 61, 1+0.5 70, 1.5+0.5 71"},
        {effect + "marimba: c4>g4 c4+e4", "0+1 60>67, 1+1 60, 1+1 64"},
        {effect + "marimba at=500 up=12: c4", "0.5+1 72"},
        {band + "marimba: | c4 d4 | - . | %", "0+1 60, 1+2 62"},
        {band + "chords: | C Am | G7\nmarimba from=e3: | 1 R | 5 V", "0+1 52, 1+1 57, 2+1 65, 3+1 62"},
        {band + "section a\nmarimba: | c4 | d4\nmarimba.low up=1: | c3\nplay: a", "0+2 60, 2+2 62, 0+2 49, 2+2 49"},
        {band + "section a\nmarimba: | c4\nsection b like a\nmarimba: | e4\nplay: b a", "0+2 64, 2+2 60"},
        {"phrase p: | c4 |\n| d4\n" + band + "marimba: @p", "0+2 60, 2+2 62"},
    };
    for (const auto& [text, notes] : cases) {
        writeSource("a.txt", text);
        const Songbook book = readSongbook(sourceFolder);
        ASSERT_EQ(book.sounds.size(), 1U) << "this text must be valid:\n"
                                          << text << (book.errorMessages.empty() ? "" : book.errorMessages.front());
        EXPECT_EQ(notesOf(book.sounds.front()), notes) << "the notes are wrong for this text:\n" << text;
    }
}

TEST_F(SoundCompiler, SoundWithErrorIsReportedAndSkipped) {
    for (const std::string line : {"harp: c4", "marimba: h4", "marimba volum=3: c4", "marimba: | c4 d4 e4", "marimba: [c4 d4",
                                   "marimba: R", "marimba: @tune", "marimba c4"}) {
        writeSource("a.txt", "sound good\nmarimba: c4\nsound bad\n" + line + "\nsound fine\nmarimba: c4\n");
        const Songbook book = readSongbook(sourceFolder);
        ASSERT_EQ(book.errorMessages.size(), 1U) << "this line must cause one error: " << line;
        EXPECT_EQ(book.errorMessages.front().substr(0, 8), "a.txt:5:") << "the error must name the line: " << line;
        EXPECT_EQ(book.sounds.size(), 2U) << "the other two sounds must remain: " << line;
    }
}

TEST_F(SoundCompiler, OnlyChangedSoundsAreRebuilt) {
    writeSource("a.txt", "sound one\nmarimba: c4\nsound two\nmarimba: c4\nsound three\nmarimba: c4");
    ASSERT_TRUE(buildSounds(sourceFolder, outputFolder));
    const auto longAgo = fs::last_write_time(outputFolder / "one.mp3") - std::chrono::hours(1);
    for (const char* name : {"one.mp3", "two.mp3"}) fs::last_write_time(outputFolder / name, longAgo);
    writeSource("a.txt", "sound one\nmarimba: c4\nsound two\nmarimba: d4");
    ASSERT_TRUE(buildSounds(sourceFolder, outputFolder));
    EXPECT_EQ(fs::last_write_time(outputFolder / "one.mp3"), longAgo);
    EXPECT_GT(fs::last_write_time(outputFolder / "two.mp3"), longAgo);
    EXPECT_FALSE(fs::exists(outputFolder / "three.mp3"));
}

TEST_F(SoundCompiler, PrebuiltMp3IsUsedUntilSoundDescriptionChanges) {
    writeSource("a.txt", "sound s\nmarimba: c4");
    ASSERT_TRUE(buildSounds(sourceFolder, outputFolder));
    const Audio another(Audio::sampleRate);
    fs::create_directory(sourceFolder / "finished");
    writeMp3(sourceFolder / "finished" / "s.mp3", another, storedSoundHash(outputFolder / "s.mp3").value());
    fs::remove(outputFolder / "s.mp3");
    ASSERT_TRUE(buildSounds(sourceFolder, outputFolder));
    EXPECT_EQ(peak(readMp3(outputFolder / "s.mp3")), 0);
    writeSource("a.txt", "sound s\nmarimba: d4");
    ASSERT_TRUE(buildSounds(sourceFolder, outputFolder));
    EXPECT_GT(peak(readMp3(outputFolder / "s.mp3")), 0);
}

TEST_F(SoundCompiler, LoopHasExactLengthAndDoesNotClick) {
    writeSource("a.txt",
                "instrument strings gm=48 reverb=60\nsound s loop tempo=120 loudness=-20\nstrings hold=1: | c4+e4 f4+a4");
    ASSERT_TRUE(buildSounds(sourceFolder, outputFolder));
    const Audio audio = readMp3(outputFolder / "s.mp3");
    ASSERT_EQ(audio.size(), std::size_t(2 * Audio::sampleRate));
    EXPECT_NEAR(loudness(audio), -20, 0.5);
    float largest = 0;
    for (std::size_t i = 1; i < audio.size(); ++i) largest = std::max(largest, std::abs(audio.left[i] - audio.left[i - 1]));
    EXPECT_LE(std::abs(audio.left.front() - audio.left.back()), largest);
    EXPECT_GT(std::abs(audio.left.front()) + std::abs(audio.left[100]), 0)
        << "the beginning of the loop must contain the echo of its end";
}

TEST_F(SoundCompiler, CheckFailsIfSoundIsMissingOrSilentOrClipped) {
    writeSource("a.txt", "sound s\nmarimba: c4");
    ASSERT_TRUE(buildSounds(sourceFolder, outputFolder));
    EXPECT_TRUE(checkSounds(outputFolder, {"s"}));
    EXPECT_FALSE(checkSounds(outputFolder, {"s", "another"}));

    Audio noise(Audio::sampleRate);
    for (std::size_t i = 0; i < noise.size(); ++i) noise.left[i] = noise.right[i] = i / 50 % 2 ? 1.0F : -1.0F;
    for (const Audio& bad : {Audio(Audio::sampleRate), noise}) {
        writeMp3(outputFolder / "t.mp3", bad, 0);
        EXPECT_FALSE(checkSounds(outputFolder, {}));
    }
}

} // namespace
