/*
 * Asks before a server is left or a channel is deleted, and sends the request once the user
 * agrees. The ask_to_ functions only put an id into the app's state. The draw functions look that
 * id up in the store, show the question and hand a confirmed action to app.later. Deleting has a
 * second way in, delete_channel, which skips the question; both ways handle the answer with
 * when_deleted.
 */
#include "app/forms.h"
#include "app/messages/removal.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "calls/connection.h"
#include "discord/routes/channels.h"
#include "discord/routes/guilds.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server/server_dialogs.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"

namespace ui::server {
namespace {

// Each dialog stays open until its request is answered.
struct LeaveDialog {
  std::optional<Snowflake> guild;
  Opening opening{};
};

struct DeleteDialog {
  std::optional<Snowflake> channel;
  Opening opening{};
};

modal::Answer ask(Context& ctx, std::string_view id, const Caption& title, const Caption& text, const Caption& confirm,
                  const Opening& opening) {
  return modal::show(ctx,
                     {.id = id,
                      .title = title,
                      .confirm = confirm,
                      .kind = ButtonKind::Danger,
                      .width = 488,
                      .opening = &opening,
                      .closes_when_sent = true,
                      .dim = modal::LIGHT_DIM},
                     [&](Ui& ui) { label(ui, text, fonts::plain(16), palette::current().text_normal); });
}

void leave(App& app, Snowflake guild) {
  // A call in the server is left first. Otherwise it would end as if somebody had thrown the user out.
  if (voice_call::is_in_guild(app, guild)) voice_call::leave_voice(app);
  app::send<LeaveDialog>(app, routes::leave_guild(guild),
                         [](App& app, LeaveDialog* dialog, const ApiResult<void>& answer) {
                           // Failure is checked first, so a refused request keeps the dialog's
                           // state. The pointer can be null, hence the check before the reset.
                           if (!app::failed(app, answer, "Couldn't leave the server: {e}") && dialog) *dialog = {};
                         });
}

// Removes the channel with the answer, without waiting for the gateway.
auto when_deleted(const store::Store& store, Snowflake channel) {
  const Channel* const known = store::channel(store, channel);
  // Looked up before the request goes out, since the channel may be gone from the store by the
  // time of the answer. An unknown channel counts as no category.
  const bool is_category = known && known->type == ChannelType::Category;
  return [=](App& app, const ApiResult<void>& answer, AsOf as_of) {
    if (app::failed(app, answer, "Couldn't delete the channel: {e}")) return;
    app::remove_channel(app, channel, as_of);
    app::toast(app, is_category ? "Category deleted." : "Channel deleted.");
  };
}

void delete_from_dialog(App& app, Snowflake channel) {
  // The dialog's state isn't touched here. Once the channel is out of the store,
  // draw_delete_channel_dialog finds nothing under the id and resets it.
  const auto answered = [take = when_deleted(app.store(), channel)](App& app, DeleteDialog*,
                                                                    const ApiResult<void>& answer,
                                                                    AsOf as_of) { take(app, answer, as_of); };
  app::send<DeleteDialog>(app, routes::delete_channel(channel), answered);
}

}

void ask_to_leave(App& app, Snowflake guild) {
  // Replaces the whole state, so an earlier question gives way and the opening starts afresh.
  app.state<LeaveDialog>() = {.guild = guild};
}

void draw_leave_server_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<LeaveDialog>();
  const Guild* guild = dialog.guild ? store::guild(app.store(), *dialog.guild) : nullptr;
  // Also ends the question when the server disappears from the store while it is being asked.
  if (!guild) return dialog.guild.reset();
  const auto answer =
      ask(ctx, "leave_server", i18n::translate_format("Leave '{name}'", {{"name", guild->name}}),
          "You won't be able to rejoin this server unless you are re-invited.", "Leave Server", dialog.opening);
  // Captures the id, not the pointer into the store, which may no longer hold when the action
  // runs.
  if (answer == modal::Confirmed) app.later([id = guild->id](App& app) { leave(app, id); });
  if (answer == modal::Dismissed) dialog = {};
}

void delete_channel(App& app, Snowflake channel) {
  app::request(app, routes::delete_channel(channel), when_deleted(app.store(), channel));
}

void ask_to_delete_channel(App& app, Snowflake channel) {
  app.state<DeleteDialog>() = {.channel = channel};
}

void draw_delete_channel_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<DeleteDialog>();
  const Channel* channel = dialog.channel ? store::channel(app.store(), *dialog.channel) : nullptr;
  if (!channel) return dialog.channel.reset();
  // Serves as the heading and as the text of the confirm button.
  const char* title = channel->type == ChannelType::Category ? "Delete Category" : "Delete Channel";
  const auto answer = ask(ctx, "delete_channel", title,
                          i18n::translate_format("Are you sure you want to delete {what}? This cannot be undone.",
                                                 {{"what", name_in_question(*channel)}}),
                          title, dialog.opening);
  if (answer == modal::Confirmed) app.later([id = channel->id](App& app) { delete_from_dialog(app, id); });
  if (answer == modal::Dismissed) dialog = {};
}

std::string name_in_question(const Channel& channel) {
  // The parentheses keep the name in both cases: without them a category would give an empty
  // string, as + binds tighter than ?:.
  return (channel.type == ChannelType::Category ? "" : "#") + channel.name;
}

}
