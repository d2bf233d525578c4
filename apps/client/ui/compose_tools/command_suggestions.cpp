#include "ui/compose_tools/command_suggestions.h"

#include <algorithm>
#include <utility>

#include "app/pages.h"
#include "app/requests.h"
#include "app/settings/user_settings.h"
#include "backend/commands/music.h"
#include "backend/link.h"
#include "base/text/characters.h"
#include "base/text/shorten.h"
#include "base/text/strings.h"
#include "discord/routes/account.h"
#include "discord/routes/interactions.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "text/format/service_labels.h"
#include "ui/compose_tools/command_panel.h"
#include "ui/compose_tools/command_picker.h"
#include "ui/widgets/input_queries.h"

namespace ui::compose_tools {
namespace {

struct Suggestions {
  std::string draft;  // the draft that `selected` and `is_dismissed` are for
  bool is_dismissed = false;
  size_t selected = 0;
  bool is_steered = false;   // the user has moved the selection since the last letter
  bool is_accepted = false;  // Enter or Tab was pressed while the commands were still loading
  ListKeys keys;
  std::optional<std::string> application;
  std::optional<Rect> rect;
  static constexpr auto lives = app::Lives::Channel;
};

struct SpotifyPlaylists {
  bool is_asked = false;
  Playlists answer;
};

// Asks Spotify only once its name is being typed.
void ask_for_playlists(App& app, const json::Value& connections, std::string_view typed) {
  constexpr std::string_view COMMAND = "/spotify";
  const auto is_spotify = [](const json::Value& account) { return account["type"].text() == "spotify"; };
  if (typed.size() < 3 || !COMMAND.starts_with(typed.substr(0, COMMAND.size()))) return;
  if (!std::ranges::any_of(connections.items(), is_spotify)) return;
  if (std::exchange(app.state<SpotifyPlaylists>().is_asked, true)) return;
  const auto keep = [](App& app, ApiResult<json::Value>&& answer) {
    app.state<SpotifyPlaylists>().answer = std::move(answer);
  };
  send_command(app.link(), commands::FetchSpotifyPlaylists{app::answer_key(app, keep)});
}

CommandEntries load_connection_commands(App& app, std::string_view typed) {
  const auto connections = app::load(app, routes::connections());
  if (!connections) return {};
  ask_for_playlists(app, *connections, typed);
  return connection_commands(*connections, app.state<SpotifyPlaylists>().answer);
}

// True for one word, or for the beginning of a command of several words. Anything else is a message that begins with a
// slash.
bool is_command_in_progress(std::string_view typed, const CommandEntries& all) {
  return text::words(typed).front() == typed || std::ranges::any_of(all, [&](const CommandEntry& entry) {
           return text::lower(command_display_name(*entry.command)).starts_with(typed);
         });
}

struct Loaded {
  bool is_whole;
  Caption notice;  // shown if nothing matches
};

Loaded load_application_commands(App& app, Snowflake channel, CommandEntries& entries) {
  const auto guild = store::guild_of(app.store(), channel);
  Caption notice = "No commands match that";
  bool is_loading = false;
  for (const auto& route :
       {guild ? routes::guild_commands(*guild) : routes::conversation_commands(channel), routes::own_commands()}) {
    const auto index = app::load(app, route);
    if (index)
      add_commands(entries, *index);
    else if (index.error)
      notice = i18n::translate_format("Couldn't load commands: {error}", {{"error", format::cause(index.error->text)}});
    else
      is_loading = true;
  }
  return {!is_loading, is_loading ? Caption("Loading commands…") : notice};
}

CommandEntries filter_commands(CommandEntries entries, std::string_view typed,
                               const std::optional<std::string>& application) {
  const std::string_view query = typed.substr(std::min(typed.find_first_not_of('/'), typed.size()));
  std::erase_if(entries, [&](const CommandEntry& entry) {
    return (application && entry.command->application.name != application) || !command_matches_query(entry, query);
  });
  return entries;
}

// Enter runs the command that was typed: for "/me" that isn't "/timer", though its name contains "me".
size_t best_match(const CommandEntries& matches, std::string_view typed) {
  const auto rank = [&](const CommandEntry& entry) {
    const std::string name = text::lower(command_display_name(*entry.command));
    return name == typed ? 0 : name.starts_with(typed) ? 1 : 2;
  };
  return size_t(std::ranges::min_element(matches, {}, rank) - matches.begin());
}

std::optional<std::string> choose(App& app, Snowflake channel, const CommandEntry& entry) {
  if (!entry.connection.empty()) return entry.insert;
  open_command_panel(app, channel, entry.command);
  return "";
}

}

bool take_command_keys(App& app, Context& ctx, std::string_view draft) {
  auto& state = app.state<Suggestions>();
  if (!state.rect || state.draft != draft) return false;
  state.keys = take_completion_keys(ctx.input(), true);
  state.is_dismissed |= state.keys.escape;
  state.is_accepted &= !state.keys.escape;
  return true;
}

std::optional<std::string> suggest_commands(App& app, Context& ctx, Snowflake channel, std::string_view draft,
                                            const Rect& box) {
  auto& state = app.state<Suggestions>();
  if (!draft.starts_with('/')) {
    state = {};
    return {};
  }
  const ListKeys keys = std::exchange(state.keys, {});
  const bool is_edited = state.draft != draft;
  if (is_edited && state.is_accepted && draft.starts_with(state.draft))  // Enter has ended the command's name
    return state.draft + ' ' + std::string(draft.substr(state.draft.size()));
  if (is_edited) state = {.draft = std::string(draft), .application = state.application};
  state.rect.reset();
  const std::string typed = text::lower(draft);
  CommandEntries all = load_connection_commands(app, typed);
  if (state.is_dismissed) return {};
  const Loaded loaded = load_application_commands(app, channel, all);
  add_builtin_commands(all);
  if (const auto mine = store::my_channel_permissions(app.store(), channel))
    std::erase_if(all, [&](const CommandEntry& entry) { return (entry.command->needed.bits & ~mine->bits) != 0; });
  if (!is_command_in_progress(typed, all)) return {};

  const CommandEntries matches = filter_commands(all, typed, state.application);
  state.is_steered |= keys.steps != 0;
  if (!state.is_steered) state.selected = best_match(matches, typed);
  const auto count = std::max<ptrdiff_t>(std::ssize(matches), 1);
  state.selected = size_t(((ptrdiff_t(state.selected) + keys.steps) % count + count) % count);
  const size_t selected = state.selected;
  const PickerAnswer answer = draw_command_picker(
      ctx, {box, all, matches, loaded.notice, state.application, state.selected, keys.moved || is_edited});
  state.is_steered |= state.selected != selected;
  state.rect = answer.rect;
  if (answer.clicked) return choose(app, channel, matches[*answer.clicked]);
  const bool is_accepted = keys.accepted() || state.is_accepted;
  if (is_accepted && !matches.empty()) return choose(app, channel, matches[state.selected]);
  state.is_accepted = is_accepted && !loaded.is_whole;
  return {};
}

bool run_typed_command(App& app, Snowflake channel, DraftField field) {
  if (!field.text.starts_with('/')) return false;
  CommandEntries all;
  const bool is_whole = load_application_commands(app, channel, all).is_whole;
  add_builtin_commands(all);
  for (const CommandEntry& entry : all) {
    const std::string name = text::lower(command_display_name(*entry.command)) + ' ';
    const std::string_view typed = text::first_characters(field.text, text::length(name));  // perhaps in fewer bytes
    if (text::lower(typed) != name) continue;
    const std::string words(text::trim(field.text.substr(typed.size())));
    const auto said = entry.command->record ? std::nullopt : builtin_text(entry.command->name, words);
    const bool is_taken = said || open_command_panel(app, channel, entry.command, words);
    field.replace(0, is_taken ? text::length(field.text) : text::length(name), said.value_or(""));
    field.ctx.request_focus(field.id);
    return !said;
  }
  app.state<Suggestions>().is_accepted = !is_whole;
  return !is_whole;
}

bool awaits_commands(App& app) {
  const auto& state = app.state<Suggestions>();
  return state.is_accepted && !state.rect;
}

std::optional<Rect> command_picker_rect(App& app) {
  return app.state<Suggestions>().rect;
}

void reset_command_picker(App& app) {
  app.state<Suggestions>() = {};
}

void connections_changed(App& app, json::Reader& data) {
  app::connections_changed(app, data);
  app.state<SpotifyPlaylists>() = {};
}

void guild_commands_changed(App& app, json::Reader& reader) {
  if (const auto guild = discord::model::id_from(reader.value()["guild_id"]))
    app::reload(app, routes::guild_commands(*guild));
}

}
