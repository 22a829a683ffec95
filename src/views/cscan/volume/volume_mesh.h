#pragma once

#include "tools/scan_palette.h"
#include "views/cscan/volume/volume_faces.h"

#include <QOpenGLBuffer>
#include <QOpenGLFunctions>
#include <QOpenGLShaderProgram>

/// The faces of a volume and the box around them, as one OpenGL context holds them. Made, used and
/// destroyed while that is current. It asks for no more than OpenGL 2.
class VolumeMesh : private QOpenGLFunctions {
public:
    /// `byDepth`: colours stand for depths instead of amplitudes.
    VolumeMesh(const VolumeFaces& faces, const ColorTable& colors, bool byDepth);

    struct Parts {
        bool Faces = true;
        bool Grid = false;     ///< the edges of the cells, where those are large enough to be seen
        bool Mirrored = false; ///< by the matrix, so that corners follow each other clockwise
    };
    /// The matrix is that of the camera. Clears the picture first.
    void Draw(const QMatrix4x4& matrix, Parts parts);

private:
    struct Vertex;
    QOpenGLBuffer Upload(std::span<const Vertex> vertices);
    void Use(QOpenGLBuffer& vertices);

    /// So many faces have 65,536 corners, which 16 bits can count.
    static constexpr size_t FacesInPiece = 16384;
    struct Piece {
        QOpenGLBuffer Vertices;
        int Faces = 0;
    };
    QOpenGLShaderProgram m_program;
    QOpenGLBuffer m_triangles{QOpenGLBuffer::IndexBuffer}; ///< the same for every piece
    std::vector<Piece> m_pieces;
    QOpenGLBuffer m_box;
    QVector3D m_cellSize;
};
