#include "ui/embeds/web_player.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/motion.h"

namespace ui::embeds {
namespace {

// Two lines and a button, which fit into the lowest music player.
void draw_failure(App& app, Ui& ui, const Response& box, const std::string& why) {
  constexpr float MARGIN = 16, TEXT = 34;
  const Vec2 center = box.rect.center();
  const Rect text{{box.rect.min.x + MARGIN, center.y - TEXT}, {box.rect.max.x - MARGIN, center.y}};
  ui.child({.rect = text, .layout = Layout::column()}, [&](Ui& ui) {
    label(ui, i18n::translate_format("Couldn't open the player: {e}", {{"e", why}}), fonts::plain(13), palette::WHITE);
  });
  const Rect button = Rect::around(center + Vec2{0, 20}, {140, 32});
  if (button_at(ui, button, box.id.with("player_again"), "Try Again", {.kind = ButtonKind::Neutral}).clicked())
    app.later(web::play_again);
}

}

bool draw_web_player(App& app, Ui& ui, const Response& box, web::EmbedKey embed) {
  if (!web::has_player(app, embed)) return false;
  if (const std::string& why = web::player_failure(app); !why.empty())
    draw_failure(app, ui, box, why);
  else
    web::place_player(app, web::slot_at(ui, box.rect));
  return true;
}

void draw_leave_note(App& app, Context& ctx) {
  const auto host = web::leave_note(app);
  if (!host) return;
  constexpr float HEIGHT = 36, GAP = 24;
  const Area strip{.id = Id::of("leave_note"), .order = Order::Foreground, .pos = Vec2{}, .interactable = false};
  const Response area = strip.show(ctx, [&](Ui& ui) {
    const Response all = ui.allocate({ctx.screen_rect().width(), HEIGHT});
    ui.painter().rect(all.rect, {}, palette::black(255));
    const Rect way_out = ui.painter().text(all.rect.center(), CENTER, i18n::translate("Esc to exit full screen"),
                                           fonts::medium(14), palette::WHITE);
    // A long host name is cut at its beginning, since its end says whose it is.
    ui.painter().text({way_out.min.x - GAP, all.rect.center().y}, RIGHT_CENTER, *host, fonts::medium(14),
                      palette::WHITE);
  });
  motion::request(ctx, area.layer, {motion::Kind::Off});
}

}
