/*
 * Gives widgets and the application access to what the toolkit keeps from frame to frame. Nearly
 * all of it lives in one ContextState, to whose parts the methods pass their calls on: input,
 * focus, popup, layers, animations and output. A new zoom or style that comes in the middle of a
 * pass is put aside, so that one pass is drawn with the same values throughout. Commands and
 * output are collected in the state. Questions about widgets are answered from the records of the
 * pass before.
 */
#include "toolkit/context.h"

#include <algorithm>
#include <cassert>
#include <sstream>

#include "toolkit/inside.h"

namespace toolkit {

namespace {

constexpr size_t MANY_ANIMATIONS = 4096;
// Counted from the pass that last asked for the animation, and only looked at once there are more
// than MANY_ANIMATIONS.
constexpr uint64_t FORGOTTEN_AFTER_PASSES = 1000;

float value_at(const Animation& animation, double time, double seconds) {
  const float target = animation.target ? 1 : 0;
  const double moved = seconds > 0 ? (time - animation.since) / seconds : 1;
  return animation.from < target ? std::min(target, float(animation.from + moved))
                                 : std::max(target, float(animation.from - moved));
}

}

Context::Context() : state_(std::make_shared<ContextState>()) {}

// A const Context still gives state that can be changed.
ContextState& state_of(const Context& ctx) {
  return *ctx.state_;
}

void Context::on_redraw_request(std::function<void(double delay)> wake) {
  state_->redraws.on_outside_request(std::move(wake));
}

bool Context::wants_keyboard() const {
  return focused().has_value();
}

bool Context::wants_pointer() const {
  return uses_pointer() || state_->pointer.meets_anything();
}

bool Context::uses_pointer() const {
  return state_->pointer.is_used();
}

void Context::request_redraw(std::source_location cause) const {
  state_->redraws.ask(0, cause);
}

void Context::request_redraw_after(double seconds, std::source_location cause) const {
  state_->redraws.ask(seconds, cause);
}

// The caller goes on using the reference after this has returned, so input and data may only be
// asked for on the interface thread.
InputState& Context::input() {
  assert(state_->on_interface_thread());
  return state_->input;
}

Store& Context::data() {
  assert(state_->on_interface_thread());
  return state_->store;
}

PlatformOutput& Context::output() {
  return state_->output;
}

uint64_t Context::frame_nr() const {
  return state_->pass;
}

const std::vector<std::source_location>& Context::redraw_causes() const {
  return state_->redraws.causes();
}

Rect Context::screen_rect() const {
  return state_->input.screen_rect;
}

float Context::pixels_per_point() const {
  return state_->native_pixels_per_point * state_->zoom;
}

float Context::zoom() const {
  return state_->zoom;
}

void Context::set_zoom(float zoom) {
  // Limited to between 0.2 and 5, so 7 becomes 5. During a pass `zoom` keeps the old value, so
  // that what is already laid out fits the rest.
  state_->next_zoom = std::clamp(zoom, 0.2f, 5.f);
  if (!state_->in_pass) state_->zoom = state_->next_zoom;
}

float Context::line_speed() const {
  return state_->line_speed;
}

void Context::set_line_speed(float points) {
  state_->line_speed = points;
}

const Style& Context::style() const {
  return *state_->style;
}

// During a pass the present style stays, along with the references that style() has given out.
void Context::set_style(Style style) {
  if (state_->in_pass)
    state_->next_style = std::move(style);
  else
    state_->style = std::make_shared<Style>(std::move(style));
}

void Context::set_fonts(drawcore::text::FontCatalog catalog) {
  state_->catalog = std::move(catalog);
  state_->has_new_catalog = true;
  // During a pass the present fonts stay in use, and has_new_catalog tells that others are
  // waiting.
  if (!state_->in_pass) state_->fonts.reset();
}

drawcore::text::fonts::Fonts& Context::fonts() {
  return state_->font_system();
}

float Context::row_height(const FontSpec& font) {
  return fonts().row_height(font);
}

float Context::glyph_width(const FontSpec& font, char32_t character) {
  return fonts().glyph_width(font, character);
}

void Context::open_url(std::string url) {
  state_->output.open_url = OpenUrl{std::move(url)};
}

void Context::copy_text(std::string text) {
  state_->output.copied_text = std::move(text);
}

void Context::set_cursor(CursorShape shape) {
  state_->output.cursor = shape;
}

void Context::send(WindowCommand command) {
  // While the window is moved, the window manager has the pointer, so the release is never reported here.
  if (command.kind == WindowCommand::StartDrag || command.kind == WindowCommand::BeginResize)
    state_->pointer.forget_presses();
  state_->commands.push_back(std::move(command));
}

std::optional<Id> Context::focused() const {
  const Id id = state_->focus.id();
  return id.value ? std::optional(id) : std::nullopt;
}

bool Context::has_focus(Id id) const {
  // Stricter than focused(), which still names an id whose focus has gone. The id 0 stands for no
  // widget and never has the focus.
  return id.value && state_->focus.id() == id && !state_->focus.has_gone();
}

void Context::request_focus(Id id) {
  state_->focus.set(id);
}

void Context::surrender_focus(Id id) {
  // Only the one that has the focus can end it, so a late call can't take it from another widget.
  if (has_focus(id)) state_->focus.end();
}

bool Context::popup_open(Id id) const {
  if (!id.value || state_->popup.id != id) return false;
  // Asking isn't without effect: it marks the popup as having an owner, which open_popup leaves
  // unset.
  state_->popup = {.id = id, .has_owner = true};
  return true;
}

bool Context::any_popup_open() const {
  return state_->popup.id.value;
}

void Context::open_popup(Id id) {
  // Only for a popup that isn't open yet. An empty id closes the present one, as toggle_popup does
  // with the popup that is already open.
  if (id.value && id != state_->popup.id) state_->pointer.note_popout();
  state_->popup = {.id = id};
}

void Context::toggle_popup(Id id) {
  open_popup(state_->popup.id == id ? Id{} : id);
}

void Context::close_popup() {
  state_->popup = {};
}

std::optional<Response> Context::last_response(Id id) const {
  // From the last pass, so a widget that wasn't in it has no answer.
  const WidgetRecord* record = state_->before.find(id);
  return record ? std::optional(state_->answer(*record)) : std::nullopt;
}

float Context::animate_bool(Id id, bool target, std::optional<double> seconds) {
  auto& animations = state_->animations;
  if (animations.size() > MANY_ANIMATIONS)
    std::erase_if(animations,
                  [this](const auto& each) { return each.second.asked + FORGOTTEN_AFTER_PASSES < frame_nr(); });

  const double time = state_->input.time;
  const double duration = seconds.value_or(state_->style->animation_time);
  // At the first call it starts at its target, so nothing moves when a widget appears. The same
  // happens to one that was forgotten.
  const auto [entry, is_new] = animations.try_emplace(id.value, Animation{target ? 1.f : 0.f, target, time});
  Animation& animation = entry->second;
  animation.asked = frame_nr();
  // Turned round halfway, it goes on from where it is. At 0.75 on the way to 1 it starts from 0.75
  // towards 0, and takes three quarters of the duration.
  if (animation.target != target) animation = {value_at(animation, time, duration), target, time, frame_nr()};
  const float value = value_at(animation, time, duration);
  // The comparison can be exact, since value_at ends on the target itself. Until then each call
  // asks for another frame.
  if (value != float(target)) request_redraw();
  return value;
}

std::vector<LayerId> Context::layer_order() const {
  std::vector<LayerId> ids;
  for (const Layer* layer : state_->layers.in_paint_order()) ids.push_back(layer->id);
  return ids;
}

bool Context::layer_visible(LayerId id, bool this_pass, bool last_pass) const {
  const Layer* layer = state_->layers.find(id);
  return layer && ((this_pass && layer->shown) || (last_pass && layer->shown_before));
}

std::optional<Rect> Context::area_rect(Id id) const {
  return state_->layers.area_rect(id);
}

std::optional<LayerId> Context::layer_at(Vec2 pos) const {
  const LayerId layer = state_->layers.touched_at(pos);
  // The panel layer can also be the answer for a place outside the window, where there is nothing.
  // Other layers count wherever they are.
  return layer != PANEL_LAYER || screen_rect().contains(pos) ? std::optional(layer) : std::nullopt;
}

void Context::move_to_top(LayerId id) {
  state_->layers.raise(id);
}

void Context::set_sublayer(LayerId parent, LayerId child) {
  state_->layers.put_above(parent, child);
}

Painter Context::painter(LayerId layer, Rect clip) {
  return Painter(*state_, layer, clip);
}

std::vector<drawcore::ClipShape>& Context::paint_list(LayerId id) {
  return state_->layers.at(id).shapes;
}

std::string Context::save_memory() const {
  std::ostringstream text;
  // One line for each window: its id, then the left, top, right and bottom edge. load_memory reads
  // them in the same order.
  for (const auto& [id, rect] : state_->windows)
    text << id.value << ' ' << rect.min.x << ' ' << rect.min.y << ' ' << rect.max.x << ' ' << rect.max.y << '\n';
  return text.str();
}

void Context::load_memory(std::string_view saved) {
  std::istringstream text{std::string(saved)};
  Id id;
  Rect rect;
  // Reading stops at the first thing that isn't a number, and what came before it stays loaded. A
  // rectangle without a positive size is skipped, and windows that the text doesn't name keep
  // theirs.
  while (text >> id.value >> rect.min.x >> rect.min.y >> rect.max.x >> rect.max.y)
    if (rect.positive()) state_->windows[id] = rect;
}

}
