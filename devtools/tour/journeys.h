#pragma once

#include "devtools/tour/operator.h"

#include <QApplication>

#include <algorithm>

class RunningSimulator;

/// Answers the file dialog.
void PickFile(Operator& inspector, const QString& name);
/// Answers the file dialog with a file beside the pictures, and waits for that file.
void SaveAs(Operator& inspector, const QString& name);
/// After a command to print: the desktop has no printer, so the report becomes such a file.
void PrintAs(Operator& inspector, const QString& name);

/// Leaves behind what a screen asks to save.
void Discard(Operator& inspector);

/// On the GUI thread, while there is one.
template <class Widget>
Widget& TheOnly() {
    const QWidgetList widgets = QApplication::allWidgets();
    return *static_cast<Widget*>(*std::ranges::find_if(
        widgets, [](QWidget* widget) { return qobject_cast<Widget*>(widget); }));
}

/// On a live screen of this class, that records along a line.
void WaitUntilReadyToScan(Operator& inspector, const char* screen);
/// Starts there, again whenever the screen asks for that, and waits for what the scan brings.
void ScanUntil(Operator& inspector, const char* screen, const std::function<bool()>& condition);
/// From there through the pulser screen to the operate menu.
void LeaveLineScan(Operator& inspector, const char* screen);

// The journeys of the tour, each in a file of its own.

/// On the B-scan screen of the first sample: finds its defects, rejects one, saves the list and
/// prints it.
void ListDefects(Operator& inspector);

/// From the browser and back: straightens the weld that was scanned by hand, measures its crack and
/// prints the report.
void MeasureCrack(Operator& inspector);
/// From the browser and back: measures the pocket of a C-scan, turns it in 3D and prints.
void MeasurePocket(Operator& inspector);

/// From the browser to the sample with two strips: finds its defects, prints it, and comes back.
void EvaluateStrips(Operator& inspector);

/// From the operate menu: gives two channels their files, loads and prints their set-up, and stays
/// there. The second probe is 20 mm ahead.
void SetUpTwoChannels(Operator& inspector, RunningSimulator& instrument);
/// From there back to the operate menu.
void LeaveTwoChannels(Operator& inspector);

/// From the browser to the operate menu of the simulated instrument, and back.
void ConnectInstrument(Operator& inspector);
void ReturnToBrowser(Operator& inspector);
/// These begin and end in the operate menu.
void LookAtScanMenus(Operator& inspector);
void SetUpChannel(Operator& inspector, RunningSimulator& instrument);
void TestEncoder(Operator& inspector, RunningSimulator& instrument);
/// With the settings of that channel: records a B-scan, saves it, opens it and comes back.
void RecordBScan(Operator& inspector, RunningSimulator& instrument);
/// Scans the weld with a pair of TOFD probes, saves the scan and opens it.
void RecordTofdScan(Operator& inspector, RunningSimulator& instrument);
/// Records an XY scan, opens it and comes back; then a floor map.
void ScanByHand(Operator& inspector, RunningSimulator& instrument);
void ScanWithMotor(Operator& inspector, RunningSimulator& instrument);
/// From the set-up of two channels and back to it: records both strips, saves and opens them.
void RecordStrips(Operator& inspector, RunningSimulator& instrument);
/// From the operate menu and back: records an FDB scan, saves and opens it.
void RecordFdbScan(Operator& inspector, RunningSimulator& instrument);
void LoseConnection(Operator& inspector, RunningSimulator& instrument);

/// From the operate menu to three running views of a multi-A-scan, and from there back.
void SetUpViews(Operator& inspector, RunningSimulator& instrument);
/// In between: scans with them, saves, opens the file and prints it.
void RecordViews(Operator& inspector, RunningSimulator& instrument);
void LeaveViews(Operator& inspector);
