#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace rt {

// Plays sound effects and music. `file` is a file name without its extension. All functions also work without a sound device.
class Sound {
public:
    using SoundId = std::uint64_t; // 0: no sound

    virtual ~Sound() = default;
    virtual void setFolder(std::string folder) = 0; // the default is the folder "sound" beside the program
    // Plays an effect. With `times` = 0, the effect loops until it is stopped.
    virtual SoundId play(const std::string& file, double volume = 1, int times = 1) = 0;
    virtual void stop(SoundId id) = 0;
    virtual bool playing(SoundId id) const = 0;
    // Fades out the current music, then plays the new music. With `times` = 0, the new music loops until it is stopped.
    virtual void playMusic(const std::string& file, double volume = 1, int times = 0) = 0;
    virtual void stopMusic() = 0;
    virtual void setMusicVolume(double volume) = 0;
    // Returns the file name of the current music without its extension, or an empty string if there is no music or it has ended.
    virtual std::string musicName() const = 0;
    virtual void pause() = 0;  // stops all sounds while the game is in the background
    virtual void resume() = 0; // starts all looping sounds again
    virtual bool exists(const std::string& file) const = 0;
    // For tests: returns the names of all sounds that were started since the last call.
    virtual std::vector<std::string> takePlayedSounds() = 0;
};

Sound& sound();
bool tryToEndSound(); // stops all sounds and closes the device; returns false if the device does not respond

} // namespace rt
