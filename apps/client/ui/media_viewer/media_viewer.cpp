/*
 * Shows one picture over the window in one of two ways, which the zoom in the app's state decides.
 * At zero it is a dialog with the fitted picture and its links; above zero it is a cover on which
 * the picture follows the pointer. Both look up the picture again in each frame and paint the
 * preview until it is loaded. A click on the fitted picture zooms in, a click or Escape on the
 * zoomed one goes back, and emptying the optional closes the viewer.
 */
#include "ui/media_viewer/media_viewer.h"

#include <algorithm>
#include <cmath>

#include "app/messages/picture_copy.h"
#include "app/toasts.h"
#include "media/image_addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/motion.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"
#include "web/embed_view.h"

namespace ui::media_viewer {
namespace {

constexpr uint8_t BACKDROP = 220;
// The lower limit is above zero, so the wheel alone can't lead back to the fitted picture.
constexpr float LEAST_ZOOM = 1.25f, MOST_ZOOM = 12;

struct Viewer {
  std::optional<Shown> shown;
  float zoom = 0;  // 0: fitted into the window
};

struct Picture {
  std::string address;
  Vec2 fitted;  // no side: its size isn't known yet
  float scale = 1;
  bool ready = false, failed = false;
};

std::string current_address(const Shown& shown) {
  return media::moving_frame(shown.video).value_or(media::still_image_url(shown.address));
}

// The size comes from the texture once it is loaded, and from the caller before that. If neither
// has a side of at least 1, `fitted` stays empty. In a window of 1280 x 800 the room is 1100.8 x
// 640, so a picture of 4000 x 3000 gets the scale 640 / 3000 = 0.213 and is shown as 853 x 640.
// The limit of 1 keeps small pictures from being enlarged.
Picture picture_of(Context& ctx, const Shown& shown) {
  Picture picture{.address = current_address(shown)};
  const TextureLoad load = ctx.load_texture(picture.address);
  const auto* texture = std::get_if<Texture>(&load);
  picture.ready = texture;
  picture.failed = std::holds_alternative<LoadFailed>(load);
  const Vec2 size = texture ? texture->size : shown.size;
  if (size.x < 1 || size.y < 1) return picture;
  const Vec2 room = ctx.screen_rect().size() * Vec2{0.86f, 0.8f};
  picture.scale = std::min({room.x / size.x, room.y / size.y, 1.f});
  picture.fitted = size * picture.scale;
  return picture;
}

const std::string& original_of(const Shown& shown) {
  return shown.original.empty() ? shown.address : shown.original;
}

struct Link {
  const char* caption;
  void (*follow)(App&, Ui&, const Shown&);
};
constexpr Link LINKS[] = {
    {"Open in Browser", [](App&, Ui& ui, const Shown& shown) { ui.ctx().open_url(shown.link); }},
    {"Copy Link",
     [](App& app, Ui& ui, const Shown& shown) {
       ui.ctx().copy_text(shown.link);
       app.later([](App& app) { app::toast(app, "Link copied."); });
     }},
    {"Copy Image",
     [](App& app, Ui&, const Shown& shown) {
       // The address is copied into the function, which runs later, when `shown` may hold another
       // picture or none.
       app.later([address = original_of(shown)](App& app) { app::copy_picture(app, address); });
     }},
};
constexpr float BETWEEN_LINKS = 16;

// Leaves out the first entry if the link is no web address. "Open in Browser" must therefore stay
// first in the table.
std::span<const Link> links_of(const Shown& shown) {
  return std::span(LINKS).subspan(shown.link.starts_with("http") ? 0 : 1);
}

float links_width(Ui& ui, const Shown& shown) {
  // Starts one gap below zero, because there is one gap fewer than there are links. Font and gap
  // must be the same as in draw_links, or the width won't fit the row.
  float width = -BETWEEN_LINKS;
  for (const Link& link : links_of(shown))
    width += BETWEEN_LINKS + text_width(ui, i18n::translate(link.caption), fonts::medium(14));
  return width;
}

void draw_links(App& app, Ui& ui, const Shown& shown) {
  ui.space(8);
  ui.row([&](Ui& ui) {
    ui.spacing().x = BETWEEN_LINKS;
    for (const Link& link : links_of(shown))
      if (inline_link(ui, link.caption, fonts::medium(14), palette::WHITE.scaled(0.75f)).clicked())
        link.follow(app, ui, shown);
  });
}

// Shows the small picture while the large one loads. It is requested in the smallest size, so that the copy that is
// loaded already will do.
void paint_preview(Ui& ui, const Rect& rect, const std::string& address, bool is_all) {
  // Without an address nothing is requested, and the function ends before the spinner too.
  const TextureLoad load = address.empty() ? NotSupported{} : ui.ctx().load_texture(address, {.pixels = Vec2{1, 1}});
  const auto* texture = std::get_if<Texture>(&load);
  if (!texture) return;
  Image{.texture = texture->key, .corners = CornerRadii::same(6)}.paint(ui, rect);
  // The caller passes `is_all` when the large picture has failed. Nothing more will come then, so
  // no spinner promises it.
  if (!is_all) paint_spinner(ui, Rect::around(rect.center(), {32, 32}));
}

void zoom_in(Context& ctx, Viewer& viewer) {
  Shown& shown = *viewer.shown;
  // Moves each address one step down: the original becomes the address, and the copy shown until
  // now becomes the preview. `original` is empty afterwards, so zooming in a second time changes
  // nothing here.
  if (!shown.original.empty()) shown.preview = std::exchange(shown.address, std::exchange(shown.original, {}));
  // The inverse of the scale shows the picture in its own size: a scale of 0.25 gives a zoom of 4.
  // A scale of 1 is raised to 2, so that a click has a visible effect, and 0.1 is held at 6.
  viewer.zoom = std::clamp(1 / picture_of(ctx, shown).scale, 2.f, 6.f);
}

void draw_fitted(App& app, Context& ctx, Viewer& viewer) {
  const Picture picture = picture_of(ctx, *viewer.shown);
  const popout::Popout frame{.id = "media_viewer", .side = popout::Side::Centre, .frame = Frame{}, .dim = BACKDROP};
  const bool open = popout::show(ctx, frame, [&](Ui& ui) {
    name_layer(ui, WidgetDetails::Dialog, i18n::translate("Image"));
    ui.style().visuals.noninteractive.foreground.colour = palette::WHITE;  // the spinners, on black in every theme
    // As long as no size is known, this area holds the place for the spinner or the preview.
    const Vec2 size = picture.fitted.x > 0 ? picture.fitted : Vec2{200, 180};
    const Image image{.uri = picture.address,
                      .size = size,
                      .corners = CornerRadii::same(6),
                      .spinner = true,
                      .sense = Sense::clicks()};
    Response shown;
    // A narrow picture would leave too little width for the links. The column is then as wide as
    // they are, with the picture centred in it.
    const float width = std::max(size.x, links_width(ui, *viewer.shown));
    ui.sized({width, size.y}, Layout::column(Align::Center), [&](Ui& ui) { shown = image.show(ui); });
    shown.describe(WidgetNode::Image, viewer.shown->link);
    speak_as(ctx, shown, viewer.shown->description);
    if (!picture.ready) paint_preview(ui, shown.rect, viewer.shown->preview, picture.failed);
    if (picture.ready && shown.cursor(CursorShape::ZoomIn).clicked()) zoom_in(ctx, viewer);
    draw_links(app, ui, *viewer.shown);
  });
  // Only after the contents are drawn, since they read the picture through this optional.
  if (!open) viewer.shown.reset();
}

// The zoomed picture pans with the pointer: at the window's edge the picture's edge shows.
float edge(float window, float picture, float pointer) {
  // With a window of 1000, a picture of 600 is centred at 200. One of 3000 starts at 0, -1000 or
  // -2000 when the pointer is at 0, 500 or 1000.
  return picture <= window ? (window - picture) / 2 : (window - picture) * std::clamp(pointer / window, 0.f, 1.f);
}

void draw_zoomed(Context& ctx, Viewer& viewer) {
  const Id id = Id::of("media_zoom");
  const open_layers::Turn turn = open_layers::enter(ctx, id, open_layers::Kind::Cover);
  const Rect screen = ctx.screen_rect();
  const Picture picture = picture_of(ctx, *viewer.shown);
  const Response area = Area{.id = id, .order = Order::Foreground, .pos = screen.min}.show(ctx, [&](Ui& ui) {
    const Response all = ui.allocate(screen.size(), {.click = true, .drag = true});  // a finger pans
    ui.painter().rect(screen, {}, palette::black(BACKDROP));
    if (const float wheel = ui.input().scroll_delta.y; wheel != 0)
      viewer.zoom = std::clamp(viewer.zoom * std::exp(0.12f * wheel / ctx.line_speed()), LEAST_ZOOM, MOST_ZOOM);
    const Vec2 size = picture.fitted * viewer.zoom;
    // If the pointer has no position, the middle of the picture shows.
    const Vec2 pointer = ui.input().pointer.latest_pos.value_or(screen.center()) - screen.min;
    const Vec2 corner{edge(screen.width(), size.x, pointer.x), edge(screen.height(), size.y, pointer.y)};
    const Rect place = Rect::from_size(screen.min + corner, size);
    if (picture.ready)
      Image{.uri = picture.address}.paint(ui, place);
    else
      paint_preview(ui, place, viewer.shown->preview, picture.failed);
    // This goes back to the fitted picture in the next frame; it doesn't close the viewer.
    if (all.cursor(CursorShape::ZoomOut).clicked() || open_layers::closed_by_escape(ctx, turn)) viewer.zoom = 0;
  });
  motion::request(ctx, area.layer, {motion::Kind::Off});
  // When another layer takes its place, the whole viewer closes, not just the zoom.
  if (turn.makes_way) viewer.shown.reset();
}

}

void open(App& app, Shown shown) {
  web::stop_player(app);
  // Replaces the whole state, so a new picture starts fitted, whatever the zoom of the last one
  // was.
  app.state<Viewer>() = {std::move(shown)};
}

void draw(App& app, Context& ctx) {
  auto& viewer = app.state<Viewer>();
  if (!viewer.shown) return;
  if (viewer.zoom > 0)
    draw_zoomed(ctx, viewer);
  else
    draw_fitted(app, ctx, viewer);
}

}
