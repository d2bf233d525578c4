#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "discord/model/application.h"
#include "discord/model/component.h"
#include "discord/model/file_upload.h"

// A form that an application has opened, with what the user has filled in so far.
namespace discord::model {

struct TextInput {
  std::string value;
  size_t min_length = 0, max_length = 4000;  // in characters
  bool multiline = false;
  bool in_label = true;  // false: in an action row; the answer must have the same form
};

struct SelectInput {
  std::vector<SelectOption> options;
  std::vector<std::string> selected;
  size_t min_values = 1, max_values = 1;
};

struct UploadInput {
  std::vector<std::string> allowed_exts;  // in lower case, without the dot; none: any file
  std::vector<std::string> type_names;    // the kinds of file as people read them: "image", ".PDF"
  std::vector<FileUpload> files;
  size_t min_files = 1, max_files = 1;
};

struct TextDisplay {
  std::string content;
};

struct ModalField {
  std::optional<uint64_t> id;
  std::string custom_id, label, description, placeholder;
  bool required = false;
  std::variant<TextInput, SelectInput, UploadInput, TextDisplay> input;
};

struct ModalForm {
  std::string id, custom_id, title;
  AppInfo application;
  Snowflake channel;
  std::vector<ModalField> fields;
  bool is_readable = true;  // false: it has further fields, which this client can't show
};

bool is_valid(const ModalField&);  // may be submitted as it is
bool accepts(const UploadInput&, const FileUpload&);
std::vector<FileUpload> files_of(const ModalForm&);  // of all fields, in their order

// From INTERACTION_MODAL_CREATE. None: it names no channel or no application.
std::optional<ModalForm> modal_form_from(const json::Value&);

}
