#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace rt {

// Plays effects and music. `file` is a file name without its extension. Several effects can play at once; they are loaded on
// first use. No call waits for the sound device. Without a device all calls work, but nothing is heard. As soon as there is a
// device again, it plays all looping sounds.
class Sound {
public:
    using Channel = std::uint64_t; // 0: no sound

    virtual ~Sound() = default;
    virtual void setFolder(std::string folder) = 0;                                      // by default "sound" beside the program
    virtual Channel play(const std::string& file, double volume = 1, int times = 1) = 0; // 0 times = loop for ever
    virtual void stop(Channel channel) = 0;
    virtual bool playing(Channel channel) const = 0;
    // Replaces the current music.
    virtual void playMusic(const std::string& file, double volume = 1, int times = 0) = 0;
    virtual void stopMusic() = 0;
    virtual void setMusicVolume(double volume) = 0;
    virtual std::string music() const = 0; // the file name; empty if there is no music or it has ended
    virtual void pause() = 0;              // silences everything while the game is in the background
    virtual void resume() = 0;             // starts the looping sounds again
    virtual bool exists(const std::string& file) const = 0;
    virtual std::vector<std::string> played() = 0; // names of the sounds started since the last call; for tests
};

Sound& sound();
bool endSound(); // stops all sounds and closes the device; false if the device hangs

} // namespace rt
