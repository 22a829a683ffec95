#pragma once

#include <QBrush>
#include <QColor>
#include <QFont>
#include <QString>

#include <array>
#include <cstdint>

class FileReader;

/// The colours of the user interface by their place in a theme file. Drawing code takes every
/// colour from here.
enum ThemeIndex {
    ThemeBackground = 0, ///< dialogs, rulers, menu bar
    ThemeImageBackground = 1,
    ThemeImageFrame = 2,
    ThemeLargeButtonText = 3,
    ThemeLargeButtonTextPressed = 4,
    ThemeLargeButtonTextDisabled = 5,
    ThemeLargeButtonFace = 6, ///< 3 colours: top, middle, bottom
    ThemeLargeButtonFacePressed = 9,
    ThemeSmallButtonText = 12,
    ThemeSmallButtonTextPressed = 13,
    ThemeSmallButtonTextDisabled = 14,
    ThemeSmallButtonFace = 15, ///< 3 colours: light, dark, middle
    ThemeSmallButtonFacePressed = 18,
    ThemeSmallButtonOuterLine = 21,
    ThemeSmallButtonInnerLine = 22,
    ThemeSmallButtonInnerLinePressed = 23,
    ThemePanel = 24, ///< dark panels: parameter controls, page tabs
    ThemeParam = 24, ///< 2 colours: top, bottom
    ThemeParamSelected = 26,
    ThemeParamFrame = 28,
    ThemePanelText = 29,
    ThemeParamTextSelected = 30,
    ThemeFloorMapMark = 31,
    ThemeKeyIcon = 32,
    ThemeMenuItem = 33,
    ThemeMenuText = 34,
    ThemeMenuHot = 35,
    ThemeMenuHotText = 36,
    ThemeMenuTextDisabled = 38,
    ThemeSubMenu = 39,
    ThemeText = 40, ///< texts on ThemeBackground
    ThemeValue = 41,
    ThemeValueText = 42,
    ThemePostProcessingFrame = 43,
    ThemeReadoutText = 44,
    ThemeScale = 45, ///< axis ticks and scale labels of the scan views
    ThemePage = 46,  ///< 2 colours: top, bottom
    ThemePageText = 48,
    ThemePageSelected = 49, ///< 2 colours: top, bottom
    ThemePageTextSelected = 51,
    ThemePulserText = 52,
    ThemePulserTextSelected = 53,
    ThemePulserBrush = 54,
    ThemePulserFill = 55,
    ThemeListItem = 56, ///< 2 colours: top, bottom
    ThemeListItemSelected = 58,
    ThemeListText = 60,
    ThemeListTextSelected = 61,
    ThemeCaption = 62, ///< 2 colours: top, bottom
    ThemeCaptionInactive = 64,
    ThemeCaptionText = 66,
    ThemeCaptionTextInactive = 67,
    ThemeFrame = 68,
    ThemeFrameMiddle = 69,
    ThemeFrameOuter = 70,
    ThemeColorCount = 71
};

/// The colour table that every window draws with: the built-in colours, or those of the theme
/// file that the settings store names. The application loads one at start-up and provides it;
/// without one the built-in colours hold.
class CTheme {
public:
    CTheme() { SetDefaults(); }

    /// Makes the folder for themes and loads the remembered file. A file that is missing, damaged
    /// or of another size leaves the built-in colours and is forgotten.
    void Init();
    static QString Folder();
    /// False, and the built-in colours, when the file is no theme.
    bool LoadThemeFile(const QString& path);
    void SetDefaults();

    QColor Color(int index) const;
    /// The theme file in use; empty for the built-in colours.
    const QString& Path() const { return m_path; }

private:
    void ReadThemeColors(FileReader& file);
    void SaveThemePath() const;

    std::array<uint32_t, ThemeColorCount> m_colors; ///< 0x00BBGGRR, as in theme files
    QString m_path;
};

/// The colour of this ThemeIndex in the current theme.
QColor ThemeColor(int index);
/// The two or three colours from `first` on, spread evenly from one point to the other.
QBrush ThemeGradient(int first, int count, QPointF from, QPointF to);

/// Colours in files and settings are 0x00BBGGRR.
QColor FromColorRef(uint32_t color);

/// A font of the current language: family 1 serves nearly everything, family 2 the large buttons.
/// The size is in points of the screens' design (96 per inch), so that texts keep their
/// proportion to the controls on every display.
QFont UiFont(double points, QFont::Weight weight = QFont::Bold, int family = 1);
QFont UiPixelFont(int pixels, QFont::Weight weight = QFont::Bold, int family = 1);
/// The font of menus and group titles.
QFont MenuFont();

/// Gives the standard controls (lists, edits, sliders ...) the theme's colours and the language's
/// font. Called at start-up, and again after a change of theme or language.
void ApplyThemeToApplication();
