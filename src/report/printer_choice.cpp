#include "report/printer_choice.h"

#include "foundation/language.h"
#include "foundation/registry.h"
#include "model/preferences.h"

#include <QPrinterInfo>

// The empty name stands for the PDF file.
static const QString ValueName = QStringLiteral("Printer");

QStringList PrinterNames() {
    return QPrinterInfo::availablePrinterNames() << LangText(Text::PdfFile);
}

QString ChosenPrinter() {
    QString name;
    const CRegistry key(GetAppPreferences().RegistryPath);
    const bool chosen = key.ReadString(ValueName, name) == RegistryResult::Ok;
    if (chosen && (name.isEmpty() || !QPrinterInfo::printerInfo(name).isNull()))
        return name;
    return QPrinterInfo::defaultPrinterName();
}

int ChosenPrinterIndex(const QStringList& names) {
    const QString name = ChosenPrinter();
    const auto pdf = int(names.size()) - 1;
    const auto index = int(names.indexOf(name));
    return name.isEmpty() || index < 0 ? pdf : index;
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
