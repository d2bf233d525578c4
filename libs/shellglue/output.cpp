#include <cmath>

#include <SDL.h>

#include "base/log.h"
#include "platform/open_address.h"
#include "shellglue/input.h"
#include "shellglue/x11_window.h"

namespace shellglue {
namespace {

using namespace toolkit;

// SDL has a dozen cursors: each shape takes the nearest.
SDL_SystemCursor cursor_for(CursorShape shape) {
  using enum CursorShape;
  switch (shape) {
  case Text:
  case VerticalText:
    return SDL_SYSTEM_CURSOR_IBEAM;
  case PointingHand:
  case Grab:
  case Grabbing:
    return SDL_SYSTEM_CURSOR_HAND;
  case Wait:
    return SDL_SYSTEM_CURSOR_WAIT;
  case Progress:
    return SDL_SYSTEM_CURSOR_WAITARROW;
  case Cell:
  case Crosshair:
    return SDL_SYSTEM_CURSOR_CROSSHAIR;
  case NoDrop:
  case NotAllowed:
    return SDL_SYSTEM_CURSOR_NO;
  case Move:
  case AllScroll:
    return SDL_SYSTEM_CURSOR_SIZEALL;
  case ResizeHorizontal:
  case ResizeEast:
  case ResizeWest:
  case ResizeColumn:
    return SDL_SYSTEM_CURSOR_SIZEWE;
  case ResizeVertical:
  case ResizeNorth:
  case ResizeSouth:
  case ResizeRow:
    return SDL_SYSTEM_CURSOR_SIZENS;
  case ResizeNeSw:
  case ResizeNorthEast:
  case ResizeSouthWest:
    return SDL_SYSTEM_CURSOR_SIZENESW;
  case ResizeNwSe:
  case ResizeNorthWest:
  case ResizeSouthEast:
    return SDL_SYSTEM_CURSOR_SIZENWSE;
  default:
    return SDL_SYSTEM_CURSOR_ARROW;
  }
}

void set_cursor(CursorShape shape) {
  static SDL_Cursor* made[SDL_NUM_SYSTEM_CURSORS]{};  // for as long as the program runs
  const SDL_SystemCursor which = cursor_for(shape);
  if (!made[which]) made[which] = SDL_CreateSystemCursor(which);
  SDL_SetCursor(made[which]);
}

}

void WindowInputState::apply_platform_output(const PlatformOutput& output) {
  apply_cursor(output.cursor);
  if (output.open_url && !platform::open_address(output.open_url->url))
    log::warn("shellglue", "Failed to open url: no program for it");
  if (!output.copied_text.empty()) clipboard_.write(output.copied_text);
  apply_ime(output);
}

void WindowInputState::apply_cursor(CursorShape shape) {
  if (shape == cursor_) return;
  if (!pointer_) return cursor_.reset();  // set again once the pointer is back
  cursor_ = shape;
  if (shape != CursorShape::None) set_cursor(shape);
  SDL_ShowCursor(shape != CursorShape::None);
}

// Text input stays on: keys write before any field has the focus. Only the place of the candidates' window changes.
void WindowInputState::apply_ime(const PlatformOutput& output) {
  if (!output.ime) return ime_area_.reset();
  const Vec2 scale = Vec2{pixels_per_point(), pixels_per_point()} / pixels_per_unit();
  const Rect area{output.ime->cursor.min * scale, output.ime->cursor.max * scale};
  if (ime_area_ == area && !output.had_events) return;
  ime_area_ = area;
  const SDL_Rect place{int(std::lround(area.min.x)), int(std::lround(area.min.y)), int(std::lround(area.width())),
                       int(std::lround(area.height()))};
  SDL_SetTextInputRect(&place);
}

}
