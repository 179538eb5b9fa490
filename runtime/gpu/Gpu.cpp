#include "runtime/gpu/Gpu.h"

#include "runtime/data/Log.h"

#include <SDL.h>
#include <algorithm>
#include <memory>
#include <utility>

namespace rt {

namespace {

// Number of smaller copies (mipmap levels) of each texture. In even smaller copies, neighbouring pictures of an atlas would mix.
constexpr GLint mipmapLevels = 2;
constexpr GLint requiredTextureSize = 4096; // pixels per side of the largest atlases; the graphics card must support this size
constexpr GLenum bgraFormat = 0x80E1;       // GL_BGRA_EXT: the byte order of a Bitmap

// This is a plain pointer, because static objects may still release textures after main() has returned. A smart pointer could
// already be destroyed then.
Gpu* currentGpu = nullptr;
unsigned contextsMade = 0;

std::vector<std::uint32_t> swappedRedAndBlue(const std::uint32_t* pixels, std::size_t count) {
    std::vector<std::uint32_t> swapped(pixels, pixels + count);
    for (std::uint32_t& p : swapped) p = (p & 0xff00ff00) | (p >> 16 & 0xff) | (p & 0xff) << 16;
    return swapped;
}

// Returns a picture of half the size. Each new pixel is the average of four old pixels.
std::vector<std::uint32_t> halfSizePixels(int width, int height, const std::uint32_t* pixels) {
    // `even` selects two of the four colour channels, so that both can be added at once. `round` is added to round both averages
    // to the nearest whole number.
    constexpr std::uint32_t even = 0xff00ff, round = 0x20002;
    const int w = std::max(width / 2, 1), h = std::max(height / 2, 1), right = width > 1, below = height > 1 ? width : 0;
    std::vector<std::uint32_t> half(std::size_t(w) * std::size_t(h));
    for (int y = 0; y < h; ++y) {
        const std::uint32_t* const row = pixels + std::size_t(y) * 2 * std::size_t(width);
        std::uint32_t* const to = half.data() + std::size_t(y) * std::size_t(w);
        for (int x = 0; x < w; ++x) {
            const std::uint32_t *const a = row + 2 * x, *const b = a + below;
            const std::uint32_t low = (a[0] & even) + (a[right] & even) + (b[0] & even) + (b[right] & even) + round;
            const std::uint32_t high =
                (a[0] >> 8 & even) + (a[right] >> 8 & even) + (b[0] >> 8 & even) + (b[right] >> 8 & even) + round;
            to[x] = (low >> 2 & even) | (high >> 2 & even) << 8;
        }
    }
    return half;
}

const char* const vertexShader = R"(
in vec2 place;
in vec2 at;
in vec4 tone;
in float slot;
uniform vec4 view;
out vec2 uv;
out vec4 color;
#ifdef MANY
flat out int texel;
#endif
#ifdef MASKED
uniform mat3 maskPlace;
out vec2 maskAt;
#endif
void main() {
    uv = at;
    color = tone;
#ifdef MANY
    texel = int(slot);
#endif
#ifdef MASKED
    maskAt = (maskPlace * vec3(place, 1.0)).xy;
#endif
    gl_Position = vec4(place * view.xy + view.zw, 0.0, 1.0);
})";

const char* const fragmentShader = R"(
precision highp float;
in vec2 uv;
in vec4 color;
out vec4 pixel;
#ifdef MANY
uniform sampler2D pictures[16];
flat in int texel;
vec4 picture() { PICK }
#else
uniform sampler2D pictures[1];
vec4 picture() { return texture(pictures[0], uv); }
#endif
#ifdef COLORS
uniform mat4 colors;
uniform vec4 offset;
#endif
#ifdef MASKED
uniform sampler2D mask;
uniform vec4 maskPart; // the part of the texture that contains the mask
in vec2 maskAt;
#endif
void main() {
    pixel = picture() * color;
#ifdef COLORS
    vec4 straight = vec4(pixel.a > 0.0 ? pixel.rgb / pixel.a : vec3(0.0), pixel.a);
    straight = clamp(colors * straight + offset, 0.0, 1.0);
    pixel = pixel.a > 0.0 ? vec4(straight.rgb * straight.a, straight.a) : vec4(0.0);
#endif
#ifdef MASKED
    pixel *= texture(mask, clamp(maskAt, maskPart.xy, maskPart.zw)).a;
#endif
})";

GLuint compileShader(GLenum type, const std::string& source) {
    const GLuint shader = glCreateShader(type);
    const char* text = source.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint good = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    if (!good) {
        char message[1024] = {};
        glGetShaderInfoLog(shader, sizeof message, nullptr, message);
        log::error("Shader: {}", message);
    }
    return shader;
}

} // namespace

Gpu* Gpu::current() { return currentGpu; }

std::set<Texture::Storage*>& Gpu::allTextureStorages() {
    // The set is never destroyed, because static objects may still release textures while the program ends.
    static auto* const all = new std::set<Texture::Storage*>;
    return *all;
}

void Gpu::setGlAttributes() {
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 0);
}

bool Gpu::open(Renderer::Mode mode, SDL_Window* window) {
    close();
    currentGpu = new Gpu(mode, window);
    if (currentGpu->createContext()) {
        currentGpu->restoreTextures();
        return true;
    }
    close();
    return false;
}

void Gpu::close() {
    if (!currentGpu) return;
    if (currentGpu->glContext_) SDL_GL_DeleteContext(currentGpu->glContext_);
    if (currentGpu->hiddenWindow_) SDL_DestroyWindow(currentGpu->hiddenWindow_);
    delete std::exchange(currentGpu, nullptr);
}

bool Gpu::createContext() {
    if (!window_) {
        if (!SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
        if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
            log::error("Graphics: {}", SDL_GetError());
            return false;
        }
        setGlAttributes();
        window_ = hiddenWindow_ = SDL_CreateWindow("", 0, 0, 16, 16, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    }
    glContext_ = window_ ? SDL_GL_CreateContext(window_) : nullptr;
    if (!glContext_) {
        log::error("Graphics: OpenGL ES 3 is not available: {}", SDL_GetError());
        return false;
    }
    contextNumber_ = ++contextsMade;

    const auto text = [](GLenum what) { return std::string(reinterpret_cast<const char*>(glGetString(what))); };
    const std::string name = text(GL_RENDERER);
    isSoftwareRenderer_ =
        name.find("llvmpipe") != name.npos || name.find("softpipe") != name.npos || name.find("SwiftShader") != name.npos;
    mayLoseRenderTargets_ = text(GL_VENDOR).starts_with("NVIDIA");
    GLint extensions = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &extensions);
    for (GLuint i = 0; i < GLuint(extensions); ++i) {
        const std::string extension = reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, i));
        if (extension == "GL_EXT_texture_format_BGRA8888") supportsBgra_ = true;
    }
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &maxTextureSize_);
    if (maxTextureSize_ < requiredTextureSize) {
        log::error("Graphics: {} does not support textures with more than {} pixels per side", name, maxTextureSize_);
        return false;
    }
    // The game does not request multisampling, but the driver's settings can force it.
    glGetIntegerv(GL_SAMPLE_BUFFERS, &multisampled_);

    indexedQuadCount_ = 0;
    delayedDeletions_.clear();
    glGenVertexArrays(1, &vertexArray_);
    glBindVertexArray(vertexArray_);
    for (GLuint i = 0; i < 4; ++i) glEnableVertexAttribArray(i);
    glGenBuffers(1, &indexBuffer_);
    glGenSamplers(GLsizei(std::size(samplers_)), samplers_);
    for (const Sampling sampling : {Sampling::Nearest, Sampling::Smooth, Sampling::HalfSize, Sampling::QuarterSize}) {
        const GLuint sampler = samplers_[int(sampling)];
        const GLint near = sampling == Sampling::Nearest ? GL_NEAREST : GL_LINEAR;
        glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, near);
        const bool fromCopy = sampling == Sampling::HalfSize || sampling == Sampling::QuarterSize;
        glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, fromCopy ? GL_LINEAR_MIPMAP_NEAREST : near);
        // Use a fixed mipmap level. Otherwise the driver would choose the smaller level too early, and the picture would be
        // blurred.
        if (fromCopy)
            for (GLenum end : {GL_TEXTURE_MIN_LOD, GL_TEXTURE_MAX_LOD})
                glSamplerParameteri(sampler, end, sampling == Sampling::HalfSize ? 1 : 2);
        for (GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glSamplerParameteri(sampler, wrap, GL_CLAMP_TO_EDGE);
    }
    glDisable(GL_DITHER);
    const std::uint32_t pixel = 0xffffffff;
    whiteTexture_ = makeTexture(1, 1, &pixel);
    for (const bool colors : {false, true})
        for (const ShaderKind kind : {ShaderKind{false, colors, false}, {true, colors, false}, {false, colors, true}})
            if (!makeProgram(kind)) return false;
    return true;
}

void Gpu::recreateGraphicsContext() {
    SDL_GL_DeleteContext(glContext_);
    glContext_ = nullptr;
    if (createContext()) restoreTextures();
}

void Gpu::restoreTextures(bool onlyDrawn) {
    // Keep all textures alive until the end of this function, because an action set with Texture::onRestore may release textures,
    // even its own texture.
    std::vector<std::shared_ptr<Texture::Storage>> living;
    for (Texture::Storage* storage : allTextureStorages()) {
        if (onlyDrawn && !storage->isRenderTarget()) continue;
        if (auto held = storage->weak_from_this().lock()) living.push_back(std::move(held));
    }
    for (const auto& storage : living)
        if (storage.use_count() > 1) storage->restore();
}

std::pair<int, int> Gpu::windowSize() const {
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(window_, &width, &height);
    return {width, height};
}

bool Gpu::copyToWindow(GLuint framebuffer, int width, int height) {
    if (multisampled_ > 0) return false;
    const auto [right, top] = windowSize();
    glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glDisable(GL_SCISSOR_TEST);
    // Flip the frame vertically, because the window's rows start at the bottom and the framebuffer's rows start at the top.
    glBlitFramebuffer(0, 0, width, height, 0, top, right, 0, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    return true;
}

void Gpu::swapBuffers() { SDL_GL_SwapWindow(window_); }

const ShaderProgram& Gpu::useProgram(ShaderKind kind) {
    const ShaderProgram& program = programs_[kind.index()];
    glUseProgram(program.id);
    return program;
}

bool Gpu::makeProgram(ShaderKind kind) {
    ShaderProgram& program = programs_[kind.index()];
    std::string head = "#version 300 es\n";
    if (kind.usesManyTextures) {
        head += "#define MANY\n#define PICK "; // GLSL ES 3.0 cannot select a texture by a variable index
        for (int i = 0; i < textureSlotCount; ++i)
            head += fmt::format("if (texel == {0}) return texture(pictures[{0}], uv); ", i);
        head += "return vec4(0.0);\n";
    }
    if (kind.changesColors) head += "#define COLORS\n";
    if (kind.usesMask) head += "#define MASKED\n";
    program.id = glCreateProgram();
    const GLuint parts[] = {compileShader(GL_VERTEX_SHADER, head + vertexShader),
                            compileShader(GL_FRAGMENT_SHADER, head + fragmentShader)};
    for (GLuint part : parts) glAttachShader(program.id, part);
    const char* const inputs[] = {"place", "at", "tone", "slot"};
    for (GLuint i = 0; i < 4; ++i) glBindAttribLocation(program.id, i, inputs[i]);
    glLinkProgram(program.id);
    for (GLuint part : parts) glDeleteShader(part);
    GLint good = 0;
    glGetProgramiv(program.id, GL_LINK_STATUS, &good);
    if (!good) {
        log::error("Shader: the program {} does not link", kind.index());
        return false;
    }

    glUseProgram(program.id);
    const auto uniform = [&](const char* name) { return glGetUniformLocation(program.id, name); };
    program.viewUniform = uniform("view");
    program.colorMatrixUniform = uniform("colors");
    program.colorOffsetUniform = uniform("offset");
    program.maskPlaceUniform = uniform("maskPlace");
    program.maskPartUniform = uniform("maskPart");
    for (int i = 0; i < textureSlotCount; ++i)
        if (const GLint place = uniform(("pictures[" + std::to_string(i) + "]").c_str()); place >= 0) glUniform1i(place, i);
    if (const GLint place = uniform("mask"); place >= 0) glUniform1i(place, 1);
    return true;
}

void Gpu::bindTexture(int slot, GLuint texture, Sampling sampling) {
    glActiveTexture(GL_TEXTURE0 + GLenum(slot));
    glBindTexture(GL_TEXTURE_2D, texture);
    glBindSampler(GLuint(slot), samplers_[int(sampling)]);
}

void Gpu::makeMipmaps(GLuint texture, int width, int height, const std::uint32_t* pixels) {
    std::vector<std::uint32_t> last;
    for (GLint level = 1; level <= mipmapLevels; ++level) {
        last = halfSizePixels(width, height, pixels);
        pixels = last.data();
        width = std::max(width / 2, 1);
        height = std::max(height / 2, 1);
        writeMipmapLevel(texture, level, width, height, pixels);
    }
}

void Gpu::drawQuads(std::size_t first, std::size_t count) {
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer_);
    if (first + count > indexedQuadCount_) {
        indexedQuadCount_ = std::max<std::size_t>(first + count, 4096) * 2;
        std::vector<GLuint> corners;
        corners.reserve(indexedQuadCount_ * 6);
        for (GLuint quad = 0; quad < indexedQuadCount_; ++quad)
            for (GLuint corner : {0u, 1u, 2u, 0u, 2u, 3u}) corners.push_back(quad * 4 + corner);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(corners.size() * sizeof(GLuint)), corners.data(), GL_STATIC_DRAW);
    }
    glDrawElements(GL_TRIANGLES, GLsizei(count * 6), GL_UNSIGNED_INT, reinterpret_cast<const void*>(first * 6 * sizeof(GLuint)));
}

GLuint Gpu::makeTexture(int width, int height, const std::uint32_t* pixels) {
    GLuint texture = 0;
    glGenTextures(1, &texture);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    // Set the number of mipmap levels before uploading the pixels. Otherwise a software renderer reserves memory for all possible
    // levels and has to copy the pixels later.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, mipmapLevels);
    writeMipmapLevel(texture, 0, width, height, pixels);
    return texture;
}

void Gpu::writeMipmapLevel(GLuint texture, GLint level, int width, int height, const std::uint32_t* pixels) {
    noteTextureChange(texture);
    const std::size_t count = std::size_t(width) * std::size_t(height);
    std::vector<std::uint32_t> own;
    if (!pixels)
        own.resize(count);
    else if (!supportsBgra_)
        own = swappedRedAndBlue(pixels, count);
    const GLenum format = supportsBgra_ ? bgraFormat : GLenum(GL_RGBA);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, level, GLint(format), width, height, 0, format, GL_UNSIGNED_BYTE,
                 own.empty() ? pixels : own.data());
}

void Gpu::writeTexture(GLuint texture, int x, int y, int width, int height, const std::uint32_t* pixels) {
    noteTextureChange(texture);
    std::vector<std::uint32_t> own;
    if (!supportsBgra_) own = swappedRedAndBlue(pixels, std::size_t(width) * std::size_t(height));
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, supportsBgra_ ? bgraFormat : GLenum(GL_RGBA), GL_UNSIGNED_BYTE,
                    own.empty() ? pixels : own.data());
}

void Gpu::noteTextureChange(GLuint texture) {
    if (texture >= textureVersions_.size()) textureVersions_.resize(texture + 1);
    textureVersions_[texture] = ++lastTextureVersion_;
}

GLuint Gpu::makeFramebuffer(GLuint texture) {
    GLuint framebuffer = 0;
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) log::error("Graphics: cannot draw into a texture");
    return framebuffer;
}

Bitmap Gpu::readPixels(GLuint framebuffer, int x, int y, int width, int height) {
    Bitmap picture(width, height);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, picture.pixels());
    // OpenGL returns pixels with red first, but a Bitmap stores blue first. swappedRedAndBlue() swaps red and blue, so it works
    // in both directions.
    const std::vector<std::uint32_t> swapped = swappedRedAndBlue(picture.pixels(), std::size_t(width) * std::size_t(height));
    std::ranges::copy(swapped, picture.pixels());
    return picture;
}

void Gpu::deleteTexture(GLuint texture, GLuint framebuffer, unsigned context) {
    if (context != contextNumber_) return; // the texture was already deleted together with its OpenGL context
    if (deletionDelayDepth_ > 0) return delayedDeletions_.emplace_back(texture, framebuffer), void();
    if (framebuffer) glDeleteFramebuffers(1, &framebuffer);
    if (texture) glDeleteTextures(1, &texture);
}

void Gpu::delayDeletions(bool on) {
    deletionDelayDepth_ += on ? 1 : -1;
    if (deletionDelayDepth_ > 0) return;
    for (const auto& [texture, framebuffer] : std::exchange(delayedDeletions_, {}))
        deleteTexture(texture, framebuffer, contextNumber_);
}

} // namespace rt
