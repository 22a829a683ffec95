#include "views/cscan/volume/volume_mesh.h"

#include "views/cscan/volume/volume_labels.h"

#include <QMatrix4x4>

struct VolumeMesh::Vertex {
    std::array<uint16_t, 3> Place; ///< in cells
    uint16_t Axis;                 ///< to which its face stands upright
    std::array<uint8_t, 4> Color;
};

namespace volume_mesh {
constexpr int BoxCorners = 24;

constexpr char VertexShader[] = R"(
    uniform mat4 matrix;
    attribute vec4 place;
    attribute vec4 color;
    varying vec4 faceColor;
    varying vec2 onFace;
    void main() {
        gl_Position = matrix * vec4(place.xyz, 1.0);
        faceColor = color;
        onFace = place.w < 0.5 ? place.yz : place.w < 1.5 ? place.xz : place.xy;
    })";

// Lines fade where cells shrink to a few pixels; they would hide every colour.
constexpr char FragmentShader[] = R"(
    #ifdef GL_ES
    #extension GL_OES_standard_derivatives : enable
    precision highp float;
    #endif
    uniform float grid;
    varying vec4 faceColor;
    varying vec2 onFace;
    void main() {
        vec2 cellsInPixel = max(fwidth(onFace), 0.00001);
        vec2 pixelsToEdge = abs(fract(onFace - 0.5) - 0.5) / cellsInPixel;
        vec2 line = (1.0 - min(pixelsToEdge, 1.0)) * (1.0 - smoothstep(0.15, 0.6, cellsInPixel));
        gl_FragColor = mix(faceColor, vec4(0.3, 0.3, 0.3, 1.0), grid * max(line.x, line.y));
    })";
} // namespace volume_mesh

VolumeMesh::VolumeMesh(const VolumeFaces& faces, const ColorTable& colors, bool byDepth) {
    initializeOpenGLFunctions();
    m_program.addShaderFromSourceCode(QOpenGLShader::Vertex, volume_mesh::VertexShader);
    m_program.addShaderFromSourceCode(QOpenGLShader::Fragment, volume_mesh::FragmentShader);
    m_program.bindAttributeLocation("place", 0);
    m_program.bindAttributeLocation("color", 1);
    m_program.link();

    std::vector<uint16_t> triangles;
    for (size_t face = 0; face < FacesInPiece; ++face) {
        for (const size_t corner : {0U, 1U, 2U, 0U, 2U, 3U})
            triangles.push_back(uint16_t(4 * face + corner));
    }
    m_triangles.create();
    m_triangles.bind();
    m_triangles.allocate(triangles.data(), int(std::span(triangles).size_bytes()));

    std::vector<Vertex> vertices;
    const auto endPiece = [&] {
        m_pieces.push_back({Upload(vertices), int(vertices.size() / 4)});
        vertices.clear();
    };
    for (const std::vector<VoxelFace>& column : faces.OfColumn) {
        for (const VoxelFace& face : column) {
            const QRgb rgb =
                colors[byDepth ? DepthColorIndex(face.Slice, faces.Grid.Slices) : face.Level];
            const size_t axis = face.Side / 2U, atEnd = face.Side % 2U;
            Vertex corner{{face.Row, face.Column, face.Slice},
                          uint16_t(axis),
                          {uint8_t(qRed(rgb)), uint8_t(qGreen(rgb)), uint8_t(qBlue(rgb)), 255}};
            corner.Place[axis] += uint16_t(atEnd);
            // Counter-clockwise for one who stands outside.
            uint16_t& first = corner.Place[(axis + 2 - atEnd) % 3];
            uint16_t& second = corner.Place[(axis + 1 + atEnd) % 3];
            vertices.push_back(corner);
            ++first;
            vertices.push_back(corner);
            ++second;
            vertices.push_back(corner);
            --first;
            vertices.push_back(corner);
            if (vertices.size() == 4 * FacesInPiece)
                endPiece();
        }
    }
    endPiece();

    const std::array cells{uint16_t(faces.Range.EndRow - faces.Range.FirstRow),
                           uint16_t(faces.Range.EndColumn - faces.Range.FirstColumn),
                           uint16_t(faces.Grid.Slices)};
    m_cellSize = BoxOf(faces) / QVector3D(cells[0], cells[1], cells[2]);
    // Four edges along each axis, with two ends each.
    for (size_t end = 0; end < volume_mesh::BoxCorners; ++end) {
        Vertex corner{{}, 0, {0, 0, 0, 255}};
        for (size_t bit = 0; bit < 3; ++bit) {
            const size_t axis = (end / 8 + bit) % 3;
            corner.Place[axis] = end >> bit & 1 ? cells[axis] : 0;
        }
        vertices.push_back(corner);
    }
    m_box = Upload(vertices);
}

QOpenGLBuffer VolumeMesh::Upload(std::span<const Vertex> vertices) {
    QOpenGLBuffer buffer;
    buffer.create();
    buffer.bind();
    buffer.allocate(vertices.data(), int(vertices.size_bytes()));
    return buffer;
}

void VolumeMesh::Use(QOpenGLBuffer& vertices) {
    vertices.bind();
    // Not through the program, which would scale the places to 1 as it does the colours.
    glVertexAttribPointer(0, 4, GL_UNSIGNED_SHORT, GL_FALSE, sizeof(Vertex), nullptr);
    m_program.setAttributeBuffer(1, GL_UNSIGNED_BYTE, offsetof(Vertex, Color), 4, sizeof(Vertex));
}

void VolumeMesh::Draw(const QMatrix4x4& matrix, Parts parts) {
    glClearColor(1, 1, 1, 1);
    glDepthMask(GL_TRUE);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glEnable(GL_DEPTH_TEST);
    glEnable(GL_CULL_FACE);
    glFrontFace(parts.Mirrored ? GL_CW : GL_CCW);
    QMatrix4x4 fromCells = matrix;
    fromCells.scale(m_cellSize);
    m_program.bind();
    m_program.setUniformValue("matrix", fromCells);
    m_program.enableAttributeArray(0);
    m_program.enableAttributeArray(1);

    m_program.setUniformValue("grid", 0.0F);
    Use(m_box);
    glDrawArrays(GL_LINES, 0, volume_mesh::BoxCorners);
    if (parts.Faces) {
        m_program.setUniformValue("grid", parts.Grid ? 1.0F : 0.0F);
        m_triangles.bind();
        for (Piece& piece : m_pieces) {
            Use(piece.Vertices);
            glDrawElements(GL_TRIANGLES, 6 * piece.Faces, GL_UNSIGNED_SHORT, nullptr);
        }
    }

    // A painter follows, and expects things as they were.
    m_triangles.release();
    QOpenGLBuffer::release(QOpenGLBuffer::VertexBuffer);
    m_program.disableAttributeArray(0);
    m_program.disableAttributeArray(1);
    m_program.release();
    glFrontFace(GL_CCW);
    glDisable(GL_CULL_FACE);
    glDisable(GL_DEPTH_TEST);
}
