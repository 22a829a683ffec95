#pragma once

#include "report/channel_report.h"
#include "setup/param_dialog.h"

#include <functional>

struct Readout;

/// The distance between the echoes in the two gates, in a second material of another velocity: a
/// cladding, a coating.
class CDeltaSDlg : public CParamDialog {
    Q_OBJECT
public:
    enum ControlIds { Close = 1021, Print = 1035, Result = 1062 };
    /// Gives the pictures for a report, when one is made.
    using Pictures = std::function<ChannelReportParts()>;

    CDeltaSDlg(QWidget* parent, CPulrec& channel, Pictures pictures = {});

    /// The channel's readout of the latest A-scan.
    void UpdateResult(const Readout& readout);

protected:
    void OnCommand(int id) override;

private:
    void ShowResult();
    void PrintResult();

    Pictures m_pictures;
    std::optional<float> m_distance; ///< at the channel's own velocity
};
