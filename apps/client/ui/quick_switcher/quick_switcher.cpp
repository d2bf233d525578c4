#include "ui/quick_switcher/quick_switcher.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>
#include <ranges>
#include <string>
#include <vector>

#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "discord/model/flags.h"
#include "media/image_addresses.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/permissions.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/steady_order.h"

namespace ui::quick_switcher {
namespace {

constexpr size_t MOST_ROWS = 60;
constexpr float WIDEST = 560, TOP = 90, MARGIN = 16;

struct Row {
  std::string name;
  Caption subtitle;  // an English key or somebody's name; both can be searched for
  std::string picture;
  enum Kind : uint8_t { Channel, Person, Server } kind;
  Snowflake id;
  bool is_conversation = false;
};

using RowKey = std::pair<Row::Kind, Snowflake>;

struct Switcher {
  std::optional<std::string> query;  // none: closed
  SteadyOrder<RowKey> order{};
};

// Where the typed words were found, from the best match to the worst.
enum Match : uint8_t { WholeName, Beginning, Within, KindAlone, Nowhere };  // KindAlone: in "Server" or the like

class Search {
 public:
  Search(const store::Store& store, std::string_view typed)
      : store_(store), query_(typed), channel_(typed.substr(typed.starts_with('#'))) {}

  std::vector<Row> run() {
    add_conversations([&](const auto& channel) { return query_.empty() || !store::is_nameless_group(channel); });
    add_friends();
    if (!query_.empty()) add_conversations(store::is_nameless_group);
    for (const Snowflake guild : store_->guild_order) {
      if (is_full()) break;
      if (const Guild* known = store::guild(store_, guild)) add_server(*known);
    }
    std::vector<Row> rows;
    for (std::vector<Row>& found : found_)
      std::ranges::move(found | std::views::take(MOST_ROWS - rows.size()), std::back_inserter(rows));
    return rows;
  }

 private:
  bool is_full() const { return query_.empty() && found_[Beginning].size() == MOST_ROWS; }

  Match match(std::string_view name) const { return match(name, query_); }
  static Match match(std::string_view name, const text::SearchText& query) {
    const size_t place = query.place_in(name);
    if (place != 0) return place == std::string::npos ? Nowhere : Within;
    return text::SearchText(name).letters() == query.letters() ? WholeName : Beginning;
  }

  void add(Row row, Match match) {
    if (match != Nowhere && found_[match].size() < MOST_ROWS) found_[match].push_back(std::move(row));
  }

  // "rec" means the channel "recipes", though "Direct Message" also contains it.
  void add_of_kind(Row row, std::string_view kind) {
    const Match by_name = match(row.name);
    add(std::move(row), by_name == Nowhere && query_.is_in(kind) ? KindAlone : by_name);
  }

  void add_conversations(const auto& is_wanted) {
    for (const Snowflake id : store::private_channels_by_activity(store_)) {
      const discord::model::Channel* channel = store::channel(store_, id);
      if (!channel || !is_wanted(*channel)) continue;
      Row row{.name = std::string(store::channel_display_name(store_, *channel)),
              .subtitle = "Direct Message",
              .picture = media::group_icon_url(*channel, 64),
              .kind = Row::Channel,
              .id = id,
              .is_conversation = true};
      if (channel->type == ChannelType::Dm && !channel->recipients.empty())
        row.picture = avatar_url(channel->recipients.front(), 64);
      add_of_kind(std::move(row), "Direct Message");
    }
  }

  void add_friends() {
    for (const auto& [id, relationship] : store_->relationships) {
      const User* user = relationship.type == RelationshipType::Friend ? store::user(store_, id) : nullptr;
      if (!user) continue;
      add({.name = std::string(display_name(*user)),
           .subtitle = user->username,
           .picture = avatar_url(*user, 64),
           .kind = Row::Person,
           .id = id},
          std::min(match(display_name(*user)), match(user->username)));
    }
  }

  void add_server(const Guild& guild) {
    Row server{.name = guild.name, .subtitle = "Server", .kind = Row::Server, .id = guild.id};
    if (!guild.icon.empty()) server.picture = media::guild_icon_url(guild, 64);
    add_of_kind(std::move(server), "Server");
    const Match by_server = query_.is_in(guild.name) ? Within : Nowhere;
    const auto listed = store::guild_channel_tree(store_, guild.id);
    for (const store::ChannelTreeEntry& entry : listed) {
      if (is_full()) return;
      add_channel(guild, entry.id, entry.type, entry.name, by_server);
    }
    const auto all = store_->guild_channels.find(guild.id);
    if (query_.empty() || all == store_->guild_channels.end()) return;
    // Channels that the user hasn't chosen to see are found by their own names alone.
    for (const Snowflake id : all->second) {
      const discord::model::Channel* channel = store::channel(store_, id);
      if (channel && channel_.is_in(channel->name) && !(channel->flags & channel_flag::NOT_LISTED) &&
          !std::ranges::count(listed, id, &store::ChannelTreeEntry::id) && store::can_view_channel(store_, id))
        add_channel(guild, id, channel->type, channel->name, Nowhere);
    }
  }

  void add_channel(const Guild& guild, Snowflake id, ChannelType type, const std::string& name, Match otherwise) {
    if (!holds_messages(type) && !is_forum(type)) return;
    const Match found = std::min(match(name, channel_), otherwise);
    if (found != Nowhere) add({.name = "#" + name, .subtitle = guild.name, .kind = Row::Channel, .id = id}, found);
  }

  const store::Store& store_;
  const text::SearchText query_, channel_;  // "#recipes" and "recipes"
  std::array<std::vector<Row>, Nowhere> found_;
};

RowKey key_of(const Row& row) {
  return {row.kind, row.id};
}

void go_to(App& app, Row::Kind kind, Snowflake id) {
  switch (kind) {
  case Row::Server:
    return app::open_guild(app, id);
  case Row::Person:
    return app::message_user(app, id);
  case Row::Channel:
    return app::open_view(app, store::guild_of(app.store(), id), id);
  }
}

void paint_picture(Ui& ui, const Rect& rect, const Row& row) {
  if (!row.picture.empty() || row.is_conversation)
    paint_avatar(ui, rect, row.picture, row.name);
  else
    paint_icon(ui.painter(), rect.center(), icons::TEXT_CHANNEL, 18, palette::current().text_muted);
}

Response draw_row(Ui& ui, const Row& row, bool is_chosen) {
  constexpr float HEIGHT = 36, NAME_LEFT = 38, SIDE = 10, PICTURE = 22;
  const auto& colours = palette::current();
  const Response response = list_row(ui, {.name = row.name,
                                          .id = Id::of("switcher_row", row.kind, row.id),
                                          .height = HEIGHT,
                                          .selected = is_chosen,
                                          .selected_fill = colours.bg_hover});
  if (is_chosen) speak_choice(ui.ctx(), response, row.name);
  const Rect rect = response.rect;

  const float middle = rect.center().y;
  paint_picture(ui, Rect::around({rect.min.x + 18, middle}, {PICTURE, PICTURE}), row);
  const float subtitle = text_width(ui, row.subtitle.shown(), fonts::plain(12));
  const float end = rect.max.x - SIDE - std::min(subtitle, rect.width() / 2);
  paint_line(ui, {end, middle}, row.subtitle.shown(), fonts::plain(12), colours.text_muted, rect.max.x - SIDE - end);
  const float left = rect.min.x + NAME_LEFT;
  paint_line(ui, {left, middle}, row.name, fonts::plain(15), colours.header_primary, end - SIDE - left);
  return response;
}

constexpr Id QUERY = Id::of("switcher_query");

// Tab leads on to the rows, but typing there still changes the query.
bool is_among_rows(const Ui& ui) {
  const auto writes = [](const Event& event) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    return std::holds_alternative<event::Text>(event) || std::holds_alternative<event::Paste>(event) ||
           (press && press->key == Key::Backspace);
  };
  const bool has_row = focused_layer(ui.ctx()) == ui.layer() && !ui.ctx().has_focus(QUERY);
  return has_row && std::ranges::none_of(ui.input().events, writes);
}

void draw_field(Ui& ui, std::string& query) {
  const auto& colours = palette::current();
  const Frame frame{.corners = CornerRadii::same(8), .fill = palette::black(31), .line = {1, colours.text_link}};
  frame.show(ui, [&](Ui& ui) {
    const std::string_view question = i18n::translate("Where would you like to go?");
    TextEdit{.text = query,
             .name = question,
             .id = QUERY,
             .width = ui.available_width(),
             .font = fonts::plain(18),
             .hint = std::string(question),
             .margin = Margin::same(10)}
        .show(ui);
  });
}

// Returns the row that was picked.
const Row* draw_panel(Ui& ui, std::string& query, const std::vector<Row>& rows) {
  constexpr float LOWEST = 72, TALLEST = 360, REST_OF_PANEL = 140;
  const bool is_among_rows = quick_switcher::is_among_rows(ui);
  if (!is_among_rows) ui.ctx().request_focus(QUERY);
  ui.spacing() = {};
  label(ui, "Search for servers, channels or DMs", fonts::bold(13), palette::current().header_secondary);
  ui.space(6);
  draw_field(ui, query);
  ui.space(8);
  if (rows.empty()) no_match(ui, "No results found.");

  const bool is_picked = ui.input().key_pressed(Key::Enter) && !is_among_rows && !rows.empty();
  const Row* picked = is_picked ? &rows.front() : nullptr;
  const float height = std::clamp(ui.ctx().screen_rect().height() - REST_OF_PANEL, LOWEST, TALLEST);
  const ScrollArea list{.id = Id::of("switcher_list"), .max_size = {1e9f, height}};
  list.show(ui, [&](Ui& ui) {
    ui.spacing() = {};
    for (const Row& row : rows)
      if (draw_row(ui, row, !query.empty() && !is_among_rows && &row == &rows.front()).clicked()) picked = &row;
  });
  return picked;
}

}

void open(App& app) {
  app.state<Switcher>() = {.query = ""};
}

bool is_open(App& app) {
  return app.state<Switcher>().query.has_value();
}

void toggle(App& app) {
  auto& query = app.state<Switcher>().query;
  if (query)
    query.reset();
  else if (!open_layers::any_stays(app.ctx()))
    open(app);
}

void draw(App& app, Context& ctx) {
  auto& switcher = app.state<Switcher>();
  auto& query = switcher.query;
  if (!query) return;
  std::vector<Row> rows = Search(app.store(), text::trim(*query)).run();
  switcher.order.keep(rows, *query, key_of);
  const Row* picked = nullptr;
  const Rect window = ctx.screen_rect();
  const float width = std::min(WIDEST, window.width() - 2 * MARGIN);
  const popout::Popout place{.id = "switcher",
                             .at = {window.center().x - width / 2, window.min.y + TOP},
                             .width = width,
                             .frame = frames::popout(MARGIN)};
  const bool open = popout::show(ctx, place, [&](Ui& ui) { picked = draw_panel(ui, *query, rows); });
  if (picked) app.later([kind = picked->kind, id = picked->id](App& app) { go_to(app, kind, id); });
  if (!open || picked) query.reset();
}

}
