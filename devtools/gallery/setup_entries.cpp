#include "devtools/gallery/gallery.h"

static const GalleryTable setupEntries({});
