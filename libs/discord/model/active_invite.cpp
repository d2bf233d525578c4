#include "discord/model/active_invite.h"

#include "base/json/record.h"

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

const json::Table ActiveInvite::Target::table = json::table<target_fields>;
const json::Table ActiveInvite::table = json::table<invite_fields>;

}
