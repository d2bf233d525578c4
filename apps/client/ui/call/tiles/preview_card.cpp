/*
 * Shows a small card beside a row whose person is streaming, with a preview, the activity and a
 * button to watch. point_at_stream stores which stream is meant and where the card goes;
 * draw_preview_card then decides on each call whether the card stays, and draws it. The card
 * outlives the pointer's leaving for a moment, so that the user can cross from the row to the
 * card. A click on the picture or the button starts watching and closes it.
 */
#include "ui/call/tiles/preview_card.h"

#include <algorithm>
#include <chrono>

#include <fmt/format.h>

#include "calls/golive/golive.h"
#include "calls/golive/stream_previews.h"
#include "calls/voice_call.h"
#include "store/channels.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/call/tiles/video_shapes.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/remote_image.h"

namespace ui::call {
namespace {

constexpr float WIDTH = 256;
constexpr double LINGER = 0.3;  // seconds, for the way from the row to the card

// The row's rectangle counts as part of the card when the pointer is looked for; the other
// position is where the card is placed.
struct Card {
  Snowflake streamer, channel;
  Rect row;
  Vec2 at;
  std::optional<double> left_at{};  // when the pointer was first seen elsewhere
};

struct ShownCard {
  std::optional<Card> card;
};

void draw_heading(Ui& ui) {
  const Rect line = ui.allocate({WIDTH, 18}).rect;
  ui.painter().text({line.min.x, line.center().y}, LEFT_CENTER, i18n::translate("Streaming Now"), fonts::bold(13),
                    palette::current().header_secondary);
  paint_live_badge(ui.painter(), {line.max.x, line.center().y}, RIGHT_CENTER);
}

Response draw_picture(App& app, Ui& ui, const Card& card, bool can_watch) {
  // Not clickable for one's own stream or one already watched, matching the button below.
  const Response picture = ui.allocate({WIDTH, 144}, {.click = can_watch});
  const auto guild = store::guild_of(app.store(), card.channel);
  const auto address = golive::stream_preview_url(app, golive::stream_key(guild, card.channel, card.streamer));
  ui.painter().rect(picture.rect, CornerRadii::same(8), palette::black(255));
  // The icon on black stands in both when there is no preview and while it can't be painted yet.
  if (!address || !paint_image_fit(ui, picture.rect, *address, CornerRadii::same(8)))
    paint_icon(ui.painter(), picture.rect.center(), icons::SCREEN_SHARE, 28, palette::current().text_muted);
  if (can_watch) picture.hand();
  return picture;
}

std::string time_since(int64_t unix_ms) {
  using namespace std::chrono;
  const auto now = duration_cast<seconds>(system_clock::now().time_since_epoch()).count();
  // A start ahead of this computer's clock counts as zero instead of giving negative parts. 3725
  // seconds become 1:02:05.
  const int64_t elapsed = std::max<int64_t>(now - unix_ms / 1000, 0);
  return fmt::format("{}:{:02}:{:02}", elapsed / 3600, elapsed / 60 % 60, elapsed % 60);
}

void draw_activity(Ui& ui, const golive::ActivityLine& activity) {
  constexpr float SIDE = 36, TEXT = SIDE + 10;
  const auto& colours = palette::current();
  const Vec2 corner = ui.allocate({WIDTH, SIDE}).rect.min;
  const Rect square = Rect::from_size(corner, {SIDE, SIDE});
  // The same fallback serves an activity without a picture and one whose picture isn't there yet.
  if (!activity.picture || !paint_image_fit(ui, square, *activity.picture, CornerRadii::same(8))) {
    ui.painter().rect(square, CornerRadii::same(8), palette::faint(41));
    paint_icon(ui.painter(), square.center(), icons::GAME, 17, colours.text_muted);
  }
  paint_line(ui, corner + Vec2{TEXT, 9}, activity.name, fonts::bold(14), colours.header_primary, WIDTH - TEXT);
  Vec2 second_line = corner + Vec2{TEXT, 27};
  if (activity.start) {
    paint_icon(ui.painter(), second_line + Vec2{7, 0}, icons::GAME, 12.5f, palette::GREEN);
    second_line.x += 18;
    // The running time changes without any input, so a new frame is requested each second. An
    // activity without a start needs none.
    ui.ctx().request_redraw_after(1);
  }
  // The running time takes the place of the sentence, not a line of its own.
  paint_line(ui, second_line, activity.start ? time_since(*activity.start) : activity.sentence, fonts::plain(12.5f),
             palette::legible(palette::GREEN), WIDTH - TEXT);
}

// True: the user wants to watch.
bool draw_contents(App& app, Ui& ui, const Card& card) {
  const bool is_own = store::is_me(app.store(), card.streamer);
  const bool is_watching = golive::find_watched(app, card.streamer);
  ui.spacing() = {};
  draw_heading(ui);
  ui.space(8);
  // Drawn ahead of the activity and the button, but its click is weighed together with the
  // button's at the end.
  const Response picture = draw_picture(app, ui, card, !is_own && !is_watching);
  if (const auto activity = golive::activity_line(app, card.streamer)) {
    ui.space(10);
    draw_activity(ui, *activity);
  }
  // One's own card ends here: there is nothing to watch, and so no button.
  if (is_own) return false;
  ui.space(10);
  // While the stream is being watched the button stays as a label but can't be pressed.
  const ButtonLook look{.kind = is_watching ? ButtonKind::Neutral : ButtonKind::Primary,
                        .enabled = !is_watching,
                        .min_size = {WIDTH, 36},
                        .icon = icons::SCREEN_SHARE};
  const Response watch = button(ui, is_watching ? "Watching Stream" : "Watch Stream", look);
  if (!voice_call::is_in(app, card.channel)) {  // a click then also joins the call
    picture.must_be_seen();
    watch.must_be_seen();
  }
  return watch.clicked() || picture.clicked();
}

}

void point_at_stream(App& app, Snowflake streamer, Snowflake channel, const Rect& row, Vec2 at) {
  // Replaces the former card as a whole, including the moment the pointer left it, so calling this
  // again for the same row restarts the wait.
  app.state<ShownCard>().card = Card{streamer, channel, row, at};
}

void draw_preview_card(App& app, Context& ctx) {
  auto& card = app.state<ShownCard>().card;
  if (!card) return;
  if (open_layers::any(ctx)) return card.reset();  // for example the menu of that row
  const Id id = Id::of("stream_preview_card");
  const InputState& input = ctx.input();
  // Empty when the pointer's place isn't known, which counts as being outside.
  const auto pointer = input.pointer.latest_pos;
  // The card isn't laid out yet in this frame, so its area comes from an earlier one. Before the
  // first drawing there is none, and the empty rectangle contains no point.
  const bool is_inside =
      pointer && (card->row.contains(*pointer) || ctx.area_rect(id).value_or(Rect::nothing()).contains(*pointer));
  // Keeps the first moment outside rather than the latest; otherwise the wait would start over in
  // every frame. Coming back clears it.
  card->left_at = is_inside ? std::nullopt : std::optional(card->left_at.value_or(input.time));
  // What is left of the wait. If the pointer left at 10.0 and it is 10.1 now, 0.2 seconds remain;
  // inside, it is the full 0.3.
  const double left = LINGER - (input.time - card->left_at.value_or(input.time));
  // A stream that ends takes its card with it, even under the pointer.
  if (left < 0 || !store::voice_state_flags(app.store(), card->channel, card->streamer).streaming) return card.reset();
  // A resting pointer causes no frames, so the card would stay without this request. The extra
  // hundredth makes the frame land beyond the limit, since exactly zero doesn't close the card
  // yet.
  if (!is_inside) ctx.request_redraw_after(left + 0.01);

  Frame frame = frames::popout(12);
  frame.corners = CornerRadii::same(12);
  // Set within the nested closures and acted on after them, because the card they draw from must
  // not be cleared while they run.
  bool watches = false;
  Area{.id = id, .order = Order::Foreground, .pos = card->at, .constrain = true}.show(
      ctx, [&](Ui& ui) { frame.show(ui, [&](Ui& ui) { watches = draw_contents(app, ui, *card); }); });
  if (!watches) return;
  // Takes a copy of the card, as the next line clears the stored one before the task runs.
  app.later([card = *card](App& app) { golive::watch_stream(app, card.streamer, card.channel); });
  card.reset();
}

}
