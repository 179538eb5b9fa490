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

// Returns the average colour of four pixels. Used to make smaller copies of a texture. A pixel has four channels with 8 bits
// each: 0xAARRGGBB. Large textures have millions of pixels, so this function calculates two channels at once to save time.
std::uint32_t averagePixel(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    // Calculates the average of red and blue if `shift` is 0, and of alpha and green if `shift` is 8.
    const auto averageTwoChannels = [&](int shift) {
        // Take only these two channels from each pixel. For example, 0xAARRGGBB becomes 0x00RR00BB. The sum of four pixels needs
        // more than 8 bits for each channel. The zeros leave room for this.
        constexpr std::uint32_t channels = 0xff00ff;
        // Add 2 to each of the two sums, so that the division by 4 rounds to the nearest whole number.
        constexpr std::uint32_t rounding = 0x20002;
        const std::uint32_t sums =
            (a >> shift & channels) + (b >> shift & channels) + (c >> shift & channels) + (d >> shift & channels) + rounding;

        // Divide both sums by 4. The remainder of the upper sum moves into the zeros, so remove it with `& channels`. Then move
        // the two results back to the places of their channels.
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
uniform mat3 pixelToMask;
out vec2 maskUv;
#endif
void main() {
    uv = texturePosition;
    color = vertexColor;
#ifdef MANY_TEXTURES
    pictureIndex = int(slot);
#endif
#ifdef USES_MASK
    maskUv = (pixelToMask * vec3(position, 1.0)).xy;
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

// Called when the graphics card does not have the pixels of textures yet, or may have lost them. Writes the pixels of all
// textures for which `match` returns true.
template <class Match>
void restorePixelsIf(Match match) {
    // Make a list of these textures first. To restore a texture, the game's own functions are called, and they may release
    // textures. The list keeps all textures alive until the end.
    std::vector<std::shared_ptr<Texture::PixelStorage>> storages;
    for (Texture::PixelStorage* storage : Gpu::allTextureStorages()) {
        if (!match(*storage)) continue;
        if (auto shared = storage->weak_from_this().lock()) storages.push_back(std::move(shared));
    }

    // Restore the textures. Skip a texture if the game has released it in the meantime, so that only the list still uses it.
    for (const auto& storage : storages) {
        const bool isStillUsed = storage.use_count() > 1;
        if (isStillUsed) storage->restorePixels();
    }
}

// Returns shader code that reads the texture with the number `pictureIndex`. GLSL ES 3.0 cannot write `pictures[pictureIndex]`.
std::string codeForReadingPicture() {
    std::string code;
    for (int i = 0; i < Gpu::textureSlotCount; ++i)
        code += fmt::format("if (pictureIndex == {0}) return texture(pictures[{0}], uv); ", i);
    return code + "return vec4(0.0);";
}

// Compiles a shader, a small program that runs on the graphics card. `type` is GL_VERTEX_SHADER or GL_FRAGMENT_SHADER. Logs an
// error if the source code is wrong. makeProgram() then fails too.
GLuint compileShader(GLenum type, const std::string& source) {
    // Pass the source code to OpenGL and compile it.
    const GLuint shader = glCreateShader(type);
    const char* text = source.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);

    // If this has failed, log the compiler's message.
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

std::set<Texture::PixelStorage*>& Gpu::allTextureStorages() {
    // The set is never destroyed, because static objects may still release textures while the program ends.
    static auto* const all = new std::set<Texture::PixelStorage*>;
    return *all;
}

void Gpu::setGlAttributes() {
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 0);
}

// Called when the game starts to use the graphics card. Returns false if this fails. `window`: the game's window; null: the game
// draws without a window.
bool Gpu::open(Renderer::RenderMode mode, SDL_Window* window) {
    close(); // does nothing if the graphics card is not in use yet
    currentGpu = new Gpu(mode, window);
    if (currentGpu->createContext()) {
        // The game may already have created textures. Write their pixels to the graphics card now.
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

// Creates the OpenGL context, and everything in it that the game needs for drawing. The context connects the game to the graphics
// card. Returns false and logs an error if the graphics card cannot be used.
bool Gpu::createContext() {
    // Create the context. OpenGL needs a window for it, so open a hidden window if the game has none.
    if (!window_ && !openHiddenWindow()) return false;
    glContext_ = SDL_GL_CreateContext(window_);
    if (!glContext_) {
        log::error("Graphics: OpenGL ES 3 is not available: {}", SDL_GetError());
        return false;
    }
    contextNumber_ = ++contextsMade; // textures that were created with an older number are lost

    // Check that the graphics card supports textures that are large enough.
    readDriverProperties(); // sets `maxTextureSize_`, and `supportsBgra_` for makeTexture()
    if (maxTextureSize_ < requiredTextureSize) {
        log::error("Graphics: {} does not support textures with more than {} pixels per side",
                   reinterpret_cast<const char*>(glGetString(GL_RENDERER)), maxTextureSize_);
        return false;
    }

    // Forget the textures that were going to be deleted. They were already deleted together with the old context.
    delayedDeletions_.clear();

    // Create everything that is needed to draw quads. The vertex array describes the corners of the quads, and the index buffer
    // says how to make triangles from them.
    glGenVertexArrays(1, &vertexArray_);
    glBindVertexArray(vertexArray_);
    for (GLuint i = 0; i < std::size(vertexInputs); ++i) glEnableVertexAttribArray(i);
    glGenBuffers(1, &indexBuffer_);
    indexedQuadCount_ = 0; // the index buffer is still empty; drawQuads() fills it
    createSamplers();      // the samplers say how to read the pixels of a texture
    glDisable(GL_DITHER);  // dithering would slightly change the colours

    // This texture with a single white pixel is used to draw rectangles of one colour.
    const std::uint32_t white = 0xffffffff;
    whiteTexture_ = makeTexture(1, 1, &white);

    // Compile all shaders now, so that the game does not stop for a moment later. A mask is never combined with several textures.
    for (const bool changesColors : {false, true}) {
        const bool hasAllPrograms = makeProgram({.changesColors = changesColors}) &&
                                    makeProgram({.usesManyTextures = true, .changesColors = changesColors}) &&
                                    makeProgram({.changesColors = changesColors, .usesMask = true});
        if (!hasAllPrograms) return false;
    }
    return true;
}

// Called if the game draws without a visible window, for example in a test. OpenGL needs a window even then, so opens a hidden
// one. Returns false and logs an error if this fails.
bool Gpu::openHiddenWindow() {
    // Start SDL's video system. If it is not running yet, choose the driver "offscreen", which also works on a computer without a
    // screen.
    if (!SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
        log::error("Graphics: {}", SDL_GetError());
        return false;
    }

    // Create the window. Its size does not matter, because the game draws into a texture.
    setGlAttributes(); // must be called before the window is created
    hiddenWindow_ = SDL_CreateWindow("", 0, 0, 16, 16, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    if (!hiddenWindow_) {
        log::error("Graphics: OpenGL ES 3 is not available: {}", SDL_GetError());
        return false;
    }
    window_ = hiddenWindow_;
    return true;
}

// Called when a new OpenGL context was created. Finds out what the graphics card and its driver can do.
void Gpu::readDriverProperties() {
    const std::string_view renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    const std::string_view vendor = reinterpret_cast<const char*>(glGetString(GL_VENDOR));

    // These programs draw without a graphics card. The game then draws in a different way, because they are slow.
    isSoftwareRenderer_ = renderer.find("llvmpipe") != renderer.npos || renderer.find("softpipe") != renderer.npos ||
                          renderer.find("SwiftShader") != renderer.npos;

    // While the device sleeps, NVIDIA's driver loses the textures into which the game has drawn.
    mayLoseRenderTargets_ = vendor.starts_with("NVIDIA");

    // Find out whether textures can store blue before red, like the game's bitmaps. If not, the game must swap red and blue.
    GLint extensionCount = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &extensionCount);
    for (GLuint i = 0; i < GLuint(extensionCount); ++i) {
        const std::string_view extension = reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, i));
        if (extension == "GL_EXT_texture_format_BGRA8888") supportsBgra_ = true;
    }

    // The largest width and height of a texture.
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &maxTextureSize_);

    // Find out whether the window is multisampled, which means that it stores several colours for each pixel. The game does not
    // request this, but the driver's settings can force it.
    glGetIntegerv(GL_SAMPLE_BUFFERS, &multisampleBufferCount_);
}

// Called when a new OpenGL context was created. A sampler tells OpenGL how to read the pixels of a texture. Creates a sampler for
// each value of Sampling.
void Gpu::createSamplers() {
    glGenSamplers(GLsizei(std::size(samplers_)), samplers_);
    for (const Sampling sampling : {Sampling::Nearest, Sampling::Smooth, Sampling::HalfSize, Sampling::QuarterSize}) {
        const GLuint sampler = samplers_[int(sampling)];

        // Nearest takes the nearest pixel. All others mix neighbouring pixels. HalfSize and QuarterSize read a smaller copy of
        // the texture, which is called a mipmap level.
        const int mipmapLevel = sampling == Sampling::HalfSize ? 1 : sampling == Sampling::QuarterSize ? 2 : 0;
        const GLint filter = sampling == Sampling::Nearest ? GL_NEAREST : GL_LINEAR;
        glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, filter); // if the texture is enlarged
        glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, mipmapLevel > 0 ? GL_LINEAR_MIPMAP_NEAREST : filter);

        // Always read the same mipmap level. Otherwise, the driver would choose the smaller copy too early, and the picture would
        // be blurred.
        if (mipmapLevel > 0) {
            glSamplerParameteri(sampler, GL_TEXTURE_MIN_LOD, mipmapLevel);
            glSamplerParameteri(sampler, GL_TEXTURE_MAX_LOD, mipmapLevel);
        }

        // Beyond the edge of the texture, repeat the pixels at the edge.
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
    restorePixelsIf([](const Texture::PixelStorage&) { return true; });
}

void Gpu::restoreRenderTargets() {
    restorePixelsIf([](const Texture::PixelStorage& storage) { return storage.isRenderTarget(); });
}

std::pair<int, int> Gpu::windowSize() const {
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(window_, &width, &height);
    return {width, height};
}

// The game draws each frame into a texture. Called when the frame is finished. Copies it to the window, and stretches it to the
// window's size. `framebuffer` is the OpenGL object from which the frame is read. Returns false if copying is impossible. The
// caller then draws the frame on the window as a picture.
bool Gpu::copyToWindow(GLuint framebuffer, int width, int height) {
    // OpenGL cannot copy to a multisampled window, which stores several colours for each pixel.
    const bool isMultisampled = multisampleBufferCount_ > 0;
    if (isMultisampled) return false;

    // Copy from the framebuffer to the window.
    const auto [windowWidth, windowHeight] = windowSize();
    glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0); // 0 is the window
    glDisable(GL_SCISSOR_TEST);                // copy the whole frame, not only the last clip rectangle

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

// Called for each variant of the shader program when the game starts. The shader program runs on the graphics card and calculates
// the colour of each pixel. `kind` says what this variant can do. Returns false if an error has occurred.
bool Gpu::makeProgram(ShaderKind kind) {
    // All variants have the same source code. These macros switch on the parts that this variant needs:
    // - MANY_TEXTURES: The quads can show different textures. READ_PICTURE is the code that reads the right texture for a quad.
    // - CHANGES_COLORS: A colour matrix changes the colours, for example to make an object grey.
    // - USES_MASK: A mask hides a part of the picture. A mask is a second texture.
    std::string macros;
    if (kind.usesManyTextures) macros += "#define MANY_TEXTURES\n#define READ_PICTURE " + codeForReadingPicture() + "\n";
    if (kind.changesColors) macros += "#define CHANGES_COLORS\n";
    if (kind.usesMask) macros += "#define USES_MASK\n";
    const std::string header = "#version 300 es\n" + macros;

    // Compile the two shaders: the vertex shader calculates the place of each corner, and the fragment shader calculates the
    // colour of each pixel.
    ShaderProgram& program = programs_[kind.index()];
    program.id = glCreateProgram();
    const GLuint shaders[] = {compileShader(GL_VERTEX_SHADER, header + vertexShader),
                              compileShader(GL_FRAGMENT_SHADER, header + fragmentShader)};

    // Link them to a program. First give the vertex shader's inputs their numbers, because linking makes them final.
    for (const GLuint shader : shaders) glAttachShader(program.id, shader);
    for (GLuint i = 0; i < std::size(vertexInputs); ++i) glBindAttribLocation(program.id, i, vertexInputs[i]);
    glLinkProgram(program.id);
    for (const GLuint shader : shaders) glDeleteShader(shader); // the program does not need them any more
    GLint isLinked = 0;
    glGetProgramiv(program.id, GL_LINK_STATUS, &isLinked);
    if (!isLinked) {
        log::error("Shader: the program {} does not link", kind.index());
        return false;
    }

    // Find the variables of the shaders, for example the colour matrix and the place of the mask. Canvas::prepareCall() sets
    // their values before something is drawn. -1: this variant does not have the variable.
    const auto uniform = [&](const char* name) { return glGetUniformLocation(program.id, name); };
    program.viewUniform = uniform("view");
    program.colorMatrixUniform = uniform("colors");
    program.colorOffsetUniform = uniform("offset");
    program.pixelToMaskUniform = uniform("pixelToMask");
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

// Called when the pixels of a whole texture were written. Makes two smaller copies of the texture, with 1/2 and 1/4 of its size.
// They are called mipmap levels. The graphics card uses them to draw the texture at a small size.
void Gpu::makeMipmaps(GLuint texture, int width, int height, const std::uint32_t* pixels) {
    std::vector<std::uint32_t> levels[mipmapLevels + 1];
    for (GLint level = 1; level <= mipmapLevels; ++level) { // level 0 is the texture itself
        levels[level] = halfSizePixels(width, height, pixels);
        pixels = levels[level].data(); // the next level is made from this level
        width = std::max(width / 2, 1);
        height = std::max(height / 2, 1);
        writeMipmapLevel(texture, level, width, height, pixels);
    }
}

// Draws `count` quads, beginning with the quad number `first`. Before this call, the corners of the quads were copied to the
// vertex buffer on the graphics card.
void Gpu::drawQuads(std::size_t first, std::size_t count) {
    // OpenGL ES cannot draw quads. So draw two triangles for each quad. The index buffer lists the corners of these triangles.
    constexpr GLuint triangleCorners[] = {0, 1, 2, 0, 2, 3};
    constexpr std::size_t indicesPerQuad = std::size(triangleCorners);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer_);

    // If the index buffer is too short for these quads, fill it again. Make it longer than necessary, so that it is long enough
    // for the next frames.
    if (first + count > indexedQuadCount_) {
        indexedQuadCount_ = std::max<std::size_t>(first + count, 4096) * 2;
        std::vector<GLuint> indices;
        indices.reserve(indexedQuadCount_ * indicesPerQuad);
        for (GLuint quad = 0; quad < indexedQuadCount_; ++quad)
            for (const GLuint corner : triangleCorners) indices.push_back(quad * 4 + corner);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * sizeof(GLuint)), indices.data(), GL_STATIC_DRAW);
    }

    // Draw the triangles. The last argument is the place in the index buffer where the first quad begins, in bytes.
    glDrawElements(GL_TRIANGLES, GLsizei(count * indicesPerQuad), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(first * indicesPerQuad * sizeof(GLuint)));
}

// Creates a texture on the graphics card and returns its OpenGL number. `pixels`: null makes the texture transparent.
GLuint Gpu::makeTexture(int width, int height, const std::uint32_t* pixels) {
    GLuint texture = 0;
    glGenTextures(1, &texture);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);

    // A texture can have two smaller copies, the mipmap levels. Set their number before writing the pixels. Otherwise, a software
    // renderer reserves memory for more levels, and has to copy the pixels later.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, mipmapLevels);

    // Write the pixels. Level 0 is the texture itself.
    writeMipmapLevel(texture, 0, width, height, pixels);
    return texture;
}

// Copies pixels to a texture on the graphics card. `level`: 0 for the texture itself; 1 and 2 for smaller copies, which are used
// when the texture is drawn at a smaller size. `pixels`: null makes the texture transparent.
void Gpu::writeMipmapLevel(GLuint texture, GLint level, int width, int height, const std::uint32_t* pixels) {
    markTextureAsChanged(texture); // everything that shows this texture must be drawn again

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

// Writes new pixels into a rectangle of a texture on the graphics card.
void Gpu::writeTexture(GLuint texture, int x, int y, int width, int height, const std::uint32_t* pixels) {
    markTextureAsChanged(texture); // everything that shows this texture must be drawn again

    // The game stores blue before red in each pixel. Swap them if the graphics card does not support this.
    std::vector<std::uint32_t> converted; // empty: `pixels` can be used as they are
    if (!supportsBgra_) converted = swappedRedAndBlue(pixels, std::size_t(width) * std::size_t(height));

    // Copy the pixels to the graphics card. 0 means the texture itself, not one of its smaller copies.
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, supportsBgra_ ? bgraFormat : GLenum(GL_RGBA), GL_UNSIGNED_BYTE,
                    converted.empty() ? pixels : converted.data());
}

void Gpu::markTextureAsChanged(GLuint texture) {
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
    // Read the pixels. The first row is the top row of the picture, as in a Bitmap, because the game draws into textures from top
    // to bottom.
    Bitmap picture(width, height);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, picture.pixels());

    // Swap red and blue in each pixel, because OpenGL returns red first, but a Bitmap stores blue first.
    const std::vector<std::uint32_t> swapped = swappedRedAndBlue(picture.pixels(), std::size_t(width) * std::size_t(height));
    std::ranges::copy(swapped, picture.pixels());
    return picture;
}

// Called when a texture is not needed any more.
// - framebuffer: the OpenGL object that was used to draw into the texture; 0: none
// - context: the number of the OpenGL context in which the texture was created
void Gpu::deleteTexture(GLuint texture, GLuint framebuffer, unsigned context) {
    if (context != contextNumber_) return; // the texture was already deleted together with its OpenGL context

    // While a frame is being recorded, its draw calls may still need the texture. resumeTextureDeletion() deletes the texture
    // later.
    if (deletionPauseCount_ > 0) {
        delayedDeletions_.push_back({texture, framebuffer});
        return;
    }
    if (framebuffer) glDeleteFramebuffers(1, &framebuffer);
    if (texture) glDeleteTextures(1, &texture);
}

void Gpu::pauseTextureDeletion() { ++deletionPauseCount_; }

void Gpu::resumeTextureDeletion() {
    --deletionPauseCount_;
    if (deletionPauseCount_ > 0) return; // another canvas is still recording
    for (const DelayedDeletion& deletion : std::exchange(delayedDeletions_, {}))
        deleteTexture(deletion.texture, deletion.framebuffer, contextNumber_);
}

} // namespace rt
