#include "Master.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Highest allowed peak; 1 is full scale. The limit is below full scale, because MP3 encoding can raise a peak by up to 2 dB.
constexpr double maxPeak = 0.75;

// Calculates each new sample from the current sample and the last two samples (a biquad filter).
struct Filter {
    double b0, b1, b2, a1, a2;

    void applyTo(std::vector<float>& samples) const {
        double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
        for (float& sample : samples) {
            const double x = sample, y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
            x2 = x1, x1 = x, y2 = y1, y1 = y;
            sample = float(y);
        }
    }
    void applyTo(Audio& audio) const {
        applyTo(audio.left);
        applyTo(audio.right);
    }
};

Filter highpass(double hertz, double q) {
    const double k = std::tan(std::numbers::pi * hertz / Audio::sampleRate), norm = 1 + k / q + k * k;
    return {1 / norm, -2 / norm, 1 / norm, 2 * (k * k - 1) / norm, (1 - k / q + k * k) / norm};
}

Filter highShelf(double hertz, double q, double decibels) {
    const double k = std::tan(std::numbers::pi * hertz / Audio::sampleRate), high = std::pow(10, decibels / 20),
                 middle = std::sqrt(high);
    const double norm = 1 + k / q + k * k;
    return {(high + middle * k / q + k * k) / norm, 2 * (k * k - high) / norm, (high - middle * k / q + k * k) / norm,
            2 * (k * k - 1) / norm, (1 - k / q + k * k) / norm};
}

// Imitates human hearing, which is less sensitive to low frequencies and more sensitive to high frequencies. The two filters are
// defined by the standard ITU-R BS.1770.
Audio applyHearingCurve(Audio audio) {
    highShelf(1681.97, 0.7072, 4).applyTo(audio);
    highpass(38.14, 0.5003).applyTo(audio);
    return audio;
}

// Makes the loudest moments of a sound quieter, so that no sample exceeds `maxPeak`. The volume changes gradually before and
// after such a peak, so that the player does not hear the change.
void limitPeaks(Audio& audio) {
    // Each sample will be multiplied by its gain. The gain may fall from 1 to 0 within 3 ms, and rise from 0 to 1 within 120 ms.
    // These are the largest changes from one sample to the next.
    constexpr float maxFall = 1 / (0.003F * Audio::sampleRate), maxRise = 1 / (0.12F * Audio::sampleRate);

    // Calculate the gain that each sample needs. For example, a sample that is twice as loud as allowed needs a gain of 0.5. A
    // quiet sample has a gain of 1.
    std::vector<float> gain(audio.size());
    for (std::size_t i = 0; i < audio.size(); ++i)
        gain[i] = float(maxPeak) / std::max({float(maxPeak), std::abs(audio.left[i]), std::abs(audio.right[i])});

    // Let the gain fall gradually before each peak. For this, go backwards and compare each sample with the sample after it.
    for (std::size_t i = audio.size(); i-- > 1;) gain[i - 1] = std::min(gain[i - 1], gain[i] + maxFall);

    // Let the gain rise gradually after each peak. For this, go forwards and compare each sample with the sample before it.
    for (std::size_t i = 1; i < audio.size(); ++i) gain[i] = std::min(gain[i], gain[i - 1] + maxRise);

    // Apply the gain.
    for (std::size_t i = 0; i < audio.size(); ++i) {
        audio.left[i] *= gain[i];
        audio.right[i] *= gain[i];
    }
}

void amplify(Audio& audio, double factor) {
    for (float& sample : audio.left) sample *= float(factor);
    for (float& sample : audio.right) sample *= float(factor);
}

Audio copyPart(const Audio& audio, std::size_t begin, std::size_t end) {
    Audio result;
    result.left.assign(audio.left.begin() + long(begin), audio.left.begin() + long(end));
    result.right.assign(audio.right.begin() + long(begin), audio.right.begin() + long(end));
    return result;
}

// Cuts the sound to `length` samples. Adds the rest, which is the echo of the last notes, to the beginning, so that a loop has no
// gap.
Audio moveEchoToBeginning(const Audio& audio, std::size_t length) {
    Audio result = copyPart(audio, 0, length);
    for (std::size_t i = length; i < audio.size(); ++i) {
        result.left[i % length] += audio.left[i];
        result.right[i % length] += audio.right[i];
    }
    return result;
}

Audio twoCopiesOf(const Audio& audio) {
    Audio result = audio;
    result.left.insert(result.left.end(), audio.left.begin(), audio.left.end());
    result.right.insert(result.right.end(), audio.right.begin(), audio.right.end());
    return result;
}

std::size_t millisecondsToSamples(double milliseconds) { return std::size_t(milliseconds * Audio::sampleRate / 1000); }

// Lets a sound begin quietly and get louder during its first `length` samples. Otherwise, a sudden start would click.
void fadeIn(Audio& audio, std::size_t length) {
    for (std::size_t i = 0; i < std::min(length, audio.size()); ++i) {
        audio.left[i] *= float(i) / float(length);
        audio.right[i] *= float(i) / float(length);
    }
}

// The sound gets quieter during the last `length` samples.
void fadeOut(Audio& audio, std::size_t length) {
    length = std::min(length, audio.size());
    for (std::size_t i = 0; i < length; ++i) { // from the last sample to the first
        const float gain = float(0.5 - 0.5 * std::cos(std::numbers::pi * double(i) / double(length)));
        audio.left[audio.size() - 1 - i] *= gain;
        audio.right[audio.size() - 1 - i] *= gain;
    }
}

// Removes the silence at the beginning and end of a sound. Also fades the sound in and out, because a sudden start or end would
// click. `maxMilliseconds` is the longest allowed length of the sound. 0: no limit.
Audio trimAndFade(const Audio& audio, double maxMilliseconds) {
    // Find the beginning and the end. The sound begins and ends where it is louder than these fractions of its peak.
    constexpr double beginThreshold = 0.01, endThreshold = 0.005;
    const double loudest = peak(audio);
    const auto isLouder = [&](std::size_t i, double threshold) {
        return std::max(std::abs(audio.left[i]), std::abs(audio.right[i])) > loudest * threshold;
    };
    std::size_t begin = 0, end = audio.size();
    while (begin < end && !isLouder(begin, beginThreshold)) ++begin;
    while (end > begin && !isLouder(end - 1, endThreshold)) --end;

    // Begin 1 ms earlier, if possible. Then the fade-in is over when the sound begins.
    const std::size_t fadeInLength = millisecondsToSamples(1);
    begin -= std::min(begin, fadeInLength);

    // Fade out during the last 80 ms. If the sound is too long, cut it, and fade out during its second half.
    std::size_t fadeOutLength = millisecondsToSamples(80);
    if (maxMilliseconds > 0 && end - begin > millisecondsToSamples(maxMilliseconds)) {
        end = begin + millisecondsToSamples(maxMilliseconds);
        fadeOutLength = millisecondsToSamples(maxMilliseconds * 0.5);
    }

    // Copy this part of the sound, and apply both fades.
    Audio result = copyPart(audio, begin, end);
    fadeOut(result, fadeOutLength);
    fadeIn(result, fadeInLength);
    return result;
}

void applyFilters(const Sound& sound, Audio& audio) {
    constexpr double smooth = 0.707; // with this quality factor, a filter emphasizes no frequency
    highpass(45, smooth).applyTo(audio);
    if (sound.treble != 0) highShelf(3000, smooth, sound.treble).applyTo(audio);
}

// Divides a sound into overlapping blocks of 400 ms, and returns the power of each block. The power tells how loud the block is.
// It is the mean of the squared samples. A shorter sound is a single block, which ends with silence.
std::vector<double> signalPowerPerBlock(const Audio& audio) {
    // A new block begins every 100 ms.
    const std::size_t blockLength = millisecondsToSamples(400), distance = millisecondsToSamples(100);
    std::vector<double> powers;

    std::size_t begin = 0;
    do {
        // Add up the squares of all samples in this block, and divide the sum by the length. The silence after a short sound also
        // counts, so always divide by the whole 400 ms.
        const std::size_t end = std::min(begin + blockLength, audio.size());
        double sum = 0;
        for (std::size_t i = begin; i < end; ++i)
            sum += double(audio.left[i]) * audio.left[i] + double(audio.right[i]) * audio.right[i];
        powers.push_back(sum / double(blockLength));

        // Go on with the next block, until the rest of the sound is too short.
        begin += distance;
    } while (begin + blockLength <= audio.size());
    return powers;
}

// The standard ITU-R BS.1770 defines the offset -0.691.
double decibels(double power) { return -0.691 + 10 * std::log10(power + 1e-12); }

// Returns the mean loudness of all blocks with at least `minLoudness` decibels. `powers` contains the power of each block.
double meanOfBlocksAbove(double minLoudness, const std::vector<double>& powers) {
    double sum = 0;
    int count = 0;
    for (const double power : powers) {
        if (decibels(power) < minLoudness) continue;
        sum += power;
        ++count;
    }

    // If all blocks are too quiet, return the loudness of silence.
    return count > 0 ? decibels(sum / count) : -100;
}

} // namespace

double peak(const Audio& audio) {
    float result = 0;
    for (const float sample : audio.left) result = std::max(result, std::abs(sample));
    for (const float sample : audio.right) result = std::max(result, std::abs(sample));
    return result;
}

// Returns how loud a sound is for the human ear, in decibels. The game's sounds are adjusted with this value, so that they fit
// together.
double loudness(const Audio& original) {
    // Divide the sound into short blocks, and measure each block. A short sound is as loud as its loudest block.
    const std::vector<double> powers = signalPowerPerBlock(applyHearingCurve(original));
    constexpr double maxShortSound = 5; // seconds
    if (original.seconds() < maxShortSound) return decibels(*std::max_element(powers.begin(), powers.end()));

    // For a longer sound, return the mean of its blocks, without the quiet blocks. First calculate the mean without silence
    // (below -70 dB). Blocks that are more than 10 dB below this mean are quiet. Example: if the mean is -20 dB, leave out all
    // blocks below -30 dB. The standard ITU-R BS.1770 defines both limits.
    constexpr double silence = -70, maxDistanceFromMean = 10;
    const double meanWithoutSilence = meanOfBlocksAbove(silence, powers);
    return meanOfBlocksAbove(meanWithoutSilence - maxDistanceFromMean, powers);
}

// Prepares a new sound for the game, before it is written as an MP3 file. Adjusts its frequencies and its loudness, so that all
// sounds of the game fit together.
Audio master(const Sound& sound, Audio audio) {
    if (peak(audio) == 0) return audio; // the sound is silent

    // Prepare a loop, which must repeat without a gap.
    if (sound.isLoop) {
        // The filters and the limiter depend on earlier samples. So process the loop twice in a row and keep the second half.
        const std::size_t length = std::size_t(std::llround(sound.length * Audio::sampleRate));
        audio = twoCopiesOf(moveEchoToBeginning(audio, length));
        applyFilters(sound, audio);
        // `sound.loudness` is the loudness that this sound must get. For example, 20 decibels more are a factor of 10.
        amplify(audio, std::pow(10, (sound.loudness - loudness(audio)) / 20));
        limitPeaks(audio);
        return copyPart(audio, length, 2 * length);
    }

    // Prepare any other sound, and remove the silence around it. Change the loudness after the first two steps, because they
    // affect it.
    applyFilters(sound, audio);
    audio = trimAndFade(audio, sound.maxMilliseconds);
    amplify(audio, std::pow(10, (sound.loudness - loudness(audio)) / 20));
    limitPeaks(audio);
    return audio;
}
