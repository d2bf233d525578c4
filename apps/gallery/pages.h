#pragma once

namespace toolkit {
class Context;
class Ui;
}

// Every widget in every state, page by page, to be looked at while one builds.
namespace gallery {

struct Page {
  const char* name;
  void (*draw)(toolkit::Ui&);
};

void draw_controls(toolkit::Ui&);
void draw_choices(toolkit::Ui&);
void draw_people(toolkit::Ui&);
void draw_overlays(toolkit::Ui&);
void draw_texts(toolkit::Ui&);

inline constexpr Page PAGES[] = {{"controls", draw_controls},
                                 {"choices", draw_choices},
                                 {"people", draw_people},
                                 {"overlays", draw_overlays},
                                 {"texts", draw_texts}};

void install_pictures(toolkit::Context&);  // "gallery://0" and so on, made on the spot

}
