/*
 * Plays the games' side of the socket against a signed-in client and a test server, and checks
 * what other people then see. RuntimeFolder gives the client a folder for its sockets, Game speaks
 * the protocol over a real Unix socket, and Desktop joins both with a server and one account. The
 * folder has to exist, and XDG_RUNTIME_DIR has to be set, before an account signs in, because the
 * client picks its socket name from there.
 */
#include <cstdlib>
#include <cstring>
#include <fstream>

#include <doctest/doctest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "app/settings/account_document.h"
#include "app/wishes/settings.h"
#include "base/json/parse.h"
#include "services/rpc/protocol.h"
#include "testing/signed_in.h"

namespace rpc {
namespace {

namespace fs = std::filesystem;
using json::object, json::Value;

struct RuntimeFolder {
  RuntimeFolder() {
    fs::create_directories(path);
    setenv("XDG_RUNTIME_DIR", path.c_str(), 1);
  }
  ~RuntimeFolder() {
    unsetenv("XDG_RUNTIME_DIR");
    fs::remove_all(path);
  }
  fs::path path = fs::path(std::getenv("HOME")) / "run";
};

// `call` is connect for a game, or bind to leave a socket file behind. The caller has to close the
// descriptor that it gets.
template <class Call> int open_socket(const fs::path& file, Call call) {
  sockaddr_un address{.sun_family = AF_UNIX};
  std::strcpy(address.sun_path, file.c_str());
  const int made = socket(AF_UNIX, SOCK_STREAM, 0);
  REQUIRE(call(made, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0);
  return made;
}

// A program at the other end of the socket.
class Game {
 public:
  Game(testing::Server& server, const fs::path& file, const char* application)
      : server_(server), socket_(open_socket(file, connect)) {
    // The handshake is part of connecting, so a test can report at once. `ready` keeps the payload
    // of the answer.
    ready = say(to_bytes({Opcode::Handshake, object({{"v", 1}, {"client_id", application}})}));
  }
  ~Game() { close(socket_); }

  // Returns the answer, or "closed" if the client has closed the connection.
  Value say(std::string_view bytes) {
    // With MSG_NOSIGNAL, writing to a closed connection fails this check instead of ending the
    // process by SIGPIPE.
    REQUIRE(send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL) == ssize_t(bytes.size()));
    // Gives the client time to answer first, since the read below doesn't wait.
    server_.settle();
    std::string received(1 << 16, 0);
    const ssize_t count = recv(socket_, received.data(), received.size(), MSG_DONTWAIT);
    // 0 means that the other end has closed. A negative count, as when nothing has arrived, gives
    // null.
    if (count <= 0) return count == 0 ? "closed" : Value();
    received.resize(size_t(count));
    return take_frame(received).value().value().payload;
  }

  void report(std::string_view activity) {
    say(to_bytes({Opcode::Frame,
                  object({{"cmd", "SET_ACTIVITY"}, {"args", object({{"activity", json::parse(activity).value()}})}})}));
  }

  Value ready;

 private:
  testing::Server& server_;
  int socket_;
};

// The order of the members matters: the folder is made before the client signs in, and is removed
// after the client has gone, as members are destroyed in reverse.
struct Desktop {
  // Waits, since the gateway limits how often the presence may change.
  bool others_see(size_t count) {
    return server.until([&] { return activities().size() == count; }, std::chrono::seconds(30));
  }
  std::span<const Value> activities() { return server.person("ana").presence["activities"].items(); }

  RuntimeFolder folder;
  fs::path socket = folder.path / "discord-ipc-0";
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
};

}

TEST_CASE_FIXTURE(Desktop, "rich presence: a game shows with its name and pictures while it runs and is shared") {
  // An optional, so that reset() can close the game's connection in the middle of the test.
  std::optional<Game> game(std::in_place, server, socket, "42");
  CHECK(game->ready["data"]["user"]["username"].text() == "ana");
  constexpr auto COOKING =
      R"({"details": "Stirring", "assets": {"large_image": "ladle", "small_image": "https://a.example/b.png"}})";
  game->report(COOKING);
  REQUIRE(others_see(1));
  // "ladle" has become the id of the application's own image, and the link an "mp:" key.
  CHECK(
      to_text(activities()[0]) ==
      R"({"application_id":"42","assets":{"large_image":"4201","small_image":"mp:external/signed/https/a.example/b.png"},)"
      R"("details":"Stirring","name":"Soup Simulator","type":0})");

  ana.app.later(app::wishes::OpenUserSettings{"PRIVACY"});
  CHECK(ana.shows("Rich Presence now: Stirring"));
  ana.click("Share my activity");
  CHECK(others_see(0));
  ana.click("Share my activity");
  CHECK(others_see(1));
  // Sharing was turned off and on again in between, and the counts show that nothing was looked up
  // twice.
  CHECK(server.seen("/oauth2/applications/").size() == 2);
  CHECK(server.seen("/applications/42/external-assets").size() == 1);

  game.reset();
  CHECK(others_see(0));
}

TEST_CASE_FIXTURE(Desktop, "rich presence: a broken frame ends that connection and its activity, and no other") {
  Game sound(server, socket, "42"), broken(server, socket, "43");
  sound.report(R"({"type": 2})");
  broken.report("{}");
  REQUIRE(others_see(2));
  CHECK(activities()[1]["name"].text() == "a game");

  // Eight bytes of FF are a whole header with a length of 4,294,967,295, far above the limit, so
  // the connection is closed without an answer.
  CHECK(broken.say(std::string(8, '\xFF')) == Value("closed"));
  CHECK(others_see(1));
  // The answer to the ping shows that the other connection still works.
  CHECK(sound.say(to_bytes({Opcode::Ping, "still here"})) == Value("still here"));
}

TEST_CASE_FIXTURE(Desktop, "rich presence: an activity too big for the gateway is left out, and no other") {
  Game wordy(server, socket, "42"), sound(server, socket, "43");
  wordy.report(to_text(object({{"details", std::string(20'000, 'x')}})));
  sound.report(R"({"type": 2})");
  // Waits for the second game's activity, so that the count below isn't taken before anything has
  // been sent.
  REQUIRE(server.until([&] { return !activities().empty() && activities().back()["type"] == Value(2); }));
  CHECK(activities().size() == 1);
}

TEST_CASE_FIXTURE(Desktop, "rich presence: a slow lookup doesn't bring back a game that has ended") {
  // Holds back the answer about the application, so that it arrives only after the game has
  // cleared its activity with null.
  server.fault("/oauth2/applications/42", {.kind = discord::testing::Fault::Stall});
  Game game(server, socket, "42");
  game.report("{}");
  game.report("null");
  server.release();
  server.settle();
  CHECK(activities().empty());
}

TEST_CASE_FIXTURE(Desktop, "rich presence: 255 programs are served at a time, and the next one once another has gone") {
  // These connect without a handshake, and each still takes up a place.
  std::vector<int> others;
  while (others.size() < 255) others.push_back(open_socket(socket, connect));
  // Each try is a new connection, because one that was refused isn't served later.
  const auto is_served = [&] { return Game(server, socket, "42").ready["evt"] == Value("READY"); };
  CHECK_FALSE(server.until(is_served, std::chrono::seconds(1)));
  // The place becomes free only when the client notices the closed connection, hence the repeated
  // tries.
  close(others.back());
  others.pop_back();
  CHECK(server.until(is_served));
  for (const int other : others) close(other);
}

TEST_CASE("rich presence: nothing is shown before the account's settings have said that it may be") {
  RuntimeFolder folder;
  testing::Server server;
  // The account has sharing turned off. Its settings are then held back, so the game reports while
  // the client can't know this yet.
  server.ask("ana", "PATCH", "/users/@me/settings", object({{"show_current_game", false}}));
  server.fault("/users/@me/settings", {.kind = discord::testing::Fault::Stall, .times = 9});
  testing::SignedIn ana{server, "ana"};
  REQUIRE_FALSE(app::load_account_document(ana.app));
  Game game(server, folder.path / "discord-ipc-0", "42");
  game.report("{}");
  server.release();
  server.settle();
  // Not even the application's name may be looked up, neither before the settings arrive nor
  // after.
  CHECK(server.seen("/oauth2/applications/").empty());
}

TEST_CASE("rich presence: the socket takes the first name that nobody serves, for this user alone") {
  RuntimeFolder folder;
  const auto name = [&](int number) { return folder.path / ("discord-ipc-" + std::to_string(number)); };
  // An ordinary file in the place of the first name: it must be skipped and, as checked at the
  // end, kept.
  std::ofstream(name(0)) << "no socket";
  // Closing a bound socket leaves its file behind, with nobody listening. The client has to take
  // such a name over.
  close(open_socket(name(1), bind));  // as a crash would leave it
  testing::Server server;
  {
    testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
    // ana signs in first and gets name 1, the leftover; ben finds that one served and gets name 2.
    CHECK(Game(server, name(1), "42").ready["data"]["user"]["username"].text() == "ana");
    CHECK(Game(server, name(2), "42").ready["data"]["user"]["username"].text() == "ben");
    CHECK(fs::status(name(1)).permissions() == (fs::perms::owner_read | fs::perms::owner_write));
  }
  CHECK(fs::is_regular_file(name(0)));
  // The client removes its own socket file when it goes, so nothing is left for the next one to
  // take over.
  CHECK_FALSE(fs::exists(name(1)));
}

}
