/*
 * Carries out one update from the question to the installed program. run_updater asks the site for
 * its latest release and lets read_newer_release judge the answer; install then fetches the
 * checksum, downloads into a private folder while hashing, compares the two digests and only then
 * starts the installer. A failure in one step comes back as a Result and ends the run, while
 * progress goes out through run.tell. The UpdateRun is passed on by reference between the
 * coroutines, so it must outlive the returned task.
 */
#include "services/updater/update_run.h"

#include <array>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>

#include <fmt/format.h>
#include <sodium.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/files.h"
#include "base/log.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "net/http_client.h"
#include "platform/child_process.h"
#include "platform/folders.h"
#include "platform/product.h"
#include "text/i18n.h"

namespace updater {
namespace {

using std::filesystem::path;

constexpr std::string_view LOG = "talverno::updater";
constexpr char NOT_DOWNLOADED[] = "Couldn't download TalVerno {version} ({e})";
constexpr char NOT_SAVED[] = "Couldn't save the download ({e})";

std::unexpected<base::Error> failure(const char* text, std::string_view version, std::string_view cause = {}) {
  return std::unexpected(
      base::Error{i18n::translate_format(text, {{"version", version}, {"e", cause}, {"code", cause}})});
}

constexpr char DOWNLOAD_PREFIX[] = "update-";

// A new folder that only this user can enter, so that nobody can swap the installer between its check and its start.
class PrivateFolder {
 public:
  PrivateFolder() {
    std::error_code seen_below;
    std::filesystem::create_directories(folders::cache(), seen_below);
    std::string name = folders::cache() / fmt::format("{}XXXXXX", DOWNLOAD_PREFIX);
    // mkdtemp replaces the six X with a unique ending and gives the folder mode 0700. Without a
    // cache folder the name would be relative to the working directory, so none is made; file()
    // then returns an empty path, and the download fails when it opens it.
    if (!folders::cache().empty() && mkdtemp(name.data())) path_ = name;
  }
  PrivateFolder(const PrivateFolder&) = delete;
  ~PrivateFolder() {
    if (!path_.empty()) files::remove_tree(path_);
  }

  path file(const char* name) const { return path_.empty() ? path_ : path_ / name; }

 private:
  path path_;
};

net::Task<Result<std::string>> get(net::HttpRequest request) {
  const net::HttpClient client(product::NAME);
  auto answer = co_await client.send(std::move(request));
  if (!answer) co_return std::unexpected(base::Error(answer.error()));
  if (answer->status >= 300) co_return std::unexpected(base::Error{fmt::format("HTTP status {}", answer->status)});
  co_return std::move(answer->body);
}

net::Task<Result<std::string>> fetch_expected_digest(const Release& release) {
  const auto file = co_await get({.url = release.checksum.address});
  if (!file) co_return failure(NOT_DOWNLOADED, release.version, file.error().text);
  std::string_view content = *file;
  if (constexpr std::string_view MARK = "\uFEFF"; content.starts_with(MARK)) content.remove_prefix(MARK.size());
  const auto words = text::words(content);
  // Only the first word counts, so a file name may follow the digest. SHA-256 has 32 bytes, so its
  // hex form must have 64 characters.
  if (words.empty() || words[0].size() != 2 * crypto_hash_sha256_BYTES)
    co_return failure("TalVerno {version}'s checksum file is unreadable", release.version);
  // install compares the two digests as strings, so the case of the letters has to agree.
  co_return text::lower(words[0]);
}

// Returns the SHA-256 digest of the file.
net::Task<Result<std::string>> download_installer(const UpdateRun& run, const Release& release, const path& target) {
  // x refuses a file that already exists. e closes the descriptor in programs started meanwhile;
  // Linux won't run a file that some process still has open for writing.
  std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(target.c_str(), "wbxe"), std::fclose);
  if (!file) co_return failure(NOT_SAVED, {}, std::strerror(errno));
  crypto_hash_sha256_state hash;
  crypto_hash_sha256_init(&hash);
  // No percentage equals UINT64_MAX, so the first piece is told even at 0%.
  uint64_t done = 0, told_percent = UINT64_MAX;
  int write_error = 0;

  net::HttpRequest request{.url = release.installer.address,
                           .time_limit = std::chrono::minutes(30),
                           .longest_silence = std::chrono::minutes(1),
                           .most_bytes = 1 << 30};
  request.take_piece = [&](std::string_view piece, std::optional<uint64_t> length) {
    if (std::fwrite(piece.data(), 1, piece.size(), file.get()) != piece.size()) write_error = errno;
    crypto_hash_sha256_update(&hash, reinterpret_cast<const uint8_t*>(piece.data()), piece.size());
    done += piece.size();
    // With 50 of 200 bytes done this is 25. An unknown total gives 0 throughout, so only the first
    // piece is told.
    const uint64_t total = length.value_or(release.installer.size), percent = total ? done * 100 / total : 0;
    if (std::exchange(told_percent, percent) != percent)
      run.tell({UpdateState::Downloading, release.version, done, total});
    return write_error == 0;
  };
  const auto fetched = co_await get(std::move(request));
  // fclose writes out what is still buffered, so a full disk may show only here. release() keeps
  // the unique_ptr from closing the file a second time, and the file must be closed before it can
  // run.
  if (std::fclose(file.release()) != 0 || chmod(target.c_str(), S_IRWXU) != 0) write_error = errno;
  // Comes before the check of fetched, so that a failed write is reported as such and not as a
  // failed download.
  if (write_error) co_return failure(NOT_SAVED, {}, std::strerror(write_error));
  if (!fetched) co_return failure(NOT_DOWNLOADED, release.version, fetched.error().text);

  std::array<char, crypto_hash_sha256_BYTES> digest;
  crypto_hash_sha256_final(&hash, reinterpret_cast<uint8_t*>(digest.data()));
  co_return text::hex({digest.data(), digest.size()});
}

net::Task<Result<void>> install(const UpdateRun& run, const Release& release) {
  const std::string& version = release.version;
  const auto expected = co_await fetch_expected_digest(release);
  if (!expected) co_return std::unexpected(expected.error());

  log::info(LOG, "updater: downloading TalVerno {}", version);
  // Removed with the installer on every way out of this function, so it has to live until
  // run_program has returned.
  const PrivateFolder folder;
  const path installer = folder.file("TalVernoSetup.run");
  const auto digest = co_await download_installer(run, release, installer);
  if (!digest) co_return std::unexpected(digest.error());
  if (*digest != *expected)
    co_return failure("TalVerno {version}'s download was damaged (its checksum doesn't match)", version);

  run.tell({UpdateState::Installing, version});
  log::info(LOG, "updater: installing TalVerno {}", version);
  std::string said;
  const auto code = platform::run_program({installer, "/S", "--dir", run.install_dir}, {}, &said);
  if (!code) co_return failure("Couldn't start TalVerno {version}'s installer ({e})", version, code.error().text);
  if (*code == 0) co_return Result<void>();
  const std::string_view reason = text::trim(said);
  log::warn(LOG, "updater: the installer says: {}", reason);
  if (reason.empty())
    co_return failure("TalVerno {version}'s installer failed (exit code {code})", version, std::to_string(*code));
  // Shows only the last line of what the installer said. Without a line break rfind gives npos,
  // and npos + 1 is 0, which takes the whole text.
  co_return failure("TalVerno {version} wasn't installed: {e}", version, reason.substr(reason.rfind('\n') + 1));
}

}

// Must run before this process starts a download of its own, whose folder has the same prefix. The
// error_code forms don't throw; a missing cache folder ends the loop before its first step.
void remove_abandoned_downloads() {
  std::error_code failure;
  for (std::filesystem::directory_iterator entry(folders::cache(), failure), end; !failure && entry != end;
       entry.increment(failure))
    if (entry->path().filename().native().starts_with(DOWNLOAD_PREFIX)) files::remove_tree(*entry);
}

net::Task<Result<std::optional<std::string>>> run_updater(const UpdateRun& run) {
  const auto latest =
      co_await get({.url = fmt::format("{}/repos/{}/releases/latest", run.site.api, run.site.repository),
                    .headers = {{"Accept", "application/vnd.github+json"}}});
  if (!latest) co_return failure("Couldn't reach GitHub ({e})", {}, latest.error().text);
  const auto release = read_newer_release(*latest, run.site, run.current_version);
  if (!release) co_return std::unexpected(release.error());
  if (!*release) co_return std::nullopt;
  if (const auto installed = co_await install(run, **release); !installed) co_return std::unexpected(installed.error());
  co_return (*release)->version;
}

}
