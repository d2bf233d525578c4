#include "media/program_icon.h"

#include "base/carried.h"
#include "imaging/decode.h"

extern "C" const base::CarriedFile carried_icon_png;

namespace media {

drawcore::RgbaImage program_icon() {
  const imaging::Picture icon = imaging::decode(carried_icon_png.text()).value();
  return drawcore::RgbaImage::from_unmultiplied({icon.width, icon.height}, icon.rgba);
}

}
