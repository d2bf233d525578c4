#include <cstdlib>
#include <fstream>
#include <thread>

#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "discord/testing/captcha.h"
#include "discord/testing/chat_server.h"
#include "main/frame_steps.h"
#include "media/decoding/processes_test.h"
#include "platform/capture/testing/daemon.h"
#include "platform/capture/testing/x11_desktop.h"
#include "testing/client.h"
#include "ui/login/server_form.h"
#include "web/addresses.h"
#include "web/login_view.h"
#include "web/player_page.h"

// Tests the helper process with the real WebKit, on a virtual screen, with pages from this machine.
namespace {

using namespace discord::testing;
using platform::WebEvent;

struct Desktop {
  Desktop() {
    setenv("NO_AT_BRIDGE", "1", 1);
    client.app.state<web::Host>().window = screen.open_window("client", {0, 0, {1280, 800}}, 0);
    client.app.state<web::Sites>() = web::Sites(server.address());
    app::begin_add_account(client.app);
  }

  // Draws until `holds` returns true. Repeats `input` through xdotool, since nothing says when a page is ready for it.
  bool until(const std::function<bool()>& holds, const std::string& input = "") {
    using namespace std::chrono;
    const auto end = steady_clock::now() + 60s;
    for (int round = 1; !holds() && steady_clock::now() < end; ++round) {
      client.screen.frame([&](toolkit::Context& ctx) { client::run_frame(client.app, ctx); });
      if (!input.empty() && round % 20 == 0) REQUIRE(std::system(("xdotool " + input).c_str()) == 0);
      std::this_thread::sleep_for(20ms);
    }
    return holds();
  }
  bool client_has_keyboard() {
    const std::string compare = "test $(xdotool getwindowfocus -f) = ";
    return std::system((compare + std::to_string(client.app.state<web::Host>().window)).c_str()) == 0;
  }
  bool is_signed_in() { return client.app.state<app::Session>().token == token; }

  // Opens the login page, with this script in place of the service's page.
  void open_login_page(const std::string& script) {
    client.app.state<web::Host>().open = [script](platform::WebSettings settings, auto wake) {
      settings.page.html = "<script>" + script + "</script>";
      return platform::open_web_view(settings, wake);
    };
    web::open_login_page(client.app, server.address());
  }

  // Opens a view without any of the client's screens.
  void open(platform::WebSettings settings) {
    settings.parent = client.app.state<web::Host>().window;
    view = platform::open_web_view(settings, [] {}).value();
    view->place(platform::WebPlace{{0, 0, 400, 300}, {0, 0, 400, 300}});
  }
  WebEvent next_event(const std::string& input = "") {
    const auto has_event = [&] {
      std::ranges::move(view->take_events(), std::back_inserter(events));
      return events.size() > events_taken;
    };
    REQUIRE(until(has_event, input));
    return events[events_taken++];
  }

  capture::testing::X11Desktop screen{{1280, 800}};
  ChatServer server;
  const std::string token = server.add_user("ana", "ana");
  testing::Client client;
  std::unique_ptr<platform::WebView> view;
  std::vector<WebEvent> events;
  size_t events_taken = 0;
};

TEST_CASE_FIXTURE(Desktop, "WebKit: a login that needs a captcha goes through once it is solved") {
  Captchas demand{.are_demanded = true};
  std::string input = "mousemove 640 400 click 1";
  SUBCASE("hCaptcha, by mouse") {}
  SUBCASE("Turnstile, by keyboard") {
    demand.service = "turnstile";
    input = "key space";
  }
  server.with_world([&](World& world) { world.state<Captchas>() = demand; });
  auto& form = client.app.state<ui::login::ServerForm>();
  form = {.server = server.address(), .login = "ana", .password = "ana"};
  submit(form, client.app.ctx());
  CHECK(until([&] { return is_signed_in(); }, input));
}

TEST_CASE_FIXTURE(Desktop, "WebKit: the login page's token is taken over, and its tracking never leaves") {
  const std::string tracking = R"(
    navigator.sendBeacon('/api/v9/science', '');
    fetch('/api/v9/science').catch(() => {});
    const spy = new XMLHttpRequest(); spy.open('POST', '/api/v9/science'); spy.send();
    const body = '{"login": "ana", "password": "ana"}', request = new XMLHttpRequest();)";
  std::string way;
  SUBCASE("from a fetch") {
    way = "fetch('/api/v9/auth/login', {method: 'POST', body});";
  }
  SUBCASE("from a request object") {
    way = "request.open('POST', '/api/v9/auth/login'); request.send(body);";
  }
  SUBCASE("from a frame for the gateway") {
    way = R"(WebSocket.prototype.send.call({url: 'wss://gateway.discord.gg/'}, '{"op": 2, "d": {"token": ")" + token +
          "\"}}');";
  }
  open_login_page(tracking + "spy.onerror = () => {" + way + "};");
  CHECK(until([&] { return is_signed_in(); }));
  CHECK(server.seen("/science").empty());
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a suspended account is told so, and no token of it is taken over") {
  open_login_page(R"(
    const request = new XMLHttpRequest(); request.open('POST', '/api/v9/auth/login');
    Object.defineProperty(request, 'responseText', {value: '{"suspended_user_token": "for appeals only"}'});
    request.onloadend = () => fetch('/api/v9/users/@me', {headers: {authorization: ')" +
                  token + "'}}); request.send('{}');");
  CHECK(until(
      [&] { return !server.seen("/users/@me").empty() && web::login_page_note(client.app).contains("suspended"); }));
  CHECK_FALSE(is_signed_in());
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a page that takes over its engine finds none of the user's files") {
  if (std::system("bwrap --unshare-all --ro-bind / / --proc /proc true") != 0) {
    MESSAGE("skipped: no sandbox can be made here");
    return;
  }
  const std::string home = std::getenv("HOME"), letter = home + "/letter";
  std::ofstream(letter) << "private";
  open_login_page("fetch('/shown')");
  REQUIRE(until([&] { return !server.seen("/shown").empty(); }));
  int engines = 0;
  for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
    const std::filesystem::path& process = entry.path();
    using decoding::testing::text_at;
    if (!text_at(process / "comm").starts_with("WebKitWeb") || !text_at(process / "environ").contains(home)) continue;
    ++engines;
    CHECK_FALSE(std::filesystem::exists(process.string() + "/root" + letter));
  }
  CHECK(engines > 0);
}

TEST_CASE_FIXTURE(Desktop, "WebKit: only the top frame speaks, and it stays within its origins") {
  const std::string outside = server.address() + "/login";
  open({.page = {"https://talverno.localhost/", R"html(
          <iframe sandbox="allow-scripts" srcdoc="<script>
            webkit.messageHandlers.ipc.postMessage('https://talverno.localhost/\nforged'); parent.postMessage('', '*');
          </script>"></iframe>
          <script>
            onmessage = () => { ipc.postMessage('from ' + origin); location = ')html" +
                                                    outside + R"html('; };
            onclick = () => { open('https://example.org/'); open('https://example.org/more'); };
          </script>)html"},
        .origins = {"https://talverno.localhost"}});
  const WebEvent message = next_event();
  CHECK(message.text == "from https://talverno.localhost");
  CHECK(message.address == "https://talverno.localhost/");
  const WebEvent refusal = next_event();
  CHECK(refusal.kind == WebEvent::Refused);
  CHECK(refusal.address == outside);
  CHECK_FALSE(refusal.by_click);
  const WebEvent window = next_event("mousemove 380 280 click 1");  // this shows that the first page is still there
  CHECK(window.kind == WebEvent::NewWindow);
  CHECK(window.by_click);
  CHECK_FALSE(next_event().by_click);  // one click leads to one address
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a link that the user clicks is told from one that the page follows by itself") {
  open({.page = {"https://talverno.localhost/",
                 "<a style='position: fixed; inset: 0' href='" + server.address() + "/login'>away</a>"},
        .origins = {"https://talverno.localhost"}});
  const WebEvent refusal = next_event("mousemove 200 150 click 1");
  CHECK(refusal.kind == WebEvent::Refused);
  CHECK(refusal.by_click);
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a page can't speak in the name of another origin") {
  open({.page = {"https://hcaptcha.localhost/", R"html(<script>
          const key = String(ipc.postMessage).match(/[0-9a-f]{32}/);
          webkit.messageHandlers.ipc.postMessage(key + 'https://discord.com/\nforged');
          ipc.postMessage('honest');
        </script>)html"},
        .origins = {"https://hcaptcha.localhost"}});
  CHECK(next_event().address == "https://hcaptcha.localhost/");
}

TEST_CASE_FIXTURE(Desktop, "WebKit: the player's page tells of full screen, and Escape brings the keyboard back") {
  const char* player = "data:text/html,<body style='height:100vh' onclick='document.body.requestFullscreen()'>";
  open({.page = {"https://talverno.localhost/", web::player_page_html(player, 0)},
        .origins = {"https://talverno.localhost"}});
  CHECK(next_event("mousemove 200 150 click 1").text == "fs1");
  CHECK(next_event("key Escape").text == "fs0");
  CHECK(until([&] { return client_has_keyboard(); }));
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a player can't ask for a password in the client's name, nor for files") {
  const char* player = R"(data:text/html,<input type=file style='position: fixed; inset: 0'>
    <script>
      const tell = word => top.postMessage(String(word), '*');
      document.querySelector('input').oncancel = () => tell('no file');
      tell(prompt('Your password:'));
    </script>)";
  const std::string listener = "<script>onmessage = ({data}) => ipc.postMessage(data)</script>";
  open({.page = {"https://talverno.localhost/", web::player_page_html(player, 0) + listener},
        .origins = {"https://talverno.localhost"}});
  CHECK(next_event().text == "null");
  CHECK(next_event("mousemove 100 10 click 1").text == "no file");
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a player that goes on to another host can't fill the window") {
  capture::testing::Daemon site(R"py(python3 -uc "
import http.server as h
class Site(h.BaseHTTPRequestHandler):
  def do_GET(self):
    self.send_response(200)
    self.send_header('Content-Type', 'text/html')
    self.end_headers()
    self.wfile.write(b'''<body style='height: 100vh'><script>
      const tell = word => () => top.postMessage(word, '*');
      if (location.hostname != 'localhost') location.hostname = 'localhost';
      else onclick = () => document.body.requestFullscreen().then(tell('filled'), tell('refused'));
    </script>''')
server = h.HTTPServer(('127.0.0.1', 0), Site)
print('http://127.0.0.1:%d/' % server.server_port)
server.serve_forever()")py");
  const std::string page = web::player_page_html(site.read_line(), 0);
  open({.page = {"http://talverno.localhost/", page + "<script>onmessage = ({data}) => ipc.postMessage(data)</script>"},
        .origins = {"http://talverno.localhost"}});
  CHECK(next_event("mousemove 200 150 click 1").text == "refused");
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a page has the keyboard again after a look at another program") {
  open({.page = {"https://talverno.localhost/", "<script>onkeydown = event => ipc.postMessage(event.key)</script>"},
        .origins = {"https://talverno.localhost"},
        .takes_keyboard = true});
  CHECK(next_event("key a").text == "a");
  screen.switch_to(screen.open_window("passwords", {900, 0, {200, 200}}, 0));
  REQUIRE(std::system("xdotool key b") == 0);  // only for the other program
  screen.switch_to(client.app.state<web::Host>().window);
  std::string text = "a";
  while (text == "a") text = next_event("key c").text;
  CHECK(text == "c");
  view->release_keyboard();  // as a click beside the page does
  REQUIRE(until([&] { return client_has_keyboard(); }));
  screen.switch_to(client.app.state<web::Host>().window);  // as a key does that the desktop handles itself
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  CHECK(client_has_keyboard());
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a click on the window's title leaves the keyboard with the login page") {
  open_login_page("onkeydown = event => fetch('/typed/' + event.key)");
  REQUIRE(until([&] { return !server.seen("/typed/a").empty(); }, "key a"));
  client.screen.move({600, 16});
  client.screen.press();
  client.screen.frame([&](toolkit::Context& ctx) { client::run_frame(client.app, ctx); });
  const std::string focus = "xdotool windowfocus " + std::to_string(client.app.state<web::Host>().window);
  REQUIRE(std::system(focus.c_str()) == 0);  // as some desktops do at a click
  CHECK(until([&] { return !server.seen("/typed/b").empty(); }, "key b"));
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a frame that can't be reached is told, and no page opens a dialog to print") {
  const std::string nowhere = "https://127.0.0.1:47999/";
  open({.page = {.address = "https://talverno.localhost/",
                 .html = "<iframe src='" + nowhere + R"('></iframe><script>
                   onload = () => setTimeout(() => { print(); ipc.postMessage('still here'); });
                 </script>)",
                 .frame = nowhere},
        .origins = {"https://talverno.localhost"}});
  const WebEvent failure = next_event();
  CHECK(failure.kind == WebEvent::NotLoaded);
  CHECK(failure.address == nowhere);
  CHECK(next_event().text == "still here");
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a page that wants a name and password shows what it has for strangers") {
  capture::testing::Daemon site(R"py(python3 -uc "
import http.server as h
class Site(h.BaseHTTPRequestHandler):
  def do_GET(self):
    self.send_response(401)
    self.send_header('WWW-Authenticate', 'Basic realm=members')
    self.send_header('Content-Type', 'text/html')
    self.end_headers()
    self.wfile.write(b'<title>for strangers</title><script>ipc.postMessage(document.title)</script>')
server = h.HTTPServer(('127.0.0.1', 0), Site)
print('http://127.0.0.1:%d' % server.server_port)
server.serve_forever()")py");
  const std::string address = site.read_line();
  open({.page = {address + "/"}, .origins = {address}});
  CHECK(next_event().text == "for strangers");
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a page leaves no files on the computer") {
  open({.page = {"https://talverno.localhost/", R"(<a download='gift' href='data:,for you'></a><script>
          document.querySelector('a').click(); setTimeout(() => ipc.postMessage('clicked'), 1000);
        </script>)"},
        .origins = {"https://talverno.localhost"}});
  CHECK(next_event().text == "clicked");
  CHECK_FALSE(std::filesystem::exists(std::filesystem::path(std::getenv("HOME")) / "gift"));
}

TEST_CASE_FIXTURE(Desktop, "WebKit: the end of the helper is told") {
  setenv("DISPLAY", ":none", 1);
  open({.page = {"about:blank"}});
  CHECK(next_event().kind == WebEvent::Ended);
}

TEST_CASE_FIXTURE(Desktop, "WebKit: a system that lacks it is told so") {
  const std::string folder = std::getenv("HOME");
  std::ofstream(folder + "/libwebkit2gtk-4.1.so.0") << "no library";
  setenv("LD_LIBRARY_PATH", folder.c_str(), 1);
  open({.page = {"about:blank"}});
  unsetenv("LD_LIBRARY_PATH");
  CHECK(next_event().text.contains("isn't installed"));
}

}
