#pragma once

#include "runtime/display/DisplayObject.h"
#include "runtime/gpu/Gpu.h"
#include "runtime/gpu/Painter.h"

#include <array>
#include <memory>
#include <vector>

namespace rt {

// Records what is painted and draws it afterwards in as few calls as possible. What has to be drawn off-screen first (masked
// groups, turned clip rectangles, frozen sprites) becomes a pass of its own that runs before the others, so no target is entered
// twice.
class Canvas final : public Painter {
public:
    struct Box { // whole pixels
        int left = 0, top = 0, right = 0, bottom = 0;
        bool operator==(const Box&) const = default;
        bool empty() const { return left >= right || top >= bottom; }
        double size() const { return empty() ? 0 : double(right - left) * double(bottom - top); }
        Box cut(const Box& other) const;
        Box joined(const Box& other) const;
        bool holds(double x0, double y0, double x1, double y1) const {
            return x0 >= left && y0 >= top && x1 <= right && y1 <= bottom;
        }
        bool holds(const Box& other) const { return holds(other.left, other.top, other.right, other.bottom); }
    };
    struct Target {
        GLuint framebuffer = 0;
        int width = 0, height = 0;
        bool operator==(const Target&) const = default;
    };

    explicit Canvas(Gpu& gpu) : gpu_(gpu) {}
    ~Canvas() override;

    // Runs `paint`, in pixels, and draws into that part of the target. Without `clear` it keeps what it shows; without a
    // background it is cleared to transparent. False: nothing was drawn, because it is the same as the last time and no texture
    // has changed since.
    bool record(const Target& target, const Box& part, bool clear, std::optional<Color> background,
                const std::function<void()>& paint);
    void forget() { last_ = {}; } // the next recording is drawn in any case
    bool recording() const { return pass_ != nullptr; }

    void paint(const DisplayObject& object) override;
    void paintAt(const DisplayObject& object, const Matrix& place); // in place of its own
    void quad(const Texture& texture, const Rect& area, Color color, double alpha, bool smooth) override;
    void quad(const Texture& texture, const Matrix& place, Color color, double alpha) override;
    void solid(const Rect& area, Color color, double alpha) override;
    TexturePtr capture(const std::function<void()>& paint, double scale, Rect& area, const TexturePtr& last) override;
    double pixelsPerUnit() const override;
    bool shows(const Rect& area) const override;
    const Counts& counts() const override { return counts_; }

private:
    static constexpr int far = 1 << 24;
    static constexpr Box everything{-far, -far, far, far};

    struct Vertex {
        float x, y, u, v;
        std::uint32_t color;
        float slot;
    };
    struct Slot {
        GLuint texture = 0;
        Sampling sampling = Sampling::Smooth;
        bool operator==(const Slot&) const = default;
    };
    struct Effect {
        std::array<float, 20> colors;
        GLuint mask = 0;
        Matrix maskPlace; // from pixels to the mask's texture
        Rect maskPart;    // within it
        bool operator==(const Effect&) const = default;
    };
    struct State {
        Matrix place;
        double alpha = 1;
        Blend blend = Blend::Normal;
        Box clip = everything;
        int effect = -1;       // of effects_
        bool onScreen = false; // what lies below is opaque
    };
    struct Call {
        Blend blend;
        Box clip;
        int effect;
        std::size_t first, quads = 0;
        int slotCount = 0;
        std::array<Slot, Gpu::slots> slots;
    };
    struct Pass {
        Box clip; // that of everything painted in it
        Target target;
        Box area; // of the pixels that the target shows
        bool clear = true;
        Color background = 0;
        float backgroundAlpha = 0;
        Box drawn{far, far, -far, -far};
        Box cover;                 // the largest solid part of a frozen picture: it hides what was painted before
        std::size_t coveredBy = 0; // the quad that shows it
        std::vector<Vertex> vertices;
        std::vector<Call> calls;
    };
    struct Trace {          // that a quad leaves
        std::uint64_t look; // the same for what looks the same in the same place, and for nothing else
        Box box;
    };
    struct Drawn {
        std::uint64_t setting = 0;
        std::vector<Trace> quads;
    };
    struct Spare { // an off-screen target
        GLuint texture, framebuffer;
        int width, height;
        bool used;
        int idle;
        std::uint64_t look; // of what is drawn into it
    };
    using Corners = std::array<Point, 4>; // around the quad

    void emit(const Slot& slot, const Corners& corners, const Corners& at, Color color, double alpha, bool opaque, double pixels);
    Call& callFor(const Slot& slot, Blend blend, const Box& clip, bool within, double pixels, int& index);
    void drawTexture(const Texture& texture, const Matrix& place, const Rect& area, Color color, double alpha, bool smooth);
    void paintGroup(const DisplayObject& object, const Filter* filter, const std::optional<Rect>& turnedClip);
    static int low(double edge); // the whole pixel, also of what lies far outside
    void noteCover(const Rect& pixels, double alpha);
    int effectFor(const Effect& effect);
    Pass collect(const State& state, const std::function<void()>& paint);
    Spare& spare(int width, int height);

    std::uint64_t lookOf(GLuint texture) const;
    std::uint64_t lookOf(const Effect& effect) const;
    std::vector<Trace> tracesOf(const Pass& pass) const;
    std::vector<Box> changedParts(const Pass& pass);
    static Pass cut(const Pass& whole, const Box& part);
    static void leaveOut(const Box& hidden, Pass& pass);
    void run();
    void run(const Pass& pass, std::size_t firstQuad);
    void draw(const Call& call, const Pass& pass, std::size_t firstQuad);
    void apply(const Call& call, const Pass& pass, bool many);
    void setBlend(Blend blend);
    void setClip(const Box& wanted, const Pass& pass);
    void endFrame();

    Gpu& gpu_;
    State state_;
    Pass* pass_ = nullptr;
    std::vector<Pass> passes_; // finished ones, in the order in which they must run
    std::vector<Effect> effects_;
    std::vector<std::unique_ptr<Spare>> spares_;
    std::vector<std::shared_ptr<Texture::Storage>> captured_; // held until they are drawn
    GLuint buffer_ = 0;
    unsigned context_ = 0;
    Drawn last_;
    Counts counts_;
};

} // namespace rt
