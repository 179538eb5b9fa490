#pragma once

#include "Workshop.h"

#include "runtime/gpu/Bitmap.h"

#include <memory>

namespace pugi {
class xml_document;
}

namespace assetc {

class Clip;

// Parses the XML in `source`, which is the content of `file`. If the XML has a syntax error, throws a Fault that names the line.
void readDrawing(const fs::path& file, const std::string& source, pugi::xml_document& into);
// Throws a Fault for errors that readDrawing() ignores, although browsers reject them: undeclared entities, undeclared namespace
// prefixes and invalid characters. This function is slower than readDrawing().
void throwIfDrawingIsInvalid(const fs::path& file, const std::string& source);

// An SVG drawing in the folder art/. The constructor throws a Fault if the drawing is invalid or refers to a missing element or
// file.
class Drawing {
public:
    explicit Drawing(const fs::path& file);
    ~Drawing();
    Drawing(const Drawing&) = delete;

    const fs::path& file() const { return file_; }
    double width() const { return width_; } // in game units; large devices show 1 game unit as 1 pixel
    double height() const { return height_; }
    bool hasGroup(const std::string& id) const;

    // Draws the whole drawing, including its transparent borders. `scale` is the number of pixels per game unit. Thread-safe.
    rt::Bitmap render(double scale) const;
    // Draws the drawing as it looks in one frame of the clip.
    rt::Bitmap render(double scale, const Clip& clip, int frame) const;

private:
    rt::Bitmap render(double scale, const std::string& source) const;
    void checkForMissingParts() const;
    std::string fileAndLineAt(std::ptrdiff_t offset) const; // "file:line"

    fs::path file_;
    std::string source_;
    std::unique_ptr<pugi::xml_document> document_;
    double width_ = 0, height_ = 0;
};

} // namespace assetc
