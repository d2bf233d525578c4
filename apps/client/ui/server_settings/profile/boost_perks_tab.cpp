/*
 * Draws the page of perks that a server gets from boosts: a progress bar switch, two pictures and
 * a custom invite link. They are saved in three ways. The switch edits the draft shared with other
 * settings, a picture is sent as soon as it is chosen or removed, and the invite code has its own
 * field, Save button and request. What is typed for the code is kept in the app's state between
 * frames, and dropped when the page is left or the code is saved.
 */
#include <fmt/format.h>

#include "app/messages/mention_names.h"
#include "app/pages.h"
#include "base/text/characters.h"
#include "discord/addresses.h"
#include "discord/routes/guild_settings.h"
#include "local/prefs/applied.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "toolkit/groups.h"
#include "ui/server_settings/guild_record.h"
#include "ui/server_settings/headings.h"
#include "ui/server_settings/picture_choice.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/tabs.h"
#include "ui/server_settings/ways_out.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

using settings_frame::state, settings_frame::target;

// `level` is the number in the heading, and for the pictures also a way to unlock them. `picture`
// says which setting holds the image's address, and is null for a perk without a picture.
struct Perk {
  const char *title, *text;
  uint8_t level;
  std::string_view feature;  // unlocks it at any level
  std::string GuildSettings::* picture = nullptr;
};
constexpr Perk PICTURE_PERKS[] = {
    {"Server Banner Background",
     "This image will display at the top of your channels list. The recommended minimum size is 960x540 and "
     "recommended aspect ratio is 16:9.",
     2, "BANNER", &GuildSettings::banner},
    {"Server Invite Background",
     "This image will display in server invite embeds, invite in browser and invite confirmation modal. The "
     "recommended minimum size is 1920x1080 and recommended aspect ratio is 16:9.",
     1, "INVITE_SPLASH", &GuildSettings::splash},
};
constexpr Perk VANITY_PERK{
    "Custom Invite Link",
    "Bring others to your server easily with your own customised invite link. Anyone with the link can join and you'll "
    "need at least one text channel that is open to all server members.",
    3, "VANITY_URL"};

struct VanityEdit {
  std::optional<std::string> code;  // none: the field shows the saved one
  std::string saved;                // as last seen
};

// Spaces around the code don't count, nor does an empty field, so \" bakery \" is no change when
// \"bakery\" is saved. It compares with the copy in the state, which draw_vanity_editor refreshes
// in each frame.
bool has_unsaved_vanity(App& app) {
  const auto& [code, saved] = state<VanityEdit>(app);
  return code && !text::trim(*code).empty() && text::trim(*code) != saved;
}

void leave_boost_perks_tab(App& app) {
  state<VanityEdit>(app) = {};
}

void draw_perk_header(Ui& ui, const Perk& perk) {
  separator(ui);
  subsection_title(ui, perk.title, i18n::translate_format("LVL {n}", {{"n", perk.level}}));
  description(ui, perk.text);
  ui.space(10);
}

void draw_unlock_button(App& app, Ui& ui) {
  if (button(ui, "Unlock with Boosting").clicked()) leave_for_boosts(app);
}

// Needs a perk with a picture, as it writes through that pointer. An empty address removes the
// image.
void set_picture(App& app, const Perk& perk, std::string data_address) {
  change_guild_settings(app, [&](GuildSettings& guild) { guild.*perk.picture = std::move(data_address); });
}

void upload_picture(App& app, const Perk& perk) {
  // 10 << 20 is 10,485,760 bytes, or 10 MiB.
  constexpr PictureLimits LIMITS{.longest_side = 1920, .most_bytes = 10 << 20};
  // Holding the perk by reference is fine although this runs much later, because the perks come
  // from a constant table.
  choose_picture(app, "Choose an image", LIMITS, [&perk](App& app, const media::ImageUpload& picture) {
    set_picture(app, perk, picture.data_address());
  });
}

void draw_picture_buttons(App& app, Ui& ui, const Perk& perk, bool has_picture) {
  // Both buttons wait while a change to the server is on its way, so two changes can't be started
  // over each other here.
  const bool is_idle = !is_changing_guild(app);
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    if (button(ui, "Upload Image", {.enabled = is_idle}).clicked())
      app.later([&perk](App& app) { upload_picture(app, perk); });
    name_next(ui, i18n::translate(perk.title));
    if (has_picture && button(ui, "Remove", {.kind = ButtonKind::Neutral, .enabled = is_idle}).clicked())
      app.later([&perk](App& app) { set_picture(app, perk, {}); });
  });
}

// `code` must already be trimmed, since the answer is compared with the trimmed text of the field.
void save_vanity(App& app, const std::string& code) {
  const auto take_answer = [code](App& app, VanityUrl answer) {
    // Puts the answer in place of the loaded one, so the field and the count of uses are current
    // without another request. If it is no longer loaded, there is nothing to update.
    if (VanityUrl* shown = app::find_loaded(app, routes::vanity_url(target(app)))) *shown = std::move(answer);
    // Clears the field's own text only if it is still what was sent. Someone who saved \"bakery\"
    // and has typed \"bakery2\" meanwhile keeps \"bakery2\" as an unsaved edit.
    if (auto& typed = state<VanityEdit>(app).code; typed && text::trim(*typed) == code) typed.reset();
  };
  settings_frame::send(app, routes::set_vanity_url(target(app), code), "Couldn't save the invite link: {e}",
                       take_answer);
}

void draw_vanity_editor(App& app, Ui& ui) {
  const auto saved = settings_frame::load(app, routes::vanity_url(target(app)));
  if (not_loaded(ui, saved)) return;
  const std::string prefix = fmt::format("{}/", discord::addresses::INVITE_HOST);
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    ui.set_min_height(36);
    label(ui, prefix, fonts::plain(14), palette::current().text_muted);
    VanityEdit& edit = state<VanityEdit>(app);
    // Has to be set before has_unsaved_vanity below, which sees only the state and not the loaded
    // answer.
    edit.saved = saved->code;
    // Text typed by the user comes first. Without any, the saved code is shown, or an empty field
    // if the preferences hide invites.
    std::string typed = edit.code.value_or(prefs::applied().hides_invites() ? "" : saved->code);
    // Leaves space for the button on the same row; the field is 220 wide at most.
    const float room = ui.available_width() - ui.spacing().x - button_width(ui, "Save");
    const FieldAnswer field = text_field(ui, {.text = typed,
                                              .id = Id::of("vanity_code"),
                                              .label = only_heard(VANITY_PERK.title),
                                              .hint = "your-server",
                                              .limit = 25,
                                              .width = std::min(220.f, room)});
    if (field.changed) edit.code = typed;
    const std::string code(text::trim(typed));
    const bool is_new = has_unsaved_vanity(app);
    // Asks about the request for the code now in the field.
    const bool is_saving = settings_frame::is_sending(app, routes::set_vanity_url(target(app), code));
    const bool is_wanted = button(ui, "Save", {.enabled = is_new, .busy = is_saving}).clicked() || field.submitted;
    // Enter in the field counts as a click but isn't stopped by a disabled button, so both
    // conditions are checked again here.
    if (is_wanted && is_new && !is_saving) app.later([code](App& app) { save_vanity(app, code); });
  });
  // A server without a code has no link whose uses could be told.
  if (saved->code.empty()) return;
  ui.space(6);
  description(ui, i18n::translate_format("{link} has been used {uses} times.",
                                         {{"link", app::shown_text(prefix + saved->code)}, {"uses", saved->uses}}));
}

void draw_boost_perks_tab(App& app, Ui& ui) {
  page_title(ui, "Boost Perks");
  const Guild* guild = store::guild(app.store(), target(app));
  const auto saved = load_guild_settings(app);
  if (!guild || not_loaded(ui, saved)) return;
  // The switch below writes to this draft, while the pictures and the code go past it.
  GuildSettings& edited = settings_frame::draft(app, *saved, save_guild_settings, merge_guild_settings);

  toggle_row(ui, "Show Boost progress bar", edited.premium_progress_bar_enabled,
             "Servers with the Boost progress bar enabled get more Boosts. This progress bar will display in your "
             "channel list, attached to your server name (or server banner if you have one set).");
  // A picture is unlocked by the server's level or by the feature, whichever it has. Whether there
  // is something to remove is read from the saved settings.
  for (const Perk& perk : PICTURE_PERKS) {
    draw_perk_header(ui, perk);
    if (format::boost_level(*guild) >= perk.level || has_feature(*guild, perk.feature))
      draw_picture_buttons(app, ui, perk, !((*saved).*perk.picture).empty());
    else
      draw_unlock_button(app, ui);
  }
  draw_perk_header(ui, VANITY_PERK);
  // Only the feature counts for the invite link: a server at level 3 without VANITY_URL still gets
  // the unlock button.
  has_feature(*guild, VANITY_PERK.feature) ? draw_vanity_editor(app, ui) : draw_unlock_button(app, ui);
}

}

// The invite code isn't part of the draft, so the page itself has to say when it is unsaved and
// clear it on leaving.
constexpr settings_frame::Page BOOST_PERKS_TAB{.key = "BOOST_PERKS",
                                               .title = "Boost Perks",
                                               .is_allowed = has_any<MANAGE_GUILD>,
                                               .draw = draw_boost_perks_tab,
                                               .is_unsaved = has_unsaved_vanity,
                                               .left = leave_boost_perks_tab};

}
