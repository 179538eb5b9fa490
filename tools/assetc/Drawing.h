#pragma once

#include "Workshop.h"

#include "runtime/gpu/Bitmap.h"

#include <memory>

namespace pugi {
class xml_document;
}

namespace assetc {

class Clip;

// Reads the XML of a drawing. Throws a Fault that names the line of a syntax error.
void readDrawing(const fs::path& file, const std::string& source, pugi::xml_document& into);
// Also finds errors that readDrawing() ignores but browsers reject: undeclared names and prefixes, invalid characters. Slower.
void checkDrawing(const fs::path& file, const std::string& source);

// An SVG file of the art. The constructor throws a Fault if the XML has syntax errors, or if a reference or link has no target.
class Drawing {
public:
    explicit Drawing(const fs::path& file);
    ~Drawing();
    Drawing(const Drawing&) = delete;

    const fs::path& file() const { return file_; }
    double width() const { return width_; } // in units, which are HD pixels
    double height() const { return height_; }
    bool hasGroup(const std::string& id) const;

    // Draws the whole canvas, including transparent borders. Thread-safe.
    rt::Bitmap render(double scale) const;
    rt::Bitmap render(double scale, const Clip& clip, int frame) const;

private:
    rt::Bitmap render(double scale, const std::string& source) const;
    void checkReferences() const;
    std::string at(std::ptrdiff_t offset) const; // "file:line"

    fs::path file_;
    std::string source_;
    std::unique_ptr<pugi::xml_document> document_;
    double width_ = 0, height_ = 0;
};

} // namespace assetc
