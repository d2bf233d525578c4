/*
 * Draws a forum's posts as rows of cards, with a status line below them. Each frame,
 * draw_post_list takes the grid from laid_out, which keeps it in the app's state, draws the cards
 * near the visible part, and then lets draw_status report loading, failure or emptiness. When the
 * end of the list comes into view, draw_status raises the feed's page count. A card opened by
 * keyboard leaves a note in the app's state, which return_focus_to_post uses up.
 */
#include "ui/forum/post_list.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <unordered_map>
#include <utility>

#include "app/navigation.h"
#include "store/channels.h"
#include "store/messages.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "toolkit/groups.h"
#include "ui/forum/card_layouts.h"
#include "ui/forum/view_choice.h"
#include "ui/rich_text/spoilers.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"

namespace ui::forum {
namespace {

constexpr float GAP = 16;

// What the user has asked the list for. With another question, the posts are sorted from scratch.
struct Question {
  Snowflake forum;
  discord::routes::PostFilter filter;
  std::string name;
  bool operator==(const Question&) const = default;
};

// The posts in rows; in a list, each row has one. Rebuilt only when something in `source` has changed.
struct Grid {
  // The numbers are revisions, compared only for equality. `shows_beginning` is included so that
  // scrolling back to the top causes a rebuild, which lets in the posts that leave_in_place held
  // back.
  struct Source {
    uint32_t feed = 0, channels = 0, last_messages = 0;
    bool is_gallery = false, shows_beginning = false;
    float width = 0;
    bool operator==(const Source&) const = default;
  } source;
  Question question;
  std::vector<Snowflake> posts;
  size_t columns = 1;
  float card_width = 0;
  // There is one entry more than there are rows, so row r is tops[r + 1] - tops[r] - GAP high.
  // Three rows of 100 give 0, 116, 232, 348.
  std::vector<float> tops{0};  // of each row, and the list's end
};

struct OpenedByKeyboard {
  Snowflake forum, post;
};

// draw_card and return_focus_to_post must use the same id, or the focus would not find the card.
Id card_id(Snowflake post) {
  return Id::of("forum_post", post);
}

// The mean of how many of the narrowest and of the widest cards would fit, rounded down. A width
// of 1000 gives (3.13 + 2.22) / 2 = 2.67, so 2 columns; 300 gives 0.8, which is raised to 1.
size_t gallery_columns(float width) {
  constexpr float NARROWEST = 320, WIDEST = 450;
  return size_t(std::max(1.f, std::floor((width / NARROWEST + width / WIDEST) / 2)));
}

// While the user reads further down, no card moves. New and newly answered posts take their places once the top of the
// list is in view again; until then, only its end grows.
void leave_in_place(std::vector<const Channel*>& posts, std::span<const Snowflake> shown) {
  std::unordered_map<Snowflake, size_t> places;
  for (const Snowflake post : shown) places.emplace(post, places.size());
  const auto is_new = [&](const Channel* post) { return !places.contains(post->id); };
  // The end of the last post that was already shown; new posts after it may stay. With A B C shown
  // and N C A B M listed now, this is just after B: N is taken out, the rest is sorted back to A B
  // C, and M follows. If nothing was shown before, it is the beginning, and all posts stay as they
  // are.
  const auto below = std::find_if_not(posts.rbegin(), posts.rend(), is_new).base();
  const auto end = std::remove_if(posts.begin(), below, is_new);
  std::sort(posts.begin(), end, [&](const Channel* a, const Channel* b) { return places[a->id] < places[b->id]; });
  // remove_if leaves unspecified pointers between `end` and `below`, so they must go before anyone
  // reads the list.
  posts.erase(end, below);
}

const Grid& laid_out(App& app, const Channel& forum, float width, bool shows_beginning) {
  auto& grid = app.state<Grid>();
  const Feed& feed = app.state<Feed>();
  const store::Revisions& revisions = app.store()->revisions;
  const Grid::Source source{
      feed.revision, revisions.channels, revisions.read_states, view_of(app, forum).gallery, shows_beginning, width};
  if (grid.source == source) return grid;

  std::vector<const Channel*> posts = listed_posts(app.store(), feed);
  Question question{feed.forum, feed.filter, feed.name};
  // Needs the posts of the old grid, so it must come before the assignment below, which empties
  // them.
  if (!shows_beginning && grid.question == question) leave_in_place(posts, grid.posts);
  grid = {.source = source, .question = std::move(question), .columns = source.is_gallery ? gallery_columns(width) : 1};
  // The cards and the gaps between them fill the width exactly: 1000 in 2 columns gives 1016 / 2 -
  // 16 = 492 each.
  grid.card_width = (width + GAP) / float(grid.columns) - GAP;
  for (const Channel* post : posts) {
    const float height =
        source.is_gallery ? gallery_card_height(grid.card_width) : list_card_height(!tags_of(forum, *post).empty());
    // The first post of a row opens it and sets its height. That holds for the whole row, because
    // gallery cards all get their height from the same width and a list has one card per row.
    if (grid.posts.size() % grid.columns == 0) grid.tops.push_back(grid.tops.back() + height + GAP);
    grid.posts.push_back(post->id);
  }
  return grid;
}

// What a screen reader says about a post after its title.
std::string spoken_details(const PostCard& card) {
  std::string details(card.author_name);
  const auto add = [&](std::string_view part) {
    if (!details.empty() && !part.empty()) details += ", ";
    details += part;
  };
  add(card.preview);
  for (const ForumTag* tag : card.tags) add(tag->name);
  if (card.pinned) add(i18n::translate("Pinned"));
  if (card.locked) add(i18n::translate("Locked"));
  if (card.unread) add(i18n::translate("Unread"));
  add(i18n::translate_format("{count} Messages", {{"count", card.reply_count}}));
  return details;
}

void draw_card(App& app, Ui& ui, const Rect& rect, const Channel& forum, const Channel& post, bool is_gallery) {
  // Done before the visibility check, so that the rows just out of sight can take the focus and
  // have a name.
  const Response response = ui.interact(rect, card_id(post.id), Sense::clicks());
  response.hand().describe(WidgetNode::Button, post.name);
  // A click without a pointer click came from the keyboard.
  if (response.clicked() && !ui.input().pointer.any_click()) app.state<OpenedByKeyboard>() = {forum.id, post.id};
  if (response.clicked()) app.later([id = post.id](App& app) { app::open_channel(app, id); });
  if (!ui.is_visible(rect)) return;
  // Reached only by visible cards, so scrolling decides which first messages are asked for. Until
  // one arrives, the card is drawn without it.
  if (!store::knows_first_message(app.store(), post.id)) ask_for_first_message(app, post.id);
  const CardOptions options{is_gallery ? 600 : 144, rich_text::shows_all_spoilers(app)};
  const PostCard card = post_card(app.store(), app.state<Feed>(), forum, post, options);
  if (has_listener(ui.ctx())) response.describe(WidgetNode::Button, post.name, spoken_details(card));
  (is_gallery ? paint_gallery_card : paint_list_card)(ui, rect, card, is_lit(response));
}

// The rows in sight, and one more at either end, which Tab can reach.
void draw_cards(App& app, Ui& ui, const Channel& forum, const Grid& grid) {
  if (grid.posts.empty()) return;
  const Vec2 corner = ui.allocate({grid.source.width, grid.tops.back() - GAP}).rect.min;
  const auto rows_above = [&](float y) {
    // How many rows begin at or above `y`.
    return size_t(std::ranges::upper_bound(grid.tops, y - corner.y) - grid.tops.begin());
  };
  // With rows 116 apart and the view starting at 250, three rows begin above, and 3 - 2 = 1 is the
  // row before the first visible one. Raising the count to 2 first keeps the unsigned subtraction
  // from wrapping.
  const size_t first_row = std::max<size_t>(rows_above(ui.clip_rect().min.y), 2) - 2;
  const size_t end = std::min(grid.posts.size(), (rows_above(ui.clip_rect().max.y) + 1) * grid.columns);
  for (size_t i = first_row * grid.columns; i < end; ++i) {
    const size_t row = i / grid.columns;
    const Vec2 at = corner + Vec2{float(i % grid.columns) * (grid.card_width + GAP), grid.tops[row]};
    const Rect rect = Rect::from_size(at, {grid.card_width, grid.tops[row + 1] - grid.tops[row] - GAP});
    // The grid keeps ids, so each post is looked up anew. One that has left the store leaves its
    // place empty until the next rebuild.
    if (const Channel* post = store::channel(app.store(), grid.posts[i]))
      draw_card(app, ui, rect, forum, *post, grid.source.is_gallery);
  }
}

void draw_notice(Ui& ui, const Caption& text, WidgetNode::Kind kind = WidgetNode::Notice) {
  ui.space(24);
  ui.centered_column(
      [&](Ui& ui) { label(ui, text, fonts::plain(16), palette::current().text_muted).describe(kind, text.shown()); });
  ui.space(24);
}

void draw_failure(Ui& ui, const app::Loaded<PostPage>& page) {
  draw_notice(ui, i18n::translate_format("Couldn't load the posts: {e}", {{"e", format::cause(page.error->text)}}));
  ui.centered_column([&](Ui& ui) {
    if (button(ui, "Try again", {.kind = ButtonKind::Neutral}).clicked()) *page.again = true;
  });
}

// True: it is in view.
bool draw_load_more_row(Ui& ui) {
  const Rect row = ui.allocate({ui.available_width(), 40}).rect;
  ui.painter().text(row.center(), CENTER, i18n::translate("Loading more posts…"), fonts::plain(14),
                    palette::current().text_muted);
  // A sizing pass only measures, so it must not count as a sighting that loads another page.
  return ui.is_visible(row) && !ui.sizing_pass();
}

void draw_status(App& app, Ui& ui, const app::Loaded<PostPage>& last, bool has_posts) {
  auto& feed = app.state<Feed>();
  const bool is_search = !feed.name.empty(), is_filtered = is_search || !feed.filter.tags.empty();
  // The order of the cases matters. A failure comes first; a page being loaded gets a notice only
  // in a search, before the archive's first page, or while there are no posts. Otherwise the row
  // at the list's end shows the loading.
  if (last.error) {
    draw_failure(ui, last);
  } else if (!last && (is_search || !feed.archived.is_loaded || !has_posts)) {
    draw_notice(ui, is_search ? "Searching…" : "Loading posts…", WidgetNode::Label);  // too short for screen readers
  } else if (!is_search && feed.archived.has_more) {
    // While a page is still loading, the row is drawn but the count stays. Without that check, it
    // would rise with each frame that shows the row.
    if (!draw_load_more_row(ui) || !last) return;
    ++feed.archived_pages;
    ui.ctx().request_redraw();
  } else if (!has_posts) {
    draw_notice(ui, is_filtered ? "No posts match." : "There are no posts here yet.");
  }
}

}

void draw_post_list(App& app, Ui& ui, const Channel& forum, const app::Loaded<PostPage>& last) {
  // Must be read before draw_cards takes up space, while the cursor is still at the list's top.
  const bool shows_beginning = ui.cursor().y >= ui.clip_rect().min.y;
  const Grid& grid = laid_out(app, forum, ui.available_width(), shows_beginning);
  draw_cards(app, ui, forum, grid);
  draw_status(app, ui, last, !grid.posts.empty());
}

bool return_focus_to_post(App& app, const Channel& forum) {
  // The note is taken out even if it belongs to another forum, so it moves the focus once at most.
  const auto opened = std::exchange(app.state<OpenedByKeyboard>(), {});
  if (opened.forum == forum.id) app.ctx().request_focus(card_id(opened.post));
  return opened.forum == forum.id;
}

}
