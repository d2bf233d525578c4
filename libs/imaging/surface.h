#pragma once

#include <memory>

#include <cairo.h>

#include "imaging/picture.h"

// The Cairo surface on which drawings are painted. Private to this library.
namespace imaging {

struct ReleaseCairo {
  void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
  void operator()(cairo_t* painter) const { cairo_destroy(painter); }
  void operator()(cairo_pattern_t* pattern) const { cairo_pattern_destroy(pattern); }
};
using Surface = std::unique_ptr<cairo_surface_t, ReleaseCairo>;
using SurfacePainter = std::unique_ptr<cairo_t, ReleaseCairo>;
using Pattern = std::unique_ptr<cairo_pattern_t, ReleaseCairo>;

Picture to_picture(cairo_surface_t*);

}
