#include "testing/sights.h"

#include <fmt/args.h>
#include <fmt/format.h>

#include "app/people/registry.h"
#include "base/json/parse.h"
#include "calls/golive/golive.h"
#include "calls/golive/share_sources.h"
#include "demo/data/media.h"
#include "discord/api/spam_guard.h"
#include "discord/model/error_code.h"
#include "discord/testing/captcha.h"
#include "discord/testing/edits.h"
#include "discord/testing/spotify.h"
#include "discord/testing/voice_states.h"
#include "local/prefs/experiments.h"
#include "local/prefs/privacy.h"
#include "local/prefs/voice.h"
#include "testing/seated.h"

namespace testing {
namespace {

using namespace discord::testing;
using json::list, json::object;

// The words in braces that the ways below use.
struct Role {
  const char *name, *in_demo, *on_server;
};
constexpr Role CAST[] = {
    {"server", "Hive Lounge", "Kitchen Table"},
    {"other_server", "Hobby Stuff > Modders Corner", "Workshop"},
    {"foreign_server", "Modders Corner", "Workshop"},
    {"me", "You", "Online"},
    {"friend", "Pebble", "Dan Okafor"},
    {"group", "party planning", "ben, Dan Okafor"},
    {"message", "and so do", "Is there any left?"},
    {"reaction", ":octopus:", ":octopus:"},
    {"reactor", "Pebble", "ben"},
    {"sticker", "stickers > DogChamp", "Fresh Loaf"},
    {"link", "🔗・links > SoundCloud", "masked link"},
    {"with_video", "🔗・links", "general"},
    {"status", "Edit Custom Status", "Add Status"},
    {"shared", "2 Mutual Servers", "1 Mutual Server"},
    {"tag", "HIVE", "YUM"},
    {"safety_checks", "", "Verified email required > Scan media content from all members"},
};

void join_the_lounge(Server& server, SignedIn& ana) {
  join_voice(server.world, server.channel(LOUNGE), server.person("dan").id);
  testing::seat(server, ana, LOUNGE);
  ana.app.state<prefs::VoicePrefs>().always_preview_video = true;  // opens the preview, not a camera
}

void watch_dan(Server& server, SignedIn& ana) {
  join_the_lounge(server, ana);
  golive::WatchedStream& stream = ana.app.state<golive::Streams>().watched.emplace_back();
  stream.streamer = server.person("dan").id;
  stream.channel = LOUNGE;
  stream.live = true;
}

void let_dan_stream(Server& server, SignedIn&) {
  join_voice(server.world, server.channel(LOUNGE), server.person("dan").id, {}, object({{"self_stream", true}}));
}

// The real list of screens and windows comes from a thread, which can't reach any in the tests' Cage.
void offer_a_window(Server& server, SignedIn& ana) {
  join_the_lounge(server, ana);
  ana.app.state<golive::SharePicker>().dialog.emplace().sources = {{{"window:1", "Recipes", true}}};
}

const Channel& conversation_with_dan(Server& server) {
  const json::Value people = object({{"recipients", list({server.person("dan").id})}});
  return server.channel(id_of(server.ask("ana", "POST", "/users/@me/channels", people).body["id"]));
}

void call_dan(Server& server, SignedIn& ana) {
  const Channel& conversation = conversation_with_dan(server);
  testing::seat(server, ana, conversation.id);
  join_voice(server.world, conversation, server.person("dan").id);
}

void ring(Server& server, SignedIn&) {
  const Channel& conversation = conversation_with_dan(server);
  join_voice(server.world, conversation, server.person("dan").id);
  set_ringing(server.world, conversation, {server.person("ana").id}, true);
}

void show_the_player(Server& server, SignedIn& client) {
  connect_spotify(server.world, server.person("ana"));
  client.app.state<prefs::Advanced>().experiments.spotify_player = true;
}

void play_music(Server& server, SignedIn& client) {
  play_on_spotify(server.world, server.person("ana"), 0);
  show_the_player(server, client);
}

void let_dan_listen(Server& server, SignedIn&) {
  server.person("dan").collections["recent_activity"] = {*json::parse(R"({"id": "1", "extra": {
    "type": "listened_session_extra", "entries": [{"media": {"title": "Kettle Song", "external_id": "kettle"}}]}})")};
}

void make_a_community(Server& server, SignedIn&) {
  Guild& kitchen = server.guild(KITCHEN);
  kitchen.record.set("features", list({"COMMUNITY"}));
  tell_guild_changed(server.world, kitchen);
}

void give_the_workshop_away(Server& server, SignedIn&) {
  server.guild(WORKSHOP).record.set("owner_id", server.person("ben").id);
  tell_guild_changed(server.world, server.guild(WORKSHOP));
}

void doubt_the_request(Server& server, SignedIn&) {
  server.fault("/users/@me/relationships",
               {.status = 400, .code = discord::model::error_code::STRANGER_NEEDS_CONFIRMING});
}

void demand_captchas(Server& server, SignedIn&) {
  server.world.state<Captchas>().are_demanded = true;
}

// The demo's video, which needs no network.
void post_a_video(Server& server, SignedIn& client) {
  const std::string address(demo::media::VIDEO);
  client.screen.ctx().put_bytes(address, std::string(demo::media::file_at(address)));
  const json::Value video = object({{"id", "2"},
                                    {"filename", "flower.mp4"},
                                    {"content_type", "video/mp4"},
                                    {"url", address},
                                    {"width", 320},
                                    {"height", 180}});
  post_message(server.world, server.channel(GENERAL), server.person("ben"), object({{"attachments", list({video})}}));
}

// The test server has no registry of this client's users; the demo has its own.
void find_dan_registered(Server& server, SignedIn& client) {
  client.app.state<prefs::Privacy>().share_talverno = true;
  app::registry_answered(client.app, {{{.user = server.person("dan").id, .found = true}}});
}

void spam(Server&, SignedIn& client) {
  for (uint64_t channel = 1; channel <= 6; ++channel)
    discord::spam_guard::check("/spam", Snowflake{channel}, "buy my wonderful bread today");
  client.frame();  // settling would drop a warning that no frame has shown
}

constexpr const char* NO_VOICE = "voice needs a real account";
constexpr Scene IN_A_CALL{NO_VOICE, join_the_lounge}, WATCHING{NO_VOICE, watch_dan}, CALLING{NO_VOICE, call_dan};
constexpr Scene RUNG{NO_VOICE, ring}, STREAMED{NO_VOICE, let_dan_stream}, SHARING{NO_VOICE, offer_a_window};
constexpr Scene COMMUNITY{"its servers are no communities", make_a_community};
constexpr Scene LISTENED{"nobody has a recent activity", let_dan_listen};
constexpr Scene SILENCE{"its player always has a track", show_the_player};
constexpr Scene DOUBTED{"it takes every friend request", doubt_the_request};
constexpr Scene CAPTCHAS{"it takes everybody for a human", demand_captchas};
constexpr Scene FROM_SERVICE{"what leads there is fetched from the service, and the page says so"};
constexpr Scene FORUM{"it has no forum"}, THREADS{"its only thread is archived"}, APPS{"its bot has no commands"};
constexpr Scene FILES{"its newest messages have no menu and no picture"};
constexpr Scene SERVER_TAG{"its servers offer no tag"};
constexpr Scene MUSIC{.arrange = play_music}, AS_GUEST{.arrange = give_the_workshop_away};
constexpr Scene VIDEO{.arrange = post_a_video}, SPAMMING{.arrange = spam}, FELLOW_USER{.arrange = find_dan_registered};

// clang-format off
constexpr Sight SIGHTS[] = {
    // Everywhere
    {"press Ctrl+K", "Where would you like to go?"},
    {"press Ctrl+/", "Keyboard Combos"},
    {"Inbox", "Mentions"},
    {"Add a Server", "Create Your Server"},
    {"Add a Server > Join a Server > type kitchen > press Enter", "Cancel", CAPTCHAS},
    {"", "Don't warn me about this again", SPAMMING, "Got it"},

    // The user's own account
    {"{me}", "Switch Accounts"},
    {"{me} > View Full Profile", "Member Since"},
    {"{me} > View Full Profile > Server tag", "Don't show a tag"},
    {"{me} > {status}", "Save"},
    {"{me} > Online", "Do Not Disturb"},
    {"{me} > 1,450 Orbs", "Quests", FROM_SERVICE},
    {"{me} > Switch Accounts", "Manage Accounts"},
    {"{me} > Badges", "Your badges", FROM_SERVICE},
    {"{me} > Badges > Customize Your Badges", "Quester", FROM_SERVICE},
    {"{me} > Badges > Customize Your Badges > Quester", "Hide Badge", FROM_SERVICE},
    {"{me} > Switch Accounts > Manage Accounts", "Add an account"},
    {"{me} > Switch Accounts > Manage Accounts > More", "Log out"},
    {"{me} > Switch Accounts > Manage Accounts > Add an account > Server > press Ctrl+A > type https://chat.example > Log In with Discord", "Give your Discord login to chat.example?"},
    {"User Settings", "Appearance"},
    {"User Settings > Log Out", "Are you sure you want to log out?"},
    {"User Settings > Connected Apps > Bluesky", "Connect your Bluesky Account"},
    {"User Settings > Connected Apps > Domain", "Connect your Domain"},
    {"User Settings > Connected Apps > Disconnect", "Cancel"},
    {"User Settings > Experimental > Request Log", "Request Log", {}, "Close window"},
    {"Playlists", "Your playlists", MUSIC},
    {"Spotify Volume", "Volume", MUSIC},
    {"Play on a Device", "Kitchen Radio", SILENCE},

    // A server
    {"{server}", "Server Boost"},
    {"{other_server} > right-click {server}", "Mute Server"},
    {"{other_server} > right-click {server} > Move to... > First in List > right-click {server}", "Move to..."},  // out of its folder
    {"{other_server} > {foreign_server} > Leave Server", "Leave '{foreign_server}'", AS_GUEST},
    {"{server} > Server Tag", "Adopt Tag", SERVER_TAG},
    {"{server} > Invite to Server", "Invite friends to {server}"},
    {"{server} > Invite to Server > Edit invite link.", "Server invite link settings"},
    {"{server} > Create Channel", "Channel Type"},
    {"{server} > Create Category", "Private Category"},
    {"{server} > Create Event", "Where is your event?"},
    {"Events", "Happening now", FROM_SERVICE},
    {"{server} > Active Threads", "Active Threads", THREADS},
    {"{server} > App Directory", "App Directory"},
    {"{server} > Notification Settings", "Notification Settings"},
    {"{server} > Privacy Settings", "Privacy Settings—{server}"},
    {"{server} > Edit Per-server Profile", "Edit Per-server Profile"},
    {"{server} > Security Actions", "Security Actions", COMMUNITY},
    {"{server} > Report Raid", "Report a Raid", COMMUNITY},
    {"{server} > Server Boost > Boost This Server", "Close"},
    {"{server} > Server Boost > Level 1", "Level 1"},
    {"{server} > Server Boost > Enhanced Role Styles", "Enhanced Role Styles"},
    {"{server} > Server Boost > Server Tag Badge Packs", "Server Tag Badge Packs"},
    {"{server} > Server Boost > Level 1 > Enable", "Not enough Boosts"},
    {"Workshop > Workshop > Server Boost > Enhanced Role Styles > Disable Perk", "Disable Enhanced Role Styles?", FROM_SERVICE},
    {"Workshop > Workshop > Server Boost > Enhanced Role Styles > Disable Perk > Disable Perk > Enhanced Role Styles > Enable", "Enhanced Role Styles enabled!", FROM_SERVICE},

    // A server's settings
    {"{server} > Server Settings", "Server Profile"},
    {"{server} > Server Settings > Server Tag > Custom Colors", "Accent", FROM_SERVICE},
    {"{server} > Server Settings > Emoji > teapot: Delete", "Cancel", FROM_SERVICE},
    {"{server} > Server Settings > Stickers > Upload Sticker", "Upload Sticker", FROM_SERVICE},
    {"{server} > Server Settings > Stickers > Fresh Loaf", "Edit Sticker", FROM_SERVICE},
    {"{server} > Server Settings > Stickers > Too Hot: Delete", "Cancel", FROM_SERVICE},
    {"{server} > Server Settings > Soundboard > Kettle: Edit", "Edit Sound", FROM_SERVICE},
    {"{server} > Server Settings > Server Template > Template Title* > type Base > Generate Template > Delete Template", "Cancel", FROM_SERVICE},
    {"{server} > Server Settings > Integrations > View Webhooks > Oven Timer > Delete Webhook", "Cancel", FROM_SERVICE},
    {"{server} > Server Settings > Members > Prune", "Prune Members"},
    {"{server} > Server Settings > Members > More Options", "Copy User ID", FROM_SERVICE},
    {"{server} > Server Settings > Integrations > Remove", "Remove Sous Chef", FROM_SERVICE},
    {"{server} > Server Settings > Bans > Mallory", "Revoke Ban", FROM_SERVICE},
    {"{server} > Server Settings > Enable Community > Enable Community", "Next", FROM_SERVICE},
    {"{server} > Server Settings > Community Overview > Disable Community", "Disable Community?", COMMUNITY},
    {"{server} > Server Settings > Roles > Cooks > Delete Role", "Delete 'Cooks'", FROM_SERVICE},
    {"{server} > Server Settings > Delete Server", "Delete '{server}'"},

    // A channel
    {"right-click Text Channels", "Collapse Category"},
    {"right-click general", "Copy Channel ID"},
    {"right-click general > Delete Channel", "Delete Channel"},
    {"right-click general > Edit Channel", "Overview"},
    {"right-click general > Edit Channel > Permissions > Add a role or member", "Role/Member"},
    {"right-click questions > Edit Channel > Create Tag", "Create Tag", FORUM},
    {"questions > Sort & View", "Recently Active", FORUM},
    {"questions > See all tags", "Baking", FORUM},
    {"Threads", "Threads"},
    {"Notification Settings", "Mute Channel"},
    {"Pinned Messages", "Pinned Messages"},
    {"Search {server} > type a > press Enter > Pinned Messages", "Pinned Messages"},
    {"Search {server}", "From a specific user"},

    // A channel's messages
    {"right-click {message}", "Copy Message Link"},
    {"right-click {message} > Forward", "Forward To"},
    {"right-click {message} > Pin Message", "Pin It. Pin It Good."},
    {"right-click {message} > Delete Message", "Delete Message"},
    {"hover {message} > Add Reaction", "Find the perfect reaction"},
    {"right-click {reaction} > View Reactions", "{reactor}"},
    {"{sticker}", "This sticker is from…"},
    {"How do you get there?", "By bike", FILES},
    {"{link}", "Leaving TalVerno"},
    {"https://example.org/loaf.png…", "Copy Image", FILES},
    {"right-click https://example.org/loaf.png…", "Save Image", FILES},
    {"{with_video} > Play > await Full Screen > Full Screen", "Exit Full Screen", VIDEO},

    // Writing
    {"Add to Message", "Upload a File"},
    {"Add to Message > Create Poll", "Create a Poll"},
    {"type Soon > Add to Message > Schedule Message", "Custom..."},
    {"type Soon > Add to Message > Schedule Message > Custom...", "Schedule Message"},
    {"type Soon > Add to Message > Schedule Message > Custom... > press Tab > press Enter", "Next month"},
    {"right-click Message #general", "Spellcheck"},
    {"Select emoji", "People"},
    {"Select emoji > Select emoji skin tone…", "None"},
    {"Open GIF picker", "Trending GIFs"},
    {"Open sticker picker", "Find the perfect sticker"},
    {"type @", "@everyone"},
    {"type /", "Built-in"},
    {"Add to Message > Use Apps", "Built-in"},
    {"type {novel} > press Enter", "Your message is too long."},
    {"type /order > press Enter > press Enter", "Your Order", APPS},

    // People
    {"{friend}", "Message @{friend}"},
    {"{friend} > {tag}", "{server}"},
    {"{friend} > More", "Share Profile"},
    {"{friend} > More > Share Profile", "Share Profile"},
    {"{friend} > Friend", "Remove Friend"},
    {"{friend} > Friend > Remove Friend", "Remove '{friend}'"},
    {"{friend} > View Full Profile", "Member Since"},
    {"{friend} > View Full Profile > View Avatar", "Open in Browser"},
    {"{friend} > View Full Profile > More", "Play on Spotify", LISTENED},
    {"right-click {friend}", "Copy User ID"},
    {"right-click {friend} > Add Friend Nickname", "Add Friend Nickname"},
    {"right-click {friend} > Change Nickname", "Change Nickname"},
    {"right-click {friend} > Timeout {friend}", "Timeout {friend}"},
    {"right-click {friend} > Kick {friend}", "Kick {friend} from Server"},
    {"right-click {friend} > Ban {friend}", "Ban @…"},

    // Home
    {"Direct Messages > Create Message", "New Message"},
    {"Direct Messages > More", "Remove Friend"},
    {"Direct Messages > More > Remove Friend", "Cancel"},
    {"Direct Messages > Pending > Accept", "Accept friend request?", DOUBTED},
    {"Direct Messages > right-click {group}", "Leave Group"},
    {"Direct Messages > right-click {group} > Invite to Group DM", "Search"},
    {"Direct Messages > right-click {group} > Channel Settings", "Channel Settings"},
    {"Direct Messages > right-click {group} > Leave Group", "Leave '{group}'"},
    {"Direct Messages > Quests > Watch Video", "HARVEST HILLS QUEST", FROM_SERVICE},

    // Voice
    {"Input Options", "Input Sensitivity"},
    {"Output Options", "Output Volume"},
    {"Voice Connected", "Average ping:", IN_A_CALL},
    {"Camera", "Camera Preview", IN_A_CALL},
    {"Stream", "Screen Share", IN_A_CALL},
    {"Lounge > More Microphone Options", "Input Device", IN_A_CALL},
    {"Lounge > More Options", "Show Non-Video Participants", IN_A_CALL},
    {"Lounge > Soundboard", "Kettle", IN_A_CALL},
    {"Direct Messages > {friend} > right-click {friend}", "User Volume", CALLING},
    {"Lounge > right-click Watched stream", "Stream Volume", WATCHING},
    {"Lounge > hover Watched stream > Stream Volume", "100%", WATCHING},
    {"Lounge > hover Watched stream > Full Screen", "Esc to exit full screen", WATCHING},
    {"", "Incoming Call…", RUNG, "Decline"},

    // Cards under the pointer
    {"hover {reaction}", "{reactor}…", {}, HOVERS},
    {"{other_server} > leave > hover {server}", "{server}", {}, HOVERS},
    {"{me} > hover Staff", "Staff", FROM_SERVICE, HOVERS},
    {"{me} > await pictures > hover Quester", "Quester", FROM_SERVICE, HOVERS},
    {"{friend} > hover TalVerno", "User since…", FELLOW_USER, HOVERS},
    {"hover LIVE", "Streaming Now", STREAMED, HOVERS},
    {"hold loaf.png", "Upload to #general", {}, HOVERS},

    // Tabs, steps and panels within a page or dialog; whole_client_test.cpp opens the pages
    {"Direct Messages > All", "All friends…", {}, STAYS},
    {"Direct Messages > Pending", "Received…", {}, STAYS},
    {"Direct Messages > Add Friend", "Send Friend Request", {}, STAYS},
    {"Direct Messages > Message Requests > Spam", "No spam here. Nice.", {}, STAYS},
    {"Direct Messages > Quests > Claimed Quests", "FIRST HARVEST QUEST", FROM_SERVICE, STAYS},
    {"Direct Messages > {friend}", "Start Voice Call", {}, STAYS},
    {"{friend} > View Full Profile > No Mutual Friends", "No mutual friends", {}, STAYS},
    {"{friend} > View Full Profile > {shared}", "{server}", {}, STAYS},
    {"Add a Server > Join a Server", "Invites should look like", {}, STAYS},
    {"Add a Server > Create My Own", "Tell Us More About Your Server", {}, STAYS},
    {"Add a Server > Create My Own > For me and my friends", "Customize Your Server", {}, STAYS},
    {"{server} > Create Event > Somewhere Else > type Garden > Next", "Event Topic", {}, STAYS},
    {"{server} > Create Event > Somewhere Else > type Garden > Next > Event Topic > type Picnic > Next", "Create Event", {}, STAYS},
    {"{server} > Notification Settings > Mute {server}", "Until I turn it back on", {}, STAYS},
    {"{server} > App Directory > Egg Timer", "Add App", FROM_SERVICE, STAYS},
    {"{server} > Server Settings > Roles > Cooks", "ROLE COLOR", FROM_SERVICE, STAYS},
    {"{server} > Server Settings > Roles > Cooks > Permissions", "General Server Permissions", FROM_SERVICE, STAYS},
    {"{server} > Server Settings > AutoMod > Edit", "RULE NAME", FROM_SERVICE, STAYS},
    {"{server} > Server Settings > AutoMod > Edit > Time out member", "60 secs", FROM_SERVICE, STAYS},
    {"{server} > Server Settings > Access > Apply to Join", "Add a question", FROM_SERVICE, STAYS},
    {"{server} > Server Settings > Community Overview", "Primary Language", COMMUNITY, STAYS},
    {"{server} > Server Settings > Integrations > View Webhooks > Oven Timer", "Delete Webhook", FROM_SERVICE, STAYS},
    {"{server} > Server Settings > Integrations > View Followed Channels", "Workshop #news", FROM_SERVICE, STAYS},
    {"{server} > Server Settings > Enable Community > Enable Community > {safety_checks} > Next", "STEP 2 OF 3", FROM_SERVICE, STAYS},
    {"{server} > Server Settings > Enable Community > Enable Community > {safety_checks} > Next > Select a channel > pantry > Select a channel > Create one for me > Next", "STEP 3 OF 3", FROM_SERVICE, STAYS},
    {"User Settings > Email: Edit", "Send Verification Code", {}, STAYS},
    {"Threads > Create", "New Thread", {}, STAYS},
    {"questions > New Post", "Title", FORUM, STAYS},
    {"Search {server} > type a > press Enter", "Close Search", {}, STAYS},
    {"Open GIF picker > Favorites", "Search Favorites", {}, STAYS},
    {"type /order > press Enter", "Send", APPS, STAYS},
    {"type /timer > press Enter", "Send", APPS, STAYS},
    {"Applications", "Recipes", SHARING, STAYS},
};
// clang-format on

}

std::span<const Sight> sights() {
  return SIGHTS;
}

void furnish_for_sights(Server& server) {
  const auto id = [&](const char* name) { return server.person(name).id; };
  for (const auto& [who, whom] : {std::pair{"dan", "ana"}, {"ana", "dan"}, {"eve", "ana"}})
    server.ask(who, "PUT", "/users/@me/relationships/" + to_string(id(whom)), object({}));
  for (const json::Value& people : {list({id("dan")}), list({id("ben"), id("dan")})})
    server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", people}}));
  server.ask("dan", "PUT", "/users/@me/clan", object({{"identity_guild_id", KITCHEN}, {"identity_enabled", true}}));
  const json::Value picture = object({{"id", "1"},
                                      {"filename", "loaf.png"},
                                      {"content_type", "image/png"},
                                      {"url", "https://example.org/loaf.png"},
                                      {"width", 80},
                                      {"height", 60}});
  const json::Value message =
      post_message(server.world, server.channel(GENERAL), server.person("ben"),
                   object({{"content", "A [masked link](https://example.org/) for <@" + to_string(id("ana")) + ">"},
                           {"components", *json::parse(R"([{"type": 1, "components": [{"type": 3, "custom_id": "way",
                             "placeholder": "How do you get there?", "options": [{"label": "By bike", "value": "1"}]}]}])")},
                           {"attachments", list({picture})},
                           {"sticker_items", list({server.guild(KITCHEN).collections["stickers"][0]})}}));
  server.ask("ben", "PUT",
             fmt::format("/channels/{}/messages/{}/reactions/🐙/@me", GENERAL.value, message["id"].text()));
}

std::string with_cast(std::string_view text, bool is_demo) {
  constexpr size_t TOO_LONG = 4001;
  fmt::dynamic_format_arg_store<fmt::format_context> words;
  for (const Role& role : CAST) words.push_back(fmt::arg(role.name, is_demo ? role.in_demo : role.on_server));
  words.push_back(fmt::arg("novel", std::string(TOO_LONG, 'a')));
  return fmt::vformat(text, words);
}

}
