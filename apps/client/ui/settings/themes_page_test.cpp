/*
 * Checks the Themes page and the loader behind it by the palette, the notices and the saved source
 * that result. Some cases click and type in the page; others call the loader directly. Answers for
 * web addresses are handed to theme_imported by the test itself, which lets it choose their order
 * and content.
 */
#include <doctest/doctest.h>

#include "app/settings/css_theme.h"
#include "app/settings/plugins.h"
#include "app/wishes/settings.h"
#include "base/files.h"
#include "local/data_folders.h"
#include "style/palette.h"
#include "style/theme_fonts.h"
#include "testing/client.h"
#include "testing/signed_in.h"

namespace {

constexpr palette::Colour ORANGE{232, 89, 12, 255}, BLUE{0, 0, 255, 255};

struct ThemesPage {
  ThemesPage() {
    ana.app.later(app::wishes::OpenUserSettings{"THEMES"});
    server.settle();
  }
  // The palette belongs to the whole program and not to one client, so a theme left on would
  // colour later cases. Both calls are needed, because a reset leaves QuickCSS in force.
  ~ThemesPage() {
    app::reset_css_theme(ana.app);
    app::set_quick_css(ana.app, "");
  }

  void load(const std::string& source) {
    // The field is found by its hint, so it must still be empty.
    ana.click("https://…/theme.css   or   /path/to/theme.css");
    ana.type(source);
    ana.key(toolkit::Key::Enter);
  }

  // Every call writes to the same path, so a later sheet replaces an earlier one and the returned
  // strings are equal.
  static std::string file_with(std::string_view css) {
    const auto path = data_folders::config() / "theme.css";
    REQUIRE(files::replace(path, css));
    return path;
  }

  testing::Server server;
  testing::SignedIn ana{server, "ana"};
};

TEST_CASE_FIXTURE(ThemesPage, "themes: a file colours the client, QuickCSS wins over it, and Reset ends it") {
  load(file_with(":root { --brand-500: #e8590c; --text-link: #e8590c; --text-muted: teal; --red-400: red }"));
  CHECK(palette::current().accent == ORANGE);
  // Four variables are found and two fill a slot. The other two, --text-muted and --red-400, are
  // those counted as not translated.
  CHECK(ana.shows("Translated 2 of 21 color slots (4 CSS variables found)."));
  ana.click("2 variables couldn't be translated");
  CHECK(ana.shows("--text-muted: couldn't read \"teal\" as a color"));

  app::set_quick_css(ana.app, ":root { --text-link: #00f }");
  CHECK(palette::current().text_link == BLUE);

  ana.click("Reset");
  CHECK(palette::current().accent == palette::for_theme("dark").accent);
  // Reset ends the theme's orange accent, but the link colour from QuickCSS stays.
  CHECK(palette::current().text_link == BLUE);
}

TEST_CASE_FIXTURE(ThemesPage,
                  "themes: QuickCSS that wasn't applied is still there when the settings are opened again") {
  ana.click(":root { --brand-500: #e8590c; }");
  ana.type("a rule in the making");
  ana.key(toolkit::Key::Escape);
  ana.key(toolkit::Key::Escape);
  // The page must really be gone here, or the last check would pass without anything having been
  // opened again.
  REQUIRE_FALSE(ana.screen.find("Apply QuickCSS"));
  ana.click("User Settings");
  CHECK(ana.shows("a rule in the making"));
}

TEST_CASE_FIXTURE(ThemesPage, "themes: a light theme has dark texts, whichever theme is chosen beside it") {
  app::load_css_theme(ana.app, file_with(":root { --background-primary: #fff }"));
  CHECK(palette::current().text_normal == palette::for_theme("light").text_normal);
  // The same white at 10% opacity leads to the dark theme's texts, so the alpha counts when a
  // background is judged light or dark.
  app::load_css_theme(ana.app, file_with(":root { --background-primary: rgb(255 255 255 / 10%) }"));
  CHECK(palette::current().text_normal == palette::for_theme("dark").text_normal);
}

TEST_CASE_FIXTURE(ThemesPage, "themes: a file that only imports another names the address to load") {
  // The import isn't followed. The notice has to give the bare address, without url() and in spite
  // of the comment before it.
  load(file_with("/* Soup */ @import url(https://example.org/soup.css);"));
  CHECK(ana.shows("Load its address instead: https://example.org/soup.css"));
}

TEST_CASE_FIXTURE(ThemesPage, "themes: a source that can't be used is told, and the theme stays") {
  const std::string good = file_with(":root { --brand-500: #e8590c }");
  app::load_css_theme(ana.app, good);
  // The last sheet is 3 << 20 = 3,145,728 spaces. It is written while this table is built, over
  // the good theme's file, so the orange checked below comes from the theme applied before.
  const std::pair<std::string, const char*> cases[] = {{"http://example.org/a.css", "Themes load over https:// only"},
                                                       {"/dev/zero", "Couldn't read /dev/zero"},
                                                       {file_with(std::string(3 << 20, ' ')), "too big for a theme"}};
  for (const auto& [source, notice] : cases) {
    app::load_css_theme(ana.app, source);
    CHECK(ana.shows(notice));
    CHECK(palette::current().accent == ORANGE);
    CHECK(app::plugin_host(ana.app).theme.source == good);
  }
}

TEST_CASE_FIXTURE(ThemesPage, "themes: the answer for a theme that was given up meanwhile is dropped") {
  // Makes b the wanted theme without a request. The answer for a comes last and no longer matches,
  // so the accent must stay blue and not turn orange.
  app::plugin_host(ana.app).theme.source = "https://b";
  app::theme_imported(ana.app, {"https://b", ":root { --brand-500: #00f }"});
  app::theme_imported(ana.app, {"https://a", ":root { --brand-500: #e8590c }"});
  CHECK(palette::current().accent == BLUE);
}

TEST_CASE("themes: an address replaces the saved theme only when its sheet has come") {
  testing::Client client;
  app::App& app = client.app;
  // A reference, so each check below sees the host's source as it is at that moment.
  const auto& saved = app::plugin_host(app).theme.source;
  app::load_css_theme(app, "https://good");
  app::theme_imported(app, {"https://good", ":root { --brand-500: #00f }"});
  CHECK(saved == "https://good");

  app::load_css_theme(app, "https://dead");
  app::theme_imported(app, {"https://dead", std::unexpected(base::Error{"HTTP 404"})});
  CHECK(saved == "https://good");
  CHECK(palette::current().accent == BLUE);

  app::load_css_theme(app, "https://page");
  // This answer arrives without an error and even contains a CSS rule, but it is a web page, so it
  // mustn't replace the saved theme.
  app::theme_imported(app, {"https://page", "<!DOCTYPE html><title>Soup</title><style>p { margin: 0 }</style>"});
  CHECK(saved == "https://good");
  CHECK(palette::current().accent == BLUE);

  app::load_css_theme(app, "https://slow");
  // The reset comes between the request and its answer, and the late answer mustn't bring the
  // theme back. The source ends as none, not as an empty string.
  app::reset_css_theme(app);
  app::theme_imported(app, {"https://slow", ":root { --brand-500: #00f }"});
  CHECK(!saved);
}

TEST_CASE_FIXTURE(ThemesPage, "themes: the first installed font of a list is taken, and a missing one is told") {
  // The first list skips Nowhere and takes dejavu serif, so whitney isn't reached. The second has
  // no other name to try, so TalVerno's own font stays. The case needs DejaVu Serif to be
  // installed.
  app::set_quick_css(ana.app, ":root { --font-primary: Nowhere, dejavu serif, whitney; --font-code: Nowhere }");
  // The note starts with "Looking" while the fonts are still being searched for, so the test waits
  // for that to end.
  CHECK(server.until([] { return !fonts::theme_font_note().starts_with("Looking"); }));
  CHECK(fonts::theme_font_note() ==
        "Font: dejavu serif\nCode font: Nowhere isn't installed on this PC, so TalVerno's is used");
}

}
