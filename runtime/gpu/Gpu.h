#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/Renderer.h"
#include "runtime/gpu/Storage.h"

#include <GLES3/gl3.h>
#include <set>
#include <vector>

struct SDL_Window;

namespace rt {

// Selects a variant of the shader program. Each variant is compiled separately.
struct ShaderKind {
    bool many = false;   // true: can use up to 16 textures; false: only one texture, which is faster
    bool colors = false; // applies a colour matrix
    bool masked = false; // multiplies the result by the alpha of a mask texture; not available together with `many`
    int index() const { return int(many) | int(colors) << 1 | int(masked) << 2; }
};

// How a texture's pixels are read. Exact uses the nearest pixel; Smooth interpolates. Small and Tiny read mipmap levels with 1/2
// and 1/4 of the size.
enum class Sampling { Exact, Smooth, Small, Tiny };

struct Program {
    GLuint name = 0;
    GLint view = -1, colors = -1, offset = -1, maskPlace = -1, maskPart = -1;
};

// Owns the OpenGL context and the OpenGL objects in it. There is no Gpu object in Renderer::Mode::None.
class Gpu {
public:
    static constexpr int slots = 16;

    static Gpu* current();
    static bool open(Renderer::Mode mode, SDL_Window* window);
    static void close();
    static void prepareWindow();

    void loseContext(); // destroys the OpenGL context with everything in it, creates a new context and restores the textures
    // Writes the pixels of all textures again, by calling the functions that were passed to Texture::onRestore. If `onlyDrawn` is
    // true, restores only the textures that the game has drawn into.
    void restoreTextures(bool onlyDrawn = false);
    std::pair<int, int> windowSize() const;
    // Copies a frame to the window and stretches it to the window's size. Returns false if the window is multisampled, because
    // OpenGL then cannot copy.
    bool copyToWindow(GLuint framebuffer, int width, int height);
    void showWindow();

    const Program& program(ShaderKind kind);
    void bind(int slot, GLuint texture, Sampling sampling);
    void drawQuads(std::size_t first, std::size_t count); // reads the corners from the currently bound vertex buffer
    GLuint white() const { return white_; }

    GLuint makeTexture(int width, int height, const std::uint32_t* pixels); // transparent if `pixels` is null
    void writeTexture(GLuint texture, int x, int y, int width, int height, const std::uint32_t* pixels);
    // Creates the mipmap levels for Sampling::Small and Sampling::Tiny from the pixels of the whole texture.
    void reduce(GLuint texture, int width, int height, const std::uint32_t* pixels);
    GLuint makeFramebuffer(GLuint texture);
    Bitmap read(GLuint framebuffer, int x, int y, int width, int height);
    // Deletes a texture and its framebuffer. Between hold(true) and hold(false), the deletion is delayed, because recorded draw
    // calls may still use the texture.
    void drop(GLuint texture, GLuint framebuffer, unsigned context);
    void hold(bool on);
    // Returns a number that changes whenever the texture's pixels change. Two textures never have the same number.
    std::uint64_t version(GLuint texture) const { return texture < versions_.size() ? versions_[texture] : 0; }
    void noteChange(GLuint texture);

    Renderer::Mode mode() const { return mode_; }
    unsigned context() const { return context_; } // number of the OpenGL context; each new context gets a higher number
    bool software() const { return software_; }
    bool losesRenderTargets() const {
        return losesRenderTargets_;
    } // true if the driver may lose the contents of render targets without notice
    int largestTexture() const { return largestTexture_; }

    static std::set<Texture::Storage*>& storages(); // the storages of all textures that exist

private:
    Gpu(Renderer::Mode mode, SDL_Window* window) : mode_(mode), window_(window) {}
    bool start();
    bool makeProgram(ShaderKind kind);
    void writeLevel(GLuint texture, GLint level, int width, int height, const std::uint32_t* pixels);

    Renderer::Mode mode_;
    SDL_Window* window_;
    SDL_Window* ownWindow_ = nullptr;
    void* glContext_ = nullptr;
    unsigned context_ = 0;
    bool software_ = false, losesRenderTargets_ = false, blueFirst_ = false;
    int largestTexture_ = 2048, multisampled_ = 0;
    Program programs_[8];
    GLuint white_ = 0, samplers_[4] = {}, vertexArray_ = 0, indices_ = 0;
    std::size_t indexedQuads_ = 0;
    // For each texture, a number that changes whenever the texture's pixels change. The index is the texture's OpenGL name.
    std::vector<std::uint64_t> versions_;
    std::uint64_t lastVersion_ = 0;
    int held_ = 0;
    std::vector<std::pair<GLuint, GLuint>> dropped_;
};

} // namespace rt
