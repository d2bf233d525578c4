// Fills the client with the servers, channels, members and messages from a file, and scrolls through all messages. The
// window's title then shows how long the frames took: median, 95th percentile and worst, in milliseconds. It prints the
// first two as well.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <vector>

#include <fmt/format.h>

#include "app/account/session.h"
#include "app/app.h"
#include "app/navigation.h"
#include "appshell/shell.h"
#include "backend/events/session.h"
#include "backend/link.h"
#include "backend/read_account.h"
#include "base/end_program.h"
#include "base/files.h"
#include "base/json/parse.h"
#include "base/json/reader.h"
#include "base/json/value.h"
#include "base/log.h"
#include "main/event_handlers.h"
#include "main/frame_steps.h"
#include "main/run_log.h"
#include "media/emoji_images.h"
#include "media/net_images/loaders.h"
#include "store/messages.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "text/format/local_time.h"
#include "toolkit/context.h"
#include "ui/chat/list/message_list.h"

namespace {

using namespace std::chrono_literals;
using discord::model::Message, discord::model::Snowflake;
using json::Value;
using std::chrono::steady_clock;

constexpr uint64_t FIRST_SERVER = 1000, FIRST_CHANNEL = 5000, FIRST_PERSON = 10'000;
constexpr Snowflake CHANNEL{FIRST_CHANNEL};
constexpr int STEPS = 1200;
constexpr auto WAIT = 3s;

std::string id(uint64_t first, size_t place) {
  return std::to_string(first + place);
}

Value person(const Value& content, size_t place) {
  return json::object(
      {{"id", id(FIRST_PERSON, place)}, {"username", content["members"].items()[place]["name"].text()}});
}

Value server(const Value& content, size_t place) {
  Value channels = json::list();
  if (place == 0) {
    for (const Value& channel : content["channels"].items())
      channels.push(json::object({{"id", id(FIRST_CHANNEL, channels.items().size())},
                                  {"type", 0},
                                  {"name", channel["name"].text()},
                                  {"position", channels.items().size()}}));
  }
  const std::string guild = id(FIRST_SERVER, place);
  return json::object(
      {{"id", guild},
       {"name", content["servers"].items()[place]["name"].text()},
       {"owner_id", id(FIRST_PERSON, 0)},
       {"roles", json::list({json::object({{"id", guild}, {"name", "@everyone"}, {"permissions", "3072"}})})},
       {"channels", channels}});
}

Value member_list(const Value& content) {
  Value items = json::list({json::object({{"group", json::object({{"id", "online"}, {"count", 300}})}})});
  for (size_t i = 0; i < content["members"].items().size(); ++i)
    items.push(json::object({{"member", json::object({{"user", person(content, i)},
                                                      {"roles", json::list()},
                                                      {"presence", json::object({{"status", "online"}})}})}}));
  return json::object(
      {{"guild_id", id(FIRST_SERVER, 0)},
       {"id", "everyone"},
       {"member_count", 300},
       {"online_count", 300},
       {"ops", json::list({json::object({{"op", "SYNC"}, {"range", json::list({0, 99})}, {"items", items}})})}});
}

void dispatch(app::App& app, const char* name, std::string data) {
  client::handle_event(app,
                       base::Parcel::of(backend::events::Gateway{discord::gateway::Dispatch{name, std::move(data)}}));
}

std::string markdown(std::span<const Value> parts) {
  std::string text;
  for (const Value& part : parts) {
    const std::string_view kind = part.items()[0].text(), words = part.items()[1].text();
    if (!text.empty()) text += ' ';
    text += kind == "bold"   ? fmt::format("**{}**", words)
            : kind == "code" ? fmt::format("```cpp\n{}\n```", words)
                             : std::string(words);
  }
  return text;
}

std::vector<Message> messages(const Value& content) {
  constexpr int64_t APART = 240'000;
  const auto& lines = content["messages"].items();
  int64_t sent = format::now_ms() - int64_t(lines.size()) * APART;
  std::vector<Message> all;
  for (const Value& line : lines) {
    sent += APART;
    const size_t author = line["member"].integer().value_or(0);
    all.push_back({.id = discord::model::snowflake_at(sent),
                   .channel_id = CHANNEL,
                   .author = person(content, author).as<discord::model::User>().value_or(discord::model::User{}),
                   .content = markdown(line["parts"].items()),
                   .timestamp = format::timestamp_of(sent)});
  }
  return all;
}

void fill(app::App& app, const Value& content) {
  Value servers = json::list();
  for (size_t i = 0; i < content["servers"].items().size(); ++i) servers.push(server(content, i));
  client::handle_event(
      app, base::Parcel::of(backend::read_ready(to_text(
               json::object({{"v", 9}, {"user", person(content, 0)}, {"session_id", "bench"}, {"guilds", servers}})))));
  app::open_view(app, Snowflake{FIRST_SERVER}, CHANNEL);
  store::apply_message_page(app.store(), CHANNEL, {}, messages(content));
}

// On a busy machine, processor time says more than elapsed time.
double processor_ms(clockid_t whose) {
  timespec time{};
  clock_gettime(whose, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

struct Run {
  steady_clock::time_point began = steady_clock::now(), last_frame;
  double frame = 0;  // the last frame that was counted, since a frame may have two passes
  int step = 0;
  double all_threads = 0, this_thread = 0;  // processor time at the start
  std::vector<float> milliseconds;
  std::string members;  // the list of members; sent late, since the demo first sends its own
  static constexpr auto lives = app::Lives::Program;
};

void say(app::App& app, std::string title) {
  log::info("talverno::bench", "{}", title);
  app.ctx().send({.kind = toolkit::WindowCommand::Title, .text = std::move(title)});
}

void report(app::App& app, Run& run) {
  if (ui::chat::list_position(app).top <= 0) {
    std::fputs("The list didn't scroll, so nothing was measured\n", stderr);
    base::end_program(EXIT_FAILURE);
  }
  auto& times = run.milliseconds;
  std::ranges::sort(times);
  log::info("talverno::bench", "processor time a frame: {:.2f} ms in this thread, {:.2f} in all",
            (processor_ms(CLOCK_THREAD_CPUTIME_ID) - run.this_thread) / STEPS,
            (processor_ms(CLOCK_PROCESS_CPUTIME_ID) - run.all_threads) / STEPS);
  const float median = times[times.size() / 2], slow = times[times.size() * 95 / 100];
  std::printf("scrolling            %6.2f ms of 2 a frame, 95th percentile %.2f of 3.5\n", median, slow);
  std::fflush(stdout);
  say(app, fmt::format("frames {:.2f} {:.2f} {:.2f}", median, slow, times.back()));
}

void next_frame(app::App& app) {
  auto& run = app.state<Run>();
  const double frame = app.ctx().input().time;
  const auto now = steady_clock::now();
  if (frame == run.frame) return app.later(next_frame);
  run.frame = frame;
  if (now - run.began < WAIT) {
    if (now - run.began > WAIT / 2 && !run.members.empty())
      dispatch(app, "GUILD_MEMBER_LIST_UPDATE", std::exchange(run.members, {}));
    return app.later(next_frame);
  }
  if (run.step > 1) run.milliseconds.push_back(std::chrono::duration<float, std::milli>(now - run.last_frame).count());
  run.last_frame = now;
  if (run.step == 0) {
    run.all_threads = processor_ms(CLOCK_PROCESS_CPUTIME_ID);
    run.this_thread = processor_ms(CLOCK_THREAD_CPUTIME_ID);
  }
  if (run.step == STEPS) return report(app, run);
  const auto place = ui::chat::list_position(app);
  ui::chat::scroll_list(app, (place.end - place.top) / float(STEPS - run.step++));
  app.later(next_frame);
}

void start(app::App& app, const Value& content) {
  app.state<app::Session>().wanted = true;
  fill(app, content);
  ui::chat::scroll_list(app, -1e9f);
  say(app, "scrolling");
  app.state<Run>() = {.members = to_text(member_list(content))};
  app.later(next_frame);
}

class Bench : public appshell::Application {
 public:
  Bench(toolkit::Context ctx, const Value& content)
      : pictures_(ctx, {.offline = true}), app_(ctx, backend::spawn_network_thread(true)) {
    fonts::install_fonts(ctx, "en-US");
    palette::apply(palette::for_theme("dark"), ctx);
    emoji::install_images(ctx);
    start(app_, content);
  }
  void update(toolkit::Context& ctx, const appshell::FrameInfo&) override { client::run_frame(app_, ctx); }
  std::array<float, 4> clear_colour() const override { return {0, 0, 0, 1}; }
  bool keep_memory() const override { return false; }

 private:
  net_images::Loaders pictures_;
  app::App app_;
};

}

int main(int count, char** arguments) {
  if (count != 2) return std::fputs("scroll_bench FILE\n", stderr), 2;
  const auto content = json::parse(files::read(arguments[1]).value_or(""));
  if (!content) return std::fprintf(stderr, "%s: %s\n", arguments[1], content.error().text.c_str()), 1;
  run_log::start();
  const auto error = appshell::run_application(
      {.title = "scroll_bench", .decorations = false, .paced = false},
      [&](appshell::CreationInfo info) { return std::make_unique<Bench>(info.ctx, *content); });
  if (!error) return 0;
  return std::fprintf(stderr, "%s\n", error->c_str()), 1;
}
