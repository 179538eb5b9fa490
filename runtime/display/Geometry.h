#pragma once

namespace rt {

struct Point {
    double x = 0, y = 0;
    bool operator==(const Point&) const = default;
    Point operator+(Point o) const { return {x + o.x, y + o.y}; }
    Point operator-(Point o) const { return {x - o.x, y - o.y}; }
    Point operator*(double f) const { return {x * f, y * f}; }
    double length() const;
};

struct Rect {
    double x = 0, y = 0, width = 0, height = 0;
    bool operator==(const Rect&) const = default;
    double left() const { return x; }
    double top() const { return y; }
    double right() const { return x + width; }
    double bottom() const { return y + height; }
    Point centre() const { return {x + width / 2, y + height / 2}; }
    bool empty() const { return width <= 0 || height <= 0; }
    bool contains(Point p) const { return p.x >= x && p.y >= y && p.x < right() && p.y < bottom(); }
    Rect united(const Rect& other) const; // the smallest rectangle that contains both rectangles; ignores an empty rectangle
    Rect intersected(const Rect& other) const;
    Rect grown(double margin) const { return {x - margin, y - margin, width + 2 * margin, height + 2 * margin}; }
};

// x' = a x + c y + tx, y' = b x + d y + ty
struct Matrix {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
    bool operator==(const Matrix&) const = default;
    Matrix operator*(const Matrix& inner) const; // applies `inner` first
    // If this matrix has no inverse, because isSingular() is true, returns a matrix that maps every point to (0, 0).
    Matrix inverse() const;
    Point transformedPoint(Point p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    Rect transformedBounds(const Rect& r) const;
    // Moves `r` slightly, so that this matrix maps the top left corner of `r` to whole pixels. If the matrix rotates, returns `r`
    // unchanged.
    Rect alignedToPixels(const Rect& r) const;
    bool isAxisAligned() const { return (b == 0 && c == 0) || (a == 0 && d == 0); } // true if upright rectangles stay upright
    bool isSingular() const { return a * d - b * c == 0; } // true if everything is scaled to a line or a point
};

using Color = unsigned; // 0xRRGGBB

} // namespace rt
