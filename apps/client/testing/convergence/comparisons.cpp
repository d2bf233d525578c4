#include "testing/convergence/comparisons.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <regex>

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "app/account/own_status.h"
#include "app/account/session.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/read_marks.h"
#include "app/pages.h"
#include "app/remembered_place.h"
#include "app/settings/notification_settings.h"
#include "app/toasts.h"
#include "base/json/reader.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "calls/last_call.h"
#include "calls/voice_call.h"
#include "discord/routes/profiles.h"
#include "discord/settings_proto/settings.h"
#include "discord/testing/records.h"
#include "discord/testing/voice_states.h"
#include "local/prefs/notifications.h"
#include "store/apply_ready.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "testing/convergence/facts.h"
#include "testing/convergence/words.h"
#include "ui/chat/new_thread_panel.h"
#include "ui/profile/sections/note.h"
#include "ui/soundboard/sound_lists.h"
#include "ui/widgets/open_layers.h"

namespace testing::convergence {
namespace {

using discord::testing::id_of;
using json::Value;

// The open channel, if it holds messages and the actor may see it.
std::optional<Snowflake> chat(Stage& stage, const Actor& actor) {
  const auto open = actor.open_channel();
  return open && stage.sees(actor.id, *open) && holds_text(stage.server.channel(*open)) ? open : std::nullopt;
}

bool exists(Stage& stage, Snowflake channel, Snowflake message) {
  const auto found = stage.world().channels.find(channel);
  return found != stage.world().channels.end() &&
         std::ranges::count(found->second.messages, message, [](auto& one) { return id_of(one["id"]); });
}

void stays_signed_in(Stage& stage, const Actor& actor) {
  if (!actor.app().state<app::Session>().wanted) stage.found("a client is signed out", actor.name);
}

// True: the client may count mentions that were deleted. It can only count again if one page of messages holds all
// unread ones. Somebody who joins a group isn't told whether a message that they never saw was there before them. And
// only the service knows about messages that were deleted while the channel was hidden, or written by somebody before
// they were blocked.
bool counts_deleted_mention(Stage& stage, const Actor& actor, const std::string& fact) {
  constexpr std::string_view MENTIONS = "mentions ";
  constexpr int PAGE = 50;
  if (!fact.starts_with(MENTIONS)) return false;
  discord::testing::Channel& channel = stage.server.channel(*discord::model::id_from(fact.substr(MENTIONS.size())));
  for (const char* why : {"deleted unseen", "came later"})
    if (channel.documents[why].has(to_string(actor.id))) return true;
  const auto& last_read = stage.server.person(actor.name).last_read;
  const auto read = last_read.find(channel.id);
  const Snowflake read_to = read == last_read.end() ? Snowflake{} : read->second;
  const auto is_blocked = [&](const Value& message) {
    const auto type = store::relationship_type(actor.store(), id_of(message["author"]["id"]));
    return type == discord::model::RelationshipType::Blocked;
  };
  const auto unread = std::views::filter([=](const Value& one) { return id_of(one["id"]) > read_to; });
  return std::ranges::distance(channel.messages | unread) >= PAGE ||
         std::ranges::any_of(channel.messages | unread, is_blocked);
}

// A client that has gone through the whole round must know the same as a client that signs in now. Messages are
// compared elsewhere.
void knows_what_a_new_client_knows(Stage& stage, const Actor& actor) {
  store::Store fresh;
  const discord::testing::Person& person = stage.world().people.at(actor.id);
  const std::string ready = to_text(discord::testing::ready(stage.world(), person, "a session"));
  const std::string more = to_text(discord::testing::ready_supplemental(stage.world(), person));
  json::Reader ready_reader = json::lenient(ready), more_reader = json::lenient(more);
  store::apply_ready(fresh, ready_reader);
  store::apply_ready_supplemental(fresh, more_reader, store::AsOf::now());
  store::end_mutes(fresh);

  const Facts truth = facts_of(fresh), known = facts_of(actor.store());
  const auto kind = [](const std::string& name) { return name.substr(0, name.find_last_not_of("0123456789 ") + 1); };
  for (const auto& [name, value] : truth) {
    const auto mine = known.find(name);
    if (mine == known.end())
      stage.found("not known: " + kind(name), fmt::format("{}: {} is {}", actor.name, name, value));
    else if (mine->second != value && !counts_deleted_mention(stage, actor, name))
      stage.found("differs: " + kind(name),
                  fmt::format("{}: {} is\n      {}\n      not {}", actor.name, name, value, mine->second));
  }
  for (const auto& [name, value] : known)
    if (!truth.contains(name) && !name.starts_with("name ") && !name.starts_with("presence "))
      stage.found("known too long: " + kind(name), fmt::format("{}: {} is {}", actor.name, name, value));
}

std::map<Snowflake, store::Message> messages_for(Stage& stage, const Actor& actor, Snowflake channel) {
  std::map<Snowflake, store::Message> all;
  std::string before;
  while (true) {
    const auto page =
        stage.server.ask(actor.name, "GET", fmt::format("/channels/{}/messages?limit=100{}", channel.value, before));
    for (const Value& one : page.body.items()) {
      store::Message message;
      json::Reader reader = json::lenient(one);
      if (read_leniently(reader, message)) all.emplace(message.id, std::move(message));
    }
    if (page.body.items().size() < 100) return all;
    before = fmt::format("&before={}", page.body.items().back()["id"].text());
  }
}

std::string tell_reactions(const store::Message& message) {
  std::vector<std::string> all;
  for (const auto& one : message.reactions)
    all.push_back(fmt::format("{} {}{}", one.emoji.name, one.count, one.me ? " with mine" : ""));
  std::ranges::sort(all);
  return fmt::format("[{}]", fmt::join(all, ", "));
}

std::string tell_poll(const store::Message& message) {
  std::vector<std::string> told;
  if (message.poll && message.poll->results)
    for (const auto& one : message.poll->results->answer_counts)
      if (one.count) told.push_back(fmt::format("{}: {}{}", one.id, one.count, one.me_voted ? " with mine" : ""));
  std::ranges::sort(told);
  return fmt::format("[{}]", fmt::join(told, ", "));
}

std::string tell_embeds(const store::Message& message) {
  std::string titles;
  for (const auto& embed : message.embeds) titles += embed.title + ", ";
  return titles;
}

void compare_list(Stage& stage, const Actor& actor, Snowflake channel, const store::HistoryState& history) {
  const std::string where = fmt::format("{} in {} ({})", actor.name, store::channel_name(actor.store(), channel),
                                        actor.open_channel() == channel ? "open" : "elsewhere");
  const auto truth = messages_for(stage, actor, channel);
  std::map<Snowflake, const store::Message*> shown;
  Snowflake last;
  for (const store::Message& message : history.messages) {
    if (message.id <= last) stage.found("messages are out of order", where);
    last = message.id;
    if (message.pending || message.failed) continue;
    shown.emplace(message.id, &message);
    const auto there = truth.find(message.id);
    const auto differs = [&](std::string kind, const auto& mine, const auto& theirs) {
      if (mine != theirs)
        stage.found(std::move(kind), fmt::format("{}: {} shows {}, not {}", where, message.id.value, mine, theirs));
    };
    if (there == truth.end()) {
      stage.found("a deleted message shows", fmt::format("{}: {} \"{}\"", where, message.id.value, message.content));
      continue;
    }
    differs("an old text shows", message.content, there->second.content);
    differs("a pin differs", message.pinned, there->second.pinned);
    differs("reactions differ", tell_reactions(message), tell_reactions(there->second));
    differs("a poll differs", tell_poll(message), tell_poll(there->second));
    differs("previews differ", tell_embeds(message), tell_embeds(there->second));
    differs("another author shows", store::author(actor.store(), message).global_name,
            there->second.author.global_name);
  }
  for (const auto& [id, message] : truth)
    if (!shown.contains(id) && history.covers(id))
      stage.found("a message is missing",
                  fmt::format("{}: {} \"{}\" in a list from {} to {}", where, id.value, message.content,
                              shown.empty() ? 0 : shown.begin()->first.value, last.value));
}

void knows_the_accounts_settings(Stage& stage, const Actor& actor) {
  const auto& kept = stage.world().people.at(actor.id).settings;
  const auto record = kept.find(1);
  if (record == kept.end()) return;
  const auto settings = discord::settings_proto::decode_user_settings_base64(record->second);
  if (!settings) return stage.found("the account's settings can't be read", actor.name);
  const auto tell = [](const auto& folders) {
    std::string told;
    for (const auto& folder : folders) {
      if (folder.id) told += fmt::format("{} {}: ", *folder.id, folder.name.value_or(""));
      for (const Snowflake guild : folder.guild_ids) told += to_string(guild) + " ";
    }
    return told;
  };
  const std::string mine = tell(actor.store()->guild_folders), theirs = tell(settings->guild_folders);
  if (mine != theirs)
    stage.found("servers stand in another order", fmt::format("{}: {} not {}", actor.name, mine, theirs));
  if (!settings->status.empty() && app::own_status(actor.app()) != settings->status)
    stage.found("the own status differs",
                fmt::format("{}: {} not {}", actor.name, app::own_status(actor.app()), settings->status));
}

// The client must know the members whose messages it shows, for whom it asks the gateway.
void knows_who_wrote(Stage& stage, const Actor& actor) {
  constexpr size_t NEWEST = 15;
  const auto open = chat(stage, actor);
  const store::HistoryState* history = open ? store::history(actor.store(), *open) : nullptr;
  const auto guild = open ? stage.server.channel(*open).guild : std::nullopt;
  if (!history || !guild || history->is_scrolled_up()) return;
  const auto tell = [](std::string_view nick, std::vector<std::string> roles) {
    std::ranges::sort(roles);
    return fmt::format("'{}' with roles {}", nick, fmt::join(roles, " "));
  };
  for (const store::Message& message : std::span(history->messages).last(std::min(history->messages.size(), NEWEST))) {
    const auto& members = stage.server.guild(*guild).members;
    const auto truth = members.find(message.author.id);
    if (truth == members.end() || message.pending || message.failed) continue;
    std::vector<std::string> roles, known_roles;
    for (const Value& role : truth->second["roles"].items()) roles.emplace_back(role.text());
    const store::Member* known = store::member(actor.store(), *guild, message.author.id);
    if (known)
      for (const Snowflake role : known->roles) known_roles.push_back(to_string(role));
    const std::string theirs = tell(truth->second["nick"].text(), roles);
    const std::string mine = known ? tell(known->nick, known_roles) : "unknown";
    if (mine != theirs)
      stage.found("an author is shown otherwise", fmt::format("{} in {}: {} is {}, not {}", actor.name, open->value,
                                                              message.author.id.value, mine, theirs));
  }
}

// Asks for the sounds as if the soundboard was opened, then compares them.
void knows_the_sounds(Stage& stage, const Actor& actor) {
  ui::soundboard::request_guild_sounds(actor.app());
  stage.server.settle();
  for (const auto& [id, guild] : actor.store()->guilds) {
    std::vector<std::string> mine, theirs;
    for (const auto& sound : actor.app().state<ui::soundboard::GuildSounds>().lists[id]) mine.push_back(sound.name);
    for (const Value& sound : stage.server.guild(id).collections["soundboard_sounds"])
      theirs.emplace_back(sound["name"].text());
    if (mine != theirs) stage.found("sounds differ", fmt::format("{}: {} not {}", actor.name, mine, theirs));
  }
}

void lists_hold_what_the_server_has(Stage& stage, const Actor& actor) {
  const auto open = chat(stage, actor);
  for (const auto& [id, channel] : actor.store()->channels) {
    const store::HistoryState* history = store::history(actor.store(), id);
    if (!history || !stage.sees(actor.id, id)) continue;
    if (history->live == store::HistoryState::Live::All) compare_list(stage, actor, id, *history);
    if (id == open && (!history->is_live() || history->lacks_place()))
      stage.found("the open list isn't live", fmt::format("{} in {}: {}", actor.name, id.value, history->load_error));
  }
}

void every_text_sent_arrives_once(Stage& stage, const Actor& actor) {
  for (const auto& [channel, text] : actor.sent) {
    const auto& all = stage.server.channel(channel).messages;
    const auto arrived = std::ranges::count(all, text, [](const Value& one) { return one["content"].text(); });
    const bool shows_as_failed =
        std::ranges::any_of(app::draft(actor.app(), channel).outbox.sent, [&](const auto& one) {
          return one.state == app::SentMessage::Failed && one.message.content.contains(text);
        });
    // A text that waited for a slow paste when the program ended is in the message box, or was sent with later words.
    const bool is_in_box = app::draft(actor.app(), channel).text.contains(text);
    const std::string what = fmt::format("{}: \"{}\" in {}", actor.name, text, channel.value);
    if (arrived > 1) stage.found("a text is sent twice", what);
    if (arrived && shows_as_failed) stage.found("a text that arrived shows as failed", what);
    if (!arrived && !shows_as_failed && !is_in_box && !has_arrived(stage, text))
      stage.found("a sent text is lost", what);
  }
}

void every_saved_edit_arrives(Stage& stage, const Actor& actor) {
  for (const auto& [channel, message, text] : actor.saved_edits) {
    if (!exists(stage, channel, message) || has_arrived(stage, text)) continue;
    const auto& edits = app::draft(actor.app(), channel).edits;
    const auto edit = edits.find(message);
    if (edit == edits.end() || !edit->second.text.starts_with(text))
      stage.found("a saved edit is lost", fmt::format("{}: {} \"{}\"", actor.name, message.value, text));
  }
}

void keeps_what_was_begun(Stage& stage, const Actor& actor) {
  const auto open = chat(stage, actor);
  if (!open || actor.left_at.channel != open) return;
  const auto reply = app::draft(actor.app(), *open).reply.message;
  if (actor.reply && exists(stage, *open, *actor.reply) && reply != actor.reply)
    stage.found("a reply is lost", fmt::format("{}: to {}", actor.name, actor.reply->value));
  const app::Edit* edit = actor.edit ? app::open_edit(actor.app(), *open, actor.edit->message) : nullptr;
  if (actor.edit && exists(stage, *open, actor.edit->message) && (!edit || !edit->text.contains(actor.edit->text)))
    stage.found("an edit is lost",
                fmt::format("{}: of {}, \"{}\"", actor.name, actor.edit->message.value, actor.edit->text));
}

std::string tell_place(const app::Place& place) {
  return place.home ? "a home page"
                    : fmt::format("{} in {}", place.channel.value_or(Snowflake{}).value,
                                  place.guild ? to_string(*place.guild) : "direct messages");
}

void stays_where_the_user_is(Stage& stage, const Actor& actor) {
  const app::Place& now = app::place(actor.app());
  const app::Place& before = actor.left_at;
  // While a new thread is awaited, its server isn't known yet, so the server alone may change.
  const bool has_moved =
      now.channel != before.channel || now.home != before.home || (!now.channel && now.guild != before.guild);
  if (has_moved && !actor.may_be_moved && !actor.was_kicked)
    stage.found(before.channel ? "thrown out of the open channel" : "thrown out of a server without a channel",
                fmt::format("{}: from {} to {}", actor.name, tell_place(before), tell_place(now)));
  if (const auto open = actor.open_channel(); open && !stage.sees(actor.id, *open))
    stage.found("a channel that can't be seen stays open", fmt::format("{}: {}", actor.name, tell_place(now)));
}

// Compares the newest messages, and the first channels of the open server.
void paints_what_it_knows(Stage& stage, const Actor& actor) {
  constexpr size_t ROWS = 10;  // fit above the sidebar's lower edge
  const auto must_show = [&](std::string_view text, const char* finding) {
    if (!actor.client->screen.painted(text)) stage.found(finding, fmt::format("{}: \"{}\"", actor.name, text));
  };
  const auto open = chat(stage, actor);
  const store::HistoryState* history = open ? store::history(actor.store(), *open) : nullptr;
  if (history && history->loaded() && !history->is_scrolled_up()) {
    int room = app::draft(actor.app(), *open).files.empty() ? 2 : 1;  // how many plain messages surely fit
    for (const store::Message& message : history->messages | std::views::reverse) {
      const bool is_tall = message.poll || !message.attachments.empty() || !message.embeds.empty() ||
                           !message.message_snapshots.empty() || message.referenced_message;
      if ((room -= is_tall ? 2 : 1) < 0) break;
      const bool is_plain = !app::open_edit(actor.app(), *open, message.id) && message.type == 0 &&
                            message.content.find_first_of("<*\n") == std::string::npos;
      const auto relation = store::relationship_type(actor.store(), message.author.id);
      if (is_plain && relation != store::RelationshipType::Blocked)
        must_show(text::trim(message.content), "a message isn't painted");
    }
  }
  const auto guild = app::place(actor.app()).guild;
  if (!guild || !store::guild(actor.store(), *guild)) return;
  if (actor.app().state<app::ListMemory>().scrolled[guild] > 0) return;  // it was scrolled to the open channel
  size_t rows = 0;
  for (const auto& entry : store::guild_channel_tree(actor.store(), *guild)) {
    if (entry.category && app::is_collapsed(actor.app(), *entry.category)) continue;
    if (++rows > ROWS) return;
    if (entry.kind == store::ChannelTreeEntry::Channel) must_show(entry.name, "a channel isn't painted");
    rows += store::voice_members(actor.store(), entry.id).size();
  }
}

void keeps_few_lists(Stage& stage, const Actor& actor) {
  constexpr int MOST = 41;
  const auto kept = std::ranges::count_if(actor.store()->channels, [&](const auto& entry) {
    return store::history(actor.store(), entry.first) != nullptr;
  });
  if (kept > MOST) stage.found("too many lists are kept", fmt::format("{}: {}", actor.name, kept));
}

void sits_where_the_call_is(Stage& stage, const Actor& actor) {
  const auto* seat = voice_state_of(stage.world(), actor.id);
  const voice_call::VoiceCall* call = voice_call::current(actor.app());
  const auto shown = call ? std::optional(call->channel) : std::nullopt;
  const bool is_ours = seat && seat->session == actor.store()->gateway_session_id;
  const auto held = is_ours ? std::optional(seat->channel) : std::nullopt;
  if (shown != held)
    stage.found(!shown ? "a seat without a call"
                : held ? "a call shows another channel"
                       : "a call without a seat",
                fmt::format("{}: the client shows {}, the server has {}", actor.name, shown.value_or(Snowflake{}).value,
                            held.value_or(Snowflake{}).value));
}

void leaves_the_call_on_the_phone(Stage& stage, const Actor& actor) {
  const auto* seat = voice_state_of(stage.world(), actor.id);
  if (actor.is_on_phone && seat && seat->session == actor.store()->gateway_session_id)
    stage.found("a call is taken back from the phone", fmt::format("{} in {}", actor.name, seat->channel.value));
}

void others_see_the_users_switches(Stage& stage, const Actor& actor) {
  const auto* seat = voice_state_of(stage.world(), actor.id);
  if (!seat || !voice_call::current(actor.app())) return;
  const auto& [mute, deaf] = actor.app().state<prefs::SelfVoice>();
  const bool shown_mute = seat->flags["self_mute"].boolean(), shown_deaf = seat->flags["self_deaf"].boolean();
  if (shown_mute != (mute || deaf) || shown_deaf != deaf)
    stage.found("others see old switches", fmt::format("{}: muted {} deafened {}", actor.name, shown_mute, shown_deaf));
}

// The call must follow the moderators' latest mute and deafen, as the user was told.
void sits_as_moderators_say(Stage& stage, const Actor& actor) {
  const voice_call::VoiceCall* call = voice_call::current(actor.app());
  if (!call) return;
  const auto tell = [](const store::VoiceFlags& flags) {
    return fmt::format("muted {} deafened {} listening {}", flags.server_muted, flags.server_deafened,
                       flags.may_only_listen);
  };
  const std::string heeded = tell(call->heeded), now = tell(voice_call::own_voice_flags(actor.app()));
  if (heeded != now) stage.found("a call goes by old words", fmt::format("{}: {}, not {}", actor.name, heeded, now));
}

void badges_add_up(Stage& stage, const Actor& actor) {
  const store::Store& store = actor.store();
  uint32_t all = 0;
  std::map<Snowflake, uint32_t> by_guild;
  for (const auto& [id, channel] : store->channels) {
    if (channel.thread_metadata && channel.thread_metadata->archived) continue;
    const uint32_t count = store::channel_mention_count(store, id);
    all += count;
    if (channel.guild_id) by_guild[*channel.guild_id] += count;
  }
  if (all != store::unread_mention_count(store))
    stage.found("the badge is wrong",
                fmt::format("{}: {} not {}", actor.name, store::unread_mention_count(store), all));
  for (const auto& [guild, count] : by_guild)
    if (const uint32_t shown = store::guild_mention_count(store, guild); shown != count)
      stage.found("a server's badge is wrong", fmt::format("{}: {} not {}", actor.name, shown, count));
}

void knows_the_notes(Stage& stage, const Actor& actor) {
  const Value& notes = stage.server.person(actor.name).documents["notes"];
  for (const char* name : {"dan", "eve"}) {
    const Snowflake about = stage.server.person(name).id;
    const auto look = [&] {
      ui::profile::note_about(actor.app(), about);  // as when the profile is opened
      stage.server.settle();
      return ui::profile::note_about(actor.app(), about);
    };
    std::string mine = look();
    if (mine.empty()) {  // if it couldn't be loaded, the user clicks "Try Again"
      app::reload(actor.app(), discord::routes::note(about));
      mine = look();
    }
    const std::string_view theirs = notes[to_string(about)].text();
    if (mine != theirs)
      stage.found("a note differs", fmt::format("{} about {}: \"{}\" not \"{}\"", actor.name, name, mine, theirs));
  }
}

struct Comparison {
  const char* rule;
  void (*look)(Stage&, const Actor&);
};
constexpr Comparison COMPARISONS[] = {
    {"stays signed in", stays_signed_in},
    {"stays where the user is", stays_where_the_user_is},
    {"knows what a new client knows", knows_what_a_new_client_knows},
    {"knows the account's settings", knows_the_accounts_settings},
    {"knows who wrote", knows_who_wrote},
    {"knows the sounds", knows_the_sounds},
    {"lists hold what the server has", lists_hold_what_the_server_has},
    {"every text sent arrives once", every_text_sent_arrives_once},
    {"every saved edit arrives", every_saved_edit_arrives},
    {"keeps what was begun", keeps_what_was_begun},
    {"every word typed stands once", every_word_stands_once},
    {"every thread has its own first message", every_thread_has_its_first_message},
    {"no file goes elsewhere", no_file_goes_elsewhere},
    {"paints what it knows", paints_what_it_knows},
    {"keeps few lists", keeps_few_lists},
    {"sits where the call is", sits_where_the_call_is},
    {"sits as moderators say", sits_as_moderators_say},
    {"leaves the call on the phone", leaves_the_call_on_the_phone},
    {"others see the user's switches", others_see_the_users_switches},
    {"badges add up", badges_add_up},
    {"knows the notes", knows_the_notes},
};

// The texts on the screen, without those that may differ: times, counts and the mark of new messages. People in calls
// are left out, too: they are listed in the order in which they came, which a new client doesn't know, and the list may
// end among them. The warning that logins can't be kept only shows after a login.
std::multiset<std::string> settled_texts(SignedIn& client) {
  static const std::regex changing("since|NEW|Mark As Read|ago|[0-9]:[0-9][0-9]|^[0-9]+$|credential store");
  std::multiset<std::string> texts;
  for (const auto& painted : client.screen.texts())
    if (painted.text.size() > 1 && uint8_t(painted.text[0]) < 0x80 && !std::regex_search(painted.text, changing))
      texts.insert(painted.text);
  const store::Store& store = client.app.store();
  for (const auto& [channel, members] : store->voice_channel_members)
    for (const Snowflake id : members)
      if (const store::User* user = store::user(store, id))
        texts.erase(std::string(store::name_in(store, store::guild_of(store, channel), channel, *user)));
  return texts;
}

// True: the user has begun something in the open channel that a new client wouldn't show.
bool is_busy(Stage& stage, const Actor& actor) {
  if (voice_call::current(actor.app()) || voice_call::last_call_offer(actor.app()) ||
      ui::open_layers::any(actor.app().ctx()) || ui::chat::new_thread::is_open(actor.app()) ||
      actor.client->screen.painted("No one found with that name."))
    return true;
  const auto open = actor.open_channel();
  if (!open) return false;
  const app::Draft& draft = app::draft(actor.app(), *open);
  const store::HistoryState* history = store::history(actor.store(), *open);
  return !stage.sees(actor.id, *open) || !draft.text.empty() || !draft.files.empty() || draft.reply.message ||
         !draft.edits.empty() || !draft.thread.empty() || !draft.put_away.empty() ||
         actor.client->screen.painted("No posts match.") ||
         (history && (history->is_scrolled_up() || std::ranges::any_of(history->messages, &store::Message::failed)));
}

// Seconds after which profiles, and requests that the weather refused, are asked for again.
constexpr double LOOKED_UP_ANEW = 301;

// The place must look the same in a client that has just signed in.
void looks_like_a_new_client(Stage& stage, const Actor& actor) {
  if (is_busy(stage, actor)) return;
  stage.pass(LOOKED_UP_ANEW);
  actor.client->screen.advance(LOOKED_UP_ANEW);
  stage.server.settle();
  SignedIn fresh(stage.server, actor.name);
  // The last weather may have left failures that no request has used up. Then the first connections fail.
  while (fresh.app.state<app::Session>().connection != app::Connection::Connected) {
    stage.pass(1);
    stage.server.settle();
  }
  const app::Place place = app::place(actor.app());
  if (place.home)
    app::open_home_page(fresh.app, place.page);
  else if (place.channel && !store::channel(fresh.app.store(), *place.channel))
    app::go_to_channel(fresh.app, *place.channel);
  else
    app::open_view(fresh.app, place.guild, place.channel);
  for (SignedIn* client : {&fresh, actor.client.get()}) {
    // Some toasts stay until they are closed. Closes them, after their words were copied.
    for (const app::Toast& toast : std::exchange(client->app.state<app::Toasts>().list, {}))
      for (const std::string_view words : text::split(toast.words, '\n')) stage.passed_on.emplace(words);
    stage.server.settle();
    if (place.channel) app::mark_channel_read(client->app, *place.channel);  // its divider would separate the messages
    client->screen.move({640, 790});
    for (int i = 0; i < 4; ++i) {
      stage.pass(3);
      client->screen.advance(3);
      stage.server.settle();
    }
  }
  if (is_busy(stage, actor)) return;  // a failed search may have been repeated meanwhile
  const auto mine = settled_texts(*actor.client), theirs = settled_texts(fresh);
  std::vector<std::string> only_mine, only_theirs;
  std::ranges::set_difference(mine, theirs, std::back_inserter(only_mine));
  std::ranges::set_difference(theirs, mine, std::back_inserter(only_theirs));
  if (only_mine.empty() && only_theirs.empty()) return;
  stage.found("looks unlike a new client",
              fmt::format("{} at {}: it has [{}], the new one [{}]", actor.name, tell_place(place),
                          fmt::join(only_mine, " | "), fmt::join(only_theirs, " | ")));
}

void asks_nothing_at_rest(Stage& stage) {
  constexpr size_t MOST = 8;
  const auto a_minute = [&] {
    for (int i = 0; i < 12; ++i) {
      stage.pass(5);
      stage.server.settle();
    }
  };
  a_minute();  // the client looks for an unsent message for that long
  const size_t before = stage.server.seen("").size();
  a_minute();
  const auto all = stage.server.seen("");
  if (all.size() - before <= MOST) return;
  std::map<std::string, int> asked;
  for (size_t i = before; i < all.size(); ++i)
    ++asked[all[i].method + " " + all[i].path.substr(0, all[i].path.find('?'))];
  stage.found("a client keeps asking at rest", fmt::format("{}", asked));
}

}

void compare(Stage& stage) {
  for (const auto& actor : stage.actors)
    for (const Comparison& comparison : COMPARISONS) comparison.look(stage, *actor);
  if (stage.findings.empty())
    for (const auto& actor : stage.actors) looks_like_a_new_client(stage, *actor);
  asks_nothing_at_rest(stage);
  for (const auto& actor : stage.actors) {
    actor->saved_edits.clear();
    actor->was_kicked = false;
    actor->has_moved();
  }
}

}
