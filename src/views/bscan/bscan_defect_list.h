#pragma once

#include "views/scan/defects/defect_list_file.h"

/// The .lbdf file: a list of defects around the body of an .lbsi file.
DefectListKind BScanDefectListKind();
