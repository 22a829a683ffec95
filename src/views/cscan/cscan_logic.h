#pragma once

#include "ui/screen.h"

enum class Text : int;

/// What differs between the three kinds of C-scan in names, folders and ways.
struct CCScanLogic {
    CScanKind Kind;
    const char* InspectionFolder;
    const char* StateFolder;
    const char* Extension;
    const char* ShortName;
    Text Name;
    Text ConnectedMessage, DisconnectedMessage, LinkMessageTitle;
    ScreenCode LiveScreen;

    static const CCScanLogic& Of(CScanKind kind);

    QString GetName() const;
    QString GetNamePP() const;
    QString GetShortNamePP() const { return QLatin1String(ShortName) + QStringLiteral("PP"); }
};
