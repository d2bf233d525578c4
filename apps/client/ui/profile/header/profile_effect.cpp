/*
 * Plays the layered animation that somebody wears over their profile. draw_profile_effect finds
 * the effect, loads its description and decides between a still picture and the animation. A clock
 * kept in the ui data for each surface holds the start time, and play turns the time since then
 * into a frame for each layer with moment_of. The clock starts only once every layer has its first
 * frame, so the layers begin together.
 */
#include "ui/profile/header/profile_effect.h"

#include <algorithm>
#include <cmath>

#include "app/pages.h"
#include "discord/routes/profiles.h"
#include "local/prefs/applied.h"
#include "media/image_addresses.h"
#include "media/video/animation_loader.h"
#include "text/i18n.h"
#include "toolkit/movement.h"

namespace ui::profile {
namespace {

std::optional<Snowflake> effect_of(const UserProfile* profile) {
  if (!profile) return {};
  for (const auto* meta : {&profile->guild_member_profile, &profile->user_profile})
    if (*meta && (*meta)->profile_effect) {
      const ProfileEffectRef& effect = *(*meta)->profile_effect;
      // The sku id is preferred over the plain id. A resulting id of zero means no effect, and the
      // general profile isn't tried after that.
      const Snowflake id = effect.sku_id.value_or(effect.id);
      return id.value ? std::optional(id) : std::nullopt;
    }
  return {};
}

// When an effect began to play, and over whose profile, on one kind of card.
struct Clock {
  Snowflake effect, user;
  double since = 0;
};

struct Moment {
  std::optional<uint64_t> shown;  // milliseconds into the layer's animation; none: hidden now
  std::optional<double> changes;  // in that many milliseconds
};

// Tells which point of a layer's animation is due and when its visibility next changes. With start
// 1000, duration 2000 and pause 500, a time of 4000 is 3000 after the start and 500 into the
// second round, so frame time 500 is shown for 1500 more. At 3200 the layer is in its pause and
// returns in 300.
Moment moment_of(const EffectLayer& layer, double now) {
  const double since = now - layer.start;
  if (since < 0) return {.changes = -since};
  // After a single run the result is empty, so the layer stays hidden and asks for no further
  // redraw.
  if (!layer.repeats) return since > layer.duration ? Moment{} : Moment{uint64_t(since), layer.duration - since};
  // Without a pause the time grows past the duration, and play selects the looping mode to go with
  // it.
  if (layer.pause <= 0) return {.shown = uint64_t(since)};
  const double period = layer.duration + layer.pause, within = std::fmod(since, period);
  return within > layer.duration ? Moment{{}, period - within} : Moment{uint64_t(within), layer.duration - within};
}

// The effect's picture is as wide as the card, in its own proportions.
void paint(Ui& ui, const Rect& card, const std::string& address, Vec2 offset, Colour tint) {
  const TextureLoad load = ui.ctx().load_texture(address);
  const auto* picture = std::get_if<Texture>(&load);
  if (!picture) return;
  // The lower bound of 1 avoids dividing by a texture width of zero.
  const float height = card.width() * picture->size.y / std::max(picture->size.x, 1.f);
  ui.painter_at(card.intersect(ui.clip_rect()))
      .image(picture->key, Rect::from_size(card.min + offset, {card.width(), height}), {{0, 0}, {1, 1}}, tint);
}

bool is_ready(Ui& ui, const ProfileEffect& effect, float width) {
  // Asks for the frame at 0 with the same address that play uses, so `width` must be in pixels
  // here too. An effect without layers counts as ready.
  return std::ranges::all_of(effect.layers, [&](const EffectLayer& layer) {
    return video::current_frame(ui.ctx(), media::profile_effect_uri(layer.picture, width), true, 0,
                                video::TimeMode::Once)
        .has_value();
  });
}

void play(Ui& ui, const Rect& card, const ProfileEffect& effect, double since, Colour tint) {
  constexpr double LEAD = 500;
  const float width = card.width() * ui.ctx().pixels_per_point();
  // Seconds become milliseconds, and the lead holds everything back by half a second: right after
  // the start the time is -500, and a layer that starts at 0 waits 500.
  const double now = (ui.input().time - since) * 1000 - LEAD;
  std::optional<double> next;
  for (const EffectLayer& layer : effect.layers) {
    const Moment moment = moment_of(layer, now);
    // The earliest change among all layers decides when to draw again, including layers that are
    // hidden now.
    if (moment.changes) next = std::min(next.value_or(*moment.changes), *moment.changes);
    if (!moment.shown) continue;
    const auto mode = layer.repeats && layer.pause <= 0 ? video::TimeMode::Loop : video::TimeMode::Once;
    const auto frame =
        video::current_frame(ui.ctx(), media::profile_effect_uri(layer.picture, width), true, *moment.shown, mode);
    if (frame) paint(ui, card, *frame, {layer.x, layer.y}, tint);
  }
  // One millisecond more makes the redraw fall after the change: 300 left gives 0.301 seconds.
  if (next) ui.ctx().request_redraw_after((std::max(*next, 0.) + 1) / 1000);
}

}

void draw_profile_effect(App& app, Ui& ui, const ShownPerson& shown, const Rect& card) {
  constexpr double FADE = 0.6;
  constexpr float FADES_BY = 0.65f;
  const auto id = effect_of(shown.profile);
  if (!id) return;
  const auto effect = app::load(app, routes::profile_effect(*id, i18n::current_locale()));
  if (!effect) return;

  const float covered =
      ui.ctx().animate_bool(Id::of("profile_effect_hover", shown.surface), ui.pointer_over(card), FADE);
  // Under the pointer the effect fades down to 0.35 of its strength, not to nothing.
  const Colour tint = palette::WHITE.scaled(1 - FADES_BY * covered);
  const bool is_calm = prefs::applied().reduces_motion();
  // With reduced motion the still picture is shown whenever there is one. In an unwatched window
  // it also needs the effect's own flag. The clock isn't touched here, so its time runs on until
  // the window is watched again.
  if (is_calm || !is_watched(ui.ctx())) {
    if (!effect->still.empty() && (is_calm || effect->is_still_in_background)) paint(ui, card, effect->still, {}, tint);
    return;
  }
  // An effect starts when all of its pictures are loaded, and again for another person.
  Clock& clock = ui.data().get_or_insert<Clock>(Id::of("profile_effect_clock", shown.surface));
  const bool ready = is_ready(ui, *effect, card.width() * ui.ctx().pixels_per_point());
  // While pictures are missing the start moves along with the current time. A new clock holds a
  // zero effect, which never equals the id found above, so it is set on first use as well.
  if (!ready || clock.effect != *id || clock.user != shown.id()) clock = {*id, shown.id(), ui.input().time};
  if (ready) play(ui, card, *effect, clock.since, tint);
}

}
