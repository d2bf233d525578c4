#include "toolkit/testing.h"

#include <algorithm>
#include <ranges>
#include <stdexcept>

#include "base/text/shorten.h"
#include "base/text/strings.h"
#include "glpainter/offscreen.h"
#include "toolkit/dropped.h"
#include "toolkit/inside.h"
#include "toolkit/widget_details.h"

namespace toolkit::testing {

namespace {

constexpr double FRAME_SECONDS = 1. / 60;
constexpr Colour PLAIN_PICTURE{88, 101, 242, 255};

// Loads the addresses that a test serves; all others stay pending.
class ServedImages : public TextureLoader {
 public:
  std::string_view id() const override { return "served images"; }
  void forget(std::string_view) override {}
  void forget_all() override {}
  size_t byte_size() const override { return 0; }

  TextureLoad load(Context&, std::string_view uri, SizeHint) override {
    if (std::ranges::find(requests, uri) == requests.end()) requests.emplace_back(uri);
    const auto found = served.find(uri);
    if (found == served.end()) return Pending{};
    const auto [width, height] = found->second.size();
    return Texture{found->second.key(), {float(width), float(height)}};
  }

  std::vector<std::string> requests;
  std::map<std::string, drawcore::OwnedTexture, std::less<>> served;
};

// The text without letters that are invisible and only take up space.
std::string shown_words(const TextJob& job) {
  std::string words;
  for (const auto& section : job.sections)
    if (section.format.colour != Colour{} || section.format.room > 0)
      words += std::string_view(job.text).substr(section.begin, section.end - section.begin);
  return text::keep(words, [](char32_t c) { return c != U'\uFFFC'; });
}

void collect_texts(const drawcore::Shape& shape, const Rect& clip, LayerId layer,
                   std::vector<Harness::PaintedText>& texts) {
  if (const auto* list = std::get_if<drawcore::shape::List>(&shape.what))
    for (const auto& member : *list) collect_texts(member, clip, layer, texts);
  const auto* text = std::get_if<drawcore::shape::TextSpec>(&shape.what);
  if (!text || !text->galley || text->opacity <= 0 || text->galley->job->sections.empty()) return;

  const Rect rect = text->galley->rect.moved(text->pos);
  if (!rect.intersects(clip)) return;
  const auto& format = text->galley->job->sections.front().format;
  const Colour own = format.colour == drawcore::PLACEHOLDER_COLOUR ? text->fallback : format.colour;
  texts.push_back({shown_words(*text->galley->job), rect, text->override_colour.value_or(own), format.font, layer});
}

}

struct HarnessState {
  Context ctx;
  RawInput next;
  Vec2 size, pointer;
  std::set<PointerButton> held;
  std::optional<Key> last_key;
  float pixels_per_point = 1;
  double time = 0;
  FrameOutput last;
  std::shared_ptr<ServedImages> images = std::make_shared<ServedImages>();
  drawcore::TextureDelta unpainted;  // texture changes since the last saved picture
  std::unique_ptr<glpainter::Offscreen> painter;

  std::vector<Id> clicked;

  void wait_for_emoji();
  void note_clicked();
};

Harness::Harness(Vec2 size, float pixels_per_point) : state_(std::make_unique<HarnessState>()) {
  state_->size = size;
  state_->pixels_per_point = pixels_per_point;
  event(event::WindowFocus{true});
  state_of(ctx()).lists_widgets = true;
  ctx().add_loader(std::shared_ptr<TextureLoader>(state_->images));
}

Harness::~Harness() = default;

Context& Harness::ctx() {
  return state_->ctx;
}

const FrameOutput& Harness::frame(FunctionRef<void(Context&)> draw) {
  state_->time += FRAME_SECONDS;
  state_->next.time = state_->time;
  state_->next.window.native_pixels_per_point = state_->pixels_per_point;
  state_->next.screen_rect = Rect::from_size({}, state_->size);
  state_->images->requests.clear();
  state_->last = ctx().run_frame(state_->next.take(), draw);
  state_->next.modifiers = {};
  state_->note_clicked();
  state_->unpainted.append(state_->last.textures);
  return state_->last;
}

void Harness::frames(int n, FunctionRef<void(Context&)> draw) {
  for (int i = 0; i < n; ++i) frame(draw);
}

void Harness::advance(double seconds) {
  state_->time += seconds;
}

void Harness::resize(Vec2 size) {
  state_->size = size;
}

void Harness::move(Vec2 to) {
  constexpr Vec2 ASIDE{20, 0};
  if (state_->held.empty()) event(event::PointerMoved{to + ASIDE});
  state_->pointer = to;
  event(event::PointerMoved{to});
  const WidgetRecord* thing = state_of(ctx()).now.thing_at(to);
  if (thing && thing->must_be_seen) advance(SECONDS_TO_DECIDE);
}

void Harness::press(PointerButton button) {
  state_->held.insert(button);
  event(event::PointerPress{state_->pointer, button, true, state_->next.modifiers});
}

void Harness::release(PointerButton button) {
  state_->held.erase(button);
  event(event::PointerPress{state_->pointer, button, false, state_->next.modifiers});
}

void Harness::key(Key key, Modifiers modifiers) {
  modifiers.command = modifiers.ctrl = modifiers.ctrl || modifiers.command;
  state_->next.modifiers = modifiers;
  const bool is_again = std::exchange(state_->last_key, key) == key;
  // Lets enough time pass for the user to see what the first press has done.
  if (is_again && (key == Key::Enter || key == Key::Space || key == Key::Escape))
    advance(SECONDS_TO_SEE + SECONDS_TO_REACT);
  event(event::KeyPress{.key = key, .pressed = true, .modifiers = modifiers});
  event(event::KeyPress{.key = key, .pressed = false, .modifiers = modifiers});
}

void Harness::type(std::string_view text) {
  event(event::Text{std::string(text)});
}

void Harness::paste(std::string text) {
  event(event::Paste{std::move(text)});
}

void Harness::wheel(Vec2 points) {
  event(event::Wheel{.lines = false, .delta = points, .modifiers = state_->next.modifiers});
}

void Harness::hold_files(std::vector<FileInput> files) {
  state_->next.hovered_files = std::move(files);
}

void Harness::drop_files(std::vector<FileInput> files) {
  constexpr uint64_t NUMBER = 1'000'000'000;
  dropped(ctx()) = NUMBER;
  event(event::Arrival{NUMBER, event::Paste{.files = std::move(files)}});
}

void Harness::event(Event event) {
  if (const auto* focus = std::get_if<event::WindowFocus>(&event)) state_->next.focused = focus->focused;
  state_->next.events.push_back(std::move(event));
}

void Harness::click(std::string_view label, FunctionRef<void(Context&)> draw) {
  const auto place = [&]() -> std::optional<Vec2> {
    if (const WidgetNode* node = find(label)) return node->rect.center();
    for (const PaintedText& text : texts())
      if (text.text == label) return text.rect.center();
    return {};
  };
  if (!place()) frame(draw);
  const auto at = place();
  if (!at) throw missing(label);
  if (!state_->ctx.screen_rect().contains(*at))
    throw std::runtime_error('"' + std::string(label) + "\" lies outside the window");
  move(*at);
  frame(draw);
  press();
  frame(draw);
  release();
  frame(draw);
}

const WidgetNode* Harness::find(std::string_view label) const {
  const auto& nodes = state_->last.platform.widgets;
  const auto found = std::ranges::find_if(nodes, [label](const WidgetNode& node) {
    return node.label == label && !is_part(node) && !is_only_spoken(node);
  });
  return found == nodes.end() ? nullptr : &*found;
}

const WidgetNode* Harness::find(Id id) const {
  const auto& nodes = state_->last.platform.widgets;
  const auto found = std::ranges::find(nodes, id, &WidgetNode::id);
  return found == nodes.end() ? nullptr : &*found;
}

std::vector<WidgetNode> Harness::widgets() const {
  return state_->last.platform.widgets;
}

std::vector<Id> Harness::take_clicked() {
  return std::exchange(state_->clicked, {});
}

std::runtime_error Harness::missing(std::string_view label) const {
  constexpr size_t MOST = 30, LONGEST = 40;
  std::vector<std::string> names;
  for (const WidgetNode& node : state_->last.platform.widgets | std::views::reverse) {
    const std::string name = '"' + std::string(text::shortened(node.label, LONGEST)) + '"';
    if (names.size() < MOST && !node.label.empty() && !std::ranges::count(names, name)) names.push_back(name);
  }
  std::string complaint = "nothing on the screen is called \"" + std::string(label) + "\"; the last that was drawn:";
  for (const std::string& name : names | std::views::reverse) complaint += ' ' + name;
  return std::runtime_error(complaint);
}

std::vector<Harness::PaintedText> Harness::texts() const {
  std::vector<PaintedText> texts;
  size_t begin = 0;
  for (const auto& [layer, end] : state_of(state_->ctx).layers.painted()) {
    for (; begin < end; ++begin)
      collect_texts(state_->last.shapes[begin].shape, state_->last.shapes[begin].clip, layer, texts);
  }
  return texts;
}

std::vector<drawcore::ClipShape> Harness::shapes(LayerId wanted) const {
  const auto& shapes = state_->last.shapes;
  size_t begin = 0;
  for (const auto& [layer, end] : state_of(state_->ctx).layers.painted()) {
    if (layer == wanted) return {shapes.begin() + ptrdiff_t(begin), shapes.begin() + ptrdiff_t(end)};
    begin = end;
  }
  return {};
}

bool Harness::painted(std::string_view text) const {
  return std::ranges::any_of(texts(), [&](const PaintedText& each) { return each.text.contains(text); });
}

void HarnessState::note_clicked() {
  constexpr uint32_t ANY_BUTTON = 0x1F * CLICKED;
  const auto note = [this](const PassRecord& pass) {
    for (const WidgetRecord& widget : pass.widgets)
      if (widget.happened & ANY_BUTTON) clicked.push_back(widget.id);
  };
  const ContextState& state = state_of(ctx);
  if (state.second_pass) note(state.before);
  note(state.now);
}

// Emoji request their pictures while they are painted, and get them some frames later.
void HarnessState::wait_for_emoji() {
  constexpr int MOST_FRAMES = 20;
  for (int i = 0; i < MOST_FRAMES; ++i) {
    ctx.tessellate(last);
    for (const auto& loader : state_of(ctx).loaders.textures) loader->end_pass();
    const auto textures = ctx.textures();
    const std::lock_guard lock(textures->mutex);
    auto made = textures->registry.take_delta();
    if (made.uploads.empty()) return;
    unpainted.append(std::move(made));
  }
}

void Harness::save_picture(const std::filesystem::path& file, float scale) {
  if (!state_->painter) state_->painter = std::make_unique<glpainter::Offscreen>();
  const float pixels_per_point = state_->last.pixels_per_point * scale;
  const drawcore::PixelSize pixels{uint32_t(state_->size.x * pixels_per_point),
                                   uint32_t(state_->size.y * pixels_per_point)};
  state_->wait_for_emoji();
  const auto textures = std::exchange(state_->unpainted, {});
  const auto primitives = ctx().tessellate(state_->last);
  glpainter::save_png(
      state_->painter->paint(primitives, textures, pixels, pixels_per_point, ctx().style().visuals.panel_fill), file);
}

std::vector<std::string> Harness::image_requests() const {
  return state_->images->requests;
}

void Harness::serve(std::string uri, Vec2 pixels) {
  drawcore::RgbaImage image{.width = uint32_t(pixels.x), .height = uint32_t(pixels.y)};
  image.pixels.assign(size_t(image.width) * image.height, PLAIN_PICTURE);
  auto texture = ctx().make_texture(uri, std::move(image));
  state_->images->served.insert_or_assign(std::move(uri), std::move(texture));
}

}
