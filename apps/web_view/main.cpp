#include <cstdio>
#include <thread>

#include <fcntl.h>
#include <gtk/gtk.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/web_view_lines.h"
#include "web_view/child_window.h"
#include "web_view/page.h"

// The helper process that shows one web page inside the client's window. platform/web_view.h is the other side.
namespace {

using namespace platform;

// Moves the socket away from standard input, which the engine's processes inherit. They must not write to the client,
// and the client must notice when this process ends.
int take_socket() {
  const int socket = fcntl(STDIN_FILENO, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
  dup2(open("/dev/null", O_RDONLY | O_CLOEXEC), STDIN_FILENO);
  return socket;
}
const int CLIENT = take_socket();

void tell(const WebEvent& event) {
  const std::string line = web_lines::line_of(event);
  if (send(CLIENT, line.data(), line.size(), MSG_NOSIGNAL) < 0 || event.kind == WebEvent::Ended) _exit(0);
}

struct View {
  explicit View(const WebSettings& settings)
      : page(settings, tell), window(settings.parent, page.widget(), settings.takes_keyboard) {}

  void obey(const WebSettings&) {}
  void obey(const WebPage& next) { page.load(next); }
  void obey(web_lines::Hide) { window.hide(); }
  void obey(web_lines::ReleaseKeyboard) { window.release_keyboard(); }
  void obey(const WebPlace& place) {
    page.set_scale(place.scale);
    window.show(place);
  }

  web_view::Page page;
  web_view::ChildWindow window;
};

void run_in_main_loop(std::function<void()> work) {
  using Work = std::function<void()>;
  g_idle_add_full(
      G_PRIORITY_DEFAULT,
      [](gpointer work) {
        (*static_cast<Work*>(work))();
        return G_SOURCE_REMOVE;
      },
      new Work(std::move(work)), [](gpointer work) { delete static_cast<Work*>(work); });
}

// Runs on a thread of its own, so that the helper ends with the client even if the engine hangs.
void take_orders(View& view, std::string pending) {
  while (const auto line = web_lines::next_line(CLIENT, pending))
    if (const auto order = web_lines::read_order(*line))
      run_in_main_loop([&view, order = *order] { std::visit([&](const auto& one) { view.obey(one); }, order); });
  _exit(0);
}

// Without GTK's own scaling, since the client sends positions in pixels, and the scale with them.
bool start_gtk() {
  constexpr int PLAIN_DPI = 96 * 1024;
  setenv("GDK_SCALE", "1", 1);
  setenv("GDK_DPI_SCALE", "1", 1);
  setenv("GDK_CORE_DEVICE_EVENTS", "1", 1);  // reports wheel notches, which can be passed on to the client
  gdk_set_allowed_backends("x11");
  if (!gtk_init_check(nullptr, nullptr)) return false;
  // A page's caret would blink for as long as a login page stays open, and keep the whole engine awake.
  g_object_set(gtk_settings_get_default(), "gtk-xft-dpi", PLAIN_DPI, "gtk-cursor-blink", FALSE, nullptr);
  return true;
}

}

int main() {
  umask(077);  // the engine stores cookies, which contain logins
  std::string pending;
  const auto first = web_lines::next_line(CLIENT, pending).and_then(web_lines::read_order);
  const auto* settings = first ? std::get_if<WebSettings>(&*first) : nullptr;
  if (!settings) {
    std::fputs("This program is started by TalVerno.\n", stderr);
    return 2;
  }
  chmod(settings->data_folder.c_str(), S_IRWXU);  // an older version may have left it open to others
  if (!start_gtk()) tell({.kind = WebEvent::Ended, .text = "the X11 display can't be opened"});
  View view(*settings);
  view.page.load(settings->page);
  std::thread(take_orders, std::ref(view), std::move(pending)).detach();
  gtk_main();
  _exit(0);
}
