/*
 * Works out and paints the extra marks behind a channel's name. plugin_marks() decides from the
 * plug-in settings and the row's state what to show, width() tells how much room that takes, and
 * paint_plugin_marks() draws it, the pill before the dots.
 */
#include "ui/sidebar/plugin_marks.h"

#include "app/settings/plugins.h"
#include "store/typing.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/composer/typing_line.h"

namespace ui::sidebar {
namespace {

// The pill's room is a gap of 4, its width of 34 and 2 to spare; that of the dots is a gap of 4
// and 18 for the dots.
constexpr float PILL_ROOM = 40, DOTS_ROOM = 22;

std::string typing_text(App& app, const Channel& channel, const RowState& state) {
  const auto* settings = app::plugin_settings(app, app::plugins::TYPING_INDICATOR);
  if (!settings || is_voice(channel.type)) return {};
  if (state.muted && !settings->is_on("includeMutedChannels")) return {};
  if (state.selected && !settings->is_on("includeCurrentChannel")) return {};
  const auto typists = store::typists(app.store(), channel.id);
  if (typists.empty()) return {};
  // With a single typist both names are the same. The list is known not to be empty here, which
  // front() and back() need.
  const std::string &first = typists.front()->name, &last = typists.back()->name;
  return i18n::translate_format(composer::typing_sentence(typists.size()),
                                {{"name", first}, {"a", first}, {"b", last}});
}

}

// Must agree with what paint_plugin_marks() uses up: both marks together take 62.
float PluginMarks::width() const {
  return (nsfw ? PILL_ROOM : 0) + (typing.empty() ? 0 : DOTS_ROOM);
}

PluginMarks plugin_marks(App& app, const Channel& channel, const RowState& state) {
  return {channel.nsfw && app::plugin_settings(app, app::plugins::BETTER_NSFW_TAG), typing_text(app, channel, state)};
}

void paint_plugin_marks(Ui& ui, Id row, Vec2 at, const PluginMarks& marks) {
  const auto& colours = palette::current();
  if (marks.nsfw) {
    const Rect pill = Rect::from_size(at + Vec2{4, -8}, {34, 16});
    ui.painter().rect(pill, CornerRadii::same(4), colours.danger.scaled(0.2f));
    ui.painter().text(pill.center(), CENTER, "NSFW", fonts::bold(9.5f), palette::legible(colours.danger));
    at.x += PILL_ROOM;
  }
  if (marks.typing.empty()) return;
  const Rect dots = Rect::from_size(at + Vec2{4, -8}, {DOTS_ROOM - 4, 16});
  for (const float x : {-6.f, 0.f, 6.f})
    ui.painter().circle(dots.center() + Vec2{x, 0}, 2.2f, colours.interactive_normal);
  // Derived from the row's id, so that the dots of different rows stay apart.
  ui.interact(dots, row.with("typing_dots"), Sense::hover())
      .describe(WidgetNode::Label, marks.typing)
      .tooltip(marks.typing);
}

}
