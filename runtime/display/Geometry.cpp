#include "runtime/display/Geometry.h"

#include <algorithm>
#include <cmath>

namespace rt {

double Point::length() const { return std::hypot(x, y); }

Rect Rect::united(const Rect& other) const {
    if (other.empty()) return *this;
    if (empty()) return other;
    const double x0 = std::min(x, other.x), y0 = std::min(y, other.y);
    return {x0, y0, std::max(right(), other.right()) - x0, std::max(bottom(), other.bottom()) - y0};
}

Rect Rect::intersected(const Rect& other) const {
    const double x0 = std::max(x, other.x), y0 = std::max(y, other.y);
    const double x1 = std::min(right(), other.right()), y1 = std::min(bottom(), other.bottom());
    return {x0, y0, std::max(0.0, x1 - x0), std::max(0.0, y1 - y0)};
}

Matrix Matrix::operator*(const Matrix& i) const {
    return {a * i.a + c * i.b, b * i.a + d * i.b,        a * i.c + c * i.d,
            b * i.c + d * i.d, a * i.tx + c * i.ty + tx, b * i.tx + d * i.ty + ty};
}

Matrix Matrix::inverse() const {
    if (isSingular()) return {0, 0, 0, 0, 0, 0};
    const double det = a * d - b * c;
    return {d / det, -b / det, -c / det, a / det, (c * ty - d * tx) / det, (b * tx - a * ty) / det};
}

// Applies this matrix to a rectangle. Returns the smallest upright rectangle that contains the result.
Rect Matrix::transformedBounds(const Rect& r) const {
    // If the result is upright itself, one corner and the size are enough. This is the usual case, and this way is faster.
    if (isAxisAligned()) {
        // Convert one corner, and the way from there to the opposite corner. The way is negative if it leads to the left or up.
        const Point corner = transformedPoint({r.x, r.y});
        const double wayX = a * r.width + c * r.height, wayY = b * r.width + d * r.height;
        return {wayX < 0 ? corner.x + wayX : corner.x, wayY < 0 ? corner.y + wayY : corner.y, std::abs(wayX), std::abs(wayY)};
    }

    // Otherwise, convert all four corners, and find the rectangle around them.
    const Point p[] = {transformedPoint({r.x, r.y}), transformedPoint({r.right(), r.y}), transformedPoint({r.x, r.bottom()}),
                       transformedPoint({r.right(), r.bottom()})};
    const auto [x0, x1] = std::minmax({p[0].x, p[1].x, p[2].x, p[3].x});
    const auto [y0, y1] = std::minmax({p[0].y, p[1].y, p[2].y, p[3].y});
    return {x0, y0, x1 - x0, y1 - y0};
}

Rect Matrix::alignedToPixels(const Rect& r) const {
    if (b != 0 || c != 0 || isSingular()) return r;
    const Point corner = transformedPoint({r.x, r.y});
    return {r.x + (std::round(corner.x) - corner.x) / a, r.y + (std::round(corner.y) - corner.y) / d, r.width, r.height};
}

} // namespace rt
