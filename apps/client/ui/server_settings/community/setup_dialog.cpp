#include "ui/server_settings/community/setup_dialog.h"

#include "discord/addresses.h"
#include "discord/model/guild_features.h"
#include "discord/routes/guild_safety.h"
#include "discord/routes/roles.h"
#include "store/guilds.h"
#include "store/roles.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/server/rights_guard.h"
#include "ui/server_settings/community/channel_setting.h"
#include "ui/server_settings/guild_record.h"
#include "ui/server_settings/option_cards.h"
#include "ui/server_settings/permission_catalogue.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"

namespace ui::server_settings {
namespace {

using settings_frame::state, settings_frame::target;

constexpr Permission MODERATION[] = {KICK_MEMBERS,
                                     BAN_MEMBERS,
                                     ADMINISTRATOR,
                                     MANAGE_CHANNELS,
                                     MANAGE_GUILD,
                                     MANAGE_MESSAGES,
                                     MENTION_EVERYONE,
                                     MANAGE_NICKNAMES,
                                     MANAGE_ROLES,
                                     MANAGE_WEBHOOKS,
                                     MANAGE_GUILD_EXPRESSIONS,
                                     MANAGE_EVENTS,
                                     MANAGE_THREADS,
                                     MODERATE_MEMBERS};

struct CommunitySetup {
  bool is_open = false;
  size_t step = 0;
  bool verified_email = false, scan_media = false;
  std::optional<Snowflake> rules_channel{}, updates_channel{};
  bool mentions_only = true, remove_mod_perms = true, agreed = false;
};

void draw_safety_checks(App&, Ui& ui, CommunitySetup& setup, const GuildSettings& guild) {
  description(ui, "Community servers need these settings to help keep members safe.");
  ui.space(16);
  check_card(ui,
             {"Verified email required",
              "Members of the server must have a verified email on their Discord account before they can send messages "
              "or direct message anyone in this server.",
              guild.verification_level < VERIFIED_EMAIL_LEVEL},
             setup.verified_email);
  check_card(ui,
             {"Scan media content from all members",
              "Discord will automatically scan and delete media sent in this server that contains explicit content.",
              guild.explicit_content_filter < FILTER_ALL_MEMBERS},
             setup.scan_media);
}

void draw_basics(App& app, Ui& ui, CommunitySetup& setup, const GuildSettings&) {
  std::vector<ChannelChoice> channels = channel_choices(app.store(), target(app), {ChannelType::Text}, {});
  channels.insert(channels.begin(), {routes::CHANNEL_TO_CREATE, "Create one for me"});
  ui.space(10);
  channel_setting(ui, {"RULES OR GUIDELINES CHANNEL", "Post the rules or guidelines of your server here."},
                  setup.rules_channel, channels);
  channel_setting(ui, {"COMMUNITY UPDATES CHANNEL", "Discord sends updates for moderators of Community servers here."},
                  setup.updates_channel, channels);
}

void draw_finishing_touches(App&, Ui& ui, CommunitySetup& setup, const GuildSettings&) {
  ui.space(10);
  check_card(ui,
             {"Default notifications to only @mentions",
              "Members who haven't set their own notification settings are only notified when they're @mentioned."},
             setup.mentions_only);
  check_card(ui,
             {"Remove moderation permissions from @everyone",
              "Permissions like Administrator, Manage Server, Kick and Ban Members are taken away from @everyone."},
             setup.remove_mod_perms);
  check_card(ui, {"I agree and understand", "Community servers must follow Discord's Community Guidelines."},
             setup.agreed);
  if (text_link(ui, "Community Guidelines", palette::current().text_link).clicked())
    ui.ctx().open_url(std::string(discord::addresses::WEB) + "/guidelines");
}

struct Step {
  const char* title;
  void (*draw)(App&, Ui&, CommunitySetup&, const GuildSettings&);
  bool (*is_complete)(const CommunitySetup&);
};
constexpr Step STEPS[] = {
    {"Safety checks", draw_safety_checks,
     [](const CommunitySetup& setup) { return setup.verified_email && setup.scan_media; }},
    {"Set up basics", draw_basics,
     [](const CommunitySetup& setup) { return setup.rules_channel && setup.updates_channel; }},
    {"Finishing touches", draw_finishing_touches, [](const CommunitySetup& setup) { return setup.agreed; }},
};

void take_moderation_from_everyone(App& app, Snowflake guild) {
  const Role* everyone = store::role(app.store(), guild, guild);
  if (!everyone) return;
  const routes::RoleEdit saved = routes::edit_of(*everyone);
  routes::RoleEdit edited = saved;
  for (const Permission taken : MODERATION) set_permission(edited.permissions, taken, false);
  if (edited == saved) return;
  const auto again = [guild](App& app) { take_moderation_from_everyone(app, guild); };
  const auto checked =
      server::check_rights(app, store::change_of_role(app.store(), guild, guild, edited.permissions), again);
  if (!checked) return;
  settings_frame::send(
      app, routes::modify_role(guild, saved, edited, *checked), "Couldn't change @everyone's permissions: {e}",
      [guild](App& app, Role role, AsOf as_of) { store::set_role(app.store(), guild, std::move(role), as_of); });
}

// The dialog stays open until the guild is a community, so that a refusal loses nothing.
void finish(App& app, const CommunitySetup& setup, const GuildSettings& guild) {
  const routes::CommunityBasics basics{*setup.rules_channel, *setup.updates_channel, setup.mentions_only};
  send_guild_change(app, routes::enable_community(target(app), guild, basics));
  if (setup.remove_mod_perms) take_moderation_from_everyone(app, target(app));
}

}

void open_community_setup(App& app, const GuildSettings& guild) {
  state<CommunitySetup>(app) = {.is_open = true,
                                .verified_email = guild.verification_level >= VERIFIED_EMAIL_LEVEL,
                                .scan_media = guild.explicit_content_filter >= FILTER_ALL_MEMBERS,
                                .rules_channel = guild.rules_channel_id,
                                .updates_channel = guild.public_updates_channel_id};
}

void close_community_setup(App& app) {
  state<CommunitySetup>(app) = {};
}

void draw_community_setup(App& app, Context& ctx, const GuildSettings& guild) {
  CommunitySetup& setup = state<CommunitySetup>(app);
  if (!setup.is_open) return;
  const bool is_saving = is_changing_guild(app);
  const bool is_last = setup.step + 1 == std::size(STEPS);
  const modal::Dialog look{.id = "community_setup",
                           .confirm = !is_last    ? "Next"
                                      : is_saving ? "Saving…"
                                                  : "Finish Setup",
                           .width = 480,
                           .foot = modal::Foot::Strip,
                           .has_close_button = true,
                           .enabled = !is_saving && STEPS[setup.step].is_complete(setup),
                           .cancel = setup.step > 0 ? "Back" : "",
                           .goes_back = true};
  const auto answer = modal::show(ctx, look, [&](Ui& ui) {
    const palette::Palette& colours = palette::current();
    ui.spacing().y = 0;
    name_layer(ui, WidgetDetails::Dialog, i18n::translate(STEPS[setup.step].title));
    label(ui, i18n::translate_format("STEP {n} OF 3", {{"n", setup.step + 1}}), fonts::bold(12), colours.text_muted);
    ui.space(6);
    label(ui, STEPS[setup.step].title, fonts::bold(20), colours.header_primary);
    ui.space(6);
    ui.scope(Id::of("community_step", setup.step), [&](Ui& ui) { STEPS[setup.step].draw(app, ui, setup, guild); });
  });
  if (is_saving || answer == modal::Open) return;
  if (answer == modal::Dismissed) return close_community_setup(app);
  if (answer == modal::Back)
    --setup.step;
  else if (is_last)
    finish(app, setup, guild);
  else
    ++setup.step;
}

}
