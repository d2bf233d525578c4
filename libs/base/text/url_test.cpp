#include <doctest/doctest.h>

#include "base/text/url.h"

TEST_CASE("addresses are read as browsers read them") {
  struct Case {
    const char *address, *read;  // null: refused
  };
  constexpr Case CASES[] = {
      {"https://example.com", "https://example.com/"},
      {"  HTTPS://User:p w@EXAMPLE.com:443/a b?c d#e f\n", "https://User:p%20w@example.com/a%20b?c%20d#e%20f"},
      {"https:\\\\example.com\\a\\..\\b", "https://example.com/b"},
      {"http://example.com:8080/a/./%2E%2e/../x/", "http://example.com:8080/x/"},
      {"https://bücher.example/ü", "https://xn--bcher-kva.example/%C3%BC"},
      {"https://faß.example", "https://xn--fa-hia.example/"},
      {"http://0x7f.1/", "http://127.0.0.1/"},
      {"http://2130706433", "http://127.0.0.1/"},
      {"http://[2001:DB8:0:0::1]:80", "http://[2001:db8::1]/"},
      {"http://[::ffff:1.2.3.4]", "http://[::ffff:102:304]/"},
      {"ht\ntps://exa\tmple.com", "https://example.com/"},
      {"https://a@b@example.com", "https://a%40b@example.com/"},
      {"mailto:a b@example.com", "mailto:a b@example.com"},
      {"talverno://localhost/x?y", "talverno://localhost/x?y"},
      {"file:///home/a/../b", "file:///home/b"},
      {"https://", nullptr},
      {"https://exa mple.com", nullptr},
      {"https://example.com:70000", nullptr},
      {"https://%00.com", nullptr},
      {"http://1.2.3.4.5", nullptr},
      {"http://256.1.1.1", nullptr},
      {"http://[::1", nullptr},
      {"http://[1:2:3]", nullptr},
      {"example.com", nullptr},
      {"", nullptr},
  };
  for (const auto& [address, read] : CASES) {
    INFO(std::string(address));
    const auto url = text::parse_url(address);
    CHECK(url.has_value() == (read != nullptr));
    if (url && read) CHECK(to_string(*url) == read);
    if (url) CHECK(text::parse_url(to_string(*url)) == url);
  }
}

TEST_CASE("a relative address goes on from its base") {
  const auto base = text::parse_url("https://example.com:8443/a/b/c?q#f");
  constexpr const char* CASES[][2] = {
      {"d", "https://example.com:8443/a/b/d"},     {"../d", "https://example.com:8443/a/d"},
      {"/d", "https://example.com:8443/d"},        {"//other.com/d", "https://other.com/d"},
      {"?x", "https://example.com:8443/a/b/c?x"},  {"#y", "https://example.com:8443/a/b/c?q#y"},
      {"", "https://example.com:8443/a/b/c?q"},    {"http://other.com", "http://other.com/"},
      {"\\\\other.com\\d", "https://other.com/d"}, {"../../../..", "https://example.com:8443/"},
  };
  for (const auto& [address, read] : CASES) {
    INFO(std::string(address));
    const auto url = text::parse_url(address, &*base);
    REQUIRE(url);
    CHECK(to_string(*url) == read);
  }
}
