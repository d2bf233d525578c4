#include "ui/chat/actions/reactions_list.h"

#include <algorithm>

#include "app/pages.h"
#include "discord/routes/reactions.h"
#include "media/emoji_images.h"
#include "media/image_addresses.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/popout.h"

namespace ui::chat {
namespace {

constexpr Vec2 SIZE{480, 440};
constexpr float HEADER = 56, TABS = 104, TO_SCREEN = 32;

struct ReactionsList {
  std::optional<Snowflake> message;  // none: closed
  Snowflake channel;
  size_t selected = 0;
  static constexpr auto lives = app::Lives::Channel;
};

app::Loaded<std::vector<User>> people_of(App& app, const Message& message, const Reaction& reaction) {
  return app::load(app, routes::who_reacted(message.channel_id, message.id, reaction.emoji, 100), reaction.count);
}

void draw_header(Ui& ui) {
  const auto& colours = palette::current();
  const Rect rect = ui.allocate({ui.available_width(), HEADER}).rect;
  ui.painter().text({rect.min.x + 16, rect.center().y}, LEFT_CENTER, i18n::translate("Reactions"), fonts::bold(20),
                    colours.header_primary);
  const Rect corner = Rect::around({rect.max.x - 28, rect.center().y}, {32, 32});
  const IconLook cross{.fill = NO_FILL, .ink = Shades{colours.interactive_normal, colours.interactive_hover}};
  if (close_button_at(ui, corner, Id::of("reactions_close"), cross).clicked()) popout::close(ui);
  ui.painter().rect({{rect.min.x, rect.max.y - 1}, rect.max}, {}, colours.border);
}

bool draw_tab(Ui& ui, const Reaction& reaction, bool is_selected) {
  constexpr float HEIGHT = 36, EMOJI = 20;
  const auto& colours = palette::current();
  const Response tab = list_row(ui, {.name = reaction.emoji.name,
                                     .height = HEIGHT,
                                     .selected = is_selected,
                                     .kind = WidgetNode::Radio,
                                     .radius = 8,
                                     .inset = {8, 2},
                                     .fill = Shades{.lit = palette::faint(31)},
                                     .selected_fill = palette::faint(61)});
  const Rect rect = tab.rect;
  const float middle = rect.center().y;
  const Image image{.uri = reaction_picture(reaction.emoji, 48), .size = {EMOJI, EMOJI}, .fit = Image::Inside};
  if (!image.uri.empty()) image.paint(ui, Rect::around({rect.min.x + 28, middle}, image.size));
  const std::string count = std::to_string(reaction.count);
  ui.painter().text({rect.min.x + 46, middle}, LEFT_CENTER, count, fonts::bold(14),
                    is_selected ? colours.header_primary : colours.text_muted);
  return tab.clicked();
}

void draw_person(App& app, Ui& ui, const User& user, std::optional<Snowflake> guild, bool is_first) {
  constexpr float HEIGHT = 44, AVATAR = 24;
  const auto& colours = palette::current();
  const std::string_view name = store::name_in(app.store(), guild, {}, user);
  const Response row = list_row(ui, {.name = name,
                                     .id = Id::of("reactor", user.id),
                                     .height = HEIGHT,
                                     .inset = {8, 1},
                                     .fill = Shades{.lit = palette::faint(20)}});
  const Rect rect = row.rect;
  if (!ui.is_visible(rect)) return;
  if (!is_first) ui.painter().rect({rect.min + Vec2{16, 0}, {rect.max.x - 16, rect.min.y + 1}}, {}, colours.border);
  const float middle = rect.center().y, right = rect.max.x - 16;
  paint_avatar(ui, Rect::around({rect.min.x + 30, middle}, {AVATAR, AVATAR}), user);
  const Vec2 at{rect.min.x + 50, middle};
  const Rect painted = paint_line(ui, at, name, fonts::medium(16), colours.header_primary, right - at.x);
  const Vec2 behind{painted.max.x + 6, middle + 1};
  if (behind.x < right) paint_line(ui, behind, user.username, fonts::plain(14), colours.text_muted, right - behind.x);
  if (!row.clicked()) return;
  popout::close(ui);
  app.later([user, guild, to = Vec2{rect.max.x + 8, rect.min.y}](App& app) {
    profile::toggle_user_popout(app, user, guild, to);
  });
}

void draw_people(App& app, Ui& ui, const Message& message, const Reaction& reaction) {
  const auto people = people_of(app, message, reaction);
  if (people.error) {
    ui.space(16);
    const std::string text =
        i18n::translate_format("Couldn't load who reacted: {e}", {{"e", format::cause(people.error->text)}});
    Frame{.inner = Margin::xy(16, 0)}.show(
        ui, [&](Ui& ui) { ui.label(Text(text).font(fonts::plain(14)).colour(palette::current().text_muted)); });
    return;
  }
  if (!people) {
    ui.space(24);
    ui.centered_column([](Ui& ui) { ui.spinner(); });
    return;
  }
  const auto guild = store::guild_of(app.store(), message);
  ui.space(4);
  for (const User& user : *people) draw_person(app, ui, user, guild, &user == &people->front());
  ui.space(8);
}

void draw_columns(App& app, Ui& ui, const Rect& room, const Message& message, size_t& selected) {
  const Rect tabs{room.min, {room.min.x + TABS, room.max.y}}, people{{tabs.max.x + 1, room.min.y}, room.max};
  const auto scrolled = [&](const Rect& rect, Id id, Body body) {
    ui.child({.rect = rect, .id = id}, [&](Ui& ui) {
      const ScrollArea area{.id = id.with("scroll"), .max_size = rect.size(), .shrink_y = false};
      area.show(ui, [&](Ui& ui) {
        ui.spacing() = {};
        body(ui);
      });
    });
  };
  scrolled(tabs, Id::of("reactions_tabs"), [&](Ui& ui) {
    ui.space(8);
    for (size_t i = 0; i < message.reactions.size(); ++i)
      if (draw_tab(ui, message.reactions[i], i == selected)) selected = i;
    ui.space(8);
  });
  ui.painter().rect({{tabs.max.x, room.min.y}, {people.min.x, room.max.y}}, {}, palette::current().border);
  scrolled(people, Id::of("reactors", selected),
           [&](Ui& ui) { draw_people(app, ui, message, message.reactions[selected]); });
}

}

void open_reactions_list(App& app, Snowflake channel, Snowflake id, const ReactionEmoji& emoji) {
  const Message* message = store::message(app.store(), channel, id);
  if (!message) return;
  const auto found = std::ranges::find_if(message->reactions,
                                          [&](const Reaction& reaction) { return same_emoji(reaction.emoji, emoji); });
  const bool is_there = found != message->reactions.end();
  app.state<ReactionsList>() = {id, channel, is_there ? size_t(found - message->reactions.begin()) : 0};
}

bool is_reactions_list_open(App& app) {
  return app.state<ReactionsList>().message.has_value();
}

void draw_reactions_list(App& app, Context& ctx) {
  auto& list = app.state<ReactionsList>();
  if (!list.message) return;
  const Message* message = store::message(app.store(), list.channel, *list.message);
  if (!message || message->reactions.empty()) return void(list = {});
  list.selected = std::min(list.selected, message->reactions.size() - 1);

  const Vec2 screen = ctx.screen_rect().size() - Vec2{TO_SCREEN, TO_SCREEN};
  const Vec2 size{std::min(SIZE.x, screen.x), std::min(SIZE.y, screen.y)};
  Frame frame = frames::popout();
  frame.corners = CornerRadii::same(12);
  const popout::Popout place{
      .id = "reactions_list", .side = popout::Side::Centre, .width = size.x, .frame = frame, .dim = 178};
  const bool open = popout::show(ctx, place, [&](Ui& ui) {
    ui.spacing() = {};
    draw_header(ui);
    const Rect room = ui.allocate({size.x, size.y - HEADER}).rect;
    draw_columns(app, ui, room, *message, list.selected);
  });
  if (!open) list = {};
}

std::string reaction_picture(const ReactionEmoji& emoji, uint32_t size) {
  if (emoji.id) return media::custom_emoji_url(*emoji.id, emoji.animated, size);
  return emoji.name.empty() ? "" : emoji::image_url(emoji.name);
}

}
