#include "Plot.h"

#include <fmt/format.h>

namespace levelbench {

namespace {

constexpr int leftMargin = 50, topMargin = 50, pixelsPerLevel = 13, pixelsPerPercent = 4, levelsPerLocation = 15;
constexpr std::pair<const char*, const char*> colours[] = {
    {"lesson", "#3c9d48"}, {"ordinary", "#2f7fc1"}, {"hard", "#e08a1e"}, {"boss", "#c8323c"}};

int xOf(int level) { return leftMargin + level * pixelsPerLevel; }
double yOf(double percent) { return topMargin + (100 - percent) * pixelsPerPercent; }

const char* colourOf(const std::string& kind) {
    for (const auto& [name, colour] : colours)
        if (kind == name) return colour;
    return "#000";
}

std::string labelSvg(double x, double y, const std::string& text, const char* colour = "#444") {
    return fmt::format("<text x='{:g}' y='{:g}' fill='{}'>{}</text>\n", x, y, colour, text);
}

std::string axesSvg(int lastLevel) {
    std::string svg;
    for (int percent = 0; percent <= 100; percent += 25)
        svg += fmt::format("<path d='M{} {:g}H{}' stroke='#ddd'/>\n", leftMargin, yOf(percent), xOf(lastLevel + 1)) +
               labelSvg(leftMargin - 24, yOf(percent) + 4, fmt::format("{} %", percent));
    for (int level = 5; level <= lastLevel; level += 5) {
        svg += labelSvg(xOf(level), yOf(0) + 18, std::to_string(level));
        if (level % levelsPerLocation == 0)
            svg += fmt::format("<path d='M{} {}V{:g}' stroke='#bbb'/>\n", xOf(level) + 6, topMargin, yOf(0));
    }
    int x = leftMargin + 140;
    svg += labelSvg(x, 26, "Games won by the simple player:");
    for (x += 70; const auto& [name, colour] : colours) svg += labelSvg(x += 70, 26, name, colour);
    return svg + labelSvg(x + 150, 26, "and by one who moves at random", "#999");
}

} // namespace

std::string diagramSvg(const std::map<int, Measurement>& measures, const std::map<int, Aim>& aims) {
    const int lastLevel = measures.empty() ? 0 : measures.rbegin()->first;
    std::string bands, dots, simple, random;
    for (const auto& [level, measure] : measures) {
        const Aim& aim = aims.at(level);
        bands += fmt::format("<rect x='{}' y='{:g}' width='11' height='{}' fill='{}' opacity='.16'/>\n", xOf(level) - 5,
                             yOf(aim.maxWinPercent()), (aim.maxWinPercent() - aim.minWinPercent()) * pixelsPerPercent,
                             colourOf(aim.kind));
        dots +=
            fmt::format("<circle cx='{}' cy='{:g}' r='4' fill='{}'/>\n", xOf(level), yOf(measure.winPercent), colourOf(aim.kind));
        simple += fmt::format("{},{:g} ", xOf(level), yOf(measure.winPercent));
        random += fmt::format("{},{:g} ", xOf(level), yOf(measure.randomWinPercent));
    }
    return fmt::format(
        "<svg xmlns='http://www.w3.org/2000/svg' width='{0}' height='{1:g}' font-family='sans-serif' font-size='13' "
        "text-anchor='middle'>\n<rect width='{0}' height='{1:g}' fill='#fff'/>\n{2}{3}"
        "<polyline points='{4}' fill='none' stroke='#aaa'/>\n<polyline points='{5}' fill='none' stroke='#444'/>\n"
        "{6}</svg>\n",
        std::max(xOf(lastLevel + 2), 820), yOf(0) + 30, axesSvg(lastLevel), bands, random, simple, dots);
}

} // namespace levelbench
