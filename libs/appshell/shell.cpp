#include "appshell/shell.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <future>

#include <SDL.h>
#include <epoxy/gl.h>
#include <pthread.h>

#include "appshell/redraw_clock.h"
#include "appshell/screen_loss.h"
#include "appshell/window.h"
#include "base/files.h"
#include "base/log.h"
#include "drawcore/stats.h"
#include "glpainter/painter.h"
#include "platform/desktop_look.h"
#include "platform/folders.h"
#include "platform/product.h"
#include "shellglue/input.h"
#include "shellglue/screen_reader.h"
#include "shellglue/window_commands.h"
#include "shellglue/x11_pixels.h"
#include "shellglue/x11_window.h"
#include "toolkit/hand.h"
#include "toolkit/movement.h"

namespace appshell {
namespace {

using std::chrono::steady_clock;
using toolkit::FrameOutput, toolkit::WindowCommand;

constexpr std::chrono::seconds BETWEEN_SAVES{30};

steady_clock::duration duration_of(double seconds) {
  return std::chrono::ceil<steady_clock::duration>(std::chrono::duration<double>(seconds));
}

std::string gl_text(GLenum what) {
  const auto* text = reinterpret_cast<const char*>(glGetString(what));
  return text ? text : "";
}

std::filesystem::path memory_file() {
  const std::filesystem::path folder = folders::config();
  return folder.empty() ? folder : folder / "interface";
}

void log_paint_stats(const FrameOutput& output, std::span<const drawcore::ClipPrimitive> primitives) {
  constexpr char LOG[] = "appshell::paint";
  if (!log::enabled(log::Level::Trace, LOG)) return;
  const auto stats = drawcore::stats::paint_stats(output.shapes, primitives);
  log::trace(LOG, "{} shapes; bytes: texts {}, paths {}, meshes {}; {} primitives of {} vertices and {} indices",
             output.shapes.size(), stats.text_shapes.bytes, stats.path_shapes.bytes, stats.mesh_shapes.bytes,
             stats.clipped_primitives.elements, stats.vertices.elements, stats.indices.elements);
}

// A window and what paints in it.
struct Screen {
  std::unique_ptr<Window> window;
  std::unique_ptr<glpainter::Painter> painter;
  std::string graphics;
};

// Runs on a thread of its own, so the OpenGL context is current on no thread afterwards.
base::Result<Screen> open_screen(const WindowOptions& options, float scale) {
  pthread_setname_np(pthread_self(), "talverno-window");
  auto window = Window::open(options, scale);
  if (!window) return std::unexpected(window.error());
  auto painter = glpainter::Painter::create(options.program_folder);
  if (!painter) return std::unexpected(base::Error{"OpenGL: " + painter.error().text});
  std::string graphics = gl_text(GL_RENDERER) + ", OpenGL " + gl_text(GL_VERSION);
  log::info("appshell", "graphics: {}", graphics);
  (*window)->leave_thread();
  return Screen{std::move(*window), std::move(*painter), std::move(graphics)};
}

// Draws an invisible frame at the size that the window will probably have. This opens the fonts, lays out the texts and
// asks for the pictures, so the first real frame has little left to do.
FrameOutput rehearse(Context& ctx, Application& app, const WindowOptions& options, float scale) {
  const auto place = options.place ? options.place({}) : std::nullopt;
  const Vec2 size = place ? Vec2{float(place->width), float(place->height)} / scale : options.size;
  RawInput raw{
      .window = {.native_pixels_per_point = scale}, .screen_rect = toolkit::Rect{{}, size / ctx.zoom()}, .time = 0};
  return ctx.run_frame(std::move(raw), [&](Context& ctx) { app.update(ctx, {}); });
}

// The window with everything that a frame passes through.
class Shell {
 public:
  Shell(Context ctx, std::shared_ptr<RedrawClock> clock, Screen screen, std::unique_ptr<Application> app, float scale)
      : ctx_(std::move(ctx)),
        clock_(std::move(clock)),
        window_(std::move(screen.window)),
        painter_(std::move(screen.painter)),
        graphics_(std::move(screen.graphics)),
        pixels_(painter_->is_software() ? shellglue::x11::WindowPixels::of(window_->handle()) : nullptr),
        input_(ctx_, window_->handle(), painter_->max_texture_side()),
        app_(std::move(app)) {
    input_.set_scale(scale);
    clock_->open();
  }

  ~Shell() { clock_->close(); }

  void run(FrameOutput rehearsal) {
    answer(rehearsal);
    painter_->update_textures(std::exchange(rehearsal, {}).textures);
    next_save_ = steady_clock::now() + BETWEEN_SAVES;
    clock_->ask(0);
    before_screen_is_lost([this] { take_exit_steps(); });
    while (!finished_) {
      wait();
      if (has_lost_screen_) break;
      const auto now = steady_clock::now();
      if (const auto due = next_frame(); due && *due <= now)
        frame();
      else if (const auto due = next_movement(); due && *due <= now)
        move_on();
      if (now >= next_save_) save();
    }
    before_screen_is_lost({});
    take_exit_steps();
    app_.reset();  // its textures must be freed before the painter
  }

 private:
  void take_exit_steps() {
    save();
    app_->on_exit();
  }

  // Never more frames than the screen shows, but the first one after a pause comes at once.
  std::optional<steady_clock::time_point> next_frame() const {
    const auto due = clock_->due();
    if (!due) return {};
    return std::max(*due, last_frame_ + interval_);
  }

  std::optional<steady_clock::time_point> next_movement() const {
    const auto time = toolkit::next_movement(ctx_);
    if (!time || is_hidden()) return {};
    return std::max(time_zero_ + duration_of(*time), last_frame_ + interval_);
  }

  bool is_hidden() const { return !wanted_visible_ || is_minimized_; }

  void wait() {
    const auto until = std::min({next_frame().value_or(next_save_), next_movement().value_or(next_save_), next_save_});
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(until - steady_clock::now());
    SDL_Event event;
    if (!SDL_WaitEventTimeout(&event, int(std::clamp<int64_t>(left.count(), 0, 60'000)))) return;
    do handle(event);
    while (SDL_PollEvent(&event));
  }

  void handle(const SDL_Event& event) {
    // SDL reports this once, when the Wayland desktop has ended. So it can't be refused like a wish to quit.
    if (event.type == SDL_QUIT) {
      log::info("appshell", "the Wayland desktop is gone");
      has_lost_screen_ = true;
    }
    if (event.type == SDL_WINDOWEVENT) {
      if (event.window.event == SDL_WINDOWEVENT_CLOSE) input_.window_info().close_requested = true;
      if (event.window.event == SDL_WINDOWEVENT_EXPOSED) exposed_ = true;
      if (event.window.event == SDL_WINDOWEVENT_SHOWN) shellglue::x11::read_state_again(window_->handle());
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) input_.set_scale(desktop_look::scale());
      if (event.window.event == SDL_WINDOWEVENT_DISPLAY_CHANGED) interval_ = window_->frame_interval();
    }
    if (input_.translate_window_event(event).redraw) clock_->ask(0);
    if (reader_) reader_->hear(event, input_.order());
  }

  void frame() {
    last_frame_ = steady_clock::now();
    clock_->frame_begins();
    shellglue::refresh_viewport_info(input_.window_info(), window_->handle(), input_.units_per_point());
    if (shown_) input_.set_system_dark(desktop_look::prefers_dark());  // would delay the first frame
    const bool closing = input_.window_info().close_requested;
    if (reader_) reader_->take_key_answers(input_.order());
    toolkit::RawInput raw = input_.take_input();
    input_.window_info().close_requested = false;
    is_minimized_ = *input_.window_info().minimized;
    time_zero_ = steady_clock::now() - duration_of(*raw.time);
    app_->filter_raw_input(ctx_, raw);
    if (reader_) reader_->take_requests(raw, input_);
    painted_.reset();
    primitives_.clear();

    const FrameInfo info{shellglue::x11::native_handle(window_->handle()), last_cpu_seconds_, graphics_,
                         input_.units_per_point()};
    const FrameOutput output = ctx_.run_frame(std::move(raw), [&](Context& ctx) { app_->update(ctx, info); });
    finished_ = closing;
    if (reader_) reader_->show(output.platform, input_.window_info());
    answer(output);
    paint(output);
    toolkit::picture_is_shown(ctx_, std::chrono::duration<double>(steady_clock::now() - time_zero_).count());
    clock_->ask(input_.has_more_input() ? 0 : output.redraw_after);
    last_cpu_seconds_ = std::chrono::duration<double>(steady_clock::now() - last_frame_).count();
  }

  // Between two frames: paints the last one again with the next pictures of what moves in it.
  void move_on() {
    if (!painted_) return frame();
    last_frame_ = steady_clock::now();
    const double time = std::chrono::duration<double>(last_frame_ - time_zero_).count();
    const auto [textures, replaced] = toolkit::move_on(ctx_, time, primitives_);
    if (painter_->paint_again(*painted_, textures, replaced)) present(false);
    if (!textures.frees.empty()) painted_.reset();
  }

  void answer(const FrameOutput& output) {
    input_.apply_platform_output(output.platform);
    for (const WindowCommand& command : output.commands) apply(command);
  }

  void apply(const WindowCommand& command) {
    if (command.kind == WindowCommand::Close) {
      input_.window_info().close_requested = true;  // the next frame may still refuse
      clock_->ask(0);
    }
    if (command.kind == WindowCommand::CancelClose) finished_ = false;
    if (command.kind == WindowCommand::Visible) wanted_visible_ = command.flag;
    shellglue::apply_viewport_command(input_, window_->handle(), command);
  }

  void paint(const FrameOutput& output) {
    if (is_hidden()) return painter_->update_textures(output.textures);
    auto primitives = ctx_.tessellate(output);
    log_paint_stats(output, primitives);
    const glpainter::PaintedFrame frame{.screen = window_->pixels(),
                                        .pixels_per_point = output.pixels_per_point,
                                        .clear_colour = app_->clear_colour(),
                                        .items = primitives};
    const bool changed = painter_->paint(frame, output.textures);
    if (toolkit::next_movement(ctx_) && output.textures.frees.empty()) {
      primitives_ = std::move(primitives);
      painted_ = frame;
    }
    if (std::ranges::count(output.commands, WindowCommand::Screenshot, &WindowCommand::kind) > 0)
      app_->on_screenshot(painter_->read_picture());
    if (!shown_) shellglue::show_window(window_->handle());  // with its first picture ready
    if (!changed && !exposed_ && shown_) return;
    present(exposed_ || !shown_);
    if (!shown_) reader_.emplace(ctx_, product::NAME);  // only now, so that it doesn't delay the first picture
    shown_ = true;
    exposed_ = false;
  }

  void present(bool everything) {
    if (!pixels_) {
      painter_->show();
      return window_->swap();
    }
    const auto move = [&](const glpainter::PixelRect& to, int dx, int dy) {
      return pixels_->move(to.left, to.top, to.width(), to.height(), dx, dy);
    };
    painter_->write_changes(everything, {.move = move,
                                         .room = [&] { return pixels_->room(); },
                                         .most_in_strip = pixels_->MOST,
                                         .put = [&](auto... rows) { pixels_->put(rows...); }});
    pixels_->flush();
  }

  void save() {
    next_save_ = steady_clock::now() + BETWEEN_SAVES;
    app_->save();
    if (!app_->keep_memory()) return;
    std::string memory = ctx_.save_memory();
    if (memory == saved_memory_ || memory_file().empty()) return;
    if (files::replace(memory_file(), memory)) saved_memory_ = std::move(memory);
  }

  Context ctx_;
  std::shared_ptr<RedrawClock> clock_;
  std::unique_ptr<Window> window_;
  std::unique_ptr<glpainter::Painter> painter_;
  std::string graphics_;
  std::unique_ptr<shellglue::x11::WindowPixels> pixels_;  // null: OpenGL shows its pictures itself
  shellglue::WindowInputState input_;
  std::unique_ptr<Application> app_;
  std::optional<shellglue::ScreenReader> reader_;

  // The last frame, while something moves in it. None: it can't be painted again, since one of its textures may have
  // been freed.
  std::optional<glpainter::PaintedFrame> painted_;
  std::vector<drawcore::ClipPrimitive> primitives_;

  steady_clock::time_point last_frame_{}, next_save_{};
  steady_clock::time_point time_zero_{};  // of the interface's clock
  std::chrono::nanoseconds interval_ = window_->frame_interval();
  std::optional<double> last_cpu_seconds_;
  std::string saved_memory_;
  bool shown_ = false, exposed_ = false, wanted_visible_ = true, is_minimized_ = false, finished_ = false,
       has_lost_screen_ = false;
};

}

void show_message(const std::string& title, const std::string& text) {
  std::fputs((text + "\n").c_str(), stderr);
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title.c_str(), text.c_str(), nullptr);
}

std::optional<std::string> run_application(const WindowOptions& options,
                                           std::function<std::unique_ptr<Application>(CreationInfo)> create) {
  const float scale = desktop_look::scale();
  Window::prepare(options);
  // Loading OpenGL takes longer than everything that the application does for its first picture.
  auto opening = std::async(std::launch::async, open_screen, std::cref(options), scale);

  Context ctx;
  // Other threads may still hold the context when the shell is gone. So the clock must live as long.
  const auto clock = std::make_shared<RedrawClock>();
  ctx.on_redraw_request([clock](double delay) { clock->ask(delay); });
  auto app = create({ctx});
  if (app->keep_memory())
    if (const auto memory = files::read(memory_file())) ctx.load_memory(*memory);
  FrameOutput rehearsal = rehearse(ctx, *app, options, scale);

  auto screen = opening.get();
  if (!screen) return screen.error().text;
  if (const auto entered = screen->window->enter_thread(); !entered) return entered.error().text;
  Shell(ctx, clock, std::move(*screen), std::move(app), scale).run(std::move(rehearsal));
  return {};
}

}
