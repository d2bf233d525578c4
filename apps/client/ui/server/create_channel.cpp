/*
 * Draws the dialog that creates a channel or a category, and sends the request.
 * open_create_channel puts a filled CreateChannelDialog into the app's state, and
 * draw_create_channel_dialog shows it for as long as its guild is set, while the helpers edit its
 * NewChannel in place. Confirming hands create to app.later, which reads the same state again, so
 * the dialog must not be cleared before that. A successful answer goes into the store, opens the
 * new channel and resets the dialog. A failed one leaves the state as it was.
 */
#include "app/creations.h"
#include "app/forms.h"
#include "app/settings/notification_settings.h"
#include "app/toasts.h"
#include "base/json/reader.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "discord/routes/channels.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server/server_dialogs.h"
#include "ui/widgets/channel_icon.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"

namespace ui::server {
namespace {

struct CreateChannelDialog {
  std::optional<Snowflake> guild;  // none: closed
  routes::NewChannel channel;
  Opening opening{};
  // Ties references and not copies, so writing through the tuple changes the form, and the tuple
  // must not outlive it. The guild, type and parent are not part of it.
  auto kept() { return std::tie(channel.name, channel.is_private); }
};

struct ChannelTypeChoice {
  ChannelType type;
  const char *title, *description;
};

// Category is missing on purpose: draw_body offers no types for a category, and without an entry
// here a channel can't be turned into one either.
constexpr ChannelTypeChoice TYPES[] = {
    {ChannelType::Text, "Text", "Send messages, images, GIFs, emoji, opinions and puns"},
    {ChannelType::Voice, "Voice", "Hang out together with voice, video and screen share"},
    {ChannelType::Forum, "Forum", "Create a space for organised discussions"}};

// The guild is captured by value because the function is called after this one has returned. The
// store is read at the time of the call, so channels that arrived in between are in the list.
app::ListCreated channels_in(Snowflake guild) {
  return [=](App& app) {
    std::vector<app::Created> channels;
    for (const auto& [id, channel] : app.store()->channels)
      if (channel.guild_id == guild) channels.push_back({id, channel.name});
    return channels;
  };
}

void create(App& app) {
  const auto& dialog = app.state<CreateChannelDialog>();
  if (!dialog.guild) return;
  // Works on a copy, so that the trimmed name and let_in don't change the form, which may be
  // needed for another try.
  routes::NewChannel channel = dialog.channel;
  channel.name = text::trim(channel.name);
  // A private channel could be hidden from the very person who makes it, so that person is named
  // in let_in. Administrators see every channel anyway and don't need it. It is set whether or not
  // the channel is private.
  if (app.store()->me && !store::guild_permissions(app.store(), *dialog.guild).has(ADMINISTRATOR))
    channel.let_in = app.store()->me->id;
  // The dialog may be null by the time the answer arrives, so only the last step depends on it:
  // the channel is stored, opened and announced either way. A failure returns before the reset and
  // so keeps the name and the switch.
  const auto answered = [](App& app, CreateChannelDialog* dialog, const ApiResult<json::Value>& answer, AsOf as_of) {
    if (app::failed(app, answer, "Couldn't create it: {e}")) return;
    json::Reader channel = json::lenient(*answer);
    if (const auto made = store::apply_channel_update(app.store(), channel, as_of)) app::choose_new_channel(app, *made);
    app::toast(app, "Created.");
    if (dialog) *dialog = {};
  };
  app::create(app, routes::create_channel(*dialog.guild, channel), channel.name, channels_in(*dialog.guild),
              app::for_form<CreateChannelDialog>(app, answered));
}

void draw_heading(Ui& ui, const Caption& text) {
  name_next(ui, text.shown());
  label(ui, text, fonts::bold(16), palette::current().header_primary);
  ui.space(10);
}

bool draw_type(Ui& ui, const ChannelTypeChoice& choice, bool selected) {
  const auto& colours = palette::current();
  const std::string_view title = i18n::translate(choice.title);
  // Laid out before the row, whose height depends on how the text wraps. The text starts 4 + 32 =
  // 36 from the left, so a width reduced by 40 leaves 4 on the right. It starts 18 + 13 = 31 from
  // the top, so 41 plus its height leaves 10 below: a text 20 high makes a row of 61.
  const GalleyRef description = ui.painter().layout(i18n::translate(choice.description), fonts::plain(14),
                                                    colours.text_muted, ui.available_width() - 40);
  const Response row = list_row(ui, {.name = title,
                                     .height = 41 + description->rect.height(),
                                     .selected = selected,
                                     .kind = WidgetNode::Radio,
                                     .radius = 8,
                                     .selected_fill = Colour{}});
  const Vec2 at = row.rect.min + Vec2{4, 18};
  const Colour ink = selected || is_lit(row) ? colours.header_primary : colours.header_secondary;
  paint_radio(ui.painter(), at + Vec2{12, 0}, selected);
  paint_icon(ui.painter(), at + Vec2{42, 0}, channel_icon(choice.type), 18, ink);
  paint_line(ui, at + Vec2{56, 0}, title, fonts::bold(16), ink);
  ui.painter().galley(at + Vec2{32, 13}, description, colours.text_muted);
  return row.clicked();
}

void draw_name(Ui& ui, routes::NewChannel& channel) {
  const bool is_category = channel.type == ChannelType::Category, is_for_talk = channel.type == ChannelType::Voice;
  const Caption name = is_category ? "Category Name" : "Channel Name";
  draw_heading(ui, name);
  const FieldAnswer field = text_field(ui, {.text = channel.name,
                                            .id = Id::of("create_channel_name"),
                                            .label = only_heard(name),
                                            .hint = is_category   ? "New Category"
                                                    : is_for_talk ? "New Voice Channel"
                                                                  : "new-channel",
                                            .icon = is_category ? "" : channel_icon(channel.type),
                                            .takes_focus = true});
  // An empty name blocks confirming, so the field takes the keyboard whenever nothing else has it.
  // Once there is a name, or another widget has the focus, it is left alone.
  if (channel.name.empty() && !ui.ctx().focused()) ui.ctx().request_focus(Id::of("create_channel_name"));
  // Names of text channels and forums are rewritten at each change, so the user sees the form that
  // will be sent. Categories and voice channels keep the name as typed.
  if (field.changed && !is_category && !is_for_talk) channel.name = text::channel_name(channel.name);
  if (!field.submitted) return;
  field.response.request_focus();  // a refused name can be corrected at once
  modal::confirm(ui);
}

// A new channel gets the permissions of its category, which may be private.
Caption who_sees_it(const store::Store& store, const routes::NewChannel& channel) {
  if (channel.type == ChannelType::Category)
    return "By making a category private, only selected members and roles will be able to view this category. Synced "
           "channels in this category will automatically match to this setting.";
  // The parent may be gone from the store by now, in which case the general sentence below is
  // used.
  const Channel* const category = channel.parent ? store::channel(store, *channel.parent) : nullptr;
  // With the switch off, a channel in a hidden category is still hidden. The text then names the
  // category, since the usual sentence would only explain what the switch does.
  if (category && !channel.is_private && store::is_hidden_from_everyone(store, *category))
    return std::string(i18n::translate("Permissions synced with category: ")) + category->name;
  return "Only selected members and roles will be able to view this channel.";
}

void draw_private_row(Ui& ui, const store::Store& store, routes::NewChannel& channel) {
  paint_icon(ui.painter(), ui.cursor() + Vec2{7, 9}, icons::LOCK, 14, palette::current().header_primary);
  // Painting the icon doesn't move the cursor, so the inset of 22 is what keeps the row from
  // covering it.
  Frame{.inner = {22, 0, 0, 0}}.show(ui, [&](Ui& ui) {
    toggle_row(ui, channel.type == ChannelType::Category ? "Private Category" : "Private Channel", channel.is_private,
               who_sees_it(store, channel));
  });
}

void draw_body(Ui& ui, const store::Store& store, routes::NewChannel& channel) {
  // Without spacing between widgets, the gaps are just those that the calls of space ask for.
  ui.spacing() = {};
  const bool is_category = channel.type == ChannelType::Category;
  if (!is_category) {
    draw_heading(ui, "Channel Type");
    // A click changes the type before the name is drawn, so after choosing Voice the hint and icon
    // below already match in the same frame.
    for (const ChannelTypeChoice& choice : TYPES)
      if (draw_type(ui, choice, channel.type == choice.type)) channel.type = choice.type;
    ui.space(10);
  }
  draw_name(ui, channel);
  ui.space(20);
  draw_private_row(ui, store, channel);
}

}

void open_create_channel(App& app, Snowflake guild, ChannelType type, std::optional<Snowflake> parent) {
  // Tells open_form what the form is about: the server, the parent (a zero id if there is none)
  // and whether it makes a category. Text, voice and forum aren't told apart, because the user can
  // switch between them inside the dialog.
  const app::About about{guild, parent.value_or(Snowflake()), type == ChannelType::Category};
  app::open_form(app, about, CreateChannelDialog{.guild = guild, .channel = {.type = type, .parent = parent}});
}

void draw_create_channel_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<CreateChannelDialog>();
  if (!dialog.guild) return;
  routes::NewChannel& channel = dialog.channel;
  const char* title = channel.type == ChannelType::Category ? "Create Category" : "Create Channel";
  // The button tests the trimmed name, as create sends it, so a name of blanks alone can't be
  // confirmed. The opening is passed by address and lives in the app's state, so it lasts from
  // frame to frame.
  modal::Dialog look{.id = "create_channel",
                     .title = title,
                     .confirm = title,
                     .width = 460,
                     .foot = modal::Foot::Halves,
                     .enabled = !text::trim(channel.name).empty(),
                     .opening = &dialog.opening,
                     .closes_when_sent = true,
                     .enter_confirms = true};
  // The category can disappear while the dialog is open, so it is looked up in each frame, and the
  // subtitle is left out if it isn't found.
  if (channel.parent && store::channel(app.store(), *channel.parent))
    look.subtitle = i18n::translate_format("in {p}", {{"p", store::channel_name(app.store(), *channel.parent)}});
  const auto answer = modal::show(ctx, look, [&](Ui& ui) { draw_body(ui, app.store(), channel); });
  // Confirming doesn't clear the dialog, because create still has to read it. Only dismissing
  // resets it here, and the empty guild then keeps it closed.
  if (answer == modal::Confirmed) app.later(create);
  if (answer == modal::Dismissed) dialog = {};
}

}
