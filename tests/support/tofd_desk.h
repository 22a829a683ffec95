#pragma once

#include "devtools/samples/tofd_samples.h"
#include "support/line_scan_desk.h"
#include "support/readable_tofd.h"
#include "views/tofd/screen/live_tofd.h"
#include "views/tofd/tofd_file.h"

struct TofdDesk : LineScanDesk<CTOFDDlg> {
    explicit TofdDesk(const LiveCase& live)
        : LineScanDesk(live, ScanStage::Tofd, "TOFD", "LTFD%04d.ltfd") {
        SetUpOnWeld(GetActivePulrec(), {.Imperial = Case.Imperial});
        GetActivePulrec().ChangeParamValue(Param::PRF, 500);
        Choices().WriteFloat("ScanLength", Case.Imperial ? 8 : 200);
        Choices().WriteFloat("Base", Case.Imperial ? 3.1F : 80);
        Order("specimen weld 80");
    }
    std::unique_ptr<TofdData> SaveAndRead() {
        DialogScript script;
        JobContext job;
        return OpenTofd(Save(script), job).Data;
    }
    const TofdData& Shown() const {
        return *Screen->Control<CTOFDPPCtrl>(CTOFDDlg::IdPicture).Data();
    }
};
