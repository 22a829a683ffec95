#pragma once

#include "views/scan/defect_record.h"

/// Whether there is one like it, whatever its number is.
bool HoldsDefect(const DefectMap& defects, CDefectRecord defect);

/// The list of defects after a scan was searched again, numbered by their places. What the operator
/// has made or changed stays as it is; the others, which are still as the search `before` had found
/// them, make room for what is `found` now. Of that, only what he has judged already is left out:
/// what one of his defects covers, or has been made of.
DefectMap SearchedAgain(const DefectMap& defects, const DefectMap& before, const DefectMap& found);

/// Before that, for defects that a file holds: it doesn't say who has made them, nor with which
/// settings. One that is still where it was `stored` takes the ends and channels of a longer one
/// that is found there, and keeps its status. Several in the same one become one.
void TakeFoundEnds(DefectMap& defects, const DefectMap& stored, const DefectMap& found);
