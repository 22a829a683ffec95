#pragma once

#include "foundation/file_writer.h"

#include <QByteArray>
#include <QStringList>

#include <memory>
#include <vector>

class PictureFolder;

/// A few raw camera frames, at most one per camera, as they travel between the camera and the
/// inspection files. Frames are YUY2, 2 bytes per pixel.
class CameraFrameSet {
public:
    int32_t Format = 1;
    int32_t Width = 320;
    int32_t Height = 240;
    std::vector<QByteArray> Frames; ///< Width x Height x 2 bytes each
};

/// A missing or empty set leaves a note that there is none.
void WriteCameraFrameBlock(FileWriter& file, const CameraFrameSet* frames);
/// Without a set the block is skipped.
void ReadCameraFrameBlock(FileReader& file, CameraFrameSet* frames);

/// The camera recordings that belong to one inspection: files of the camera while it is being
/// recorded; afterwards what its reader unpacked into a folder that goes away with the last copy
/// of this value.
struct CameraImages {
    QStringList Paths = {};
    int32_t EmptyCount = 0; ///< without recordings: 0 or -1, as the file had it
    std::shared_ptr<PictureFolder> Folder = nullptr;
    int Before = 0; ///< places of the scan without a frame, in front of those that have one
};

/// Returns the recordings that cannot be read, for the operator to be told; their entries hold
/// what could be read of them.
QStringList WriteCameraImages(FileWriter& file, const CameraImages& images);
/// The recordings keep their names. `frames`: how many A-scans the inspection was made of; what no
/// A-scan has for its frame may be left out. Throws ResultException: Damaged for more recordings
/// than frames, SystemError when there is no room to unpack.
CameraImages ReadCameraImages(FileReader& file, int frames);
/// The layout of older inspection files.
CameraImages ReadLegacyCameraImages(FileReader& file, int frames);
