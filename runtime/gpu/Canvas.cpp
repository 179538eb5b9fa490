#include "runtime/gpu/Canvas.h"

#include "runtime/data/Guard.h"
#include "runtime/display/DisplayObject.h"

#include <algorithm>
#include <cmath>

namespace rt {

namespace {

constexpr double minVisibleAlpha = 1.0 / 512; // a quad with a lower alpha is invisible on the screen
// An opaque quad with at least this many pixels is drawn without blending, which is faster in spite of the additional draw call.
constexpr double largeQuadPixels = 256 * 256;
constexpr double maxQuarterSizeScale =
    0.21; // below this scale, Sampling::HalfSize would skip pixels, so Sampling::QuarterSize is used
constexpr int offscreenSizeStep = 64, maxIdleFrames = 60;
constexpr std::array<float, 20> identityColorMatrix{1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0};

std::array<float, 20> combinedColorMatrix(const std::array<float, 20>& outer, const std::array<float, 20>& inner) {
    std::array<float, 20> all{};
    for (std::size_t row = 0; row < 4; ++row) {
        for (std::size_t column = 0; column < 5; ++column) {
            float sum = column == 4 ? outer[row * 5 + 4] : 0;
            for (std::size_t k = 0; k < 4; ++k) sum += outer[row * 5 + k] * inner[k * 5 + column];
            all[row * 5 + column] = sum;
        }
    }
    return all;
}

std::array<Point, 4> corners(const Rect& r) {
    return {Point{r.left(), r.top()}, {r.right(), r.top()}, {r.right(), r.bottom()}, {r.left(), r.bottom()}};
}

std::array<Point, 4> transformedCorners(const Matrix& m, const Rect& r) {
    std::array<Point, 4> points = corners(r);
    for (Point& p : points) p = m.apply(p);
    return points;
}

bool isPixelForPixel(const Matrix& place, const Rect& shown, const Rect& texels) {
    const auto same = [](double a, double b) { return std::abs(a - b) < 1e-3; };
    const Point corner = place.apply({shown.x, shown.y});
    return place.b == 0 && place.c == 0 && same(std::abs(place.a) * shown.width, texels.width) &&
           same(std::abs(place.d) * shown.height, texels.height) && same(corner.x, std::round(corner.x)) &&
           same(corner.y, std::round(corner.y)) && same(texels.x, std::round(texels.x)) && same(texels.y, std::round(texels.y));
}

} // namespace

Canvas::PixelBox Canvas::PixelBox::intersected(const PixelBox& o) const {
    return {std::max(left, o.left), std::max(top, o.top), std::min(right, o.right), std::min(bottom, o.bottom)};
}

Canvas::PixelBox Canvas::PixelBox::united(const PixelBox& o) const {
    return {std::min(left, o.left), std::min(top, o.top), std::max(right, o.right), std::max(bottom, o.bottom)};
}

Canvas::~Canvas() {
    for (const auto& spare : offscreenTargets_) gpu_.deleteTexture(spare->texture, spare->framebuffer, contextNumber_);
    if (vertexBuffer_ && contextNumber_ == gpu_.contextNumber()) glDeleteBuffers(1, &vertexBuffer_);
}

bool Canvas::recordAndDraw(const Target& target, const PixelBox& part, bool clear, std::optional<Color> background,
                           const std::function<void()>& paint) {
    counts_ = {};
    gpu_.delayDeletions(true);
    State start;
    start.clip = part;
    start.onScreen = background.has_value();
    Pass pass = recordPass(start, paint);
    pass.target = target;
    pass.targetArea = {0, 0, target.width, target.height};
    pass.clearsTarget = clear;
    pass.background = background.value_or(0);
    pass.backgroundAlpha = background ? 1 : 0;
    const std::vector<PixelBox> parts = changedParts(pass);
    // The new textures of frozen sprites (see Sprite::cacheAsTexture) must be drawn even if the sprites are not visible yet.
    const bool changed = !parts.empty() || !paintedTextures_.empty();
    if (changed) {
        for (const PixelBox& part : parts) passes_.push_back(passForPart(pass, part));
        drawPasses();
        // Find the opaque pixels of the new textures, because nothing needs to be drawn behind them. With a graphics card,
        // reading the pixels would take too long.
        if (gpu_.isSoftwareRenderer())
            for (const auto& picture : paintedTextures_) picture->findOpaquePixels();
    }
    endFrame();
    gpu_.delayDeletions(false);
    return changed;
}

Canvas::Pass Canvas::recordPass(const State& state, const std::function<void()>& paint) {
    Pass pass;
    pass.clip = state.clip;
    Pass* const outerPass = std::exchange(pass_, &pass);
    const State outerState = std::exchange(state_, state);
    runGuarded("painting", paint);
    state_ = outerState;
    pass_ = outerPass;
    return pass;
}

double Canvas::pixelsPerUnit() const {
    return std::sqrt(std::abs(state_.matrix.a * state_.matrix.d - state_.matrix.b * state_.matrix.c));
}

bool Canvas::isAreaVisible(const Rect& area) const {
    const Rect r = state_.matrix.transformedBounds(area);
    const PixelBox& clip = state_.clip;
    return r.right() > clip.left && r.bottom() > clip.top && r.left() < clip.right && r.top() < clip.bottom;
}

void Canvas::paint(const DisplayObject& object) { paintAt(object, object.matrix()); }

void Canvas::paintAt(const DisplayObject& object, const Matrix& own) {
    if (!object.isVisible() || state_.alpha * object.alpha() < minVisibleAlpha) return;
    const State outer = state_;
    state_.matrix = outer.matrix * own;
    state_.alpha *= object.alpha();
    if (object.blend() != Blend::Normal) state_.blend = object.blend();

    const std::optional<Rect>& clip = object.clip();
    const bool turned = clip && !state_.matrix.isAxisAligned();
    if (clip && !turned) {
        const Rect r = state_.matrix.transformedBounds(*clip);
        const auto pixel = [](double edge) {
            return int(std::lround(std::clamp(edge, double(-maxCoordinate), double(maxCoordinate))));
        };
        state_.clip = state_.clip.intersected({pixel(r.left()), pixel(r.top()), pixel(r.right()), pixel(r.bottom())});
    }
    if (!state_.matrix.isSingular() && !state_.clip.empty()) {
        const FilterPtr filter = object.filter();
        if (filter) ++counts_.filters;
        if (turned || (filter && filter->mask)) {
            paintGroup(object, filter.get(), turned ? clip : std::nullopt);
        } else {
            // A filter that only changes colours needs no off-screen target, because the shader can change the colours of each
            // quad while it draws the quad.
            if (filter && filter->colorMatrix != identityColorMatrix) {
                ShaderEffect effect{filter->colorMatrix};
                if (outer.effectIndex >= 0)
                    effect.colorMatrix =
                        combinedColorMatrix(effects_[std::size_t(outer.effectIndex)].colorMatrix, filter->colorMatrix);
                state_.effectIndex = findOrAddEffect(effect);
            }
            object.paint(*this);
        }
    }
    state_ = outer;
}

int Canvas::findOrAddEffect(const ShaderEffect& effect) {
    const auto found = std::ranges::find(effects_, effect);
    if (found != effects_.end()) return int(found - effects_.begin());
    effects_.push_back(effect);
    return int(effects_.size()) - 1;
}

// Paints an object that has a mask or a rotated clip rectangle, together with its children.
void Canvas::paintGroup(const DisplayObject& object, const Filter* filter, const std::optional<Rect>& turnedClip) {
    State inside;
    inside.matrix = state_.matrix;
    inside.clip = state_.clip;
    Pass group = recordPass(inside, [&] { object.paint(*this); });
    const PixelBox drawn = group.drawnArea.intersected(state_.clip);
    if (drawn.empty()) return;

    ShaderEffect effect{identityColorMatrix};
    if (state_.effectIndex >= 0) effect.colorMatrix = effects_[std::size_t(state_.effectIndex)].colorMatrix;
    if (filter) effect.colorMatrix = combinedColorMatrix(effect.colorMatrix, filter->colorMatrix);
    if (filter && filter->mask) {
        const Rect box = object.localBounds(), texels = filter->mask->pixelArea();
        if (box.empty()) return;
        Texture::Storage& storage = *filter->mask->storage();
        const double x = 1.0 / storage.width, y = 1.0 / storage.height;
        const Matrix toMask{texels.width * x / box.width, 0, 0, texels.height * y / box.height, texels.x * x, texels.y * y};
        effect.mask = storage.glTexture();
        effect.maskPlace = toMask * Matrix{1, 0, 0, 1, -box.x, -box.y} * state_.matrix.inverse();
        effect.maskPart = {(texels.x + 0.5) * x, (texels.y + 0.5) * y, (texels.width - 1) * x, (texels.height - 1) * y};
    }
    state_.effectIndex = effect == ShaderEffect{identityColorMatrix} ? -1 : findOrAddEffect(effect);

    // A single quad can be masked while it is drawn. Anything else must first be drawn off-screen.
    if (group.vertices.size() == 4 && !turnedClip && group.calls[0].effectIndex < 0 && group.calls[0].clip == inside.clip &&
        group.calls[0].blend != Blend::Erase) {
        const DrawCall& call = group.calls[0];
        Corners place, at;
        for (std::size_t i = 0; i < 4; ++i) {
            place[i] = {group.vertices[i].x, group.vertices[i].y};
            at[i] = {group.vertices[i].u, group.vertices[i].v};
        }
        const std::uint32_t tone = group.vertices[0].color;
        const double alpha = double(tone >> 24) / 255;
        const auto straight = [&](int shift) {
            return unsigned(std::lround(std::min(255.0, double(tone >> shift & 0xff) / alpha)));
        };
        addQuad(call.slots[0], place, at, straight(0) << 16 | straight(8) << 8 | straight(16), alpha, false, 0);
        return;
    }

    OffscreenTarget& target = takeOffscreenTarget(drawn.right - drawn.left, drawn.bottom - drawn.top);
    group.target = {target.framebuffer, target.width, target.height};
    group.targetArea = {drawn.left, drawn.top, drawn.left + target.width, drawn.top + target.height};
    passes_.push_back(std::move(group));

    const Rect all{double(drawn.left), double(drawn.top), double(drawn.right - drawn.left), double(drawn.bottom - drawn.top)};
    const Corners place = turnedClip ? transformedCorners(state_.matrix, *turnedClip) : corners(all);
    Corners at = place;
    for (Point& p : at) p = {(p.x - drawn.left) / target.width, (p.y - drawn.top) / target.height};
    // The off-screen texture contains only the area `drawn`. The quad `place` can be larger if the object has a rotated clip
    // rectangle. Draw nothing outside `drawn`, because OpenGL would repeat the pixels at the texture's edge.
    state_.clip = drawn;
    addQuad({target.texture, Sampling::Nearest}, place, at, 0xffffff, 1, false, 0);
}

TexturePtr Canvas::paintToTexture(const std::function<void()>& paint, double scale, Rect& area, const TexturePtr& last) {
    State inside;
    inside.matrix = {scale, 0, 0, scale, 0, 0};
    Pass pass = recordPass(inside, paint);
    if (pass.drawnArea.empty()) return {};
    const PixelBox& drawn = pass.drawnArea;
    const int width = drawn.right - drawn.left, height = drawn.bottom - drawn.top;
    const double fit = std::min(1.0, double(std::min(gpu_.maxTextureSize(), 4096)) / std::max(width, height));
    area = {drawn.left / scale, drawn.top / scale, width / scale, height / scale};
    const bool fits = last && last->width() == area.width && last->height() == area.height && last->scale() == scale * fit;
    const TexturePtr picture = fits ? last : Texture::renderTarget(area.width, area.height, scale * fit);
    const auto& storage = picture->storage();
    pass.target = {storage->prepareFramebuffer(), storage->width, storage->height};
    pass.targetArea = drawn;
    paintedTextures_.push_back(storage);
    passes_.push_back(std::move(pass));
    return picture;
}

void Canvas::drawRect(const Rect& area, Color color, double alpha) {
    const Matrix& m = state_.matrix;
    addQuad({gpu_.whiteTexture(), Sampling::Nearest}, transformedCorners(m, area), {}, color, alpha, true,
            area.width * area.height * std::abs(m.a * m.d - m.b * m.c));
}

void Canvas::drawQuad(const Texture& texture, const Rect& area, Color color, double alpha, bool smooth) {
    drawTexture(texture, state_.matrix, area, color, alpha, smooth);
}

void Canvas::drawQuad(const Texture& texture, const Matrix& place, Color color, double alpha) {
    drawTexture(texture, state_.matrix * place, {0, 0, texture.width(), texture.height()}, color, alpha, true);
}

void Canvas::drawTexture(const Texture& texture, const Matrix& place, const Rect& area, Color color, double alpha, bool smooth) {
    const Rect &frame = texture.untrimmedFrame(), &inner = texture.area(), &part = texture.pixelArea();
    if (frame.empty() || !texture.storage()) return;
    const double sx = area.width / frame.width, sy = area.height / frame.height;
    // The part of `area` that the texture's pixels cover: everything except the trimmed margins.
    const Rect shown{area.x - frame.x * sx, area.y - frame.y * sy, inner.width * sx, inner.height * sy};
    Texture::Storage& storage = *texture.storage();
    const double pixels = shown.width * shown.height * std::abs(place.a * place.d - place.b * place.c);
    const double across = std::hypot(place.a, place.b) * shown.width / part.width;
    const double down = std::hypot(place.c, place.d) * shown.height / part.height;
    const bool shrinks = std::min(across, down) < 1; // true if Sampling::Nearest would skip pixels
    Sampling sampling = smooth || shrinks ? Sampling::Smooth : Sampling::Nearest;
    if (smooth && pixels < part.width * part.height / 4 && storage.hasMipmaps())
        sampling = std::max(across, down) < maxQuarterSizeScale ? Sampling::QuarterSize : Sampling::HalfSize;
    // If each texture pixel fills exactly one screen pixel, Sampling::Nearest looks the same as Smooth and is twice as fast.
    if (pixels >= largeQuadPixels && isPixelForPixel(place, shown, part)) sampling = Sampling::Nearest;
    const Rect at{part.x / storage.width, part.y / storage.height, part.width / storage.width, part.height / storage.height};
    if (!storage.opaqueArea.empty() && place.isAxisAligned()) {
        const Rect& cover = storage.opaqueArea;
        const double x = shown.width / part.width, y = shown.height / part.height;
        noteOpaquePart(place.transformedBounds({shown.x + (cover.x - part.x) * x, shown.y + (cover.y - part.y) * y,
                                                cover.width * x, cover.height * y}),
                       alpha);
    }
    addQuad({storage.glTexture(), sampling}, transformedCorners(place, shown), corners(at), color, alpha,
            pixels >= largeQuadPixels && storage.isOpaque(part), pixels);
}

int Canvas::roundedDown(double edge) { return int(std::floor(std::clamp(edge, double(-maxCoordinate), double(maxCoordinate)))); }

// Must be called before addQuad(). Stores the opaque part of the next quad if it is the largest opaque part in this pass so far.
void Canvas::noteOpaquePart(const Rect& pixels, double alpha) {
    if (state_.blend != Blend::Normal || state_.effectIndex >= 0 || state_.alpha * alpha < 1 - minVisibleAlpha) return;
    const PixelBox cover = PixelBox{-roundedDown(-pixels.left()), -roundedDown(-pixels.top()), roundedDown(pixels.right()),
                                    roundedDown(pixels.bottom())}
                               .intersected(state_.clip);
    if (cover.area() <= pass_->opaqueArea.area()) return;
    pass_->opaqueArea = cover;
    pass_->opaqueQuadIndex = pass_->vertices.size() / 4;
}

void Canvas::addQuad(const TextureSlot& slot, const Corners& corners, const Corners& at, Color color, double alpha, bool opaque,
                     double pixels) {
    const double total = state_.alpha * alpha;
    if (total < minVisibleAlpha) return;
    const auto [x0, x1] = std::minmax({corners[0].x, corners[1].x, corners[2].x, corners[3].x});
    const auto [y0, y1] = std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
    const PixelBox& clip = state_.clip;
    if (!(x1 > clip.left && y1 > clip.top && x0 < clip.right && y0 < clip.bottom)) return; // also returns if a coordinate is NaN
    const bool within = clip.contains(x0, y0, x1, y1);

    Blend blend = state_.blend;
    if (blend == Blend::Normal && opaque && total > 1 - minVisibleAlpha && pixels >= largeQuadPixels && state_.effectIndex < 0) {
        blend = Blend::None;
        // If the quad covers everything that this pass can draw, drop all earlier quads, because they are hidden.
        const bool upright = (corners[0].x == corners[3].x && corners[0].y == corners[1].y) ||
                             (corners[0].x == corners[1].x && corners[0].y == corners[3].y);
        if (upright && pass_->clip == clip && x0 <= clip.left && y0 <= clip.top && x1 >= clip.right && y1 >= clip.bottom) {
            pass_->calls.clear();
            pass_->vertices.clear();
            pass_->opaqueArea = {};
        }
    }

    // If possible, replace Blend::Add by normal blending with alpha 0, so that the quad can share a draw call with normal quads.
    // The quad stays visible, because its colour is already multiplied by the original alpha. Normal blending adds this colour to
    // the screen.
    const bool light = blend == Blend::Add && state_.onScreen && state_.effectIndex < 0;
    if (light) blend = Blend::Normal;

    int index = 0;
    DrawCall& call = callForQuad(slot, blend, clip, within, pixels, index);
    const auto part = [&](int shift) { return std::uint32_t(std::lround((color >> shift & 0xff) * std::min(total, 1.0))); };
    const std::uint32_t tone =
        part(16) | part(8) << 8 | part(0) << 16 | (light ? 0 : std::uint32_t(std::lround(255 * std::min(total, 1.0)))) << 24;
    for (std::size_t i = 0; i < 4; ++i)
        pass_->vertices.push_back({float(corners[i].x), float(corners[i].y), float(at[i].x), float(at[i].y), tone, float(index)});
    ++call.quadCount;
    ++counts_.quads;

    pass_->drawnArea = pass_->drawnArea.united(
        PixelBox{roundedDown(x0), roundedDown(y0), -roundedDown(-x1), -roundedDown(-y1)}.intersected(clip));
}

// Returns the draw call for the next quad: the last draw call if the quad can join it, otherwise a new one.
Canvas::DrawCall& Canvas::callForQuad(const TextureSlot& slot, Blend blend, const PixelBox& clip, bool within, double pixels,
                                      int& index) {
    const int effect = state_.effectIndex;
    const bool masked = effect >= 0 && effects_[std::size_t(effect)].mask;
    if (!pass_->calls.empty()) {
        DrawCall& last = pass_->calls.back();
        // A quad that lies completely inside its clip rectangle can also join a draw call whose clip rectangle is larger.
        const bool fits = last.clip == clip || (within && last.clip.contains(clip));
        if (fits && last.blend == blend && last.effectIndex == effect) {
            const auto end = last.slots.begin() + last.slotCount, found = std::find(last.slots.begin(), end, slot);
            index = int(found - last.slots.begin());
            if (found != end) return last;
            // Add the quad's texture to this draw call. Exception: a very large quad starts a new draw call, because draw calls
            // with a single texture use a faster shader.
            if (last.slotCount < Gpu::textureSlotCount && !masked && pixels < largeQuadPixels * 4) {
                last.slots[std::size_t(last.slotCount++)] = slot;
                return last;
            }
        }
    }
    index = 0;
    DrawCall call{blend, within ? pass_->clip : clip, effect, pass_->vertices.size() / 4};
    call.slots[0] = slot;
    call.slotCount = 1;
    pass_->calls.push_back(call);
    return pass_->calls.back();
}

Canvas::OffscreenTarget& Canvas::takeOffscreenTarget(int width, int height) {
    const auto stepped = [](int size) { return (size + offscreenSizeStep - 1) / offscreenSizeStep * offscreenSizeStep; };
    const int w = stepped(width), h = stepped(height);
    for (const auto& spare : offscreenTargets_) {
        if (spare->isInUse || spare->width != w || spare->height != h) continue;
        spare->isInUse = true;
        return *spare;
    }
    const GLuint texture = gpu_.makeTexture(w, h, nullptr);
    offscreenTargets_.push_back(
        std::make_unique<OffscreenTarget>(OffscreenTarget{texture, gpu_.makeFramebuffer(texture), w, h, true, 0, 0}));
    contextNumber_ = gpu_.contextNumber();
    return *offscreenTargets_.back();
}

void Canvas::drawPasses() {
    if (!vertexBuffer_ || contextNumber_ != gpu_.contextNumber()) {
        glGenBuffers(1, &vertexBuffer_);
        contextNumber_ = gpu_.contextNumber();
    }
    std::size_t count = 0;
    for (const Pass& pass : passes_) count += pass.vertices.size();
    glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer_);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(count * sizeof(Vertex)), nullptr, GL_STREAM_DRAW);
    std::size_t first = 0;
    for (const Pass& pass : passes_) {
        glBufferSubData(GL_ARRAY_BUFFER, GLintptr(first * sizeof(Vertex)), GLsizeiptr(pass.vertices.size() * sizeof(Vertex)),
                        pass.vertices.data());
        first += pass.vertices.size();
    }
    const auto input = [](GLuint index, GLint size, GLenum type, GLboolean normalized, std::size_t offset) {
        glVertexAttribPointer(index, size, type, normalized, sizeof(Vertex), reinterpret_cast<const void*>(offset));
    };
    input(0, 2, GL_FLOAT, GL_FALSE, offsetof(Vertex, x));
    input(1, 2, GL_FLOAT, GL_FALSE, offsetof(Vertex, u));
    input(2, 4, GL_UNSIGNED_BYTE, GL_TRUE, offsetof(Vertex, color));
    input(3, 1, GL_FLOAT, GL_FALSE, offsetof(Vertex, slot));
    first = 0;
    for (const Pass& pass : passes_) {
        drawPass(pass, first / 4);
        first += pass.vertices.size();
    }
}

void Canvas::drawPass(const Pass& pass, std::size_t firstQuad) {
    glBindFramebuffer(GL_FRAMEBUFFER, pass.target.framebuffer);
    glViewport(0, 0, pass.target.width, pass.target.height);
    if (pass.clearsTarget) {
        setClip(pass.clip, pass);
        const auto part = [&](int shift) { return float(pass.background >> shift & 0xff) / 255; };
        glClearColor(part(16), part(8), part(0), pass.backgroundAlpha);
        glClear(GL_COLOR_BUFFER_BIT);
    }
    for (const DrawCall& call : pass.calls) {
        drawCall(call, pass, firstQuad);
        ++counts_.drawCalls;
    }
}

// In software rendering, each draw call uses a single texture. Otherwise, the software renderer would often have to compile the
// shader again, which takes 0.1 s.
void Canvas::drawCall(const DrawCall& call, const Pass& pass, std::size_t firstQuad) {
    const auto slotOf = [&](std::size_t quad) { return std::size_t(pass.vertices[quad * 4].slot); };
    const auto bind = [&](std::size_t unit, const TextureSlot& slot) {
        gpu_.bindTexture(int(unit), slot.texture, slot.sampling);
    };
    const bool many = call.slotCount > 1 && !gpu_.isSoftwareRenderer();
    prepareCall(call, pass, many);
    if (many) {
        for (std::size_t i = 0; i < std::size_t(call.slotCount); ++i) bind(i, call.slots[i]);
        return gpu_.drawQuads(firstQuad + call.firstQuadInPass, call.quadCount);
    }
    const std::size_t end = call.firstQuadInPass + call.quadCount;
    for (std::size_t from = call.firstQuadInPass, to = from; from < end; from = to) {
        while (to < end && slotOf(to) == slotOf(from)) ++to;
        bind(0, call.slots[slotOf(from)]);
        gpu_.drawQuads(firstQuad + from, to - from);
    }
}

void Canvas::setClip(const PixelBox& wanted, const Pass& pass) {
    const PixelBox &area = pass.targetArea, clip = wanted.intersected(area).intersected(pass.clip);
    if (clip == area) return glDisable(GL_SCISSOR_TEST);
    // `sx` and `sy` are 1, unless the pass draws a frozen sprite (see Sprite::cacheAsTexture) that is too large for a texture and
    // was therefore scaled down.
    const double sx = double(pass.target.width) / (area.right - area.left),
                 sy = double(pass.target.height) / (area.bottom - area.top);
    glEnable(GL_SCISSOR_TEST);
    glScissor(int((clip.left - area.left) * sx), int((clip.top - area.top) * sy), int(std::max(0, clip.right - clip.left) * sx),
              int(std::max(0, clip.bottom - clip.top) * sy));
}

void Canvas::prepareCall(const DrawCall& call, const Pass& pass, bool many) {
    const PixelBox& area = pass.targetArea;
    const double width = area.right - area.left, height = area.bottom - area.top;
    setClip(call.clip, pass);
    setBlend(call.blend);

    const ShaderEffect* const effect = call.effectIndex >= 0 ? &effects_[std::size_t(call.effectIndex)] : nullptr;
    const ShaderProgram& program =
        gpu_.useProgram({many, effect && effect->colorMatrix != identityColorMatrix, effect && effect->mask});
    glUniform4f(program.viewUniform, float(2 / width), float(2 / height), float(-1 - 2 * area.left / width),
                float(-1 - 2 * area.top / height));
    if (program.colorMatrixUniform >= 0) {
        const auto& c = effect->colorMatrix;
        const float columns[] = {c[0], c[5], c[10], c[15], c[1], c[6], c[11], c[16],
                                 c[2], c[7], c[12], c[17], c[3], c[8], c[13], c[18]};
        glUniformMatrix4fv(program.colorMatrixUniform, 1, GL_FALSE, columns);
        glUniform4f(program.colorOffsetUniform, c[4], c[9], c[14], c[19]);
    }
    if (program.maskPlaceUniform >= 0) {
        const Matrix& m = effect->maskPlace;
        const float columns[] = {float(m.a), float(m.b), 0, float(m.c), float(m.d), 0, float(m.tx), float(m.ty), 1};
        glUniformMatrix3fv(program.maskPlaceUniform, 1, GL_FALSE, columns);
        const Rect& part = effect->maskPart;
        glUniform4f(program.maskPartUniform, float(part.left()), float(part.top()), float(part.right()), float(part.bottom()));
        gpu_.bindTexture(1, effect->mask, Sampling::Smooth);
    }
}

// The blend factors expect colours that are premultiplied by alpha.
void Canvas::setBlend(Blend blend) {
    struct Rule {
        GLenum source, target;
    };
    static constexpr Rule rules[] = {
        {GL_ONE, GL_ONE_MINUS_SRC_ALPHA},       // Normal
        {GL_ONE, GL_ZERO},                      // None
        {GL_ONE, GL_ONE},                       // Add
        {GL_ONE, GL_ONE_MINUS_SRC_COLOR},       // Screen
        {GL_DST_COLOR, GL_ONE_MINUS_SRC_ALPHA}, // Multiply
        {GL_ZERO, GL_ONE_MINUS_SRC_ALPHA},      // Erase
    };
    static_assert(std::size(rules) == std::size_t(Blend::Erase) + 1, "a blend mode has no rule");
    if (blend == Blend::None) return glDisable(GL_BLEND);
    const Rule& rule = rules[std::size_t(blend)];
    glEnable(GL_BLEND);
    glBlendFunc(rule.source, rule.target);
}

void Canvas::endFrame() {
    passes_.clear();
    effects_.clear();
    paintedTextures_.clear();
    for (const auto& spare : offscreenTargets_)
        spare->idleFrames = std::exchange(spare->isInUse, false) ? 0 : spare->idleFrames + 1;
    std::erase_if(offscreenTargets_, [this](const auto& spare) {
        if (spare->idleFrames < maxIdleFrames) return false;
        gpu_.deleteTexture(spare->texture, spare->framebuffer, contextNumber_);
        return true;
    });
}

} // namespace rt
