/*
 * Plays one video in a dialog and, if it belongs to a quest, reports to the service how far it was
 * watched. The state holds the player, and a window without one is closed. Each frame reads the
 * player's status once, draws from it, decides whether a report is due and only then clears a
 * closed window. Answers arrive later, when the window may be gone, so they carry the quest's id
 * instead of a reference to the window.
 */
#include "ui/media_viewer/video_window.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "app/home_page_answers.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "discord/api/server.h"
#include "discord/routes/commerce.h"
#include "media/player/player.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/quest_pieces.h"

namespace ui::media_viewer {
namespace {

struct VideoWindow {
  WatchedVideo video;
  std::unique_ptr<player::Player> player;  // none: closed
  // The position last sent, set when the report goes out and not when it is answered.
  double reported = 0;
  bool is_complete = false;  // the service has taken the last report
};

// An error also stops the video, but it isn't the end, so played_seconds adds nothing then.
bool has_ended(const player::Status& status) {
  return !status.playing && !status.error;
}

// The position stops at the last picture, a moment before the end. A quest may demand the whole video, so that moment
// is added.
double played_seconds(const player::Status& status) {
  constexpr player::Seconds LAST_PICTURE{0.25};
  if (!has_ended(status) || !status.duration) return status.position.count();
  // With a duration of 30 and a last position of 29.8, this gives 30 and not 30.05. If the
  // duration isn't known, the position counts as it is.
  return std::min(status.position + LAST_PICTURE, *status.duration).count();
}

void quest_completed(App& app, Snowflake quest) {
  // By now the window may be closed or show another video. Then only the toast tells of the
  // completion.
  if (auto& window = app.state<VideoWindow>(); window.video.quest == quest) window.is_complete = true;
  app::toast(app, "Video quest complete! Claim the reward from Quests.");
}

// The quests are loaded again after the answer: before it, they would still show the old progress.
void report(App& app, const WatchedVideo& video, double seconds, bool is_closing) {
  // Reads the quest without a check, so this may be called only for a video that has one.
  // draw_video_window sees to that.
  app::request(app, routes::report_video_progress(*video.quest, seconds),
               [quest = *video.quest, completes = seconds >= video.seconds, is_closing](App& app,
                                                                                        const ApiResult<void>& answer) {
                 if (!app::failed(app, answer, "Discord didn't count that watch time: {e}") && completes)
                   quest_completed(app, quest);
                 // Reports on the way to the goal don't load the quests again; the last one does,
                 // even if it was refused.
                 if (completes || is_closing) app::reload_quests(app);
               });
}

void count_watch_time(App& app, VideoWindow& window, double position, bool is_closing) {
  const auto due = due_report({position, window.reported, window.video.seconds}, is_closing);
  if (due) {
    // Noted before the answer is there, or the next frame would find the same report due and send
    // it again.
    window.reported = *due;
    report(app, window.video, *due, is_closing);
  } else if (is_closing) {
    // Earlier reports may have moved the progress without loading the quests again, so closing
    // does it even with nothing left to tell.
    app::reload_quests(app);
  }
}

Vec2 picture_size(Vec2 video, Vec2 screen) {
  const float aspect = std::max(video.x, 1.f) / std::max(video.y, 1.f);
  // On a screen of 1280 x 800, a video of 1920 x 1080 may be 960 wide and becomes 960 x 540. An
  // upright one of 1080 x 1920 is limited by the height, 800 - 200, and becomes 337.5 x 600. The
  // lower limit of 1 keeps the size positive in a tiny window.
  const float height = std::max(std::min(std::min(screen.x - 120, 960.f) / aspect, screen.y - 200), 1.f);
  return {height * aspect, height};
}

void draw_header(Ui& ui, const WatchedVideo& video, float width) {
  constexpr float CLOSE = 28;
  const Rect row = ui.allocate({width, CLOSE}).rect;
  const std::string title = video.quest
                                ? i18n::translate_format("{title} QUEST", {{"title", text::upper(video.title.shown())}})
                                : std::string(video.title.shown());
  // The title may take the row up to 8 before the cross.
  paint_line(ui, {row.min.x, row.center().y}, title, fonts::bold(13), quest_title_colour(), width - CLOSE - 8);
  const IconLook look{.glyph = 12, .tooltip = video.quest ? "Close (progress so far is kept)" : "Close", .radius = 8};
  if (close_button_at(ui, {{row.max.x - CLOSE, row.min.y}, row.max}, ui.id().with("close"), look).clicked())
    popout::close(ui);
}

void draw_picture(Ui& ui, const Rect& area, player::Player& player, const player::Status& status) {
  constexpr Colour ON_BLACK{181, 186, 193, 255};
  Painter& painter = ui.painter();
  painter.rect(area, CornerRadii::same(8), palette::black(255));
  // An error comes first, so its text also replaces a picture that was already showing.
  if (status.error) {
    const GalleyRef text = painter.layout(i18n::translate_format(status.error, {{"e", status.cause}}), fonts::plain(15),
                                          ON_BLACK, area.width() - 32);
    return painter.galley(area.center() - text->rect.size() / 2, text, ON_BLACK);
  }
  if (const drawcore::OwnedTexture& picture = player.picture()) {
    const auto [width, height] = picture.size();
    const Vec2 size{float(width), float(height)};
    // The smaller ratio makes the whole picture fit. The rest of the area stays black.
    const Rect fitted = Rect::around(area.center(), size * std::min(area.width() / size.x, area.height() / size.y));
    return painter.image(picture.key(), fitted, {{0, 0}, {1, 1}}, palette::WHITE, CornerRadii::same(8));
  }
  paint_spinner(ui, Rect::around(area.center(), {32, 32}), ON_BLACK);
  painter.text(area.center() + Vec2{0, 36}, CENTER, i18n::translate("Loading the video…"), fonts::plain(14), ON_BLACK);
}

Caption status_line(const VideoWindow& window, const player::Status& status) {
  // Never more than needed: at 45 seconds of a video that must be watched for 30, the line says 30
  // of 30.
  const double needed = window.video.seconds, watched = std::min(played_seconds(status), needed);
  const auto with_times = [&](const char* line) {
    return i18n::translate_format(
        line, {{"watched", format::media_duration(watched)}, {"needed", format::media_duration(needed)}});
  };
  if (!window.video.quest) return with_times("{watched} / {needed}  ·  Picture only, no sound yet");
  // Must come before the lines about progress, which would otherwise hide that the quest is done.
  if (window.is_complete) return "Quest complete! Claim your reward from the Quests page.";
  if (has_ended(status) && watched < needed) return "The video ended before the quest's time; play it again to finish.";
  return with_times("Watched {watched} of {needed}  ·  Picture only, no sound yet");
}

void draw_contents(Ui& ui, VideoWindow& window, const player::Status& status) {
  constexpr float NARROWEST = 280;
  constexpr Colour DONE{0x23, 0xA5, 0x5A, 255};
  const Vec2 picture = picture_size(window.video.size, ui.ctx().screen_rect().size());
  // An upright video can be narrower than the title and the status line need. The picture is then
  // centred in a wider black area.
  const float width = std::max(picture.x, NARROWEST);
  ui.spacing() = {};
  ui.set_width(width);
  draw_header(ui, window.video, width);
  ui.space(10);
  draw_picture(ui, ui.allocate({width, picture.y}).rect, *window.player, status);
  ui.space(12);
  // A video with no needed time would otherwise divide by zero.
  paint_quest_progress(ui.painter(), ui.allocate({width, 6}).rect,
                       float(played_seconds(status) / std::max(window.video.seconds, 1.0)));
  ui.space(8);
  label(ui, status_line(window, status), fonts::plain(14), window.is_complete ? DONE : palette::current().text_muted);
}

}

void open_video_window(App& app, WatchedVideo video) {
  auto player = std::make_unique<player::Player>(app.ctx(), discord::server::media_url(video.address),
                                                 player::Kind::SilentVideo, player::Seconds(video.start));
  // What was watched before counts as reported. With a start of 20 the next regular report is due
  // at 25.
  const double counted = video.start;
  // An earlier window is replaced here, and its player is destroyed with it.
  app.state<VideoWindow>() = {.video = std::move(video), .player = std::move(player), .reported = counted};
}

void draw_video_window(App& app, Context& ctx) {
  auto& window = app.state<VideoWindow>();
  if (!window.player) return;
  const auto& colours = palette::current();
  const Frame frame{.inner = Margin::same(16),
                    .corners = CornerRadii::same(12),
                    .fill = colours.bg_secondary,
                    .line = {1, colours.border}};
  const popout::Popout place{.id = "video_window", .side = popout::Side::Centre, .frame = frame, .dim = 200};
  const player::Status status = window.player->status();
  const bool stays = popout::show(ctx, place, [&](Ui& ui) { draw_contents(ui, window, status); });
  // Has to run before the window is cleared, as the last report needs its video and what was
  // reported.
  if (window.video.quest) count_watch_time(app, window, played_seconds(status), !stays);
  if (!stays) window = {};
}

// With 30 needed and 10 reported, a position of 14 gives nothing while the window is open, and 15
// gives 15. On closing, 14 is reported but 10.5 isn't, as half a second isn't worth a request.
std::optional<double> due_report(const WatchTime& time, bool is_closing) {
  constexpr double EVERY = 5, WORTH_A_LAST_REPORT = 1;
  // Once the goal is reported, nothing is due any more, however long the video goes on.
  if (time.reported >= time.needed) return {};
  // The goal is reported at once, without waiting for five more seconds. It is sent as exactly the
  // needed time, even if the position is beyond it, and report() takes that as completing the
  // quest.
  if (time.position >= time.needed) return time.needed;
  const double untold = time.position - time.reported;
  return (is_closing ? untold > WORTH_A_LAST_REPORT : untold >= EVERY) ? std::optional(time.position) : std::nullopt;
}

}
