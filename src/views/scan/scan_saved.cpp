#include "views/scan/scan_saved.h"

#include "foundation/language.h"
#include "ui/message_box.h"

void TellScanSaved(QWidget* window, const QString& path, const ScanSaved& saved) {
    if (saved.Code != ResultCode::Ok)
        TellFailure(window, LangText(Text::FileNotSaved), path, saved.Code);
    else if (!saved.UnreadablePictures.isEmpty())
        ModalMessageBox(window, LangText(Text::PicturesMissing) + u'\n' +
                                    saved.UnreadablePictures.join(u'\n'));
}
