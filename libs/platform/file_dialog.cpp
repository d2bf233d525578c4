#include "platform/file_dialog.h"

#include <cctype>
#include <memory>
#include <optional>
#include <string_view>

#include "platform/file_address.h"
#include "platform/portal.h"

namespace file_dialog {
namespace {

using portal::Options;

constexpr char CHOOSER[] = "org.freedesktop.portal.FileChooser";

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

void ask(const char* dialog, const std::string& title, Options options, Answered answered) {
  // They carry the last dialog's answer, so they go only when there is another.
  static std::optional<portal::Bus> bus;
  static std::unique_ptr<sdbus::IProxy> chooser, request;
  try {
    if (!bus) chooser = portal::connect(*bus.emplace());
    request = portal::expect_answer(**bus, options, [answered](uint32_t refused, const Options& results) {
      answered(refused ? std::vector<std::filesystem::path>() : files_of(results));
    });

    // The desktop may have to start its portal first.
    chooser->callMethodAsync(dialog)
        .onInterface(CHOOSER)
        .withArguments(std::string(), title, options)
        .uponReplyInvoke([answered](bus::Failure error, const sdbus::ObjectPath&) {
          if (error) answered(std::unexpected(base::Error{error->getMessage()}));
        });
  } catch (const sdbus::Error& error) {
    answered(std::unexpected(base::Error{error.getMessage()}));
  }
}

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
