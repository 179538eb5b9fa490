#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/PixelStorage.h"
#include "runtime/gpu/Renderer.h"

#include <GLES3/gl3.h>
#include <set>
#include <vector>

struct SDL_Window;

namespace rt {

// Selects a variant of the shader program. Each variant is compiled separately.
struct ShaderKind {
    bool usesManyTextures = false; // true: can use up to 16 textures; false: only one texture, which is faster
    bool changesColors = false;    // applies a colour matrix
    bool usesMask = false; // multiplies the result by the alpha of a mask texture; not available together with `usesManyTextures`
    int index() const { return int(usesManyTextures) | int(changesColors) << 1 | int(usesMask) << 2; }
};

// How a texture's pixels are read. Nearest uses the nearest pixel. Smooth interpolates between pixels. HalfSize and QuarterSize
// interpolate too, but read a smaller copy of the texture (a mipmap level), which has 1/2 or 1/4 of the size.
enum class Sampling { Nearest, Smooth, HalfSize, QuarterSize };

struct ShaderProgram {
    GLuint id = 0;
    GLint viewUniform = -1, colorMatrixUniform = -1, colorOffsetUniform = -1, pixelToMaskUniform = -1, maskPartUniform = -1;
};

// Owns the OpenGL context and the OpenGL objects in it. There is no Gpu object in Renderer::RenderMode::None.
class Gpu {
public:
    static constexpr int textureSlotCount = 16;
    // The texture unit of a filter's mask. It is free, because a shader with a mask uses only one other texture.
    static constexpr int maskTextureUnit = 1;

    static Gpu* current();
    static bool open(Renderer::RenderMode mode, SDL_Window* window);
    static void close();
    static void setGlAttributes();

    // Destroys the OpenGL context with everything in it, creates a new context and restores the textures.
    void recreateGraphicsContext();
    // Writes the pixels of all textures again, by calling the functions that were passed to Texture::onRestore.
    void restoreTextures();
    void restoreRenderTargets(); // like restoreTextures(), but only for textures that the game has drawn into
    std::pair<int, int> windowSize() const;
    // Copies a frame to the window and stretches it to the window's size. Returns false if the window is multisampled, because
    // OpenGL then cannot copy.
    bool copyToWindow(GLuint framebuffer, int width, int height);
    void swapBuffers();

    const ShaderProgram& useProgram(ShaderKind kind);
    void bindTexture(int slot, GLuint texture, Sampling sampling);
    void drawQuads(std::size_t first, std::size_t count); // reads the corners from the currently bound vertex buffer
    GLuint whiteTexture() const { return whiteTexture_; }

    GLuint makeTexture(int width, int height, const std::uint32_t* pixels); // transparent if `pixels` is null
    void writeTexture(GLuint texture, int x, int y, int width, int height, const std::uint32_t* pixels);
    // Creates the mipmap levels for Sampling::HalfSize and Sampling::QuarterSize from the pixels of the whole texture.
    void makeMipmaps(GLuint texture, int width, int height, const std::uint32_t* pixels);
    GLuint makeFramebuffer(GLuint texture);
    Bitmap readPixels(GLuint framebuffer, int x, int y, int width, int height);
    // Deletes a texture and its framebuffer, if the OpenGL context with the number `context` still exists. Between
    // pauseTextureDeletion() and resumeTextureDeletion(), the deletion is delayed, because recorded draw calls may still use the
    // texture.
    void deleteTexture(GLuint texture, GLuint framebuffer, unsigned context);
    void pauseTextureDeletion();
    void resumeTextureDeletion();
    // Returns a number that changes whenever the texture's pixels change. Two textures never have the same number.
    std::uint64_t textureVersion(GLuint texture) const {
        return texture < textureVersions_.size() ? textureVersions_[texture] : 0;
    }
    void markTextureAsChanged(GLuint texture);

    Renderer::RenderMode renderMode() const { return renderMode_; }
    unsigned contextNumber() const { return contextNumber_; } // each new OpenGL context gets a higher number
    bool isSoftwareRenderer() const { return isSoftwareRenderer_; }
    // True if the driver may lose the contents of render targets without notice.
    bool mayLoseRenderTargets() const { return mayLoseRenderTargets_; }
    int maxTextureSize() const { return maxTextureSize_; }

    static std::set<Texture::PixelStorage*>& allTextureStorages(); // the storages of all textures that exist

private:
    struct DelayedDeletion {
        GLuint texture, framebuffer;
    };

    Gpu(Renderer::RenderMode mode, SDL_Window* window) : renderMode_(mode), window_(window) {}
    bool createContext();
    bool openHiddenWindow();
    void readDriverProperties();
    void createSamplers();
    bool makeProgram(ShaderKind kind);
    void writeMipmapLevel(GLuint texture, GLint level, int width, int height, const std::uint32_t* pixels);

    Renderer::RenderMode renderMode_;
    SDL_Window* window_;
    SDL_Window* hiddenWindow_ = nullptr;
    void* glContext_ = nullptr;
    unsigned contextNumber_ = 0;
    bool isSoftwareRenderer_ = false, mayLoseRenderTargets_ = false, supportsBgra_ = false;
    int maxTextureSize_ = 2048;
    int multisampleBufferCount_ = 0; // above 0 if the window is multisampled
    ShaderProgram programs_[8];
    GLuint whiteTexture_ = 0, samplers_[4] = {}, vertexArray_ = 0, indexBuffer_ = 0;
    std::size_t indexedQuadCount_ = 0;
    // For each texture, a number that changes whenever the texture's pixels change. The index is the texture's OpenGL name.
    std::vector<std::uint64_t> textureVersions_;
    std::uint64_t lastTextureVersion_ = 0;
    int deletionPauseCount_ = 0;
    std::vector<DelayedDeletion> delayedDeletions_;
};

} // namespace rt
