/*
 * Builds the JSON for a modal dialog with a required text, an optional link and an optional
 * picture upload. A helper wraps each input in a label component, and the builder puts the three
 * wrapped inputs into one value with the channel and the bot as its application. Nothing is sent
 * here: send_message_task dispatches the result.
 */
#include "demo/form.h"

#include "discord/model/type_numbers.h"

namespace demo {
namespace {

using json::list, json::object, json::Value;

// Takes the input by value and moves it into the label, which becomes its only parent.
Value labelled(int id, std::string_view label, Value input) {
  return object({{"type", component_type::LABEL}, {"id", id}, {"label", label}, {"component", std::move(input)}});
}

}

// The ids 1 to 6 come in pairs, so none repeats within the form: each label has an odd id and the
// input inside it the next even one, such as 3 for "Link" and 4 for its text input.
Value build_confession_form(Snowflake channel) {
  Value link = labelled(3, "Link",
                        object({{"type", component_type::TEXT_INPUT},
                                {"id", 4},
                                {"custom_id", "url"},
                                {"style", text_input_style::ONE_LINE}}));
  // Only this label has a description, so it is set here instead of being a parameter of the
  // helper.
  link.set("description", "Optional.");
  return object({{"id", "1"},
                 {"custom_id", "confession"},
                 {"title", "Confession"},
                 {"channel_id", channel},
                 {"application", object({{"id", BOT}, {"name", "Plindor Bot"}, {"icon", nullptr}})},
                 {"components", list({labelled(1, "Your confession",
                                               object({{"type", component_type::TEXT_INPUT},
                                                       {"id", 2},
                                                       {"custom_id", "text"},
                                                       {"style", text_input_style::PARAGRAPH},
                                                       {"required", true},
                                                       {"max_length", 2000}})),
                                      link,
                                      labelled(5, "Pictures",
                                               object({{"type", component_type::FILE_UPLOAD},
                                                       {"id", 6},
                                                       {"custom_id", "pictures"},
                                                       {"min_values", 0},
                                                       {"max_values", 3},
                                                       {"required", false},
                                                       {"file_types", list({"image"})}}))})}});
}

}
