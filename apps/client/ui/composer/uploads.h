#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "app/app.h"
#include "discord/model/file_upload.h"
#include "discord/model/snowflake.h"

namespace toolkit {
class Ui;
struct FileInput;
}

// Files that will be sent with the next message of a channel.
namespace ui::composer {

using discord::model::FileUpload, discord::model::Snowflake;

// At most 10 per channel. One toast says if some couldn't be added.
void attach(App&, Snowflake channel, std::vector<FileUpload>);
void attach_files(App&, Snowflake channel, std::span<const std::filesystem::path>);
void choose_files(App&, Snowflake channel);                                 // opens the desktop's file dialog
void attach(App&, Snowflake channel, std::span<const toolkit::FileInput>);  // pasted or dropped
void attach(App&, std::vector<FileUpload>& held, std::span<const toolkit::FileInput>);  // to a message still to be sent
FileUpload upload_of(const toolkit::FileInput&);

std::vector<FileUpload> waiting_uploads(App&, Snowflake channel);
std::vector<FileUpload> take_uploads(App&, Snowflake channel);  // removes them from the draft
bool has_uploads(App&, Snowflake channel);
void draw_uploads(App&, toolkit::Ui&, Snowflake channel);  // a row of cards; nothing if there are no files

}
