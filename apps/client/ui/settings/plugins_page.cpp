/*
 * Draws one card for each entry of the plug-in host: id, switch, description, crash notice and,
 * folded away, a row for each setting. The entries are read afresh in every pass and drawing
 * doesn't write to them. A switch or setting row edits a local copy and hands the new value to
 * app.later, and that job changes the host. Cards and jobs name a plug-in by its index in the
 * host's entries, so that order has to stay the same between a draw and its job.
 */
#include <cmath>
#include <set>

#include "app/settings/plugins.h"
#include "plindor/decimal.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"

namespace ui::settings {
namespace {

using plindor::PluginEntry, plindor::SettingDef, plindor::SettingValue;

// Holds indices into the host's entries. This is view state kept with the settings frame, and it
// isn't part of the saved plug-in configuration.
struct Unfolded {
  std::set<size_t> plugins;  // whose settings show
};

// One row of a plug-in's settings. Each form returns the new value in the pass in which the user changes it.
struct SettingRow {
  using Changed = std::optional<SettingValue>;

  Ui& ui;
  const SettingDef& row;
  const plindor::PluginSettings& settings;

  // An empty result means no change, which isn't the same as false: switching off returns an
  // optional that holds false, and the caller tests whether the optional is filled.
  Changed operator()(SettingDef::Bool) const {
    bool on = settings.is_on(row.key);
    return toggle_row(ui, row.label, on, row.description) ? Changed(on) : std::nullopt;
  }

  Changed operator()(SettingDef::Text look) const {
    std::string text = settings.get_text(row.key);
    // The row draws the label and description with an empty control, because the text field goes
    // below it.
    setting_row(ui, row.label, row.description, [](Ui&) {});
    name_next(ui, i18n::translate(row.label), i18n::translate(row.description));
    const TextField field{.text = text,
                          .id = ui.id().with("text"),
                          .label = only_heard(row.label),
                          .hint = std::string_view(look.placeholder),
                          .rows = look.multiline ? 4 : 1};
    // The field edits `text` in place, so the string may be moved out only after text_field has
    // returned.
    const bool changed = text_field(ui, field).changed;
    ui.space(16);
    return changed ? Changed(std::move(text)) : std::nullopt;
  }

  Changed operator()(SettingDef::Number range) const {
    // Numbers are stored as text. Text that can't be read counts as 0 and is then clamped: in a
    // range of 5 to 50, unreadable text gives 5 and "80" gives 50.
    const float stored =
        float(std::clamp(plindor::read_decimal(settings.get_text(row.key)).value_or(0), range.min, range.max));
    float number = stored;
    setting_row(ui, row.label, row.description, [&](Ui& ui) {
      Slider{number, float(range.min), float(range.max)}.show(ui).describe(WidgetNode::Slider,
                                                                           i18n::translate(row.label));
      ui.space(12);
      label(ui, plindor::decimal_text(std::round(number)), fonts::medium(14), palette::current().text_normal);
    });
    // Both sides are rounded, so moving from 10 to 10.4 reports nothing and moving to 10.6 reports
    // 11. A stored 10.4, or a value outside the range, isn't rewritten merely because it was
    // drawn.
    return std::round(number) != std::round(stored) ? Changed(double(std::round(number))) : std::nullopt;
  }

  Changed operator()(SettingDef::Select select) const {
    std::vector<Choice<std::string>> choices;
    for (const auto& [value, label] : select.options) choices.push_back({std::string(value), label});
    std::string value = settings.get_text(row.key);
    // `value` goes in as the current choice and comes out as the new one.
    const bool chosen = select_row<std::string>(ui, ui.id().with("select"), row.label, value, choices, row.description);
    return chosen ? Changed(std::move(value)) : std::nullopt;
  }
};

void plugin_settings_body(App& app, Ui& ui, size_t index, const PluginEntry& entry) {
  ui.space(8);
  for (const SettingDef& row : entry.settings.schema) {
    // The scope keeps ids apart when two plug-ins share a key, since the text and select forms add
    // just a fixed word to the id around them.
    ui.scope(Id::of("plugin_setting", index, row.key), [&](Ui& ui) {
      // The visit picks the form by the kind that the schema declares, so a new kind needs its own
      // overload in SettingRow.
      const auto value = std::visit(SettingRow{ui, row, entry.settings}, row.kind);
      if (!value) return;
      // The job is deferred, so it takes the index, key and value instead of references to the
      // entry, and looks the entry up again when it runs.
      app.later([index, key = row.key, value](App& app) {
        app::plugin_host(app).entries[index].settings.set(key, *value);
        save_plugin_config(app::plugin_host(app));
      });
    });
  }
}

void draw_port_tag(Ui& ui) {
  // The text is laid out first because the tag takes its size from it: 5 units of room on the left
  // and right, 1.5 above and below.
  const GalleyRef text = ui.painter().layout(i18n::translate("PORTED PLUGIN"), fonts::bold(10.5f), palette::WHITE);
  const Rect tag = ui.allocate(text->rect.size() + Vec2{10, 3}).rect;
  ui.painter().rect(tag, CornerRadii::same(4), palette::current().accent);
  ui.painter().galley(tag.center() - text->rect.size() / 2, text, palette::WHITE);
}

void plugin_card_header(App& app, Ui& ui, size_t index, const PluginEntry& entry) {
  const plindor::PluginInfo& info = entry.plugin->info;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    label(ui, info.id, fonts::bold(16), palette::current().header_primary);
    if (info.is_ported) draw_port_tag(ui);
    ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
      // The switch flips this copy. The job captures the flipped value, so it sets a state and
      // doesn't toggle whatever it finds.
      bool on = entry.enabled;
      name_next(ui, info.id, i18n::translate(info.description));
      if (toggle_switch(ui, on)
              .describe(WidgetNode::Checkbox, i18n::translate_format("Enable {name}", {{"name", info.id}}),
                        on ? "on" : "off")
              .changed())
        app.later([=](App& app) { set_plugin_enabled(app::plugin_host(app), index, on); });
    });
  });
}

void plugin_card_body(App& app, Ui& ui, size_t index, const PluginEntry& entry) {
  const auto& colours = palette::current();
  plugin_card_header(app, ui, index, entry);
  ui.space(6);
  label(ui, entry.plugin->info.description, fonts::plain(14), colours.text_normal);
  ui.space(6);
  if (entry.has_crashed)
    label(ui, "This plugin crashed and was disabled.", fonts::plain(14), palette::legible(colours.danger));
  label(ui, i18n::translate_format("by {authors}", {{"authors", plindor::AUTHOR}}), fonts::plain(11.5f),
        colours.text_muted);
  if (entry.settings.schema.empty()) return;

  ui.space(6);
  auto& unfolded = settings_frame::state<Unfolded>(app).plugins;
  // Read before the click is handled, so the body agrees with the fold row drawn in this pass. A
  // click takes effect in the next one.
  const bool is_open = unfolded.contains(index);
  // On a click, erase returns 1 if the card was open and thereby closes it; 0 means that it was
  // closed, and the index is inserted.
  if (fold_row(ui, Id::of("plugin_settings", index), "Settings", is_open).clicked() && !unfolded.erase(index))
    unfolded.insert(index);
  if (is_open) plugin_settings_body(app, ui, index, entry);
}

// Lets a search find the page by a plug-in's id. It asks the registry, so it needs no App;
// descriptions and setting labels aren't looked at.
bool names_a_plugin(const text::SearchText& query) {
  return std::ranges::any_of(plindor::registry(),
                             [&](const plindor::Plugin* plugin) { return query.is_in(plugin->info.id); });
}

void draw_plugins(App& app, Ui& ui) {
  description(ui, "Small changes to how TalVerno works. All of them are part of the program: nothing is downloaded.");
  ui.space(16);
  const auto& entries = app::plugin_host(app).entries;
  for (size_t index = 0; index < entries.size(); ++index)
    card(ui, [&](Ui& ui) { plugin_card_body(app, ui, index, entries[index]); });
}

}

constexpr settings_frame::Page PLUGINS_PAGE{
    .key = "PLUGINS", .title = "Plindor Plugins", .icon = icons::PLUGIN, .draw = draw_plugins, .holds = names_a_plugin};

}
