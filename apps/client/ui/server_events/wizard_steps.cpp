/*
 * Draws a three-step form for planning a server event and reports whether the user is still at it,
 * has cancelled or wants the event created. draw_wizard runs once per frame: it drops a channel
 * that can't be chosen any more, draws the progress bars and the current step, checks the form and
 * draws the buttons. The form holds all that lasts between frames, including the step itself.
 * follow comes last and turns a pressed button, or Enter in a one-line field, into a new step or
 * an answer for the caller.
 */
#include "ui/server_events/wizard_steps.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "store/names.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "toolkit/groups.h"
#include "ui/server_events/event_card.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_events {
namespace {

constexpr float MARGIN = 16, BARS_HEIGHT = 52, CONTROL_HEIGHT = 38, CONTROL_TEXT = 14.5f;

struct StepTexts {
  const char *name, *title, *subtitle;
};
// The order must match the values of Step: draw_heading uses the step as an index here, and
// draw_step_bars turns the index back into a Step.
constexpr StepTexts STEPS[] = {
    {"Location", "Where is your event?", "So no one gets lost on where to go."},
    {"Event Info", "What's your event about?", "Fill in the details of your event."},
    {"Review", "Here's a preview of your event.", "Check it over, then create it."},
};

struct PlaceOption {
  EventPlace place;
  const char *name, *description;
};
constexpr PlaceOption PLACES[] = {
    {EventPlace::Stage, "Stage Channel", "For bigger audiences: speakers on stage, everyone else listens."},
    {EventPlace::Voice, "Voice Channel", "Hang out with voice, video, screen share and Go Live."},
    {EventPlace::Elsewhere, "Somewhere Else", "A text channel, an external link or an in-person place."},
};

// Shared by the field and by draw_places, which asks for the focus before the field is drawn.
Id location_field() {
  return Id::of("event_location");
}

// Shared by the field and by follow, which moves the focus here when the step is entered from
// either side.
Id topic_field() {
  return Id::of("event_topic");
}

void draw_step_bars(Ui& ui, Step current) {
  constexpr float GAP = 8;
  const palette::Palette& colours = palette::current();
  const Rect header = ui.allocate({ui.available_width(), BARS_HEIGHT}).rect;
  // Three equal columns between the margins. A header 498 wide leaves 498 - 32 - 16 = 450, so each
  // bar is 150 wide; they start at 16, 174 and 332, and the last ends at 482, one margin from the
  // edge.
  const float width = (header.width() - 2 * MARGIN - 2 * GAP) / 3;
  for (size_t i = 0; i < std::size(STEPS); ++i) {
    const Vec2 corner = header.min + Vec2{MARGIN + float(i) * (width + GAP), 16};
    // Bars fill up to and including the current step, whereas only the current step's name is
    // highlighted.
    ui.painter().rect(Rect::from_size(corner, {width, 4}), CornerRadii::same(2),
                      Step(i) <= current ? colours.accent : palette::faint(51));
    ui.painter().text({corner.x, header.min.y + 34}, LEFT_CENTER, i18n::translate(STEPS[i].name), fonts::plain(12.5f),
                      Step(i) == current ? colours.header_primary : colours.text_muted);
  }
}

void draw_heading(Ui& ui, const StepTexts& step) {
  name_layer(ui, WidgetDetails::Dialog, i18n::translate(step.title));
  label(ui, step.title, fonts::bold(20), palette::current().header_primary);
  ui.space(4);
  description(ui, step.subtitle);
  ui.space(18);
}

// Draws one radio row and leaves the form alone; draw_places acts on the returned response.
Response draw_place_option(Ui& ui, const PlaceOption& option, bool is_selected, bool is_available) {
  const palette::Palette& colours = palette::current();
  const std::string_view name = i18n::translate(option.name);
  // A place can be the form's choice and yet have no channel left. Such a row loses its selected
  // fill, but the ring below still shows it as chosen.
  const Response row = list_row(ui, {.name = name,
                                     .height = 54,
                                     .selected = is_selected && is_available,
                                     .enabled = is_available,
                                     .kind = WidgetNode::Radio,
                                     .radius = 8,
                                     .fill = Shades{.lit = palette::faint(15)},
                                     .selected_fill = palette::faint(31)});
  const Vec2 corner = row.rect.min, ring = corner + Vec2{18, 18};
  if (is_selected) {
    ui.painter().circle(ring, 9, colours.accent, {2, colours.accent});
    ui.painter().circle(ring, 3.5f, palette::WHITE);
  } else {
    ui.painter().circle(ring, 9, {}, {2, is_available ? colours.interactive_normal : colours.interactive_muted});
  }
  const Colour ink = is_available ? colours.header_primary : palette::legible(colours.interactive_muted);
  paint_icon(ui.painter(), corner + Vec2{46, 18}, place_icon(option.place), 15, ink);
  ui.painter().text(corner + Vec2{60, 18}, LEFT_CENTER, name, fonts::bold(15), ink);
  // The caption starts 38 from the row's left edge, so that much is taken off the width it may
  // fill.
  paint_fitted_caption(ui, corner + Vec2{38, 39}, LEFT_CENTER,
                       i18n::translate(is_available ? option.description : "There are no available channels."),
                       fonts::plain(13), colours.text_muted, row.rect.width() - 38);
  return row;
}

// Lists just those channels that can host the chosen place, so it must be called with a place that
// is in a channel.
void draw_channel_select(Ui& ui, const store::Store& store, EventChannels channels, EventForm& form) {
  std::vector<Choice<std::optional<Snowflake>>> choices;
  for (const Channel* channel : channels)
    if (can_host(*channel, form.place)) choices.push_back({channel->id, store::channel_display_name(store, *channel)});
  field_label(ui, "Select a channel", true);
  select_box(ui, Id::of("event_channel"), form.channel, choices,
             {.list_height = 260,
              .button_height = CONTROL_HEIGHT,
              .text_size = CONTROL_TEXT,
              .placeholder = "Pick a channel"});
}

void draw_places(Ui& ui, EventChannels channels, EventForm& form) {
  for (const PlaceOption& option : PLACES) {
    const auto first = first_channel_for(channels, option.place);
    const bool is_selected = form.place == option.place;
    // A place in a channel needs at least one channel that can host it. The place outside of
    // channels has no such need and is available even without one.
    if (draw_place_option(ui, option, is_selected, first || !is_in_channel(option.place)).clicked()) {
      form.place = option.place;
      // Clicking the place that is already chosen keeps the channel the user picked. Another place
      // starts with its own first channel, or with none, since the old channel may not be able to
      // host it.
      if (!is_selected) form.channel = first;
      // Rows that need a channel and have none are disabled, so a click without a first channel
      // means the place that is typed in, and the user can start typing at once.
      if (!first) ui.ctx().request_focus(location_field());
    }
    ui.space(4);
  }
}

// Steps with a one-line field return whether Enter was pressed in it.
bool draw_location_step(Ui& ui, const store::Store& store, EventChannels channels, EventForm& form) {
  // Must come before the check of form.place: a click changes the place, and the matching control
  // below is then drawn in the same frame.
  draw_places(ui, channels, form);
  ui.space(14);
  if (is_in_channel(form.place)) {
    draw_channel_select(ui, store, channels, form);
    return false;
  }
  const Caption name = "Enter a location";
  field_label(ui, name, true);
  const TextField location{.text = form.location,
                           .id = location_field(),
                           .label = only_heard(name),
                           .hint = "Add a location, link or something.",
                           .limit = 100,
                           .takes_focus = true};
  return text_field(ui, location).submitted;
}

bool draw_info_step(Ui& ui, EventForm& form) {
  const TextField topic{.text = form.topic,
                        .id = topic_field(),
                        .label = "Event Topic",
                        .hint = "What's your event?",
                        .limit = 100,
                        .required = true,
                        .takes_focus = true};
  // Enter is remembered rather than returned at once, because the remaining fields still have to
  // be drawn in this frame.
  const bool is_submitted = text_field(ui, topic).submitted;
  date_time_fields(ui, Id::of("event_start"), form.start,
                   {"Start Date", "Start Time", CONTROL_HEIGHT, CONTROL_TEXT, false, false});
  // An end is asked for only when the event takes place outside of a channel.
  if (!is_in_channel(form.place)) {
    ui.space(14);
    date_time_fields(ui, Id::of("event_end"), form.end,
                     {"End Date", "End Time", CONTROL_HEIGHT, CONTROL_TEXT, false, false});
  }
  ui.space(16);
  field_label(ui, "Description");
  // The result is not used: of this step's fields, only the topic moves the wizard on with Enter.
  text_field(ui, {.text = form.description,
                  .id = Id::of("event_description"),
                  .label = only_heard("Description"),
                  .hint = "Tell people a little more about your event. Markdown, new lines and links work.",
                  .rows = 4,
                  .limit = 1000});
  return is_submitted;
}

// Shows the form as an event card, made from the event that is planned so far. An error in the
// form appears below it until follow clears it.
void draw_review_step(App& app, Ui& ui, Snowflake guild, const EventForm& form) {
  draw_event_card(app, ui, guild, event_row(app.store(), planned_event(form)));
  if (form.error.empty()) return;
  ui.space(12);
  error_line(ui, form.error, 13);
}

// Returns whether Enter asks to go on. The review has no field and returns false.
bool draw_step(App& app, Ui& ui, Snowflake guild, EventChannels channels, EventForm& form) {
  draw_heading(ui, STEPS[std::to_underlying(form.step)]);
  if (form.step == Step::Location) return draw_location_step(ui, app.store(), channels, form);
  if (form.step == Step::Info) return draw_info_step(ui, form);
  draw_review_step(app, ui, guild, form);
  return false;
}

// The values are part of the buttons' ids, see button_id.
enum class Pressed : uint8_t { Nothing, Back, Cancel, Forward };

Id button_id(Pressed button) {
  return Id::of("event_wizard", std::to_underlying(button));
}

// The buttons keep their ids from step to step, so that the keyboard's focus stays on them.
Pressed draw_footer(Ui& ui, const EventForm& form, bool is_valid, bool is_creating) {
  constexpr float GAP = 8;
  const bool is_last = form.step == Step::Review;
  const char* onwards = !is_last ? "Next" : is_creating ? "Creating…" : "Create Event";
  // Translated captions differ in length, so the least width is only a lower bound. A caption 110
  // wide needs 110 + 32 = 142, which beats the 130 of the last step's button.
  const auto size_of = [&](const char* caption, float least) {
    return Vec2{std::max(least, caption_size(ui.painter(), i18n::translate(caption), fonts::bold(14)).x + 32),
                CONTROL_HEIGHT};
  };
  const Rect row = ui.allocate({ui.available_width(), CONTROL_HEIGHT}).rect;
  const Rect back = Rect::from_size(row.min, size_of("Back", 80));
  // The row is laid out from both ends: Back at the left, the forward button in the right corner.
  // Cancel is placed from the forward button's left edge, so a longer caption there pushes it
  // along instead of covering it.
  const Rect forward = Rect::anchored(row.max, size_of(onwards, is_last ? 130 : 96), RIGHT_BOTTOM);
  const Rect cancel = Rect::anchored({forward.min.x - GAP, row.max.y}, size_of("Cancel", 90), RIGHT_BOTTOM);

  Pressed pressed = Pressed::Nothing;
  const auto offer = [&](Pressed what, const Rect& rect, const char* caption, const ButtonLook& look) {
    if (button_at(ui, rect, button_id(what), caption, look).clicked()) pressed = what;
  };
  // Without a Back button on the first step, follow can't count down below Step::Location.
  if (form.step != Step::Location)
    offer(Pressed::Back, back, "Back", {.kind = ButtonKind::Neutral, .enabled = !is_creating});
  // Stays enabled while the event is being created, unlike the other two.
  offer(Pressed::Cancel, cancel, "Cancel", {.kind = ButtonKind::Neutral});
  offer(Pressed::Forward, forward, onwards, {.enabled = is_valid && !is_creating});
  return pressed;
}

// While the user fills in the event, the line also keeps its room without a problem, so that the buttons below don't
// move.
void draw_problem(Ui& ui, Step step, const char* problem) {
  constexpr float LINE = 16;
  // The first step never spells out its problem; there the disabled Next button is the only sign.
  // The review takes up room for the line only if there is a problem.
  if (step == Step::Location || (step == Step::Review && !problem)) return;
  ui.sized({ui.available_width(), LINE}, Layout::column(), [&](Ui& ui) {
    if (problem) label(ui, problem, fonts::plain(12.5f), palette::current().text_muted);
  });
  ui.space(8);
}

// Clears the old error on any move but Cancel, then changes the step by one. Forward on the review
// returns before the addition, so the step can't run past the end of STEPS.
WizardAnswer follow(Context& ctx, EventForm& form, Pressed pressed) {
  if (pressed == Pressed::Nothing) return WizardAnswer::Open;
  if (pressed == Pressed::Cancel) return WizardAnswer::Cancelled;
  form.error.clear();
  if (pressed == Pressed::Forward && form.step == Step::Review) return WizardAnswer::Create;
  form.step = Step(std::to_underlying(form.step) + (pressed == Pressed::Forward ? 1 : -1));
  if (form.step == Step::Info) ctx.request_focus(topic_field());
  // The forward button has the same id on all steps, so this puts the keyboard's focus on "Create
  // Event".
  if (form.step == Step::Review) ctx.request_focus(button_id(Pressed::Forward));
  // This frame was drawn with the old step; the new one needs another frame to show.
  ctx.request_redraw();
  return WizardAnswer::Open;
}

}

WizardAnswer draw_wizard(App& app, Ui& ui, Snowflake guild, EventForm& form, bool is_creating) {
  // The bars take 52 and the foot up to 94: margins of 32, a problem with its space of 24 and
  // buttons of 38. That leaves 24 to spare.
  constexpr float BESIDE_STEP = 170;  // the bars, a problem, the buttons and some space
  const std::vector<const Channel*> channels = event_channel_choices(app.store(), guild);
  // The chosen channel may have been deleted or hidden meanwhile.
  if (std::ranges::find(channels, form.channel, &Channel::id) == channels.end()) form.channel.reset();

  draw_step_bars(ui, form.step);
  bool is_submitted = false;
  // Each step has its own id and so its own scroll position. On a screen 800 high, a step may grow
  // to 800 - 170 = 630 before it scrolls.
  const ScrollArea room{.id = Id::of("event_step", std::to_underlying(form.step)),
                        .max_size = {1e9f, ui.ctx().screen_rect().height() - BESIDE_STEP}};
  room.show(ui, [&](Ui& ui) {
    Frame{.inner = {MARGIN, MARGIN, 8, 4}}.show(
        ui, [&](Ui& ui) { is_submitted = draw_step(app, ui, guild, channels, form); });
  });

  // Checked after the step is drawn, so that what was typed or picked in this frame already counts
  // for the buttons.
  const char* problem = validate_event_step(form, format::now_ms());
  Pressed pressed = Pressed::Nothing;
  Frame{.inner = Margin::same(MARGIN)}.show(ui, [&](Ui& ui) {
    draw_problem(ui, form.step, problem);
    pressed = draw_footer(ui, form, !problem, is_creating);
  });
  // Enter acts like the forward button, but only for a form without a problem, as it doesn't pass
  // through the button that would be disabled. The review reports no Enter, so this way never
  // leads straight to Create.
  return follow(ui.ctx(), form, is_submitted && !problem ? Pressed::Forward : pressed);
}

}
