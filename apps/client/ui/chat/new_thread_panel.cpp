#include "ui/chat/new_thread_panel.h"

#include <set>
#include <string>
#include <utility>

#include "app/forms.h"
#include "app/messages/drafts.h"
#include "app/messages/new_threads.h"
#include "app/messages/outgoing_emoji.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/sending.h"
#include "base/text/characters.h"
#include "discord/routes/channels.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "toolkit/widgets.h"
#include "ui/composer/completion/completion.h"
#include "ui/composer/keys.h"
#include "ui/expression/emoji_popout.h"
#include "ui/rich_text/inline_tokens.h"
#include "ui/search/search.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/focus_at_end.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"

namespace ui::chat::new_thread {
namespace {

// The channels with an open form for a new thread. What is written in the form is in the channel's draft.
struct OpenForms {
  std::set<Snowflake> channels;
};

bool can_be_private(App& app, Snowflake id) {
  const Channel* channel = store::channel(app.store(), id);
  return channel && channel->type == ChannelType::Text && store::allows(app.store(), id, CREATE_PRIVATE_THREADS);
}

ChannelType thread_type(App& app, Snowflake parent, bool is_private) {
  const Channel* channel = store::channel(app.store(), parent);
  if (channel && channel->type == ChannelType::Announcement) return ChannelType::AnnouncementThread;
  return is_private ? ChannelType::PrivateThread : ChannelType::PublicThread;
}

void close(App& app, Snowflake channel) {
  if (const auto* sent = app::thread_on_its_way(app, channel)) sent->opening.set_left(true);
  app.state<OpenForms>().channels.erase(channel);  // its text is kept for the next time
  if (auto& form = app::draft(app, channel).thread; form.name.empty() && form.message.empty()) form.is_private = false;
}

void create(App& app, Snowflake channel) {
  if (!app.state<OpenForms>().channels.contains(channel)) return;  // it was closed in the same frame
  const drafts::NewThread& written = app::draft(app, channel).thread;
  if (composer::refuse_too_long(app, written.message)) return;
  const auto made = [channel](App& app, Snowflake thread, const drafts::NewThread& sent) {
    if (!sent.opening.is_left()) app.state<OpenForms>().channels.erase(channel);
    app::send_message(app, thread, {.written = {sent.message}});
  };
  const auto route = routes::create_thread(channel, app::name_of(app, channel, written),
                                           thread_type(app, channel, written.is_private));
  const auto ask = [route](App& app, std::string key) { app::send(app, route, std::move(key)); };
  app::create_thread(app, channel, ask, "Couldn't create the thread: {error}", made);
}

bool draw_title(Ui& ui) {
  constexpr float HEIGHT = 48;
  const auto& colours = palette::current();
  const Rect strip = ui.allocate({ui.available_width(), HEIGHT}).rect;
  const float y = strip.center().y;
  ui.painter().segment({strip.min.x, strip.max.y - 0.5f}, {strip.max.x, strip.max.y - 0.5f}, {1, colours.border});
  paint_icon(ui.painter(), {strip.min.x + 22, y}, icons::THREAD, 18, colours.text_faint);
  ui.painter().text({strip.min.x + 42, y}, LEFT_CENTER, i18n::translate("New Thread"), fonts::bold(16),
                    colours.header_primary);
  const Rect corner = Rect::around({strip.max.x - 24, y}, {28, 28});
  return close_button_at(ui, corner, Id::of("close_new_thread"), {.tooltip = "Close"}).clicked();
}

void draw_emoji_button(App& app, Ui& ui, Snowflake channel, Vec2 center) {
  const Rect box = Rect::around(center, {28, 28});
  const IconLook look{.glyph = 20, .tooltip = "Select emoji", .fill = NO_FILL};
  const Id field = app::thread_message(app, channel);
  if (!icon_button_at(ui, box, field.with("emoji"), icons::EMOJI, look).clicked()) return;
  const auto add = [=](App& app, drafts::NewThread& thread, const expression::ReactionEmoji& emoji) {
    focus_at_end(app.ctx(), field, thread.message += app::emoji_text(emoji));
  };
  app.later([=](App& app) {
    const auto find = [=](App& app) { return &app::draft(app, channel).thread; };
    expression::ask_for_emoji(app, {.at = box.min, .channel = channel, .picked = app::while_open(app, find, add)});
  });
}

bool draw_message_box(App& app, Ui& ui, Snowflake channel, bool is_creating) {
  std::string& message = app::draft(app, channel).thread.message;
  const Id id = app::thread_message(app, channel);
  const auto& colours = palette::current();
  const bool entered = ui.ctx().has_focus(id) && consume_plain_enter(ui.input());
  const Frame box{.inner = Margin::xy(12, 11),
                  .corners = CornerRadii::same(8),
                  .fill = colours.input_bg,
                  .line = {1, colours.border}};
  const Response shown = box.show(ui, [&](Ui& ui) {
    const std::string_view hint =
        i18n::translate(is_creating ? "Creating thread…" : "Enter a message to start the conversation!");
    const TextEdit field{.text = message,
                         .name = hint,
                         .id = id,
                         .multiline = true,
                         .width = ui.available_width() - 30,
                         .font = fonts::plain(15),
                         .colour = colours.text_normal,
                         .hint = Text(hint).font(fonts::plain(15)).colour(colours.text_muted)};
    ui.set_min_width(ui.available_width());
    const Response response = rich_text::place_with_tokens(ui, field, app.store(), {.channel_id = channel}).response;
    draw_emoji_button(app, ui, channel, {ui.max_rect().max.x - 10, response.rect.center().y});
    if (!is_creating && !ui.ctx().focused() && !open_layers::any(ui.ctx())) response.request_focus();
  });
  composer::draw_completion(app, channel, {ui.ctx(), id, message}, shown.rect);
  return entered && !is_creating && !text::trim(message).empty();
}

bool draw_form(App& app, Ui& ui, Snowflake channel, bool is_creating) {
  const auto& colours = palette::current();
  const Vec2 sign = ui.allocate({64, 64}).rect.center();
  ui.painter().circle(sign, 32, palette::faint(31));
  paint_icon(ui.painter(), sign, icons::THREAD, 28, colours.header_primary);
  ui.space(16);
  drafts::NewThread& thread = app::draft(app, channel).thread;
  text_field(ui, {.text = thread.name,
                  .id = app::thread_name(app, channel),
                  .label = "Thread Name",
                  .hint = "New Thread",
                  .limit = 100,
                  .width = ui.available_width()});
  if (can_be_private(app, channel))
    toggle_row(ui, "Private Thread", thread.is_private, "Only people you invite and moderators can see");
  return draw_message_box(app, ui, channel, is_creating);
}

}

void open(App& app, Snowflake channel) {
  app::take_up_thread(app, channel);
  app.state<OpenForms>().channels.insert(channel);
  search::close_search(app);  // its results would cover the form
  app.ctx().request_focus(app::thread_message(app, channel));
}

bool is_open(App& app) {
  const auto channel = app::place(app).channel;
  return channel && app.state<OpenForms>().channels.contains(*channel);
}

void draw(App& app, Ui& ui) {
  const Snowflake channel = *app::place(app).channel;
  const bool is_creating = app::thread_on_its_way(app, channel);
  const Landmark landmark(ui, i18n::translate("New Thread"));
  take_words(app.ctx(), app::thread_message(app, channel), ui.max_rect());
  const DraftField message{ui.ctx(), app::thread_message(app, channel), app::draft(app, channel).thread.message};
  if (ui.ctx().has_focus(message.id)) composer::take_completion_keys(app, message);  // Escape closes the list first
  const bool closes = draw_title(ui) || (!open_layers::any(ui.ctx()) && ui.input().consume(Key::Escape));
  constexpr float MARGIN = 16;
  const Panel foot{.side = Panel::Bottom,
                   .id = Id::of("new_thread_form"),
                   .line = false,
                   .fit = true,
                   .frame = Frame{.inner = {.left = MARGIN, .right = MARGIN, .bottom = MARGIN}}};
  // In a low window the message box can be seen, and the rest can be scrolled to.
  const float height = ui.available().y - MARGIN;
  const ScrollArea room{.max_size = {1e9f, height},
                        .min_scrolled = {64, height},  // otherwise the area stays as low as the panel is at first
                        .stick_to_end = true,
                        .animated = false};
  foot.show(ui, [&](Ui& ui) {
    room.show(ui, [&](Ui& ui) {
      if (draw_form(app, ui, channel, is_creating)) app.later([=](App& app) { create(app, channel); });
    });
  });
  if (closes) close(app, channel);
}

}
