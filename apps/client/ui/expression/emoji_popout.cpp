#include "ui/expression/emoji_popout.h"

#include <algorithm>
#include <utility>

#include "app/messages/message_actions.h"
#include "app/toasts.h"
#include "store/guilds.h"
#include "toolkit/groups.h"
#include "ui/expression/emoji_picker.h"
#include "ui/expression/emoji_sections.h"
#include "ui/expression/frequent_emoji.h"
#include "ui/expression/picker.h"
#include "ui/expression/sections.h"
#include "ui/widgets/popout.h"

namespace ui::expression {
namespace {

constexpr float SEARCH_TOP = 16;

// The popout also fits into a small or zoomed window.
Vec2 size_within(const Rect& screen) {
  constexpr Vec2 SIZE{430, 440};
  constexpr float TO_EDGE = 8;
  return {std::min(SIZE.x, screen.width() - 2 * TO_EDGE), std::min(SIZE.y, screen.height() - 2 * TO_EDGE)};
}

struct EmojiPopout {
  std::optional<EmojiRequest> request;  // none: closed
  uint64_t opened = 0;
  EmojiPicker picker;
  static constexpr auto lives = app::Lives::Channel;
};

void close(App& app) {
  app.state<EmojiPopout>() = {};
  forget_emoji_sections(app);
}

void apply(App& app, const PickedEmoji& picked) {
  const auto& request = app.state<EmojiPopout>().request;
  if (!request) return;
  const ReactionEmoji& emoji = picked.emoji;
  if (emoji.id && request->only_guild && store::find_emoji(app.store(), *emoji.id).guild != *request->only_guild)
    return app::toast_error(app, "Only this server's emoji can be used here.");
  if (!emoji.id) note_emoji_used(app, emoji.name);
  const auto answer = request->picked;
  if (!picked.keep_open || !request->for_reaction) close(app);
  answer(app, emoji);
}

}

void ask_for_emoji(App& app, EmojiRequest request) {
  close_picker(app);
  app.state<EmojiPopout>() = {.request = std::move(request), .opened = app.ctx().frame_nr()};
}

void ask_for_reaction(App& app, Snowflake channel, Snowflake message, Vec2 at) {
  ask_for_emoji(
      app, {.at = at, .channel = channel, .for_reaction = true, .picked = [=](App& app, const ReactionEmoji& emoji) {
              app::add_reaction(app, channel, message, emoji);
            }});
}

bool is_emoji_popout_open(App& app) {
  return app.state<EmojiPopout>().request.has_value();
}

void draw_emoji_popout(App& app, Context& ctx) {
  auto& popout = app.state<EmojiPopout>();
  if (!popout.request) return;
  const EmojiRequest& request = *popout.request;
  const EmojiPickerLook look{.id = "reaction",
                             .hint = request.for_reaction ? "Find the perfect reaction" : "Find the perfect emoji",
                             .channel = request.channel,
                             .for_reactions = request.for_reaction};
  std::optional<PickedEmoji> picked;
  const Vec2 size = size_within(ctx.screen_rect());
  const popout::Popout place{.id = "emoji_popout", .at = request.at, .width = size.x, .frame = picker_frame()};
  const bool open = popout::show(ctx, place, [&](Ui& ui) {
    name_layer(ui, WidgetDetails::Dialog, i18n::translate("Select emoji"));
    Places places = places_within(ui.allocate(size).rect, SEARCH_TOP);
    places.takes_focus = ctx.frame_nr() <= popout.opened + 2;
    draw_line_below_search(ui, places);
    picked = draw_emoji_picker(app, ui, places, look, popout.picker);
  });
  if (picked)
    app.later([picked = *picked](App& app) { apply(app, picked); });
  else if (!open)
    app.later(close);
}

}
