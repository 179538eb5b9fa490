#include "LevelCheck.h"

#include "runtime/app/App.h"
#include "runtime/data/Json.h"

#include <cstdio>
#include <filesystem>
#include <fmt/format.h>
#include <fstream>
#include <sstream>

namespace {

std::vector<levelcheck::Problem> startProblems(const rt::Value& levels) {
    if (!std::freopen("/dev/null", "w", stderr)) return {}; // the fields tell of every step
    rt::App::Options options;
    options.mode = rt::Renderer::Mode::None;
    options.stepped = true;
    options.storage = std::filesystem::temp_directory_path() / "levelcheck";
    rt::app().start(options);
    auto problems = levelcheck::checkStarts(levels);
    rt::shutDown();
    return problems;
}

} // namespace

int main(int count, char** arguments) {
    const std::string path = count > 1 ? arguments[1] : "data/levels.json";
    std::ifstream file(path);
    if (!file) {
        fmt::print(stderr, "There is no file {}. Usage: levelcheck [FILE]\n", path);
        return 2;
    }
    std::stringstream text;
    text << file.rdbuf();
    std::string error;
    const auto levels = rt::json::parse(text.str(), &error);
    if (!levels) {
        fmt::print(stderr, "{}: {}\n", path, error);
        return 2;
    }
    auto problems = levelcheck::checkLevels(*levels);
    if (problems.empty()) problems = startProblems(*levels);
    for (const auto& problem : problems) fmt::print("level {}, {}: {}\n", problem.level, problem.key, problem.text);
    return problems.empty() ? 0 : 1;
}
