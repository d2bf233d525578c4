#include <algorithm>
#include <cmath>

#include "toolkit/inside.h"

// Runs a frame: takes the input, draws in one or two passes, and returns shapes and requests.
namespace toolkit {

namespace {

constexpr float SMALLEST_SCALE = 0.1f;
constexpr float LARGEST_SCALE = 50;

drawcore::AlphaImage white_texel() {
  return {.width = 1, .height = 1, .texels = {255}};
}

// What has the keyboard and what is in front, in the last picture. Notices and tooltips above the rest get no keys.
HeldKeys::Place place_of_keys(ContextState& state) {
  const auto front =
      std::ranges::find(state.now.areas, Order::Foreground, [](const auto& area) { return area.first.order; });
  const WidgetRecord* focused = state.now.find(state.focus.id());
  return {focused ? focused->id : Id{}, front == state.now.areas.end() ? Id{} : front->first.id,
          focused && focused->must_be_seen};
}

}

ContextState::ContextState()
    : style(std::make_shared<Style>()),
      catalog(drawcore::text::FontCatalog::built_in()),
      textures(std::make_shared<drawcore::LockedTextures>()) {
  // Must be the first texture, since the painter knows the glyph atlas by number 0.
  atlas = textures->registry.allocate("glyph atlas", white_texel(), {});
  input.screen_rect = Rect::from_size({}, {1280, 800});
}

void ContextState::begin_frame(RawInput& raw) {
  const double last_time = input.time;
  input.time = std::max(raw.time.value_or(last_time + raw.predicted_dt), last_time);
  input.dt = input.time > last_time ? float(input.time - last_time) : raw.predicted_dt;
  if (raw.screen_rect && raw.screen_rect->positive()) input.screen_rect = *raw.screen_rect;
  input.window = std::move(raw.window);
  input.hovered_files = std::move(raw.hovered_files);
  input.scroll_delta = {};
  input.modifiers = raw.modifiers;
  input.focused = raw.focused;
  input.events = std::move(raw.events);
  if (!input.events.empty()) touched_at = input.time;
  held_keys.follow(input, place_of_keys(*this), pointer.sight());
  if (!std::exchange(held_words.wait, false)) {
    auto words = std::exchange(held_words.events, {});
    input.events.insert(input.events.begin(), words.begin(), words.end());
  }
  if (raw.max_texture_side) max_texture_side = *raw.max_texture_side;
  if (const auto scale = input.window.native_pixels_per_point; scale && std::isfinite(*scale))
    native_pixels_per_point = std::clamp(*scale, SMALLEST_SCALE, LARGEST_SCALE);

  if (std::exchange(has_new_catalog, false)) fonts.reset();
  font_system().begin_frame(native_pixels_per_point * zoom, uint32_t(max_texture_side));
  redraws.begin_frame(input.time);
  output = {.had_events = !input.events.empty()};
  commands.clear();
}

void ContextState::begin_pass() {
  ++pass;
  in_pass = true;
  discard_reason = nullptr;
  if (second_pass)
    std::swap(picture_before, before);
  else
    picture_before.clear();
  std::swap(before, now);
  now.clear();
  layers.begin_pass(pass);
  moving = {};
  if (next_style) style = std::make_shared<Style>(*std::exchange(next_style, {}));
  panel_room = input.screen_rect;
  last_panels.reset();
  scroll_target = {};
  scroll_by = {};
  output.cursor = CursorShape::Default;
  output.ime.reset();
  output.widgets.clear();
  next_words = {};
  called_radios = {};
  list_spoken();
}

void ContextState::end_pass() {
  const bool is_last = !discard_reason;
  focus.end_pass(is_last);
  if (!held_words.events.empty() && !held_words.wait) redraws.ask(0);
  now.areas = layers.in_reach();
  if (is_last) {
    for (const auto& loader : loaders.bytes) loader->end_pass();
    for (const auto& loader : loaders.images) loader->end_pass();
    for (const auto& loader : loaders.textures) loader->end_pass();
    if (popup.has_owner && ++popup.frames_missing > 2) popup = {};
  }
  in_pass = false;
}

FrameOutput ContextState::end_frame() {
  FrameOutput frame;
  frame.pixels_per_point = native_pixels_per_point * zoom;
  frame.shapes = layers.take_shapes();
  place_moving_shapes();
  auto glyphs = font_system().take_font_image_delta();
  {
    const std::lock_guard lock(textures->mutex);
    if (glyphs) textures->registry.upload(atlas, std::move(*glyphs));
    frame.textures = textures->registry.take_delta();
  }
  frame.commands = std::move(commands);

  // From now on the window uses the new scale.
  if (std::exchange(zoom, next_zoom) != next_zoom) redraws.ask(0);
  frame.redraw_after = redraws.end_frame();
  if (output.had_events) frame.redraw_after = 0;  // widgets respond by their rectangles of the last pass
  frame.platform = std::move(output);
  return frame;
}

FrameOutput Context::run_frame(RawInput raw, FunctionRef<void(Context&)> draw) {
  ContextState& state = *state_;
  state.context = this;
  state.interface_thread = std::this_thread::get_id();
  state.begin_frame(raw);

  state.second_pass = false;
  state.begin_pass();
  state.focus.follow_user();
  state.pointer.take_events();
  state.focus.end_lost_words();
  state.focus.take_row_keys();
  draw(*this);
  state.end_pass();
  if (state.discard_reason) {
    state.second_pass = true;
    state.begin_pass();
    state.input.events.clear();
    state.input.scroll_delta = {};
    state.pointer.repeat_without_events();
    draw(*this);
    state.end_pass();
  }
  state.pointer.end_frame(place_of_keys(state));
  return state.end_frame();
}

void Context::request_discard(const char* reason) {
  if (!state_->in_pass || state_->second_pass)
    request_redraw();
  else if (!state_->discard_reason)
    state_->discard_reason = reason;
}

bool Context::will_discard() const {
  return state_->discard_reason;
}

}
