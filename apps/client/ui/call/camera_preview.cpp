/*
 * Draws a modal dialog with the local camera's test picture while the camera state says the
 * preview is open, and passes the user's answer back to the camera code through app.later.
 */
#include "ui/call/camera_preview.h"

#include "calls/camera.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/call/tiles/video_shapes.h"
#include "ui/widgets/modal.h"

namespace ui::call {
namespace {

// 16:9, since 440 / 247.5 is 1.78. The dialog is made 48 wider than this.
constexpr Vec2 PICTURE{440, 247.5f};

void draw_picture(App& app, Ui& ui) {
  const Rect box = ui.allocate(PICTURE).rect;
  ui.painter().rect(box, CornerRadii::same(8), palette::black(255));
  if (const auto video = camera::update_test_preview(app)) return paint_video(ui.painter(), box, *video, 8);
  // No picture can mean a camera that is still starting or one that failed, and only the error
  // tells which.
  const auto& error = camera::test_error(app);
  const GalleyRef text = ui.painter().layout(error ? *error : i18n::translate("Starting your camera…"),
                                             fonts::plain(14), palette::WHITE, PICTURE.x - 48);
  ui.painter().galley(box.center() - text->rect.size() / 2, text, palette::WHITE);
  // Without an error a picture may still come, so this looks again after a tenth of a second.
  if (!error) ui.ctx().request_redraw_after(0.1);
}

}

void draw_camera_preview(App& app, Context& ctx) {
  if (!app.state<camera::Camera>().preview_open) return;
  const modal::Dialog dialog{.id = "camera_preview",
                             .title = "Camera Preview",
                             .confirm = "Turn On Camera",
                             .width = PICTURE.x + 48,
                             .enabled = !camera::test_error(app),
                             .subtitle = "This is what others in the call will see.",
                             .enter_confirms = true,
                             .must_be_seen = true};
  const modal::Answer answer = modal::show(ctx, dialog, [&](Ui& ui) { draw_picture(app, ui); });
  // An answer other than Open and Confirmed counts as a cancel.
  if (answer != modal::Open) app.later(answer == modal::Confirmed ? camera::confirm_preview : camera::cancel_preview);
}

}
