#include "ui/group_dm/leave_dialog.h"

#include <optional>
#include <string>

#include "app/forms.h"
#include "app/messages/removal.h"
#include "base/log.h"
#include "discord/routes/channels.h"
#include "store/channels.h"
#include "store/names.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/named_sentence.h"

namespace ui::group_dm {
namespace {

struct LeaveDialog {
  std::optional<Snowflake> group;
  bool silent = false;
  Opening opening{};
};

void leave(App& app) {
  const auto& dialog = app.state<LeaveDialog>();
  if (!dialog.group) return;
  const Snowflake group = *dialog.group;
  log::info("talverno::ui::group_dm", "group dm: leaving {} (silent={})", group.value, dialog.silent);
  app::send<LeaveDialog>(app, routes::close_conversation(group, dialog.silent),
                         [=](App& app, LeaveDialog*, const ApiResult<json::Value>& answer, AsOf as_of) {
                           if (!app::failed(app, answer, "Couldn't leave the group: {e}"))
                             app::remove_channel(app, group, as_of);
                         });
}

const Channel* find_group(const store::Store& store, std::optional<Snowflake> id) {
  const Channel* channel = id ? store::channel(store, *id) : nullptr;
  return channel && channel->type == ChannelType::GroupDm ? channel : nullptr;
}

TextJob question(std::string_view name) {
  return named_sentence(
      i18n::pieces_of(
          "Are you sure you want to leave {name}? You won't be able to rejoin this group unless you are re-invited."),
      name);
}

}

void ask_to_leave(App& app, Snowflake group) {
  app.state<LeaveDialog>() = {.group = group};
}

void draw_leave_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<LeaveDialog>();
  const Channel* group = find_group(app.store(), dialog.group);
  if (!group) return dialog.group.reset();

  const std::string name(store::channel_display_name(app.store(), *group));
  const auto answer = modal::show(ctx,
                                  {.id = "leave_group",
                                   .title = i18n::translate_format("Leave '{name}'", {{"name", name}}),
                                   .confirm = "Leave Group",
                                   .kind = ButtonKind::Danger,
                                   .foot = modal::Foot::Halves,
                                   .opening = &dialog.opening,
                                   .closes_when_sent = true},
                                  [&](Ui& ui) {
                                    ui.label(question(name));
                                    ui.space(12);
                                    check_box(ui, dialog.silent, "Leave without notifying other members");
                                  });
  if (answer == modal::Confirmed) app.later(leave);
  if (answer == modal::Dismissed) dialog = {};
}

}
