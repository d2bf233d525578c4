#include "ui/main_frame/frame_pieces.h"

#include <initializer_list>

#include "ui/chat/confirm_dialog.h"
#include "ui/composer/sending.h"
#include "ui/main_frame/toast_stack.h"

namespace ui {
namespace {

// The popouts, menus and dialogs above the panels, in the order in which they are drawn.
// clang-format off: one line each, or branches that add some side by side won't merge
constexpr std::initializer_list<FramePiece> FRAME_PIECES = {
    chat::draw_confirm_dialog,
    composer::draw_too_long_notice,
    toast_stack::draw,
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
