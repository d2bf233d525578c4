#include "ui/warnings/quit_question.h"

#include "app/desktop/leaving.h"
#include "store/channels.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"

namespace ui::warnings {
namespace {

struct Loss {
  bool app::Losses::* is_lost;
  const char* text;
};
constexpr Loss LOSSES[] = {
    {&app::Losses::call, "You are in a call."},
    {&app::Losses::messages, "A message is still being sent."},
    {&app::Losses::changes, "Careful — you have unsaved changes!"},
    {&app::Losses::forms, "Careful — you have unsaved changes!"},
    {&app::Losses::files, "You have attached files that aren't sent yet."},
    {&app::Losses::drafts, "You have written something that isn't sent yet, and this computer can't keep it."},
};

// Logging out also deletes the saved drafts of the account.
constexpr const char* LOST_WITH_LOGIN = "You have written something that isn't sent yet, and logging out deletes it.";

std::string names_of(App& app, const std::vector<discord::model::Snowflake>& channels) {
  std::string names;
  for (const discord::model::Snowflake id : channels) {
    const store::Channel* channel = store::channel(app.store(), id);
    if (!channel) continue;  // a notice has shown these words to a user who lost the channel
    if (!names.empty()) names += ", ";
    if (channel->guild_id) names += '#';
    names += store::channel_name(app.store(), id);
  }
  return names;
}

}

void draw_quit_question(App& app, Context& ctx) {
  const auto& leaving = app.state<app::Leaving>();
  const app::Losses& lost = leaving.asked;
  if (!lost.any()) return;
  const bool logs_out = leaving.endings.front().account.has_value();
  const modal::Dialog dialog{
      .id = "quit_question",
      .title = logs_out ? "Log out anyway?" : "Quit anyway?",
      .confirm = logs_out ? "Log Out" : "Quit",
      .kind = ButtonKind::Danger,
      .width = 398,
      .closes_outside = false,  // it opens unasked, and the next click may be a second one on the window's cross
  };
  const modal::Answer answer = modal::show(ctx, dialog, [&](Ui& ui) {
    const auto& colours = palette::current();
    for (const auto& [is_lost, text] : LOSSES) {
      if (!(lost.*is_lost) || (is_lost == &app::Losses::forms && lost.changes)) continue;
      const bool goes_with_login = logs_out && is_lost == &app::Losses::drafts;
      label(ui, goes_with_login ? LOST_WITH_LOGIN : text, fonts::plain(16), colours.header_secondary);
    }
    if (const std::string places = names_of(app, lost.places); !places.empty())
      ui.label(Text(places).font(fonts::medium(16)).colour(colours.header_primary));
  });
  if (answer != modal::Open) app.later([answer](App& app) { app::answer_leaving(app, answer == modal::Confirmed); });
}

}
