#include "ui/call/share_picker.h"

#include <algorithm>

#include "app/toasts.h"
#include "calls/golive/golive.h"
#include "calls/voice_call.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/call/tiles/video_shapes.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/tabs.h"
#include "ui/widgets/tooltips.h"

namespace ui::call {
namespace {

using golive::GoLiveDialog, golive::SourceTab;

constexpr float WIDTH = 620;
constexpr Choice<SourceTab> TABS[] = {{SourceTab::Screens, "Screens"}, {SourceTab::Applications, "Applications"}};
constexpr Choice<uint32_t> HEIGHTS[] = {{720, "720p"}, {1080, "1080p"}, {1440, "1440p"}, {0, "Source"}};

StreamRights rights_of(App& app) {
  const store::Store& store = app.store();
  const voice_call::VoiceCall* call = voice_call::current(app);
  const auto* guild = call && call->guild ? store::guild(store, *call->guild) : nullptr;
  return {store->me ? store->me->premium_type.value_or(0) : uint8_t{},
          guild ? guild->premium_tier.value_or(0) : uint8_t{}};
}

std::string_view name_of(const voice::ShareSource& source) {
  return !source.name.empty() ? source.name : i18n::translate(source.is_window ? "Window" : "A Display to Share");
}

void draw_source(Ui& ui, GoLiveDialog& dialog, const voice::ShareSource& source) {
  const auto& colours = palette::current();
  const std::string_view name = name_of(source);
  const bool is_selected = dialog.selected == source.id;
  const Response tile = ui.allocate({190, 136}, Sense::clicks());
  const Rect picture = Rect::from_size(tile.rect.min, {190, 107});
  const LineStyle outline =
      is_selected ? LineStyle{2, colours.accent} : LineStyle{1, palette::faint(is_lit(tile) ? 102 : 31)};
  ui.painter().rect(picture.grown(-outline.width), CornerRadii::same(8 - outline.width), palette::black(255), outline);
  if (const auto thumbnail = golive::thumbnail(dialog, source.id))
    paint_video(ui.painter(), picture.grown(-2), *thumbnail, 6);
  else
    paint_icon(ui.painter(), picture.center(), icons::SCREEN_SHARE, 26, colours.text_muted);
  paint_line(ui, {picture.min.x, picture.max.y + 16}, name, fonts::plain(13),
             is_selected ? colours.header_primary : colours.text_normal, picture.width());
  tooltip(tile, name).hand().describe(WidgetNode::Radio, name, is_selected ? "on" : "off");
  if (tile.clicked()) dialog.selected = source.id;
}

void draw_in_middle(Ui& ui, float space, Body body) {
  ui.space(space);
  ui.centered_column(body);
  ui.space(space);
}

void draw_sources(Ui& ui, GoLiveDialog& dialog) {
  const auto tell = [&](const Caption& text) {
    draw_in_middle(ui, 20, [&](Ui& ui) { label(ui, text, fonts::plain(14), palette::current().text_muted); });
  };
  if (!dialog.sources) return draw_in_middle(ui, 40, [](Ui& ui) { ui.spinner(); });
  if (const auto& sources = *dialog.sources; !sources)
    return tell(i18n::translate_format("Screen sharing isn't available: {e}", {{"e", sources.error().text}}));
  const std::vector<voice::ShareSource> shown = golive::shown_sources(dialog);
  if (shown.empty()) return tell("Nothing to share here.");
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {12, 12};
    for (const voice::ShareSource& source : shown) draw_source(ui, dialog, source);
  });
}

// An option that isn't allowed can still be clicked, so that the user learns why.
Response option_chip(Ui& ui, const Caption& caption, bool is_selected, bool is_allowed) {
  const auto& colours = palette::current();
  const FontSpec font = fonts::bold(13);
  const Response chip = ui.allocate(caption_size(ui.painter(), caption.shown(), font) + Vec2{22, 12}, Sense::clicks());
  ui.painter().rect(chip.rect, CornerRadii::same(16),
                    is_selected ? colours.accent : palette::faint(is_lit(chip) ? 41 : 20));
  const Colour ink = is_selected ? palette::WHITE : is_allowed ? colours.text_normal : colours.text_muted;
  ui.painter().text(chip.rect.center(), CENTER, caption.shown(), font, ink);
  return chip.hand().describe(WidgetNode::Radio, caption.shown(), is_selected ? "on" : "off");
}

void draw_options(App& app, Ui& ui, const Caption& heading, uint32_t& value, Choices<uint32_t> options,
                  FunctionRef<const char*(uint32_t)> refusal_of) {
  ui.column([&](Ui& ui) {
    ui.spacing() = {8, 8};
    label(ui, heading, fonts::bold(11.5f), palette::current().header_secondary);
    ui.row([&](Ui& ui) {
      name_next(ui, heading.shown());
      for (const auto& option : options) {
        const char* refusal = refusal_of(option.value);
        if (!option_chip(ui, option.text, option.value == value, !refusal).clicked()) continue;
        if (refusal)
          app::toast(app, refusal);
        else
          value = option.value;
      }
    });
  });
}

void draw_quality(App& app, Ui& ui, GoLiveDialog& dialog) {
  const StreamRights rights = rights_of(app);
  ui.with_layout({Direction::LeftToRight}, [&](Ui& ui) {
    draw_options(app, ui, "RESOLUTION", dialog.height, HEIGHTS,
                 [&](uint32_t height) { return quality_refusal(rights, height, dialog.frames_per_second); });
    ui.space(32);
    draw_options(app, ui, "FRAME RATE", dialog.frames_per_second, FRAME_RATES,
                 [&](uint32_t rate) { return quality_refusal(rights, dialog.height, rate); });
  });
}

void draw_audio_switch(Ui& ui, bool& shares_audio) {
  ui.row([&](Ui& ui) {
    ui.spacing().x = 10;
    toggle_switch(ui, shares_audio)
        .describe(WidgetNode::Checkbox, i18n::translate("Share audio"), shares_audio ? "on" : "off");
    label(ui, "Share audio", fonts::plain(14), palette::current().text_normal);
  });
}

void draw_body(App& app, Ui& ui, GoLiveDialog& dialog) {
  ui.spacing() = {};
  if (!voice::desktop_picks_source()) {
    tabs(ui, dialog.tab, TABS, pill_tabs());
    ui.space(10);
  }
  const ScrollArea list{.id = Id::of("share_sources", dialog.tab), .max_size = {WIDTH, 300}};
  list.show(ui, [&](Ui& ui) { draw_sources(ui, dialog); });
  separator(ui, 14);
  draw_quality(app, ui, dialog);
  ui.space(16);
  draw_audio_switch(ui, dialog.share_audio);
}

// The user may just have opened the window that they want to share.
bool returns_from_another_window(const toolkit::InputState& input) {
  return std::ranges::any_of(input.events, [](const toolkit::Event& event) {
    const auto* focus = std::get_if<toolkit::event::WindowFocus>(&event);
    return focus && focus->focused;
  });
}

}

const char* quality_refusal(StreamRights rights, uint32_t height, uint32_t frames_per_second) {
  constexpr uint8_t CLASSIC = 1, FULL = 2;
  if (height == 0) return rights.premium_type == FULL ? nullptr : "Streaming at Source resolution needs Nitro.";
  if (rights.premium_type == CLASSIC || rights.premium_type == FULL) return nullptr;
  if (height > 720 && rights.boost_tier < 2) return "Streaming above 720p needs Nitro, or a server boosted to Level 2.";
  if (frames_per_second > 30 && rights.boost_tier < 1)
    return "Streaming at 60 FPS needs Nitro, or a server boosted to Level 1.";
  return nullptr;
}

void draw_share_picker(App& app, Context& ctx) {
  GoLiveDialog* dialog = golive::go_live_dialog(app);
  if (!dialog) return;
  if (returns_from_another_window(ctx.input())) app.later(golive::list_sources_again);
  const modal::Dialog window{.id = "share_picker",
                             .title = "Screen Share",
                             .confirm = "Go Live",
                             .width = WIDTH + 48,
                             .has_close_button = true,
                             .enabled = golive::share_choice(*dialog).has_value(),
                             .must_be_seen = true};
  const modal::Answer answer = modal::show(ctx, window, [&](Ui& ui) { draw_body(app, ui, *dialog); });
  if (answer == modal::Dismissed) return app.later(golive::close_go_live_dialog);
  if (answer != modal::Confirmed) return;
  if (const auto choice = golive::share_choice(*dialog))  // none: the same frame has also changed the tab
    app.later([choice = *choice](App& app) { golive::start_streaming(app, choice); });
}

}
