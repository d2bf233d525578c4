#include "web_view/page.h"

#include <fmt/format.h>

#include "base/text/strings.h"

namespace web_view {
namespace {

using platform::WebEvent;

constexpr size_t LONGEST_TEXT = 1 << 16;

// This script runs before the page's own, so the functions that it keeps are the engine's, and a page can't forge
// `location`. The key isn't written inside `postMessage`, since a page can read the source of every function that it
// can reach.
constexpr char BRIDGE[] = R"((() => {{
  const handler = window.webkit.messageHandlers.ipc, post = handler.postMessage.bind(handler), key = '{}';
  Object.defineProperty(window, 'ipc', {{value: Object.freeze({{postMessage: s => post(key + location.href + '\n' + s)}})}});
}})();)";

std::string shortened(std::string_view address) {
  return std::string(address.substr(0, LONGEST_TEXT));
}

// The engine aborts if its sandbox can't be set up, for example in most containers. So this tries it first.
bool can_sandbox() {
  const g_autofree char* proxy = g_find_program_in_path("xdg-dbus-proxy");
  const char* trial[] = {"bwrap", "--unshare-all", "--ro-bind", "/", "/", "--proc", "/proc", "true", nullptr};
  int status = -1;
  return proxy &&
         g_spawn_sync(nullptr, const_cast<char**>(trial), nullptr,
                      GSpawnFlags(G_SPAWN_SEARCH_PATH | G_SPAWN_STDERR_TO_DEV_NULL), nullptr, nullptr, nullptr, nullptr,
                      &status, nullptr) &&
         status == 0;
}

// Ends a page that uses too much memory, before the desktop suffers.
WebKitWebContext* context_with(WebKitWebsiteDataManager* data) {
  constexpr unsigned MOST_MEGABYTES = 1500;
  WebKitMemoryPressureSettings* memory = webkit_memory_pressure_settings_new();
  webkit_memory_pressure_settings_set_memory_limit(memory, MOST_MEGABYTES);
  webkit_memory_pressure_settings_set_kill_threshold(memory, 1);
  webkit_memory_pressure_settings_set_poll_interval(memory, 1);
  return WEBKIT_WEB_CONTEXT(
      g_object_new(WEBKIT_TYPE_WEB_CONTEXT, "website-data-manager", data, "memory-pressure-settings", memory, nullptr));
}

WebKitWebContext* context_that_keeps(const std::string& folder) {
  auto* data = webkit_website_data_manager_new("base-data-directory", folder.c_str(), "base-cache-directory",
                                               (folder + "/cache").c_str(), nullptr);
  webkit_cookie_manager_set_persistent_storage(webkit_website_data_manager_get_cookie_manager(data),
                                               (folder + "/cookies").c_str(), WEBKIT_COOKIE_PERSISTENT_STORAGE_SQLITE);
  return context_with(data);
}

void refuse_download(WebKitWebContext*, WebKitDownload* download) {
  webkit_download_cancel(download);
}

WebKitWebContext* new_context(const std::string& folder) {
  WebKitWebContext* context =
      folder.empty() ? context_with(webkit_website_data_manager_new_ephemeral()) : context_that_keeps(folder);
  webkit_web_context_set_sandbox_enabled(context, can_sandbox());
  g_signal_connect(context, "download-started", G_CALLBACK(refuse_download), nullptr);
  return context;
}

// Shows no form for a name and password: the page is loaded without a login. Only the user's own proxy may ask for one.
gboolean go_on_as_stranger(WebKitWebView*, WebKitAuthenticationRequest* request) {
  if (webkit_authentication_request_is_for_proxy(request)) return false;
  webkit_authentication_request_authenticate(request, nullptr);
  return true;
}

// A page that sets no colours has black text, and the background behind it may be dark, too.
void paint_plain_pages_white(WebKitUserContentManager* content) {
  constexpr const char* ADDRESSES[] = {"http://*/*", "https://*/*", nullptr};  // not about:blank, an empty frame
  webkit_user_content_manager_add_style_sheet(
      content, webkit_user_style_sheet_new(":root:not(:has(style, link, script, [bgcolor])) { background: white }",
                                           WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES, WEBKIT_USER_STYLE_LEVEL_USER,
                                           ADDRESSES, nullptr));
}

void add_script(WebKitUserContentManager* content, const std::string& source) {
  webkit_user_content_manager_add_script(
      content, webkit_user_script_new(source.c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                                      WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr));
}

}

Page::Page(const platform::WebSettings& settings, Tell tell)
    : tell_(tell), origins_(settings.origins), key_(text::random_hex(16)) {
  WebKitUserContentManager* content = webkit_user_content_manager_new();
  g_signal_connect_swapped(content, "script-message-received::ipc", G_CALLBACK(on_message), this);
  webkit_user_content_manager_register_script_message_handler(content, "ipc");
  add_script(content, fmt::format(BRIDGE, key_));
  if (!settings.script.empty()) add_script(content, settings.script);
  paint_plain_pages_white(content);

  auto* policies = webkit_website_policies_new_with_policies("autoplay", WEBKIT_AUTOPLAY_ALLOW, nullptr);
  view_ = WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", new_context(settings.data_folder),
                                       "user-content-manager", content, "website-policies", policies, nullptr));
  WebKitSettings* engine = webkit_web_view_get_settings(view_);
  webkit_settings_set_hardware_acceleration_policy(engine, WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
  if (!settings.user_agent.empty()) webkit_settings_set_user_agent(engine, settings.user_agent.c_str());

  for (const char* press : {"button-press-event", "key-press-event", "touch-event"})
    g_signal_connect_swapped(view_, press, G_CALLBACK(on_press), this);
  g_signal_connect_swapped(view_, "load-changed", G_CALLBACK(on_load_changed), this);
  g_signal_connect_swapped(view_, "load-failed", G_CALLBACK(on_load_failed), this);
  g_signal_connect_swapped(view_, "decide-policy", G_CALLBACK(on_policy), this);
  g_signal_connect_swapped(view_, "create", G_CALLBACK(on_new_window), this);
  g_signal_connect_swapped(view_, "web-process-terminated", G_CALLBACK(on_crash), this);
  g_signal_connect_swapped(view_, "resource-load-started", G_CALLBACK(on_resource), this);
  g_signal_connect(view_, "authenticate", G_CALLBACK(go_on_as_stranger), nullptr);
  for (const char* dialog : {"print", "run-file-chooser", "run-color-chooser"})  // which would cover the whole client
    g_signal_connect(view_, dialog, G_CALLBACK(gtk_true), nullptr);
  GTK_WIDGET_GET_CLASS(view_)->query_tooltip = nullptr;  // beyond the page, a tooltip looks like the client's own
}

void Page::load(const platform::WebPage& page) {
  frame_ = page.frame;
  const auto share = [&](int shift) { return (page.background >> shift & 0xFF) / 255.; };
  const GdkRGBA background{share(16), share(8), share(0), 1};
  webkit_web_view_set_background_color(view_, &background);
  if (page.html.empty())
    webkit_web_view_load_uri(view_, page.address.c_str());
  else
    webkit_web_view_load_html(view_, page.html.c_str(), page.address.c_str());
}

void Page::set_scale(float scale) {
  webkit_web_view_set_zoom_level(view_, scale);
}

bool Page::may_visit(const char* address) const {
  return address == std::string_view("about:blank") || platform::has_origin(address, origins_);
}

void Page::on_message(Page* page, WebKitJavascriptResult* result) {
  const g_autofree char* posted = jsc_value_to_string(webkit_javascript_result_get_js_value(result));
  std::string_view rest = posted ? posted : "";
  if (!rest.starts_with(page->key_) || rest.size() > LONGEST_TEXT) return;
  rest.remove_prefix(page->key_.size());
  const size_t end = rest.find('\n');
  page->tell_({WebEvent::Message, std::string(rest.substr(0, end)), std::string(rest.substr(end + 1))});
}

gboolean Page::on_press(Page* page) {
  page->pressed_ = true;
  return false;
}

// The engine takes whatever scripts do within a second of a press for the user's doing. Here, one press leads to one
// address.
bool Page::take_press(WebKitNavigationAction* action) {
  return webkit_navigation_action_is_user_gesture(action) && std::exchange(pressed_, false);
}

// When the engine asks about a navigation, it doesn't say whether it is the top frame's, and other frames may go
// anywhere. So the top frame is refused only once its answer or its failure has arrived. The page that wanted to leave
// stays.
gboolean Page::on_policy(Page* page, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type) {
  if (type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION) {
    auto* question = WEBKIT_NAVIGATION_POLICY_DECISION(decision);
    page->clicked_ |= page->take_press(webkit_navigation_policy_decision_get_navigation_action(question));
  }
  if (type != WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return false;
  auto* answer = WEBKIT_RESPONSE_POLICY_DECISION(decision);
  const char* address = webkit_uri_response_get_uri(webkit_response_policy_decision_get_response(answer));
  if (!webkit_response_policy_decision_is_main_frame_main_resource(answer)) return false;
  const bool clicked = std::exchange(page->clicked_, false);
  if (page->may_visit(address)) return false;
  page->tell_({WebEvent::Refused, shortened(address), {}, clicked});
  webkit_policy_decision_ignore(decision);
  return true;
}

gboolean Page::on_load_failed(Page* page, WebKitLoadEvent, const char* address, GError* error) {
  const bool was_stopped =
      g_error_matches(error, WEBKIT_POLICY_ERROR, WEBKIT_POLICY_ERROR_FRAME_LOAD_INTERRUPTED_BY_POLICY_CHANGE) ||
      g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED);
  if (!was_stopped)
    page->tell_({page->may_visit(address) ? WebEvent::NotLoaded : WebEvent::Refused, shortened(address), error->message,
                 std::exchange(page->clicked_, false)});
  return true;  // no error page
}

// Catches a document that was loaded without a response, for which `on_policy` wasn't asked.
void Page::on_load_changed(Page* page, WebKitLoadEvent step) {
  if (step == WEBKIT_LOAD_COMMITTED && !page->may_visit(webkit_web_view_get_uri(page->view_)))
    webkit_web_view_load_uri(page->view_, "about:blank");
}

GtkWidget* Page::on_new_window(Page* page, WebKitNavigationAction* action) {
  const char* address = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
  page->tell_({WebEvent::NewWindow, shortened(address), {}, page->take_press(action)});
  return nullptr;
}

void Page::on_crash(Page* page) {
  page->tell_({.kind = WebEvent::Ended, .text = "the page has crashed"});
}

// If a frame's address can't be reached, the engine leaves the frame blank. Only the signals of its document report the
// failure.
void Page::on_resource(Page* page, WebKitWebResource* resource, WebKitURIRequest* request) {
  constexpr unsigned PATIENCE_SECONDS = 20;
  if (page->frame_.empty() || webkit_uri_request_get_uri(request) != page->frame_) return;
  const auto on_failure = +[](Page* page, GError* error) { page->tell_frame_failed(error->message); };
  const auto on_bad_certificate = +[](Page* page) { page->tell_frame_failed("its certificate isn't valid"); };
  const auto on_answer = +[](Page* page) { page->frame_.clear(); };
  const auto on_silence = +[](gpointer page) {
    static_cast<Page*>(page)->tell_frame_failed("it doesn't answer");
    return G_SOURCE_REMOVE;
  };
  g_signal_connect_swapped(resource, "failed", G_CALLBACK(on_failure), page);
  g_signal_connect_swapped(resource, "failed-with-tls-errors", G_CALLBACK(on_bad_certificate), page);
  g_signal_connect_swapped(resource, "notify::response", G_CALLBACK(on_answer), page);
  g_timeout_add_seconds(PATIENCE_SECONDS, on_silence, page);
}

void Page::tell_frame_failed(const char* why) {
  if (!frame_.empty()) tell_({WebEvent::NotLoaded, std::exchange(frame_, {}), why});
}

}
