#include <algorithm>

#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "base/files.h"
#include "discord/testing/edits.h"
#include "local/data_folders.h"
#include "store/messages.h"
#include "testing/signed_in.h"
#include "ui/composer/uploads.h"

namespace ui::composer {
namespace {

using discord::testing::GENERAL;

std::filesystem::path made(const std::string& name) {
  auto path = data_folders::cache() / name;
  REQUIRE(files::replace(path, "words"));
  return path;
}

}

TEST_CASE("what is said after an album that couldn't be sent is in sight") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  std::vector<std::filesystem::path> album;
  for (int i = 0; i < 9; ++i) album.push_back(made(fmt::format("holiday_{}.txt", i)));
  attach_files(ana.app, GENERAL, album);
  const auto& attached = app::draft(ana.app, GENERAL).files;
  REQUIRE(server.until([&] { return std::ranges::none_of(attached, &drafts::AttachedFile::is_being_read); }));
  std::filesystem::remove(album.back());
  ana.type("Our holidays");
  ana.key(toolkit::Key::Enter);
  REQUIRE(server.until([&] { return store::history(ana.app.store(), GENERAL)->messages.back().failed; }));
  ben.type("Dinner at seven?");
  ben.key(toolkit::Key::Enter);
  CHECK(ana.shows("Dinner at seven?"));
  CHECK(ana.shows("holiday_0.txt + 8"));
  CHECK(ana.shows("Failed to send. Right-click to delete."));
}

TEST_CASE("a file whose name isn't UTF-8 can be sent") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  attach_files(ana.app, GENERAL, std::vector{made("M\xFCller.pdf")});
  ana.settle();
  ana.key(toolkit::Key::Enter);
  const auto& messages = server.channel(GENERAL).messages;
  REQUIRE(server.until([&] { return !messages.back()["attachments"].items().empty(); }));
  CHECK(messages.back()["attachments"].items()[0]["filename"].text() == "M\uFFFDller.pdf");
}

}
