#include "setup/channel_file_kinds.h"

#include "foundation/language.h"
#include "platform/drives.h"
#include "platform/paths.h"
#include "ui/product_caption.h"

#include <QDir>

FileKind SettingsFileKind(const char* extension) {
    return {MakeProductCaption(LangText(Text::PulserReceiverSettingsFile)),
            QLatin1String(extension)};
}

FileKind TemplateFileKind() {
    return {MakeProductCaption(LangText(Text::PulserReceiverTemplate)), QStringLiteral("prmt")};
}

QString SelectFileTitle() {
    return QStringLiteral("Pelvista ") + LangText(Text::SelectFile);
}

QString PulserReceiverFolder() {
    const QString folder = Paths::ResultsRoot() + QStringLiteral("/Pelvista Pulser Receiver");
    if (Answers(folder))
        QDir().mkpath(folder);
    return folder;
}
