/*
 * Ties a template's JSON keys to its members by a table, and builds the link under which the
 * template is found.
 */
#include "discord/model/server_template.h"

#include "base/json/record.h"
#include "discord/addresses.h"
#include "discord/api/server.h"

namespace discord::model {
namespace {

constexpr json::Fields template_fields{
    json::field<&ServerTemplate::code>("code"),
    json::field<&ServerTemplate::name>("name"),
    json::nullable<&ServerTemplate::description>("description"),
    json::field<&ServerTemplate::usage_count>("usage_count"),
    json::field<&ServerTemplate::updated_at>("updated_at"),
    json::field<&ServerTemplate::is_dirty>("is_dirty"),
};

}

std::string template_link(const ServerTemplate& copy) {
  const std::string server = server::base_url();
  // On the service's own site the link starts with the fixed address for templates. On another
  // server with base address S, code "abc" gives S/template/abc.
  return (server == addresses::WEB ? std::string(addresses::TEMPLATES) : server + "/template") + "/" + copy.code;
}

const json::Table ServerTemplate::table = json::table<template_fields>;

}
