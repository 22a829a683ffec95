#include "careful/saved_set_ups.h"

#include "careful/pulser_walk.h"

/// How he gets there from a new set-up on the plate.
static const char* const WaysIntoModes[] = {
    "IEActive 1; IEEnd 20; measure 1; viewA",
    "IEActive 1; IEEnd 20; measure 1; bSwitch 1; bStart 20.5; bWidth 7; viewB",
    "measure 1; viewA",
    "bSwitch 1; bStart 20.5; bWidth 7; viewB",
    "IEActive 1; IEEnd 20; measure 1; Display 5",
    "IEActive 1; IEEnd 20; measure 1; Display 3",
    "Reject 5; Display 5",
    "IEActive 1; IEEnd 20; measure 1; curve",
    "curve; DACMode 2",
    "slope 0.2",
    "dgs 2",
    "IEActive 1; IEEnd 20; measure 1; Range 10",
    "type 9; longPulse 500",
    "spectrum",
};
static_assert(std::size(WaysIntoModes) == SavedModes);

const std::map<int, SavedSetUp>& SetUpsSavedInModes(const LiveCase& live) {
    static const QTemporaryDir folder;
    static std::map<std::pair<int, bool>, std::map<int, SavedSetUp>> saved;
    std::map<int, SavedSetUp>& files = saved[{live.Generation, live.Imperial}];
    for (int mode = files.empty() ? 0 : SavedModes; mode < SavedModes; ++mode) {
        PulserWalk writer(live);
        Walk way = WalkFrom(QLatin1String(WaysIntoModes[mode]));
        way.push_back({"save", 1});
        for (const Step& step : way)
            if (const auto fault = writer.Take(step))
                ADD_FAILURE() << WaysIntoModes[mode] << ": " << fault->Name.toStdString() << ", "
                              << fault->Details.toStdString();
        if (!writer.Files().contains(1)) {
            ADD_FAILURE() << WaysIntoModes[mode] << " can't be saved";
            continue;
        }
        SavedSetUp file = writer.Files().at(1);
        const int number = FirstSavedMode + mode;
        const QString path = folder.filePath(QString("%1%2%3.prms")
                                                 .arg(live.Generation)
                                                 .arg(live.Imperial ? "in" : "mm")
                                                 .arg(number));
        EXPECT_TRUE(QFile::copy(file.Path, path));
        file.Path = path;
        files[number] = file;
    }
    return files;
}
