#include "ui/file_name.h"

#include <QRegularExpressionValidator>

NameParts::NameParts(const QString& name) : Stem(name) {
    const auto cut = [this](qsizetype from) {
        const QString end = Stem.mid(from);
        Stem.truncate(from);
        return end;
    };
    if (const qsizetype dot = Stem.lastIndexOf(u'.'); dot >= 0)
        Extension = cut(dot);
    if (Stem.endsWith(WestSuffix) || Stem.endsWith(EastSuffix))
        Suffix = cut(Stem.size() - WestSuffix.size());
    qsizetype digits = 0;
    while (digits < Stem.size() && digits < 18 && // what a number can hold
           Stem[Stem.size() - 1 - digits] >= u'0' && Stem[Stem.size() - 1 - digits] <= u'9')
        ++digits;
    Counter = cut(Stem.size() - digits);
}

void NameParts::StepCounter(int step) {
    const qlonglong value = std::max(Counter.toLongLong() + step, 0LL);
    Counter = QString::number(value).rightJustified(Counter.size(), u'0');
}

void NameParts::ToggleSuffix(const QString& suffix) {
    Suffix = Suffix == suffix ? QString() : suffix;
}

QValidator* MakeFileNameValidator(QObject* parent) {
    static const QRegularExpression allowed(QStringLiteral(R"([^/\\:*?<>|\x00-\x1f]*)"));
    return new QRegularExpressionValidator(allowed, parent);
}
