#include "devtools/tour/journeys.h"

#include "foundation/language.h"

#include <QFile>

void PickFile(Operator& inspector, const QString& name) {
    inspector.WaitFor(Operator::Widget("QFileDialog"));
    inspector.Key("ctrl+a");
    inspector.Paste(name);
    inspector.Key("Return");
}

void SaveAs(Operator& inspector, const QString& name) {
    const QString path = inspector.Folder() + u'/' + name;
    QFile::remove(path); // of an earlier tour
    PickFile(inspector, path);
    inspector.WaitUntil("There is no " + name, [&] { return QFile(path).size() > 0; });
}

void Discard(Operator& inspector) {
    inspector.Click(Operator::Text(LangText(Text::DiscardWork)));
}

void PrintAs(Operator& inspector, const QString& name) {
    inspector.Click(Operator::Text(LangText(Text::Printer)));
    SaveAs(inspector, name);
    inspector.Click(Operator::Text(LangText(Text::Ok)));
}
