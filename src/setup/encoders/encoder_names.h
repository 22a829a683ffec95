#pragma once

#include <QString>

class QComboBox;

// Scans remember their encoder by its name, which the operator may change.

inline const QString DefaultEncoderName = QStringLiteral("Default");

/// Lists the encoders of the instrument, with this one selected. A missing one is not replaced,
/// as another has another scale: nothing is selected then, and its name stays in sight. While
/// nobody has chosen one, the name is empty, and any will do.
void ListEncoders(QComboBox& list, const QString& chosen);
/// Why nothing can be scanned with a missing one.
QString MissingEncoderText(const QString& name);

/// An encoder has got another name: the choices that are stored follow it.
void CarryEncoderChoices(const QString& before, const QString& now);
