#include "report/printer_choice.h"

#include "foundation/language.h"
#include "foundation/registry.h"
#include "model/preferences.h"
#include "report/cups.h"

// The empty name stands for the PDF file.
static const QString ValueName = QStringLiteral("Printer");

std::optional<QString> ChosenPrinter(QWidget* window) {
    QString name;
    const CRegistry key(GetAppPreferences().RegistryPath);
    if (key.ReadString(ValueName, name) == RegistryResult::Ok)
        return name;
    QByteArray text;
    if (RunCups(window, QStringLiteral("lpstat"), {QStringLiteral("-d")}, text) ==
        ResultCode::Cancelled)
        return {};
    const QByteArray before = "system default destination: ";
    return text.startsWith(before) ? QString::fromUtf8(text.mid(before.size())).trimmed() : name;
}

PrinterChoice FindPrinters(QWidget* window) {
    const auto chosen = ChosenPrinter(window);
    QByteArray names;
    if (chosen)
        RunCups(window, QStringLiteral("lpstat"), {QStringLiteral("-e")}, names);
    QStringList printers = QString::fromUtf8(names).split(u'\n', Qt::SkipEmptyParts);
    const QString name = chosen.value_or(QString());
    if (!name.isEmpty() && !printers.contains(name))
        printers << name; // it is switched off, or CUPS doesn't answer
    const auto index = name.isEmpty() ? printers.size() : printers.indexOf(name);
    return {printers << LangText(Text::PdfFile), int(index)};
}

void ChoosePrinter(const QStringList& names, int index) {
    if (index < 0 || index >= names.size())
        return;
    CRegistry key(GetAppPreferences().RegistryPath);
    key.Create();
    key.WriteString(ValueName, index == names.size() - 1 ? QString() : names[index]);
}

static bool IsSet(const QString& valueName) {
    int32_t value = 0;
    CRegistry(GetAppPreferences().RegistryPath).ReadInt(valueName, value);
    return value != 0;
}

bool ReportPaperLetter() {
    return IsSet(QStringLiteral("ReportPaperLetter"));
}

bool ReportLandscape() {
    return IsSet(QStringLiteral("ReportLandscape"));
}
