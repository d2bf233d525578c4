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

constexpr json::Fields streamer_fields{
    field<&StreamerMode::streamer_mode>("streamer_mode"),
    field<&StreamerMode::streamer_hide_personal>("streamer_hide_personal"),
    field<&StreamerMode::streamer_hide_invites>("streamer_hide_invites"),
    field<&StreamerMode::streamer_no_sounds>("streamer_no_sounds"),
    field<&StreamerMode::streamer_no_notifications>("streamer_no_notifications"),
};

}

bool read(json::Reader& reader, Privacy& privacy) {
  return privacy_fields.read(reader, privacy, "Privacy");
}

void write(json::Writer& writer, const Privacy& privacy) {
  privacy_fields.write(writer, privacy);
}

bool read(json::Reader& reader, StreamerMode& mode) {
  return streamer_fields.read(reader, mode, "StreamerMode");
}

void write(json::Writer& writer, const StreamerMode& mode) {
  streamer_fields.write(writer, mode);
}

}
