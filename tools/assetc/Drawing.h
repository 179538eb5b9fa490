#pragma once

#include "Workshop.h"

#include "runtime/gpu/Bitmap.h"

#include <memory>

namespace pugi {
class xml_document;
}

namespace assetc {

class Clip;

// Reads the XML of a drawing. A fault names the line that does not hold together.
void readDrawing(const fs::path& file, const std::string& source, pugi::xml_document& into);
// What else a browser or a renderer refuses: names and prefixes that nobody has declared, letters that are none. Slower.
void checkDrawing(const fs::path& file, const std::string& source);

// An SVG file of the art. Opening it finds what is broken: XML that does not hold together, and references and links that lead
// nowhere.
class Drawing {
public:
    explicit Drawing(const fs::path& file);
    ~Drawing();
    Drawing(const Drawing&) = delete;

    const fs::path& file() const { return file_; }
    double width() const { return width_; } // in units, which are HD pixels
    double height() const { return height_; }
    bool hasGroup(const std::string& id) const;

    // The whole canvas, also what is transparent. May be called from several threads at once.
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
