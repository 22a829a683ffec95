#pragma once

#include "model/camera_frames.h"

#include <QFile>

#include <deque>
#include <mutex>

/// One camera frame for each place of a scan, frame k at place k of one file in a private folder.
/// The folder goes away with this object and the last copy of its Images(). The camera's thread
/// adds to it, and a save finishes it on another one.
class CameraRecording {
public:
    static constexpr size_t MostPending = 16;
    /// An inspection file holds less than 4 GB of them, with the black ones before a probe ahead.
    static constexpr int MostFrames = 27'000;

    explicit CameraRecording(int placeCount, int mostFrames = MostFrames);

    /// The camera sees `frame` while the probe is at `place`. The places that it has skipped get
    /// the frames that were taken while it stood still before, or else this one.
    void Add(const QByteArray& frame, int place);
    /// The places that the probe has not reached get the last frame, as far as there is room;
    /// nothing is added any more.
    void Finish();
    /// Ends it as it is, when the camera is gone. False when it has no frame.
    bool Abandon();

    /// Why it could not be written, as a system error; 0 while all is well. What it had stays.
    int Error() const;
    /// No recordings while there is no frame in it.
    CameraImages Images() const;

private:
    void WriteFrame(int place, const QByteArray& frame);

    mutable std::mutex m_lock;
    const int m_placeCount, m_mostFrames;
    std::shared_ptr<PictureFolder> m_folder;
    QFile m_file;
    QByteArray m_lastFrame;
    std::deque<QByteArray> m_pending;
    int m_lastPlace = -1;
    int m_written = 0; ///< places from the first on that have a frame
    int m_error = 0;
    bool m_finished = false;
};

/// The frame that belongs to a position of a scan; outside the scan it is none of its frames.
int CameraFrameOf(float position, float scanLength, int frameCount);
/// The name of a camera's recording, from 1, in the folder and in inspection files.
QString CameraRecordingName(int camera);
