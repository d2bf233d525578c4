#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "backend/link.h"
#include "discord/testing/furniture.h"
#include "discord/testing/local_server.h"
#include "testing/client.h"

// Runs the whole client, including its network side, against the test server's routes. All of it runs on the test's own
// thread, without a window or a port, so nothing depends on time.
//   testing::Server server;
//   testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
namespace testing {

class SignedIn;

// discord/testing/furniture.h lists the people, servers and channels that it starts with.
class Server : public discord::testing::LocalServer {
 public:
  // Runs frames and network of all clients until nothing is on its way any more.
  void settle();

  // Settles until the condition holds, for things that wait for a timer, such as a retry. False: it didn't hold in
  // time.
  bool until(const std::function<bool()>& condition, std::chrono::seconds limit = std::chrono::seconds(20));

  // If set, gets each client's commands first. True: it has carried out the command.
  std::function<bool(const backend::EventSender& client, const base::Parcel& command)> takes_command;

 private:
  friend class SignedIn;
  std::vector<SignedIn*> clients_;
};

// A signed-in client that has already received READY. It starts in #general of the server KITCHEN if that person is a
// member.
class SignedIn {
  std::unique_ptr<struct NetworkEnd> network_;  // outlives the link of the app

 public:
  SignedIn(Server&, std::string_view name);
  ~SignedIn();

  // Each of these settles afterwards: then the request is answered, and every client has drawn the result.
  void click(std::string_view label);
  void right_click(std::string_view label);
  void type(std::string_view text);
  void key(toolkit::Key, toolkit::Modifiers = {});

  bool shows(std::string_view text);                // settles first; also finds a part of a longer text
  void save_picture(const std::filesystem::path&);  // after animations have ended

  void frame();  // draws one frame, without the network
  void settle() { server_.settle(); }

  toolkit::testing::Harness screen;
  app::App app;

  // If set, frames draw this in place of the whole window.
  std::function<void(toolkit::Context&)> draw_only;

 private:
  friend class Server;
  void draw(toolkit::Context&);

  Server& server_;
};

}
