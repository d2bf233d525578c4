#include "discord/model/account.h"

#include "discord/model/lenient.h"

namespace discord::model {
namespace {

using json::field;

constexpr json::Fields details_fields{field<&AccountDetails::email>("email"), field<&AccountDetails::phone>("phone"),
                                      field<&AccountDetails::mfa_enabled>("mfa_enabled")};
constexpr json::Fields device_fields{field<&DeviceInfo::os>("os"), field<&DeviceInfo::platform>("platform"),
                                     field<&DeviceInfo::location>("location")};
constexpr json::Fields session_fields{field<&DeviceSession::id_hash>("id_hash"),
                                      field<&DeviceSession::approx_last_used_time>("approx_last_used_time"),
                                      field<&DeviceSession::client_info>("client_info")};
constexpr json::Fields sessions_fields{field<&DeviceSessions::user_sessions>("user_sessions")};
constexpr json::Fields application_fields{field<&AuthorisedApplication::name>("name"),
                                          field<&AuthorisedApplication::description>("description")};
constexpr json::Fields authorisation_fields{field<&Authorisation::id>("id"),
                                            field<&Authorisation::application>("application"),
                                            field<&Authorisation::scopes>("scopes")};

}

bool read(json::Reader& reader, AccountDetails& details) {
  take_fields(details_fields, reader, details);
  return !reader.failed();
}

bool read(json::Reader& reader, DeviceInfo& device) {
  take_fields(device_fields, reader, device);
  return !reader.failed();
}

bool read(json::Reader& reader, DeviceSession& session) {
  take_fields(session_fields, reader, session);
  return !reader.failed();
}

bool read(json::Reader& reader, DeviceSessions& sessions) {
  take_fields(sessions_fields, reader, sessions);
  return !reader.failed();
}

bool read(json::Reader& reader, AuthorisedApplication& application) {
  take_fields(application_fields, reader, application);
  return !reader.failed();
}

bool read(json::Reader& reader, Authorisation& authorisation) {
  take_fields(authorisation_fields, reader, authorisation);
  return !reader.failed();
}

}
