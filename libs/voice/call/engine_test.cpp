/*
 * Runs whole engines against a voice server that the test itself makes, then reads back the log
 * they wrote. Each case opens the log file first, lets its calls run and end, and searches the
 * file afterwards, so that lines written while closing count too.
 */
#include <filesystem>
#include <fstream>
#include <iterator>

#include <doctest/doctest.h>
#include <unistd.h>

#include "base/log.h"
#include "voice/call/controls.h"
#include "voice/call/engine.h"
#include "voice/testing/party.h"

using namespace voice;

namespace {

// Sends the log to a file, down to trace lines, while it lives. Each case declares it first, so it
// is destroyed last, after the server and the calls.
class LogFile {
 public:
  LogFile() {
    REQUIRE(log::open_file(path_));
    log::set_filter("trace");
  }
  ~LogFile() {
    log::set_filter("warn");
    std::filesystem::remove(path_);
  }

  bool holds(std::string_view text) const {
    std::ifstream file(path_);
    return std::string(std::istreambuf_iterator<char>(file), {}).contains(text);
  }

 private:
  // The process number keeps test runs side by side out of each other's file.
  const std::filesystem::path path_ =
      std::filesystem::temp_directory_path() / ("talverno-voice-log-" + std::to_string(getpid()));
};

}

// No call gets as far as opening the machine's own devices.
TEST_CASE("loader: the module works with the program's controls and log") {
  const LogFile log;
  testing::VoiceServer server;
  controls().set_server(server.address(), "a test");
  REQUIRE(engine());
  CHECK(loaded_engine() == *engine());

  const testing::Events called, watched;
  auto call = loaded_engine()->make_call({}, [] {});
  call->connect({server.admit(100, 200, 1, "session").endpoint, "a wrong token", "session", 1, 100, 200}, called);
  CHECK(called.end() == "Discord voice authentication failed; the voice token is invalid (4004)");
  const auto stream = call->watch({"ws://127.0.0.1:1", "token", "session", 1, 301}, watched);
  CHECK(watched.end() == "Stream connection failed");
  call.reset();
  loaded_engine()->finish(std::chrono::minutes(1));
  CHECK(log.holds("no connection to ws://127.0.0.1:1"));
}

TEST_CASE("log: a call that is resumed leaves no token and no message there") {
  const LogFile log;
  Login login;
  {
    testing::VoiceServer server;
    testing::Member ana(server, 1), ben(server, 2);
    // Copied out of the block, because `ana` is gone when the log is searched for these values.
    login = ana.login(ana.SERVER, ana.CHANNEL);
    ana.call = ana.engine->make_call({}, [] {});
    ana.call->connect(login, ana.events);
    ben.join();
    REQUIRE(ben.hears({ana.voice()}));
    server.cut(ana.user);
    REQUIRE(testing::eventually([&] { return server.counts().resumed == 1; }));
  }
  // Checked first: if the log held no trace of the resumption, finding no secrets in it would
  // prove nothing.
  CHECK(log.holds("resuming"));
  for (const std::string& secret : {login.token, login.session_id, std::string("secret_key")})
    CHECK_FALSE(log.holds(secret));
}
