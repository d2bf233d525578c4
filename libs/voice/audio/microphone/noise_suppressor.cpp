#include "voice/audio/microphone/noise_suppressor.h"

#include <cstdlib>
#include <cstring>
#include <mutex>

#include <sys/mman.h>

#include "rnnoise/rnnoise.h"

namespace {

// Mapped, since calloc may write all the zeros. The model uses only a small part of the memory that it asks for.
void map_memory(wasm_rt_memory_t& memory, uint32_t pages) {
  constexpr uint32_t PAGE = 65536;
  void* bytes = mmap(nullptr, pages * PAGE, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (bytes == MAP_FAILED) std::abort();
  memory = {};
  memory.data = static_cast<uint8_t*>(bytes);
  memory.pages = memory.max_pages = pages;
  memory.size = pages * PAGE;
}

}

// RNNoise is WebAssembly that the build has turned into C. This is all it needs of a runtime; the one that comes with
// wasm2c would install signal handlers for the whole program.
extern "C" {

struct w2c_a {
  wasm_rt_memory_t* memory;
};

bool wasm_rt_is_initialized() {
  return true;
}

void wasm_rt_trap(wasm_rt_trap_t) {
  std::abort();
}

#ifdef WASM_RT_STACK_DEPTH_COUNT  // as of Debian 13's wasm2c
void wasm_rt_allocate_memory(wasm_rt_memory_t* memory, uint64_t pages, uint64_t, bool) {
  map_memory(*memory, uint32_t(pages));
}
void wasm2c_rnnoise_init_module() {}
#else
void wasm_rt_allocate_memory(wasm_rt_memory_t* memory, uint32_t pages, uint32_t) {
  map_memory(*memory, pages);
}
#endif

void wasm_rt_free_memory(wasm_rt_memory_t* memory) {
  munmap(memory->data, memory->size);
}

// The model calls nothing through a table.
uint32_t wasm_rt_register_func_type(uint32_t, uint32_t, ...) {
  return 0;
}
void wasm_rt_allocate_funcref_table(wasm_rt_funcref_table_t*, uint32_t, uint32_t) {}
void wasm_rt_free_funcref_table(wasm_rt_funcref_table_t*) {}

// Its two imports: more memory, which it never needs, and memcpy.
u32 w2c_a_a(w2c_a*, u32) {
  return 0;
}
void w2c_a_b(w2c_a* host, u32 to, u32 from, u32 size) {
  std::memmove(host->memory->data + to, host->memory->data + from, size);
}
}

namespace voice::audio {
namespace {

// The package has shortened the names of its exports.
constexpr auto run_constructors = w2c_rnnoise_d;
constexpr auto rnnoise_create = w2c_rnnoise_f;
constexpr auto allocate = w2c_rnnoise_g;
constexpr auto rnnoise_process_frame = w2c_rnnoise_j;

using Frame = std::array<float, 480>;
constexpr float SCALE = 32768;  // the model was trained on samples of 16 bits

}

struct NoiseSuppressor::Model {
  w2c_rnnoise instance{};
  w2c_a host{w2c_rnnoise_c(&instance)};
  u32 state = 0, frame = 0;  // addresses in its memory
};

NoiseSuppressor::NoiseSuppressor() : model_(std::make_unique<Model>()) {
  static std::once_flag once;
  std::call_once(once, wasm2c_rnnoise_init_module);
  wasm2c_rnnoise_instantiate(&model_->instance, &model_->host);
  run_constructors(&model_->instance);
  model_->state = rnnoise_create(&model_->instance, 0);
  model_->frame = allocate(&model_->instance, sizeof(Frame));
}

NoiseSuppressor::~NoiseSuppressor() {
  wasm2c_rnnoise_free(&model_->instance);
}

void NoiseSuppressor::process(Block& block) {
  uint8_t* in_model = model_->host.memory->data + model_->frame;
  Frame frame;
  for (float* samples : {block.data(), block.data() + frame.size()}) {
    std::transform(samples, samples + frame.size(), frame.begin(),
                   [](float sample) { return clamped(sample) * SCALE; });
    std::memcpy(in_model, frame.data(), sizeof frame);
    rnnoise_process_frame(&model_->instance, model_->state, model_->frame, model_->frame);
    std::memcpy(frame.data(), in_model, sizeof frame);
    std::ranges::transform(frame, samples, [](float sample) { return clamped(sample / SCALE); });
  }
}

}
