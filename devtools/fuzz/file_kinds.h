#pragma once

#include "devtools/fuzz/inspector.h"

#include <QString>

#include <span>

/// A kind of file that the program reads.
struct FuzzedKind {
    const char* Name; ///< also the extension of its files here
    /// Reads the file and uses what it holds, as the program would.
    ResultCode (*Use)(const QString& path, Inspector& inspector);
    /// Takes off a packing or a checksum that only this kind has, and puts a fitting one on.
    QByteArray (*Unseal)(const QByteArray& file) = [](const QByteArray& file) { return file; };
    QByteArray (*Seal)(const QByteArray& content) = [](const QByteArray& bytes) { return bytes; };
};
std::span<const FuzzedKind> FuzzedKinds();
/// By the path's extension; null for none.
const FuzzedKind* FuzzedKindOf(const QString& path);

/// Lets a program that has just been installed read the file; in inches, if the file asks for that.
/// What is done with it follows from its bytes.
ResultCode TryFile(const QString& path, Inspector::Zeal zeal);
