#pragma once

#include <cstdint>

#include "imaging/picture.h"

// How the frames of an animation are painted over each other. Private to this library.
namespace imaging {

struct Area {
  uint32_t x = 0, y = 0, width = 0, height = 0;
  bool inside(const Picture& canvas) const {
    return uint64_t(x) + width <= canvas.width && uint64_t(y) + height <= canvas.height;
  }
};

void copy_into(Picture& canvas, const Picture& part, Area);
void paint_over(Picture& canvas, const Picture& part, Area);

// Removes a frame again before the next one is painted, if the file wants that.
class Undo {
 public:
  void clear_later(Area);
  void restore_later(const Picture& canvas, Area);  // as it is now
  void apply(Picture& canvas);

 private:
  Area area_;
  Picture before_;  // empty: the area becomes transparent
};

}
