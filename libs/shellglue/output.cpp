/*
 * Carries out what the toolkit asks of the desktop after a frame: the cursor's shape, a link to
 * open, text to copy and the place of the input method's candidates. The shape, the focus and the
 * text area of the last call are remembered, so that only changes lead to work. The change of
 * focus has to be handled before the new text area is stored, because it looks at the old one.
 */
#include <algorithm>
#include <cmath>

#include <SDL.h>

#include "base/log.h"
#include "platform/open_address.h"
#include "shellglue/input.h"
#include "shellglue/x11_window.h"

namespace shellglue {
namespace {

using namespace toolkit;

struct CursorLook {
  CursorShape shape;
  const char* name;          // in the desktop's cursor theme
  SDL_SystemCursor nearest;  // for a theme without it
};
// CursorShape::None has no row, since apply_cursor hides the cursor instead of looking up a shape.
constexpr CursorLook CURSORS[] = {
    {CursorShape::Default, "default", SDL_SYSTEM_CURSOR_ARROW},
    {CursorShape::ContextMenu, "context-menu", SDL_SYSTEM_CURSOR_ARROW},
    {CursorShape::Help, "help", SDL_SYSTEM_CURSOR_ARROW},
    {CursorShape::PointingHand, "pointer", SDL_SYSTEM_CURSOR_HAND},
    {CursorShape::Progress, "progress", SDL_SYSTEM_CURSOR_WAITARROW},
    {CursorShape::Wait, "wait", SDL_SYSTEM_CURSOR_WAIT},
    {CursorShape::Cell, "cell", SDL_SYSTEM_CURSOR_CROSSHAIR},
    {CursorShape::Crosshair, "crosshair", SDL_SYSTEM_CURSOR_CROSSHAIR},
    {CursorShape::Text, "text", SDL_SYSTEM_CURSOR_IBEAM},
    {CursorShape::VerticalText, "vertical-text", SDL_SYSTEM_CURSOR_IBEAM},
    {CursorShape::Alias, "alias", SDL_SYSTEM_CURSOR_ARROW},
    {CursorShape::Copy, "copy", SDL_SYSTEM_CURSOR_ARROW},
    {CursorShape::Move, "move", SDL_SYSTEM_CURSOR_SIZEALL},
    {CursorShape::NoDrop, "no-drop", SDL_SYSTEM_CURSOR_NO},
    {CursorShape::NotAllowed, "not-allowed", SDL_SYSTEM_CURSOR_NO},
    {CursorShape::Grab, "grab", SDL_SYSTEM_CURSOR_HAND},
    {CursorShape::Grabbing, "grabbing", SDL_SYSTEM_CURSOR_HAND},
    {CursorShape::AllScroll, "all-scroll", SDL_SYSTEM_CURSOR_SIZEALL},
    {CursorShape::ResizeHorizontal, "ew-resize", SDL_SYSTEM_CURSOR_SIZEWE},
    {CursorShape::ResizeNeSw, "nesw-resize", SDL_SYSTEM_CURSOR_SIZENESW},
    {CursorShape::ResizeNwSe, "nwse-resize", SDL_SYSTEM_CURSOR_SIZENWSE},
    {CursorShape::ResizeVertical, "ns-resize", SDL_SYSTEM_CURSOR_SIZENS},
    {CursorShape::ResizeEast, "e-resize", SDL_SYSTEM_CURSOR_SIZEWE},
    {CursorShape::ResizeSouthEast, "se-resize", SDL_SYSTEM_CURSOR_SIZENWSE},
    {CursorShape::ResizeSouth, "s-resize", SDL_SYSTEM_CURSOR_SIZENS},
    {CursorShape::ResizeSouthWest, "sw-resize", SDL_SYSTEM_CURSOR_SIZENESW},
    {CursorShape::ResizeWest, "w-resize", SDL_SYSTEM_CURSOR_SIZEWE},
    {CursorShape::ResizeNorthWest, "nw-resize", SDL_SYSTEM_CURSOR_SIZENWSE},
    {CursorShape::ResizeNorth, "n-resize", SDL_SYSTEM_CURSOR_SIZENS},
    {CursorShape::ResizeNorthEast, "ne-resize", SDL_SYSTEM_CURSOR_SIZENESW},
    {CursorShape::ResizeColumn, "col-resize", SDL_SYSTEM_CURSOR_SIZEWE},
    {CursorShape::ResizeRow, "row-resize", SDL_SYSTEM_CURSOR_SIZENS},
    {CursorShape::ZoomIn, "zoom-in", SDL_SYSTEM_CURSOR_ARROW},
    {CursorShape::ZoomOut, "zoom-out", SDL_SYSTEM_CURSOR_ARROW},
};

// The shape must have a row in CURSORS, because the row's index is also the index into `made`:
// Help is row 2 and uses made[2].
void set_cursor(SDL_Window* window, CursorShape shape) {
  static SDL_Cursor* made[std::size(CURSORS)]{};  // kept as long as the program runs
  const CursorLook* look = std::ranges::find(CURSORS, shape, &CursorLook::shape);
  // A reference, so that the assignments below fill the slot and later calls reuse the cursor. If
  // both attempts fail, the slot stays null and the next call tries again.
  SDL_Cursor*& cursor = made[look - CURSORS];
  if (!cursor) cursor = x11::themed_cursor(window, look->name);
  if (!cursor) cursor = SDL_CreateSystemCursor(look->nearest);
  SDL_SetCursor(cursor);
}

}

void WindowInputState::apply_platform_output(const PlatformOutput& output) {
  apply_cursor(output.cursor);
  if (output.open_url)
    platform::open_address(output.open_url->url, [] { log::warn("shellglue", "no program opens the link"); });
  // An empty text means that nothing was copied, and the clipboard keeps what it has.
  if (!output.copied_text.empty()) clipboard_.write(output.copied_text);
  // `ime_area_` still describes the field that had the focus before, as apply_ime runs last. The
  // exchange stands left of the &&, so the new focus is stored even if there was no such field.
  const auto focused = ctx_.focused();
  // A word that was begun without a text field gives one the focus, and goes on there. So this doesn't apply then.
  if (std::exchange(focused_, focused) != focused && ime_area_) leave_composition_behind();
  apply_ime(output);
}

void WindowInputState::apply_cursor(CursorShape shape) {
  if (shape == cursor_) return;
  // An empty `cursor_` equals no shape, so the next call with the pointer inside gets past the
  // comparison above.
  if (!pointer_) return cursor_.reset();  // set again once the pointer is back
  cursor_ = shape;
  if (shape != CursorShape::None) set_cursor(window_, shape);
  SDL_ShowCursor(shape != CursorShape::None);
}

// Text input always stays on, since typing also works before a field has the focus. This only places the window with
// the candidates.
void WindowInputState::apply_ime(const PlatformOutput& output) {
  // Forgetting the area makes the next field place the candidates anew, even if it lies at the
  // same spot.
  if (!output.ime) return ime_area_.reset();
  const float scale = units_per_point();
  const Rect area{output.ime->cursor.min * scale, output.ime->cursor.max * scale};
  // After events the place is sent again even if it is unchanged.
  if (ime_area_ == area && !output.had_events) return;
  ime_area_ = area;
  // Rounds to the nearest whole number, as a bare cast would cut 10.9 down to 10.
  const SDL_Rect place{int(std::lround(area.min.x)), int(std::lround(area.min.y)), int(std::lround(area.width())),
                       int(std::lround(area.height()))};
  SDL_SetTextInputRect(&place);
  if (!method_) return;
  // SDL takes the place relative to the window, while the input method gets the window's position
  // added: a window at 300, 200 and a place at 150, 40 give 450, 240.
  int x = 0, y = 0;
  SDL_GetWindowPosition(window_, &x, &y);
  method_->show_candidates_at(x + place.x, y + place.y, place.w, place.h);
}

}
