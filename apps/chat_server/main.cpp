#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include <unistd.h>

#include "discord/testing/chat_server.h"
#include "discord/testing/furniture.h"

// A furnished server to try the client against: chat_server [--sloppy] [PORT]. Port 0 is any free one.
int main(int count, char** arguments) {
  constexpr uint16_t USUAL_PORT = 8787;  // where the client looks first
  sigset_t ends;
  sigemptyset(&ends);
  sigaddset(&ends, SIGINT);
  sigaddset(&ends, SIGTERM);
  sigaddset(&ends, SIGHUP);
  sigprocmask(SIG_BLOCK, &ends, nullptr);  // before the server's thread starts

  const bool is_sloppy = count > 1 && arguments[1] == std::string_view("--sloppy");
  discord::testing::ChatServer server(count > 1 + is_sloppy ? uint16_t(std::atoi(arguments[count - 1])) : USUAL_PORT);
  if (server.address().ends_with(":0")) {
    std::fprintf(stderr, "that port is taken\n");
    return 1;
  }
  server.with_world(discord::testing::furnish);
  if (is_sloppy) server.set_sloppy();
  std::printf(
      "%s\nSign in as ana (owner), cleo (moderator), ben (member) or finn (in no server); the password is the name.\n"
      "The invite \"kitchen\" lets others in. kill -HUP %d restarts the server, Ctrl+C ends it.\n",
      server.address().c_str(), int(getpid()));
  std::fflush(stdout);
  for (int signal = 0; sigwait(&ends, &signal) == 0 && signal == SIGHUP;) server.restart(std::chrono::seconds(3));
}
