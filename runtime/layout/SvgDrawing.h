#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/layout/Svg.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace rt::svg {

// One frame of a layout, ready to be drawn. It contains the content of all linked files, because renderers do not follow links in
// a linked file.
class Drawing {
public:
    // `ready`: true uses the pictures that the asset compiler has rendered; false keeps everything as vector graphics.
    Drawing(const File& file, pugi::xml_node layout, int frame, bool withChildren, bool ready);

    void render(Bitmap& into, const Matrix& place, const std::string& name) const;
    std::string svg() const; // only for drawings that were made with `ready` = false

    // Receives each part that is slow to render: the file name for its picture, and a function that renders the picture.
    using Keep = std::function<void(const std::string& name, const std::function<Bitmap()>& draw)>;
    void offerSlowParts(const Keep& keep) const;

private:
    friend class Composer;
    struct Part {
        std::string svg;
        std::shared_ptr<const Bitmap> picture; // drawn instead of `svg`; null: none
        Matrix place;
    };
    std::string document(const Part& part) const;
    std::vector<Part> parts_; // from back to front
    Rect area_;
    bool ready_;
};

// Soft shadows take longer to render than the rest of a dialog. So the asset compiler renders each linked picture that has soft
// shadows and saves the result in a folder beside the layouts. The file name is a hash of the linked file's content.
void setReadyFolder(std::string folder);
// Returns the name of the file with the rendered picture. Empty if the drawing has no filters, or if it contains links, frames or
// named elements.
std::string readyName(const File& file);
Bitmap readyPicture(const File& file);

} // namespace rt::svg
