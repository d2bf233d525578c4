#include "ui/composer/text_menu.h"

#include <algorithm>
#include <string>

#include "app/settings/preferences.h"
#include "local/prefs/chat.h"
#include "toolkit/text_editor.h"
#include "ui/widgets/menu.h"

namespace ui::composer {
namespace {

struct Misspelled {
  spellcheck::Range range;
  std::string word;
};

struct TextMenu {
  std::optional<Vec2> at;
  std::optional<Misspelled> misspelled;
  static constexpr auto lives = app::Lives::Channel;
};

using Change = std::function<void(App&, DraftField&)>;
using Items = std::vector<menu::Item<Change>>;

Items spelling_items(const Misspelled& misspelled) {
  const auto& [range, word] = misspelled;
  Items items;
  const auto suggestions = spellcheck::suggestions(word);
  if (!suggestions) items.push_back({.label = "Checking…", .enabled = false});
  if (suggestions && suggestions->empty()) items.push_back({.label = "No suggestions", .enabled = false});
  for (const std::string& suggestion : suggestions.value_or(std::vector<std::string>()))
    items.push_back({.label = suggestion, .action = [=](App&, DraftField& field) {
                       const size_t first = character_of(field.text, range.begin);
                       field.replace(first, character_of(field.text, range.end), suggestion);
                     }});
  items.push_back({.label = "Add to Dictionary", .action = [=](App&, DraftField&) { spellcheck::add_word(word); }});
  return items;
}

Items clipboard_items(const DraftField& field) {
  const bool has_selection = !field.selection().empty();
  const auto copy = [](DraftField& field, bool cut) {
    const auto [from, to] = std::minmax({field.selection().anchor, field.selection().cursor});
    field.ctx.copy_text(std::string(field.between(from, to)));
    if (cut) field.replace(from, to, "");
  };
  return {{.label = "Cut", .action = [=](App&, DraftField& field) { copy(field, true); }, .enabled = has_selection},
          {.label = "Copy", .action = [=](App&, DraftField& field) { copy(field, false); }, .enabled = has_selection},
          // Pastes as if the keys had been pressed, files and pictures too.
          {.label = "Paste", .action = [](App&, DraftField& field) { field.ctx.send({WindowCommand::RequestPaste}); }}};
}

void toggle_spellcheck(App& app, DraftField&) {
  auto& on = app.state<prefs::Chat>().spellcheck;
  on = !on;
  prefs::save(app);
}

bool still_there(const Misspelled& misspelled, std::string_view text) {
  const auto& [range, word] = misspelled;
  return range.end <= text.size() && text.substr(range.begin, range.end - range.begin) == word;
}

}

void open_text_menu(App& app, Vec2 at, const DraftField& field, std::optional<spellcheck::Range> misspelled) {
  auto& menu = app.state<TextMenu>();
  menu = {at, {}};
  if (!misspelled) return;
  const auto& [begin, end] = *misspelled;
  menu.misspelled = {*misspelled, field.text.substr(begin, end - begin)};
  spellcheck::request_suggestions(menu.misspelled->word);
}

bool text_menu_open(App& app) {
  return app.state<TextMenu>().at.has_value();
}

void draw_text_menu(App& app, DraftField field) {
  auto& state = app.state<TextMenu>();
  if (!state.at) return;
  if (state.misspelled && !still_there(*state.misspelled, field.text)) state.misspelled.reset();
  const Items items = menu::grouped<Change>({
      state.misspelled ? spelling_items(*state.misspelled) : Items(),
      clipboard_items(field),
      {{.label = "Spellcheck",
        .action = toggle_spellcheck,
        .mark = menu::Mark::Check,
        .on = app.state<prefs::Chat>().spellcheck}},
  });
  const auto outcome = menu::show(field.ctx, {.id = "composer_menu", .at = *state.at}, items);
  if (outcome.chosen) (*outcome.chosen)(app, field);
  if (outcome.open) return;
  state = {};
  field.ctx.request_focus(field.id);
}

}
