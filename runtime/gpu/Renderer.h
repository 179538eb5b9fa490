#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/Painter.h"

struct SDL_Window;

namespace rt {

class Stage;

// Owns the graphics context: OpenGL ES 3 on a window, or off-screen without a display. Everything is drawn into a framebuffer of
// its own, which is then copied to the window. Without any context at all (tests of rules) textures keep their sizes and nothing
// is drawn.
class Renderer {
public:
    enum class Mode { Window, Offscreen, None };

    virtual ~Renderer() = default;
    virtual Mode mode() const = 0;
    virtual void draw(Stage& stage) = 0;          // into the framebuffer, which keeps its last picture while the stage is hidden
    virtual bool drawIfChanged(Stage& stage) = 0; // false: the framebuffer shows just this already
    virtual void present() = 0;                   // fills the window with it
    virtual Bitmap read() = 0;                    // the framebuffer
    virtual void loseContext() = 0; // forgets every GPU object, as a device does; textures are restored by their actions
    virtual int largestTexture() const = 0;
    virtual const Painter::Counts& counts() const = 0; // of the last frame
};

Renderer& renderer(); // Mode::None until it is started

// `window` must have been made with SDL_WINDOW_OPENGL after prepareWindow(); off-screen it may be missing. False, with a log
// line, when there is no usable graphics context. Textures that exist already get their pixels by their restore actions.
bool startRenderer(Renderer::Mode mode, SDL_Window* window = nullptr);
void prepareWindow(); // asks SDL for the right kind of context; before the window is made
void stopRenderer();

} // namespace rt
