#include "runtime/layout/Layout.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <set>

using namespace rt;

namespace {

// Draws this layout and all layouts inside it, as the game does when it opens a dialog. Skips the layouts whose names are already
// in `drawn`.
void drawLayouts(const Layout& layout, std::set<std::string>& drawn) {
    if (!drawn.insert(layout.classPath()).second) return;
    for (int frame = 0; frame < layout.frameCount(); ++frame) {
        const Rect area = layout.bounds(frame);
        Bitmap picture(int(std::ceil(area.width)) + 1, int(std::ceil(area.height)) + 1);
        layout.drawDecoration(picture, frame, {1, 0, 0, 1, -area.x, -area.y});
    }
    for (const LayoutChild& child : layout.children(0))
        if (child.layout) drawLayouts(*child.layout, drawn);
}

void openingASmallDialog(benchmark::State& state) {
    for (auto _ : state) {
        clearLayoutCache();
        std::set<std::string> drawn;
        if (const LayoutPtr layout = loadLayout("NotificationDialog"))
            drawLayouts(*layout, drawn);
        else
            state.SkipWithError("build the target \"assets\" first");
    }
    state.SetLabel("required: much less than 100 ms");
}
BENCHMARK(openingASmallDialog)->Unit(benchmark::kMillisecond);

} // namespace
