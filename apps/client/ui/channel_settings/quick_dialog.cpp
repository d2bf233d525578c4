#include "ui/channel_settings/quick_dialog.h"

#include "app/forms.h"
#include "app/toasts.h"
#include "store/channels.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/channel_settings/fields.h"
#include "ui/server/server_dialogs.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/text_fields.h"

namespace ui::channel_settings {
namespace {

constexpr Choice<uint32_t> SHORT_SLOWMODES[] = {{0, "Off"},    {5, "5s"},    {10, "10s"},  {15, "15s"},  {30, "30s"},
                                                {60, "1m"},    {120, "2m"},  {300, "5m"},  {600, "10m"}, {900, "15m"},
                                                {1800, "30m"}, {3600, "1h"}, {7200, "2h"}, {21600, "6h"}};

struct QuickDialog {
  std::optional<Snowflake> channel;
  ChannelEdit saved, edited;
  bool confirming_delete = false;
  Opening opening{};
  auto kept() { return std::tie(saved, edited); }
};

void save(App& app) {
  const auto& dialog = app.state<QuickDialog>();
  if (!dialog.channel) return;
  app::send<QuickDialog>(app, routes::modify_channel(*dialog.channel, dialog.saved, dialog.edited),
                         [](App& app, QuickDialog* dialog, const ApiResult<json::Value>& answer) {
                           if (app::failed(app, answer, "Couldn't save the channel: {e}")) return;
                           app::toast(app, "Channel saved.");
                           if (dialog) *dialog = {};
                         });
}

void draw_fields(Ui& ui, ChannelEdit& edit, bool carries_messages) {
  if (text_field(ui, {.text = edit.name, .id = Id::of("quick_name"), .label = "CHANNEL NAME", .takes_focus = true})
          .submitted)
    modal::confirm(ui);
  if (!carries_messages) return;
  text_field(ui, {.text = edit.topic,
                  .id = Id::of("quick_topic"),
                  .label = "CHANNEL TOPIC",
                  .hint = TOPIC_HINT,
                  .rows = 3,
                  .limit = 1024});
  field_label(ui, "SLOWMODE");
  chips<uint32_t>(ui, edit.rate_limit_per_user, SHORT_SLOWMODES);
  ui.space(10);
  check_box(ui, edit.nsfw, "Age-Restricted Channel");
  ui.space(16);
}

// True: it is to be deleted.
bool draw_deletion(Ui& ui, bool& confirming) {
  const Colour danger = palette::legible(palette::current().danger);
  if (!confirming) {
    confirming = text_link(ui, "Delete Channel", danger).clicked();
    return false;
  }
  bool deletes = false;
  ui.row([&](Ui& ui) {
    label(ui, "Delete this channel for good?", fonts::plain(14), danger);
    deletes = button(ui, "Delete", {.kind = ButtonKind::Danger}).clicked();
    confirming = !button(ui, "Keep it", {.kind = ButtonKind::Neutral}).clicked();
  });
  return deletes;
}

}

void open_quick_dialog(App& app, Snowflake id) {
  if (const Channel* channel = store::channel(app.store(), id))
    app::open_form(app, {id}, QuickDialog{id, routes::edit_of(*channel), routes::edit_of(*channel)});
}

void draw_quick_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<QuickDialog>();
  const Channel* channel = dialog.channel ? store::channel(app.store(), *dialog.channel) : nullptr;
  if (!channel) return dialog.channel.reset();
  const modal::Dialog frame{.id = "channel_settings",
                            .title = "Channel Settings",
                            .confirm = "Save Changes",
                            .width = 488,
                            .opening = &dialog.opening,
                            .closes_when_sent = true,
                            .closes_outside = dialog.edited == dialog.saved && !dialog.confirming_delete,
                            .dim = modal::LIGHT_DIM};
  bool deletes = false;
  const modal::Answer answer = modal::show(ctx, frame, [&](Ui& ui) {
    // For a group, the service keeps only the name, and "deleting" a group would mean leaving it.
    const bool is_group = channel->type == ChannelType::GroupDm;
    draw_fields(ui, dialog.edited, holds_messages(channel->type) && !is_group);
    deletes = !is_group && draw_deletion(ui, dialog.confirming_delete);
  });
  if (deletes) server::delete_channel(app, channel->id);
  if (answer == modal::Confirmed) app.later(save);
  if (deletes || answer == modal::Dismissed) dialog = {};
}

}
