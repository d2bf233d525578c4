#include "ui/chat/notices/automod_notices.h"

#include <algorithm>
#include <string>

#include <fmt/format.h>

#include "app/requests.h"
#include "app/toasts.h"
#include "app/wishes/settings.h"
#include "discord/model/message_type.h"
#include "discord/routes/automod.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "text/format/local_time.h"
#include "ui/chat/notices/embed_facts.h"
#include "ui/rich_text/markdown_blocks.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"

namespace ui::chat {
namespace {

constexpr std::string_view MENTION_RAID = "mention_raid";

struct Alert {
  std::string_view kind;
  const char *title, *text;
};
constexpr Alert ALERTS[] = {
    {"raid", "Unusual Join Activity Detected",
     "We've noticed a lot of new members joining at once. This may be a raid."},
    {"join_raid", "Unusual Join Activity Detected",
     "We've noticed a lot of new members joining at once. This may be a raid."},
    {"dm_raid", "Unusual DM Activity Detected",
     "We've noticed members of this server sending a lot of DMs. This may be spam."},
    {MENTION_RAID, "Unusual Mention Activity Detected",
     "We're restricting some messages due to a potential mention raid."},
    {"interaction_blocked", "Interaction Blocked", "AutoMod blocked an app's response in this server."},
    {"activity_alerts_enabled", "Activity Alerts Enabled",
     "AutoMod will post here when it notices unusual activity in the server."},
};

void draw_card(Ui& ui, Body body) {
  constexpr float WIDEST = 520;
  const Frame card{.inner = Margin::same(12),
                   .corners = CornerRadii::same(8),
                   .fill = palette::current().bg_secondary,
                   .line = {1, palette::faint(31)}};
  card.show(ui, [&](Ui& ui) {
    ui.set_max_width(std::min(ui.available_width(), WIDEST));
    ui.spacing().y = 4;
    body(ui);
  });
}

std::string duration_text(uint64_t seconds) {
  if (seconds < 3600) return fmt::format("{}m", std::max<uint64_t>(1, seconds / 60));
  return fmt::format("{}h", seconds / 3600);
}

// "Rule: No links  •  Keyword: www  •  Timed out for 10m"
std::string reason_text(const Embed& embed) {
  std::string line;
  const auto add = [&](const std::string& part) { line += line.empty() ? part : "  •  " + part; };
  if (const auto rule = fact(embed, "rule_name"); !rule.empty())
    add(i18n::translate_format("Rule: {rule}", {{"rule", rule}}));
  if (const auto keyword = fact(embed, "keyword"); !keyword.empty())
    add(i18n::translate_format("Keyword: {keyword}", {{"keyword", keyword}}));
  if (const auto seconds = number_fact(embed, "timeout_duration"))
    add(i18n::translate_format("Timed out for {duration}", {{"duration", duration_text(*seconds)}}));
  return line;
}

void draw_blocked(App& app, Ui& ui, const Message& message, const Embed& embed) {
  const auto& colours = palette::current();
  const auto id = number_fact(embed, "channel_id");
  const Channel* channel = id ? store::channel(app.store(), Snowflake{*id}) : nullptr;
  const bool still_stands = fact(embed, "decision_outcome") == "flagged";
  std::string head(i18n::translate(still_stands ? "AutoMod has flagged a message" : "AutoMod has blocked a message"));
  if (channel)
    head = i18n::translate_format(still_stands ? "AutoMod has flagged a message in #{channel}"
                                               : "AutoMod has blocked a message in #{channel}",
                                  {{"channel", store::channel_display_name(app.store(), *channel)}});
  ui.row([&](Ui& ui) {
    ui.spacing().x = 4;
    ui.label(Text(icons::SHIELD).font(fonts::icons(14)).colour(colours.text_muted));
    label(ui, head, fonts::plain(14), colours.text_muted);
  });
  draw_card(ui, [&](Ui& ui) {
    if (!embed.description.empty())
      rich_text::draw_markdown(app, ui, message, embed.description, {.colour = colours.text_normal});
    const std::string reason = reason_text(embed);
    if (reason.empty()) return;
    ui.space(4);
    label(ui, reason, fonts::plain(12.5f), colours.text_muted);
  });
}

void draw_alert_title(Ui& ui, const char* title) {
  const auto& colours = palette::current();
  ui.row([&](Ui& ui) {
    ui.spacing().x = 6;
    const Vec2 center = ui.allocate({16, 16}).rect.center();
    ui.painter().circle(center, 6.5f, {}, {2, colours.danger});
    ui.painter().segment(center + Vec2{-4.5f, 4.5f}, center + Vec2{4.5f, -4.5f}, {2, colours.danger});
    label(ui, title, fonts::bold(15), colours.header_primary);
  });
}

void lift_restrictions(App& app, Snowflake guild) {
  app::request(app, routes::clear_mention_raid(guild), [](App& app, const ApiResult<void>& answer) {
    if (!app::failed(app, answer, "Couldn't remove the restrictions: {e}")) app::toast(app, "Restrictions removed.");
  });
  app::toast(app, "Removing the restrictions…");
}

std::string age_text(const Embed& embed, const Message& message) {
  auto time = format::unix_ms_of(fact(embed, "raid_datetime"));
  if (!time) time = format::unix_ms_of(message.timestamp);
  return time ? format::relative_time((*time - format::now_ms()) / 1000) : std::string();
}

void draw_alert_buttons(App& app, Ui& ui, Snowflake guild, bool has_restrictions) {
  const ButtonLook look{.kind = ButtonKind::Neutral, .min_size = {64, 32}, .text_size = 13};
  ui.space(6);
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing().x = 8;
    if (has_restrictions && button(ui, "Remove Restrictions", look).clicked())
      app.later([guild](App& app) { lift_restrictions(app, guild); });
    if (button(ui, "Configure Settings", look).clicked()) app.later(wishes::OpenServerSettings{guild});
  });
}

void draw_alert(App& app, Ui& ui, const Message& message, const Embed& embed) {
  const auto& colours = palette::current();
  const std::string_view kind = fact(embed, "notification_type");
  const auto alert = std::ranges::find(ALERTS, kind, &Alert::kind);
  const bool is_known = alert != std::end(ALERTS);
  std::string text(is_known ? i18n::translate(alert->text) : kind);
  if (!is_known) std::ranges::replace(text, '_', ' ');
  const auto guild = store::guild_of(app.store(), message);

  draw_card(ui, [&](Ui& ui) {
    draw_alert_title(ui, is_known ? alert->title : "AutoMod Alert");
    if (const std::string age = age_text(embed, message); !age.empty())
      label(ui, age, fonts::plain(12), colours.text_muted);
    if (!text.empty()) label(ui, text, fonts::plain(14), colours.text_normal);
    if (guild && store::guild_permissions(app.store(), *guild).has(MANAGE_GUILD))
      draw_alert_buttons(app, ui, *guild, kind == MENTION_RAID);
  });
}

}

bool draw_automod_notice(App& app, Ui& ui, const Message& message) {
  if (message.type != message_type::AUTOMOD_ACTION || message.embeds.empty()) return false;
  const Embed& embed = message.embeds.front();
  if (embed.type == "auto_moderation_message")
    draw_blocked(app, ui, message, embed);
  else if (embed.type == "auto_moderation_notification")
    draw_alert(app, ui, message, embed);
  else
    return false;
  return true;
}

}
