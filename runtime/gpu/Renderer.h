#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/Painter.h"

struct SDL_Window;

namespace rt {

class Stage;

// Draws the stage with OpenGL ES 3, in a window or off-screen. In RenderMode::None, nothing is drawn, and textures have a size
// but no pixels.
class Renderer {
public:
    enum class RenderMode { Window, Offscreen, None };

    virtual ~Renderer() = default;
    virtual RenderMode renderMode() const = 0;
    virtual void draw(Stage& stage) = 0;          // draws a frame into the framebuffer; does nothing while the stage is hidden
    virtual bool drawIfChanged(Stage& stage) = 0; // draws only what has changed; returns false if nothing has changed
    virtual void present() = 0;                   // copies the framebuffer to the window, scaled to the window's size
    virtual Bitmap readPixels() = 0;              // of the framebuffer
    virtual void recreateGraphicsContext() = 0;   // for tests: replaces the graphics context and restores the textures
    virtual int maxTextureSize() const = 0;
    // Returns the numbers of draw calls, quads and filters in the last frame.
    virtual const Painter::FrameStatistics& frameStatistics() const = 0;
};

Renderer& renderer(); // draws nothing (RenderMode::None) until startRenderer() has succeeded

// Returns false and logs an error if there is no usable graphics context. `window` may be null in RenderMode::Offscreen.
bool startRenderer(Renderer::RenderMode mode, SDL_Window* window = nullptr);
void setGlAttributes(); // sets the OpenGL attributes for SDL; call it before creating the window
void stopRenderer();

} // namespace rt
