#include <csignal>
#include <cstdio>
#include <cstdlib>

#include <unistd.h>

#include "discord/testing/chat_server.h"

// A server to try the client against: sign in as ana or ben, or register, and write to each other.
int main(int count, char** arguments) {
  constexpr uint16_t USUAL_PORT = 8787;  // where the client looks first
  sigset_t ends;
  sigemptyset(&ends);
  sigaddset(&ends, SIGINT);
  sigaddset(&ends, SIGTERM);
  sigaddset(&ends, SIGHUP);
  sigprocmask(SIG_BLOCK, &ends, nullptr);  // before the server's thread starts

  discord::testing::ChatServer server(count > 1 ? uint16_t(std::atoi(arguments[1])) : USUAL_PORT);
  if (server.address().ends_with(":0")) {
    std::fprintf(stderr, "that port is taken\n");
    return 1;
  }
  for (const char* name : {"ana", "ben"}) server.add_user(name, name);
  std::printf(
      "%s\nSign in as ana (password ana) or ben (password ben). kill -HUP %d restarts the server, Ctrl+C ends it.\n",
      server.address().c_str(), int(getpid()));
  std::fflush(stdout);
  for (int signal = 0; sigwait(&ends, &signal) == 0 && signal == SIGHUP;) server.restart(std::chrono::seconds(3));
}
