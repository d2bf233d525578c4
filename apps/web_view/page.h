#pragma once

#include <string>
#include <vector>

#include <webkit2/webkit2.h>

#include "platform/web_view.h"

namespace web_view {

// The engine's view and its rules: which pages it may visit, and which may send messages to the client. It opens no
// window and downloads nothing.
class Page {
 public:
  using Tell = void (*)(const platform::WebEvent&);
  Page(const platform::WebSettings&, Tell);
  Page(const Page&) = delete;

  GtkWidget* widget() const { return GTK_WIDGET(view_); }
  void load(const platform::WebPage&);
  void set_scale(float);

 private:
  bool may_visit(const char* address) const;
  bool take_press(WebKitNavigationAction*);
  static gboolean on_press(Page*);
  static void on_message(Page*, WebKitJavascriptResult*);
  static gboolean on_policy(Page*, WebKitPolicyDecision*, WebKitPolicyDecisionType);
  static gboolean on_load_failed(Page*, WebKitLoadEvent, const char* address, GError*);
  static void on_load_changed(Page*, WebKitLoadEvent);
  static GtkWidget* on_new_window(Page*, WebKitNavigationAction*);
  static void on_crash(Page*);
  static void on_resource(Page*, WebKitWebResource*, WebKitURIRequest*);
  void tell_frame_failed(const char* why);

  const Tell tell_;
  const std::vector<std::string> origins_;
  const std::string key_;  // only the top frame's script knows it, as the engine doesn't say which frame sent a message
  WebKitWebView* view_ = nullptr;
  bool pressed_ = false;  // the user has pressed a button or key, which has led nowhere yet
  bool clicked_ = false;  // the press led to the page that is now requested
  std::string frame_;     // the watched frame's address; empty: none, or it has answered or failed
};

}
