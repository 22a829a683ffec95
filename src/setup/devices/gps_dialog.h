#pragma once

#include "model/channel/pulrec_state.h"
#include "ui/base_dialog.h"

#include <QUrl>

/// A position in decimal degrees and in degrees, minutes and seconds.
class CDLG_GPSDataDisp : public CDialogNC {
    Q_OBJECT
public:
    enum Ids {
        DecimalTitle = 1445,
        DecimalLatitude,
        DecimalLongitude,
        DmsTitle,
        DmsLatitude,
        DmsLongitude,
        ShowOnMap,
        SaveToFile = 1130,
    };
    /// For the receiver's own position the operator chooses here whether it goes into files.
    enum Source { Stored, Live };

    CDLG_GPSDataDisp(const GpsPosition& position, Source source, QWidget* parent);
    void Refresh(const GpsPosition& position);

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;

private:
    GpsPosition m_position;
};

/// Where the web map shows this position.
QUrl MapAddress(const GpsPosition& position);

void ShowStoredGPSPosition(QWidget* window, const GpsPosition& position);
