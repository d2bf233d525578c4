#include "ui/forum/forum_view.h"

#include <utility>

#include "app/messages/chat_sight.h"
#include "app/navigation.h"
#include "store/channels.h"
#include "style/palette.h"
#include "toolkit/keyboard.h"
#include "ui/chat/header/channel_header.h"
#include "ui/forum/feed.h"
#include "ui/forum/filter_bar.h"
#include "ui/forum/post_bar.h"
#include "ui/forum/post_list.h"
#include "ui/forum/setup_checklist.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::forum {
namespace {

struct Visit {
  bool has_begun = false;
  static constexpr auto lives = app::Lives::Channel;
};

const Channel* open_forum(App& app) {
  const Channel* channel = store::channel(app.store(), app::place(app).channel.value_or(Snowflake{}));
  return channel && is_forum(channel->type) ? channel : nullptr;
}

// The keyboard starts in the post bar, unless that would scroll the list away from where the user left it. If the field
// in which they were writing has just been deleted, this waits, so that the rest of their words don't land here.
void give_first_focus(App& app, Ui& ui, const Channel& forum) {
  if (keys_wait(ui.ctx())) return;
  if (std::exchange(app.state<Visit>().has_begun, true) || return_focus_to_post(app, forum)) return;
  if (ui.cursor().y >= ui.clip_rect().min.y) focus_post_bar(app);
}

void draw_body(App& app, Ui& ui, const Channel& forum) {
  ui.spacing() = {};
  give_first_focus(app, ui, forum);
  draw_post_bar(app, ui, forum);
  const auto last = follow_forum(app, forum, searched_name(app, forum.id));
  ui.space(16);
  draw_filter_bar(app, ui, forum);
  ui.space(16);
  draw_setup_checklist(app, ui, forum);
  draw_post_list(app, ui, forum, last);
}

}

bool is_shown(App& app) {
  return open_forum(app);
}

void draw_forum_channel(App& app, Ui& ui) {
  const Channel& forum = *open_forum(app);
  app::chat_drawn(app, forum.id);
  chat::draw_channel_header(app, ui, forum);
  const CentralPanel panel{.frame = Frame{.fill = panel_fill(palette::current(), palette::current().bg_primary)}};
  const ScrollArea page{.id = Id::of("forum", forum.id), .shrink_y = false};
  const Frame margin{.inner = {.left = 16, .right = 24, .top = 20, .bottom = 24}};
  panel.show(
      ui, [&](Ui& ui) { page.show(ui, [&](Ui& ui) { margin.show(ui, [&](Ui& ui) { draw_body(app, ui, forum); }); }); });
}

}
