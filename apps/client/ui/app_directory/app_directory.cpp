/*
 * Shows a centred popout in which the user browses or searches apps and adds one to a server.
 * open() replaces the shared Directory state with one that names a server, and draw() works from
 * that state frame by frame: a list while no app is selected, that app's page once one is.
 * Clearing the selection goes back to the list, and emptying the guild closes the window. Rows,
 * links and buttons only note what was clicked; the add itself runs later, through add_app().
 */
#include "ui/app_directory/app_directory.h"

#include <algorithm>

#include "app/forms.h"
#include "app/pages.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "discord/routes/directory.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/text_fields.h"

namespace ui::app_directory {
namespace {

constexpr std::string_view WINDOW = "app_directory";

struct Directory {
  std::optional<Snowflake> guild;  // none: closed
  std::string query;               // as typed
  // Input time of the last change to the query, in seconds. The pause before a search is counted
  // from here.
  double edited_at = 0;
  std::string searched;  // what the list shows; empty: the collections
  // A copy and not a pointer into a loaded list, so the app's page doesn't depend on the list it
  // was picked from.
  std::optional<DirectoryApp> selected;
  // While it is sending, the app's page shows "Adding…" and its button is disabled, so one app
  // isn't added twice.
  Opening opening;
};

// Moves the trimmed query to searched once 0.4 seconds have passed since the last edit. After an
// edit at 10.0, a frame at 10.1 finds 0.3 left and asks for a redraw then; without that request,
// nothing here would bring about the frame in which the search starts.
void search_when_typing_pauses(Context& ctx, Directory& directory) {
  constexpr double PAUSE = 0.4;
  const std::string_view query = text::trim(directory.query);
  // Both sides are trimmed, so a space typed at the end starts no new search.
  if (query == directory.searched) return;
  const double left = directory.edited_at + PAUSE - ctx.input().time;
  // An empty query skips the wait: clearing the field brings the collections back at once.
  if (left > 0 && !query.empty())
    ctx.request_redraw_after(left);
  else
    directory.searched = query;
}

// If the service refuses, for example because it wants a captcha or a second factor, its web page can still add the
// app.
void add_app(App& app, const DirectoryApp& added, Snowflake guild) {
  // An app with an install page of its own is added there, and no request is sent.
  if (!added.custom_install_url.empty()) return app.ctx().open_url(added.custom_install_url);
  // The web address is worked out before sending and kept in the closure, because the answer comes
  // after added has gone out of scope.
  const auto answered = [page = web_authorize_url(added, guild)](App& app, Directory*, const ApiResult<void>& answer) {
    if (app::failed(app, answer, "Couldn't add the app here ({e}); opening Discord's page for it."))
      app.later([page](App& app) { app.ctx().open_url(page); });
    else
      app::toast(app, "App added to the server.");
  };
  app::send<Directory>(app, routes::add_app_to_guild(added, guild), answered);
}

// Paints a flat colour where there is no picture: the accent colour for an app without an icon
// address, the faint one when there is an address but its image wasn't painted.
void paint_app_icon(Ui& ui, const Rect& rect, const AppInfo& info, float radius) {
  const std::string address = application_icon_url(info);
  if (address.empty() || !paint_image_fit(ui, rect, address, CornerRadii::same(radius)))
    ui.painter().rect(rect, CornerRadii::same(radius),
                      address.empty() ? palette::current().accent : palette::faint(31));
}

// Returns true in the frame in which the row is clicked. The row takes its place in the layout
// before the visibility check, so the list keeps its full height while rows out of view skip their
// icon and text.
bool draw_app_row(Ui& ui, Id list, const DirectoryApp& entry) {
  const palette::Palette& colours = palette::current();
  const Response row =
      list_row(ui, {.name = entry.info.name, .id = list.with(entry.info.id), .height = 64, .radius = 8});
  if (!ui.is_visible(row.rect)) return row.clicked();
  const Vec2 corner = row.rect.min;
  // Text starts at 64, which is 8 of margin, 44 of icon and a gap of 12. The other 8 stays free at
  // the right.
  const float room = row.rect.width() - 64 - 8;
  // Without a line break, find_first_of gives npos and substr keeps the whole description.
  const std::string_view first_line =
      std::string_view(entry.description).substr(0, entry.description.find_first_of("\r\n"));
  paint_app_icon(ui, Rect::from_size(corner + Vec2{8, 10}, {44, 44}), entry.info, 10);
  paint_line(ui, corner + Vec2{64, 20}, entry.info.name, fonts::medium(15), colours.header_primary, room);
  paint_line(ui, corner + Vec2{64, 42}, first_line, fonts::plain(13), colours.text_muted, room);
  return row.clicked();
}

// An app may be in several collections, so each list has an id.
void draw_apps(Ui& ui, Id list, Directory& directory, const std::vector<DirectoryApp>& apps) {
  // A click only stores the app. draw() has already chosen the list for this pass, so the app's
  // page appears the next time it runs.
  for (const DirectoryApp& entry : apps)
    if (draw_app_row(ui, list, entry)) directory.selected = entry;
}

void draw_collections(App& app, Ui& ui, Directory& directory) {
  const auto collections = app::load(app, routes::directory_collections());
  if (not_loaded(ui, collections, {.failure = "Couldn't load the App Directory: {e}"})) return;
  // Numbers the collections, so that an app in two of them gets two different row ids.
  size_t place = 0;
  for (const DirectoryCollection& collection : collections->list) {
    label(ui, collection.title, fonts::bold(16), palette::current().header_primary);
    ui.space(8);
    draw_apps(ui, Id::of("app_collection", place++), directory, collection.apps);
    ui.space(16);
  }
}

// Needs directory.guild to be set, which draw() checks first. The request is made from searched
// and not from query, so it doesn't change with each letter typed.
void draw_results(App& app, Ui& ui, Directory& directory) {
  const auto found = app::load(app, routes::search_directory(directory.searched, *directory.guild));
  if (not_loaded(ui, found, {.failure = "Couldn't search: {e}"})) return;
  if (found->apps.empty()) no_match(ui, "No apps found. Try a different search.");
  draw_apps(ui, Id::of("app_results"), directory, found->apps);
}

// The order matters: the field may change the query, the pause check may then update searched, and
// the list below already shows the outcome in the same frame.
void draw_list(App& app, Ui& ui, Directory& directory) {
  const TextField field{
      .text = directory.query, .id = Id::of("app_search"), .label = in_field("Search apps"), .takes_focus = true};
  if (text_field(ui, field).changed) directory.edited_at = ui.input().time;
  search_when_typing_pauses(ui.ctx(), directory);
  ui.space(14);
  // The id contains the search, so each search has its own scroll position and new results don't
  // open halfway down.
  const ScrollArea list{.id = Id::of("app_list", directory.searched), .shrink_y = false};
  list.show(ui, [&](Ui& ui) {
    directory.searched.empty() ? draw_collections(app, ui, directory) : draw_results(app, ui, directory);
  });
}

// True: the app is to be added.
bool draw_app_header(Ui& ui, const DirectoryApp& entry, bool is_adding) {
  const palette::Palette& colours = palette::current();
  bool is_clicked = false;
  ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
    paint_app_icon(ui, ui.allocate({72, 72}).rect, entry.info, 16);
    ui.space(12);
    ui.column([&](Ui& ui) {
      label(ui, entry.info.name, fonts::bold(22), colours.header_primary);
      if (entry.is_verified) label(ui, "Verified app", fonts::plain(13), colours.text_muted);
      ui.space(6);
      is_clicked =
          button(ui, is_adding ? "Adding…" : "Add App", {.enabled = !is_adding, .min_size = {110, 36}}).clicked();
    });
  });
  return is_clicked;
}

// An empty address leaves out the gap as well as the link.
void draw_link(Ui& ui, const Caption& caption, const std::string& address) {
  if (address.empty()) return;
  if (inline_link(ui, caption, fonts::plain(14), palette::current().text_link).clicked()) ui.ctx().open_url(address);
  ui.space(4);
}

// Needs both selected and guild to be set. The add is put off with copies of the app and the
// server's id, so it still has them if the window is closed before it runs.
void draw_app_page(App& app, Ui& ui, const Directory& directory) {
  const DirectoryApp& entry = *directory.selected;
  if (draw_app_header(ui, entry, directory.opening.is_sending()))
    app.later([entry, guild = *directory.guild](App& app) { add_app(app, entry, guild); });
  ui.space(16);
  const ScrollArea page{.id = Id::of("app_page", entry.info.id), .shrink_y = false};
  page.show(ui, [&](Ui& ui) {
    label(ui, entry.description, fonts::plain(14), palette::current().text_normal);
    ui.space(14);
    draw_link(ui, "Terms of Service", entry.terms_of_service_url);
    draw_link(ui, "Privacy Policy", entry.privacy_policy_url);
  });
}

// With an app open, the title moves 36 to the right, 28 for the back button and 8 of gap. This
// must be drawn before the page: Back clears the selection, and draw() then tests it again before
// draw_app_page() dereferences it.
void draw_title_row(Ui& ui, Directory& directory) {
  constexpr Vec2 BUTTON{28, 28};
  const Rect row = ui.allocate({ui.available_width(), BUTTON.y}).rect;
  const float indent = directory.selected ? BUTTON.x + 8 : 0;
  ui.painter().text({row.min.x + indent, row.center().y}, LEFT_CENTER, i18n::translate("App Directory"),
                    fonts::bold(20), palette::current().header_primary);
  const IconLook back{.glyph = 16, .name = "Back"};
  if (directory.selected &&
      icon_button_at(ui, Rect::from_size(row.min, BUTTON), Id::of(WINDOW, "back"), icons::BACK, back).clicked())
    directory.selected.reset();
  if (close_button_at(ui, {row.max - BUTTON, row.max}, Id::of(WINDOW, "close"), {.glyph = 15}).clicked())
    popout::close(ui);
}

}

// Replaces the whole state, so no query or selection is carried over from the last server.
void open(App& app, Snowflake guild) {
  app.state<Directory>() = {.guild = guild};
}

void draw(App& app, Context& ctx) {
  auto& directory = app.state<Directory>();
  // Also closes the window when the server is no longer in the store, for example after the user
  // has left it.
  if (!directory.guild || !store::guild(app.store(), *directory.guild)) return directory.guild.reset();
  // Taken before popout::show, so that the first Escape leads back to the list and only the next
  // one closes the window. When another layer is in front, the key is left to it.
  if (directory.selected && open_layers::is_front(ctx, Id::of(WINDOW)) && ctx.input().consume(Key::Escape))
    directory.selected.reset();

  // In a small or zoomed window, the margins are smaller.
  const Vec2 room = ctx.screen_rect().size() - Vec2{96, 96}, most = room + Vec2{32, 32};
  // Aims for 48 of margin on each side and accepts 32. A screen 1280 wide leaves 1184, cut to 860;
  // one 400 wide leaves 304, raised to 360 and then held to 336.
  const Vec2 size{std::min(std::clamp(room.x, 360.f, 860.f), most.x),
                  std::min(std::clamp(room.y, 300.f, 720.f), most.y)};
  const popout::Popout window{.id = WINDOW, .side = popout::Side::Centre, .frame = frames::dialog(24), .dim = 150};
  const bool is_open = popout::show(ctx, window, [&](Ui& ui) {
    ui.spacing() = {};
    ui.set_width(size.x);
    ui.set_height(size.y);
    draw_title_row(ui, directory);
    ui.space(14);
    directory.selected ? draw_app_page(app, ui, directory) : draw_list(app, ui, directory);
  });
  // The reset empties guild too, so the next draw() returns early.
  if (!is_open) directory = {};
}

}
