/*
 * Draws the camera part of the settings: a select box, the test button, and below them the test
 * picture or the error of a test. The list and the test belong to the camera module; the rows read
 * them each frame and hand changes back through app.later. The first draw asks for a fresh list,
 * and until a list is there the box offers only the default.
 */
#include "ui/settings/voice/camera_section.h"

#include <algorithm>
#include <utility>

#include "calls/camera.h"
#include "local/prefs/voice.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/settings_frame/page.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/label.h"

namespace ui::settings {
namespace {

using CameraId = std::optional<std::string>;  // none: the first one

struct CameraSection {
  bool has_listed = false;
};

// Words for a chosen camera that isn't among the choices. Before the list is there, a camera saved
// as "Webcam" is shown by its bare name, since nothing yet says it is gone; afterwards it becomes
// "Webcam (disconnected)".
Caption missing_camera_label(const prefs::VoicePrefs& voice, bool is_listed) {
  if (!voice.camera_device_name) return "Unknown device";
  if (!is_listed) return *voice.camera_device_name;
  return i18n::translate_format("{name} (disconnected)", {{"name", *voice.camera_device_name}});
}

void draw_select(App& app, Ui& ui) {
  const auto& voice = app.state<prefs::VoicePrefs>();
  const auto& cameras = camera::camera_list(app);
  // An empty list means that no camera was found, while a null one only means that none has been
  // listed yet.
  std::vector<Choice<CameraId>> choices{{std::nullopt, cameras && cameras->empty() ? "No camera found" : "Default"}};
  if (cameras)
    for (const voice::ShareSource& listed : *cameras) choices.push_back({listed.id, listed.name});
  CameraId id = voice.camera_device;
  const SelectLook look{.width = ui.available_width(), .placeholder = missing_camera_label(voice, bool(cameras))};
  if (!select_box<CameraId>(ui, Id::of("camera_device"), id, choices, look)) return;
  // A set id comes from the choices, and those with an id come from the list, so the list is there
  // and the search finds it. The camera is copied, because the task runs later and can't rely on
  // the list staying as it is.
  const auto chosen = id ? std::optional(*std::ranges::find(*cameras, *id, &voice::ShareSource::id)) : std::nullopt;
  app.later([chosen](App& app) { camera::choose_camera(app, chosen); });
}

void camera_test_row(App& app, Ui& ui) {
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {8, 8};
    // With the camera on in the call there is no test to start or stop, so a line of text takes
    // the button's place.
    if (camera::is_on(app))
      label(ui, "Your camera is on in the call.", fonts::plain(14), palette::current().text_muted);
    else if (camera::is_testing(app) ? button(ui, "Stop Testing", {.kind = ButtonKind::Neutral}).clicked()
                                     : button(ui, "Test Video").clicked())
      app.later(camera::is_testing(app) ? camera::stop_camera_test : camera::start_camera);
    if (button(ui, "Refresh Cameras", {.kind = ButtonKind::Neutral}).clicked()) app.later(camera::refresh_camera_list);
  });
}

// The camera's picture, turned round as in a mirror.
void draw_test_picture(App& app, Ui& ui) {
  constexpr float WIDEST = 480;
  const auto picture = camera::update_test_preview(app);
  const float width = std::min(WIDEST, ui.available_width());
  // Height by width. Until the first picture comes, 16:9 holds the place: 480 wide gives 270 high.
  // A picture of 640 by 480 then gives 360.
  const float shape = picture ? picture->size.y / picture->size.x : 9.f / 16;
  const Rect rect = ui.allocate({width, width * shape}).rect;
  ui.painter().rect(rect, CornerRadii::same(8), palette::black(255));
  if (picture)
    ui.painter().image(picture->key, rect, {{1, 0}, {0, 1}}, palette::WHITE, CornerRadii::same(8));
  else
    ui.painter().text(rect.center(), CENTER, i18n::translate("Starting your camera…"), fonts::plain(14), palette::GREY);
}

}

void draw_camera_choice(App& app, Ui& ui) {
  // std::exchange raises the flag and returns its old value, so drawing again doesn't ask again
  // for as long as this state lives.
  if (!std::exchange(settings_frame::state<CameraSection>(app).has_listed, true))
    app.later(camera::refresh_camera_list);
  draw_select(app, ui);
  ui.space(12);
  camera_test_row(app, ui);
  ui.space(12);
  // A running test hides the error, which is shown only once no test runs.
  if (camera::is_testing(app))
    draw_test_picture(app, ui);
  else if (const auto& error = camera::test_error(app))
    error_line(ui, *error);
  ui.space(16);
}

}
