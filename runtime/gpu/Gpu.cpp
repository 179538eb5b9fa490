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

// Returns the average colour of four pixels. Calculates two colour channels at once to save time, because large textures have
// millions of pixels.
std::uint32_t averagePixel(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    const auto averageTwoChannels = [&](int shift) {
        constexpr std::uint32_t channels = 0xff00ff; // the 8 bits above each of the two channels are free for its sum
        constexpr std::uint32_t rounding = 0x20002;  // adds 2 to each sum, because both sums are then divided by 4
        const std::uint32_t sums =
            (a >> shift & channels) + (b >> shift & channels) + (c >> shift & channels) + (d >> shift & channels) + rounding;
        return (sums / 4 & channels) << shift;
    };
    return averageTwoChannels(8) | averageTwoChannels(0);
}

// Returns a copy of the picture with half the width and half the height. The graphics card uses such copies to draw a texture at
// a small size.
std::vector<std::uint32_t> halfSizePixels(int width, int height, const std::uint32_t* pixels) {
    const int halfWidth = std::max(width / 2, 1), halfHeight = std::max(height / 2, 1);
    // Distances to the neighbouring pixels in memory; 0 if the picture has only one column or row.
    const int toRight = width > 1 ? 1 : 0, toBelow = height > 1 ? width : 0;

    // Each new pixel is the average of four old pixels, which form a square.
    std::vector<std::uint32_t> half(std::size_t(halfWidth) * std::size_t(halfHeight));
    for (int y = 0; y < halfHeight; ++y) {
        const std::uint32_t* const row = pixels + std::size_t(y) * 2 * std::size_t(width); // the upper row of the squares
        std::uint32_t* const halfRow = half.data() + std::size_t(y) * std::size_t(halfWidth);
        for (int x = 0; x < halfWidth; ++x) {
            const std::uint32_t* const pixel = row + 2 * x; // the upper left of the four pixels
            halfRow[x] = averagePixel(pixel[0], pixel[toRight], pixel[toBelow], pixel[toBelow + toRight]);
        }
    }
    return half;
}

// The names of the vertex shader's inputs, in the order of the members of Canvas::Vertex.
constexpr const char* vertexInputs[] = {"position", "texturePosition", "vertexColor", "slot"};

// makeProgram() defines the macros MANY_TEXTURES, CHANGES_COLORS and USES_MASK according to the ShaderKind.
const char* const vertexShader = R"(
in vec2 position; // in pixels
in vec2 texturePosition;
in vec4 vertexColor;
in float slot;
uniform vec4 view; // xy: scale from pixels to OpenGL's coordinates; zw: offset
out vec2 uv;
out vec4 color;
#ifdef MANY_TEXTURES
flat out int pictureIndex;
#endif
#ifdef USES_MASK
uniform mat3 maskPlace;
out vec2 maskUv;
#endif
void main() {
    uv = texturePosition;
    color = vertexColor;
#ifdef MANY_TEXTURES
    pictureIndex = int(slot);
#endif
#ifdef USES_MASK
    maskUv = (maskPlace * vec3(position, 1.0)).xy;
#endif
    gl_Position = vec4(position * view.xy + view.zw, 0.0, 1.0);
})";

const char* const fragmentShader = R"(
precision highp float;
in vec2 uv;
in vec4 color;
out vec4 pixel;
#ifdef MANY_TEXTURES
uniform sampler2D pictures[16];
flat in int pictureIndex;
vec4 picture() { READ_PICTURE }
#else
uniform sampler2D pictures[1];
vec4 picture() { return texture(pictures[0], uv); }
#endif
#ifdef CHANGES_COLORS
uniform mat4 colors;
uniform vec4 offset;
#endif
#ifdef USES_MASK
uniform sampler2D mask;
uniform vec4 maskPart; // the part of the texture that contains the mask
in vec2 maskUv;
#endif
void main() {
    pixel = picture() * color;
#ifdef CHANGES_COLORS
    vec4 straight = vec4(pixel.a > 0.0 ? pixel.rgb / pixel.a : vec3(0.0), pixel.a); // not premultiplied by alpha
    straight = clamp(colors * straight + offset, 0.0, 1.0);
    pixel = pixel.a > 0.0 ? vec4(straight.rgb * straight.a, straight.a) : vec4(0.0);
#endif
#ifdef USES_MASK
    pixel *= texture(mask, clamp(maskUv, maskPart.xy, maskPart.zw)).a;
#endif
})";

// Restores all textures for which `match` returns true.
template <class Match>
void restoreStorages(Match match) {
    // Keep the textures alive until the end of this function, because an action set with Texture::onRestore may release textures,
    // even its own texture.
    std::vector<std::shared_ptr<Texture::Storage>> storages;
    for (Texture::Storage* storage : Gpu::allTextureStorages()) {
        if (!match(*storage)) continue;
        if (auto shared = storage->weak_from_this().lock()) storages.push_back(std::move(shared));
    }
    for (const auto& storage : storages) {
        const bool isStillUsed = storage.use_count() > 1;
        if (isStillUsed) storage->restore();
    }
}

// Returns shader code that reads the texture with the number `pictureIndex`. GLSL ES 3.0 cannot write `pictures[pictureIndex]`.
std::string codeForReadingPicture() {
    std::string code;
    for (int i = 0; i < Gpu::textureSlotCount; ++i)
        code += fmt::format("if (pictureIndex == {0}) return texture(pictures[{0}], uv); ", i);
    return code + "return vec4(0.0);";
}

GLuint compileShader(GLenum type, const std::string& source) {
    const GLuint shader = glCreateShader(type);
    const char* text = source.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint isCompiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isCompiled);
    if (!isCompiled) {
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
    if (!window_ && !openHiddenWindow()) return false;
    glContext_ = SDL_GL_CreateContext(window_);
    if (!glContext_) {
        log::error("Graphics: OpenGL ES 3 is not available: {}", SDL_GetError());
        return false;
    }
    contextNumber_ = ++contextsMade; // textures that were created with an older number are lost
    readDriverProperties();
    if (maxTextureSize_ < requiredTextureSize) {
        log::error("Graphics: {} does not support textures with more than {} pixels per side",
                   reinterpret_cast<const char*>(glGetString(GL_RENDERER)), maxTextureSize_);
        return false;
    }

    delayedDeletions_.clear(); // these textures were already deleted together with the old context

    // Create everything that is needed to draw quads.
    glGenVertexArrays(1, &vertexArray_);
    glBindVertexArray(vertexArray_);
    for (GLuint i = 0; i < std::size(vertexInputs); ++i) glEnableVertexAttribArray(i);
    glGenBuffers(1, &indexBuffer_);
    indexedQuadCount_ = 0; // the index buffer is still empty; drawQuads() fills it
    createSamplers();
    glDisable(GL_DITHER);
    const std::uint32_t white = 0xffffffff;
    whiteTexture_ = makeTexture(1, 1, &white);
    // Compile all shaders now, so that the game does not stop later. A mask is never combined with several textures.
    for (const bool changesColors : {false, true}) {
        const bool hasAllPrograms = makeProgram({.changesColors = changesColors}) &&
                                    makeProgram({.usesManyTextures = true, .changesColors = changesColors}) &&
                                    makeProgram({.changesColors = changesColors, .usesMask = true});
        if (!hasAllPrograms) return false;
    }
    return true;
}

// OpenGL needs a window even if the game only draws off-screen.
bool Gpu::openHiddenWindow() {
    if (!SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
        log::error("Graphics: {}", SDL_GetError());
        return false;
    }
    setGlAttributes();
    hiddenWindow_ = SDL_CreateWindow("", 0, 0, 16, 16, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    if (!hiddenWindow_) {
        log::error("Graphics: OpenGL ES 3 is not available: {}", SDL_GetError());
        return false;
    }
    window_ = hiddenWindow_;
    return true;
}

void Gpu::readDriverProperties() {
    const std::string_view renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    const std::string_view vendor = reinterpret_cast<const char*>(glGetString(GL_VENDOR));
    isSoftwareRenderer_ = renderer.find("llvmpipe") != renderer.npos || renderer.find("softpipe") != renderer.npos ||
                          renderer.find("SwiftShader") != renderer.npos;
    mayLoseRenderTargets_ = vendor.starts_with("NVIDIA"); // its driver loses them while the device sleeps
    GLint extensionCount = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &extensionCount);
    for (GLuint i = 0; i < GLuint(extensionCount); ++i) {
        const std::string_view extension = reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, i));
        if (extension == "GL_EXT_texture_format_BGRA8888") supportsBgra_ = true;
    }
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &maxTextureSize_);
    // The game does not request multisampling, but the driver's settings can force it.
    glGetIntegerv(GL_SAMPLE_BUFFERS, &sampleBuffers_);
}

// Creates an OpenGL sampler for each value of Sampling.
void Gpu::createSamplers() {
    glGenSamplers(GLsizei(std::size(samplers_)), samplers_);
    for (const Sampling sampling : {Sampling::Nearest, Sampling::Smooth, Sampling::HalfSize, Sampling::QuarterSize}) {
        const GLuint sampler = samplers_[int(sampling)];
        const int mipmapLevel = sampling == Sampling::HalfSize ? 1 : sampling == Sampling::QuarterSize ? 2 : 0;
        const GLint filter = sampling == Sampling::Nearest ? GL_NEAREST : GL_LINEAR;
        glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, filter);
        glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, mipmapLevel > 0 ? GL_LINEAR_MIPMAP_NEAREST : filter);
        if (mipmapLevel > 0) {
            // Use a fixed mipmap level. Otherwise the driver would choose the smaller level too early, and the picture would be
            // blurred.
            glSamplerParameteri(sampler, GL_TEXTURE_MIN_LOD, mipmapLevel);
            glSamplerParameteri(sampler, GL_TEXTURE_MAX_LOD, mipmapLevel);
        }
        glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    }
}

void Gpu::recreateGraphicsContext() {
    SDL_GL_DeleteContext(glContext_);
    glContext_ = nullptr;
    if (createContext()) restoreTextures();
}

void Gpu::restoreTextures() {
    restoreStorages([](const Texture::Storage&) { return true; });
}

void Gpu::restoreRenderTargets() {
    restoreStorages([](const Texture::Storage& storage) { return storage.isRenderTarget(); });
}

std::pair<int, int> Gpu::windowSize() const {
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(window_, &width, &height);
    return {width, height};
}

bool Gpu::copyToWindow(GLuint framebuffer, int width, int height) {
    const bool isMultisampled = sampleBuffers_ > 0;
    if (isMultisampled) return false;
    const auto [windowWidth, windowHeight] = windowSize();
    glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glDisable(GL_SCISSOR_TEST);
    // Flip the frame vertically, because the window's rows start at the bottom and the framebuffer's rows start at the top.
    glBlitFramebuffer(0, 0, width, height, 0, windowHeight, windowWidth, 0, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    return true;
}

void Gpu::swapBuffers() { SDL_GL_SwapWindow(window_); }

const ShaderProgram& Gpu::useProgram(ShaderKind kind) {
    const ShaderProgram& program = programs_[kind.index()];
    glUseProgram(program.id);
    return program;
}

// Compiles a variant of the shader program. Returns false if an error has occurred.
bool Gpu::makeProgram(ShaderKind kind) {
    // These macros switch on the parts of the shaders' source code that this variant needs.
    std::string macros;
    if (kind.usesManyTextures) macros += "#define MANY_TEXTURES\n#define READ_PICTURE " + codeForReadingPicture() + "\n";
    if (kind.changesColors) macros += "#define CHANGES_COLORS\n";
    if (kind.usesMask) macros += "#define USES_MASK\n";
    const std::string header = "#version 300 es\n" + macros;

    ShaderProgram& program = programs_[kind.index()];
    program.id = glCreateProgram();
    const GLuint shaders[] = {compileShader(GL_VERTEX_SHADER, header + vertexShader),
                              compileShader(GL_FRAGMENT_SHADER, header + fragmentShader)};
    for (const GLuint shader : shaders) glAttachShader(program.id, shader);
    for (GLuint i = 0; i < std::size(vertexInputs); ++i) glBindAttribLocation(program.id, i, vertexInputs[i]);
    glLinkProgram(program.id);
    for (const GLuint shader : shaders) glDeleteShader(shader);
    GLint isLinked = 0;
    glGetProgramiv(program.id, GL_LINK_STATUS, &isLinked);
    if (!isLinked) {
        log::error("Shader: the program {} does not link", kind.index());
        return false;
    }

    // Find the variables through which the game later passes values to the shaders. -1: this variant does not have the variable.
    const auto uniform = [&](const char* name) { return glGetUniformLocation(program.id, name); };
    program.viewUniform = uniform("view");
    program.colorMatrixUniform = uniform("colors");
    program.colorOffsetUniform = uniform("offset");
    program.maskPlaceUniform = uniform("maskPlace");
    program.maskPartUniform = uniform("maskPart");

    // Tell the shaders from which texture unit to read each texture. OpenGL ignores the location -1.
    glUseProgram(program.id);
    for (int i = 0; i < textureSlotCount; ++i) glUniform1i(uniform(fmt::format("pictures[{}]", i).c_str()), i);
    glUniform1i(uniform("mask"), maskTextureUnit);
    return true;
}

void Gpu::bindTexture(int slot, GLuint texture, Sampling sampling) {
    glActiveTexture(GL_TEXTURE0 + GLenum(slot));
    glBindTexture(GL_TEXTURE_2D, texture);
    glBindSampler(GLuint(slot), samplers_[int(sampling)]);
}

void Gpu::makeMipmaps(GLuint texture, int width, int height, const std::uint32_t* pixels) {
    std::vector<std::uint32_t> levelPixels;
    for (GLint level = 1; level <= mipmapLevels; ++level) {
        levelPixels = halfSizePixels(width, height, pixels);
        pixels = levelPixels.data(); // the next level is made from this level
        width = std::max(width / 2, 1);
        height = std::max(height / 2, 1);
        writeMipmapLevel(texture, level, width, height, pixels);
    }
}

void Gpu::drawQuads(std::size_t first, std::size_t count) {
    // OpenGL ES cannot draw quads. So draw two triangles for each quad, whose corners are listed in the index buffer.
    constexpr GLuint triangleCorners[] = {0, 1, 2, 0, 2, 3};
    constexpr std::size_t indicesPerQuad = std::size(triangleCorners);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer_);
    if (first + count > indexedQuadCount_) {
        indexedQuadCount_ = std::max<std::size_t>(first + count, 4096) * 2; // with a reserve for the next frames
        std::vector<GLuint> indices;
        indices.reserve(indexedQuadCount_ * indicesPerQuad);
        for (GLuint quad = 0; quad < indexedQuadCount_; ++quad)
            for (const GLuint corner : triangleCorners) indices.push_back(quad * 4 + corner);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * sizeof(GLuint)), indices.data(), GL_STATIC_DRAW);
    }
    glDrawElements(GL_TRIANGLES, GLsizei(count * indicesPerQuad), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(first * indicesPerQuad * sizeof(GLuint)));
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

// Copies pixels to a texture on the graphics card. `level`: 0 for the texture itself; 1 and 2 for smaller copies, which are used
// when the texture is drawn at a smaller size. `pixels`: null makes the texture transparent.
void Gpu::writeMipmapLevel(GLuint texture, GLint level, int width, int height, const std::uint32_t* pixels) {
    noteTextureChange(texture); // everything that shows this texture must be drawn again

    // Prepare the pixels. The game stores the colours in the order blue, green, red (BGRA). Some graphics cards need the order
    // red, green, blue (RGBA).
    const std::size_t count = std::size_t(width) * std::size_t(height);
    std::vector<std::uint32_t> converted; // empty: `pixels` can be used as they are
    if (!pixels)
        converted.resize(count); // transparent
    else if (!supportsBgra_)
        converted = swappedRedAndBlue(pixels, count);

    // Copy the pixels to the graphics card.
    const GLenum format = supportsBgra_ ? bgraFormat : GLenum(GL_RGBA);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, level, GLint(format), width, height, 0, format, GL_UNSIGNED_BYTE,
                 converted.empty() ? pixels : converted.data());
}

void Gpu::writeTexture(GLuint texture, int x, int y, int width, int height, const std::uint32_t* pixels) {
    noteTextureChange(texture);
    std::vector<std::uint32_t> converted; // empty: `pixels` can be used as they are
    if (!supportsBgra_) converted = swappedRedAndBlue(pixels, std::size_t(width) * std::size_t(height));
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, supportsBgra_ ? bgraFormat : GLenum(GL_RGBA), GL_UNSIGNED_BYTE,
                    converted.empty() ? pixels : converted.data());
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

// Copies a rectangle of pixels from the graphics card into a bitmap, for example for a screenshot. `framebuffer`: the OpenGL
// object from which the pixels are read.
Bitmap Gpu::readPixels(GLuint framebuffer, int x, int y, int width, int height) {
    // Read the pixels.
    Bitmap picture(width, height);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, picture.pixels());

    // Swap red and blue in each pixel, because OpenGL returns red first, but a Bitmap stores blue first.
    const std::vector<std::uint32_t> swapped = swappedRedAndBlue(picture.pixels(), std::size_t(width) * std::size_t(height));
    std::ranges::copy(swapped, picture.pixels());
    return picture;
}

void Gpu::deleteTexture(GLuint texture, GLuint framebuffer, unsigned context) {
    if (context != contextNumber_) return; // the texture was already deleted together with its OpenGL context
    if (deletionDelayDepth_ > 0) {
        delayedDeletions_.push_back({texture, framebuffer});
        return;
    }
    if (framebuffer) glDeleteFramebuffers(1, &framebuffer);
    if (texture) glDeleteTextures(1, &texture);
}

void Gpu::delayDeletions() { ++deletionDelayDepth_; }

void Gpu::resumeDeletions() {
    --deletionDelayDepth_;
    if (deletionDelayDepth_ > 0) return; // another canvas is still recording
    for (const DelayedDeletion& deletion : std::exchange(delayedDeletions_, {}))
        deleteTexture(deletion.texture, deletion.framebuffer, contextNumber_);
}

} // namespace rt
