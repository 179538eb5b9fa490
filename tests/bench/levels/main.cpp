#include "LevelFiles.h"
#include "LevelFilter.h"
#include "Plot.h"
#include "Project.h"
#include "base/log/Log.h"
#include "runtime/app/App.h"
#include "runtime/app/Process.h"
#include "runtime/data/Log.h"
#include "toolkit/particles/ParticleManager.h"

#include <fmt/ranges.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using namespace levelbench;

namespace {

constexpr const char* usage =
    "./bench levels [LEVELS...] [--location N] [--seeds N] [--tune|--stars] [--jobs N] [--plot FILE.svg]\n"
    "Measures how difficult the levels are. See data/levels/README.md. LEVELS are numbers such as 7, or ranges such as 16-30.\n"
    "Without arguments, measures all levels and draws the diagram art/sheets/win_rates.svg.\n";

struct Task {
    levelcheck::LevelFilter selection;
    MeasureOptions measureOptions;
    int jobs = int(std::thread::hardware_concurrency());
    std::string plotFile;
};

Task readTask(const std::vector<std::string>& words) {
    Task task;
    for (std::size_t i = 0; i < words.size(); ++i) {
        if (words[i] == "--tune")
            task.measureOptions.choosesLimit = task.measureOptions.choosesScores = true;
        else if (words[i] == "--stars")
            task.measureOptions.choosesScores = true;
        else if (words[i] == "--seeds")
            task.measureOptions.gameCount = std::max(1, std::stoi(words.at(++i)));
        else if (words[i] == "--jobs")
            task.jobs = std::stoi(words.at(++i));
        else if (words[i] == "--plot")
            task.plotFile = words.at(++i);
        else if (!task.selection.readArgument(words, i))
            throw std::invalid_argument(words[i]);
    }
    if (task.selection.areAllLevelsSelected() && task.plotFile.empty() && !task.measureOptions.choosesScores &&
        task.measureOptions.gameCount == MeasureOptions().gameCount)
        task.plotFile = "art/sheets/win_rates.svg";
    return task;
}

[[noreturn]] void measureAndExit(const rt::Value& record, const Aim& aim, const MeasureOptions& trial, Measurement& result) {
    rt::App::Options options;
    options.renderMode = rt::Renderer::RenderMode::None;
    options.wallClockFollowsGameTime = true;
    options.storageFolder = scratchPath("levelbench");
    setenv("SDL_AUDIODRIVER", "none", 1);
    hollyfen::Log::writesToTerminal = false;
    hollyfen::ParticleManager::isPaused = true;
    rt::app().start(options);
    rt::log::setSink([](rt::log::LogLevel, const std::string&) {});
    result = measureLevel(record, aim, trial);
    rt::shutDown();
    std::filesystem::remove_all(options.storageFolder);
    rt::endProcess(0);
}

// Measures each level in its own process, because the game keeps global state.
std::map<int, Measurement> measureAll(const rt::Value& levels, std::map<int, Aim>& aims, const Task& task) {
    const auto& records = levels.members();
    auto* const results = static_cast<Measurement*>(
        mmap(nullptr, (records.size() + 1) * sizeof(Measurement), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    for (std::size_t i = 0; i < records.size(); ++i) {
        const Aim& aim = aims[records[i].second["id"].integer()];
        if (int(i) >= task.jobs) wait(nullptr);
        if (fork() == 0) measureAndExit(records[i].second, aim, task.measureOptions, results[i]);
    }
    while (wait(nullptr) > 0) {
    }
    std::map<int, Measurement> measures;
    for (std::size_t i = 0; i < records.size(); ++i) measures[records[i].second["id"].integer()] = results[i];
    return measures;
}

bool printReport(const std::map<int, Measurement>& measures, const std::map<int, Aim>& aims) {
    fmt::print("level kind      aim  wins random  limit  needed       scores        3 stars  stars  finale  x real time\n");
    bool sound = true;
    double stars = 0;
    for (const auto& [level, found] : measures) {
        const Aim& aim = aims.at(level);
        const std::string complaint = errorText(level, found, aim);
        fmt::print("{:5} {:8} {:4} {:5.1f} {:6.1f} {:6}  {:3}  {:4} {:6.0f} % {:6.2f} {:5.0f} s {:7.0f}  {}\n", level, aim.kind,
                   aim.intendedWinPercent, found.winPercent, found.randomWinPercent, found.limit,
                   fmt::join(found.neededLimitQuartiles, " "), fmt::join(found.scoreTargets, " "), found.threeStarPercent,
                   found.averageStars, found.finaleSeconds, found.simulationSpeed, complaint);
        sound &= complaint.empty();
        stars += found.averageStars;
    }
    fmt::print("A player who wins each of these {} levels once gets about {:.0f} stars.\n", measures.size(), stars);
    return sound;
}

} // namespace

int main(int count, char** arguments) try {
    const Task task = readTask({arguments + 1, arguments + count});
    std::map<int, Aim> aims = readAims("tests/bench/levels/aims.txt");
    const auto measures = measureAll(task.selection.selectedLevels(assetc::readLevels("data/levels")), aims, task);
    if (!task.plotFile.empty()) assetc::writeFile(std::filesystem::absolute(task.plotFile), diagramSvg(measures, aims));
    return printReport(measures, aims) ? 0 : 1;
} catch (const assetc::Fault& fault) {
    fmt::print(stderr, "{}\n", fault.what());
    return 2;
} catch (const std::logic_error&) {
    fmt::print(stderr, "{}", usage);
    return 2;
}
