#pragma once

#include "foundation/file_writer.h"

#include <QString>

// The layers from which every file of the program is built: counted strings, the "XVER" header
// that names the class and version of a block, and the 16-byte frame that gives a block's size.

void WriteCountedString(FileWriter& file, const QString& text);
/// False when the check does not fit; the text is then unchanged and 8 bytes are consumed.
bool ReadCountedString(FileReader& file, QString& text);
/// For strings that must be there: throws where ReadCountedString gives false.
QString ReadCountedString(FileReader& file);

void WriteVersionHeader(FileWriter& file, const QString& className, int16_t version);

enum class HeaderResult {
    Ok = 0,
    NoHeader = 1,   ///< the position is where it was, the version untouched
    OtherClass = 2, ///< the position is behind the header
};
HeaderResult ReadVersionHeader(FileReader& file, const QString& className, int16_t& version);

/// One block of a file with its size in front. Writing: the size is filled in by Detach.
/// Reading: nothing inside can read beyond the block, and Detach moves to its end, whatever was
/// read of it.
class ObjectSizeFrame {
public:
    explicit ObjectSizeFrame(FileWriter& file);
    explicit ObjectSizeFrame(FileReader& file);
    ~ObjectSizeFrame() { Detach(); }
    ObjectSizeFrame(const ObjectSizeFrame&) = delete;
    ObjectSizeFrame& operator=(const ObjectSizeFrame&) = delete;

    /// The size of the block that is being read.
    int64_t Size() const { return m_size; }
    /// The position behind the block; 0 when already detached.
    int64_t Detach() noexcept;

private:
    FileWriter* m_writer = nullptr;
    FileReader* m_reader = nullptr;
    int64_t m_size = 0;
    int64_t m_bound = 0;      ///< writing: where the data begins; reading: where it ends
    int64_t m_outerLimit = 0; ///< reading: the limit of the frame around this one
};

/// Passes over the next frame and gives its block, to be read later or by another thread.
FileSection TakeFramed(FileReader& file);
/// TakeFramed in a file that is shown as far as it can be read. Of a frame with a damaged size, the
/// size that leads on to another frame or to the end; else, and where the file was cut, the rest.
FileSection TakeWhatIsFramed(FileReader& file);
