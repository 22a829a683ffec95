#pragma once

#include "foundation/result_code.h"
#include "platform/file_state.h"
#include "report/channel_report.h"

#include <QString>

#include <functional>
#include <optional>

class CameraFrameSet;
class CCameraManager;
class CCTL_AScanMarkings;
class CCTL_AScanZ8M1;
class CFFTMenu;
class QWidget;
enum class Param : int16_t;

// The file commands of a screen that sets a channel up. Each asks its own questions and tells the
// operator what went wrong; the screen only shows the channel anew afterwards.

/// Where the screen shows the channel; each may be missing.
struct ChannelViews {
    CCTL_AScanZ8M1* AScan = nullptr;
    CCTL_AScanZ8M1* Reference = nullptr; ///< the trace beside a spectrum
    CCTL_AScanMarkings* Markings = nullptr;
    const CFFTMenu* FftMenu = nullptr;              ///< its markers are saved and printed
    CCameraManager* Camera = nullptr;               ///< and its pictures, while it is on
    const CameraFrameSet* OpenedPictures = nullptr; ///< of the file whose settings were taken
    FileState OpenedFile = {};                      ///< that the screen shows
};

/// With these the settings file also holds the motor's positions, which they put in place.
struct MotorSaving {
    std::function<void()> BeforeDialog = {};
    std::function<void(bool saving)> AfterDialog = {};
};

/// Saves the settings or, with Shift held, the A-scan as an Excel sheet; for a live channel the
/// operator may choose a template instead, and Shift also counts in that menu. The channel is
/// frozen meanwhile. Gives the settings file when one was written.
std::optional<QString> SaveChannel(QWidget* screen, CPulrec& channel,
                                   const ChannelViews& views = {}, const MotorSaving& motor = {});

enum class ChannelFiles { Settings, SettingsAndTemplates };
/// `withMotor` offers the settings files that hold the motor's positions, too.
std::optional<QString> AskForChannelFile(QWidget* screen, ChannelFiles kinds,
                                         bool withMotor = false);

bool IsTemplateFile(const QString& path);
/// Reads settings or a template, as the extension says, without a word to the operator. Unless
/// IsRead(result) the channel is as it was.
ResultCode LoadChannelFile(CPulrec& channel, const QString& path,
                           CameraFrameSet* cameraFrames = nullptr);
/// Whether a file's A-scans stay formed as it says. Asks only where today's logic would show
/// others: earlier versions wrote that of the day when they saved a recording again.
/// `hasTwoTraces` looks through all that was recorded, if need be.
bool KeepsLogicOfFile(QWidget* screen, const CPulrec& channel,
                      const std::function<bool()>& hasTwoTraces);
/// Not what he only looks at, what a tool begins with or the water brings, nor what is off.
bool IsSetByOperator(const CPulrec& channel, Param param);
/// What the operator sets in a channel from now on is his work. Nothing where it began before.
void BeginChannelWork(const CPulrec& channel);
/// The live channel has settings, or a curve that was recorded on a block which may be far away by
/// now, and no file has them: neither the one that was saved last, nor one that was opened since.
bool HasSettingsInNoFile(const CPulrec& channel);
/// One of either kind has the live channel's settings as they are.
void RememberInFile(const CPulrec& channel);
/// What has to be asked when a file was read: whether its A-scan logic holds for it, and whether a
/// template's colours shall be the operator's from now on.
void SettleChannelFile(QWidget* screen, CPulrec& channel);
/// Both, and every result but Ok is told. True when the channel has the file's settings; a live one
/// has sent them all.
bool OpenChannelFile(QWidget* screen, CPulrec& channel, const QString& path,
                     CameraFrameSet* cameraFrames = nullptr);

ChannelReportParts TakeReportPictures(const CPulrec& channel, const ChannelViews& views);
/// The report, on paper or as a file.
void PrintChannel(QWidget* screen, CPulrec& channel, const ChannelViews& views);
