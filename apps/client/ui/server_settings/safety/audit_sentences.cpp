/*
 * Puts audit log entries into words. For an entry, a sentence is picked, first by its details and
 * otherwise from the table of actions, then split into pieces, and each gap is filled by the
 * function listed for it in GAPS. Names come from the log's own lists, the store, the entry's
 * options or its changes, in an order that depends on the kind of thing, and end in words such as
 * "a deleted channel". A single change becomes a line with its old and new value, where invite
 * codes may be hidden and long values are shortened. Nothing is kept between calls.
 */
#include "ui/server_settings/safety/audit_sentences.h"

#include <algorithm>

#include "app/messages/mention_names.h"
#include "base/text/characters.h"
#include "base/text/shorten.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/users.h"
#include "text/format/durations.h"
#include "text/format/local_time.h"
#include "text/sentence.h"
#include "ui/server_settings/safety/audit_actions.h"

namespace ui::server_settings {
namespace {

using i18n::translate, i18n::translate_format;

constexpr size_t LONGEST_VALUE = 160;

// All candidates are worked out before the call, so they should be cheap. The result is a copy and
// empty if all of them are.
std::string first_of(std::initializer_list<std::string_view> names) {
  const auto found = std::ranges::find_if_not(names, &std::string_view::empty);
  return std::string(found == names.end() ? std::string_view() : *found);
}

// The service sends the numbers among the options as texts.
uint64_t option_number(const AuditScene& scene, std::string_view key) {
  // Read with the parser for ids, as that turns digits in a text into a number: "5" gives 5. A
  // missing or unreadable option falls back to the value of an empty Snowflake.
  return id_from(scene.entry.options[key]).value_or(Snowflake{}).value;
}

std::string user_name(const AuditScene& scene, std::optional<Snowflake> id) {
  // No id means that the entry doesn't say who it was; an id that is found nowhere gives "Unknown
  // User" instead.
  if (!id) return std::string(translate("someone"));
  // The log comes first: it brings the users of its entries along, and the store needn't know
  // them.
  const auto listed = scene.log.users.find(*id);
  const User* user = listed != scene.log.users.end() ? &listed->second : store::user(scene.store, *id);
  return user ? user->username : std::string(translate("Unknown User"));
}

ChannelType changed_channel_type(const AuditLogEntry& entry) {
  const AuditChange* change = find_change(entry, "type");
  if (!change) return ChannelType::Text;
  // The new value comes first, then the old one, so a type is found for a channel that was created
  // as well as for one that was deleted.
  for (const auto* value : {&change->new_value, &change->old_value})
    if (*value && (*value)->integer()) return ChannelType(*(*value)->integer());
  return ChannelType::Text;
}

std::string channel_text(const AuditScene& scene, std::optional<Snowflake> id) {
  const Channel* known = id ? store::channel(scene.store, *id) : nullptr;
  // The store's present name wins over the one in the changes, which may be outdated: an old entry
  // about channel 111 reads "#general" even if its change says "old".
  const std::string name(known ? store::channel_display_name(scene.store, *known) : changed_text(scene.entry, "name"));
  if (name.empty()) return std::string(translate("a deleted channel"));
  // A channel that the store doesn't know takes its type from the changes too, so a new voice
  // channel "Den" gets no hash.
  const ChannelType type = known ? known->type : changed_channel_type(scene.entry);
  const bool has_hash = type == ChannelType::Text || type == ChannelType::Announcement || is_forum(type);
  return has_hash ? "#" + name : name;
}

std::string role_text(const AuditScene& scene) {
  // The present name, then the one in the changes. A deleted role is gone from the store, but its
  // old name is often still there: {"key": "name", "old_value": "Gone"} gives "Gone".
  return first_of({store::role_name(scene.store, scene.guild, scene.entry.target.value_or(Snowflake{})),
                   changed_text(scene.entry, "name"), translate("a deleted role")});
}

// The name of a target that is no member, role or channel: a webhook, an emoji, a thread and the like.
std::string target_name(const AuditScene& scene) {
  const Snowflake target = scene.entry.target.value_or(Snowflake{});
  // The log's own list comes first, for instance for a webhook, then the changes, then the store's
  // emojis.
  if (const auto listed = scene.log.names.find(target); listed != scene.log.names.end()) return listed->second;
  if (const std::string_view name = changed_text(scene.entry, "name"); !name.empty()) return std::string(name);
  if (const auto* emoji = store::find_emoji(scene.store, target).emoji; emoji && !emoji->name.empty())
    return emoji->name;
  // Nobody knows the name. The table has words for it, such as "an emoji"; without them the target
  // is a channel, and channel_text has its own fallback.
  const char* nameless = audit_action_of(scene.entry.action).nameless;
  return nameless ? std::string(translate(nameless)) : channel_text(scene, scene.entry.target);
}

std::string overwrite_subject(const AuditScene& scene) {
  const json::Value& options = scene.entry.options;
  // The type is a text, so it is compared with "0" and not with a number. For a role the options
  // carry the name itself; for a member there is just an id to look up.
  const bool is_role = options["type"].text() == "0";
  return is_role ? std::string(options["role_name"].text()) : user_name(scene, id_from(options["id"]));
}

// Null if the change has no new time, which member_update_sentence reads as a time out that was
// lifted.
std::optional<int64_t> timeout_seconds(const AuditLogEntry& entry) {
  const AuditChange* change = find_change(entry, "communication_disabled_until");
  const auto until = change && change->new_value ? format::unix_ms_of(change->new_value->text()) : std::nullopt;
  // The entry's id tells when the time out was given. Both times are cut to seconds before they
  // are subtracted: from 10.9 s to 70.1 s gives 70 - 10 = 60, where cutting the difference of 59.2
  // would give 59.
  return until.transform([&](int64_t ms) { return ms / 1000 - created_ms(entry.id) / 1000; });
}

// The name is what stands between the braces in a sentence. The text is a plain function pointer,
// so a lambda in the table can't capture anything.
struct Gap {
  std::string_view name;
  bool bold;
  std::string (*text)(const AuditScene&);
};
using Scene = const AuditScene&;
// A gap that a sentence uses needs a row here, or its bare name is shown. Names are bold, numbers
// and lengths of time are not.
constexpr Gap GAPS[] = {
    {"actor", true, audit_actor_name},
    {"user", true, [](Scene scene) { return user_name(scene, scene.entry.target); }},
    {"channel", true, [](Scene scene) { return channel_text(scene, scene.entry.target); }},
    {"place", true, [](Scene scene) { return channel_text(scene, id_from(scene.entry.options["channel_id"])); }},
    {"role", true, role_text},
    {"name", true, target_name},
    {"subject", true, overwrite_subject},
    {"code", true, [](Scene scene) { return std::string(app::shown_invite_code(changed_text(scene.entry, "code"))); }},
    {"topic", true, [](Scene scene) { return first_of({changed_text(scene.entry, "topic"), translate("a stage")}); }},
    {"count", false, [](Scene scene) { return std::to_string(option_number(scene, "count")); }},
    {"members", false, [](Scene scene) { return std::to_string(option_number(scene, "members_removed")); }},
    {"days", false, [](Scene scene) { return std::to_string(option_number(scene, "delete_member_days")); }},
    {"span", false, [](Scene scene) { return format::duration(timeout_seconds(scene.entry).value_or(0)); }},
    {"number", false, [](Scene scene) { return std::to_string(scene.entry.action); }},
};

// Null: there is no better sentence than that the member was updated.
const char* member_update_sentence(const AuditLogEntry& entry) {
  // An absent new value counts as off.
  const auto is_on = [](const AuditChange* change) { return change->new_value && change->new_value->boolean(); };
  // An entry can hold several changes but gets one sentence, so the order matters: with both a
  // time out and a nickname, the time out is told and the nickname is left to the details.
  if (find_change(entry, "communication_disabled_until"))
    return timeout_seconds(entry) ? "{actor} timed out {user} for {span}" : "{actor} removed the time out from {user}";
  // The user is checked first, because two absent ids would compare as equal and read as a member
  // changing their own nickname.
  if (find_change(entry, "nick"))
    return entry.user && entry.user == entry.target ? "{actor} changed their nickname"
                                                    : "{actor} changed the nickname of {user}";
  if (const AuditChange* mute = find_change(entry, "mute"))
    return is_on(mute) ? "{actor} server muted {user}" : "{actor} server unmuted {user}";
  if (const AuditChange* deaf = find_change(entry, "deaf"))
    return is_on(deaf) ? "{actor} server deafened {user}" : "{actor} server undeafened {user}";
  return nullptr;
}

const char* new_channel_sentence(ChannelType type) {
  switch (type) {
  case ChannelType::Voice:
    return "{actor} created a voice channel {channel}";
  case ChannelType::Category:
    return "{actor} created a category {channel}";
  case ChannelType::Announcement:
    return "{actor} created an announcement channel {channel}";
  case ChannelType::Stage:
    return "{actor} created a stage channel {channel}";
  case ChannelType::Forum:
    return "{actor} created a forum channel {channel}";
  case ChannelType::Media:
    return "{actor} created a media channel {channel}";
  // Text channels and types without a sentence of their own use the one from the table.
  default:
    return nullptr;
  }
}

// Null: the sentence in audit_actions() fits.
const char* exact_sentence(const AuditScene& scene) {
  // Sentences that depend on a number come as whole templates, with the single case written out,
  // so no word has to be bent to fit a number.
  const uint64_t count = option_number(scene, "count");
  switch (scene.entry.action) {
  case audit_action::CHANNEL_CREATE:
    return new_channel_sentence(changed_channel_type(scene.entry));
  case audit_action::MEMBER_UPDATE:
    return member_update_sentence(scene.entry);
  case audit_action::MEMBER_MOVE:
    return count == 1 ? "{actor} moved 1 member to {place}" : nullptr;
  case audit_action::MEMBER_DISCONNECT:
    return count == 1 ? "{actor} disconnected 1 member from voice" : nullptr;
  // Here the table's sentence serves a single message and the plural is the exception, the other
  // way round than in the neighbouring cases.
  case audit_action::MESSAGE_DELETE:
    return count > 1 ? "{actor} deleted {count} messages by {user} in {place}" : nullptr;
  case audit_action::MESSAGE_BULK_DELETE:
    return count == 1 ? "{actor} deleted 1 message in {channel}" : nullptr;
  default:
    return nullptr;
  }
}

const char* sentence_of(const AuditScene& scene) {
  const char* exact = exact_sentence(scene);
  // The table has an entry for unknown types as well, so type 7 still gets "made a change (action
  // 7)".
  return exact ? exact : audit_action_of(scene.entry.action).sentence;
}

std::string whole_value_text(const json::Value& value) {
  if (value.kind() == json::Kind::Bool) return std::string(translate(value.boolean() ? "on" : "off"));
  // Null and an empty text both read as "none".
  if (value.is_null() || value.kind() == json::Kind::Text) return first_of({value.text(), translate("none")});
  const auto is_named = [](const json::Value& item) { return item.has("name"); };
  // A list of named things, such as roles, is shown by its names. Other values, including numbers
  // and lists of plain texts, keep their JSON form.
  if (value.kind() != json::Kind::List || !std::ranges::all_of(value.items(), is_named)) return to_text(value);
  std::string names;
  for (const json::Value& item : value.items())
    names.append(&item == value.items().data() ? "" : ", ").append(item["name"].text());
  return names;
}

std::string value_text(const AuditChange& change, const json::Value& value) {
  const bool is_invite = change.key == "code" || change.key == "vanity_url_code";
  // A code is hidden as a whole. An empty one has nothing to hide and goes on to become "none".
  if (is_invite && !value.text().empty()) return std::string(app::shown_invite_code(value.text()));
  // Hidden before it is shortened, so the cut can't split an invite link that shown_text has yet
  // to recognise.
  return text::shortened(app::shown_text(whole_value_text(value)), LONGEST_VALUE);
}

}

std::string audit_actor_name(const AuditScene& scene) {
  // Checked before the user: these entries may carry a user id, but AutoMod is the one who acted.
  if (audit_action::is_by_automod(scene.entry.action)) return "AutoMod";
  return scene.entry.user ? user_name(scene, scene.entry.user) : std::string(translate("Someone"));
}

std::vector<AuditSegment> format_audit_entry(const AuditScene& scene) {
  std::vector<AuditSegment> segments;
  for (const auto& [text, is_gap] : i18n::pieces_of(sentence_of(scene))) {
    // Plain text and an unlisted gap both end up at the end of GAPS and are added as they are.
    const auto gap = is_gap ? std::ranges::find(GAPS, text, &Gap::name) : std::end(GAPS);
    segments.push_back(gap == std::end(GAPS) ? AuditSegment{std::string(text)}
                                             : AuditSegment{gap->text(scene), gap->bold});
  }
  // The rule's name isn't part of the sentences but is put behind them: "blocked a message by mod
  // (Spam)". Entries without one get no empty brackets.
  const std::string rule(scene.entry.options["auto_moderation_rule_name"].text());
  if (audit_action::is_by_automod(scene.entry.action) && !rule.empty())
    segments.insert(segments.end(), {{" ("}, {rule, true}, {")"}});
  return segments;
}

std::string audit_change_text(const AuditChange& change) {
  // An absent new value is treated as null, so a change that merely has an old one reads "Hoist:
  // on → none".
  const std::string now = value_text(change, change.new_value.value_or(nullptr));
  // These two keys carry lists of roles and not the old and new value of a field.
  if (change.key == "$add") return translate_format("Added roles: {roles}", {{"roles", now}});
  if (change.key == "$remove") return translate_format("Removed roles: {roles}", {{"roles", now}});
  // The key itself serves as the label: "afk_timeout" becomes "Afk timeout".
  std::string key = text::upper_first(change.key);
  std::ranges::replace(key, '_', ' ');
  // Without an old value there is no arrow, and with neither value the key alone says that
  // something changed.
  if (!change.old_value) return change.new_value ? translate_format("{key}: {new}", {{"key", key}, {"new", now}}) : key;
  return translate_format("{key}: {old} → {new}",
                          {{"key", key}, {"old", value_text(change, *change.old_value)}, {"new", now}});
}

}
