#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

struct ssl_ctx_st;

namespace net::testing {

// The identity with which a server answers encrypted connections as one of these hosts. Its certificate is written into
// the file, for clients that are to trust it.
std::shared_ptr<ssl_ctx_st> identity_of(std::span<const std::string_view> hosts, const std::string& certificate_file);

}
