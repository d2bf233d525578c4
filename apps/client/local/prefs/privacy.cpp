/*
 * Binds the privacy settings and the streamer mode to JSON keys, as two records with a table each.
 */
#include "local/prefs/privacy.h"

#include "base/json/record.h"

namespace prefs {
namespace {

using json::field;

constexpr json::Fields privacy_fields{
    field<&Privacy::share_talverno>("share_talverno"),
    field<&Privacy::trusted_domains>("trusted_domains"),
    field<&Privacy::trusted_strangers>("trusted_strangers"),
};

// The mode and its details are stored separately, so switching the mode off keeps the choices for
// the next time. Readers must combine them, as Applied::hides_invites does.
constexpr json::Fields streamer_fields{
    field<&StreamerMode::streamer_mode>("streamer_mode"),
    field<&StreamerMode::streamer_hide_personal>("streamer_hide_personal"),
    field<&StreamerMode::streamer_hide_invites>("streamer_hide_invites"),
    field<&StreamerMode::streamer_no_sounds>("streamer_no_sounds"),
    field<&StreamerMode::streamer_no_notifications>("streamer_no_notifications"),
};

}

const json::Table Privacy::table = json::table<privacy_fields>;
const json::Table StreamerMode::table = json::table<streamer_fields>;

}
