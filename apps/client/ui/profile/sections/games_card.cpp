/*
 * Shows the games that a profile lists, either as one compact row or as a board of cards. The row
 * belongs to the smaller surfaces and opens the full profile at its board when clicked; the board
 * draws one card for each list that has games. Profiles hold only game ids, which
 * app::find_application turns into names and icons. It may find nothing, so the drawing code has a
 * plain tile or an empty name to fall back on.
 */
#include "ui/profile/sections/games_card.h"

#include <algorithm>

#include <fmt/format.h>

#include "app/people/applications.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "style/fonts.h"
#include "ui/profile/full_profile_host.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/tooltips.h"

namespace ui::profile {
namespace {

constexpr std::string_view CURRENT = "current_games", FAVOURITE = "favorite_games";

// Pairs the type of a list with its English heading, which is also the key for its translation.
struct Title {
  std::string_view type;
  const char* words;
};
constexpr Title TITLES[] = {{"played_games", "Games I Like"},
                            {CURRENT, "Games in Rotation"},
                            {FAVOURITE, "Favorite Game"},
                            {"want_to_play_games", "Want to Play"}};

std::string title_of(std::string_view type) {
  // British spelling is settled before the table is searched, since the table holds a single
  // English wording for each type.
  if (type == FAVOURITE && i18n::current_locale() == "en-GB") return "Favourite Game";
  const auto known = std::ranges::find(TITLES, type, &Title::type);
  if (known != std::end(TITLES)) return std::string(i18n::translate(known->words));
  // A type that the table does not know still gets a heading: "some_new_list" becomes "some new
  // list".
  std::string words(type);
  std::ranges::replace(words, '_', ' ');
  return words;
}

// A tile of the small row. The last one may stand for all games without room.
void draw_tile(App& app, Ui& ui, const ShownPerson& shown, const Rect& tile, Snowflake id, size_t others) {
  const auto corners = CornerRadii::same(4);
  // The plain tile goes first, so something is visible even if the game is unknown or its icon
  // does not paint.
  ui.painter().rect(tile, corners, palette::faint(61));
  const AppInfo* game = app::find_application(app, id);
  const std::string icon = game ? application_icon_url(*game) : "";
  if (!icon.empty()) Image{.uri = icon, .corners = corners}.paint(ui, tile);
  // The game symbol replaces an absent icon only on the user's own surface.
  if (game && icon.empty() && shown.surface == Surface::Own)
    paint_icon(ui.painter(), tile.center(), icons::GAME, 14, shown.colours.interactive_normal);
  // With a count, the tile is darkened and stands for the rest, so it gets no tooltip with a
  // single name.
  if (others > 0) {
    ui.painter().rect(tile, corners, palette::black(153));
    ui.painter().text(tile.center(), CENTER, fmt::format("+{}", others), fonts::medium(12), {224, 224, 227, 255});
  } else if (game) {
    tooltip(ui.interact(tile, Id::of("game_collection_icon", shown.id(), id, shown.surface), Sense::hover()),
            Caption(game->name));
  }
}

// "+2" behind the tiles of the account's own popout; its tooltip names those games.
void draw_count_tile(App& app, Ui& ui, const ShownPerson& shown, const Rect& tile, std::span<const Snowflake> hidden) {
  std::string names;
  // A game that cannot be looked up adds no line to the tooltip, yet it still counts in the number
  // on the tile.
  for (const Snowflake id : hidden)
    if (const AppInfo* game = app::find_application(app, id)) names += (names.empty() ? "" : "\n") + game->name;
  ui.painter().rect(tile, CornerRadii::same(6), palette::faint(51));
  ui.painter().text(tile.center(), CENTER, fmt::format("+{}", hidden.size()), fonts::bold(12),
                    shown.colours.header_primary);
  tooltip(ui.interact(tile, Id::of("game_collection_more", shown.id()), Sense::hover()), Caption(names));
}

void draw_cover(App& app, Ui& ui, const ShownPerson& shown, Snowflake id, Vec2 size) {
  const Response cover = ui.allocate(size);
  const auto corners = CornerRadii::same(8);
  ui.painter().shadow(cover.rect.moved({0, 3}), corners, {.blur = 12, .colour = palette::black(41)});
  const AppInfo* game = app::find_application(app, id);
  const std::string icon = game ? application_icon_url(*game) : "";
  if (game) tooltip(cover, Caption(game->name));
  // Once the icon is painted the cover is done. A known game without an icon gets the symbol,
  // while one whose icon could not be painted shows just the plain tile.
  if (!icon.empty() && paint_image_fit(ui, cover.rect, icon, corners)) return;
  ui.painter().rect(cover.rect, corners, palette::faint(41));
  if (game && icon.empty())
    paint_icon(ui.painter(), cover.rect.center(), icons::GAME, 0.35f * size.x, shown.colours.interactive_normal);
}

// A favourite also shows the person's comment and tags.
void draw_game(App& app, Ui& ui, const ShownPerson& shown, const ProfileGame& game, bool is_favourite, Vec2 cover) {
  constexpr float BESIDE = 16, LINE = 22;
  // For other lists the comment counts as empty, and so does a comment of only spaces.
  const std::string comment(is_favourite ? text::trim(game.comment) : "");
  const bool has_tags = is_favourite && !game.tags.empty();
  const AppInfo* info = app::find_application(app, game.game_id);
  ui.row([&](Ui& ui) {
    draw_cover(app, ui, shown, game.game_id, cover);
    const Rect room = ui.allocate({ui.available_width(), cover.y}).rect;
    // The text block is centred beside the cover: 18 for the name, 40 with a comment, 28 more for
    // tags. A favourite with both is 68 high, so it starts 34 above the middle, and the added 9
    // leads to the middle of the first line.
    const float height = (comment.empty() ? 18.f : 40.f) + (has_tags ? 28 : 0);
    Vec2 at{room.min.x + BESIDE, room.center().y - height / 2 + 9};
    const float width = room.max.x - at.x;
    // Each call moves the shared point down by 22, so the order of the calls is the order on
    // screen.
    const auto line = [&](std::string_view words, const FontSpec& font, Colour colour) {
      paint_line(ui, at, words, font, colour, width);
      at.y += LINE;
    };
    line(info ? info->name : "", fonts::medium(14), shown.colours.text_normal);
    if (!comment.empty()) line("“ " + comment, fonts::plain(14), shown.colours.text_muted);
    if (!has_tags) return;
    at.y += 5;
    for (const std::string& tag : game.tags) {
      const std::string words = text::label_of_words(tag);
      // Tags share one row. Each is given the width that is left and starts 12 after the one
      // before.
      at.x = paint_line(ui, at, words, fonts::plain(12), shown.colours.text_normal, room.max.x - at.x).max.x + 12;
    }
  });
}

void draw_list(App& app, Ui& ui, const ShownPerson& shown, const ProfileWidgetData& list) {
  ui.set_min_width(ui.available_width());
  const Rect title = ui.allocate({ui.available_width(), 24}).rect;
  ui.painter().text({title.min.x, title.center().y}, LEFT_CENTER, title_of(list.type), fonts::medium(14),
                    shown.colours.text_normal);
  ui.space(8);
  // Four covers fit in a row with three gaps of 16, which make the 48. A width of 400 gives covers
  // of 88; very narrow cards stop at 40.
  const float width = std::max(40.f, (ui.available_width() - 48) / 4);
  // The sliver of 0.01 keeps rounding from pushing the fourth cover onto the next line. The height
  // is four thirds of the width, so 88 gives about 117.
  const Vec2 cover{width - 0.01f, width * 4 / 3};
  // These two types get a row for each game with its name beside the cover; the others show covers
  // alone.
  if (list.type == CURRENT || list.type == FAVOURITE) {
    ui.spacing().y = 12;
    for (const ProfileGame& game : list.games) draw_game(app, ui, shown, game, list.type == FAVOURITE, cover);
    return;
  }
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {16, 16};
    for (const ProfileGame& game : list.games) draw_cover(app, ui, shown, game.game_id, cover);
  });
}

}

bool has_games(const UserProfile& profile) {
  // The same test as in draw_game_board, so this is true exactly when the board has a card to
  // draw.
  return std::ranges::any_of(profile.widgets, [](const ProfileWidget& widget) { return !widget.data.games.empty(); });
}

void draw_game_collection(App& app, Ui& ui, const ShownPerson& shown) {
  constexpr float TILE = 24, STEP = 28;
  constexpr size_t MOST = 4;
  if (shown.surface == Surface::Full || !shown.profile) return;
  const std::vector<Snowflake> games = game_collection_ids(*shown.profile);
  if (games.empty()) return;
  const bool is_own = shown.surface == Surface::Own;
  const Shades fill =
      is_own ? Shades{palette::faint(31), palette::faint(46)} : Shades{palette::faint(41), palette::faint(61)};
  ui.space(shown.surface == Surface::Conversation ? 20 : 12);
  const Response row =
      list_row(ui, {.name = i18n::translate("Game Collection"), .height = 40, .radius = 8, .fill = fill});
  const float middle = row.rect.center().y;
  ui.painter().text({row.rect.min.x + 8, middle}, LEFT_CENTER, i18n::translate("Game Collection"),
                    is_own ? fonts::bold(12) : fonts::medium(shown.surface == Surface::Conversation ? 14 : 12),
                    shown.colours.header_primary);

  // Six games give a count of 4 and 2 others. The user's own row then has a fifth tile with "+2";
  // elsewhere the fourth tile carries that number.
  const size_t count = std::min(games.size(), MOST), others = games.size() - count;
  const bool has_count_tile = is_own && others > 0;
  // Tiles are laid out from the right edge. As a step is 4 wider than a tile, the last one ends 8
  // before the edge, the same margin that the caption has on the left.
  const float left = row.rect.max.x - 4 - STEP * float(count + has_count_tile);
  const auto tile = [&](size_t i) {
    return Rect::from_size({left + STEP * float(i), middle - TILE / 2}, {TILE, TILE});
  };
  for (size_t i = 0; i < count; ++i)
    draw_tile(app, ui, shown, tile(i), games[i], i + 1 == count && !is_own ? others : 0);
  // The span starts after the tiles already drawn, so its size equals the number of others.
  if (has_count_tile) draw_count_tile(app, ui, shown, tile(count), std::span(games).subspan(count));
  if (row.clicked())
    app.later(
        [user = shown.user, guild = shown.guild](App& app) { open_full_profile(app, user, guild, Section::Board); });
}

void draw_game_board(App& app, Ui& ui, const ShownPerson& shown) {
  if (!shown.profile) return;
  const Frame card{.inner = {.left = 16, .right = 16, .top = 12, .bottom = 16},
                   .corners = CornerRadii::same(16),
                   .fill = palette::faint(41),
                   .line = {1, palette::faint(10)}};
  for (const ProfileWidget& widget : shown.profile->widgets) {
    if (widget.data.games.empty()) continue;
    card.show(ui, [&](Ui& ui) {
      // Spacing is cleared so that only the gaps set in draw_list apply inside the card.
      ui.spacing() = {};
      draw_list(app, ui, shown, widget.data);
    });
    ui.space(12);
  }
}

}
