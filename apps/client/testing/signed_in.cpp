/*
 * Runs signed-in clients and the test server in turns on one thread. A command from an app's link
 * goes through its pipe to NetworkEnd, where the server may carry it out at once or leave it to
 * the command loop; answers return through the same pipe and are handled in a later frame.
 * Server::settle drives this cycle for every registered client, and simulated input settles before
 * and after, so it meets a finished screen and leaves one. A SignedIn stays registered with the
 * server for its lifetime, so the server must outlive it.
 */
#include "testing/signed_in.h"

#include <cstdlib>
#include <thread>

#include "app/account/session.h"
#include "app/frame.h"
#include "backend/command_loop.h"
#include "backend/thread_pipe.h"
#include "demo/run.h"
#include "discord/api/spam_guard.h"
#include "local/prefs/applied.h"
#include "main/event_handlers.h"
#include "main/frame_steps.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "testing/demo_account.h"
#include "text/i18n.h"

namespace testing {

// Does the work of the real client's network thread.
struct NetworkEnd {
  NetworkEnd(Server& server, bool is_demo)
      : server(server),
        loop(is_demo ? demo::run(commands, backend::EventSender(pipe), demo::AT_ONCE)
                     : backend::run_command_loop(commands, backend::EventSender(pipe)),
             server.stand_in()) {}
  ~NetworkEnd() { loop.turn(); }  // the command loop learns that the interface is gone

  // A parcel is queued unless the server's hook reports it done; an empty one skips the hook and
  // always reaches the queue.
  void take(std::optional<base::Parcel> command) {
    if (!command || !server.takes_command || !server.takes_command(backend::EventSender(pipe), *command))
      commands.push(std::move(command));
  }

  Server& server;
  backend::CommandQueue commands;
  std::shared_ptr<backend::ThreadPipe> pipe =
      std::make_shared<backend::ThreadPipe>([this](std::optional<base::Parcel> command) { take(std::move(command)); });
  net::ManualLoop loop;
};

void Server::settle() {
  // A click takes effect a frame later, and a new popout is measured in one frame before it shows. So several quiet
  // rounds are needed.
  constexpr int QUIET_ROUNDS = 3, MOST_ROUNDS = 200;
  for (int round = 0, quiet = 0; quiet < QUIET_ROUNDS; ++round) {
    if (round == MOST_ROUNDS) throw std::logic_error("the clients never stop asking the server");
    discord::spam_guard::forget();  // tests act faster than people, which would count as spam
    discord::spam_guard::take_warnings();
    gateway.update_member_lists();
    // Only consecutive quiet rounds count: if the network has work in round 0 alone, rounds 1 to 3
    // must pass without any before this ends.
    ++quiet;
    for (SignedIn* client : clients_) {
      client->frame();
      if (client->network_->loop.turn()) quiet = 0;
    }
  }
}

bool Server::until(const std::function<bool()>& condition, std::chrono::seconds limit) {
  const auto end = std::chrono::steady_clock::now() + limit;
  // The condition is tested before the clock, so it is tested at least once, and one that holds at
  // last counts even after the limit.
  for (settle(); !condition(); settle()) {
    if (std::chrono::steady_clock::now() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  return true;
}

SignedIn::SignedIn(Server& server, std::string_view name)
    : network_(std::make_unique<NetworkEnd>(server, name == DEMO)),
      app(screen.ctx(), std::make_unique<backend::Link>(network_->pipe)),
      server_(server) {
  i18n::set_language("en-US");  // an earlier test may have changed it
  fonts::install_fonts(screen.ctx(), "en-US");
  palette::apply(palette::for_theme("dark"), screen.ctx());
  if (name == DEMO) {
    app.state<app::Session>().demo = true;
    app::start_session(app, {}, "demo");
  } else {
    const discord::testing::Person& person = server.person(name);
    app::start_session(app, discord::model::AccountId{server.world.address, person.id}, person.token);
  }
  // Registered before settling, because settle only serves the clients in this list; the
  // constructor thus returns with the session's first answers drawn.
  server.clients_.push_back(this);
  server.settle();
}

SignedIn::~SignedIn() {
  // Otherwise the next settle of another client would draw this one after its end.
  std::erase(server_.clients_, this);
  if (server_.clients_.empty()) prefs::set_applied({});  // for the whole process: the next test expects defaults
}

void SignedIn::click(std::string_view label) {
  server_.settle();
  screen.click(label, [&](toolkit::Context& ctx) { draw(ctx); });
  server_.settle();
}

void SignedIn::right_click(std::string_view label) {
  server_.settle();
  const auto* widget = screen.find(label);
  if (!widget) throw screen.missing(label);
  screen.move(widget->rect.center());
  frame();
  screen.press(toolkit::PointerButton::Secondary);
  frame();
  screen.release(toolkit::PointerButton::Secondary);
  server_.settle();
}

void SignedIn::type(std::string_view text) {
  server_.settle();
  screen.type(text);
  server_.settle();
}

void SignedIn::key(toolkit::Key key, toolkit::Modifiers modifiers) {
  server_.settle();
  screen.key(key, modifiers);
  server_.settle();
}

bool SignedIn::shows(std::string_view text) {
  server_.settle();
  return screen.painted(text);
}

void SignedIn::save_picture(const std::filesystem::path& file) {
  server_.settle();
  screen.advance(1);
  server_.settle();
  screen.save_picture(file);
}

void SignedIn::frame() {
  screen.frame([&](toolkit::Context& ctx) { draw(ctx); });
}

void SignedIn::draw(toolkit::Context& ctx) {
  if (!draw_only) return client::run_frame(app, ctx);
  // Events and the end of the pass are still handled, so the session keeps up with the server
  // although only a part is drawn.
  client::handle_events(app, ctx);
  draw_only(ctx);
  app::finish_pass(app, ctx);
}

}
