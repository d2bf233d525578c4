#include "demo/data/history.h"

#include <algorithm>
#include <span>

#include "demo/data/messages.h"

namespace demo {
namespace {

struct Line {
  Snowflake author;
  std::string_view text;
};

constexpr Line GENERAL[] = {
    {PEBBLE, "Welcome to **TalVerno** 🐙 a native Discord client. No Electron, no web runtime."},
    {QUILL, "It looks like you're trying to chat. Would you like help with that?"},
    {BRISTLE, "**Plindor** is TalVerno's built-in mod system. Open ⚙️ → *Plindor Plugins* to toggle things."},
    {PEBBLE, "Markdown works: *italics*, __underline__, ~~strike~~, `inline code`, ||spoilers (click me)|| and [masked "
             "links](https://www.debian.org/)."},
    {QUILL, "```cpp\nint main() {\n  std::println(\"Hello from TalVerno!\");\n}\n```"},
    {BRISTLE, "> quotes render too\n- and so do\n- bullet lists\n-# and subtext"},
    {PEBBLE, "Try sending a link like https://example.com/article?id=42&utm_source=newsletter&fbclid=IwAR0abc and "
             "**ClearURLs** strips the trackers before it's sent."},
    {QUILL, "Keep watching this channel: people here edit and delete messages a lot. **MessageLogger** keeps them "
            "visible 👀"},
    {PEBBLE, "[[img]] new profile picture, thoughts?"},
    {BRISTLE, "Click anyone's name or avatar for their profile. Right-click a message for the full menu."},
    {PEBBLE, "[[thread]] Plugin ideas? The thread below has them."},
    {BOT, "Say `ping` and I'll answer."},
    {QUILL, "[[gifv]]"},
    {BOT, "[[token]]"},
    {BRISTLE, "[[sticker:823974530686648440:3:Screaming]]"},
};
constexpr Line PLINDOR_DEV[] = {
    {BRISTLE, "# Writing a Plindor plugin"},
    {BRISTLE, "Implement the `Plugin` interface. Hooks: `before_send`, `before_edit`, `message_create`, "
              "`message_update`, `message_delete`, `typing`, `message_actions`."},
    {PEBBLE, "Settings are declarative (`SettingDef::bool`, `::text`, `::select`) and TalVerno renders the UI for "
             "you."},
    {QUILL, "A plugin that panics gets disabled instead of crashing the client."},
    {PEBBLE, "[[fwd]] Welcome to **TalVerno** 🐙 a native Discord client."},
};
constexpr Line LINKS[] = {
    {PEBBLE, "https://www.debian.org/"},
    {BOT, "[[embed:rich]]"},
    {BRISTLE, "Mentions: <@1001> <@1002> <#12> <#13> @everyone and ||a spoiler that is long enough to show its rounded "
              "corners|| plus <t:1700000000:R>"},
    {PEBBLE, "[[embed:link]]"},
    {QUILL, "[[embed:article]]"},
    {BOT, "[[embed:gallery]]"},
    {BRISTLE, "[[embed:spoiler]]"},
    {PEBBLE, "[[video]]"},
    {QUILL, "[[embed:vimeo]]"},
    {BRISTLE, "[[embed:soundcloud]]"},
    {PEBBLE, "[[embed:spotify]]"},
    {QUILL, "[[embed:mp4]]"},
    {BRISTLE, "[[attvideo]]"},
    {QUILL, "<https://example.com/quiet> (no preview, thanks to the angle brackets)"},
    {BRISTLE, "SDL: https://github.com/libsdl-org/SDL"},
};
constexpr Line GIFS[] = {
    {PEBBLE, "[[gifv:xT9IgG50Fb7Mi0prBC]]"}, {QUILL, "[[gifv:JIX9t2j0ZTN9S]]"},
    {BRISTLE, "[[gif:13CoXDiaCcCoyk]]"},     {PEBBLE, "[[gifv:3oEjI6SIIHBdRxXI40]]"},
    {QUILL, "[[gifv:l0MYt5jPR6QX5pnqM]]"},   {BRISTLE, "[[gif:mlvseq9yvZhba]]"},
    {PEBBLE, "[[gifv:26ufdipQqU2lhNA4g]]"},  {QUILL, "[[gifv:3o7abKhOpu0NwenH3O]]"},
    {BRISTLE, "[[gif:11sBLVxNs7v6WA]]"},     {PEBBLE, "[[gifv:3oriO0OEd9QIDdllqo]]"},
    {QUILL, "[[gif:JIX9t2j0ZTN9S]]"},        {BRISTLE, "[[gifv:13CoXDiaCcCoyk]]"},
};
constexpr Line STICKERS[] = {
    {BRISTLE, "[[sticker:865264423663697941:1:DogChamp]]"},
    {PEBBLE, "[[sticker:859902015018237973:2:CaughtIn4k]]"},
    {QUILL, "[[sticker:1317593362869522502:4:TurtleDance]]"},
    {BRISTLE, "[[sticker:823974530686648440:3:Screaming]]"},
};
constexpr Line PLUGIN_IDEAS[] = {
    {BRISTLE, "one that fixes my typos before anybody sees them"},
    {QUILL, "A reminder to drink water. Every ten minutes."},
    {PEBBLE, "both are on the list 🐙"},
};
constexpr Line CHAT[] = {
    {PEBBLE, "Coming from another client mod? Your favourite plugins can be ported to Plindor."},
    {BRISTLE, "So far: **MessageLogger** and **ClearURLs**."},
};
constexpr Line THEMES[] = {
    {QUILL, "Themes: ⚙ → **Themes**, then paste a theme URL from another client mod."},
    {QUILL, "TalVerno can't run CSS, but it translates the theme's color variables (`--background-primary`, "
            "`--text-normal`, `--brand-experiment`, …) into native colors."},
    {PEBBLE, "QuickCSS works the same way: `:root { --brand-experiment: #e8590c; }`"},
};
constexpr Line PEBBLES_DM[] = {{PEBBLE, "hey! this is a DM. In demo mode everything is simulated locally 🐙"}};
constexpr Line PARTY[] = {{BRISTLE, "party at 8?"}, {PEBBLE, "🐙🐙🐙"}};
constexpr Line QUILLS_DM[] = {
    {QUILL, "It looks like you're writing a Discord client. Need a hand?"},
    {QUILL, "[[video]]"},
};
constexpr Line SERVICE_DM[] = {
    {SERVICE, "**Welcome to Discord!** This is where official notifications about your account show up."}};
constexpr Line REQUEST[] = {{BRISTLE, "hey, saw your project online, got a minute?"}};

struct Conversation {
  Snowflake channel;
  std::span<const Line> lines;  // oldest first
};
constexpr Conversation CONVERSATIONS[] = {
    {{12}, GENERAL}, {{13}, PLINDOR_DEV}, {{14}, LINKS}, {{17}, GIFS},      {{18}, STICKERS},   {{22}, CHAT},
    {{23}, THEMES},  {{30}, PEBBLES_DM},  {{31}, PARTY}, {{32}, QUILLS_DM}, {{33}, SERVICE_DM}, {{34}, REQUEST},
};

constexpr Line SMALL_TALK[] = {
    {PEBBLE, "anyone tried the new compiler diagnostics?"},
    {BRISTLE, "works on my machine"},
    {QUILL, "a magic number without a name? I'll allow it this time."},
    {PEBBLE, "fearless refactoring, fearful deadlines"},
    {BRISTLE, "start the release build and go make a coffee"},
    {QUILL, "have you considered adding more comments"},
};

constexpr int64_t NEWEST_AGE_MS = 30'000, LINE_STEP_MS = 170'000, TALK_STEP_MS = 18'000'000;
constexpr int64_t PAGE_MS = 8'500'000, OLDEST_PAGE_MS = 3 * PAGE_MS;
constexpr Snowflake LIVELY{12};  // the only channel with small talk on its newest page

// A thread has the id of the message with which it began. A thread that the user began is empty.
std::vector<json::Value> thread_history(Snowflake thread) {
  const auto began_it = [&](const json::Value& message) {
    return discord::model::id_from(message["thread"]["id"]) == thread;
  };
  std::vector<json::Value> page;
  if (std::ranges::none_of(build_channel_history(LIVELY, {}), began_it)) return page;
  for (const Line& line : PLUGIN_IDEAS) {
    const Snowflake id{thread.value + 1 + page.size()};
    page.insert(page.begin(), build_message(id, thread, line.author, line.text));
  }
  return page;
}

}

std::vector<json::Value> build_channel_history(Snowflake channel, std::optional<Snowflake> before) {
  constexpr size_t FULL_PAGE = 50;
  static const int64_t opened = now_ms();  // older messages keep their times
  const int64_t newest = before ? created_ms(*before) : opened - NEWEST_AGE_MS;
  const int64_t age = before ? std::max<int64_t>(0, now_ms() - newest) : NEWEST_AGE_MS;
  const auto conversation = std::ranges::find(CONVERSATIONS, channel, &Conversation::channel);
  if (conversation == std::end(CONVERSATIONS)) return before ? std::vector<json::Value>() : thread_history(channel);
  if (age >= OLDEST_PAGE_MS) return {};

  const std::span<const Line> lines = before ? std::span<const Line>() : conversation->lines;
  const size_t count = before || channel == LIVELY ? FULL_PAGE : lines.size();
  std::vector<json::Value> page;
  int64_t time = newest;
  for (size_t i = 0; i < count; ++i) {
    const bool is_line = i < lines.size();
    time -= is_line ? LINE_STEP_MS : TALK_STEP_MS;
    const Line& line =
        is_line ? lines[lines.size() - 1 - i] : SMALL_TALK[(i + size_t(age / PAGE_MS)) % std::size(SMALL_TALK)];
    // Messages in different channels have the same times, so the channel's id is added: message ids must be unique.
    const Snowflake id{discord::model::snowflake_at(time).value + (channel.value << 8) + i};
    page.push_back(build_message(id, channel, line.author, line.text));
  }
  return page;
}

}
