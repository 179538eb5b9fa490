#include "monkey/Session.h"

#include <cstdlib>
#include <fmt/format.h>
#include <map>
#include <memory>
#include <sys/wait.h>

namespace {

using monkey::Session;

constexpr const char* usage = R"(monkey [--seed FIRST] [--seeds COUNT] [--minutes N] [--jobs N] [--shots 1]
Plays the game at random to find bugs. See tests/monkey/README.md.
  --seed FIRST   the seed of the first game; the next games use the seeds after it (default: 1)
  --seeds COUNT  the number of games (default: 1)
  --minutes N    how long each game is played, in game time (default: 30)
  --jobs N       how many games are played at the same time (default: 1)
  --shots 1      save a screenshot of each kind of window and of each bug, and keep the folder of each game
)";

class Report {
public:
    void addSession(const Session& career, int minutes) {
        const rt::Value& memory = career.memory();
        seconds_ += memory["seconds"].number();
        for (auto& [name, tally] : tallies_)
            for (const rt::Value counts = memory[name]; const auto& [what, count] : counts.members())
                tally[what] += count.integer();
        if (career.bugText().empty()) {
            fmt::print("seed {}: no bug found in {} runs, played by {}\n", career.seed(), memory["runs"].integer(),
                       memory["who"].text());
        } else {
            ++bugCount_;
            fmt::print("seed {}: BUG: {}\n{}    to repeat: monkey --seed {} --minutes {}    details: {}\n", career.seed(),
                       career.bugText(), career.lastActions(), career.seed(), minutes, career.folder());
        }
        std::fflush(stdout);
    }
    int printSummary() const {
        for (const auto& [name, tally] : tallies_) {
            fmt::print("\n{} ({} kinds):", name, tally.size());
            for (const auto& [what, count] : tally) fmt::print(" {} {},", what, count);
            fmt::print("\n");
        }
        fmt::print("\n{:.2f} hours of game time, {} bugs found\n", seconds_ / 3600, bugCount_);
        return bugCount_ == 0 ? EXIT_SUCCESS : EXIT_FAILURE;
    }

private:
    std::map<std::string, std::map<std::string, int>> tallies_{{"deeds", {}}, {"warnings", {}}, {"windows", {}}};
    double seconds_ = 0;
    int bugCount_ = 0;
};

} // namespace

int main(int count, char** arguments) {
    std::map<std::string, int> options{{"--seed", 1}, {"--seeds", 1}, {"--minutes", 30}, {"--jobs", 1}, {"--shots", 0}};
    for (int i = 1; i < count; i += 2) {
        const int value = i + 1 < count ? std::atoi(arguments[i + 1]) : 0;
        if (!options.contains(arguments[i]) || value < 1) return fmt::print(stderr, "{}", usage), 2;
        options[arguments[i]] = value;
    }
    setenv("TZ", "UTC", 1); // games with the same seed must have the same dates on every computer
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);

    Report report;
    std::map<pid_t, std::unique_ptr<Session>> running;
    const auto begin = [&running](std::unique_ptr<Session> career) {
        const pid_t process = career->beginRun();
        running[process] = std::move(career);
    };
    for (int seed = options["--seed"], end = seed + options["--seeds"]; seed < end || !running.empty();) {
        while (seed < end && std::ssize(running) < options["--jobs"])
            begin(std::make_unique<Session>(seed++, options["--minutes"] * 60.0, options["--shots"] > 0));
        int status = 0;
        auto ended = running.extract(wait(&status));
        if (!ended) continue;
        if (ended.mapped()->endRun(status))
            begin(std::move(ended.mapped()));
        else
            report.addSession(*ended.mapped(), options["--minutes"]);
    }
    return report.printSummary();
}
