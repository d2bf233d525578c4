/*
 * Checks how release.cpp compares versions, reads release sites and picks or refuses a release,
 * with JSON written into the cases and no network.
 */
#include <doctest/doctest.h>
#include <fmt/format.h>

#include "services/updater/release.h"

using namespace updater;

TEST_CASE("versions are compared number by number") {
  // "V1.0" counts as 0.0, since a capital V isn't part of a number, and "1.2rc" as 1.0.
  const struct {
    const char *release, *current;
    bool is_newer;
  } CASES[] = {{"0.4.47.0", "0.4.47", false}, {"0.5", "0.4.47", true}, {"0.10", "0.9", true},   {"1.x", "0.9", true},
               {"V1.0", "0.9", false},        {"1.+2", "1.1", true},   {"1.2rc", "1.1", false}, {"", "0.1", false}};
  for (const auto& each : CASES)
    CHECK_MESSAGE(is_newer(each.release, each.current) == each.is_newer, std::string(each.release));
}

TEST_CASE("only an installer on the repository's own release page is taken") {
  const ReleaseSite site{"https://api.example", "https://example", "us/it"};
  const auto verdict = [&](std::string_view folder, std::string_view checksum_name = "TalVernoSetup-2.run.sha256") {
    // The doubled braces are fmt's way to write one. The tag's two v's must both go, and the 7
    // among the assets must be passed over by the search.
    const auto release = read_newer_release(
        fmt::format(
            R"({{"tag_name": "vv2", "assets": [7, {{"name": "TalVernoSetup-2.run", "browser_download_url": "{0}/a"}},
                        {{"name": "{1}", "browser_download_url": "{0}/b"}}]}})",
            folder, checksum_name),
        site, "1");
    // Reading (*release)-> needs a release that was found, so the tag has to stay newer than the
    // "1" given as current.
    return release ? (*release)->version : release.error().text;
  };
  CHECK(verdict("https://example/us/it/releases/download/v2") == "2");
  CHECK(verdict("https://example/us/it/releases/download/v2", "other") == "TalVerno 2 has no Linux installer yet");
  // In turn: no https, a repository whose name only begins alike, a path that climbs four folders
  // up and into another repository, and a climb out of the download folder written with encoded
  // dots.
  for (const char* elsewhere :
       {"http://example/us/it/releases/download/v2", "https://example/us/its/releases/download/v2",
        "https://example/us/it/releases/download/../../../../them/it/releases/download/v2",
        "https://example/us/it/releases/download/%2e%2e/x"})
    CHECK(verdict(elsewhere) == "TalVerno 2's installer isn't on TalVerno's release page");
}

TEST_CASE("a pre-release isn't offered") {
  const ReleaseSite site{"https://api.example", "https://example", "us/it"};
  for (const char* release : {R"({"tag_name": "v2", "prerelease": true})", R"({"tag_name": "v2.0.0-beta.1"})"}) {
    // An error would also bring no release, so the answer must be a success that holds nothing.
    const auto found = read_newer_release(release, site, "1");
    CHECK_MESSAGE((found && !*found), std::string(release));
  }
}

TEST_CASE("without a repository or without https there is no release site") {
  CHECK(read_release_site(R"({"api": "https://a", "web": "https://w", "repository": "us/it"})"));
  CHECK_FALSE(read_release_site(R"({"api": "https://a", "web": "https://w", "repository": ""})"));
  CHECK_FALSE(read_release_site(R"({"api": "http://a", "web": "https://w", "repository": "us/it"})"));
}
