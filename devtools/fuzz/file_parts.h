#pragma once

#include <QByteArray>

#include <random>
#include <vector>

using Dice = std::mt19937;

/// A file taken apart as far as that goes without knowing its kind. Put together again, its sizes
/// and checksums fit whatever was changed, so that a reader doesn't refuse it at the door.
struct FilePart {
    enum Kind {
        Plain,        ///< numbers, and whatever else is not understood
        Text,         ///< the characters of a counted string
        Row,          ///< its parts, one after another
        Frame,        ///< the same behind their size
        Archive,      ///< the same as the member of a ZIP archive
        SizedArchive, ///< such an archive behind its size in four bytes
    };
    Kind Is = Row;
    QByteArray Bytes = {};
    std::vector<FilePart> Parts = {};

    static FilePart Of(const QByteArray& file);
    QByteArray Joined() const;
};
