/*
 * Lets the user pick friends for a new conversation, for an existing group, or for a one-to-one DM
 * that is to grow into a group. The state in InviteDialog lasts between frames, while the Target
 * is found anew from the store for each frame and again on submitting. Chips, search and rows all
 * change the same list of picked people. A confirmed dialog queues submit, which either opens a
 * DM, creates a group or adds people one by one. When requests are sent, their answers close the
 * dialog or leave it open for another try.
 */
#include "ui/group_dm/invite_dialog.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <ranges>
#include <string>
#include <unordered_map>
#include <vector>

#include "app/creations.h"
#include "app/forms.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "discord/routes/channels.h"
#include "store/channels.h"
#include "store/presences.h"
#include "store/relationships.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/alphabet.h"
#include "ui/friends/names.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/steady_order.h"
#include "ui/widgets/text_fields.h"

namespace ui::group_dm {
namespace {

struct InviteDialog {
  bool open = false;
  std::optional<Snowflake> channel;  // none: a new conversation
  std::string search;
  // In the order of picking, which is also the order of the chips; Backspace takes the last one.
  std::vector<Snowflake> picked;
  SteadyOrder<Snowflake> order{};
  Opening opening{};
  bool wants_focus = true;  // for the search field

  bool has_picked(Snowflake user) const { return std::ranges::find(picked, user) != picked.end(); }
  // std::erase returns how many it removed, so 0 means that the user wasn't picked yet and is
  // added. This keeps the list free of duplicates, but it doesn't check the limit: the callers do.
  void toggle(Snowflake user) {
    if (!std::erase(picked, user)) picked.push_back(user);
  }
};

// Points into the store, so it is looked up again where it is needed and isn't kept in the dialog.
// Without a channel it stands for a new conversation.
struct Target {
  const Channel* channel = nullptr;
  size_t room = MOST_OTHERS;  // how many may be picked

  bool is_group() const { return channel && channel->type == ChannelType::GroupDm; }
  // Compares ids, since the recipients are whole User objects.
  bool holds(Snowflake user) const {
    return channel && std::ranges::find(channel->recipients, user, &User::id) != channel->recipients.end();
  }
};

Target find_target(const store::Store& store, const InviteDialog& dialog) {
  const Channel* channel = dialog.channel ? store::channel(store, *dialog.channel) : nullptr;
  if (!channel) return {};
  // The sizes are unsigned: without the min, a channel with more recipients than MOST_OTHERS would
  // wrap to a huge room instead of 0. With three recipients, MOST_OTHERS - 3 may be picked.
  return {channel, MOST_OTHERS - std::min(channel->recipients.size(), MOST_OTHERS)};
}

// Friends with the most recent DMs come first, then the others by name.
std::vector<const User*> candidates(const store::Store& store, const Target& target, InviteDialog& dialog) {
  const text::SearchText query(text::trim(dialog.search));
  // Maps the other person of each DM to its last message. Snowflakes grow with time, so the
  // greater id is the newer message.
  std::unordered_map<Snowflake, Snowflake> last_messages;
  for (const Snowflake id : store::private_channels_by_activity(store)) {
    const Channel* channel = store::channel(store, id);
    if (channel && channel->type == ChannelType::Dm && !channel->recipients.empty() && channel->last_message_id)
      last_messages[channel->recipients.front().id] = *channel->last_message_id;
  }

  std::vector<const User*> found;
  for (const auto& [id, relationship] : store->relationships) {
    const User* user = relationship.type == RelationshipType::Friend ? store::user(store, id) : nullptr;
    if (!user || target.holds(id)) continue;
    // A match in any one of the three names is enough, so a friend can be found by the username
    // even if a nickname is shown.
    if (query.is_in(user->username) || query.is_in(display_name(*user)) || query.is_in(relationship.nickname))
      found.push_back(user);
  }
  // The order of the two sorts matters. The second is stable, so friends without a DM, who all get
  // the same default entry from the map, stay sorted by name behind the others.
  i18n::sort_by_name(std::span(found), [](const User* user) { return display_name(*user); });
  std::ranges::stable_sort(found, std::greater(), [&](const User* user) { return last_messages[user->id]; });
  dialog.order.keep(found, query.letters(), [](const User* user) { return user->id; });
  return found;
}

void draw_friend(Ui& ui, const store::Store& store, InviteDialog& dialog, const User& user, size_t room) {
  constexpr float HEIGHT = 48, AVATAR = 32;
  const auto& colours = palette::current();
  // A picked row stays enabled at the limit, or nobody could be taken out again there. With room
  // for two and two picked, those two rows can be clicked and the rest can't.
  const bool picked = dialog.has_picked(user.id), selectable = picked || dialog.picked.size() < room;
  const std::string name = friends::display_name(store, user.id);
  const Response row = list_row(ui, {.name = name,
                                     .id = Id::of("group_invite_row", user.id),
                                     .height = HEIGHT,
                                     .selected = picked,
                                     .enabled = selectable,
                                     .kind = WidgetNode::Checkbox,
                                     .radius = 8,
                                     .selected_fill = Colour{}});
  const Rect& rect = row.rect;
  // The row has already taken its place in the layout, so the scroll length stays right when the
  // painting of hidden rows is skipped.
  if (!ui.is_visible(rect)) return;
  if (!selectable) row.cursor(CursorShape::NotAllowed);
  const float middle = rect.center().y, left = rect.min.x + 48;
  const Rect avatar = Rect::from_size({rect.min.x + 8, middle - AVATAR / 2}, {AVATAR, AVATAR});
  paint_avatar(ui, avatar, user, {.status = store::status_with_mobile(store, user.id), .ring = colours.bg_window});
  // Keeps 56 free on the right for the check box, so that long names end before it.
  const float width = rect.max.x - 56 - left;
  paint_line(ui, {left, rect.min.y + 16}, name, fonts::medium(16), colours.header_primary, width);
  paint_line(ui, {left, rect.min.y + 34}, user.username, fonts::plain(12), colours.text_muted, width);
  paint_check_box(ui.painter(), Rect::around({rect.max.x - 24, middle}, {20, 20}), picked, selectable);
  // This changes the picked list while draw_friends is looping, which works because that loop runs
  // over its own list of candidates.
  if (row.clicked()) dialog.toggle(user.id);
}

// The relationships hold other types too, so a map that isn't empty doesn't yet mean that there
// are friends.
bool has_friends(const store::Store& store) {
  return std::ranges::any_of(store->relationships,
                             [](const auto& each) { return each.second.type == RelationshipType::Friend; });
}

void draw_friends(Ui& ui, const store::Store& store, InviteDialog& dialog, const Target& target) {
  const auto people = candidates(store, target, dialog);
  constexpr float REST_OF_DIALOG = 360;
  const float most = std::min(target.channel ? 340.f : 488.f, ui.ctx().screen_rect().height() - REST_OF_DIALOG);
  // One row is 48 high. On a screen 700 high the list gets at most 340: three people take 144,
  // twenty take 340 and scroll. The lower bound of 48 keeps a line for the message when nobody is
  // listed, and also holds when a very low screen makes the upper bound negative.
  const float height = std::max(48.f, std::min(48 * float(people.size()), most));
  const ScrollArea list{.id = Id::of("group_invite_list"), .max_size = {1e9f, height}};
  list.show(ui, [&](Ui& ui) {
    ui.spacing() = {};
    for (const User* user : people) draw_friend(ui, store, dialog, *user, target.room);
    if (!people.empty()) return;
    const Rect room = ui.allocate({ui.available_width(), 48}).rect;
    // With nothing searched for, friends exist but none is listed, so the channel has them
    // already.
    const bool are_all_here = text::trim(dialog.search).empty() && has_friends(store);
    const Caption text = are_all_here ? "All your friends are here already." : "No friends found.";
    speak_no_match(ui, text);
    ui.painter().text(room.center(), CENTER, text.shown(), fonts::plain(14), palette::current().text_muted);
  });
}

// True: the person was taken out again.
bool draw_chip(Ui& ui, const store::Store& store, const User& user) {
  // ROOM covers all but the name: 25 before it for the avatar, 27 after it for the cross. A name
  // 100 wide makes a chip of 152; one of 300 is cut to 160 and makes 212.
  constexpr float HEIGHT = 30, MOST_NAME = 160, ROOM = 52;
  const auto& colours = palette::current();
  const std::string name = friends::display_name(store, user.id);
  const float width = std::min(text_width(ui, name, fonts::plain(14)), MOST_NAME);
  const Rect chip = ui.allocate({width + ROOM, HEIGHT}).rect;
  const float middle = chip.center().y;
  ui.painter().rect(chip, CornerRadii::same(4), palette::faint(31));
  paint_avatar(ui, Rect::around({chip.min.x + 15, middle}, {12, 12}), user);
  paint_line(ui, {chip.min.x + 25, middle}, name, fonts::plain(14), colours.text_normal, width);
  const Rect cross = Rect::around({chip.max.x - 14, middle}, {18, 18});
  const IconLook look{.glyph = 9,
                      .name = "Remove",
                      .fill = NO_FILL,
                      .ink = Shades{colours.interactive_normal, colours.interactive_hover}};
  return close_button_at(ui, cross, Id::of("group_invite_unpick", user.id), look).clicked();
}

// Both layouts of the search field use this id, and the channel is part of it, so dialogs for
// different channels don't share focus.
Id search_id(const InviteDialog& dialog) {
  return Id::of("group_invite_search", dialog.channel);
}

// Enter takes the first friend whom the search has found. With nothing searched for, it takes all who are picked.
void enter_search(Ui& ui, const store::Store& store, InviteDialog& dialog, const Target& target) {
  if (text::trim(dialog.search).empty()) return modal::confirm(ui);
  for (const User* user : candidates(store, target, dialog)) {
    // Passes over people who are picked already, since toggling them would take them out.
    if (dialog.has_picked(user->id)) continue;
    if (dialog.picked.size() < target.room) dialog.toggle(user->id);
    // The text is cleared even if the limit kept the friend from being added. It stays only when
    // the search finds nobody who isn't picked yet.
    return dialog.search.clear();
  }
}

// The search text follows the chips of the people who are picked.
void draw_chips_and_search(Ui& ui, const store::Store& store, InviteDialog& dialog, const Target& target) {
  constexpr float LEAST_FIELD = 80;
  const auto& colours = palette::current();
  const bool had_focus = ui.ctx().has_focus(search_id(dialog));
  // Checked before the field handles the key. The press that deletes the last letter still finds
  // that letter here, so it doesn't remove a person as well.
  if (had_focus && dialog.search.empty() && !dialog.picked.empty() && newly_pressed(ui.input(), Key::Backspace))
    dialog.picked.pop_back();
  ui.spacing() = {4, 4};
  // The removal waits until the loop is over, because erasing inside it would invalidate the
  // iteration.
  std::optional<Snowflake> out;
  for (const Snowflake id : dialog.picked)
    if (const User* user = store::user(store, id); user && draw_chip(ui, store, *user)) out = id;
  if (out) std::erase(dialog.picked, *out);

  // If less than 80 is left beside the chips, the field asks for a full line and wraps. With 60
  // left it takes the whole width less 1; with 200 left it takes 199.
  const float rest = ui.rest_of_line().width();
  const std::string_view name = i18n::translate("Search");
  const TextEdit edit{.text = dialog.search,
                      .name = name,
                      .id = search_id(dialog),
                      .width = (rest < LEAST_FIELD ? ui.max_rect().width() : rest) - 1,
                      .font = fonts::plain(16),
                      .hint = Text(name).colour(colours.text_muted),
                      .margin = Margin::same(5)};
  const Response field = edit.show(ui);
  // Focus is requested in each frame until the field has been seen with it, and then no more, so
  // that the user can move the focus elsewhere.
  if (had_focus) dialog.wants_focus = false;
  if (dialog.wants_focus) field.request_focus();
  // Enter makes the field lose focus, so that loss together with the key means submitting. Focus
  // is then given back, and the next name can be typed at once.
  if (!had_focus || !field.lost_focus() || !ui.input().key_pressed(Key::Enter)) return;
  field.request_focus();
  enter_search(ui, store, dialog, target);
}

void draw_picker(Ui& ui, const store::Store& store, InviteDialog& dialog, const Target& target) {
  // The border belongs to the box around the field, so focus is looked up by id before the field
  // itself is drawn.
  const bool has_focus = ui.ctx().has_focus(search_id(dialog));
  const Frame box{.inner = Margin::same(5),
                  .corners = CornerRadii::same(8),
                  .fill = palette::black(palette::current().light ? 10 : 31),
                  .line = {1, has_focus ? palette::current().text_link : palette::faint(61)}};
  box.show(ui, [&](Ui& ui) { ui.wrapping_row([&](Ui& ui) { draw_chips_and_search(ui, store, dialog, target); }); });
}

void draw_search_and_button(Ui& ui, const store::Store& store, InviteDialog& dialog, const Target& target) {
  // A one-to-one DM says "Create", because its people go into a new conversation.
  const char* action = target.is_group() ? "Add" : "Create";
  ButtonLook look{
      .enabled = !dialog.picked.empty(), .busy = dialog.opening.is_sending(), .min_size = {100, 36}, .text_size = 16};
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    const FieldAnswer field =
        text_field(ui, {.text = dialog.search,
                        .id = search_id(dialog),
                        .label = in_field("Search"),
                        .takes_focus = true,
                        .width = ui.available_width() - ui.spacing().x - button_width(ui, action, look)});
    // The button takes its height from the field, which therefore has to be drawn first.
    look.min_size.y = field.response.rect.height();
    // The dialog has no foot when it belongs to a channel, so this button confirms in its place.
    if (button(ui, action, look).clicked()) modal::confirm(ui);
    if (!field.submitted) return;
    field.response.request_focus();
    enter_search(ui, store, dialog, target);
  });
}

std::string limit_text(const Target& target, size_t picked) {
  if (!target.channel) return std::string(i18n::translate("Group DMs can have up to 10 members."));
  // More may be picked than there is room for if the group grows while the dialog is open; the min
  // then gives 0 left instead of wrapping. With room for 4 and 3 picked, 1 is left.
  const size_t left = target.room - std::min(picked, target.room);
  if (left == 0) return std::string(i18n::translate("This group has reached its limit of 10 members."));
  if (left == 1) return std::string(i18n::translate("You can add 1 more person."));
  return i18n::translate_format("You can add {n} more people.", {{"n", left}});
}

void group_created(App& app, InviteDialog* dialog, const ApiResult<json::Value>& answer, AsOf as_of) {
  if (app::failed(app, answer, "Couldn't create the group: {e}")) return;
  json::Reader channel = json::lenient(*answer);
  // The store gets the new group even if the dialog is gone by now. Only the change of view
  // depends on the dialog, so that someone who has closed it isn't taken elsewhere.
  const auto id = store::apply_channel_update(app.store(), channel, as_of);
  if (!dialog) return;
  *dialog = {};
  if (id) app::open_view(app, {}, *id);
}

// Identifies a new group by its people, since it has no name at first.
std::string name_of(std::vector<Snowflake> people) {
  // Sorted, so that the order of picking makes no difference: 30 and 7 give "7 30", just as 7 and
  // 30 do. That is why the list is taken by value.
  std::ranges::sort(people);
  return fmt::format("{}", fmt::join(people | std::views::transform(&Snowflake::value), " "));
}

// Names the groups in the store in the same form that create_conversation uses for the new one, so
// that the two can be compared. It is passed on as a function, not as a finished list.
std::vector<app::Created> groups(App& app) {
  std::vector<app::Created> groups;
  for (const auto& [id, channel] : app.store()->channels) {
    std::vector<Snowflake> people;
    for (const User& user : channel.recipients) people.push_back(user.id);
    if (channel.type == ChannelType::GroupDm) groups.push_back({id, name_of(std::move(people))});
  }
  return groups;
}

// The people of an existing DM come first, then those picked. A DM with one other person and two
// picks gives three ids; the log counts the user as well and says 4.
void create_conversation(App& app, const Channel* from) {
  std::vector<Snowflake> people;
  if (from)
    for (const User& user : from->recipients) people.push_back(user.id);
  for (const Snowflake user : app.state<InviteDialog>().picked) people.push_back(user);
  log::info("talverno::ui::group_dm", "group dm: starting a conversation of {} people", people.size() + 1);
  if (!app.state<InviteDialog>().opening.is_sending())
    app::create(app, routes::open_conversation(people), name_of(people), groups,
                app::for_form<InviteDialog>(app, group_created));
}

// Each person is added by a separate request; one toast reports all refusals.
struct Additions {
  // Starts at the number of requests and falls with each answer, whether it succeeded or not.
  size_t unanswered = 0;
  std::vector<Snowflake> refused{};
  std::string first_error{};
};

void all_answered(App& app, InviteDialog* dialog, const Additions& all) {
  const size_t refused = all.refused.size();
  // Refusals are reported even if the dialog is gone.
  if (refused > 0)
    app::toast_error(app, refused == 1
                              ? i18n::translate_format("Couldn't add them to the group: {e}", {{"e", all.first_error}})
                              : i18n::translate_format("Couldn't add {n} people to the group: {e}",
                                                       {{"n", refused}, {"e", all.first_error}}));
  if (!dialog) return;
  // Keeps just the refused people picked, so that another try doesn't send requests again for
  // those who were added.
  if (refused > 0)
    dialog->picked = all.refused;  // for another try
  else
    *dialog = {};
}

// The list must not be empty: the end is reported by the last answer, and without requests there
// is none. submit checks this beforehand.
void add_to_group(App& app, Snowflake group, const std::vector<Snowflake>& people) {
  // Shared by the callbacks of all requests, which outlive this call; the last one to go frees it.
  const auto all = std::make_shared<Additions>(people.size());
  const auto ended = app::for_form<InviteDialog>(app, all_answered);
  for (const Snowflake user : people) {
    log::info("talverno::ui::group_dm", "group dm: adding {} to {}", user.value, group.value);
    app::request(app, routes::add_recipient(group, user), [=](App& app, const ApiResult<void>& answer) {
      // Must come before the push_back below, since an empty list is the sign that this is the
      // first refusal.
      if (!answer && all->refused.empty()) all->first_error = answer.error().text;
      if (!answer) all->refused.push_back(user);
      if (--all->unanswered == 0) ended(app, *all);
    });
  }
}

// A group gets the people added to it. One person without a channel just gets their DM opened.
// Several people, or picks made from a one-to-one DM, start a new conversation.
void submit(App& app) {
  auto& dialog = app.state<InviteDialog>();
  const Target target = find_target(app.store(), dialog);
  // Runs later than the frame that confirmed, so the state is checked again; a second confirmation
  // while sending does nothing.
  if (dialog.picked.empty() || dialog.opening.is_sending()) return;
  if (target.is_group()) {
    add_to_group(app, target.channel->id, dialog.picked);
  } else if (!target.channel && dialog.picked.size() == 1) {
    // Copied before the reset below, which empties the picked list.
    const Snowflake user = dialog.picked.front();
    dialog = {};
    app::message_user(app, user);
  } else {
    create_conversation(app, target.channel);
  }
}

void draw_body(Ui& ui, const store::Store& store, InviteDialog& dialog, const Target& target) {
  ui.spacing() = {};
  if (target.channel)
    draw_search_and_button(ui, store, dialog, target);
  else
    draw_picker(ui, store, dialog, target);
  ui.space(6);
  label(ui, "Add friends to group DMs.", fonts::plain(12), palette::current().header_secondary);
  ui.space(12);
  draw_friends(ui, store, dialog, target);
}

}

// Replaces the whole state, so nothing searched or picked in an earlier dialog carries over.
void open_new_message(App& app) {
  app.state<InviteDialog>() = {.open = true};
}

void open_add_people(App& app, Snowflake channel) {
  app.state<InviteDialog>() = {.open = true, .channel = channel};
}

bool is_adding_people(App& app, Snowflake channel) {
  const auto& dialog = app.state<InviteDialog>();
  // Closing resets the state, and the open flag keeps a closed dialog from matching.
  return dialog.open && dialog.channel == channel;
}

void draw_invite_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<InviteDialog>();
  if (!dialog.open) return;
  const Target target = find_target(app.store(), dialog);
  if (dialog.channel && !target.channel) return void(dialog = {});  // without its channel, this would be another dialog
  const char* title = !target.channel ? "New Message" : target.is_group() ? "Invite to Group DM" : "Add Friends to DM";
  const auto answer = modal::show(ctx,
                                  {.id = "group_invite",
                                   .title = title,
                                   .confirm = "Create Message",
                                   .width = 478,
                                   .foot = target.channel ? modal::Foot::None : modal::Foot::Halves,
                                   .enabled = !dialog.picked.empty(),
                                   .opening = &dialog.opening,
                                   .subtitle = limit_text(target, dialog.picked.size())},
                                  [&](Ui& ui) { draw_body(ui, app.store(), dialog, target); });
  // The dialog isn't closed here: submit needs what was picked, and a failed request should leave
  // it for another try.
  if (answer == modal::Confirmed) app.later(submit);
  if (answer == modal::Dismissed) dialog = {};
}

}
