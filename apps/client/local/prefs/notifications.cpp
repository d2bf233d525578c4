/*
 * Binds the notification settings and the user's own mute and deafen state to JSON keys, as two
 * records with a table each.
 */
#include "local/prefs/notifications.h"

#include "base/json/record.h"

namespace prefs {
namespace {

using json::field;

constexpr json::Fields notification_fields{
    field<&Notifications::desktop_notifications>("desktop_notifications"),
    field<&Notifications::unread_badge>("unread_badge"),
    field<&Notifications::minimize_to_tray>("minimize_to_tray"),
    field<&Notifications::sound_message>("sound_message"),
    field<&Notifications::sound_current_channel>("sound_current_channel"),
    field<&Notifications::sound_ring>("sound_ring"),
    field<&Notifications::sounds_off>("sounds_off"),
    field<&Notifications::muted_cues>("muted_cues"),
};

// These keys lie beside those of the other records in prefs.json, so no two records may use the
// same key for different things.
constexpr json::Fields self_voice_fields{
    field<&SelfVoice::self_mute>("self_mute"),
    field<&SelfVoice::self_deaf>("self_deaf"),
};

}

const json::Table Notifications::table = json::table<notification_fields>;
const json::Table SelfVoice::table = json::table<self_voice_fields>;

}
