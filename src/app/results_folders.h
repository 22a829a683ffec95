#pragma once

/// Makes the folder of each kind of inspection below the results root, where the operator hasn't
/// chosen another one yet, and keeps it as the default folder of the kind's files.
void CreateResultsFolders();
