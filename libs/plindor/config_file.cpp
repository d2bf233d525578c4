#include "plindor/config_file.h"

#include "base/json/salvage.h"
#include "base/json/value.h"
#include "base/json/writer.h"

namespace plindor {
namespace {

// A record is an object, or a list of its fields in their order.
const json::Value& field(const json::Value& record, std::string_view key, size_t place) {
  return place < record.items().size() ? record.items()[place] : record[key];
}

PluginConfig read_plugin(const json::Value& record) {
  PluginConfig plugin;
  if (const auto& enabled = field(record, "enabled", 0); enabled.kind() == json::Kind::Bool)
    plugin.enabled = enabled.boolean();
  for (const auto& [key, value] : field(record, "settings", 1).members()) {
    if (value.kind() == json::Kind::Bool) plugin.settings.emplace(key, value.boolean());
    if (value.kind() == json::Kind::Number) plugin.settings.emplace(key, *value.number());
    if (value.kind() == json::Kind::Text) plugin.settings.emplace(key, std::string(value.text()));
  }
  return plugin;
}

ThemeConfig read_theme(const json::Value& record) {
  ThemeConfig theme{.quick_css = std::string(field(record, "quick_css", 1).text()),
                    .base = std::string(field(record, "base", 2).text())};
  if (const auto& source = field(record, "source", 0); source.kind() == json::Kind::Text) theme.source = source.text();
  return theme;
}

void write_member(json::Writer& writer, std::string_view key, const auto& value) {
  writer.key(key);
  json::write(writer, value);
}

void write_plugin(json::Writer& writer, const PluginConfig& plugin) {
  writer.begin_object();
  write_member(writer, "enabled", plugin.enabled);
  writer.key("settings");
  writer.begin_object();
  for (const auto& [key, value] : plugin.settings)
    std::visit([&](const auto& held) { write_member(writer, key, held); }, value);
  writer.end_object();
  writer.end_object();
}

}

ConfigFile read_config(std::string_view text) {
  const json::Value file = json::salvage(text);
  ConfigFile config{.theme = read_theme(field(file, "theme", 1))};
  for (const auto& [id, record] : field(file, "plugins", 0).members()) config.plugins.emplace(id, read_plugin(record));
  return config;
}

std::string config_text(const ConfigFile& config) {
  json::Writer writer(json::Layout::Pretty);
  writer.begin_object();
  writer.key("plugins");
  writer.begin_object();
  for (const auto& [id, plugin] : config.plugins) {
    writer.key(id);
    write_plugin(writer, plugin);
  }
  writer.end_object();
  writer.key("theme");
  writer.begin_object();
  write_member(writer, "source", config.theme.source);
  write_member(writer, "quick_css", config.theme.quick_css);
  write_member(writer, "base", config.theme.base);
  writer.end_object();
  writer.end_object();
  return writer.take();
}

}
