#include "discord/model/modal_form.h"

#include <algorithm>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "discord/model/lenient.h"
#include "discord/model/type_numbers.h"

namespace discord::model {
namespace {

using json::Value;

constexpr uint32_t LONGEST_TEXT = 4000, MOST_FILES = 10;

struct FileCategory {
  const char *name, *extensions;
};
constexpr FileCategory FILE_CATEGORIES[] = {
    {"image", "png gif jpg jpeg jfif webp avif"},
    {"video", "mp4 mov qt webm"},
    {"audio", "mp3 m4a wav ogg opus flac"},
};

TextInput text_input(const Component& component, bool in_label) {
  return {.value = component.value,
          .min_length = component.min_length.value_or(0),
          .max_length = std::clamp(component.max_length.value_or(LONGEST_TEXT), 1u, LONGEST_TEXT),
          .multiline = component.style == text_input_style::PARAGRAPH,
          .in_label = in_label};
}

SelectInput select_input(const Component& component) {
  SelectInput select{.options = component.options,
                     .min_values = component.min_values.value_or(1),
                     .max_values = std::max(component.max_values.value_or(1), 1u)};
  for (const SelectOption& option : select.options)
    if (option.is_default) select.selected.push_back(option.value);
  return select;
}

UploadInput upload_input(const Component& component, std::span<const Value> file_types) {
  UploadInput upload{.max_files = std::clamp(component.max_values.value_or(1), 1u, MOST_FILES)};
  upload.min_files = std::min<size_t>(component.min_values.value_or(1), upload.max_files);
  std::vector<std::string> endings;
  for (const Value& type : file_types) {
    if (!type.text().starts_with('.')) continue;
    endings.emplace_back(type.text());
    upload.allowed_exts.push_back(text::lower(type.text().substr(1)));
  }
  for (const auto& [name, extensions] : FILE_CATEGORIES) {
    if (std::ranges::find(file_types, Value(name)) == file_types.end()) continue;
    upload.type_names.emplace_back(name);
    for (const std::string_view extension : text::words(extensions)) upload.allowed_exts.emplace_back(extension);
  }
  std::ranges::sort(endings);
  upload.type_names.insert(upload.type_names.end(), endings.begin(), endings.end());
  return upload;
}

// `parent` is a label or an action row; a row holds only text inputs.
void add_input(ModalForm& form, const Component& parent, const Value& record) {
  const Component component = taken<Component>(record).value_or(Component());
  const bool in_label = parent.type == component_type::LABEL;
  ModalField field{.id = taken<uint64_t>(record["id"]),
                   .custom_id = component.custom_id,
                   .label = in_label ? parent.label : component.label,
                   .description = parent.description,
                   .placeholder = component.placeholder,
                   .required = component.required.value_or(false)};
  if (component.type == component_type::TEXT_INPUT)
    field.input = text_input(component, in_label);
  else if (in_label && component.type == component_type::STRING_SELECT)
    field.input = select_input(component);
  else if (in_label && component.type == component_type::FILE_UPLOAD)
    field.input = upload_input(component, record["file_types"].items());
  else {
    form.is_readable = false;
    return;
  }
  form.fields.push_back(std::move(field));
}

void add_fields(ModalForm& form, const Value& record) {
  const Component component = taken<Component>(record).value_or(Component());
  switch (component.type) {
  case component_type::TEXT_DISPLAY:
    return void(form.fields.push_back({.input = TextDisplay{component.content}}));
  case component_type::LABEL:
    return add_input(form, component, record["component"]);
  case component_type::ACTION_ROW:
    for (const Value& child : record["components"].items()) add_input(form, component, child);
    return;
  default:
    form.is_readable = false;
  }
}

}

bool is_valid(const ModalField& field) {
  const auto is_enough = [&](size_t count, size_t least) { return count == 0 ? !field.required : count >= least; };
  if (const auto* text = std::get_if<TextInput>(&field.input))
    return is_enough(text::length(text->value), text->min_length);
  if (const auto* select = std::get_if<SelectInput>(&field.input))
    return is_enough(select->selected.size(), select->min_values);
  if (const auto* upload = std::get_if<UploadInput>(&field.input))
    return is_enough(upload->files.size(), upload->min_files);
  return true;
}

bool accepts(const UploadInput& upload, const FileUpload& file) {
  const std::string name = text::lower(file.name);
  return upload.allowed_exts.empty() ||
         std::ranges::any_of(upload.allowed_exts, [&](const std::string& ext) { return name.ends_with("." + ext); });
}

std::vector<FileUpload> files_of(const ModalForm& form) {
  std::vector<FileUpload> files;
  for (const ModalField& field : form.fields)
    if (const auto* upload = std::get_if<UploadInput>(&field.input))
      files.insert(files.end(), upload->files.begin(), upload->files.end());
  return files;
}

std::optional<ModalForm> modal_form_from(const Value& dispatch) {
  const Value& application = dispatch["application"];
  const auto channel = id_from(dispatch["channel_id"]), application_id = id_from(application["id"]);
  if (!channel || !application_id) return {};
  ModalForm form{.id = std::string(dispatch["id"].text()),
                 .custom_id = std::string(dispatch["custom_id"].text()),
                 .title = std::string(dispatch["title"].text()),
                 .application = {.id = *application_id,
                                 .name = std::string(application["name"].text()),
                                 .icon = std::string(application["icon"].text())},
                 .channel = *channel};
  for (const Value& record : dispatch["components"].items()) add_fields(form, record);
  return form;
}

}
