#include "app/instrument_list.h"

#include "foundation/language.h"
#include "foundation/registry.h"

#include <QNetworkInterface>
#include <QSysInfo>

static CRegistry ConnectionKey() {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\"));
}
static const QString ConnectionValue = QStringLiteral("selConn");

static QString StoredName(const InstrumentEntry& entry) {
    return entry.IsThisComputer ? QStringLiteral("***this***") : entry.Name;
}

/// An instrument that runs on this computer answers once in each of its networks.
static bool IsSameSender(const QHostAddress& one, const QHostAddress& other) {
    const QList<QHostAddress> own = QNetworkInterface::allAddresses();
    return one == other || (own.contains(one) && own.contains(other));
}

CInstrumentList::CInstrumentList(QWidget* parent) : QComboBox(parent) {
    ConnectionKey().ReadString(ConnectionValue, m_preferredName);
    setEnabled(false);
    setPlaceholderText(LangText(Text::SearchingInstruments));
    QPalette colors = palette(); // a single instrument is no choice, but its name is to be read
    for (const auto role : {QPalette::ButtonText, QPalette::Text, QPalette::PlaceholderText})
        colors.setColor(QPalette::Disabled, role, colors.color(QPalette::Active, QPalette::Text));
    setPalette(colors);
    connect(this, &QComboBox::activated, this, &CInstrumentList::OnInstrumentSelected);
}

void CInstrumentList::OnInstrumentSelected() {
    m_preferredName = StoredName(*Selected());
    m_chosen = true;
}

bool CInstrumentList::SharesItsName(const InstrumentEntry& entry) const {
    return !entry.IsThisComputer && std::ranges::count_if(m_entries, [&](const auto& other) {
                                        return !other.IsThisComputer && other.Name == entry.Name;
                                    }) > 1;
}

bool CInstrumentList::IsPreferredListed() const {
    return std::ranges::any_of(m_entries, [this](const InstrumentEntry& entry) {
        return StoredName(entry).compare(m_preferredName, Qt::CaseInsensitive) == 0;
    });
}

void CInstrumentList::ShowNames() {
    for (int i = 0; const InstrumentEntry& entry : m_entries)
        setItemText(i++, entry.IsThisComputer   ? LangText(Text::ThisInstrument)
                         : SharesItsName(entry) ? QStringLiteral("%1 (%2)").arg(
                                                      entry.Name, entry.SenderAddress.toString())
                                                : entry.Name);
}

void CInstrumentList::Step(int lines) {
    setCurrentIndex(std::clamp(currentIndex() + lines, 0, count() - 1));
    OnInstrumentSelected();
}

void CInstrumentList::AddInstrument(const QString& name, const QHostAddress& sender) {
    constexpr int nameLength = 15; // instruments cut their computer's name
    const bool here =
        name.compare(QSysInfo::machineHostName().left(nameLength), Qt::CaseInsensitive) == 0;
    if (std::ranges::any_of(m_entries, [&](const InstrumentEntry& listed) {
            return here ? listed.IsThisComputer
                        : listed.Name == name && IsSameSender(listed.SenderAddress, sender);
        }))
        return;

    const bool preferredBefore = IsPreferredListed();
    const int index = here ? 0 : count();
    const InstrumentEntry entry{name, here ? QHostAddress::LocalHost : sender, sender, here};
    m_entries.insert(m_entries.begin() + index, entry);
    insertItem(index, name);
    ShowNames();
    setItemData(index, sender.toString(), Qt::ToolTipRole);
    setEnabled(count() > 1);
    setPlaceholderText(LangText(Text::ChooseInstrument));
    if (SharesItsName(entry)) {
        if (!m_chosen && Selected() && Selected()->Name == name)
            setCurrentIndex(-1);
        return;
    }
    if (!preferredBefore && (IsPreferredListed() || here || count() == 1))
        setCurrentIndex(index);
}

void CInstrumentList::Clear() {
    if (Selected() && (IsPreferredListed() || m_preferredName.isEmpty()))
        m_preferredName = StoredName(*Selected());
    clear();
    m_entries.clear();
    m_chosen = false;
    setEnabled(false);
    setPlaceholderText(LangText(Text::SearchingInstruments));
}

const InstrumentEntry* CInstrumentList::Selected() const {
    return currentIndex() < 0 ? nullptr : &m_entries.at(size_t(currentIndex()));
}

void CInstrumentList::SaveChoice() const {
    ConnectionKey().WriteString(ConnectionValue, Selected() ? StoredName(*Selected()) : QString());
}
