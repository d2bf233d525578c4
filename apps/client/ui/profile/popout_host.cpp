#include "ui/profile/popout_host.h"

#include <map>
#include <utility>

#include "app/account/login_state.h"
#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "base/text/characters.h"
#include "store/channels.h"
#include "toolkit/groups.h"
#include "toolkit/text_gaps.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/header/profile_effect.h"
#include "ui/profile/header/status_answer.h"
#include "ui/profile/message_field.h"
#include "ui/profile/profile_card.h"
#include "ui/widgets/motion.h"
#include "ui/widgets/popout.h"

namespace ui::profile {
namespace {

constexpr float WIDTH = 300, THEME_BORDER = 2;

// Replies to statuses that aren't sent yet. They are kept apart from the drafts of the conversations.
struct StatusAnswers {
  std::map<Snowflake, std::string> to;
};

drawcore::Shape shadow_below(const Rect& card) {
  return {drawcore::shape::RectangleSpec{
      .rect = card.moved({0, 12}), .corners = CornerRadii::same(8), .fill = palette::black(61), .blur = 24}};
}

void draw_contents(App& app, Ui& ui, const ShownPerson& shown, UserPopout& popout) {
  name_layer(ui, WidgetDetails::Dialog, shown.name());
  motion::request(ui.ctx(), ui.layer(), {.kind = motion::Kind::Slide, .offset = {0, -10}, .restart = shown.id().value});
  const float border = shown.theme ? THEME_BORDER : 0;
  const size_t behind = ui.painter().reserve();
  const Response card = ui.scope([&](Ui& ui) {
    draw_card(app, ui, shown,
              {.width = WIDTH + 2 * border,
               .inset = border,
               .message = &message_to(app, shown.id()),
               .answered = !!popout.answered});
  });
  draw_profile_effect(app, ui, shown, card.rect);
  ui.painter().set(behind, {drawcore::shape::List{shadow_below(card.rect), card_shape(card.rect, shown.theme)}});
}

}

void toggle_user_popout(App& app, const User& user, std::optional<Snowflake> guild, Vec2 at) {
  auto& popout = app.state<UserPopout>();
  const bool was_open = (popout.user && popout.user->id == user.id) || popout.pressed_away == user.id;
  popout = was_open ? UserPopout{} : UserPopout{.user = user, .guild = guild, .at = at};
}

void close_profiles(App& app) {
  app.state<UserPopout>().user.reset();
  close_full_profile(app);
}

void draw_user_popout(App& app, Context& ctx) {
  auto& popout = app.state<UserPopout>();
  const PointerState& pointer = ctx.input().pointer;
  if (!pointer.any_down() && !pointer.any_released()) popout.pressed_away.reset();
  if (!popout.user) return;
  const ShownPerson shown = look_up(app, *popout.user, popout.guild, Surface::Popout);
  const std::string id = "user_popout" + to_string(shown.id());
  const popout::Popout place{.id = id, .at = popout.at, .frame = Frame{}};
  if (popout::show(ctx, place, [&](Ui& ui) { draw_contents(app, ui, shown, popout); })) return;
  popout = {.pressed_away = pointer.any_pressed() ? std::optional(shown.id()) : std::nullopt};
}

std::string& message_to(App& app, Snowflake user) {
  const auto& popout = app.state<UserPopout>();
  if (popout.answered && popout.user && popout.user->id == user) return app::login_state<StatusAnswers>(app).to[user];
  const discord::model::Channel* conversation = store::direct_message_with(app.store(), user);
  if (conversation) app::move_draft(app, user, conversation->id);  // it was begun before there was a conversation
  return app::draft(app, conversation ? conversation->id : user).text;
}

void start_status_reply(App& app, Snowflake user, std::string status) {
  app.state<UserPopout>().answered = std::move(status);
  app.ctx().request_focus(message_field_id(user));
}

void send_popout_message(App& app) {
  auto& popout = app.state<UserPopout>();
  if (!popout.user) return;
  std::string& written = message_to(app, popout.user->id);
  if (popout.answered) {
    const std::string text(text::trim(written));
    if (text.empty()) return;
    written.clear();
    return reply_to_status(app, *popout.user, *std::exchange(popout.answered, {}), text);
  }
  const Snowflake user = popout.user->id;
  toolkit::TextGaps message = toolkit::take_text(app.ctx(), message_field_id(user), written);
  popout = {};
  app::message_user(app, user, std::move(message));
}

std::optional<Id> direct_message_field(App& app) {
  const auto& popout = app.state<UserPopout>();
  return popout.user && !popout.answered ? std::optional(message_field_id(popout.user->id)) : std::nullopt;
}

}
