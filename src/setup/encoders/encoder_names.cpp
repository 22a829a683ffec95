#include "setup/encoders/encoder_names.h"

#include "foundation/language.h"
#include "foundation/registry.h"
#include "link/encoder_list.h"
#include "model/preferences.h"
#include "model/waiting_setups.h"

#include <QComboBox>

void ListEncoders(QComboBox& list, const QString& chosen) {
    const QString& name = chosen.isEmpty() ? DefaultEncoderName : chosen;
    list.clear();
    list.setPlaceholderText(LangText(Text::EncoderMissingShort).arg(name));
    for (const CEncoderInfo& encoder : EncoderList().GetEncoders())
        list.addItem(encoder.name);
    int index = list.findText(name);
    if (index < 0)
        index = list.findText(name, Qt::MatchFixedString); // in other letters
    if (index < 0 && chosen.isEmpty() && list.count() > 0)
        index = 0;
    list.setCurrentIndex(index);
}

QString MissingEncoderText(const QString& name) {
    return LangText(Text::EncoderMissing).arg(name);
}

void CarryEncoderChoices(const QString& before, const QString& now) {
    const QString program = GetAppPreferences().RegistryPath;
    for (const QString& setups : {program, WaitingSetups(LengthUnit::Inches) + u'\\',
                                  WaitingSetups(LengthUnit::Millimetres) + u'\\'})
        for (const SettingsStore::KeyInfo& screen : CRegistry(setups).EnumSubKeys()) {
            CRegistry key(setups + screen.name);
            for (const SettingsStore::ValueInfo& choice : key.EnumValues())
                if (choice.name.contains(QLatin1String("Encoder")) &&
                    choice.value == SettingsStore::Value(before))
                    key.WriteString(choice.name, now);
        }
}
