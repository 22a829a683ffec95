#include "setup/pulser/value_notice.h"

#include "foundation/language.h"
#include "foundation/text.h"
#include "link/instrument_connection.h"
#include "model/channel/pulrec.h"

#include <QPointer>

#include <algorithm>

static QString WordsWithValues(Text headline, const CPulrec& channel,
                               const std::vector<Param>& params) {
    QString text = LangText(headline);
    for (const Param param : params)
        text += u'\n' + channel.At(param).GetLabel() + QLatin1String(": ") +
                channel.At(param).GetValueText();
    return text;
}

/// False when the operator knows them already.
static bool AreNewLimits(const CPulrec& channel, const std::vector<Param>& limited) {
    static QPointer<const CInstrumentConnection> connection;
    static QStringList told;
    if (std::exchange(connection, InstrumentConnection()) != InstrumentConnection()) {
        told.clear();
        if (connection) // and for each instrument that it leads to
            QObject::connect(connection, &CInstrumentConnection::Connected, connection,
                             [] { told.clear(); });
    }
    QString limits = WordsWithValues(Text::LimitedByInstrument, channel, limited);
    for (const Param param : limited)
        limits += u' ' + QString::number(double(channel.At(param).OwnValue())); // in place of that
    if (limited.empty() || told.contains(limits))
        return false;
    told << limits;
    return true;
}

void ValueNotice::Take(const Message& message, const CPulrec& channel) {
    if (message.id != MessageId::LeftByMode && message.id != MessageId::LimitedByInstrument)
        return;
    const auto& params = *message.Data<std::vector<Param>>();
    if (message.id == MessageId::LeftByMode) {
        Add(Text(message.code), params);
    } else {
        AreNewLimits(channel, params); // from now on he knows them
        Add(Text::LimitedByInstrument, params);
    }
}

void ValueNotice::AddLimits(const CPulrec& channel) {
    if (const std::vector<Param> limited = channel.LimitedByInstrument();
        AreNewLimits(channel, limited))
        Add(Text::LimitedByInstrument, limited);
}

/// The last word on a value counts.
void ValueNotice::Add(Text headline, const std::vector<Param>& params) {
    for (auto& [other, named] : m_parts)
        std::erase_if(named, [&](Param param) {
            return other == headline || std::ranges::count(params, param);
        });
    std::erase_if(m_parts, [](const auto& part) { return part.second.empty(); });
    m_parts.emplace_back(headline, params);
}

QString ValueNotice::Words(const CPulrec& channel) const {
    QStringList parts;
    for (const auto& [headline, params] : m_parts)
        parts << WordsWithValues(headline, channel, params);
    return parts.join(QLatin1String("\n\n"));
}
