#include "ui/main_frame/frame_pieces.h"

#include <initializer_list>

#include "ui/compose_tools/add_menu.h"
#include "ui/compose_tools/schedule_dialog.h"
#include "ui/composer/file_drop.h"
#include "ui/composer/sending.h"
#include "ui/main_frame/toast_stack.h"

namespace ui {
namespace {

// The popouts, menus and dialogs above the panels, in the order in which they are drawn.
// clang-format off: one line each, or branches that add some side by side won't merge
constexpr std::initializer_list<FramePiece> FRAME_PIECES = {
    compose_tools::draw_add_menu,
    compose_tools::draw_schedule_dialog,
    composer::draw_too_long_notice,
    toast_stack::draw,
    composer::draw_file_drop,
};
// clang-format on

}

std::span<const FramePiece> frame_pieces() {
  return FRAME_PIECES;
}

void draw_frame_pieces(App& app, toolkit::Context& ctx) {
  for (const FramePiece draw : FRAME_PIECES) draw(app, ctx);
}

}
