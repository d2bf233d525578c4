/*
 * Runs a chat server and a voice server in one process until a signal ends it. The command line is
 * read first; then the signals are blocked, both servers start, and the chat server's world is
 * filled step by step before its calls are tied to the voice server. From then on the main thread
 * just waits for signals: some restart or disturb the servers, others leave the loop, after which
 * the voice server's complaints are printed.
 */
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string_view>

#include <unistd.h>

#include "discord/testing/captcha.h"
#include "discord/testing/chat_server.h"
#include "discord/testing/cues.h"
#include "discord/testing/decoration.h"
#include "discord/testing/furniture.h"
#include "discord/testing/heavy_account.h"
#include "discord/testing/spotify.h"
#include "voice/testing/voice_server.h"
#include "voice/testing/weather.h"

// A test server with people, servers and messages, to try the client against. It also serves calls.
namespace {

using discord::testing::VoiceRooms;
using voice::testing::VoiceServer;

constexpr const char* USAGE =
    "chat_server [--sloppy] [--captcha] [--heavy] [--loss 0.05] [--reorder 0.02] [--jitter MS] [--seed 1] [PORT]\n"
    "--heavy: ana is in 200 servers. Port 0 is any free one. The weather befalls the media that the clients receive.\n"
    "A client takes its captchas and login page from here when TALVERNO_WEB_STAND_IN is this server's address.\n";

constexpr uint16_t SESSION_LOST = 4006;  // a close code after which the client must join the call again

struct Options {
  uint16_t port = 8787;
  bool is_sloppy = false, demands_captchas = false, is_heavy = false;
  voice::testing::Weather weather;
};

// Takes the whole text as a number from 0 to most. A null text leaves end null and an empty one
// leaves it at the start, so both fail the first test; "5x" fails the second, and "nan" fails the
// comparisons.
std::optional<double> number_up_to(double most, const char* text) {
  char* end = nullptr;
  const double number = text ? std::strtod(text, &end) : 0;
  return end != text && !*end && number >= 0 && number <= most ? std::optional(number) : std::nullopt;
}

std::optional<Options> read_options(char** arguments) {
  Options options;
  bool is_understood = true;
  // Reads the argument that the pointer is at now. The 0 that stands for a failure reaches nobody,
  // since the options are then dropped.
  const auto take = [&](double most) {
    const auto number = number_up_to(most, *arguments);
    is_understood = number.has_value();
    return number.value_or(0);
  };
  // is_understood must be tested first: after an option without its value, the pointer has already
  // gone past the closing null.
  for (; is_understood && *arguments; ++arguments) {
    const std::string_view word = *arguments;
    bool* const wish = word == "--sloppy"    ? &options.is_sloppy
                       : word == "--captcha" ? &options.demands_captchas
                       : word == "--heavy"   ? &options.is_heavy
                                             : nullptr;
    if (wish) {
      *wish = true;
      continue;
    }
    // Steps on to the value, so that take reads "0.05" in "--loss 0.05". A word without dashes is
    // itself the number, the port, so there the pointer stays.
    if (word.starts_with("--")) ++arguments;
    if (word == "--loss")
      options.weather.loss = take(1);
    else if (word == "--reorder")
      options.weather.reorder = take(1);
    else if (word == "--jitter")
      options.weather.jitter = std::chrono::milliseconds(int(take(10'000)));
    else if (word == "--seed")
      options.weather.seed = uint64_t(take(UINT32_MAX));
    else if (word.starts_with("--"))
      is_understood = false;
    else
      options.port = uint16_t(take(UINT16_MAX));
  }
  return is_understood ? std::optional(options) : std::nullopt;
}

// Seats two people in a call. They are muted, since no client sends sound for them.
void seat_listeners(discord::testing::World& world) {
  for (const auto& [name, flag] : {std::pair{"dan", "self_mute"}, {"eve", "self_deaf"}})
    join_voice(world, world.channels.at(discord::testing::LOUNGE), world.person_by_name(name)->id, {},
               json::object({{flag, true}}));
}

// Both functions hold a reference to voices, which must outlive the server that gets them. In main
// it is declared first and so destroyed last.
VoiceRooms rooms_of(VoiceServer& voices) {
  return {.admit =
              [&voices](uint64_t server, uint64_t group, uint64_t user, std::string session) {
                const auto admission = voices.admit(server, group, user, std::move(session));
                return VoiceRooms::Pass{admission.token, admission.endpoint};
              },
          .dismiss = [&voices](uint64_t server, uint64_t user) { voices.dismiss(server, user); }};
}

}

int main(int, char** arguments) {
  const auto options = read_options(arguments + 1);
  if (!options) {
    std::fputs(USAGE, stderr);
    return 2;
  }
  sigset_t ends;
  sigemptyset(&ends);
  sigaddset(&ends, SIGINT);
  sigaddset(&ends, SIGTERM);
  sigaddset(&ends, SIGHUP);
  sigaddset(&ends, SIGUSR1);
  sigprocmask(SIG_BLOCK, &ends, nullptr);  // before the servers' threads start, which inherit it

  VoiceServer voices;
  voices.set_weather(VoiceServer::EVERYBODY, VoiceServer::Down, options->weather);
  discord::testing::ChatServer server(options->port);
  // Even when port 0 was asked for, a running server's address has the port it got, so this ending
  // means that none was opened.
  if (server.address().ends_with(":0")) {
    std::fprintf(stderr, "that port is taken\n");
    return 1;
  }
  server.with_world(discord::testing::furnish);
  server.with_world(discord::testing::decorate);
  server.with_world(discord::testing::furnish_listener);
  server.with_world(seat_listeners);
  if (options->is_heavy) server.with_world(discord::testing::burden);
  server.serve_calls(rooms_of(voices));
  server.with_world([&](discord::testing::World& world) {
    world.state<discord::testing::Captchas>().are_demanded = options->demands_captchas;
    world.state<discord::testing::Cues>().are_served = true;
  });
  if (options->is_sloppy) server.set_sloppy();
  std::printf(
      "%s\nSign in as ana (owner), cleo (moderator), ben (member) or finn (in no server); the password is the name.\n"
      "The invite \"kitchen\" lets others in. kill -HUP %d restarts the server, -USR1 cuts all calls, Ctrl+C ends "
      "it.\n",
      server.address().c_str(), int(getpid()));
  // Output to a pipe is held back in a buffer, and a script that waits for the address would not
  // see it while the server runs.
  std::fflush(stdout);
  // The signals are blocked, so they wait to be taken here one by one, in ordinary code that may
  // do what a signal handler may not.
  for (int signal = 0; sigwait(&ends, &signal) == 0 && signal != SIGINT && signal != SIGTERM;)
    signal == SIGHUP ? server.restart(std::chrono::seconds(3)) : voices.cut(VoiceServer::EVERYBODY, SESSION_LOST);
  for (const std::string& complaint : voices.complaints()) std::fprintf(stderr, "%s\n", complaint.c_str());
}
