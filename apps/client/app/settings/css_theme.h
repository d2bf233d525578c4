#pragma once

#include <optional>
#include <string>

#include "app/app.h"
#include "backend/events/media.h"
#include "plindor/theme/theme.h"

// A stylesheet written for the service's web client, and the user's own QuickCSS behind it. Where it comes from and the
// QuickCSS are kept in the plug-ins' file.
namespace app {

struct CssTheme {
  std::string css;                                    // of the source, as last read
  std::optional<plindor::theme::ParsedTheme> parsed;  // none: both texts are blank
  std::string notice;                                 // how the last loading went, for the page
  bool has_failed = false;
  static constexpr auto lives = Lives::Program;
};

void load_saved_css_theme(App&);                // at the start
void load_css_theme(App&, std::string source);  // a file or an https address; a failure leaves the colours as they are
void reset_css_theme(App&);                     // the QuickCSS stays
void set_quick_css(App&, std::string css);

void theme_imported(App&, events::ThemeImport&&);

}
