#include "ui/widgets/open_layers.h"

#include <algorithm>
#include <vector>

#include "style/palette.h"
#include "toolkit/covering.h"
#include "toolkit/hand.h"
#include "toolkit/keyboard.h"
#include "ui/widgets/input_queries.h"

namespace ui::open_layers {

namespace {

struct OpenLayer {
  Id id;
  Kind kind;
  uint64_t opened = 0, seen = 0;
  bool is_typed_in = false;
  bool is_answered = false;    // the user has closed or sent it since they last typed in it
  bool is_escaped = false;     // Escape was pressed: drawn for the last time, unless the caller keeps it open
  std::vector<Rect> inside{};  // of this pass
};

struct OpenLayers {
  std::vector<OpenLayer> stack;  // in the order of opening
  uint64_t last_press = 0;       // the pass in which the mouse was last pressed
  bool press_taken = false;
  uint64_t last_words = 0;     // the last pass in which a dialog held typed text
  std::vector<Id> unanswered;  // dialogs that disappeared with what was typed in them
};

// The stack of layers. Those that weren't drawn in the last pass count as closed.
OpenLayers& current(Context& ctx) {
  auto& layers = ctx.data().get_or_insert<OpenLayers>(Id::of("open_layers"));
  const uint64_t pass = ctx.frame_nr();
  std::erase_if(layers.stack, [&](const OpenLayer& layer) {
    if (layer.seen + 1 >= pass) return false;
    if (layer.kind == Kind::Dialog && layer.is_typed_in && !layer.is_answered) layers.unanswered.push_back(layer.id);
    return true;
  });
  if (ctx.input().pointer.any_pressed() && layers.last_press != pass) {
    layers.last_press = pass;
    layers.press_taken = false;
  }
  return layers;
}

// A layer that closes itself requests the next frame, since perhaps nothing else does.
bool goes(Context& ctx, bool is_unwanted) {
  if (is_unwanted) ctx.request_redraw();
  return is_unwanted;
}

}

Turn enter(Context& ctx, Id id, Kind kind) {
  OpenLayers& layers = current(ctx);
  const uint64_t pass = ctx.frame_nr();
  auto layer = std::ranges::find(layers.stack, id, &OpenLayer::id);
  if (layer == layers.stack.end()) {
    layer = layers.stack.insert(layer, {id, kind, pass, pass, std::erase(layers.unanswered, id) > 0});
    popout_opens(ctx);
  }
  const LayerId area{Order::Foreground, id};
  trap_focus(ctx, area);
  // On a settings page the next field may be far away, so a cover doesn't pass words on to it.
  kind == Kind::Cover ? return_words(ctx, area) : pass_on_words(ctx, area);
  layer->seen = pass;
  layer->is_escaped = false;
  layer->inside.clear();
  const bool is_in_front = layers.stack.back().id == id;
  const InputState& input = ctx.input();
  if (is_in_front && is_typing(ctx) && has_typing(input)) {
    layer->is_typed_in = true;
    layer->is_answered = false;
  }
  if (kind == Kind::Cover) cover_panels(ctx);
  const bool is_cover = kind == Kind::Cover;
  return {.id = id,
          .is_front = is_in_front,
          .is_settled = pass > layer->opened + 1,
          .list_was_open = ctx.any_popup_open(),
          .makes_way = is_cover && panels_wanted_in(ctx) >= layer->opened,
          .is_clicked_beside = !is_cover && clicked_beside_in(ctx) >= layer->opened,
          .is_typed_in = layer->is_typed_in};
}

bool closed_by_escape(Context& ctx, const Turn& turn) {
  if (goes(ctx, turn.makes_way)) return true;
  if (!turn.is_front || turn.list_was_open || !ctx.input().consume(Key::Escape)) return false;
  std::ranges::find(current(ctx).stack, turn.id, &OpenLayer::id)->is_escaped = true;
  return true;
}

// In this pass the press may already have become a click that opened another popout. The press then closes the popout
// that was in front before.
bool closed_by_press(Context& ctx, const Turn& turn, std::span<const Rect> inside) {
  if (goes(ctx, turn.is_clicked_beside)) return true;
  const PointerState& pointer = ctx.input().pointer;
  if (!turn.is_settled || turn.list_was_open || !pointer.any_pressed() || !pointer.interact_pos) return false;
  const OpenLayers& layers = current(ctx);
  const auto& stack = layers.stack;
  const auto was_open = [pass = ctx.frame_nr()](const OpenLayer& layer) { return layer.opened < pass; };
  const auto front = std::find_if(stack.rbegin(), stack.rend(), was_open);
  if (layers.press_taken || front == stack.rend() || front->id != turn.id) return false;
  const auto is_under_pointer = [&](const Rect& rect) { return rect.contains(*pointer.interact_pos); };
  if (std::ranges::any_of(inside, is_under_pointer) || std::ranges::any_of(front->inside, is_under_pointer))
    return false;
  take_press(ctx);
  return true;
}

bool closed_by_click(Context& ctx, const Turn& turn, const Response& backdrop) {
  if (goes(ctx, turn.is_clicked_beside)) return true;
  return backdrop.clicked() && turn.is_front && turn.is_settled && !turn.list_was_open && !current(ctx).press_taken;
}

void take_press(Context& ctx) {
  current(ctx).press_taken = true;
}

void count_as_inside(Ui& ui, const Rect& rect) {
  auto& stack = current(ui.ctx()).stack;
  const auto layer = std::ranges::find(stack, ui.layer().id, &OpenLayer::id);
  if (layer != stack.end()) layer->inside.push_back(rect);
}

bool is_front(Context& ctx, Id id) {
  const OpenLayers& layers = current(ctx);
  return !layers.stack.empty() && layers.stack.back().id == id;
}

bool any(Context& ctx) {
  return !current(ctx).stack.empty() || is_window_in_use(ctx);
}

std::vector<Rect> popouts(Context& ctx) {
  std::vector<Rect> places;
  for (const OpenLayer& layer : current(ctx).stack) {
    if (layer.kind != Kind::Popout) continue;
    if (const auto area = ctx.area_rect(layer.id)) places.push_back(*area);
    places.insert(places.end(), layer.inside.begin(), layer.inside.end());
  }
  if (const auto list = popup_rect(ctx)) places.push_back(*list);
  return places;
}

bool any_stays(Context& ctx) {
  return !std::ranges::all_of(current(ctx).stack, &OpenLayer::is_escaped);
}

std::optional<Id> front_window(Context& ctx) {
  const auto& stack = current(ctx).stack;
  const auto front =
      std::find_if(stack.rbegin(), stack.rend(), [](const auto& one) { return one.kind != Kind::Popout; });
  return front == stack.rend() ? std::nullopt : std::optional(front->id);
}

void note_answered(Context& ctx, Id id) {
  auto& stack = current(ctx).stack;
  const auto layer = std::ranges::find(stack, id, &OpenLayer::id);
  if (layer != stack.end()) layer->is_answered = true;
}

void note_words(Context& ctx) {
  current(ctx).last_words = ctx.frame_nr();
}

bool holds_words(Context& ctx) {
  const uint64_t pass = current(ctx).last_words;
  return pass && ctx.frame_nr() <= pass + 1;
}

Response paint_backdrop(Context& ctx, Id id, uint8_t alpha, bool takes_press) {
  const Rect screen = ctx.screen_rect();
  std::optional<Response> backdrop;
  const Area area{.id = id.with("dim"), .order = Order::Foreground, .pos = screen.min, .interactable = takes_press};
  area.show(ctx, [&](Ui& ui) {
    backdrop = ui.allocate(screen.size(), {.click = true});
    ui.painter().rect(screen, {}, palette::black(alpha));
  });
  return *backdrop;
}

}
