#include "ui/chat/footer.h"

#include <string>

#include <fmt/format.h>

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/message_requests.h"
#include "discord/addresses.h"
#include "discord/api/service_clock.h"
#include "store/names.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "toolkit/groups.h"
#include "ui/composer/composer.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::chat {
namespace {

void draw_official_row(Ui& ui) {
  const auto& colours = palette::current();
  paint_icon(ui.painter(), ui.allocate({24, 32}).rect.center(), icons::SHIELD, 24, colours.interactive_normal);
  ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
    Visuals& visuals = ui.style().visuals;
    visuals.inactive.fill = visuals.hovered.fill = visuals.active.fill = colours.bg_window;
    const Text caption = Text(i18n::translate("Learn More")).font(fonts::bold(13)).colour(colours.header_primary);
    if (ui.button(caption).hand().clicked())
      ui.ctx().open_url(std::string(discord::addresses::SUPPORT) + "/hc/search?query=official+messages");
    ui.with_layout(Layout::column(), [&](Ui& ui) {
      label(ui, "This chat is reserved for official Discord notifications.", fonts::bold(14), colours.header_primary);
      label(ui, "Discord will never ask you for your password or account token.", fonts::plain(12), colours.text_muted);
    });
  });
}

void draw_official_notice(App&, Ui& ui, const Channel&) {
  const auto& colours = palette::current();
  const Frame card{.inner = Margin::xy(14, 10),
                   .corners = CornerRadii::same(8),
                   .fill = colours.input_bg,
                   .line = {1, colours.border}};
  card.show(ui, [&](Ui& ui) { ui.row(draw_official_row); });
}

void draw_message_request(App& app, Ui& ui, const Channel& channel) {
  frames::sunken(Margin::same(12)).show(ui, [&](Ui& ui) {
    ui.row([&](Ui& ui) {
      const auto answer = [&](bool accept) {
        app.later([id = channel.id, accept](App& app) { app::answer_message_request(app, id, accept); });
      };
      if (button(ui, "Accept DM").clicked()) answer(true);
      if (button(ui, "Decline", {.kind = ButtonKind::Neutral}).clicked()) answer(false);
      ui.column([](Ui& ui) {
        ui.set_min_width(ui.available_width());
        ui.space(8);
        label(ui, "Accept the request to send a message, view attachments and use links.", fonts::plain(15),
              palette::current().text_muted);
      });
    });
  });
}

// A user who is timed out sees until when. At that time the message box comes back by itself.
std::string why_no_message(App& app, const Channel& channel) {
  if (store::must_accept_rules(app.store(), channel.id))
    return std::string(i18n::translate("Accept this server's rules on Discord's website to write here."));
  const auto end = store::my_timeout_end(app.store(), channel.id);
  if (!end) return std::string(i18n::translate("You do not have permission to send messages in this channel."));
  app.ctx().request_redraw_after(*end - double(discord::http::service_now_ms()) / 1000);
  return i18n::translate_format("You are timed out until {when}.",
                                {{"when", format::message_time(format::timestamp_of(*end * 1000))}});
}

// Takes the keyboard as the message box would, but only when a screen reader is listening: others would wonder about
// the focus ring.
void tell_no_permission(App& app, const Response& notice, const Channel& channel, std::string_view why) {
  Context& ctx = app.ctx();
  if (!has_listener(ctx)) return;
  notice.describe(WidgetNode::Label, fmt::format("{}: {}", store::channel_display_name(app.store(), channel), why));
  const bool is_asked = std::exchange(app.state<app::ComposerOrders>().focus, false);
  const bool is_free = !ctx.focused() || !ctx.last_response(*ctx.focused());  // also if the message box has just gone
  if (is_asked || (is_free && !open_layers::any(ctx))) notice.request_focus();
}

// If the user was writing when they lost the right to, they can copy their text.
void draw_no_permission(App& app, Ui& ui, const Channel& channel) {
  const auto& colours = palette::current();
  const std::string why = why_no_message(app, channel);
  const Rect box = ui.allocate({ui.available_width(), 52}).rect;
  const Response notice = ui.interact(box, Id::of("no_permission", channel.id), {.focusable = true});
  tell_no_permission(app, notice, channel, why);
  ui.painter().rect(box.grown(-1), CornerRadii::same(7), colours.input_bg, {1, colours.border});
  Rect room = box.grown(-16, 0);
  if (const std::string& words = app::draft(app, channel.id).text; !words.empty()) {
    ui.child({.rect = room, .layout = Layout::row_from_right()}, [&](Ui& ui) {
      const Response link = text_link(ui, "Copy Text");
      if (link.clicked()) ui.ctx().copy_text(words);
      room.max.x = link.rect.min.x - 16;
    });
  }
  paint_fitted_caption(ui, {room.min.x, room.center().y}, LEFT_CENTER, why, fonts::plain(15), colours.text_muted,
                       room.width());
}

struct Footer {
  const char* id;
  Margin margin;
  void (*draw)(App&, Ui&, const Channel&);
};
constexpr Footer OFFICIAL{"system_notice", {16, 16, 4, 12}, draw_official_notice};
constexpr Footer MESSAGE_REQUEST{"message_request", {16, 16, 4, 16}, draw_message_request};
constexpr Footer COMPOSER{"composer", {8, 8, 2, 8}, composer::draw};
constexpr Footer NO_PERMISSION{"no_permission", {16, 16, 2, 24}, draw_no_permission};

const Footer& footer_of(App& app, const Channel& channel) {
  if (channel.is_message_request) return MESSAGE_REQUEST;
  if (channel.type == ChannelType::Dm && !channel.recipients.empty() && channel.recipients[0].system) return OFFICIAL;
  return store::can_send_messages(app.store(), channel.id) ? COMPOSER : NO_PERMISSION;
}

}

void draw_footer(App& app, Ui& ui, const Channel& channel) {
  const Footer& footer = footer_of(app, channel);
  const Panel panel{
      .side = Panel::Bottom,
      .id = Id::of(footer.id),
      .min = 20,
      .line = false,
      .fit = true,
      .frame = Frame{.inner = footer.margin, .fill = panel_fill(palette::current(), palette::current().bg_primary)}};
  panel.show(ui, [&](Ui& ui) {
    const Group part(ui, WidgetNode::Group, i18n::translate("Message"));
    footer.draw(app, ui, channel);
  });
}

}
