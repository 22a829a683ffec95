#include "model/channel/strip_type.h"

#include "foundation/text.h"

Text StripTypeName(StripType type) {
    return type == StripType::Pe     ? Text::Pe
           : type == StripType::Tofd ? Text::TofdScan
           : type == StripType::Fft  ? Text::Fft
                                     : Text::Map;
}
