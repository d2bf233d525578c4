#include "ui/add_server/pages.h"

#include <fmt/format.h>

#include "base/text/characters.h"
#include "discord/addresses.h"
#include "discord/api/server.h"
#include "local/prefs/applied.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/focus_at_end.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/link_sentence.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/text_fields.h"

namespace ui::add_server {
namespace {

using discord::routes::GuildTemplate;

struct Offer {
  const char* label;
  const char* icon;
  Colour colour;
  GuildTemplate from{};
};

constexpr Id NAME_FIELD = Id::of("add_server_name");
constexpr Colour BLUE{88, 101, 242, 255}, PINK{235, 69, 158, 255}, YELLOW{250, 166, 26, 255}, GREEN{59, 165, 92, 255};
constexpr Offer OWN{"Create My Own", icons::EDIT, GREEN};
constexpr Offer TEMPLATES[] = {{"Gaming", icons::GAME, BLUE, GuildTemplate::Gaming},
                               {"Friends", icons::FRIENDS, PINK, GuildTemplate::Friends},
                               {"Study Group", icons::DOCUMENT, YELLOW, GuildTemplate::StudyGroup},
                               {"School Club", icons::STAR, BLUE, GuildTemplate::SchoolClub},
                               {"Local Community", icons::HOUSE, GREEN, GuildTemplate::LocalCommunity},
                               {"Artists & Creators", icons::PALETTE, PINK, GuildTemplate::Creators}};
constexpr Offer INTENTS[] = {{"For me and my friends", icons::FRIENDS, PINK},
                             {"For a club or community", icons::PEOPLE, BLUE}};

void go_to(AddServerState& state, AddServerPage page) {
  state.page = page;
  state.error.clear();
}

void draw_centred(Ui& ui, const Caption& text, const FontSpec& font, Colour colour) {
  ui.with_layout(Layout::column(Align::Center), [&](Ui& ui) { label(ui, text, font, colour); });
}

void draw_heading(Ui& ui, const Caption& title, const Caption& text, float text_size = 16) {
  const Frame beside_close_button{.inner = Margin::xy(24, 0)};
  beside_close_button.show(ui, [&](Ui& ui) {
    draw_centred(ui, title, {24, FontFamily::named("strong")}, palette::current().header_primary);
  });
  ui.space(10);
  draw_centred(ui, text, fonts::plain(text_size), palette::current().text_normal);
  ui.space(22);
}

Response draw_card(Ui& ui, const Caption& name, float height) {
  const Response card = list_row(
      ui,
      {.name = name.shown(), .height = height, .radius = 8, .fill = Shades{palette::faint(20), palette::faint(41)}});
  ui.painter().rect(card.rect, CornerRadii::same(8), {}, {1, palette::faint(51)});
  paint_icon(ui.painter(), {card.rect.max.x - 27, card.rect.center().y}, icons::CHEVRON_RIGHT, 14,
             palette::current().text_muted);
  ui.space(8);
  return card;
}

bool draw_choice(Ui& ui, const Offer& offer) {
  const Caption name(offer.label);
  const Response row = draw_card(ui, name, 54);
  const Vec2 left{row.rect.min.x, row.rect.center().y};
  paint_icon(ui.painter(), left + Vec2{27, 0}, offer.icon, 20, offer.colour);
  ui.painter().text(left + Vec2{53, 0}, LEFT_CENTER, name.shown(), fonts::plain(16), palette::current().text_normal);
  return row.clicked();
}

// "Back" at the left, and the page's button, if it has one, at the right. True: the button was pressed.
bool draw_foot(Ui& ui, AddServerState& state, AddServerPage back, const Caption& action = {}, bool enabled = false) {
  ui.space(20);
  const Rect foot = ui.allocate({ui.available_width(), 40}).rect;
  const ButtonLook link{
      .enabled = !state.opening.is_sending(), .bold = false, .fill = NO_FILL, .ink = palette::current().header_primary};
  const Vec2 size{std::max(56.f, button_width(ui, "Back", link)), 40};
  if (button_at(ui, Rect::from_size(foot.min, size), Id::of("add_server_back"), "Back", link).clicked())
    go_to(state, back);
  if (action.empty()) return false;
  const float width = std::max(caption_size(ui.painter(), action.shown(), fonts::medium(16)).x + 32, 100.f);
  return button_at(ui, {{foot.max.x - width, foot.min.y}, foot.max}, Id::of("add_server_btn"), action,
                   {.enabled = enabled, .busy = state.opening.is_sending(), .text_size = 16, .bold = false})
      .clicked();
}

void draw_template_list(Ui& ui, AddServerState& state) {
  const auto offer = [&](const Offer& one) {
    if (!draw_choice(ui, one)) return;
    state.from = one.from;
    go_to(state, AddServerPage::Intent);
  };
  offer(OWN);
  ui.space(14);
  label(ui, "Start from a template", fonts::medium(14), palette::current().text_normal);
  ui.space(10);
  for (const Offer& one : TEMPLATES) offer(one);
}

void draw_start_page(Ui& ui, AddServerState& state) {
  constexpr float AROUND_LIST = 350, TALLEST = 331;
  draw_heading(ui, "Create Your Server",
               "Your server is where you and your friends hang out.\nMake yours and start talking.");
  const float height = std::clamp(ui.ctx().screen_rect().height() - AROUND_LIST, 67.f, TALLEST);
  const ScrollArea list{.id = Id::of("add_server_templates"), .max_size = {1e9f, height}};
  list.show(ui, [&](Ui& ui) { draw_template_list(ui, state); });
  ui.space(16);
  draw_centred(ui, "Have an invite already?", fonts::bold(20), palette::current().header_primary);
  ui.space(10);
  const ButtonLook look{
      .kind = ButtonKind::Neutral, .min_size = {ui.available_width(), 40}, .text_size = 16, .bold = false};
  if (button(ui, "Join a Server", look).clicked()) go_to(state, AddServerPage::Join);
}

// Typing then replaces the suggested name.
void go_to_customize(Ui& ui, AddServerState& state) {
  go_to(state, AddServerPage::Customize);
  focus_to_replace(ui.ctx(), NAME_FIELD, state.name);
}

// The user's answer changes nothing in the new server.
void draw_intent_page(Ui& ui, AddServerState& state) {
  draw_heading(
      ui, "Tell Us More About Your Server",
      "In order to help you with your setup, is your new server for just a few friends or a larger community?");
  for (const Offer& intent : INTENTS)
    if (draw_choice(ui, intent)) go_to_customize(ui, state);
  ui.space(8);
  if (centred_link_sentence(ui, "Not sure? You can {link} for now.", "skip this question")) go_to_customize(ui, state);
  draw_foot(ui, state, AddServerPage::Start);
}

void paint_empty_icon(Painter& painter, Vec2 middle) {
  const auto& colours = palette::current();
  painter.rect(Rect::around(middle, {78, 78}), CornerRadii::same(39), {}, {2, colours.interactive_muted});
  paint_icon(painter, middle - Vec2{0, 9}, icons::PICTURE, 20, colours.header_secondary);
  painter.text(middle + Vec2{0, 13}, CENTER, i18n::translate("Upload a Picture"), fonts::bold(12),
               colours.header_secondary);
  const Vec2 badge = middle + Vec2{28, -28};
  painter.rect(Rect::around(badge, {24, 24}), CornerRadii::same(12), BLUE);
  paint_icon(painter, badge, icons::ADD, 12, palette::WHITE);
}

bool draw_icon(Ui& ui, const ChosenIcon& icon) {
  const Rect rect = Rect::around(ui.allocate({ui.available_width(), 80}).rect.center(), {80, 80});
  const Response area = ui.interact(rect, Id::of("add_server_icon"), Sense::clicks());
  area.hand().describe(WidgetNode::Button, i18n::translate("Upload a Server Icon"));
  if (!icon.preview)
    paint_empty_icon(ui.painter(), rect.center());
  else
    paint_image_fit(ui, rect, icon.preview->address(), CornerRadii::same(40));
  return area.clicked();
}

AddServerResult draw_customize_page(Ui& ui, AddServerState& state) {
  draw_heading(ui, "Customize Your Server",
               "Give your new server a personality with a name and an icon. You can always change it later.");
  const bool picks = draw_icon(ui, state.icon);
  ui.space(16);
  const FieldAnswer field = text_field(ui, {.text = state.name,
                                            .id = NAME_FIELD,
                                            .label = "Server Name",
                                            .error = state.error,
                                            .limit = 100,
                                            .required = true,
                                            .takes_focus = true});
  const bool is_filled = !text::trim(state.name).empty();
  const bool pressed = draw_foot(ui, state, AddServerPage::Intent, "Create", is_filled);
  if (state.opening.is_sending()) return AddServerResult::None;
  if (pressed || (field.submitted && is_filled)) return AddServerResult::Create;
  return picks ? AddServerResult::PickIcon : AddServerResult::None;
}

void draw_example(Ui& ui, std::string_view text) {
  const Rect chip = ui.allocate({text_width(ui, text, fonts::plain(14)) + 16, 28}).rect;
  ui.painter().rect(chip, CornerRadii::same(4), palette::faint(20), {1, palette::faint(41)});
  ui.painter().text(chip.center(), CENTER, text, fonts::plain(14), palette::current().header_primary);
  ui.space(8);
}

void draw_discovery_card(Ui& ui) {
  const auto& colours = palette::current();
  const Caption title = "Don't have an invite?";
  const Response card = draw_card(ui, title, 76);
  const Vec2 disc{card.rect.min.x + 32, card.rect.center().y};
  ui.painter().rect(Rect::around(disc, {40, 40}), CornerRadii::same(20), GREEN);
  paint_icon(ui.painter(), disc, icons::SEARCH, 18, palette::WHITE);
  const Rect words{card.rect.min + Vec2{64, 12}, card.rect.max - Vec2{48, 4}};
  ui.child({.rect = words, .layout = Layout::column()}, [&](Ui& ui) {
    label(ui, title, fonts::bold(16), colours.header_primary);
    label(ui, "Check out Discoverable communities in Server Discovery.", fonts::plain(12), colours.text_normal);
  });
  if (card.clicked()) ui.ctx().open_url(fmt::format("{}/servers", discord::addresses::WEB));
}

AddServerResult draw_join_page(Ui& ui, AddServerState& state) {
  constexpr std::string_view CODE = "hTKzmak";
  const std::string link = fmt::format("{}/invite/{}", discord::server::base_url(), CODE);
  draw_heading(ui, "Join a Server", "Enter an invite below to join an existing server", 14);
  const FieldAnswer field = text_field(ui, {.text = state.invite,
                                            .id = Id::of("add_server_invite"),
                                            .label = "Invite link",
                                            .hint = link,
                                            .error = state.error,
                                            .limit = 200,
                                            .required = true,
                                            .password = prefs::applied().hides_invites(),
                                            .takes_focus = true});
  ui.space(16);
  label(ui, "Invites should look like", fonts::medium(14), palette::current().header_secondary);
  ui.space(10);
  draw_example(ui, CODE);
  draw_example(ui, link);
  ui.space(4);
  draw_discovery_card(ui);
  const bool is_filled = !text::trim(state.invite).empty();
  const bool pressed = draw_foot(ui, state, AddServerPage::Start, "Join Server", is_filled);
  return !state.opening.is_sending() && (pressed || (field.submitted && is_filled)) ? AddServerResult::Join
                                                                                    : AddServerResult::None;
}

}

AddServerResult draw_page(Ui& ui, AddServerState& state) {
  ui.spacing() = {};
  switch (state.page) {
  case AddServerPage::Start:
    draw_start_page(ui, state);
    break;
  case AddServerPage::Intent:
    draw_intent_page(ui, state);
    break;
  case AddServerPage::Customize:
    return draw_customize_page(ui, state);
  case AddServerPage::Join:
    return draw_join_page(ui, state);
  }
  return AddServerResult::None;
}

}
