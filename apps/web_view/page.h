#pragma once

#include <string>
#include <vector>

#include <webkit2/webkit2.h>

#include "platform/web_view.h"

namespace web_view {

// The engine's view and its rules: where it may go and who may speak. It opens no window and downloads nothing.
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
  const std::string key_;  // the engine doesn't say which frame posted a message; only the top frame's script has this
  WebKitWebView* view_ = nullptr;
  bool pressed_ = false;  // the user, a button or a key, and it has led nowhere yet
  bool clicked_ = false;  // it led to the page that is asked for
  std::string frame_;     // that is watched; empty: none, or its failure is told
};

}
