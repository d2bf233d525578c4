#include "platform/file_dialog.h"

#include <atomic>
#include <cctype>
#include <list>
#include <memory>
#include <optional>
#include <string_view>

#include <fmt/format.h>

#include "base/log.h"
#include "platform/file_address.h"
#include "platform/portal.h"

namespace file_dialog {
namespace {

using portal::Options;

constexpr char CHOOSER[] = "org.freedesktop.portal.FileChooser";

std::string parent;  // as the portal names windows; empty: none

// One that is answered can't end itself, and goes when there is another.
struct Dialog {
  std::string title;
  std::unique_ptr<sdbus::IProxy> request;
  std::shared_ptr<std::atomic<bool>> is_answered = std::make_shared<std::atomic<bool>>(false);
};

std::unexpected<base::Error> no_dialog(const sdbus::Error& error) {
  log::warn("platform", "the desktop's portal has no file dialog: {}", error.getMessage());
  return std::unexpected(base::Error{NO_PORTAL});
}

std::vector<std::filesystem::path> files_of(const Options& results) {
  std::vector<std::filesystem::path> files;
  const auto addresses = results.find("uris");
  if (addresses == results.end()) return files;
  for (const std::string& address : addresses->second.get<std::vector<std::string>>())
    if (auto path = platform::path_of(address)) files.push_back(std::move(*path));
  return files;
}

// The portal's patterns mind the case: "*.[pP][nN][gG]".
std::string pattern_of(std::string_view extension) {
  std::string pattern = "*.";
  for (const unsigned char letter : extension)
    pattern += std::isalpha(letter) ? std::string{'[', char(std::tolower(letter)), char(std::toupper(letter)), ']'}
                                    : std::string(1, char(letter));
  return pattern;
}

sdbus::Variant filters_of(const Wanted& wanted) {
  constexpr uint32_t GLOB = 0;
  using Patterns = std::vector<sdbus::Struct<uint32_t, std::string>>;
  Patterns patterns;
  for (const std::string& extension : wanted.extensions) patterns.emplace_back(GLOB, pattern_of(extension));
  std::vector<sdbus::Struct<std::string, Patterns>> filters;
  filters.emplace_back(wanted.kind, patterns);
  return sdbus::Variant(filters);
}

// A double click asks for the same dialog twice, and so does who has lost sight of it: the new one takes its place.
void close_before(const std::list<Dialog>& dialogs, const std::string& title) {
  for (const Dialog& shown : dialogs) {
    if (shown.title != title || shown.is_answered->exchange(true)) continue;
    shown.request->callMethod("Close").onInterface("org.freedesktop.portal.Request").dontExpectReply();
  }
}

void ask(const char* dialog, const std::string& title, Options options, Answered answered) {
  static std::optional<portal::Bus> bus;
  static std::unique_ptr<sdbus::IProxy> chooser;
  static std::list<Dialog> dialogs;
  try {
    if (!chooser) chooser = portal::connect(*bus.emplace());
    std::erase_if(dialogs, [](const Dialog& shown) { return shown.is_answered->load(); });
    close_before(dialogs, title);
    Dialog& shown = dialogs.emplace_back(title);
    shown.request = portal::expect_answer(
        **bus, options, [answered, is_answered = shown.is_answered](uint32_t refused, const Options& results) {
          if (*is_answered) return;
          answered(refused ? std::vector<std::filesystem::path>() : files_of(results));
          *is_answered = true;
        });

    // The desktop may have to start its portal first.
    chooser->callMethodAsync(dialog)
        .onInterface(CHOOSER)
        .withArguments(parent, title, options)
        .uponReplyInvoke([answered, is_answered = shown.is_answered](bus::Failure error, const sdbus::ObjectPath&) {
          if (!error) return;
          answered(no_dialog(*error));
          *is_answered = true;
        });
  } catch (const sdbus::Error& error) {
    answered(no_dialog(error));
  }
}

}

void stay_above(void* x11_window) {
  parent = x11_window ? fmt::format("x11:{:x}", reinterpret_cast<uintptr_t>(x11_window)) : "";
}

void open(const std::string& title, Answered answered, const Wanted& wanted) {
  Options options{{"multiple", sdbus::Variant(wanted.several)}};
  if (!wanted.extensions.empty()) options["filters"] = filters_of(wanted);
  ask("OpenFile", title, std::move(options), std::move(answered));
}

void save(const std::string& title, const std::string& file_name, Answered answered) {
  ask("SaveFile", title, {{"current_name", sdbus::Variant(file_name)}}, std::move(answered));
}

}
