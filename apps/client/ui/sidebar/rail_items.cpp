#include "ui/sidebar/rail_items.h"

#include <algorithm>
#include <set>
#include <span>
#include <unordered_set>
#include <vector>

#include "app/account/session.h"
#include "app/navigation.h"
#include "app/settings/plugins.h"
#include "local/remembered_lists.h"
#include "media/image_addresses.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "store/voice_states.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/add_server/add_server.h"
#include "ui/guild_menu/mark_read.h"
#include "ui/guild_menu/server_menu.h"
#include "ui/message_requests/message_requests.h"
#include "ui/sidebar/dm_menu.h"
#include "ui/sidebar/rail_tiles.h"
#include "ui/sidebar/rail_tooltip.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/spoken_marks.h"

namespace ui::sidebar {
namespace {

struct OpenFolders {
  std::set<uint64_t> ids;
  bool loaded = false;
  static constexpr auto lives = base::Lives::Program;
};

// The demo neither reads nor saves them.
std::set<uint64_t>& open_folders(App& app) {
  auto& folders = app.state<OpenFolders>();
  if (!std::exchange(folders.loaded, true) && !app.state<app::Session>().demo)
    folders.ids = remembered_lists::open_folders();
  return folders.ids;
}

void toggle_folder(App& app, uint64_t id) {
  auto& open = open_folders(app);
  if (!open.erase(id)) open.insert(id);
  if (!app.state<app::Session>().demo) remembered_lists::save_open_folders(open);
}

struct RailEntry {
  const store::GuildFolder* folder = nullptr;  // null: a server outside of folders
  std::vector<Snowflake> guilds;               // those the store knows
};

std::vector<RailEntry> rail_entries(const store::Store& store) {
  std::vector<RailEntry> entries;
  std::unordered_set<Snowflake> placed;
  for (const store::GuildFolder& folder : store->guild_folders) {
    RailEntry entry{.folder = folder.id ? &folder : nullptr};
    for (const Snowflake guild : folder.guild_ids)
      if (store::guild(store, guild)) entry.guilds.push_back(guild);
    placed.insert(entry.guilds.begin(), entry.guilds.end());
    if (!entry.guilds.empty()) entries.push_back(std::move(entry));
  }
  // Servers that aren't in the saved order yet are at the top.
  std::vector<RailEntry> alone;
  for (const Snowflake guild : store->guild_order)
    if (!placed.contains(guild)) alone.push_back({.guilds = {guild}});
  entries.insert(entries.begin(), std::make_move_iterator(alone.begin()), std::make_move_iterator(alone.end()));
  return entries;
}

constexpr Id HOME = Id::of("rail_home"), FAVOURITES = Id::of("rail_favourites");

Id server_place(Snowflake guild) {
  return Id::of("rail_server", guild);
}

Id folder_place(uint64_t id) {
  return Id::of("rail_folder", id);
}

Vec2 menu_position(const Response& place) {
  return place.pointer_pos().value_or(place.rect.min);
}

void read_all(App& app) {
  std::vector<Snowflake> unread;
  for (const auto& [id, guild] : app.store()->guilds)
    if (!store::guild_muted(app.store(), id) && store::guild_has_unread(app.store(), id)) unread.push_back(id);
  guild_menu::mark_servers_read(app, unread);
}

class RailItems {
 public:
  RailItems(App& app, Ui& ui, RailMarks& marks)
      : app_(app), store_(app.store()), place_(app::place(app)), ui_(ui), marks_(marks), dragging_(is_dragging(app)) {}

  void draw() {
    draw_home();
    for (const Snowflake channel : store::private_channels_by_activity(store_))
      if (store::mention_count(store_, channel) > 0) draw_conversation(channel);
    draw_favourites();
    app::plugin_settings(app_, app::plugins::READ_ALL_NOTIFICATIONS_BUTTON) ? draw_read_all() : draw_separator();
    for (const RailEntry& entry : rail_entries(store_)) draw_entry(entry);
    draw_add_server();
    ui_.space(24);
  }

 private:
  void show_tooltip(const Response& place, const Caption& text) {
    if (!dragging_) rail_tooltip(ui_, place, text);
  }

  void draw_home() {
    const uint32_t waiting = store::count_relationships(store_, RelationshipType::Incoming) +
                             message_requests::count_message_requests(store_);
    const Response place = rail_place(ui_, HOME);
    paint_rail_tile(ui_, place, {.label = icons::BUBBLE, .mentions = waiting, .selected = !place_.guild});
    place.hand().describe(WidgetNode::Button, i18n::translate("Direct Messages"));
    show_tooltip(place, "Direct Messages");
    if (place.clicked()) app_.later([](App& app) { app::open_guild(app, {}); });
  }

  void draw_conversation(Snowflake id) {
    const Channel* channel = store::channel(store_, id);
    if (!channel) return;
    const std::string name(store::channel_display_name(store_, *channel));
    const Response place = rail_place(ui_, Id::of("rail_conversation", id));
    RailTile tile{.label = initials(name), .mentions = store::mention_count(store_, id)};
    tile.icon = media::group_icon_url(*channel, 96);
    if (channel->type == ChannelType::Dm && !channel->recipients.empty())
      tile.icon = avatar_url(channel->recipients.front(), 96);
    paint_rail_tile(ui_, place, tile);
    place.hand().describe(WidgetNode::Button, name);
    show_tooltip(place, name);
    if (place.clicked()) app_.later([=](App& app) { app::open_view(app, {}, id); });
    if (place.secondary_clicked()) dm_menu::open(app_, id, menu_position(place));
  }

  void draw_favourites() {
    if (!store_->show_favourites) return;
    RailTile tile{.label = icons::STAR, .selected = place_.guild == app::FAVOURITES};
    bool any = false;
    for (const store::Favourite& favourite : store_->favourites) {
      if (favourite.is_category) continue;
      any = true;
      tile.mentions += store::mention_count(store_, favourite.channel);
      tile.unread = tile.unread || store::channel_unread(store_, favourite.channel);
    }
    if (!any) return;
    const Response place = rail_place(ui_, FAVOURITES);
    paint_rail_tile(ui_, place, tile);
    place.hand().describe(WidgetNode::Button, i18n::translate("Favourites"));
    show_tooltip(place, "Favourites");
    if (place.clicked()) app_.later([](App& app) { app::open_guild(app, app::FAVOURITES); });
  }

  void draw_add_server() {
    constexpr char PLUS_IN_DISC[] = "\uECC8";
    const Response place = rail_place(ui_, Id::of("rail_add_server"));
    paint_rail_tile(ui_, place, {.label = PLUS_IN_DISC});
    place.hand().describe(WidgetNode::Button, i18n::translate("Add a Server"));
    show_tooltip(place, "Add a Server");
    if (place.clicked()) app_.later(add_server::open);
  }

  void draw_read_all() {
    const auto& colours = palette::current();
    const std::string_view caption = i18n::translate("Read All");
    const Response button = ui_.allocate({RAIL_PLACE.x, 22}, Sense::clicks());
    paint_fitted_caption(ui_, button.rect.center(), CENTER, caption, fonts::medium(12),
                         is_lit(button) ? colours.header_primary : colours.text_muted, RAIL_PLACE.x - 4);
    button.hand().describe(WidgetNode::Button, caption).tooltip(i18n::translate("Mark all servers as read"));
    if (button.clicked()) app_.later(read_all);
    ui_.space(4);
  }

  void draw_separator() {
    const Rect room = ui_.allocate({RAIL_PLACE.x, 9}).rect;
    const Vec2 middle{room.center().x, room.min.y + 0.5f};
    ui_.painter().segment(middle - Vec2{16, 0}, middle + Vec2{16, 0}, {1, palette::current().border});
  }

  void draw_entry(const RailEntry& entry) {
    if (!entry.folder)
      for (const Snowflake guild : entry.guilds) draw_server(guild);
    else if (open_folders(app_).contains(uint64_t(*entry.folder->id)))
      draw_open_folder(entry);
    else
      draw_closed_folder(entry);
  }

  void draw_server(Snowflake id) {
    const bool in_reach = is_in_reach(ui_, server_place(id));
    const Response place = rail_place(ui_, server_place(id), Sense::click_and_drag());
    const uint32_t mentions = store::guild_mention_count(store_, id);
    if (mentions > 0) marks_.mentions.push_back(place.rect);
    marks_.targets.push_back({DropTarget::Server, place.rect, id.value});
    if (!in_reach) return;

    const Guild& guild = *store::guild(store_, id);
    paint_rail_tile(ui_, place,
                    {.icon = media::guild_icon_url(guild, icon_pixels(ui_, TILE)),
                     .label = initials(guild.name),
                     .mentions = mentions,
                     .selected = place_.guild == id,
                     .unread = is_unread(id),
                     .in_voice = !store::guild_voice_summary(store_, id).empty()});
    place.hand().describe(WidgetNode::Button, guild.name, spoken_marks(is_unread(id), mentions));
    if (!dragging_) server_tooltip(app_, ui_, place, id);
    if (place.drag_started()) marks_.taken = {Dragged::Server, id.value};
    if (place.clicked()) app_.later([=](App& app) { app::open_guild(app, id); });
    if (place.secondary_clicked()) guild_menu::open(app_, id, menu_position(place));
  }

  bool is_unread(Snowflake guild) const {
    return !store::guild_muted(store_, guild) && store::guild_has_unread(store_, guild);
  }

  void draw_open_folder(const RailEntry& entry) {
    const uint64_t id = uint64_t(*entry.folder->id);
    const Colour colour = folder_colour(*entry.folder);
    const size_t background = ui_.painter().reserve();
    const Response header = rail_place(ui_, folder_place(id), Sense::click_and_drag());
    paint_icon(ui_.painter(), tile_of(header.rect).center(), icons::FOLDER, 22, colour);
    marks_.targets.push_back({DropTarget::OpenFolder, header.rect, id, entry.guilds.front().value});
    use_folder(header, *entry.folder, "open");
    for (const Snowflake guild : entry.guilds) draw_server(guild);

    const float middle = header.rect.center().x, top = header.rect.min.y, bottom = ui_.cursor().y;
    const Rect block{{middle - 24, top - 4}, {middle + 24, bottom - 4}};
    ui_.painter().set(background, {drawcore::shape::RectangleSpec{
                                      .rect = block, .corners = CornerRadii::same(16), .fill = colour.scaled(0.18f)}});
    marks_.folders.push_back({{header.rect.min, {header.rect.max.x, bottom}}, block, id});
  }

  void draw_closed_folder(const RailEntry& entry) {
    const uint64_t id = uint64_t(*entry.folder->id);
    const bool in_reach = is_in_reach(ui_, folder_place(id));
    const Response place = rail_place(ui_, folder_place(id), Sense::click_and_drag());
    FolderTile tile{.colour = folder_colour(*entry.folder)};
    for (const Snowflake guild : entry.guilds) tile.mentions += store::guild_mention_count(store_, guild);
    if (tile.mentions > 0) marks_.mentions.push_back(place.rect);
    marks_.targets.push_back({DropTarget::Folder, place.rect, id});
    marks_.folders.push_back({place.rect, tile_of(place.rect), id});
    if (!in_reach) return;

    std::vector<MiniIcon> icons;
    for (const Snowflake id : std::span(entry.guilds).first(std::min<size_t>(entry.guilds.size(), 4))) {
      const Guild& guild = *store::guild(store_, id);
      icons.push_back({media::guild_icon_url(guild, icon_pixels(ui_, 15)), initials(guild.name)});
    }
    tile.servers = icons;
    tile.unread = std::ranges::any_of(entry.guilds, [&](Snowflake guild) { return is_unread(guild); });
    paint_folder_tile(ui_, place, tile);
    use_folder(place, *entry.folder, "folded");
  }

  void use_folder(const Response& place, const store::GuildFolder& folder, std::string_view state) {
    const uint64_t id = uint64_t(*folder.id);
    const Caption name = folder.name.value_or("").empty() ? Caption("Server Folder") : Caption(*folder.name);
    place.describe(WidgetNode::Button, name.shown(), state);
    show_tooltip(place, name);
    if (place.drag_started()) marks_.taken = {Dragged::Folder, id};
    if (place.clicked()) app_.later([=](App& app) { toggle_folder(app, id); });
  }

  App& app_;
  const store::Store& store_;
  const app::Place& place_;
  Ui& ui_;
  RailMarks& marks_;
  const bool dragging_;
};

}

const store::GuildFolder* find_rail_folder(const store::Store& store, uint64_t id) {
  const auto& folders = store->guild_folders;
  const auto found = std::ranges::find(folders, std::optional(int64_t(id)), &store::GuildFolder::id);
  return found == folders.end() ? nullptr : &*found;
}

Colour folder_colour(const store::GuildFolder& folder) {
  return folder.color ? colour_math::from_rgb(*folder.color) : palette::current().accent;
}

Id current_place(App& app) {
  const auto view = app::place(app).guild;
  if (!view) return HOME;
  if (view == app::FAVOURITES) return FAVOURITES;
  for (const store::GuildFolder& folder : app.store()->guild_folders)
    if (folder.id && std::ranges::count(folder.guild_ids, *view) && !open_folders(app).contains(uint64_t(*folder.id)))
      return folder_place(uint64_t(*folder.id));
  return server_place(*view);
}

void draw_rail_items(App& app, Ui& ui, RailMarks& marks) {
  RailItems(app, ui, marks).draw();
}

}
