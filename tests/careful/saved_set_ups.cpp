#include "careful/saved_set_ups.h"

#include "careful/pulser_walk.h"

/// From a new set-up on the plate.
static QString WayInto(SavedMode mode) {
    const QString behindWater = QStringLiteral("IEActive 1; IEEnd 20; measure 1; ");
    const QString withGateB = QStringLiteral("bSwitch 1; bStart 20.5; bWidth 7; ");
    switch (mode) {
    case GateAViewedBehindWater:
        return behindWater + "viewA";
    case GateBViewedBehindWater:
        return behindWater + withGateB + "viewB";
    case GateAViewed:
        return "measure 1; viewA";
    case GateBViewed:
        return withGateB + "viewB";
    case LogarithmicBehindWater:
        return behindWater + "Display 5";
    case RfBehindWater:
        return behindWater + "Display 3";
    case LogarithmicWithReject:
        return "Reject 5; Display 5";
    case CurveBehindWater:
        return behindWater + "curve";
    case TcgOfCurve:
        return "curve; DACMode 2";
    case SlopeInDecibels:
        return "slope 0.2";
    case DiagramOfProbe:
        return "dgs 2";
    case ShortRangeBehindWater:
        return behindWater + "Range 10";
    case PulseOfOtherHardware:
        return "type 9; longPulse 500";
    case SpectrumShown:
        return "spectrum";
    case EndOfSavedModes:
        break;
    }
    return {};
}

std::vector<double> WithSavedModes(std::vector<double> files) {
    for (int mode = GateAViewedBehindWater; mode < EndOfSavedModes; ++mode)
        files.push_back(mode);
    return files;
}

static std::map<int, SavedSetUp>& SavedModes(const LiveCase& live) {
    static std::map<std::pair<int, bool>, std::map<int, SavedSetUp>> saved;
    return saved[{live.Generation, live.Imperial}];
}

const SavedSetUp* SavedInMode(int file, const LiveCase& live) {
    const auto& saved = SavedModes(live);
    const auto found = saved.find(file);
    return found == saved.end() ? nullptr : &found->second;
}

void SaveModesFor(const Walk& walk, const LiveCase& live) {
    static const QTemporaryDir folder;
    static const std::set<QString> openers = {"open", "give1", "give2", "settings"};
    for (const Step& asked : walk) {
        const int mode = int(asked.Value);
        if (!openers.contains(asked.What) || mode < GateAViewedBehindWater ||
            mode >= EndOfSavedModes || SavedInMode(mode, live))
            continue;
        const QString way = WayInto(SavedMode(mode));
        PulserWalk writer(live);
        for (const Step& step : WalkFrom(way + "; save 1"))
            if (const auto fault = writer.Take(step))
                ADD_FAILURE() << way.toStdString() << ": " << fault->Name.toStdString() << ", "
                              << fault->Details.toStdString();
        ASSERT_TRUE(writer.Files().contains(1)) << way.toStdString();
        SavedSetUp file = writer.Files().at(1);
        const QString path = folder.filePath(
            QString("%1%2%3.prms").arg(live.Generation).arg(live.Imperial ? "in" : "mm").arg(mode));
        ASSERT_TRUE(QFile::copy(file.Path, path));
        file.Path = path;
        SavedModes(live)[mode] = file;
    }
}
