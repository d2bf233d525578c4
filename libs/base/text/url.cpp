/*
 * Takes web addresses apart, resolves relative ones and writes them back. parse_url() cleans the
 * text, looks for a scheme and hands the rest to a Parser, which eats `left_` from the front and
 * fills `url_` as it goes. absolute() and relative() choose between a new host, the host of the
 * base and a path without host; each successful way ends in query(). A step that fails makes
 * parse_url() return nothing. For special schemes, parse_host() turns the spellings of one IPv4
 * address into a single text, so that hosts can be compared.
 */
#include "base/text/url.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <utility>
#include <vector>

#include <unicode/uidna.h>

#include "base/text/characters.h"
#include "base/text/encodings.h"
#include "base/text/strings.h"

namespace text {
namespace {

// Schemes for which a backslash counts as a slash and hosts are read as domains or IPv4 numbers. A
// port equal to the one here is left out of Url; file() reads no port.
struct SpecialScheme {
  std::string_view name;
  uint16_t port;
};
constexpr SpecialScheme SPECIAL_SCHEMES[] = {{"http", 80}, {"https", 443}, {"ws", 80},
                                             {"wss", 443}, {"ftp", 21},    {"file", 0}};

const SpecialScheme* special(std::string_view scheme) {
  const auto found = std::ranges::find(SPECIAL_SCHEMES, scheme, &SpecialScheme::name);
  return found == std::end(SPECIAL_SCHEMES) ? nullptr : found;
}

bool is_digit(char c) {
  return c >= '0' && c <= '9';
}
bool is_letter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
// The characters that are written as %XX in each part, besides control characters and everything beyond ASCII.
constexpr std::string_view IN_FRAGMENT = " \"<>`", IN_QUERY = " \"#<>", IN_SPECIAL_QUERY = " \"#<>'";
// None of these sets holds "%", so escapes in the input stay as they are.
constexpr std::string_view IN_PATH = " \"#<>?`{}", IN_USERINFO = " \"#<>?`{}/:;=@[\\]^|", IN_OPAQUE = "";

// "192.168.0.1", "0x7f.1" and "2130706433" are all addresses.
std::optional<uint64_t> ipv4_number(std::string_view digits) {
  int base = 10;
  if (digits.starts_with("0x") || digits.starts_with("0X")) {
    digits.remove_prefix(2);
    base = 16;
  } else if (digits.size() > 1 && digits[0] == '0') {
    digits.remove_prefix(1);
    base = 8;
  }
  if (digits.empty()) return 0;
  uint64_t number = 0;
  const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), number, base);
  if (read.ptr != digits.data() + digits.size()) return {};
  // Too large is still a number: ends_in_number() must say yes, so that ipv4() refuses the host
  // instead of leaving it a domain. UINT64_MAX fails each range check there.
  return read.ec == std::errc{} ? number : UINT64_MAX;
}

std::vector<std::string_view> parts_of_host(std::string_view host) {
  std::vector<std::string_view> parts = split(host, '.');
  // "127.0.0.1." has four parts, not five. The size check leaves at least one part, which
  // ends_in_number() relies on.
  if (parts.size() > 1 && parts.back().empty()) parts.pop_back();
  return parts;
}

bool ends_in_number(std::string_view host) {
  const std::string_view last = parts_of_host(host).back();
  // Digits alone suffice, even "08", which isn't octal: ipv4() then refuses "example.08" as a
  // whole.
  if (!last.empty() && std::ranges::all_of(last, is_digit)) return true;
  return (last.starts_with("0x") || last.starts_with("0X")) && ipv4_number(last).has_value();
}

std::optional<std::string> ipv4(std::string_view host) {
  const auto parts = parts_of_host(host);
  if (parts.size() > 4) return {};
  uint64_t address = 0;
  for (size_t i = 0; i < parts.size(); ++i) {
    const auto number = parts[i].empty() ? std::nullopt : ipv4_number(parts[i]);
    const bool last = i + 1 == parts.size();
    // The last number fills all bytes that are left. In "0x7f.1" it must be below 2^24, and 127 <<
    // 24 plus 1 gives 127.0.0.1. Empty parts are sorted out above, as ipv4_number() would read
    // them as 0.
    if (!number || *number >= (last ? uint64_t(1) << (8 * (4 - i)) : 256)) return {};
    address += last ? *number : *number << (8 * (3 - i));
  }
  return std::to_string(address >> 24) + '.' + std::to_string(address >> 16 & 255) + '.' +
         std::to_string(address >> 8 & 255) + '.' + std::to_string(address & 255);
}

using Ipv6 = std::array<uint16_t, 8>;

std::optional<Ipv6> ipv6(std::string_view text) {
  // `front` takes the pieces before "::" and `back` those after it; the gap between them is filled
  // with zeros at the end.
  std::vector<uint16_t> front, back;
  bool shortened = false;
  if (text.starts_with("::")) {
    text.remove_prefix(2);
    shortened = true;
  }
  while (!text.empty()) {
    std::vector<uint16_t>& pieces = shortened ? back : front;
    const size_t colon = text.find(':');
    const std::string_view piece = text.substr(0, colon);
    if (colon == text.npos && piece.contains('.')) {
      const auto numbers = parts_of_host(piece);
      if (numbers.size() != 4 || piece.ends_with('.')) return {};
      std::array<uint8_t, 4> bytes{};
      for (size_t i = 0; i < 4; ++i) {
        const std::string_view number = numbers[i];
        const auto read = std::from_chars(number.data(), number.data() + number.size(), bytes[i]);
        if (read.ec != std::errc{} || read.ptr != number.data() + number.size()) return {};
        if (number.size() > 1 && number[0] == '0') return {};
      }
      pieces.push_back(uint16_t(bytes[0] << 8 | bytes[1]));
      pieces.push_back(uint16_t(bytes[2] << 8 | bytes[3]));
      break;
    }
    uint16_t number = 0;
    const auto read = std::from_chars(piece.data(), piece.data() + piece.size(), number, 16);
    // With four digits at most the number fits 16 bits, so read.ec needs no look. A piece that
    // isn't hexadecimal leaves read.ptr short of the end.
    if (piece.empty() || piece.size() > 4 || read.ptr != piece.data() + piece.size()) return {};
    pieces.push_back(number);
    if (colon == text.npos) break;
    text.remove_prefix(colon + 1);
    if (text.starts_with(':')) {
      // A second "::" would leave open how many zeros each stands for.
      if (std::exchange(shortened, true)) return {};
      text.remove_prefix(1);
    } else if (text.empty()) {
      return {};
    }
  }
  const size_t count = front.size() + back.size();
  // "::" must stand for at least one piece. Without this check the copies below could run past the
  // array.
  if (shortened ? count > 7 : count != 8) return {};
  Ipv6 address{};
  std::ranges::copy(front, address.begin());
  // "1::2:3" has 1 in front and 2, 3 at the back, which gives 1:0:0:0:0:0:2:3.
  std::ranges::copy_backward(back, address.end());
  return address;
}

// The longest run of zeros, two at least, becomes "::".
std::string ipv6_text(const Ipv6& address) {
  // Starting at 1 leaves a single zero as it is, and 8 means that there is no run. Of equal runs
  // the first wins.
  size_t from = 8, longest = 1;
  for (size_t i = 0; i < 8; ++i) {
    size_t end = i;
    while (end < 8 && address[end] == 0) ++end;
    if (end - i > longest) {
      from = i;
      longest = end - i;
    }
  }
  std::string text = "[";
  for (size_t i = 0; i < 8; ++i) {
    if (i == from) {
      // A piece before the run has already written one of the two colons.
      text += i == 0 ? "::" : ":";
      i += longest - 1;
      continue;
    }
    char digits[4];
    text.append(digits, std::to_chars(digits, digits + 4, address[i], 16).ptr);
    if (i < 7) text += ':';
  }
  return text + ']';
}

std::optional<std::string> domain_to_ascii(const std::string& domain) {
  const bool ascii = std::ranges::all_of(domain, [](char c) { return uint8_t(c) < 0x80; });
  std::string lower = text::lower(domain);
  if (ascii && !lower.contains("xn--")) return lower;
  UErrorCode error = U_ZERO_ERROR;
  // Nontransitional: "ß" stays a letter of its own and isn't turned into "ss".
  UIDNA* const names = uidna_openUTS46(UIDNA_CHECK_BIDI | UIDNA_CHECK_CONTEXTJ | UIDNA_NONTRANSITIONAL_TO_ASCII |
                                           UIDNA_NONTRANSITIONAL_TO_UNICODE,
                                       &error);
  UIDNAInfo found = UIDNA_INFO_INITIALIZER;
  std::string name(domain.size() * 4 + 64, '\0');
  const int32_t size = uidna_nameToASCII_UTF8(names, domain.data(), int32_t(domain.size()), name.data(),
                                              int32_t(name.size()), &found, &error);
  uidna_close(names);
  // Errors of length and hyphens are let pass. Any other one refuses the name, as does a result
  // too long for the buffer.
  constexpr uint32_t HARMLESS = UIDNA_ERROR_EMPTY_LABEL | UIDNA_ERROR_LABEL_TOO_LONG |
                                UIDNA_ERROR_DOMAIN_NAME_TOO_LONG | UIDNA_ERROR_LEADING_HYPHEN |
                                UIDNA_ERROR_TRAILING_HYPHEN | UIDNA_ERROR_HYPHEN_3_4;
  if (U_FAILURE(error) || size <= 0 || (found.errors & ~HARMLESS)) return {};
  name.resize(size);
  return name;
}

std::optional<std::string> parse_host(std::string_view text, bool is_special) {
  constexpr std::string_view FORBIDDEN = " #/:<>?@[\\]^|";
  if (text.starts_with('[')) {
    if (!text.ends_with(']')) return {};
    const auto address = ipv6(text.substr(1, text.size() - 2));
    if (!address) return {};
    return ipv6_text(*address);
  }
  if (!is_special) {
    if (text.find_first_of(FORBIDDEN) != text.npos || text.contains('\0')) return {};
    return percent_escape(text, IN_OPAQUE);
  }
  auto domain = domain_to_ascii(percent_decode(text));
  if (!domain || domain->empty()) return {};
  // Looks at the name after decoding and mapping, because these may bring forbidden characters in:
  // "a%2Fb" has become "a/b" by now.
  for (const char c : *domain)
    if (uint8_t(c) <= 0x20 || c == 0x7F || c == '%' || FORBIDDEN.contains(c)) return {};
  return ends_in_number(*domain) ? ipv4(*domain) : domain;
}

bool is_dot(std::string_view segment) {
  return segment == "." || text::lower(segment) == "%2e";
}
bool is_double_dot(std::string_view segment) {
  const std::string lower = text::lower(segment);
  return lower == ".." || lower == ".%2e" || lower == "%2e." || lower == "%2e%2e";
}

// Reads what is left of an address into the parts of `url`.
class Parser {
 public:
  // Both are only referred to, so the text and `url` must outlive the parser. The scheme must be
  // set before, since special() decides by it.
  Parser(std::string_view left, Url& url) : left_(left), url_(url) {}

  bool absolute(const Url* base) {
    const bool is_special = special(url_.scheme);
    if (url_.scheme == "file") return file(base && base->scheme == "file" ? base : nullptr);
    // "https:page" with an https base is relative, just as "page" would be.
    if (is_special && base && base->scheme == url_.scheme && !(slash(0) && slash(1))) return relative(*base);
    // Any number of slashes is skipped, so "https:example.com" without such a base still names a
    // host.
    if (is_special) {
      while (slash(0)) left_.remove_prefix(1);
      return authority();
    }
    if (left_.starts_with("//")) {
      left_.remove_prefix(2);
      return authority();
    }
    if (left_.starts_with('/')) return path({});
    // Without a slash, as in "mailto:", the text up to "?" or "#" is one piece and isn't split
    // into segments.
    url_.path = percent_escape(take_until("?#"), IN_OPAQUE);
    return query();
  }

  bool relative(const Url& base) {
    if (base.scheme == "file") return file(&base);
    if (slash(0) && slash(1)) {
      while (slash(0)) left_.remove_prefix(1);
      return authority();
    }
    return below(base);
  }

 private:
  bool slash(size_t place) const {
    return place < left_.size() && (left_[place] == '/' || (left_[place] == '\\' && special(url_.scheme)));
  }

  std::string_view take_until(std::string_view ends) {
    const std::string_view part = left_.substr(0, left_.find_first_of(ends));
    left_.remove_prefix(part.size());
    return part;
  }

  // An address on the same host as the base: with a whole path, or one relative to the folder of the base.
  bool below(const Url& base) {
    url_.username = base.username;
    url_.password = base.password;
    url_.host = base.host;
    url_.port = base.port;
    if (slash(0)) return path({});
    if (left_.empty() || left_[0] == '?' || left_[0] == '#') {
      url_.path = base.path;
      // An empty address or a fragment alone keeps the query of the base; "?x" replaces it.
      if (!left_.starts_with('?')) url_.query = base.query;
      return query();
    }
    // "/folder/page" gives "/folder/". Without a slash, npos + 1 wraps to 0 and the folder is
    // empty.
    return path(base.path.substr(0, base.path.rfind('/') + 1));
  }

  bool file(const Url* base) {
    if (slash(0) && slash(1)) {
      left_.remove_prefix(2);
      const std::string_view host = take_until("/\\?#");
      url_.host = "";
      if (!host.empty()) {
        url_.host = parse_host(host, true);
        if (!url_.host) return false;
        if (url_.host == "localhost") url_.host = "";
      }
      return path({});
    }
    if (base) return below(*base);
    url_.host = "";
    return path({});
  }

  bool authority() {
    std::string_view all = take_until(special(url_.scheme) ? "/\\?#" : "/?#");
    // The last "@" ends the user part; earlier ones belong to the name or password and are
    // escaped. The first ":" separates these two.
    const size_t at = all.rfind('@');
    if (at != all.npos) {
      const std::string_view user = all.substr(0, at);
      const size_t colon = user.find(':');
      url_.username = percent_escape(user.substr(0, colon), IN_USERINFO);
      if (colon != user.npos) url_.password = percent_escape(user.substr(colon + 1), IN_USERINFO);
      all.remove_prefix(at + 1);
      if (all.empty()) return false;
    }
    // Skips the colons within "[::1]". If "]" is absent, no port is looked for and parse_host()
    // refuses the host.
    const size_t colon = all.find(':', all.starts_with('[') ? std::min(all.find(']'), all.size()) : 0);
    const std::string_view host = all.substr(0, colon);
    if (host.empty() && (special(url_.scheme) || colon != all.npos)) return false;
    url_.host = parse_host(host, special(url_.scheme));
    if (!url_.host) return false;
    return (colon == all.npos || port(all.substr(colon + 1))) && path({});
  }

  bool port(std::string_view digits) {
    if (digits.empty()) return true;
    uint16_t number = 0;
    const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (read.ec != std::errc{} || read.ptr != digits.data() + digits.size()) return false;
    const auto* scheme = special(url_.scheme);
    // The scheme's own port is dropped, so an https address with port 443 equals the one without
    // it.
    if (!scheme || scheme->port != number) url_.port = number;
    return true;
  }

  // `folder` ends in "/", or is empty.
  bool path(std::string folder) {
    const bool is_special = special(url_.scheme);
    const std::string_view all = take_until("?#");
    if (all.empty() && folder.empty() && !is_special) return query();
    std::vector<std::string> segments;
    for (std::string_view before = folder; before.size() > 1;) {
      before.remove_prefix(1);
      segments.emplace_back(before.substr(0, before.find('/')));
      before.remove_prefix(segments.back().size());
    }
    std::string_view rest = all;
    if (!rest.empty() && (rest[0] == '/' || (is_special && rest[0] == '\\'))) rest.remove_prefix(1);
    for (bool more = true; more;) {
      const size_t end = rest.find_first_of(is_special ? "/\\" : "/");
      more = end != rest.npos;
      const std::string_view segment = rest.substr(0, end);
      if (more) rest.remove_prefix(end + 1);
      // At the root ".." has nothing to remove. As the last segment it leaves an empty one, so the
      // path ends in a slash: from the folder "/a/b/" it leads to "/a/".
      if (is_double_dot(segment)) {
        if (!segments.empty()) segments.pop_back();
        if (!more) segments.emplace_back();
      } else if (is_dot(segment)) {
        if (!more) segments.emplace_back();
      } else {
        segments.push_back(percent_escape(segment, IN_PATH));
      }
    }
    url_.path.clear();
    for (const std::string& segment : segments) url_.path += '/' + segment;
    return query();
  }

  bool query() {
    if (left_.starts_with('?')) {
      left_.remove_prefix(1);
      // A lone "?" gives an empty query, which isn't the same as none: to_string() writes it back.
      url_.query = percent_escape(take_until("#"), special(url_.scheme) ? IN_SPECIAL_QUERY : IN_QUERY);
    }
    if (left_.starts_with('#')) url_.fragment = percent_escape(left_.substr(1), IN_FRAGMENT);
    return true;
  }

  std::string_view left_;
  Url& url_;
};

std::string cleaned(std::string_view address) {
  while (!address.empty() && uint8_t(address.front()) <= ' ') address.remove_prefix(1);
  while (!address.empty() && uint8_t(address.back()) <= ' ') address.remove_suffix(1);
  std::string clean(address);
  // Line breaks and tabs go even from the middle, and before the scheme is looked for: "ht\ntps:"
  // reads as "https:".
  std::erase_if(clean, [](char c) { return c == '\t' || c == '\n' || c == '\r'; });
  return clean;
}

// Empty: the address has no scheme.
std::string_view scheme_of(std::string_view address) {
  const auto is_part = [](char c) { return is_letter(c) || is_digit(c) || c == '+' || c == '-' || c == '.'; };
  const size_t colon = address.find(':');
  // "a/b:c" has no scheme, as "/" can't be in one, but "localhost:80" has the scheme "localhost".
  if (colon == address.npos || colon == 0 || !is_letter(address[0])) return {};
  const std::string_view scheme = address.substr(0, colon);
  return std::ranges::all_of(scheme, is_part) ? scheme : std::string_view();
}

}

std::optional<Url> parse_url(std::string_view address, const Url* base) {
  const std::string clean = cleaned(address);
  Url url;
  if (const std::string_view scheme = scheme_of(clean); !scheme.empty()) {
    url.scheme = text::lower(scheme);
    if (!Parser(std::string_view(clean).substr(scheme.size() + 1), url).absolute(base)) return {};
    return url;
  }
  // A base with neither a host nor a path from the root, such as "mailto:", has no folder to start
  // from; only a fragment can be put on it.
  if (!base || (!base->host && !base->path.starts_with('/') && !clean.starts_with('#'))) return {};
  url.scheme = base->scheme;
  if (!Parser(clean, url).relative(*base)) return {};
  return url;
}

std::string to_string(const Url& url) {
  std::string text = url.scheme + ':';
  if (url.host) {
    text += "//" + url.username;
    if (!url.password.empty()) text += ':' + url.password;
    if (!url.username.empty() || !url.password.empty()) text += '@';
    text += *url.host;
    if (url.port) text += ':' + std::to_string(*url.port);
  } else if (url.path.starts_with("//")) {
    // Without "/." the path "//x" would be read back as the host "x". path() drops the dot again.
    text += "/.";
  }
  text += url.path;
  if (url.query) text += '?' + *url.query;
  if (url.fragment) text += '#' + *url.fragment;
  return text;
}

std::string origin(const Url& url) {
  std::string text = url.scheme + "://" + url.host.value_or("");
  if (url.port) text += ':' + std::to_string(*url.port);
  return text;
}

bool is_loopback(std::string_view host) {
  // Expects the host as parse_url() writes it, in lower case and with four decimal numbers for
  // IPv4. ends_in_number() keeps out names such as "127.example.com".
  return host == "localhost" || host.ends_with(".localhost") || host == "[::1]" ||
         (host.starts_with("127.") && ends_in_number(host));
}

}
