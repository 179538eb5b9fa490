#pragma once

#include "runtime/gpu/Bitmap.h"
#include "runtime/layout/Svg.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace rt::svg {

// One frame of a layout, ready to be drawn. Linked files are put in their places here, since no renderer follows links from a
// linked file.
class Drawing {
public:
    // `ready`: with the pictures that the asset compiler has drawn already; else everything stays vector.
    Drawing(const File& file, pugi::xml_node layout, int frame, bool withChildren, bool ready);

    void render(Bitmap& into, const Matrix& place, const std::string& name) const;
    std::string svg() const; // of a drawing that is all vector

    // Names what would be slow to draw; `draw` makes its picture.
    using Keep = std::function<void(const std::string& name, const std::function<Bitmap()>& draw)>;
    void offerSlowParts(const Keep& keep) const;

private:
    friend class Composer;
    struct Part {
        std::string svg;
        std::shared_ptr<const Bitmap> picture; // in place of svg
        Matrix place;
    };
    std::string document(const Part& part) const;
    std::vector<Part> parts_; // from back to front
    Rect area_;
    bool ready_;
};

// Soft shadows cost a renderer more than all the rest of a dialog. So the asset compiler draws each linked picture that has them
// once, and keeps it in a folder beside the layouts under a name that follows its content.
void setReadyFolder(std::string folder);
std::string readyName(const File& file); // empty for a drawing that is quick, or more than a picture
Bitmap readyPicture(const File& file);

} // namespace rt::svg
