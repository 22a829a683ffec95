#pragma once

#include "report/report_page.h"

#include <QImage>

class CPrinter;

/// The camera's pictures side by side; nothing when there are none.
void AddCameraPictures(CPrinter& printer, const std::vector<QImage>& pictures,
                       ReportAlign position);
/// The pictures in the middle, under the camera's name, as the reports of scans have them.
void PrintCameraImages(CPrinter& printer, const std::vector<QImage>& pictures);
