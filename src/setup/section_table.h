#pragma once

#include <QStringList>
#include <QWidget>

#include <vector>

/// Titled sections of short texts, two sections side by side and two columns in each. It only
/// shows them; sizeHint() is as high as their rows need.
class SectionTable : public QWidget {
    Q_OBJECT
public:
    struct Section {
        QString Title;
        QStringList Rows; ///< the first half goes into the left column
    };

    explicit SectionTable(QWidget* parent = nullptr) : QWidget(parent) {}

    void SetSections(std::vector<Section> sections);
    const std::vector<Section>& Sections() const { return m_sections; }
    QSize sizeHint() const override { return m_size; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    std::vector<Section> m_sections;
    std::vector<QPoint> m_corners; ///< of each section
    QSize m_size;
};
