#pragma once

#include <QComboBox>
#include <QHostAddress>

#include <vector>

struct InstrumentEntry {
    QString Name;
    QHostAddress ConnectAddress;
    QHostAddress SenderAddress;
    bool IsThisComputer = false;
};

/// The instruments that have answered the search, each once. The one that was chosen last is
/// selected when it answers, also after the next start. Between several of one name, which show
/// their addresses, only the operator chooses.
class CInstrumentList : public QComboBox {
    Q_OBJECT
public:
    explicit CInstrumentList(QWidget* parent = nullptr);

    void AddInstrument(const QString& name, const QHostAddress& sender);
    /// For a new search; the selected one is selected again when it answers.
    void Clear();
    /// Chooses the one so many lines further down.
    void Step(int lines);
    /// Null while the list is empty.
    const InstrumentEntry* Selected() const;
    void SaveChoice() const;

private:
    void OnInstrumentSelected();
    bool SharesItsName(const InstrumentEntry& entry) const;
    bool IsPreferredListed() const;
    void ShowNames();

    std::vector<InstrumentEntry> m_entries; ///< one for each item
    QString m_preferredName;
    bool m_chosen = false; ///< by the operator, since the search began
};
