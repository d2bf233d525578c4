#include "ui/compose_tools/command_panel.h"

#include <algorithm>
#include <map>
#include <utility>

#include "app/account/login_state.h"
#include "app/keyboard.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/keyboard.h"
#include "ui/compose_tools/commands.h"
#include "ui/compose_tools/option_values.h"
#include "ui/interactions/interactions.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/text_fields.h"

namespace ui::compose_tools {
namespace {

struct PendingCommand {
  std::shared_ptr<const SlashCommand> command;
  std::vector<std::string> values;  // one for each option
};

// What the user has filled in is kept for each login and channel, like a draft, while they are elsewhere.
struct PendingCommands {
  std::map<Snowflake, PendingCommand> by_channel;
  std::map<Snowflake, PendingCommand> refused;  // the last one of each channel that waits until it is chosen again
};

struct Panel {
  bool is_shown = false;  // since the user opened this channel
  static constexpr auto lives = app::Lives::Channel;
};

// Null: none.
PendingCommand* pending_in(App& app, Snowflake channel) {
  auto& by_channel = app::login_state<PendingCommands>(app).by_channel;
  const auto found = by_channel.find(channel);
  return found == by_channel.end() ? nullptr : &found->second;
}

void put_pending(App& app, Snowflake channel, PendingCommand pending) {
  app::login_state<PendingCommands>(app).by_channel.insert_or_assign(channel, std::move(pending));
  app.state<Panel>().is_shown = false;
}

// Compares the contents, since the commands may have been loaded again.
bool is_same(const SlashCommand& one, const SlashCommand& other) {
  return one.application.id == other.application.id && one.options.size() == other.options.size() &&
         command_display_name(one) == command_display_name(other);
}

// A command that is refused or gets no answer comes back with what was typed. If the user has been writing a message or
// another command there since, it waits until they choose the command again. Otherwise it would take the words of their
// next message, and Enter would run it with them.
void send_command_use(App& app, const routes::Route<>& route, const std::string& nonce, Snowflake channel,
                      const PendingCommand& pending) {
  interactions::on_failure(app, nonce, [channel, pending, asked = app::now(app).actions](App& app) {
    const app::Moment now = app::now(app);
    const bool has_written = !app::draft(app, channel).text.empty() || (now.chat == channel && now.actions != asked);
    if (!has_written && !pending_in(app, channel)) return put_pending(app, channel, pending);
    app::login_state<PendingCommands>(app).refused.insert_or_assign(channel, pending);
  });
  interactions::send(app, route, nonce, "Couldn't run the command: {error}");
}

Id send_button_id() {
  return Id::of("command_send");
}

Id option_id(size_t place) {
  return Id::of("command_option", place);
}

bool takes_keys_by_id(const CommandOption& option) {
  return option.type != option_type::BOOLEAN && option.type != option_type::ATTACHMENT;
}

// The first option, or the button, so that Enter sends.
Id first_stop(const SlashCommand& command) {
  return !command.options.empty() && takes_keys_by_id(command.options[0]) ? option_id(0) : send_button_id();
}

bool is_written_in(const CommandOption& option) {
  using namespace option_type;
  constexpr uint64_t TYPED[] = {TEXT, INTEGER, NUMBER, USER, MENTIONABLE};
  return option.choices.empty() && std::ranges::find(TYPED, option.type) != std::end(TYPED);
}

// What is typed while a button of the panel has the focus goes to its first empty text field.
void take_words(App& app, const PendingCommand& pending) {
  for (size_t i = 0; i < pending.values.size(); ++i)
    if (is_written_in(pending.command->options[i]) && pending.values[i].empty())
      return take_words(app.ctx(), option_id(i));
}

// The panel takes the keyboard when it appears, but not if the user is working elsewhere when a refusal brings it back.
void take_keyboard(App& app, Context& ctx, Snowflake channel) {
  if (std::exchange(app.state<Panel>().is_shown, true)) return;
  if (!ctx.focused() || ctx.has_focus(app::message_box(app, channel)))
    ctx.request_focus(first_stop(*pending_in(app, channel)->command));
}

Result<void> run_command(App& app, Snowflake channel, const PendingCommand& pending) {
  const SlashCommand& command = *pending.command;
  if (!command.record) {
    const auto text = builtin_text(command.name, text::trim(pending.values[0]));
    if (!text) return std::unexpected(base::Error{std::string(i18n::translate("Fill in message first."))});
    app.later([channel, text](App& app) { app::send_message(app, channel, *text); });
    return {};
  }
  const auto interaction = interactions::begin_interaction(app, channel, command.application.id);
  if (!interaction) return std::unexpected(interaction.error());
  std::vector<std::optional<json::Value>> values;
  for (size_t i = 0; i < command.options.size(); ++i) {
    const auto value = option_value(app.store(), channel, command.options[i], pending.values[i]);
    if (!value) {
      if (takes_keys_by_id(command.options[i])) app.ctx().request_focus(option_id(i));
      return std::unexpected(value.error());
    }
    values.push_back(*value);
  }
  app::go_to_newest(app);  // where the answer will be
  send_command_use(app, routes::run_command(*interaction, command, values), interaction->nonce, channel, pending);
  return {};
}

using TextChoices = std::vector<Choice<std::string>>;

TextChoices channel_choices(const store::Store& store, Snowflake guild) {
  TextChoices choices;
  const auto ids = store->guild_channels.find(guild);
  if (ids == store->guild_channels.end()) return choices;
  for (const Snowflake id : ids->second) {
    const Channel* channel = store::channel(store, id);
    if (channel && channel->type != ChannelType::Category) choices.push_back({to_string(id), "#" + channel->name});
  }
  std::ranges::stable_sort(choices, {}, [](const auto& choice) { return choice.text.shown(); });
  return choices;
}

// None: the option isn't chosen from a list.
std::optional<TextChoices> choices_of(const store::Store& store, Snowflake channel, const CommandOption& option) {
  const Guild* guild = store::guild(store, store::guild_of(store, channel).value_or(Snowflake{}));
  TextChoices choices;
  for (const CommandChoice& choice : option.choices) choices.push_back({choice_text(choice), choice.name});
  if (!choices.empty()) return choices;
  if (option.type != option_type::CHANNEL && option.type != option_type::ROLE) return {};
  if (!guild) return choices;
  if (option.type == option_type::CHANNEL) return channel_choices(store, guild->id);
  for (const Role& role : guild->roles) choices.push_back({to_string(role.id), role.name});
  return choices;
}

struct Wishes {
  bool run = false, cancel = false;
};

void draw_header(Ui& ui, const SlashCommand& command, Wishes& wishes) {
  const palette::Palette& colours = palette::current();
  const Rect row = ui.allocate({ui.available_width(), 30}).rect;
  const Rect send{{row.max.x - button_width(ui, "Send"), row.min.y}, row.max};
  const Rect cancel = Rect::from_size({send.min.x - 36, row.min.y}, {30, 30});
  const Rect title = paint_line(ui, {row.min.x, row.center().y}, command_display_name(command), fonts::bold(15),
                                colours.header_primary, cancel.min.x - row.min.x);
  if (const float left = title.max.x + 8; !command.description.empty() && left + 32 < cancel.min.x)
    paint_line(ui, {left, row.center().y}, "— " + command.description, fonts::plain(13), colours.text_muted,
               cancel.min.x - left);
  wishes.cancel |= close_button_at(ui, cancel, Id::of("command_cancel"), {.glyph = 12, .tooltip = "Cancel"}).clicked();
  wishes.run |= button_at(ui, send, send_button_id(), "Send").clicked();
}

// True: Enter was pressed in the field.
bool draw_text_option(Ui& ui, const CommandOption& option, Id id, std::string& value) {
  const bool is_user = option.type == option_type::USER || option.type == option_type::MENTIONABLE;
  const std::string hint = is_user
                               ? i18n::translate_format("{hint} (user ID or username)", {{"hint", option.description}})
                               : option.description;
  const FieldAnswer answer = text_field(ui, {.text = value, .id = id, .label = only_heard(option.name), .hint = hint});
  if (answer.submitted) answer.response.request_focus();  // keeps the focus, since the command may be refused
  return answer.submitted;
}

void draw_option(App& app, Ui& ui, Snowflake channel, size_t place, Wishes& wishes) {
  constexpr Vec2 NAME{130, 26};
  const palette::Palette& colours = palette::current();
  auto& pending = *pending_in(app, channel);
  const CommandOption& option = pending.command->options[place];
  std::string& value = pending.values[place];
  ui.spacing().x = 8;
  const Rect name = ui.allocate(NAME).rect;
  if (const auto choices = choices_of(app.store(), channel, option)) {
    select_box<std::string>(
        ui, option_id(place), value, *choices,
        {.width = ui.available_width(), .list_height = 240, .text_size = 15, .placeholder = option.description});
  } else if (option.type == option_type::BOOLEAN) {
    // A check box that was never touched isn't sent.
    bool on = value == "true";
    const Response box = check_box(ui, on);
    if (box.changed()) value = on ? "true" : "false";
    box.describe(WidgetNode::Checkbox, option.name, on ? "on" : "off");
  } else if (option.type == option_type::ATTACHMENT) {
    label(ui, "File options aren't supported yet", fonts::plain(13), colours.text_muted);
  } else {
    wishes.run |= draw_text_option(ui, option, option_id(place), value);
  }
  paint_line(ui, {name.min.x, ui.min_rect().center().y}, option.name + (option.required ? "*" : ""), fonts::bold(13),
             colours.header_primary, NAME.x);
}

// A command may have 25 options, so they scroll.
void draw_options(App& app, Ui& ui, Snowflake channel, Wishes& wishes) {
  const size_t count = pending_in(app, channel)->values.size();
  if (count == 0) return;
  const float height = ui.ctx().screen_rect().height() * 0.45f;
  const ScrollArea room{.id = Id::of("command_options"), .max_size = {1e9f, height}, .min_scrolled = {0, height}};
  room.show(ui, [&](Ui& ui) {
    for (size_t i = 0; i < count; ++i) {
      ui.space(6);
      ui.row([&](Ui& ui) { draw_option(app, ui, channel, i, wishes); });
    }
  });
}

}

bool open_command_panel(App& app, Snowflake channel, std::shared_ptr<const SlashCommand> command,
                        std::string_view words) {
  std::vector<std::string> values(command->options.size());
  auto& refused = app::login_state<PendingCommands>(app).refused;
  if (const auto found = refused.find(channel); found != refused.end() && is_same(*found->second.command, *command))
    values = refused.extract(found).mapped().values;
  const auto written = std::ranges::find_if(command->options, is_written_in);
  const bool takes_words = written != command->options.end();
  if (takes_words && !words.empty()) values[size_t(written - command->options.begin())] = words;
  put_pending(app, channel, {std::move(command), std::move(values)});
  return takes_words;
}

void close_command_panel(App& app, Snowflake channel) {
  app::login_state<PendingCommands>(app).by_channel.erase(channel);
  app.state<app::ComposerOrders>().focus = true;
  app.ctx().request_redraw();
}

bool is_command_panel_open(App& app, Snowflake channel) {
  return pending_in(app, channel) != nullptr;
}

void draw_command_panel(App& app, Ui& ui, Snowflake channel) {
  const PendingCommand& pending = *pending_in(app, channel);
  Context& ctx = ui.ctx();
  const bool hears_escape = !open_layers::any(ctx) && !ctx.any_popup_open();
  Wishes wishes{.cancel = hears_escape && ui.input().consume(Key::Escape)};
  take_words(app, pending);
  draw_header(ui, *pending.command, wishes);
  draw_options(app, ui, channel, wishes);
  take_keyboard(app, ctx, channel);
  if (wishes.cancel) return close_command_panel(app, channel);
  if (!wishes.run) return;
  if (const auto ran = run_command(app, channel, pending))
    close_command_panel(app, channel);
  else
    app::toast_error(app, ran.error().text);
}

}
