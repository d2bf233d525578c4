/*
 * Runs the form that changes or deletes one webhook or followed channel. Its whole state is one
 * edit, which holds the typed values beside the ones last seen saved; opening fills it and closing
 * empties it. Drawing first takes over changes made elsewhere, then shows the fields and, if
 * something is unsaved, a row to save or reset. Answers to requests update the loaded webhooks,
 * and the editor is reopened or closed only if it still shows what the request was about.
 */
#include "ui/server_settings/apps/webhook_editor.h"

#include "base/merged.h"
#include "discord/routes/integrations.h"
#include "media/picture_preview.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/apps/copy_button.h"
#include "ui/server_settings/apps/save_row.h"
#include "ui/server_settings/apps/server_name.h"
#include "ui/server_settings/channel_choices.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/server_settings/picture_choice.h"
#include "ui/server_settings/text_limits.h"
#include "ui/settings_frame/question.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/label.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings::webhook_editor {
namespace {

using i18n::translate_format, settings_frame::state, settings_frame::target;

constexpr size_t LONGEST_NAME = 80;
constexpr float AVATAR = 80, AVATAR_COLUMN = 96;

// One picked picture in two forms: the data address is what a save sends, and the preview is what
// the form shows until then.
struct PickedAvatar {
  std::string data_address;
  media::PicturePreview preview;
};

struct WebhookEdit {
  std::optional<Snowflake> id{};  // none: no editor is open
  std::string name{};
  std::optional<Snowflake> channel{};
  // Copies of an edit share the picture, and comparing edits compares pointers. Picking the same
  // file again therefore counts as a new picture.
  std::shared_ptr<const PickedAvatar> avatar{};
  std::string saved_name{};  // as last seen
  std::optional<Snowflake> saved_channel{};
  bool operator==(const WebhookEdit&) const = default;
};

// Gathered when the editor opens, not in every frame.
struct Channels {
  std::vector<ChannelChoice> choices;
};

bool is_follower(const Webhook& webhook) {
  return webhook.type == webhook_type::FOLLOWER;
}

bool is_renamed(const WebhookEdit& edit) {
  // Spaces at the ends don't count: "Town Crier " against a saved "Town Crier" is no change, and
  // brings up no save row.
  return text::trim(edit.name) != text::trim(edit.saved_name);
}

// Fields that the user hasn't edited take over the changes of others, so that a save doesn't undo those.
void follow(WebhookEdit& edit, const Webhook& saved) {
  // Both merges need the old saved values, so these are replaced only afterwards. If the channel
  // was 5 and is unedited, a saved 6 makes it 6, and nothing counts as unsaved.
  edit.name = base::merged(edit.saved_name, edit.name, saved.name);
  edit.channel = base::merged(edit.saved_channel, edit.channel, saved.channel_id);
  edit.saved_name = saved.name;
  edit.saved_channel = saved.channel_id;
}

void pick_avatar(App& app, Snowflake webhook) {
  // 2 << 20 is 2,097,152 bytes, or 2 MiB.
  constexpr PictureLimits LIMITS{.longest_side = 512, .most_bytes = 2 << 20};
  choose_picture(app, "Choose an avatar", LIMITS, [webhook](App& app, const media::ImageUpload& picture) {
    // By the time a picture is chosen, the editor may be closed or show another webhook, which
    // mustn't get this picture.
    if (edited(app) != webhook) return;
    state<WebhookEdit>(app).avatar.reset(new PickedAvatar{picture.data_address(), {app.ctx(), picture.bytes}});
  });
}

void save(App& app, const WebhookEdit& edit, const Webhook& saved) {
  // Only what differs is filled in, so a save leaves the other fields as they are on the service.
  routes::WebhookChange change;
  if (is_renamed(edit)) change.name = text::trim(edit.name);
  if (edit.channel != saved.channel_id) change.channel = edit.channel;
  if (edit.avatar) change.avatar = edit.avatar->data_address;
  // The edit is copied as it was sent, to find out later whether the user has changed anything
  // since.
  const auto taken = [sent = edit, saved](App& app, Webhook answer) {
    // The answer may lack the fields that can't change.
    if (answer.token.empty()) answer.token = saved.token;
    if (!answer.creator) answer.creator = saved.creator;
    answer.source_guild = saved.source_guild;
    answer.source_channel = saved.source_channel;
    put_loaded(app, routes::webhooks(target(app)), answer);
    WebhookEdit& edit = state<WebhookEdit>(app);
    // Reopening shows the values as the service stored them. If the user has typed on or opened
    // another webhook, the edit differs from the sent one and stays.
    if (edit == sent) open(app, answer);
    // The sent picture is saved now, even if other fields were edited meanwhile. One picked after
    // sending is a different pointer and remains unsaved.
    if (edit.avatar == sent.avatar) edit.avatar.reset();
  };
  settings_frame::send(app, routes::change_webhook(saved.id, change), "Couldn't save the webhook: {e}", taken);
}

void delete_webhook(App& app, Snowflake id) {
  settings_frame::send(app, routes::delete_webhook(id), "Couldn't delete the webhook: {e}", [id](App& app) {
    remove_loaded(app, routes::webhooks(target(app)), id);
    // Another webhook may have been opened while the request ran, and its editor has to stay.
    if (edited(app) == id) close(app);
  });
}

settings_frame::Question delete_question(App& app, const Webhook& saved) {
  // Unfollowing uses the same delete request as a webhook does, so only the wording differs.
  if (is_follower(saved))
    return {"Unfollow Channel",
            translate_format("Stop posting updates from {name} in {server}?",
                             {{"name", saved.name}, {"server", server_name(app)}}),
            "Unfollow"};
  return {
      "Delete Webhook",
      translate_format("Are you sure you want to delete {name}? This action cannot be undone.", {{"name", saved.name}}),
      "Delete"};
}

void draw_avatar_column(App& app, Ui& ui, const WebhookEdit& edit, const Webhook& saved) {
  const Response avatar = ui.allocate({AVATAR, AVATAR}, Sense::clicks());
  avatar.hand().describe(WidgetNode::Button, i18n::translate("Choose an avatar"));
  // A picked picture is shown in place of the saved avatar until it is saved or reset.
  paint_avatar(ui, avatar.rect, edit.avatar ? edit.avatar->preview.address() : avatar_url(saved), edit.name);
  if (is_lit(avatar)) paint_change_prompt(ui, avatar.rect, "CHANGE\nAVATAR", 10);
  if (avatar.clicked()) pick_avatar(app, saved.id);
  ui.space(6);
  label(ui, "Minimum Size: 128x128", fonts::plain(12), palette::current().text_muted);
}

void draw_channel_picker(App& app, Ui& ui, WebhookEdit& edit) {
  using enum ChannelType;
  std::vector<ChannelChoice>& choices = state<Channels>(app).choices;
  // Opening an editor empties the choices, and the first frame after that gathers them. The
  // current channel is passed along so that it is listed even if the user can't see it.
  if (choices.empty())
    choices = channel_choices(app.store(), target(app), {Text, Voice, Announcement, Stage, Forum, Media}, edit.channel);
  field_label(ui, "CHANNEL");
  // This reads the edit's id without a check, so the form may be drawn only while an editor is
  // open.
  select_box<std::optional<Snowflake>>(ui, Id::of("webhook_channel", edit.id->value), edit.channel, choices,
                                       {.width = ui.available_width(), .placeholder = "Pick a channel"});
}

void draw_form(App& app, Ui& ui, WebhookEdit& edit, const Webhook& saved) {
  // For a followed channel only the target channel can be changed here, so the name and the avatar
  // aren't drawn.
  if (is_follower(saved)) return draw_channel_picker(app, ui, edit);
  ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
    ui.spacing().x = 12;
    ui.sized({AVATAR_COLUMN, 0}, Layout::column(), [&](Ui& ui) { draw_avatar_column(app, ui, edit, saved); });
    ui.sized({ui.available_width(), 0}, Layout::column(), [&](Ui& ui) {
      text_field(
          ui,
          {.text = edit.name, .id = Id::of("webhook_name", saved.id.value), .label = "NAME", .limit = LONGEST_NAME});
      draw_channel_picker(app, ui, edit);
    });
  });
}

void draw_actions(App& app, Ui& ui, const Webhook& saved) {
  constexpr CopyButton COPY{"Copy Webhook URL", "Copied!", ButtonKind::Neutral, ButtonKind::Neutral};
  ui.row([&](Ui& ui) {
    ui.spacing().x = 12;
    if (!is_follower(saved)) copy_button(ui, Id::of("copy_webhook", saved.id.value), posting_url(saved), COPY);
    if (text_link(ui, is_follower(saved) ? "Unfollow" : "Delete Webhook", palette::current().danger).clicked())
      settings_frame::ask(app, delete_question(app, saved), [id = saved.id](App& app) { delete_webhook(app, id); });
  });
}

}

void open(App& app, const Webhook& webhook) {
  // Replaces the whole edit, so a picked avatar is dropped as well. That is why resetting and
  // finishing a save can both go through here.
  state<WebhookEdit>(app) = {.id = webhook.id,
                             .name = webhook.name,
                             .channel = webhook.channel_id,
                             .saved_name = webhook.name,
                             .saved_channel = webhook.channel_id};
  state<Channels>(app) = {};
}

void close(App& app) {
  state<WebhookEdit>(app) = {};
}

std::optional<Snowflake> edited(App& app) {
  return state<WebhookEdit>(app).id;
}

bool is_unsaved(App& app) {
  const WebhookEdit& edit = state<WebhookEdit>(app);
  // With no editor open, the values are all empty and equal, so this is false and callers needn't
  // check for an open editor first.
  return is_renamed(edit) || edit.channel != edit.saved_channel || edit.avatar;
}

void draw(App& app, Ui& ui, const Webhook& saved) {
  WebhookEdit& edit = state<WebhookEdit>(app);
  follow(edit, saved);
  draw_form(app, ui, edit, saved);
  separator(ui, 14);
  draw_actions(app, ui, saved);
  // Asked after the fields are drawn, so that a change made in this frame already brings up the
  // row.
  if (!is_unsaved(app)) return;

  ui.space(14);
  // Saving needs a channel and a name of 1 to 80 characters after trimming.
  const bool is_valid = edit.channel && trimmed_length_within(edit.name, 1, LONGEST_NAME);
  const SaveRow clicked = save_row(ui, is_valid, settings_frame::is_sending(app, routes::change_webhook(saved.id, {})));
  if (clicked.saved) save(app, edit, saved);
  if (clicked.reset) open(app, saved);
}

}
