#include "media/fairness/owner.h"

#include <functional>
#include <utility>

#include "discord/addresses.h"

namespace media {
namespace {

Owner poster = Owner::Me;  // Me: it isn't known who posted what is being drawn

// "https://cdn…/avatars/12/picture.png" up to the id, "https://host.org/…" up to the host.
std::string_view owning_part(std::string_view address) {
  constexpr int TO_HOST = 3, TO_ID = 5;  // slashes
  int slashes = address.starts_with(discord::addresses::MEDIA) ? TO_ID : TO_HOST;
  for (size_t at = 0; at < address.size(); ++at)
    if (address[at] == '/' && --slashes == 0) return address.substr(0, at);
  return address;
}

}

Owner owner_of(discord::model::Snowflake person) {
  return Owner(person.value);
}

Owner owner_of(std::string_view address) {
  return poster != Owner::Me ? poster : Owner(std::hash<std::string_view>()(owning_part(address)));
}

PostedBy::PostedBy(discord::model::Snowflake person) : before_(std::exchange(poster, owner_of(person))) {}

PostedBy::~PostedBy() {
  poster = before_;
}

}
