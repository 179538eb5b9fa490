#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/Renderer.h"
#include "runtime/gpu/Storage.h"

#include <GLES3/gl3.h>
#include <set>
#include <vector>

struct SDL_Window;

namespace rt {

// How fragments get their colour. Every combination is a program of its own.
struct ShaderKind {
    bool many = false;   // up to 16 textures; else the plainest program there is, which the software renderer draws fastest
    bool colors = false; // through a colour matrix
    bool masked = false; // cut by the alpha of a second texture; never with many
    int index() const { return int(many) | int(colors) << 1 | int(masked) << 2; }
};

// Small, Tiny: smooth, from the copies that a texture has of half and of a quarter its size.
enum class Sampling { Exact, Smooth, Small, Tiny };

struct Program {
    GLuint name = 0;
    GLint view = -1, colors = -1, offset = -1, maskPlace = -1, maskPart = -1;
};

// The graphics context and all that lies in it. There is none in Renderer::Mode::None.
class Gpu {
public:
    static constexpr int slots = 16;

    static Gpu* current();
    static bool open(Renderer::Mode mode, SDL_Window* window);
    static void close();
    static void prepareWindow();

    void loseContext(); // everything is gone; a new context takes its place and the textures are restored
    void restoreTextures(bool onlyDrawn = false); // those that were drawn into
    std::pair<int, int> windowSize() const;
    bool copyToWindow(GLuint framebuffer, int width, int height); // false: into this one it has to be drawn
    void showWindow();

    const Program& program(ShaderKind kind);
    void bind(int slot, GLuint texture, Sampling sampling);
    void drawQuads(std::size_t first, std::size_t count); // of the vertices bound now
    GLuint white() const { return white_; }

    GLuint makeTexture(int width, int height, const std::uint32_t* pixels); // none: transparent
    void writeTexture(GLuint texture, int x, int y, int width, int height, const std::uint32_t* pixels);
    void reduce(GLuint texture, int width, int height, const std::uint32_t* pixels); // makes the copies for Sampling::Small
    GLuint makeFramebuffer(GLuint texture);
    Bitmap read(GLuint framebuffer, int x, int y, int width, int height);
    // What was recorded for drawing may still name them, so they go when `hold` is off.
    void drop(GLuint texture, GLuint framebuffer, unsigned context);
    void hold(bool on);
    // Another number whenever its pixels have been written or drawn anew; no two textures ever have the same.
    std::uint64_t version(GLuint texture) const { return texture < versions_.size() ? versions_[texture] : 0; }
    void noteChange(GLuint texture);

    Renderer::Mode mode() const { return mode_; }
    unsigned context() const { return context_; } // counts up with every new one
    bool software() const { return software_; }
    bool forgetful() const { return forgetful_; } // what was drawn into textures may go at any time, and nobody tells
    int largestTexture() const { return largestTexture_; }

    static std::set<Texture::Storage*>& storages(); // all that live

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
    bool software_ = false, forgetful_ = false, blueFirst_ = false;
    int largestTexture_ = 2048, multisampled_ = 0;
    Program programs_[8];
    GLuint white_ = 0, samplers_[4] = {}, vertexArray_ = 0, indices_ = 0;
    std::size_t indexedQuads_ = 0;
    std::vector<std::uint64_t> versions_; // by the texture's name
    std::uint64_t lastVersion_ = 0;
    int held_ = 0;
    std::vector<std::pair<GLuint, GLuint>> dropped_;
};

} // namespace rt
