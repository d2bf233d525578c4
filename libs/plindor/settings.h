#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "discord/model/snowflake.h"

namespace plindor {

using discord::model::Snowflake;

using SettingValue = std::variant<bool, double, std::string>;  // a select's value is the text of its option's `value`
using SettingValues = std::map<std::string, SettingValue, std::less<>>;

// One row of a plug-in's settings. Its texts are English; the page translates them.
struct SettingDef {
  struct Bool {
    bool usual = false;
  };
  struct Text {  // empty until the user writes something
    const char* placeholder = "";
    bool multiline = false;
  };
  struct Number {
    double usual = 0, min = 0, max = 0;
  };
  struct Option {
    std::string_view value;
    const char* label = "";
  };
  struct Select {
    std::span<const Option> options;  // the first is the default
  };

  std::string_view key;
  const char *label = "", *description = "";
  std::variant<Bool, Text, Number, Select> kind;

  SettingValue default_value() const;
};

// The file may be edited by hand, so a stored value can be of any form, whatever the schema says.
struct PluginSettings {
  std::span<const SettingDef> schema;
  SettingValues values;

  SettingValue get(std::string_view key) const;  // as stored, else the default, else false
  std::string get_text(std::string_view key) const;
  bool is_on(std::string_view key) const;                   // only a stored or default `true` is
  bool lists_id(std::string_view key, Snowflake id) const;  // a text of ids between commas and white space
  void set(std::string_view key, SettingValue);
};

}
