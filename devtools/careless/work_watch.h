#pragma once

#include <QDateTime>
#include <QPointer>
#include <QWidget>

#include <map>
#include <set>

/// Knows what the operator has worked out and not saved, and whether he was asked before it is
/// gone.
class WorkWatch {
public:
    /// Often enough to see each question before it is answered.
    void SeeQuestions();
    /// Gives what has vanished without a question since the last call; empty for nothing.
    QString FindLoss();

private:
    struct Work {
        QPointer<QWidget> Window;
        QString Name, File;
        QDateTime Since;
    };
    std::map<const QWidget*, Work> m_unsaved;
    std::set<const QWidget*> m_agreed; ///< the operator saves or discards what they hold
    QPointer<QWidget> m_question;
};
