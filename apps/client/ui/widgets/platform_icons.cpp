#include "ui/widgets/platform_icons.h"

#include "style/palette.h"
#include "text/i18n.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/tooltips.h"

namespace ui {

namespace {

constexpr float ICON = 12, GAP = 3;

float width_of(size_t count) {
  return count == 0 ? 0 : float(count) * (ICON + GAP) - GAP;
}

void paint_desktop(Painter& painter, Vec2 c, LineStyle line) {
  painter.rect({c + Vec2{-5, -4.7f}, c + Vec2{5, 2.3f}}, CornerRadii::same(1.5f), {}, line);
  painter.segment(c + Vec2{0, 2.3f}, c + Vec2{0, 4.3f}, line);
  painter.segment(c + Vec2{-2.8f, 4.3f}, c + Vec2{2.8f, 4.3f}, line);
}

void paint_phone(Painter& painter, Vec2 c, LineStyle line) {
  painter.rect(Rect::around(c, {6.5f, 10.5f}), CornerRadii::same(1.5f), {}, line);
  painter.circle(c + Vec2{0, 3.45f}, 0.75f, line.colour);
}

void paint_globe(Painter& painter, Vec2 c, LineStyle line) {
  painter.circle(c, 4.8f, {}, line);
  painter.segment(c - Vec2{4.8f, 0}, c + Vec2{4.8f, 0}, line);
  painter.segment(c - Vec2{0, 4.8f}, c + Vec2{0, 4.8f}, line);
}

void paint_gamepad(Painter& painter, Vec2 c, LineStyle line) {
  painter.rect(Rect::around(c, {10.5f, 6.5f}), CornerRadii::same(2.5f), {}, line);
  painter.circle(c + Vec2{-2.3f, 0}, 0.85f, line.colour);
  painter.circle(c + Vec2{2.3f, -0.7f}, 0.7f, line.colour);
  painter.circle(c + Vec2{2.3f, 0.9f}, 0.7f, line.colour);
}

void paint_device_icon(Painter& painter, const Rect& box, Device device, Colour colour) {
  constexpr void (*PAINTERS[])(Painter&, Vec2, LineStyle) = {paint_desktop, paint_phone, paint_globe, paint_gamepad};
  PAINTERS[size_t(device)](painter, box.center(), {1.3f, colour});
}

}

std::vector<ClientPlatform> client_platforms(const ClientStatus& status) {
  std::vector<ClientPlatform> platforms;
  const ClientPlatform all[] = {{Device::Desktop, i18n::translate("Desktop"), status.desktop},
                                {Device::Mobile, i18n::translate("Mobile"), status.mobile},
                                {Device::Web, i18n::translate("Web"), status.web},
                                {Device::Console, i18n::translate("Console"), status.embedded}};
  for (const ClientPlatform& platform : all)
    if (!platform.status.empty() && platform.status != "offline") platforms.push_back(platform);
  return platforms;
}

float paint_platforms(Ui& ui, Vec2 at, const ClientStatus& status, bool coloured) {
  const std::vector<ClientPlatform> platforms = client_platforms(status);
  const float width = width_of(platforms.size());
  if (platforms.empty()) return 0;
  std::string names;
  float x = at.x;
  for (const ClientPlatform& platform : platforms) {
    const Rect box = Rect::from_size({x, at.y - ICON / 2}, {ICON, ICON});
    paint_device_icon(ui.painter(), box, platform.device,
                      coloured ? status_colour(platform.status) : palette::current().text_muted);
    names += (names.empty() ? "" : " · ") + std::string(platform.name);
    x += ICON + GAP;
  }
  const Rect all = Rect::from_size({at.x, at.y - ICON / 2}, {width, ICON});
  tooltip(ui.interact(all, ui.id().with("platforms", at.x, at.y), Sense::hover()), names);
  return width;
}

void platforms(Ui& ui, const ClientStatus& status, bool coloured) {
  const float width = width_of(client_platforms(status).size());
  if (width <= 0) return;
  const Rect rect = ui.allocate({width, ICON}).rect;
  paint_platforms(ui, {rect.min.x, rect.center().y}, status, coloured);
}

}
