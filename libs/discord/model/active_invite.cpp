#include "discord/model/active_invite.h"

#include "discord/model/lenient.h"

namespace discord::model {
namespace {

constexpr json::Fields target_fields{json::field<&ActiveInvite::Target::id>("id"),
                                     json::nullable<&ActiveInvite::Target::name>("name")};

constexpr json::Fields invite_fields{
    json::field<&ActiveInvite::code>("code"),         json::field<&ActiveInvite::inviter>("inviter"),
    json::field<&ActiveInvite::channel>("channel"),   json::field<&ActiveInvite::uses>("uses"),
    json::field<&ActiveInvite::max_uses>("max_uses"), json::nullable<&ActiveInvite::expires_at>("expires_at"),
};

}

bool read(json::Reader& reader, ActiveInvite::Target& target) {
  return target_fields.read(reader, target, "InviteTarget");
}

bool read(json::Reader& reader, ActiveInvite& invite) {
  take_fields(invite_fields, reader, invite);
  return !reader.failed();
}

}
