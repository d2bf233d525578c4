#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "discord/testing/chat_server.h"

// A server to try the client against: sign in as ana or ben, or register, and write to each other.
int main(int count, char** arguments) {
  constexpr uint16_t USUAL_PORT = 8787;  // where the client looks first
  sigset_t ends;
  sigemptyset(&ends);
  sigaddset(&ends, SIGINT);
  sigaddset(&ends, SIGTERM);
  sigprocmask(SIG_BLOCK, &ends, nullptr);  // before the server's thread starts

  discord::testing::ChatServer server(count > 1 ? uint16_t(std::atoi(arguments[1])) : USUAL_PORT);
  if (server.address().ends_with(":0")) {
    std::fprintf(stderr, "that port is taken\n");
    return 1;
  }
  for (const char* name : {"ana", "ben"}) server.add_user(name, name);
  std::printf("%s\nSign in as ana (password ana) or ben (password ben). Ctrl+C ends the server.\n",
              server.address().c_str());
  std::fflush(stdout);
  int signal = 0;
  sigwait(&ends, &signal);
}
