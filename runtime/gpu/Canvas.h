#pragma once

#include "runtime/display/DisplayObject.h"
#include "runtime/gpu/Gpu.h"
#include "runtime/gpu/Painter.h"

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

namespace rt {

// Records everything that is painted, then draws it in as few draw calls as possible. Must be destroyed before its OpenGL
// context.
class Canvas final : public Painter {
public:
    // Larger coordinates are limited to this value, so that they fit into an int.
    static constexpr int maxCoordinate = 1 << 24;
    struct PixelBox { // a rectangle whose edges lie on whole pixels
        int left = 0, top = 0, right = 0, bottom = 0;
        bool operator==(const PixelBox&) const = default;
        bool empty() const { return left >= right || top >= bottom; }
        double area() const { return empty() ? 0 : double(right - left) * double(bottom - top); }
        PixelBox intersected(const PixelBox& other) const;
        PixelBox united(const PixelBox& other) const;
        bool contains(double x0, double y0, double x1, double y1) const {
            return x0 >= left && y0 >= top && x1 <= right && y1 <= bottom;
        }
        bool contains(const PixelBox& other) const { return contains(other.left, other.top, other.right, other.bottom); }
    };
    struct RenderTarget {
        GLuint framebuffer = 0;
        int width = 0, height = 0;
        bool operator==(const RenderTarget&) const = default;
    };
    struct Background {               // what the target contains before the objects are drawn
        std::optional<Color> color{}; // none: transparent
        bool keepsOldPixels = false;  // true: `color` is ignored
    };

    explicit Canvas(Gpu& gpu) : gpu_(gpu) {}
    ~Canvas() override;

    // Draws the output of `paint` into a part of the target. If nothing has changed since the last call, draws nothing and
    // returns false.
    bool drawIfChanged(const RenderTarget& target, const PixelBox& part, const Background& background,
                       const std::function<void()>& paint);
    void forceFullRedraw() { lastFrame_ = {}; }
    bool isRecording() const { return currentPass_ != nullptr; }

    void paint(const DisplayObject& object) override;
    void paintAt(const DisplayObject& object, const Matrix& place); // uses `place` instead of the object's own matrix
    void drawQuad(const Texture& texture, const Rect& area, Color color, double alpha, bool smooth) override;
    void drawQuad(const Texture& texture, const Matrix& place, Color color, double alpha) override;
    void drawRect(const Rect& area, Color color, double alpha) override;
    TexturePtr paintToTexture(const std::function<void()>& paint, double scale, Rect& area,
                              const TexturePtr& oldTexture) override;
    double pixelsPerUnit() const override;
    bool isAreaVisible(const Rect& area) const override;
    const FrameStatistics& frameStatistics() const override { return frameStatistics_; }

private:
    static constexpr PixelBox everything{-maxCoordinate, -maxCoordinate, maxCoordinate, maxCoordinate};

    struct Vertex {
        float x, y, u, v;    // position in pixels, and position on the texture from 0 to 1
        std::uint32_t color; // 0xAABBGGRR, premultiplied by alpha
        float textureSlot;   // index in DrawCall::textures
    };
    struct TextureSlot { // a texture of a draw call, and how it is read
        GLuint texture = 0;
        Sampling sampling = Sampling::Smooth;
        bool operator==(const TextureSlot&) const = default;
    };
    struct ShaderEffect { // what the shader does for a Filter
        std::array<float, 20> colorMatrix;
        GLuint mask = 0;    // texture with the mask; 0: no mask
        Matrix pixelToMask; // converts pixels of the target to texture coordinates of the mask
        Rect maskPart;      // the part of the texture that contains the mask, in texture coordinates
        bool operator==(const ShaderEffect&) const = default;
    };
    struct State {
        Matrix matrix;
        double alpha = 1;
        Blend blend = Blend::Normal;
        PixelBox clip = everything;
        int effectIndex = -1; // index in effects_; -1: no effect
        // True if the target has an opaque background, like the screen. False for a texture that can be transparent.
        bool isTargetOpaque = false;
    };
    using Corners = std::array<Point, 4>; // the corners of a quad, clockwise
    struct Quad {
        TextureSlot texture;
        Corners corners;          // in pixels of the target
        Corners textureCorners{}; // from 0 to 1
        Color color = 0xffffff;
        double alpha = 1;
        double coveredPixelCount = 0; // number of target pixels in the quad; 0: do not treat the quad as a large quad
        bool isTextureOpaque = false; // only needed for large quads
        Rect opaquePart{};            // an opaque part of the quad, in pixels of the target; empty: none is known
    };
    struct DrawCall {
        Blend blend;
        PixelBox clip;
        int effectIndex;
        std::size_t firstQuadInPass, quadCount = 0;
        int textureCount = 0;
        std::array<TextureSlot, Gpu::textureSlotCount> textures;
        void leaveOutQuadsBefore(std::size_t quadInPass) {
            const std::size_t end = firstQuadInPass + quadCount;
            firstQuadInPass = std::clamp(quadInPass, firstQuadInPass, end);
            quadCount = end - firstQuadInPass;
        }
    };
    struct OffscreenTarget { // a texture into which groups of objects are drawn; it is used again in later frames
        GLuint texture, framebuffer;
        int width, height;
        bool isInUse = true; // true: used in the current frame
        int idleFrames = 0;  // number of frames since the target was last used
    };
    // The draw calls for one target. Sprites with cacheAsTexture() and most objects with a mask have their own pass, which draws
    // them off-screen.
    struct RenderPass {
        PixelBox clip; // nothing is drawn outside this rectangle
        RenderTarget target;
        PixelBox targetArea; // the part of the painted scene that fills the target, in the same coordinates as `vertices`
        std::optional<GLuint> groupTexture; // the target's texture if drawOffscreen() draws a group of objects; otherwise none
        // The target's texture if paintToTexture() has recorded the pass; otherwise null. Keeps the texture alive until it is
        // drawn.
        std::shared_ptr<Texture::PixelStorage> cachedTexture;
        Background background;
        PixelBox drawnArea{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate}; // bounds of all quads
        PixelBox opaqueArea;                   // the largest opaque area of a single quad; it hides everything behind it
        std::size_t quadsBehindOpaqueArea = 0; // number of quads that were added before this quad
        std::vector<Vertex> vertices;
        std::vector<DrawCall> calls;
        std::size_t firstQuadInBuffer = 0; // index of the pass's first quad in the vertex buffer; set by uploadVertices()
    };
    struct QuadFingerprint { // describes a quad, to find out whether the quad has changed since the last recording
        std::uint64_t hash;  // hash of the quad's appearance and position
        PixelBox box;
    };
    struct RenderSettings { // if one of them changes, the whole frame must be drawn again
        RenderTarget target;
        PixelBox drawnArea;
        Color backgroundColor = 0;
        bool keepsOldPixels = false;
        bool operator==(const RenderSettings&) const = default;
    };
    struct FrameFingerprint {
        RenderSettings renderSettings;
        std::vector<QuadFingerprint> quads;
    };

    void addQuad(const Quad& quad);
    int addToDrawCall(const Quad& quad, Blend blend, bool isCutOff);
    bool canShareClipRect(const DrawCall& call, bool isCutOff) const;
    int findOrAddTexture(DrawCall& call, const Quad& quad) const;
    void drawTexture(const Texture& texture, const Matrix& place, const Rect& area, Color color, double alpha, bool smooth);
    void paintWithFilterAndRotatedClip(const DisplayObject& object, const std::optional<Rect>& rotatedClip);
    void addQuadWithEffect(const Quad& quad, const ShaderEffect& effect);
    void addColorChange(const std::array<float, 20>& colorMatrix);
    void paintGroup(const DisplayObject& object, const Filter* filter, const std::optional<Rect>& rotatedClip);
    std::optional<ShaderEffect> effectForGroup(const DisplayObject& object, const Filter* filter) const;
    static bool isSingleQuadWithoutEffects(const RenderPass& group);
    static Quad onlyQuadOf(const RenderPass& group);
    Quad drawOffscreen(RenderPass group, const Corners& corners);
    double shrinkFactorFor(const Rect& pixels) const;
    std::array<float, 20> combinedWithFiltersOfAncestors(const std::array<float, 20>& colorMatrix) const;
    void addMask(ShaderEffect& effect, const Texture& mask, const Rect& maskedArea) const;
    static int roundedDown(double edge); // to a whole pixel; limits very large values
    static int roundedUp(double edge) { return -roundedDown(-edge); }
    void noteOpaquePart(const Rect& pixels, double alpha);
    int findOrAddEffect(const ShaderEffect& effect);
    RenderPass recordPass(const State& state, const std::function<void()>& paint);
    OffscreenTarget& takeOffscreenTarget(int minWidth, int minHeight);

    std::uint64_t hashOf(GLuint texture) const;
    std::uint64_t hashOf(const ShaderEffect& effect) const;
    std::uint64_t hashOf(const RenderPass& pass) const;
    std::vector<QuadFingerprint> fingerprintsOf(const RenderPass& pass) const;
    std::vector<PixelBox> changedParts(const RenderPass& pass);
    static std::optional<std::size_t> findQuadThatFills(const PixelBox& part, const RenderPass& pass);
    static RenderPass croppedPass(const RenderPass& whole, const PixelBox& part);
    static void addVisibleQuads(const DrawCall& call, const RenderPass& whole, RenderPass& cropped);
    static void addDrawCallWithoutHiddenArea(const DrawCall& call, const PixelBox& hidden, RenderPass& pass);
    bool drawChanges(const RenderPass& frame);
    void drawPasses(std::vector<RenderPass>& passes);
    void uploadVertices(std::vector<RenderPass>& passes);
    void drawPass(const RenderPass& pass);
    void drawCall(const DrawCall& call, const RenderPass& pass);
    void drawWithOneTextureAtATime(const DrawCall& call, const RenderPass& pass);
    void prepareCall(const DrawCall& call, const RenderPass& pass, bool usesManyTextures);
    void setBlend(Blend blend);
    void setClip(const PixelBox& clip, const RenderPass& pass);
    void endFrame();

    Gpu& gpu_;
    State state_;
    RenderPass* currentPass_ = nullptr;
    std::vector<RenderPass> offscreenPasses_; // recorded passes that draw into textures, in the order in which they will be drawn
    std::vector<ShaderEffect> effects_;
    std::vector<std::unique_ptr<OffscreenTarget>> offscreenTargets_;
    GLuint vertexBuffer_ = 0;
    FrameFingerprint lastFrame_;
    FrameStatistics frameStatistics_;
};

} // namespace rt
