#pragma once

#include "model/cscan_settings.h"
#include "model/cscan_store.h"
#include "setup/cscan/setup_page.h"

/// A page that also offers the technique of inspection and the kind of map. The choice between
/// amplitudes and distances is saved when the page ends.
class CMapPage : public CSetupPage {
    Q_OBJECT
public:
    enum MapId {
        PulseEcho = 1194,
        Attenuation = 1195,
        Amplitude = 1476,
        Distance = 1516,
        NormalizeToDAC = 1202,
    };
    ~CMapPage() override;

protected:
    CMapPage(const QString& caption, const QSize& client, MapOf scan)
        : CSetupPage(caption, client), m_scan(scan) {}

    /// Two groups, the second to the right of the first.
    void AddMapGroups(const QRect& first, InspectionTechnique technique, bool normalize);
    InspectionTechnique ChosenTechnique() const;

private:
    MapOf m_scan;
};
