#include "platform/file_address.h"

#include "base/text/encodings.h"
#include "base/text/url.h"
#include "platform/folders.h"

namespace platform {
namespace {

// Files that a file manager has opened on a phone or in the network are also in GVfs's folder.
std::optional<std::filesystem::path> path_through_gvfs(std::string_view address) {
  const auto url = text::parse_url(address);
  if (!url || !url->host || !url->path.starts_with('/')) return {};
  const std::filesystem::path top = folders::shared_runtime() / "gvfs";
  const std::string path = text::percent_decode(url->path);
  if (path.contains("/../")) return {};  // written as "%2F", it would lead to this computer's own files
  if (url->scheme == "mtp") return top / ("mtp:host=" + *url->host + path);
  const size_t end = path.find('/', 1);
  if (url->scheme != "smb" || end == path.npos) return {};
  const std::string user = url->username.empty() ? "" : ",user=" + url->username;
  return top / ("smb-share:server=" + *url->host + ",share=" + path.substr(1, end - 1) + user + path.substr(end));
}

}

std::optional<std::filesystem::path> path_of(std::string_view address) {
  constexpr std::string_view LOCAL = "file://";
  if (!address.starts_with(LOCAL)) return path_through_gvfs(address);
  const size_t path = address.find('/', LOCAL.size());  // after the name of this machine
  if (path == address.npos) return {};
  return text::percent_decode(address.substr(path));
}

}
