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

// Files that go with the next message of a channel.
namespace ui::composer {

using discord::model::FileUpload, discord::model::Snowflake;

// At most 10 a channel; what can't be added is told by one toast.
void attach(App&, Snowflake channel, std::vector<FileUpload>);
void attach_files(App&, Snowflake channel, std::span<const std::filesystem::path>);
void choose_files(App&, Snowflake channel);                                 // the desktop's dialog asks which
void attach(App&, Snowflake channel, std::span<const toolkit::FileInput>);  // pasted or dropped
void attach(App&, std::vector<FileUpload>& held, std::span<const toolkit::FileInput>);  // to a message that waits
FileUpload upload_of(const toolkit::FileInput&);

std::vector<FileUpload> waiting_uploads(App&, Snowflake channel);
std::vector<FileUpload> take_uploads(App&, Snowflake channel);  // none wait any more
bool has_uploads(App&, Snowflake channel);
void draw_uploads(App&, toolkit::Ui&, Snowflake channel);  // a row of cards; nothing when none wait

}
