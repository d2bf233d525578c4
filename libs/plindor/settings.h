#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "discord/model/snowflake.h"

namespace plindor {

using discord::model::Snowflake;

using SettingValue = std::variant<bool, double, std::string>;  // a Select's value is that of the chosen option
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

// The file may have been edited by hand, so a stored value can have another type than the schema says.
struct PluginSettings {
  std::span<const SettingDef> schema;
  SettingValues values;

  SettingValue get(std::string_view key) const;  // the stored value, or the default, or false
  std::string get_text(std::string_view key) const;
  bool is_on(std::string_view key) const;                   // only if the value is `true`
  bool lists_id(std::string_view key, Snowflake id) const;  // in a text of ids, separated by commas or white space
  void set(std::string_view key, SettingValue);
};

}
