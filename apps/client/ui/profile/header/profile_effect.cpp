#include "ui/profile/header/profile_effect.h"

#include <algorithm>
#include <cmath>

#include "app/requests.h"
#include "local/prefs/applied.h"
#include "media/image_addresses.h"
#include "media/video/animation_loader.h"
#include "text/i18n.h"

namespace ui::profile {
namespace {

using json::Value;

struct Layer {
  std::string picture;
  double start = 0, duration = 0, pause = 0;  // milliseconds
  bool repeats = false;
  int64_t height = 0;  // the lowest is painted first
  Vec2 offset;
};

struct Effect {
  std::vector<Layer> layers;
  std::string still;
  bool is_still_in_background = false;
};

double number(const Value& value) {
  return value.number().value_or(0);
}

Layer read_layer(const Value& record) {
  const double height = number(record["zIndex"]);
  return {.picture = std::string(record["src"].text()),
          .start = number(record["start"]),
          .duration = number(record["duration"]),
          .pause = number(record["loopDelay"]),
          .repeats = record["loop"].truth(),
          .height = height == std::trunc(height) ? int64_t(height) : 0,
          .offset = {float(number(record["position"]["x"])), float(number(record["position"]["y"]))}};
}

// Of a shop's product: its first part that has effects.
bool read(json::Reader& reader, Effect& effect) {
  const Value product = reader.value();
  for (const Value& item : product["items"].items()) {
    if (item["effects"].kind() != json::Kind::List) continue;
    effect.still = item["reducedMotionSrc"].text();
    effect.is_still_in_background = item["animationType"].whole() == 1;
    for (const Value& record : item["effects"].items())
      if (Layer layer = read_layer(record); !layer.picture.empty()) effect.layers.push_back(std::move(layer));
    std::ranges::stable_sort(effect.layers, {}, &Layer::height);
    break;
  }
  return !reader.failed();
}

std::optional<Snowflake> effect_of(const UserProfile* profile) {
  if (!profile) return {};
  for (const auto* meta : {&profile->guild_member_profile, &profile->user_profile})
    if (*meta && (*meta)->profile_effect) {
      const ProfileEffectRef& effect = *(*meta)->profile_effect;
      const Snowflake id = effect.sku_id.value_or(effect.id);
      return id.value ? std::optional(id) : std::nullopt;
    }
  return {};
}

// When it began for whom, on one kind of card.
struct Clock {
  Snowflake effect, user;
  double since = 0;
};

struct Moment {
  std::optional<uint64_t> shown;  // milliseconds into the layer's animation; none: hidden now
  std::optional<double> changes;  // in so many milliseconds
};

Moment moment_of(const Layer& layer, double now) {
  const double since = now - layer.start;
  if (since < 0) return {.changes = -since};
  if (!layer.repeats) return since > layer.duration ? Moment{} : Moment{uint64_t(since), layer.duration - since};
  if (layer.pause <= 0) return {.shown = uint64_t(since)};
  const double period = layer.duration + layer.pause, within = std::fmod(since, period);
  return within > layer.duration ? Moment{{}, period - within} : Moment{uint64_t(within), layer.duration - within};
}

// As wide as the card, as high as the picture is then.
void paint(Ui& ui, const Rect& card, const std::string& address, Vec2 offset, Colour tint) {
  const TextureLoad load = ui.ctx().load_texture(address);
  const auto* picture = std::get_if<Texture>(&load);
  if (!picture) return;
  const float height = card.width() * picture->size.y / std::max(picture->size.x, 1.f);
  ui.painter_at(card.intersect(ui.clip_rect()))
      .image(picture->key, Rect::from_size(card.min + offset, {card.width(), height}), {{0, 0}, {1, 1}}, tint);
}

bool is_ready(Ui& ui, const Effect& effect, float width) {
  return std::ranges::all_of(effect.layers, [&](const Layer& layer) {
    return video::current_frame(ui.ctx(), media::profile_effect_uri(layer.picture, width), true, 0,
                                video::TimeMode::Once)
        .has_value();
  });
}

void play(Ui& ui, const Rect& card, const Effect& effect, double since, Colour tint) {
  constexpr double LEAD = 500;
  const float width = card.width() * ui.ctx().pixels_per_point();
  const double now = (ui.input().time - since) * 1000 - LEAD;
  std::optional<double> next;
  for (const Layer& layer : effect.layers) {
    const Moment moment = moment_of(layer, now);
    if (moment.changes) next = std::min(next.value_or(*moment.changes), *moment.changes);
    if (!moment.shown) continue;
    const auto mode = layer.repeats && layer.pause <= 0 ? video::TimeMode::Loop : video::TimeMode::Once;
    const auto frame =
        video::current_frame(ui.ctx(), media::profile_effect_uri(layer.picture, width), true, *moment.shown, mode);
    if (frame) paint(ui, card, *frame, layer.offset, tint);
  }
  if (next) ui.ctx().request_redraw_after((std::max(*next, 0.) + 1) / 1000);
}

}

void draw_profile_effect(App& app, Ui& ui, const ShownPerson& shown, const Rect& card) {
  constexpr double FADE = 0.6;
  constexpr float FADES_BY = 0.65f;
  const auto id = effect_of(shown.profile);
  if (!id) return;
  const std::string sku = to_string(*id), locale(i18n::current_locale());
  const auto effect = app::load<Effect>(app, "effect:" + sku, "/collectibles-products/" + sku + "?locale=" + locale);
  if (!effect) return;

  const float covered =
      ui.ctx().animate_bool(Id::of("profile_effect_hover", shown.surface), ui.pointer_over(card), FADE);
  const Colour tint = palette::WHITE.scaled(1 - FADES_BY * covered);
  const bool is_focused = ui.input().focused, is_calm = prefs::applied().reduces_motion();
  if (is_calm || !is_focused) {
    if (!effect->still.empty() && (is_calm || effect->is_still_in_background)) paint(ui, card, effect->still, {}, tint);
    return;
  }
  // It begins when all of it is there, and anew for somebody else.
  Clock& clock = ui.data().get_or_insert<Clock>(Id::of("profile_effect_clock", shown.surface));
  const bool ready = is_ready(ui, *effect, card.width() * ui.ctx().pixels_per_point());
  if (!ready || clock.effect != *id || clock.user != shown.id()) clock = {*id, shown.id(), ui.input().time};
  if (ready) play(ui, card, *effect, clock.since, tint);
}

}
