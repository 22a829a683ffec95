#include "views/scan/scan_saved.h"

#include "foundation/language.h"
#include "platform/safe_file.h"
#include "ui/message_box.h"
#include "ui/progress.h"

ScanSaved Settled(QWidget* window, ScanSaved saved) {
    const std::shared_ptr<SafeFile> file = std::exchange(saved.Waiting, nullptr);
    if (!file)
        return saved;
    saved.UnreadablePictures.clear(); // he is told now
    if (ModalMessageBox(window, LangText(Text::ReplaceWithoutPicturesQuestion),
                        MessageIcon::Question, MessageButtons::YesElseNo) == IDYES)
        saved.Code = SaveInJob(window, file->Path(),
                               [&](const JobContext& job) { return CommitFile(file, job); });
    return saved;
}

void TellScanSaved(QWidget* window, const QString& path, const ScanSaved& saved) {
    if (saved.Code != ResultCode::Ok)
        TellFailure(window, LangText(Text::FileNotSaved), path, saved.Code);
    else if (!saved.UnreadablePictures.isEmpty())
        ModalMessageBox(window, LangText(Text::PicturesMissing) + u'\n' +
                                    saved.UnreadablePictures.join(u'\n'));
}
