/*
 * Decides which parameters of a link are dropped. collect_rules turns the built-in table and the
 * user's lines into one flat list, and keep_pair tests a single "name=value" against it with the
 * help of host_matches. The rules hold only views, so the custom text must outlive the list.
 */
#include "plindor/plugins/tracking_rules.h"

#include <algorithm>

#include "base/text/characters.h"
#include "base/text/encodings.h"
#include "base/text/strings.h"

namespace plindor::plugins {
namespace {

struct Site {
  std::string_view domain, names;
};

constexpr Site BUILTIN_RULES[] = {
    {"*", "utm_* fbclid gclid gclsrc dclid gbraid wbraid msclkid yclid mc_cid mc_eid _openstat igshid igsh mkt_tok trk "
          "trkCampaign sc_campaign _hsenc _hsmi __hssc __hstc __hsfp hsCtaTracking oly_anon_id oly_enc_id vero_id "
          "vero_conv wickedid rb_clickid s_cid _ga _gl ga_* ttclid twclid li_fat_id srsltid _branch_match_id "
          "_branch_referrer"},
    {"youtube.com", "si feature pp"},
    {"youtu.be", "si"},
    {"open.spotify.com", "si context"},
    {"twitter.com", "s t ref_src ref_url"},
    {"x.com", "s t ref_src ref_url"},
    {"reddit.com", "share_id rdt ref_source"},
    {SHOP_SITE, "pd_rd_* pf_rd_* ref ref_ _encoding psc content-id crid sprefix dib dib_tag qid sr th linkCode"},
    {"aliexpress.com", "spm scm algo_* aff_*"},
    {"google.*", "ved ei sca_esv sxsrf gs_lcrp sourceid aqs uact oq"},
    {"tiktok.com", "_r _t is_from_webapp sender_device tt_medium tt_content"},
    {"facebook.com", "mibextid rdid sfnsn"},
    {"linkedin.com", "trackingId refId lipi rcm"},
    {"nytimes.com", "smid smtyp"},
};

TrackingRule rule(std::string_view name, std::string_view domain) {
  const bool is_prefix = name.ends_with('*');
  // The bool counts as 0 or 1, which cuts off the star: "utm_*" becomes the prefix "utm_".
  return {name.substr(0, name.size() - is_prefix), domain, is_prefix};
}

}

std::vector<TrackingRule> collect_rules(std::string_view custom_lines) {
  std::vector<TrackingRule> rules;
  for (const Site& site : BUILTIN_RULES)
    for (const std::string_view name : text::words(site.names)) rules.push_back(rule(name, site.domain));
  for (std::string_view line : text::split(custom_lines, '\n')) {
    line = text::trim(line);
    if (line.empty() || line.starts_with("//")) continue;
    const size_t at = line.find('@');
    // Without "@" the rule applies to all hosts, and the name is the whole line, since substr
    // accepts npos as a length.
    rules.push_back(rule(line.substr(0, at), at == line.npos ? "*" : text::trim(line.substr(at + 1))));
  }
  return rules;
}

// Only the domain is lowered here, so the host must already be in lower case. A leading "*." is
// dropped because a plain domain covers its subdomains anyway.
bool host_matches(std::string_view host, std::string_view domain) {
  while (domain.starts_with("*.")) domain.remove_prefix(2);
  if (domain == "*") return true;
  // A dot before both keeps a name from matching the end of a longer one.
  const std::string dotted_host = "." + std::string(host), dotted = "." + text::lower(domain);
  if (dotted.ends_with(".*")) return dotted_host.contains(dotted.substr(0, dotted.size() - 1));
  return dotted_host.ends_with(dotted);
}

bool keep_pair(const std::vector<TrackingRule>& rules, std::string_view host, std::string_view name_and_value) {
  // Decoded before comparing, so that "utm%5Fsource=x" is recognised as "utm_source". A pair
  // without "=" is all name.
  const std::string name = text::form_decode(name_and_value.substr(0, name_and_value.find('=')));
  return std::ranges::none_of(rules, [&](const TrackingRule& rule) {
    // The name is compared first, so the host, which costs new strings, is examined only for rules
    // whose name fits.
    return (rule.is_prefix ? name.starts_with(rule.name) : name == rule.name) && host_matches(host, rule.domain);
  });
}

}
