#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/layout/Svg.h"

#include <memory>
#include <string>
#include <vector>

namespace rt::svg {

// One frame of a layout, ready to be drawn. Includes the content of all linked files, because an SVG renderer ignores the links
// inside a file that is itself linked.
class Drawing {
public:
    enum class Content { Everything, Decoration }; // Decoration: everything except the named children
    enum class PictureMode { None, Prerendered };  // Prerendered: uses the pictures that the asset compiler has rendered
    Drawing(const File& file, pugi::xml_node layout, int frame, Content content, PictureMode pictures);

    void render(Bitmap& into, const Matrix& place, const std::string& name) const;
    // Returns the drawing as an SVG document. Only allowed if the constructor was called with PictureMode::None.
    std::string svg() const;

    // A part of the drawing that would take too long to render in the game, because it has soft shadows or other SVG filters. The
    // asset compiler renders such a part in advance, and saves its picture under the file name `pictureName`.
    struct PartToPrerender {
        std::string pictureName, svg;
        Rect area;
        Bitmap render() const;
    };
    std::vector<PartToPrerender> partsToPrerender() const;

private:
    friend class SvgComposer;
    struct DrawingPart { // either a piece of SVG or a picture
        std::string svg;
        std::shared_ptr<const Bitmap> picture = nullptr;
        Matrix pictureMatrix = {};
    };
    std::string svgDocument(const DrawingPart& part) const;
    std::vector<DrawingPart> parts_; // from back to front
    Rect area_;
    PictureMode pictureMode_;
};

// Sets the folder with the pictures that the asset compiler has rendered. The name of each picture is a hash of its SVG source.
// The default is the folder "drawn" beside the program.
void setPrerenderedFolder(std::string folder);
// Returns the name of the rendered picture of `file`; empty: the asset compiler does not render this file.
std::string prerenderedPictureName(const File& file);
Bitmap renderPicture(const File& file);

} // namespace rt::svg
