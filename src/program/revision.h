#pragma once

/// The commit that this program was built from; with "-dirty" when the sources had changed since.
extern const char BuildRevision[];
