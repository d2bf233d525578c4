#include "discord/model/account.h"

#include "base/json/record.h"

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

const json::Table AccountDetails::table = json::table<details_fields>;
const json::Table DeviceInfo::table = json::table<device_fields>;
const json::Table DeviceSession::table = json::table<session_fields>;
const json::Table DeviceSessions::table = json::table<sessions_fields>;
const json::Table AuthorisedApplication::table = json::table<application_fields>;
const json::Table Authorisation::table = json::table<authorisation_fields>;

}
