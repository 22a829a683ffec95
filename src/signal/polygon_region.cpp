#include "signal/polygon_region.h"

#include <algorithm>
#include <cmath>

void CPolygonRegion::SetVertices(std::span<const Point> vertices) {
    Clear();
    for (size_t i = 0; i < vertices.size(); ++i) {
        const Point a = vertices[i], b = vertices[(i + 1) % vertices.size()];
        m_edges.push_back(a.Y <= b.Y ? Edge{a, b} : Edge{b, a});
    }
}

bool CPolygonRegion::Contains(Point point) const {
    constexpr double Same = 0.0001;
    bool inside = false;
    for (const auto& [from, to] : m_edges) {
        if (to.Y - from.Y < Same) {
            const auto [left, right] = std::minmax(from.X, to.X);
            if (std::abs(point.Y - from.Y) < Same && point.X > left - Same &&
                point.X < right + Same)
                return true;
            continue;
        }
        if (point.Y < from.Y || point.Y > to.Y)
            continue;
        const double x = from.X + double(point.Y - from.Y) * (to.X - from.X) / (to.Y - from.Y);
        if (std::abs(point.X - x) < Same)
            return true;
        // Of two edges that meet at the point's height only one counts, where the outline goes on.
        if (point.X > x && point.Y < to.Y)
            inside = !inside;
    }
    return inside;
}
