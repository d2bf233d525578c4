#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "discord/model/modal_form.h"
#include "ui/widgets/names.h"

// The field of an application's form that takes files.
namespace ui::interactions {

std::string types_text(const UploadInput&);  // "image, video, or .pdf"; empty: any
std::string upload_hint(const UploadInput&, uint64_t limit_mib);

// Adds all of the files or none. Returns why they were refused; empty: they weren't.
std::string add_upload_files(UploadInput&, const std::vector<FileUpload>&);

struct UploadField {
  UploadInput& input;
  std::string& error;
  Id id;
  uint64_t limit_mib = 0;
  bool enabled = true;
  bool is_dragged_over = false;
};
bool draw_upload_field(Ui&, const UploadField&);  // true: the user wants to browse

}
