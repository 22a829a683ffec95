#pragma once

#include <QPixmap>
#include <QString>
#include <QWidget>

#include <functional>
#include <memory>
#include <vector>

/// One dialog, screen or control that the gallery can open.
struct GalleryEntry {
    QString Name;
    std::function<QWidget*()> Make;
    enum Extent { OwnSize, WholeScreen, LargeScreen } Size = OwnSize;

    /// The screen that it is shown on, when this one was asked for.
    QSize ScreenFor(const QSize& asked) const {
        return Size == LargeScreen ? asked.expandedTo({1400, 1000}) : asked;
    }
};

/// A room's part of the gallery. Each room has one file here, <room>_entries.cpp, with
///
///     static const GalleryTable roomEntries{
///         {"keypad", [] { return new CDLG_NumPad; }},
///     };
class GalleryTable {
public:
    GalleryTable(std::initializer_list<GalleryEntry> entries);

    /// Those of all rooms, by name.
    static const std::vector<GalleryEntry>& All();
    /// Null when there is none of that name.
    static const GalleryEntry* Find(const QString& name);
};

/// What a screen needs around it: texts, theme, keys, and settings that nobody keeps.
class GalleryHouse {
public:
    /// English where the language is empty or unknown.
    explicit GalleryHouse(const QString& language = {});
    ~GalleryHouse();

private:
    struct Private;
    std::unique_ptr<Private> d;
};

/// Shows the entry on a screen of this size.
std::unique_ptr<QWidget> ShowEntry(const GalleryEntry& entry, const QSize& screen);
/// What is seen of it there.
QPixmap PictureOf(QWidget& widget, const QSize& screen);
