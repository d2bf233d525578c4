#pragma once

#include <cstdint>
#include <string>

// The uninstaller's dialogs. Each is a small window of its own; the call returns when it is closed.
namespace setup {

inline constexpr char DISPLAY_NAME[] = "Talvern";

enum class DialogIcon : uint8_t { Application, Warning, Error };

struct DialogSpec {
  DialogIcon icon;
  std::string instruction, content;
  std::string accept;  // the first button, which Enter presses
  bool has_cancel = false;
  std::string check_text{};  // empty: no check box
  bool checked = false;
};

struct DialogAnswer {
  bool accepted = false;  // also false if no window could be opened
  bool checked = false;
};

DialogAnswer show_task_dialog(const DialogSpec&);

void show_message(std::string instruction, std::string content);
void show_error(std::string instruction, std::string content);
bool ask_retry(std::string instruction, std::string content);

}
