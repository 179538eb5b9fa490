#include "LevelCheck.h"

#include "data/Json.h"

#include <fmt/format.h>
#include <fstream>
#include <sstream>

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
    const auto problems = levelcheck::checkLevels(*levels);
    for (const auto& problem : problems) fmt::print("level {}, {}: {}\n", problem.level, problem.key, problem.text);
    return problems.empty() ? 0 : 1;
}
