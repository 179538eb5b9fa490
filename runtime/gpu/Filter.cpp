#include "runtime/gpu/Filter.h"

namespace rt {

namespace {

constexpr double redLuminance = 0.2126, greenLuminance = 0.7152,
                 blueLuminance = 0.0722; // how much each colour adds to the perceived brightness

std::shared_ptr<Filter> filterWithColors(const std::array<double, 20>& values) {
    auto filter = std::make_shared<Filter>();
    for (std::size_t i = 0; i < values.size(); ++i) filter->colorMatrix[i] = float(values[i]);
    return filter;
}

} // namespace

std::shared_ptr<Filter> Filter::identity() {
    return filterWithColors({1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0});
}

std::shared_ptr<Filter> Filter::saturation(double amount) {
    const double own = amount + 1, r = -amount * redLuminance, g = -amount * greenLuminance, b = -amount * blueLuminance;
    return filterWithColors({own + r, g, b, 0, 0, r, own + g, b, 0, 0, r, g, own + b, 0, 0, 0, 0, 0, 1, 0});
}

// Returns a filter that draws everything in shades of `color`. Dark parts stay dark. If `amount` is below 1, part of the old
// colours remains.
std::shared_ptr<Filter> Filter::tint(Color color, double amount) {
    std::array<double, 20> m{};
    const double light[] = {redLuminance * amount, greenLuminance * amount, blueLuminance * amount};
    for (std::size_t row = 0; row < 3; ++row) {
        const double part = double(color >> (16 - 8 * row) & 0xff) / 255;
        for (std::size_t column = 0; column < 3; ++column)
            m[row * 5 + column] = part * light[column] + (row == column ? 1 - amount : 0);
    }
    m[18] = 1;
    return filterWithColors(m);
}

std::shared_ptr<Filter> Filter::masked(TexturePtr mask) {
    auto filter = identity();
    filter->mask = std::move(mask);
    return filter;
}

} // namespace rt
