#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace rt {

// Effects by file name without extension, several at once, loaded on first use; music and ambience loop. Without a device
// everything works and is silent.
class Sound {
public:
    using Channel = std::uint64_t; // 0: nothing plays

    virtual ~Sound() = default;
    virtual void setFolder(std::string folder) = 0;                                      // by default "sound" beside the program
    virtual Channel play(const std::string& file, double volume = 1, int times = 1) = 0; // 0 = for ever
    // Loads effects that will be played soon, beside the game: the first time comes without delay then.
    virtual void prepare(const std::vector<std::string>& files) = 0;
    virtual void stop(Channel channel) = 0;
    virtual void setVolume(Channel channel, double volume) = 0;
    virtual bool playing(Channel channel) const = 0;
    virtual void stopAll() = 0; // effects and loops, not the music
    // In place of the last.
    virtual void playMusic(const std::string& file, double volume = 1, double fadeSeconds = 0, int times = 0) = 0;
    virtual void stopMusic(double fadeSeconds = 0) = 0;
    virtual void setMusicVolume(double volume) = 0;
    virtual std::string music() const = 0; // empty: none, or it has ended
    virtual void pause() = 0;              // everything, in the background
    virtual void resume() = 0;
    virtual bool exists(const std::string& file) const = 0;
    virtual std::vector<std::string> played() = 0; // since the last call, for the driver and tests
};

Sound& sound();
void endSound(); // silence; closes the device

} // namespace rt
