#include <atomic>
#include <cstdlib>
#include <functional>
#include <optional>
#include <thread>

#include <doctest/doctest.h>
#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/files.h"
#include "platform/bus.h"
#include "platform/sealed_file.h"
#include "platform/secret_store.h"
#include "platform/testing/keyring.h"

namespace {

using secret_store::Ask, secret_store::WhyMissing, secret_store::testing::Desktop;

// A stand-in for other keyrings. Start it with publish() and enterEventLoopAsync().
struct MadeUpKeyring {
  MadeUpKeyring() {
    service.method("OpenSession", [this](const std::string& cipher, const sdbus::Variant&) {
      if (cipher != "plain") throw sdbus::createError(EOPNOTSUPP, "");
      ++sessions;
      return std::tuple(sdbus::Variant(""), sdbus::ObjectPath("/session"));
    });
  }
  ~MadeUpKeyring() { bus->leaveEventLoop(); }
  Desktop desktop;
  std::atomic<int> sessions = 0;
  std::unique_ptr<sdbus::IConnection> bus = sdbus::createSessionBusConnection(bus::Name("org.freedesktop.secrets"));
  std::unique_ptr<sdbus::IObject> root = sdbus::createObject(*bus, sdbus::ObjectPath("/org/freedesktop/secrets"));
  bus::Interface service{*root, "org.freedesktop.Secret.Service"};
};

bool eventually(const std::function<bool()>& condition) {
  for (int tries = 0; tries < 400; ++tries) {
    if (condition()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
  return false;
}

}

TEST_CASE_FIXTURE(MadeUpKeyring, "a question of the keyring that is left open holds nobody up for long") {
  const sdbus::ObjectPath question("/org/freedesktop/secrets/prompt/1"), nothing("/");
  static std::atomic<bool> is_asking;
  service.method("ReadAlias", [=](const std::string&) { return nothing; });  // it wants a new password first
  service.method("CreateCollection", [=](const std::map<std::string, sdbus::Variant>&, const std::string&) {
    return std::tuple(nothing, question);
  });
  service.publish();
  const auto asked = sdbus::createObject(*bus, question);
  bus::Interface prompt(*asked, "org.freedesktop.Secret.Prompt");
  prompt.method("Prompt", [](const std::string&) { is_asking = true; });
  prompt.publish();
  const pid_t client = fork();
  if (!client) {
    alarm(30);
    secret_store::keep({"login"}, "token");
    for (int files = 0; files < 3; ++files) sealed_file::read("/nowhere");
    _exit(0);
  }
  bus->enterEventLoopAsync();
  int code = 1;
  waitpid(client, &code, 0);
  CHECK(code == 0);
  CHECK(is_asking);
}

TEST_CASE("a locked keyring hides secrets and sealed files, costs none of them, and brings them back") {
  const secret_store::Entry login{"login", "here"}, other{"login", "there"}, late{"login", "late"},
      gone{"login", "gone"};
  const files::Path file = std::filesystem::temp_directory_path() / ("talverno-sealed-" + std::to_string(getpid()));
  Desktop desktop;
  desktop.start_keyring(true);
  const pid_t last_run = fork();
  if (!last_run) {
    secret_store::keep(login, "token");
    secret_store::forget(login);
    secret_store::keep(login, "token");
    const bool is_written = sealed_file::write(file, "words");
    _exit(secret_store::wait_until_done() && is_written ? 0 : 1);
  }
  int code = 1;
  waitpid(last_run, &code, 0);
  REQUIRE(code == 0);
  const auto written = files::read(file);

  desktop.end_keyring();
  CHECK(secret_store::find(login, Ask::Nobody).error() == WhyMissing::NoBus);
  desktop.start_keyring(false);
  CHECK(eventually([&] { return secret_store::find(login, Ask::Nobody).error() == WhyMissing::Locked; }));
  CHECK(secret_store::find(other, Ask::Nobody).error() == WhyMissing::None);
  CHECK_FALSE(sealed_file::read(file));
  CHECK_FALSE(sealed_file::write(file, "new"));
  CHECK_FALSE(sealed_file::is_unlocked());
  CHECK(files::read(file) == written);
  const size_t used = mallinfo2().uordblks;
  for (int looks = 0; looks < 200; ++looks) CHECK_FALSE(secret_store::find(login, Ask::Nobody));
  CHECK(mallinfo2().uordblks < used + 100'000);  // the keyring may stay locked for days
  secret_store::forget(login);
  CHECK(secret_store::wait_until_done().error() == WhyMissing::Locked);

  desktop.end_keyring();
  desktop.start_keyring(true);
  CHECK(eventually(sealed_file::is_unlocked));
  CHECK(sealed_file::read(file) == "words");
  CHECK(sealed_file::write(file, "words"));
  CHECK(files::read(file) != written);  // nobody can tell from outside whether the words have changed
  CHECK(secret_store::find(login) == "token");
  secret_store::forget(login);
  CHECK(secret_store::wait_until_done());
  CHECK(secret_store::find(login).error() == WhyMissing::None);
  files::remove_tree(file);

  desktop.end_keyring();
  desktop.start_keyring(false);  // the second one, late in the run
  static std::atomic<int> refused, kept;
  for (const auto& entry : {late, gone})
    secret_store::keep(entry, entry.server + " token", [](const auto& outcome) { ++(outcome ? kept : refused); });
  CHECK(eventually([] { return refused == 2; }));
  secret_store::forget(gone);
  desktop.end_keyring();
  desktop.start_keyring(true);
  CHECK(eventually([] { return kept == 1; }));

  desktop.end_keyring();
  CHECK(secret_store::find(late, Ask::Nobody).error() == WhyMissing::NoBus);  // this program no longer keeps it itself
  desktop.start_keyring(true);
  CHECK(eventually([&] { return secret_store::find(late, Ask::Nobody) == "late token"; }));
  CHECK(secret_store::find(gone, Ask::Nobody).error() == WhyMissing::None);
}

TEST_CASE("a keyring that can't run is started once, however often secrets are looked for") {
  const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-keyrings-" + std::to_string(getpid()));
  const files::Path service = folder / "dbus-1/services/org.freedesktop.secrets.service", starts = folder / "starts";
  files::replace(service, "[D-BUS Service]\nName=org.freedesktop.secrets\nExec=/bin/sh -c \"echo >>" + starts.string() +
                              "; exit 1\"\n");
  setenv("XDG_DATA_HOME", folder.c_str(), 1);
  Desktop desktop;
  unsetenv("XDG_DATA_HOME");
  for (int looks = 0; looks < 3; ++looks) CHECK_FALSE(secret_store::find({"login"}, Ask::Nobody));
  CHECK(files::read(starts).value_or("").size() <= 1);
  files::remove_tree(folder);
}

TEST_CASE_FIXTURE(MadeUpKeyring,
                  "a desktop that refuses a login though its secrets are open isn't asked again: it may have asked its "
                  "user") {
  const sdbus::ObjectPath open("/org/freedesktop/secrets/aliases/default");
  service.method("ReadAlias", [=](const std::string&) { return open; });
  service.publish();
  const auto secrets = sdbus::createObject(*bus, open);
  bus::Interface collection(*secrets, "org.freedesktop.Secret.Collection");  // it takes nothing
  collection.property("Locked", [] { return false; });
  collection.publish();
  bus->enterEventLoopAsync();
  secret_store::keep({"login"}, "token");
  std::this_thread::sleep_for(std::chrono::seconds(5));
  CHECK(sessions == 1);
}

// KeePassXC asks for the password at every search, and which program may read which secret.
TEST_CASE_FIXTURE(MadeUpKeyring, "locked secrets are left alone, and access to open ones is asked for once") {
  using Paths = std::vector<sdbus::ObjectPath>;
  const sdbus::ObjectPath database("/org/freedesktop/secrets/collection/mine"), item(database + "/1"), nothing("/");
  static std::atomic<bool> is_locked = true;
  static std::atomic<int> searches, questions;
  service.method("ReadAlias", [=](const std::string&) { return database; });
  service.method("SearchItems", [=](const std::map<std::string, std::string>&) {
    ++searches;
    return std::tuple(Paths(), is_locked ? Paths() : Paths{item});
  });
  service.method("Unlock", [=](const Paths& wanted) {
    questions += int(wanted.size());
    return std::tuple(Paths(), nothing);
  });
  service.publish();
  const auto secrets = sdbus::createObject(*bus, database), secret = sdbus::createObject(*bus, item);
  bus::Interface collection(*secrets, "org.freedesktop.Secret.Collection");
  collection.property("Locked", [] { return is_locked.load(); });
  collection.property("Items", [=] { return is_locked ? Paths() : Paths{item}; });
  collection.publish();
  bus::Interface entry(*secret, "org.freedesktop.Secret.Item");
  entry.property("Locked", [] { return true; });
  entry.publish();
  bus->enterEventLoopAsync();
  const auto look = [](Ask ask) { return secret_store::find({"key"}, ask).error(); };
  // At first, the connection to the last test's bus may still seem to be open.
  CHECK(eventually([&] { return look(Ask::Access) == WhyMissing::Locked; }));
  CHECK(searches == 0);
  CHECK(look(Ask::User) == WhyMissing::Locked);  // a user who gives no password hasn't lost the secret
  CHECK(searches == 1);
  is_locked = false;
  for (const Ask ask : {Ask::Nobody, Ask::Access, Ask::Access}) CHECK(look(ask) == WhyMissing::Locked);
  CHECK(searches == 4);
  CHECK(questions == 1);
}
