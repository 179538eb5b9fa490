#include "runtime/gpu/Filter.h"

namespace rt {

namespace {

// How much each colour adds to the perceived brightness.
constexpr double redLuminance = 0.2126, greenLuminance = 0.7152, blueLuminance = 0.0722;

std::shared_ptr<Filter> filterWithMatrix(const std::array<double, 20>& values) {
    auto filter = std::make_shared<Filter>();
    for (std::size_t i = 0; i < values.size(); ++i) filter->colorMatrix[i] = float(values[i]);
    return filter;
}

} // namespace

// clang-format off
std::shared_ptr<Filter> Filter::neutralFilter() {
    return filterWithMatrix({1, 0, 0, 0, 0,
                             0, 1, 0, 0, 0,
                             0, 0, 1, 0, 0,
                             0, 0, 0, 1, 0});
}

// Moves each colour away from the grey of the same brightness, or towards it if `amount` is negative.
std::shared_ptr<Filter> Filter::saturation(double amount) {
    const double own = amount + 1; // factor for the channel itself
    const double red = -amount * redLuminance, green = -amount * greenLuminance, blue = -amount * blueLuminance;
    return filterWithMatrix({own + red, green,       blue,       0, 0,
                             red,       own + green, blue,       0, 0,
                             red,       green,       own + blue, 0, 0,
                             0,         0,           0,          1, 0});
}
// clang-format on

// Returns a filter that shows an object in shades of `color`. Dark parts stay dark. For example, a ray gets the colour of a
// vegetable. If `amount` is 1, the old colours disappear. If `amount` is lower, a part of them remains.
std::shared_ptr<Filter> Filter::tint(Color color, double amount) {
    // The matrix has one row for each channel of the new colour: red, green, blue and alpha. Each row has 5 numbers. The first 4
    // are multiplied by the old red, green, blue and alpha. The last number is added to the result.
    std::array<double, 20> matrix{};

    // Each new channel is the brightness of the old colour, multiplied by this channel of `color`. If `amount` is below 1, add a
    // share of the old channel.
    const double luminance[] = {redLuminance * amount, greenLuminance * amount, blueLuminance * amount};
    for (std::size_t row = 0; row < 3; ++row) { // red, green, blue
        // This channel of `color`, from 0 to 1.
        const double channel = double(color >> (16 - 8 * row) & 0xff) / 255;
        for (std::size_t column = 0; column < 3; ++column) {
            const double oldColorShare = row == column ? 1 - amount : 0;
            matrix[row * 5 + column] = channel * luminance[column] + oldColorShare;
        }
    }

    // Keep the old alpha.
    constexpr std::size_t alphaFactor = 18;
    matrix[alphaFactor] = 1;
    return filterWithMatrix(matrix);
}

std::shared_ptr<Filter> Filter::masked(TexturePtr mask) {
    auto filter = neutralFilter();
    filter->mask = std::move(mask);
    return filter;
}

} // namespace rt
