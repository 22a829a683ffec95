#pragma once

#include "devtools/tour/operator.h"

class RunningSimulator;

// The journeys of the tour, each in a file of its own.

/// On the B-scan screen of the first sample: finds its defects, rejects one, saves the list and
/// prints it.
void ListDefects(Operator& inspector);

/// From the browser to the operate menu of the simulated instrument, and back.
void ConnectInstrument(Operator& inspector);
void ReturnToBrowser(Operator& inspector);
/// These begin and end in the operate menu.
void LookAtScanMenus(Operator& inspector);
void SetUpChannel(Operator& inspector, RunningSimulator& instrument);
void LoseConnection(Operator& inspector, RunningSimulator& instrument);
