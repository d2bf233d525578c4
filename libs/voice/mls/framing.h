#pragma once

#include <string>
#include <string_view>

#include "voice/mls/messages.h"

// What makes a public message authentic (RFC 9420, 6.1 and 6.2). The context matters only if the sender is a member.
namespace voice::mls {

class SigningKey;

PublicMessage sign(FramedContent, const SigningKey&, const GroupContext&);  // without its tags
bool is_signed_by(const PublicMessage&, std::string_view signature_key, const GroupContext&);
std::string membership_tag(const PublicMessage&, const Secret& membership_key, const GroupContext&);
std::string proposal_reference(const PublicMessage&);

}
