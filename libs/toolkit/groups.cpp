#include "toolkit/groups.h"

#include <algorithm>

#include "toolkit/region.h"

namespace toolkit {

namespace {

struct Choice {
  std::string name;
  double since = 0;
};

std::shared_ptr<const WidgetDetails> details_of(WidgetDetails::Place place) {
  return place == WidgetDetails::Plain ? nullptr : std::make_shared<WidgetDetails>(WidgetDetails{.place = place});
}

}

Group::Group(Ui& ui, WidgetNode::Kind kind, std::string_view name, Id id, WidgetDetails::Place place) : ui_(ui) {
  ContextState& state = ui.region().state;
  if (!state.lists_widgets) return;
  const LayerId layer = ui.layer();
  outer_layer_ = std::exchange(state.group_layer, layer);
  outer_ = std::exchange(state.group, id);
  node_ = state.output.widgets.size();
  state.output.widgets.push_back({
      .id = id,
      .kind = kind,
      .label = std::string(name),
      .layer = layer.id,
      .group = outer_layer_ == layer ? outer_ : Id{},
      .enabled = ui.enabled(),
      .focused = state.context->has_focus(id),
      .details = details_of(place),
  });
  state.tell_place_in_list(state.output.widgets.back());
}

Group::~Group() {
  ContextState& state = ui_.region().state;
  if (!state.lists_widgets) return;
  state.next_words = {};
  state.group = outer_;
  state.group_layer = outer_layer_;
  if (node_ < state.output.widgets.size()) state.output.widgets[node_].rect = ui_.min_rect();
}

Unseen::Unseen(Ui& ui)
    : ui_(ui),
      listed_widgets_(std::exchange(ui.region().state.lists_widgets, false)),
      listed_texts_(std::exchange(ui.region().state.lists_texts, false)) {}

Unseen::~Unseen() {
  ui_.region().state.lists_widgets = listed_widgets_;
  ui_.region().state.lists_texts = listed_texts_;
}

void name_next(Ui& ui, std::string_view caption, std::string_view hint) {
  ContextState& state = ui.region().state;
  if (!state.lists_widgets) return;
  std::string& explained = state.next_words.hint;  // may have been set before the caption
  state.next_words = {{}, std::string(caption), hint.empty() ? std::move(explained) : std::string(hint)};
}

void speak_as(const Context& ctx, const Response& widget, std::string_view name) {
  auto& widgets = state_of(ctx).output.widgets;
  const auto node =
      std::find_if(widgets.rbegin(), widgets.rend(), [&](const auto& each) { return each.id == widget.id; });
  if (node == widgets.rend()) return;
  WidgetDetails details = node->details ? *node->details : WidgetDetails{};
  details.words.name = name;
  node->details = std::make_shared<const WidgetDetails>(std::move(details));
}

void speak(Context& ctx, std::string_view text) {
  constexpr double SHOWN_FOR = 3;  // seconds, since some readers ask again
  ContextState& state = state_of(ctx);
  if (!state.lists_widgets || text.empty()) return;
  state.spoken.push_back({std::string(text), state.input.time + SHOWN_FOR, ++state.spoken_count});
  ctx.request_redraw();
}

void speak_choice(const Context& ctx, const Response& row, std::string_view name) {
  constexpr double AT_REST = 0.15;  // seconds; each letter of a search may bring another first row
  ContextState& state = state_of(ctx);
  if (!state.lists_widgets) return;
  const Id layer = row.layer.id;
  auto& choice = state.context->data().get_or_insert<Choice>(layer);
  if (choice.name != name) choice = {std::string(name), state.input.time};
  const double left = choice.since + AT_REST - state.input.time;
  if (left > 0) ctx.request_redraw_after(left);
  state.output.widgets.push_back({
      .id = choice_id(layer),
      .kind = WidgetNode::Notice,
      .label = left > 0 ? std::string() : choice.name,
      .rect = row.rect,
      .layer = layer,
  });
}

void ContextState::list_spoken() {
  std::erase_if(spoken, [this](const Spoken& each) { return each.until < input.time; });
  for (const Spoken& each : spoken)
    output.widgets.push_back({
        .id = Id::of("spoken", each.number),
        .kind = WidgetNode::Notice,
        .label = each.text,
        .layer = PANEL_LAYER.id,
    });
}

void name_layer(Ui& ui, WidgetDetails::Place place, std::string_view name) {
  ContextState& state = ui.region().state;
  if (!state.lists_widgets) return;
  state.next_words = {};
  state.output.widgets.push_back({
      .id = ui.layer().id,
      .kind = WidgetNode::Group,
      .label = std::string(name),
      .rect = ui.min_rect(),
      .layer = ui.layer().id,
      .details = details_of(place),
  });
}

}
