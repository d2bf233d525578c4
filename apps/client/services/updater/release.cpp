/*
 * Decides from the release site's JSON answer whether a newer version can be installed, and from
 * which addresses. read_release_site turns the installation's settings into the ReleaseSite that
 * read_newer_release later holds the download addresses against. That function tells three
 * outcomes apart: an error, no newer version, or a Release whose installer and checksum were both
 * found under the repository's own download path. Nothing here touches the network or keeps state.
 */
#include "services/updater/release.h"

#include <algorithm>
#include <charconv>
#include <vector>

#include <fmt/format.h>

#include "base/json/parse.h"
#include "base/json/value.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "base/text/url.h"
#include "text/i18n.h"

namespace updater {
namespace {

// A version's numbers, without zeros at the end, so that 1.2 and 1.2.0 are equal. Parts that aren't numbers count as 0.
std::vector<uint64_t> numbers_of(std::string_view version) {
  std::vector<uint64_t> numbers;
  for (std::string_view part : text::split(version, '.')) {
    part = text::trim(part);
    // from_chars takes no plus sign, so it is cut off here: "+2" counts as 2.
    if (part.starts_with('+')) part.remove_prefix(1);
    uint64_t number = 0;
    const auto [end, problem] = std::from_chars(part.data(), part.data() + part.size(), number);
    // The whole part must be a number: "2rc" stops before its end and counts as 0, as do an empty
    // part and one too large for 64 bits.
    numbers.push_back(problem == std::errc() && end == part.data() + part.size() ? number : 0);
  }
  while (!numbers.empty() && numbers.back() == 0) numbers.pop_back();
  return numbers;
}

std::optional<ReleaseAsset> find_asset(const json::Value& release, std::string_view name) {
  const auto assets = release["assets"].items();
  const auto asset = std::ranges::find(assets, name, [](const json::Value& each) { return each["name"].text(); });
  if (asset == assets.end() || (*asset)["browser_download_url"].kind() != json::Kind::Text) return {};
  // A missing size becomes 0, which the download takes as unknown.
  return ReleaseAsset{std::string((*asset)["browser_download_url"].text()), (*asset)["size"].integer().value_or(0)};
}

// Compares the address as it will be requested, since a "/../" in it could lead out of the repository.
bool is_on_release_page(const ReleaseAsset& asset, const ReleaseSite& site) {
  const auto address = text::parse_url(asset.address);
  return address && to_string(*address).starts_with(fmt::format("{}/{}/releases/download/", site.web, site.repository));
}

}

std::optional<ReleaseSite> read_release_site(std::string_view text) {
  const json::Value file = json::parse(text).value_or(json::Value());
  ReleaseSite site{std::string(file["api"].text()), std::string(file["web"].text()),
                   std::string(file["repository"].text())};
  if (const auto seconds = file["first_check_after"].integer()) site.first_check_after = std::chrono::seconds(*seconds);
  if (site.repository.empty() || !site.api.starts_with("https://") || !site.web.starts_with("https://")) return {};
  return site;
}

bool is_newer(std::string_view release, std::string_view current) {
  // Vectors compare from the left, and a longer one wins over its own beginning: 0.10 gives {0,
  // 10}, above {0, 9}, and 1.2.1 is above 1.2.
  return numbers_of(release) > numbers_of(current);
}

Result<std::optional<Release>> read_newer_release(std::string_view answer, const ReleaseSite& site,
                                                  std::string_view current) {
  const auto release = json::parse(answer);
  if (!release)
    return std::unexpected(
        base::Error{i18n::translate_format("Couldn't reach GitHub ({e})", {{"e", release.error().text}})});
  const json::Value& tag = (*release)["tag_name"];
  if (tag.kind() != json::Kind::Text)
    return std::unexpected(base::Error{std::string(i18n::translate("GitHub's answer had no version in it"))});
  // Drops each leading v. For a tag of nothing but v, find_first_not_of gives npos, which substr
  // would answer with an exception; the min turns it into an empty version, which is never newer.
  const std::string version(tag.text().substr(std::min(tag.text().find_first_not_of('v'), tag.text().size())));
  const bool is_trial = (*release)["prerelease"].boolean() || version.contains('-');  // as in 1.0-rc.1
  if (is_trial || !is_newer(version, current)) return std::nullopt;

  const auto refused = [&](const char* why) {
    return std::unexpected(base::Error{i18n::translate_format(why, {{"version", version}})});
  };
  const std::string name = fmt::format("TalVernoSetup-{}.run", version);
  // The names must match exactly: version 2 needs TalVernoSetup-2.run and
  // TalVernoSetup-2.run.sha256.
  const auto installer = find_asset(*release, name), checksum = find_asset(*release, name + ".sha256");
  if (!installer || !checksum) return refused("TalVerno {version} has no Linux installer yet");
  if (!is_on_release_page(*installer, site) || !is_on_release_page(*checksum, site))
    return refused("TalVerno {version}'s installer isn't on TalVerno's release page");
  return Release{version, *installer, *checksum};
}

}
