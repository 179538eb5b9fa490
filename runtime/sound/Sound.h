#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace rt {

// Effects by file name without extension, several at once, loaded on first use; music and ambience loop. No call waits for a
// device. Without one everything works and is silent; once there is one, also a new one, it plays what goes on for ever.
class Sound {
public:
    using Channel = std::uint64_t; // 0: nothing plays

    virtual ~Sound() = default;
    virtual void setFolder(std::string folder) = 0;                                      // by default "sound" beside the program
    virtual Channel play(const std::string& file, double volume = 1, int times = 1) = 0; // 0 = for ever
    virtual void stop(Channel channel) = 0;
    virtual bool playing(Channel channel) const = 0;
    // In place of the last.
    virtual void playMusic(const std::string& file, double volume = 1, int times = 0) = 0;
    virtual void stopMusic() = 0;
    virtual void setMusicVolume(double volume) = 0;
    virtual std::string music() const = 0; // empty: none, or it has ended
    virtual void pause() = 0;              // silence, in the background
    virtual void resume() = 0;             // what goes on for ever begins again
    virtual bool exists(const std::string& file) const = 0;
    virtual std::vector<std::string> played() = 0; // since the last call, for the driver and tests
};

Sound& sound();
bool endSound(); // silence; false: the device hangs and cannot be closed

} // namespace rt
