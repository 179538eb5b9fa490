#include "Check.h"
#include "Master.h"
#include "Mp3.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace fs = std::filesystem;

namespace {

constexpr double silentLoudness = -45; // LUFS
// Longest allowed silence at the beginning of a sound, in seconds. After a longer silence, buttons would seem to react slowly.
constexpr double maxLeadingSilence = 0.03;
constexpr double maxTrailingSilence = 0.5;       // seconds
constexpr double maxFolderKilobytes = 12 * 1024; // kilobytes

double decibels(double value) { return 20 * std::log10(value + 1e-6); }

enum class Side { Beginning, End };

// Returns the length of the silence at the beginning or end of the sound, in seconds.
double silenceSeconds(const Audio& audio, Side side) {
    constexpr float maxQuietSample = 0.003F; // 1 is full scale

    // Count the quiet samples, from this side of the sound to the first loud sample.
    std::size_t quietCount = 0;
    while (quietCount < audio.size()) {
        const std::size_t i = side == Side::Beginning ? quietCount : audio.size() - 1 - quietCount;
        const bool isQuiet = std::max(std::abs(audio.left[i]), std::abs(audio.right[i])) < maxQuietSample;
        if (!isQuiet) break;
        ++quietCount;
    }

    return double(quietCount) / Audio::sampleRate;
}

// Compares the step from the last sample to the first sample with the steps between neighbouring samples. If the result is above
// 1, the loop clicks.
double loopClickStrength(const Audio& audio) {
    const std::size_t size = audio.size(), near = std::min<std::size_t>(2000, size - 1);
    float largest = 1e-4F;
    for (std::size_t i = 1; i < near; ++i)
        largest = std::max(
            {largest, std::abs(audio.left[i] - audio.left[i - 1]), std::abs(audio.left[size - i] - audio.left[size - i - 1])});
    return std::abs(audio.left[0] - audio.left[size - 1]) / largest;
}

} // namespace

// Measures all MP3 files in a folder, and prints a table. `wanted` contains the names of sounds that must exist. Returns false if
// a sound has a fault or is missing, if there are no sounds, or if all sounds together are too large.
bool checkSounds(const fs::path& folder, const std::vector<std::string>& wanted) {
    // Find the MP3 files.
    std::vector<fs::path> files;
    for (const auto& entry : fs::directory_iterator(folder))
        if (entry.path().extension() == ".mp3") files.push_back(entry.path());
    std::sort(files.begin(), files.end());

    bool good = !files.empty(); // the result of this function
    double kilobytes = 0;

    // Print the heading of the table. "lead" and "tail" are the seconds of silence at the beginning and end. If "seam" is above
    // 1, the sound clicks when it repeats.
    std::printf("%-28s %7s %6s %6s %6s %6s %5s %5s\n", "sound", "seconds", "LUFS", "peak", "lead", "tail", "seam", "KB");
    for (const fs::path& file : files) {
        // Measure the sound.
        const Audio audio = readMp3(file);
        const double size = double(fs::file_size(file)) / 1024;
        kilobytes += size;
        const double lufs = audio.size() > 0 ? loudness(audio) : -100, peakDecibels = decibels(peak(audio));
        const double leadingSilence = silenceSeconds(audio, Side::Beginning);
        const double trailingSilence = silenceSeconds(audio, Side::End);

        // Find out whether the sound has a fault.
        const char* fault = "";
        if (lufs < silentLoudness)
            fault = "  SILENT";
        else if (peakDecibels >= 0)
            fault = "  CLIPPED";
        else if (leadingSilence > maxLeadingSilence)
            fault = "  STARTS LATE";
        else if (trailingSilence > maxTrailingSilence)
            fault = "  SILENT END";
        if (*fault != '\0') good = false;

        // Print the line of this sound.
        std::printf("%-28s %7.2f %6.1f %6.1f %6.3f %6.3f %5.2f %5.0f%s\n", file.stem().c_str(), audio.seconds(), lufs,
                    peakDecibels, leadingSilence, trailingSilence, audio.size() > 1 ? loopClickStrength(audio) : 0, size, fault);
    }

    // Report the missing sounds.
    for (const std::string& name : wanted) {
        if (fs::exists(folder / (name + ".mp3"))) continue;
        std::printf("%-28s MISSING\n", name.c_str());
        good = false;
    }

    // Check the size of all sounds together.
    std::printf("%zu sounds, %.1f MB\n", files.size(), kilobytes / 1024);
    if (kilobytes > maxFolderKilobytes) {
        std::printf("TOO LARGE: all sounds together may have at most %.0f MB\n", maxFolderKilobytes / 1024);
        good = false;
    }
    return good;
}
