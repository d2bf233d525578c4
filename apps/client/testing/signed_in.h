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

// The whole client, its network side too, against the test server's routes: on the test's own thread, without a window
// or a port, so nothing depends on time.
//   testing::Server server;
//   testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
namespace testing {

class SignedIn;

// Furnished as discord/testing/furniture.h tells.
class Server : public discord::testing::LocalServer {
 public:
  // Frames and network of all clients, until nothing is on its way any more.
  void settle();

  // For what waits for a timer, such as a retry: settles until the condition holds. False: it didn't in time.
  bool until(const std::function<bool()>& condition, std::chrono::seconds limit = std::chrono::seconds(20));

  // If set: hears each client's commands first, and answers whether it has carried one out.
  std::function<bool(const backend::EventSender& client, const base::Parcel& command)> takes_command;

 private:
  friend class SignedIn;
  std::vector<SignedIn*> clients_;
};

// Starts with READY behind it, in the kitchen's #general if that person is there.
class SignedIn {
  std::unique_ptr<struct NetworkEnd> network_;  // outlives the link of the app

 public:
  SignedIn(Server&, std::string_view name);
  ~SignedIn();

  // Each settles afterwards: the request is answered, and every client has drawn what followed from it.
  void click(std::string_view label);
  void right_click(std::string_view label);
  void type(std::string_view text);
  void key(toolkit::Key, toolkit::Modifiers = {});

  bool shows(std::string_view text);                // settles first; a part of a longer text counts too
  void save_picture(const std::filesystem::path&);  // once animations have ended

  void frame();  // one, while the network stands still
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
