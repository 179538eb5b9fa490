#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/layout/Svg.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace rt::svg {

// One frame of a layout, ready to be drawn. Includes the content of all linked files, because an SVG renderer ignores the links
// inside a file that is itself linked.
class Drawing {
public:
    // If `ready` is true, the drawing uses the pictures that the asset compiler has rendered. If `ready` is false, it consists
    // only of vector graphics.
    Drawing(const File& file, pugi::xml_node layout, int frame, bool withChildren, bool ready);

    void render(Bitmap& into, const Matrix& place, const std::string& name) const;
    // Returns the drawing as an SVG document. Only allowed if the constructor was called with `ready` = false.
    std::string svg() const;

    // Called for each part that is slow to render. `draw` renders the part's picture, which should be saved under the file name
    // `name`.
    using SavePicture = std::function<void(const std::string& name, const std::function<Bitmap()>& draw)>;
    void forEachSlowPart(const SavePicture& keep) const;

private:
    friend class Composer;
    struct Part {
        std::string svg;
        std::shared_ptr<const Bitmap> picture; // if this is not null, it is drawn instead of `svg`
        Matrix matrix;
    };
    std::string svgDocument(const Part& part) const;
    std::vector<Part> parts_; // from back to front
    Rect area_;
    bool usePrerendered_;
};

// Sets the folder with the pictures that the asset compiler has rendered. The name of each picture is a hash of its SVG source.
void setPrerenderedFolder(std::string folder);
// Returns the name of the rendered picture of `file`; empty: the asset compiler does not render this file.
std::string prerenderedPictureName(const File& file);
Bitmap renderPicture(const File& file);

} // namespace rt::svg
