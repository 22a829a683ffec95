#pragma once

#include <QByteArray>
#include <QString>

#include <cstring>
#include <gtest/gtest.h>
#include <vector>
#include <zlib.h>

/// Goes through a saved file by the layout tables alone, without any code of the program, as
/// somebody else's reader does: it believes every size and every position that it finds, goes
/// there, and expects each frame to end exactly where its last field does.
class FileWalk {
public:
    /// What was found in one channel record, behind all that can lead astray.
    struct Record {
        int Satellites = 0; ///< 0 without a position
        int Frames = 0;     ///< of the camera
        float DacThreshold = 0;
    };
    std::vector<Record> Records;
    QList<QByteArray> Pictures;

    explicit FileWalk(const QByteArray& file) : m_bytes(file) {}
    /// Throws at the first field that isn't where it belongs.
    template <class Kind>
    void Walk(Kind&& kind) {
        kind();
        Expect(m_position == m_bytes.size(), "the end of the file");
    }

    // --- What all files are made of
    template <class T>
    T Take() {
        T value;
        std::memcpy(&value, Take(sizeof value).constData(), sizeof value);
        return value;
    }
    QByteArray Take(int64_t size) {
        Expect(size >= 0 && size <= m_bytes.size() - m_position, "more bytes");
        m_position += size;
        return m_bytes.mid(m_position - size, size);
    }
    QString Text() {
        const auto count = Take<uint32_t>();
        Expect(Take<uint32_t>() == ~count && count > 0, "a text");
        const QByteArray units = Take(2 * int64_t(count));
        return QString::fromUtf16(reinterpret_cast<const char16_t*>(units.constData()), count - 1);
    }
    void Header(const char* className, int version) {
        const bool found = Text() == "XVER" && Text() == className && Take<int16_t>() == version;
        Expect(found, className);
    }
    template <class Inside>
    void Frame(Inside&& inside) {
        const auto size = Take<int64_t>();
        Expect(Take<int64_t>() == ~size, "a frame");
        const int64_t end = m_position + size;
        inside(end);
        Expect(m_position == end, "the end of a frame");
    }
    void TakeUpTo(int64_t end) { Take(end - m_position); }
    void SkipFrame() {
        Frame([&](int64_t end) { TakeUpTo(end); });
    }
    bool IsAt(int64_t position) const { return m_position == position; }
    QString ArchiveText() {
        Expect(Take(3) == "\xFF\xFE\xFF", "a text");
        const int length = Take<uint8_t>();
        const QByteArray units = Take(2 * length);
        return QString::fromUtf16(reinterpret_cast<const char16_t*>(units.constData()), length);
    }
    void ArchiveHeader(const char* className) {
        Expect(ArchiveText() == className, className);
        Take<int32_t>();
    }
    /// A block that has the position of its end in front.
    template <class Inside>
    void UpTo(Inside&& inside) {
        const auto end = Take<int64_t>();
        inside();
        Expect(m_position == end, "the end of a block");
        m_position = end;
    }
    /// The only member of the archive that fills the rest of a frame.
    QByteArray Unpack(int64_t end) {
        const QByteArray archive = Take(end - m_position);
        Expect(archive.startsWith("PK\3\4"), "an archive");
        const auto word = [&](int at) {
            return uint8_t(archive[at]) | uint8_t(archive[at + 1]) << 8;
        };
        const QByteArray packed = archive.mid(30 + word(26) + word(28));
        z_stream stream{};
        inflateInit2(&stream, -MAX_WBITS);
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.constData()));
        stream.avail_in = uInt(packed.size());
        QByteArray content;
        for (int result = Z_OK; result == Z_OK;) {
            QByteArray piece(1 << 20, 0);
            stream.next_out = reinterpret_cast<Bytef*>(piece.data());
            stream.avail_out = uInt(piece.size());
            result = inflate(&stream, Z_NO_FLUSH);
            Expect(result == Z_OK || result == Z_STREAM_END, "packed bytes");
            content += piece.left(piece.size() - stream.avail_out);
        }
        inflateEnd(&stream);
        return content;
    }
    /// A stream of chunks, each behind its length.
    void Chunks(int count) {
        Frame([&](int64_t end) {
            if (m_position == end)
                return Expect(count == 0, "chunks");
            FileWalk content(Unpack(end));
            content.Walk([&] {
                for (int i = 0; i < count; ++i)
                    content.Take(content.Take<uint32_t>());
            });
        });
    }

    // --- What several files have
    void Channel(bool motorPositions = false) {
        Frame([&](int64_t) {
            Header("VEX7-4", 11);
            Take<int32_t>();
            std::vector<float> values;
            Frame([&](int64_t) {
                for (int i = 0; i < 64; ++i)
                    Frame([&](int64_t end) {
                        Header("CPulrecParam", 2);
                        Take(16);
                        values.push_back(Take<float>());
                        TakeUpTo(end);
                    });
            });
            ChannelState(int(values[35]), values[58] == 1, motorPositions);
        });
    }
    void CameraFrames(Record& record) {
        if (!Take<int32_t>())
            return;
        UpTo([&] {
            Expect(Take<int32_t>() == 1, "camera frames");
            const auto size = Take<int32_t>();
            Take(8);
            record.Frames = Take<int32_t>();
            Take(int64_t(size) * record.Frames);
        });
    }
    void CameraPictures() {
        Frame([&](int64_t) {
            Take<uint16_t>();
            const auto count = Take<int32_t>();
            for (int i = 0; i < count; ++i) {
                Text();
                Frame([&](int64_t end) { Pictures << Unpack(end); });
            }
        });
    }
    void Segments() {
        const auto count = Take<int32_t>();
        for (int i = 0; i < count; ++i) {
            Take(12);
            if (i > 0)
                Channel();
        }
        Take<int32_t>();
    }
    void Channels() {
        Frame([&](int64_t) {
            Header("ChannelsSettingsManager", 1);
            const auto count = Take<int32_t>();
            for (int i = 0; i < count; ++i) {
                Take(24);
                Text();
                Channel();
            }
            Take<int32_t>();
        });
    }

private:
    static void Expect(bool met, const char* what) {
        if (!met)
            throw std::runtime_error(std::string("not found: ") + what);
    }

    void ChannelState(int dacPoints, bool interfaceEcho, bool motorPositions) {
        Take<int16_t>();
        const bool dgsApplied = Take<int32_t>();
        if (Take<int32_t>())
            SkipFrame();
        Take(12 + 22 * dacPoints + 8 + 4);
        if (const auto samples = Take<int32_t>(); samples > 0) {
            Take(2 * int64_t(Take<int32_t>()));
            for (const int size : {2, 2, 4, 4})
                if (Take<int32_t>())
                    Take(int64_t(size) * samples);
            Take(24);
        }
        Take(10);
        const bool gateAView = Take<int32_t>();
        Take(gateAView ? 8 : 0);
        if (Take<int32_t>())
            SkipFrame(); // templates
        if (dgsApplied)
            Take(Take<int32_t>());

        Record record;
        if (Take<int32_t>())
            UpTo([&] {
                Expect(Take<int16_t>() == 1 && Take<int16_t>() == 1, "a position");
                Take(33);
                record.Satellites = Take<int16_t>();
                Take<double>();
            });
        if (Take<int32_t>())
            CameraFrames(record);
        Take(4 + 8 + 12 + 4 + (motorPositions ? 24 : 0));
        record.DacThreshold = Take<float>();
        const bool gateBView = Take<int32_t>();
        Take(interfaceEcho && (gateAView || gateBView) ? 8 : 0);
        Take(gateBView ? 8 : 0);
        Records.push_back(record);
    }

    QByteArray m_bytes;
    int64_t m_position = 0;
};
