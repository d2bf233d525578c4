#include <csignal>
#include <cstdlib>

#include <doctest/doctest.h>
#include <sys/resource.h>

#include "app/file_choice.h"
#include "app/messages/picture_copy.h"
#include "app/toasts.h"
#include "base/files.h"
#include "imaging/encode.h"
#include "media/decoding/helper.h"
#include "testing/client.h"
#include "testing/signed_in.h"

namespace app {

TEST_CASE("a saved picture is called as at its address, with the ending of what it is") {
  const struct {
    const char *address, *bytes, *name;
  } CASES[] = {
      {"https://x.org/a/photo.final.jpeg?size=64#x", "\xff\xd8\xff\xe0", "photo.final.jpg"},
      {"https://x.org/a/photo.final.jpeg", "GIF89a", "photo.final.gif"},
      {"https://x.org/a/", "\x89PNG\r\n\x1a\n", "image.png"},
      {"https://x.org/a/photo.png", "sizeftypavif", "photo.avif"},
      {"https://x.org/a/plain", "", "plain.png"},
      {"https://x.org/a/%E5%86%99%20b%2F..%0A.png", "", "写 b_.._.png"},
  };
  for (const auto& [address, bytes, name] : CASES) CHECK(picture_file_name(address, bytes) == name);
}

TEST_CASE("a picture that can't be loaded is told once") {
  testing::Client client;
  copy_picture(client.app, "bytes://missing");
  client.screen.frames(3, [&](toolkit::Context& ctx) { finish_picture_copies(client.app, ctx); });
  REQUIRE(client.app.state<Toasts>().list.size() == 1);
  CHECK(client.app.state<Toasts>().list[0].text.shown() == "Couldn't load that image.");
}

TEST_CASE("a picture is copied only if the sandbox can decode it") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto sandbox = std::make_shared<decoding::Helper>();
  decoding::offer(sandbox);
  sandbox->stop();
  ana.app.ctx().put_bytes("bytes://photo", imaging::encode_png({2, 2}).value());
  copy_picture(ana.app, "bytes://photo");
  CHECK(server.until([&] { return ana.screen.painted("Couldn't copy that image: the program is closing"); }));
}

TEST_CASE("a picture that doesn't fit on the disk leaves the file that it was to replace") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const files::Path file = files::Path(std::getenv("HOME")) / "photo.png";
  REQUIRE(files::replace(file, "older"));
  ana.app.state<PresetFileChoice>().files = {file};
  ana.app.ctx().put_bytes("bytes://photo", std::string(2000, 'x'));
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  const rlimit small{1000, usual.rlim_max};
  const auto before = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  save_picture(ana.app, "bytes://photo");
  const bool is_told = server.until([&] { return ana.screen.painted("Couldn't save that image"); });
  setrlimit(RLIMIT_FSIZE, &usual);
  std::signal(SIGXFSZ, before);
  CHECK(is_told);
  CHECK(files::read(file) == "older");
}

}
