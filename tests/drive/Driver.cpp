#include "drive/Driver.h"

#include "runtime/display/Stage.h"
#include "runtime/display/Text.h"

#include <algorithm>
#include <cmath>
#include <cxxabi.h>
#include <fstream>
#include <ranges>
#include <thread>

namespace drive {

using namespace rt;

namespace {

constexpr int firstFinger = 1, secondFinger = 2;
constexpr int framesOfTap = 3;

std::string nameOf(const DisplayObject& object) {
    return object.name().empty() ? "an unnamed " + className(object) : object.name();
}

const std::vector<DisplayObjectPtr>& childrenOf(const DisplayObject& object) {
    static const std::vector<DisplayObjectPtr> none;
    const auto* sprite = dynamic_cast<const Sprite*>(&object);
    return sprite ? sprite->childList() : none;
}

std::vector<std::string> splitPath(const std::string& path) {
    std::vector<std::string> parts;
    for (const auto part : std::views::split(path, '/')) parts.emplace_back(part.begin(), part.end());
    return parts;
}

// Adds all objects with this path to `found`, from front to back. The ancestors of `object` have already matched the first
// `known` parts of the path.
void collectMatches(DisplayObject& object, const std::vector<std::string>& parts, std::size_t known,
                    std::vector<DisplayObject*>& found) {
    if (object.name() == parts[known] && ++known == parts.size()) {
        found.push_back(&object);
        --known; // objects inside this object may also match the last part of the path
    }
    for (const DisplayObjectPtr& child : childrenOf(object) | std::views::reverse) collectMatches(*child, parts, known, found);
}

std::vector<DisplayObject*> findAll(const std::string& path) {
    const std::vector<std::string> parts = splitPath(path);
    std::vector<DisplayObject*> found;
    // Ignore paths with an empty part, because most objects have an empty name.
    if (std::ranges::find(parts, "") == parts.end()) collectMatches(stage(), parts, 0, found);
    return found;
}

Rect screenArea() { return {0, 0, double(stage().pixelWidth()), double(stage().pixelHeight())}; }

// Returns the part of `area` that is inside the screen and not clipped by the object or its ancestors.
Rect visibleArea(const DisplayObject& object, Rect area) {
    for (const DisplayObject* up = &object; up; up = up->parent())
        if (up->clip()) area = area.intersected(up->matrixToRoot().transformedBounds(*up->clip()));
    return area.intersected(screenArea());
}

// Returns true if `test` returns true for the object and all its ancestors.
template <class Test>
bool isTrueForObjectAndParents(const DisplayObject& object, Test test) {
    for (const DisplayObject* up = &object; up; up = up->parent())
        if (!test(*up)) return false;
    return true;
}

struct TouchResult {
    std::optional<Point> point;
    std::string reason; // if `point` is empty: the reason why the player cannot touch the object
};

// Finds a point where the player can touch the object. The object may be partly covered.
TouchResult findTouchPoint(const DisplayObject& object) {
    const auto refused = [&](const std::string& why) { return TouchResult{{}, nameOf(object) + why}; };
    if (!isTrueForObjectAndParents(object, [](const auto& up) { return up.isVisible() && up.alpha() > 0; }))
        return refused(" is hidden");
    if (!isTrueForObjectAndParents(object, [](const auto& up) { return up.isTouchable(); })) return refused(" takes no touches");
    const Rect area = visibleArea(object, object.boundsIn(stage()));
    if (area.empty()) return refused(" is not on the screen");
    constexpr double steps[] = {0.5, 0.35, 0.65, 0.2, 0.8, 0.05, 0.95};
    const DisplayObject* inTheWay = nullptr;
    for (const double down : steps) {
        for (const double across : steps) {
            const Point point{area.x + area.width * across, area.y + area.height * down};
            const DisplayObject* hit = stage().hitTest(point);
            if (hit && hit->isInside(object)) return {point, {}};
            if (!inTheWay) inTheWay = hit;
        }
    }
    const bool covered = inTheWay && !object.isInside(*inTheWay);
    return refused(covered ? " is covered by " + nameOf(*inTheWay) : " takes no touches");
}

std::string textOf(const DisplayObject& object) {
    if (const auto* text = dynamic_cast<const Text*>(&object)) return text->text();
    if (const auto* text = dynamic_cast<const BitmapText*>(&object)) return text->text();
    return {};
}

std::string escapeLineBreaks(std::string text) {
    for (std::size_t i = 0; (i = text.find('\n', i)) != std::string::npos; i += 2) text.replace(i, 1, "\\n");
    return text;
}

std::string areaText(const Rect& area) {
    return fmt::format("{:.0f},{:.0f} {:.0f}x{:.0f}", area.x, area.y, area.width, area.height);
}

void appendObjectTree(const DisplayObject& object, int depth, std::string& lines) {
    lines += fmt::format("{:{}}{}", "", depth * 2, className(object));
    if (!object.name().empty()) lines += " " + object.name();
    lines += "  " + areaText(object.boundsIn(stage()));
    if (const std::string text = textOf(object); !text.empty()) lines += fmt::format(" \"{}\"", escapeLineBreaks(text));
    if (object.alpha() != 1) lines += fmt::format(" alpha {:.2g}", object.alpha());
    if (!object.isVisible()) lines += " hidden";
    if (!object.isTouchable()) lines += " untouchable";
    lines += '\n';
    for (const DisplayObjectPtr& child : childrenOf(object)) appendObjectTree(*child, depth + 1, lines);
}

void appendVisibleTexts(const DisplayObject& object, std::string& lines) {
    if (!object.isVisible() || object.alpha() <= 0) return;
    if (const std::string text = textOf(object); !text.empty()) {
        const auto* vector = dynamic_cast<const Text*>(&object);
        const Rect letters = vector ? vector->textBounds() : static_cast<const BitmapText&>(object).textBounds();
        const Rect area = visibleArea(object, object.matrixToRoot().transformedBounds(letters));
        if (!area.empty()) lines += fmt::format("{} \"{}\"\n", areaText(area), escapeLineBreaks(text));
    }
    for (const DisplayObjectPtr& child : childrenOf(object)) appendVisibleTexts(*child, lines);
}

} // namespace

std::string className(const DisplayObject& object) {
    int status = 0;
    char* const text = abi::__cxa_demangle(typeid(object).name(), nullptr, nullptr, &status);
    std::string name = text ? text : typeid(object).name();
    std::free(text);
    return name.substr(name.rfind(':') + 1);
}

Driver::Driver() {
    options.renderMode = Renderer::RenderMode::Offscreen;
    options.wallClockFollowsGameTime = true;
    options.seed = 1;
    options.width = fakeDevice.info->screenSize.width;
    options.height = fakeDevice.info->screenSize.height;
    options.dpi = fakeDevice.info->screenSize.dpi;
}

Driver::~Driver() { quit(); }

void Driver::start() {
    if (isRunning_) throw ActionError("the game is already running");
    if (!app().start(options))
        throw ActionError("the game cannot start: graphics are not available, or another process uses the storage folder");
    isRunning_ = true;
    http().setNetwork(network);
    for (const auto& prepare : std::exchange(preparations, {})) prepare();
    if (addGame) addGame();
    app().step();
}

void Driver::quit() {
    if (!std::exchange(isRunning_, false)) return;
    app().close();
    app().step();
    shutDown();
}

void Driver::sendToBackground() {
    app().goToBackground();
    app().step();
}

void Driver::bringToForeground() {
    app().returnToForeground();
    app().step();
}

void Driver::run(double seconds) {
    constexpr double year = 365 * 86'400;
    if (seconds < 0 || seconds > year) throw ActionError("the time must be between 0 seconds and a year");
    app().runFor(seconds);
    shutDownIfExiting();
}

void Driver::runInRealTime(double seconds) {
    constexpr double hour = 3600;
    if (seconds < 0 || seconds > hour) throw ActionError("the time must be between 0 seconds and an hour");
    const auto begin = std::chrono::steady_clock::now();
    for (Ticks passed = 0; passed < ticks(seconds) && !app().isExiting(); passed += ticksPerGameStep) {
        std::this_thread::sleep_until(begin + std::chrono::duration<double>(rt::seconds(passed + ticksPerGameStep)));
        app().step();
    }
    shutDownIfExiting();
}

void Driver::shutDownIfExiting() {
    if (app().isExiting() && std::exchange(isRunning_, false)) shutDown(); // the game has closed itself
}

void Driver::resize(int width, int height, double dpi) {
    if (width < 1 || height < 1) throw ActionError("the width and the height must be above 0");
    options.width = width;
    options.height = height;
    if (dpi > 0) options.dpi = dpi;
    fakeDevice.info->screenSize = {width, height, options.dpi};
    if (!isRunning_) return;
    app().resize(width, height, dpi);
    app().step();
}

void Driver::setNetwork(NetworkAccess mode) {
    network = mode;
    if (isRunning_) http().setNetwork(mode);
}

void Driver::answerAlert(const std::string& button) {
    const std::vector<std::string> buttons = fakeDevice.systemServices->alertButtons();
    if (buttons.empty()) throw ActionError("no alert is open");
    int place = int(std::ranges::find(buttons, button) - buttons.begin());
    if (place == int(buttons.size()) && button.size() == 1 && std::isdigit(button[0])) place = button[0] - '0';
    if (!fakeDevice.systemServices->pressAlertButton(place)) throw ActionError("the alert has no button " + button);
    app().step();
}

Point Driver::touchPoint(const std::string& path) const {
    const std::vector<DisplayObject*> found = findAll(path);
    if (found.empty()) throw ActionError("there is no object named " + path);
    std::string obstacle;
    for (const DisplayObject* object : found) {
        const TouchResult result = findTouchPoint(*object);
        if (result.point) return *result.point;
        if (obstacle.empty()) obstacle = result.reason;
    }
    throw ActionError(obstacle);
}

DisplayObject* Driver::find(const std::string& path) const {
    const std::vector<DisplayObject*> found = findAll(path);
    return found.empty() ? nullptr : found.front();
}

void Driver::touch(int finger, TouchPhase phase, Point point) {
    if (!app().isInForeground()) throw ActionError("the game is in the background");
    stage().touch(finger, phase, point);
}

void Driver::tap(Point point) {
    hold(point);
    for (int i = 1; i < framesOfTap; ++i) app().step();
    release(point);
}

void Driver::hold(Point point) {
    touch(firstFinger, TouchPhase::Began, point);
    app().step();
}

void Driver::release(Point point) {
    touch(firstFinger, TouchPhase::Ended, point);
    app().step();
}

void Driver::swipe(Point from, Point to, double seconds) {
    hold(from);
    const int frames = std::max(1, int(std::lround(seconds * 60)));
    for (int i = 1; i <= frames; ++i) {
        touch(firstFinger, TouchPhase::Moved, from + (to - from) * (double(i) / frames));
        app().step();
    }
    release(to);
}

void Driver::pinch(Point centre, double factor) {
    if (factor <= 0) throw ActionError("the factor must be above 0");
    constexpr int frames = 15;
    const double wide = std::min(stage().pixelWidth(), stage().pixelHeight()) / 4.0;
    const double from = factor > 1 ? wide / factor : wide;
    const auto both = [&](TouchPhase phase, double distance) {
        touch(firstFinger, phase, centre - Point{distance, 0});
        touch(secondFinger, phase, centre + Point{distance, 0});
        app().step();
    };
    both(TouchPhase::Began, from);
    for (int i = 1; i <= frames; ++i) both(TouchPhase::Moved, from * std::pow(factor, double(i) / frames));
    both(TouchPhase::Ended, from * factor);
}

void Driver::pressKey(const std::string& name) {
    if (name != "back" && name != "menu") throw ActionError("the device has no key " + name);
    if (!app().isInForeground()) throw ActionError("the game is in the background");
    app().pressKey(name);
    app().step();
}

std::string Driver::objectTree(const std::string& path) const {
    const DisplayObject* top = path.empty() ? &stage() : find(path);
    if (!top) throw ActionError("there is no object named " + path);
    std::string lines;
    appendObjectTree(*top, 0, lines);
    return lines;
}

std::string Driver::visibleTexts() const {
    std::string lines;
    appendVisibleTexts(stage(), lines);
    return lines;
}

std::string Driver::pathTo(const DisplayObject& object) const {
    const std::optional<Point> point = findTouchPoint(object).point;
    if (!point) return {};
    std::string path = object.name();
    for (const DisplayObject* up = &object; up && !path.empty(); up = up->parent()) {
        if (up->name().empty()) continue;
        if (up != &object) path = up->name() + "/" + path;
        const std::vector<DisplayObject*> found = findAll(path);
        const auto first = std::ranges::find_if(found, [](const auto* each) { return findTouchPoint(*each).point.has_value(); });
        if (first != found.end() && *first == &object) return path;
    }
    return fmt::format("{:.0f} {:.0f}", point->x, point->y);
}

void Driver::saveScreenshot(const std::string& file) const {
    stage().snapshot(); // draw the stage twice, because a text is only sharp if it was drawn at the same position before
    const std::string picture = stage().snapshot().png();
    std::ofstream stream(file, std::ios::binary);
    if (!(stream << picture).flush()) throw ActionError("cannot write " + file);
}

} // namespace drive
