#include "app/messages/removal.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "calls/voice_call.h"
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

struct Questions {
  std::optional<Snowflake> leave, remove;
};

modal::Answer ask(Context& ctx, std::string_view id, const Caption& title, const Caption& text,
                  const Caption& confirm) {
  return modal::show(
      ctx,
      {.id = id, .title = title, .confirm = confirm, .kind = ButtonKind::Danger, .width = 488, .dim = modal::LIGHT_DIM},
      [&](Ui& ui) { label(ui, text, fonts::plain(16), palette::current().text_normal); });
}

}

void ask_to_leave(App& app, Snowflake guild) {
  app.state<Questions>() = {.leave = guild};
}

void draw_leave_server_dialog(App& app, Context& ctx) {
  auto& asked = app.state<Questions>().leave;
  const Guild* guild = asked ? store::guild(app.store(), *asked) : nullptr;
  if (!guild) return asked.reset();
  const auto answer = ask(ctx, "leave_server", i18n::translate_format("Leave '{name}'", {{"name", guild->name}}),
                          "You won't be able to rejoin this server unless you are re-invited.", "Leave Server");
  if (answer == modal::Confirmed) {
    // Else the call would end as if somebody had thrown them out.
    if (const auto* call = voice_call::current(app); call && call->guild == guild->id)
      app.later(voice_call::leave_voice);
    app::request(app, routes::leave_guild(guild->id), "Couldn't leave the server: {e}");
  }
  if (answer != modal::Open) asked.reset();
}

// It goes at once, however late the gateway is.
void delete_channel(App& app, Snowflake channel) {
  const Channel* const known = store::channel(app.store(), channel);
  const bool is_category = known && known->type == ChannelType::Category;
  const auto answered = [=](App& app, const ApiResult<void>& answer, AsOf as_of) {
    if (app::failed(app, answer, "Couldn't delete the channel: {e}")) return;
    app::remove_channel(app, channel, as_of);
    app::toast(app, is_category ? "Category deleted." : "Channel deleted.");
  };
  app::request(app, routes::delete_channel(channel), answered);
}

void ask_to_delete_channel(App& app, Snowflake channel) {
  app.state<Questions>() = {.remove = channel};
}

void draw_delete_channel_dialog(App& app, Context& ctx) {
  auto& asked = app.state<Questions>().remove;
  const Channel* channel = asked ? store::channel(app.store(), *asked) : nullptr;
  if (!channel) return asked.reset();
  const char* title = channel->type == ChannelType::Category ? "Delete Category" : "Delete Channel";
  const auto answer = ask(ctx, "delete_channel", title,
                          i18n::translate_format("Are you sure you want to delete {what}? This cannot be undone.",
                                                 {{"what", name_in_question(*channel)}}),
                          title);
  if (answer == modal::Confirmed) delete_channel(app, channel->id);
  if (answer != modal::Open) asked.reset();
}

std::string name_in_question(const Channel& channel) {
  return (channel.type == ChannelType::Category ? "" : "#") + channel.name;
}

}
