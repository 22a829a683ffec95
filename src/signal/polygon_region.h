#pragma once

#include <span>
#include <vector>

/// A closed outline that tells which points lie in it.
class CPolygonRegion {
public:
    struct Point {
        float X = 0, Y = 0;
    };
    /// The last is joined to the first; points may repeat.
    void SetVertices(std::span<const Point> vertices);
    void Clear() { m_edges.clear(); }
    /// The outline itself is inside.
    bool Contains(Point point) const;

private:
    struct Edge {
        Point From, To; ///< From has the smaller Y
    };
    std::vector<Edge> m_edges;
};
