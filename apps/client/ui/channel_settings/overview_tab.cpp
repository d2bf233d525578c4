/*
 * Draws the form for the channel's own fields and sends what the user changes. In each frame
 * draw_overview_tab builds the saved state from the store and hands it to the settings frame
 * together with save_channel and merge_channel. It gets back the draft, which the fields then edit
 * in place. The channel's type decides which fields follow the name. After a successful save, the
 * server's answer goes into the store and into the loaded copy, if there is one.
 */
#include "app/pages.h"
#include "app/toasts.h"
#include "base/json/value.h"
#include "base/merged.h"
#include "base/text/strings.h"
#include "discord/routes/channels.h"
#include "store/permissions.h"
#include "ui/channel_settings/fields.h"
#include "ui/channel_settings/forum_fields.h"
#include "ui/channel_settings/tabs.h"
#include "ui/channel_settings/voice_fields.h"
#include "ui/channel_settings/window.h"
#include "ui/server_settings/text_limits.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/label.h"
#include "ui/widgets/text_fields.h"

namespace ui::channel_settings {
namespace {

using settings_frame::target;

// The toast in save_channel spells out the 100, so the two have to change together.
constexpr size_t LONGEST_NAME = 100, LONGEST_TOPIC = 1024;

bool is_text(ChannelType type) {
  return type == ChannelType::Text || type == ChannelType::Announcement;
}

// A name of the wrong length ends in a toast, before any request is made.
void save_channel(App& app, const ChannelEdit& saved, const ChannelEdit& edited) {
  if (!server_settings::trimmed_length_within(edited.name, 1, LONGEST_NAME))
    return app::toast_error(app, "Channel names must be between 1 and 100 characters long.");
  settings_frame::send(app, routes::modify_channel(target(app), saved, edited), "Couldn't save the channel: {e}",
                       [](App& app, json::Value channel, AsOf as_of) {
                         // The store takes the answer first, because the line below moves it away.
                         // If the loaded copy kept its old value, the next frame would read the
                         // old voice region from it as the saved one.
                         take_channel(app, channel, as_of);
                         if (auto* loaded = app::find_loaded(app, routes::channel(target(app))))
                           *loaded = std::move(channel);
                       });
}

// A three-way merge of the draft's start, the user's edits and the channel as it is now. A new
// editable field has to be listed here to take part.
ChannelEdit merge_channel(const ChannelEdit& before, const ChannelEdit& edited, const ChannelEdit& now) {
  using E = ChannelEdit;
  ChannelEdit result = base::merged_fields(
      before, edited, now, &E::name, &E::topic, &E::rate_limit_per_user, &E::nsfw, &E::bitrate, &E::user_limit,
      &E::rtc_region, &E::default_thread_rate_limit_per_user, &E::default_auto_archive_duration,
      &E::default_forum_layout, &E::default_sort_order, &E::matches_all_tags, &E::default_reaction_emoji);
  // Flags share one number, so they are merged by bit: as a single field, two changes to different
  // flags would clash.
  result.flags = base::merged_bits(before.flags, edited.flags, now.flags);
  return result;
}

void draw_name(Ui& ui, ChannelType type, std::string& name) {
  const Caption title = is_thread(type)                 ? "THREAD NAME"
                        : type == ChannelType::Category ? "CATEGORY NAME"
                                                        : "CHANNEL NAME";
  field_label(ui, title);
  const FieldAnswer field =
      text_field(ui, {.text = name, .id = Id::of("channel_name"), .label = only_heard(title), .limit = LONGEST_NAME});
  // Only done on a change, so that merely opening the tab doesn't alter the name and leave an
  // unsaved edit. Categories, threads and voice channels keep the name as typed.
  if (field.changed && (is_text(type) || is_forum(type))) name = text::channel_name(name);
}

void draw_slowmode(Ui& ui, ChannelType type, ChannelEdit& edit) {
  begin_field(ui, "SLOWMODE");
  slowmode_box(ui, Id::of("slowmode"), edit.rate_limit_per_user);
  ui.space(8);
  description(ui, is_thread(type) || is_voice(type)
                      ? "Members will be restricted to sending one message per this interval, unless they have the "
                        "Bypass Slowmode permission."
                      : "Members will be restricted to sending one message and creating one thread per this interval, "
                        "unless they have the Bypass Slowmode permission.");
}

void draw_text_fields(Ui& ui, ChannelType type, ChannelEdit& edit) {
  begin_field(ui, "CHANNEL TOPIC");
  text_field(ui, {.text = edit.topic,
                  .id = Id::of("channel_topic"),
                  .label = only_heard("CHANNEL TOPIC"),
                  .hint = TOPIC_HINT,
                  .rows = 4,
                  .limit = LONGEST_TOPIC});
  draw_slowmode(ui, type, edit);
  draw_content_visibility(ui, edit);
  draw_archive_duration(
      ui, edit, "New threads will not show in the channel list after being inactive for the specified duration.");
}

void draw_overview_tab(App& app, Ui& ui) {
  page_title(ui, "Overview");
  const Channel* channel = shown_channel(app);
  if (!channel) return;
  const ChannelType type = channel->type;

  // The store doesn't keep a voice channel's region.
  const auto whole =
      is_voice(type) ? settings_frame::load(app, routes::channel(channel->id)) : app::Loaded<json::Value>{};
  ChannelEdit saved = routes::edit_of(*channel);
  // This has to happen before the draft is requested: the region then counts as saved and doesn't
  // look like an edit by the user. Until the load has finished, the region is whatever edit_of
  // gives.
  if (whole) saved.rtc_region = (*whole)["rtc_region"].text();
  ChannelEdit& edit = settings_frame::draft(app, saved, save_channel, merge_channel);

  draw_name(ui, type, edit.name);
  // A category has nothing but its name here, and forums and text channels have field lists of
  // their own. What gets past these three lines has a slowmode: a thread ends there, while a voice
  // channel goes on to its voice fields.
  if (type == ChannelType::Category) return;
  if (is_forum(type)) return draw_forum_fields(app, ui, *channel, edit);
  if (is_text(type)) return draw_text_fields(ui, type, edit);
  draw_slowmode(ui, type, edit);
  if (is_voice(type)) draw_voice_fields(app, ui, *channel, edit, whole);
}

}

constexpr settings_frame::Page OVERVIEW_TAB{
    .key = "OVERVIEW",
    .title = "Overview",
    .is_allowed = [](const store::Store& store, Snowflake id) { return store::is_granted(store, id, MANAGE_CHANNELS); },
    .draw = draw_overview_tab};

}
