#include "toolkit/images.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <ranges>

#include "toolkit/inside.h"

namespace toolkit {

namespace {

bool is_svg(std::string_view uri, const Bytes& bytes) {
  return uri.ends_with(".svg") || bytes.mime.starts_with("image/svg");
}

// Files that the program has made or contains. They have "bytes://" addresses, or replace files on the network.
class BytesInMemory : public BytesLoader {
 public:
  static constexpr std::string_view ID = "bytes in memory";
  std::string_view id() const override { return ID; }

  void put(std::string uri, std::string bytes) {
    const std::lock_guard lock(mutex_);
    files_.insert_or_assign(std::move(uri), std::make_shared<const std::string>(std::move(bytes)));
  }
  BytesLoad load(Context&, std::string_view uri) override {
    const std::lock_guard lock(mutex_);
    if (const auto found = files_.find(uri); found != files_.end()) return Bytes{found->second, ""};
    if (!uri.starts_with("bytes://")) return NotSupported{};
    return LoadFailed{"There is nothing at " + std::string(uri)};
  }
  void forget(std::string_view uri) override {
    const std::lock_guard lock(mutex_);
    if (const auto found = files_.find(uri); found != files_.end()) files_.erase(found);
  }
  void forget_all() override {}  // nobody could load them again
  size_t byte_size() const override {
    const std::lock_guard lock(mutex_);
    size_t sum = 0;
    for (const auto& [uri, bytes] : files_) sum += bytes->size();
    return sum;
  }

 private:
  mutable std::mutex mutex_;
  std::map<std::string, std::shared_ptr<const std::string>, std::less<>> files_;
};

// Decodes on demand. Keeps the pixels only as long as they are used, but remembers failures.
class DecodedImages : public ImageLoader {
 public:
  explicit DecodedImages(Decoders decoders) : decoders_(std::move(decoders)) {}
  std::string_view id() const override { return "decoded images"; }

  ImageLoad load(Context& ctx, std::string_view uri, SizeHint hint) override {
    {
      const std::lock_guard lock(mutex_);
      if (const auto found = failures_.find(uri); found != failures_.end()) return LoadFailed{found->second};
    }
    const BytesLoad load = ctx.load_bytes(uri);
    if (const auto* pending = std::get_if<Pending>(&load)) return *pending;
    if (const auto* failed = std::get_if<LoadFailed>(&load)) return *failed;
    const Bytes* bytes = std::get_if<Bytes>(&load);
    if (!bytes) return NotSupported{};

    const ImageLoad image = is_svg(uri, *bytes) ? (decoders_.svg ? decoders_.svg(*bytes, hint) : NotSupported{})
                                                : (decoders_.raster ? decoders_.raster(*bytes) : NotSupported{});
    if (const auto* failed = std::get_if<LoadFailed>(&image)) {
      const std::lock_guard lock(mutex_);
      failures_.insert_or_assign(std::string(uri), failed->text);
    }
    return image;
  }
  void forget(std::string_view uri) override {
    const std::lock_guard lock(mutex_);
    if (const auto found = failures_.find(uri); found != failures_.end()) failures_.erase(found);
  }
  void forget_all() override {
    const std::lock_guard lock(mutex_);
    failures_.clear();
  }
  size_t byte_size() const override { return 0; }

 private:
  Decoders decoders_;
  mutable std::mutex mutex_;
  std::map<std::string, std::string, std::less<>> failures_;
};

// A drawing gets a texture for each size in which it is shown, a photo only one.
class PlainTextures : public TextureLoader {
 public:
  std::string_view id() const override { return "plain textures"; }

  TextureLoad load(Context& ctx, std::string_view uri, SizeHint hint) override {
    const Vec2 asked = uri.ends_with(".svg") ? hint.pixels.value_or(Vec2{}) * hint.scale : Vec2{};
    const Size size{std::lround(asked.x), std::lround(asked.y)};
    {
      const std::lock_guard lock(mutex_);
      if (const auto found = textures_.find(uri); found != textures_.end())
        for (const Entry& entry : found->second)
          if (entry.size == size) return answer(entry.texture);
    }
    const ImageLoad load = ctx.load_image(uri, hint);
    if (const auto* pending = std::get_if<Pending>(&load)) return *pending;
    if (const auto* failed = std::get_if<LoadFailed>(&load)) return *failed;
    const auto* image = std::get_if<std::shared_ptr<const drawcore::RgbaImage>>(&load);
    if (!image) return NotSupported{};

    const auto textures = ctx.textures();
    drawcore::OwnedTexture texture = [&] {
      const std::lock_guard lock(textures->mutex);
      return drawcore::OwnedTexture(textures->registry.allocate(std::string(uri), *image, {}), textures);
    }();
    const Texture ready = answer(texture);
    const std::lock_guard lock(mutex_);
    textures_[std::string(uri)].push_back({size, std::move(texture)});
    return ready;
  }
  void forget(std::string_view uri) override {
    const std::lock_guard lock(mutex_);
    if (const auto found = textures_.find(uri); found != textures_.end()) textures_.erase(found);
  }
  void forget_all() override {
    const std::lock_guard lock(mutex_);
    textures_.clear();
  }
  size_t byte_size() const override {
    const std::lock_guard lock(mutex_);
    size_t sum = 0;
    for (const auto& [uri, entries] : textures_)
      for (const Entry& entry : entries) sum += size_t(entry.texture.size()[0]) * entry.texture.size()[1] * 4;
    return sum;
  }

 private:
  using Size = std::pair<long, long>;
  struct Entry {
    Size size;
    drawcore::OwnedTexture texture;
  };
  static Texture answer(const drawcore::OwnedTexture& texture) {
    const auto [width, height] = texture.size();
    return {texture.key(), {float(width), float(height)}};
  }

  mutable std::mutex mutex_;
  std::map<std::string, std::vector<Entry>, std::less<>> textures_;
};

template <class T> std::vector<T> snapshot(std::mutex& mutex, const std::vector<T>& loaders) {
  const std::lock_guard lock(mutex);
  return loaders;
}

// Asks the loader added last first. Only after "not supported" the next one is asked.
template <class Load, class T, class Question>
Load ask(LoaderLists& lists, const std::vector<std::shared_ptr<T>>& loaders, const Question& load) {
  for (const auto& all = snapshot(lists.mutex, loaders); const auto& loader : all | std::views::reverse) {
    Load answer = load(*loader);
    if (!std::holds_alternative<NotSupported>(answer)) return answer;
  }
  return NotSupported{};
}

template <class Action> void each_loader(LoaderLists& lists, const Action& action) {
  for (const auto& loader : snapshot(lists.mutex, lists.textures)) action(*loader);
  for (const auto& loader : snapshot(lists.mutex, lists.images)) action(*loader);
  for (const auto& loader : snapshot(lists.mutex, lists.bytes)) action(*loader);
}

// The loader of "bytes://" addresses. Created with the first such address, and asked before any other loader.
BytesInMemory& bytes_in_memory(LoaderLists& lists) {
  const std::lock_guard lock(lists.mutex);
  const auto found = std::ranges::find(lists.bytes, BytesInMemory::ID, [](const auto& loader) { return loader->id(); });
  if (found != lists.bytes.end()) return static_cast<BytesInMemory&>(**found);
  lists.bytes.insert(lists.bytes.begin(), std::make_shared<BytesInMemory>());
  return static_cast<BytesInMemory&>(*lists.bytes.front());
}

}

void install_standard_loaders(Context& ctx, Decoders decoders) {
  bytes_in_memory(state_of(ctx).loaders);
  ctx.add_loader(std::shared_ptr<ImageLoader>(std::make_shared<DecodedImages>(std::move(decoders))));
  ctx.add_loader(std::shared_ptr<TextureLoader>(std::make_shared<PlainTextures>()));
}

void Context::put_bytes(std::string uri, std::string bytes) const {
  bytes_in_memory(state_->loaders).put(std::move(uri), std::move(bytes));
}

void Context::forget_image(std::string_view uri) const {
  each_loader(state_->loaders, [&](Loader& loader) { loader.forget(uri); });
}

void Context::forget_all_images() const {
  each_loader(state_->loaders, [](Loader& loader) { loader.forget_all(); });
}

BytesLoad Context::load_bytes(std::string_view uri) {
  return ask<BytesLoad>(state_->loaders, state_->loaders.bytes,
                        [&](BytesLoader& loader) { return loader.load(*this, uri); });
}

ImageLoad Context::load_image(std::string_view uri, SizeHint hint) {
  return ask<ImageLoad>(state_->loaders, state_->loaders.images,
                        [&](ImageLoader& loader) { return loader.load(*this, uri, hint); });
}

TextureLoad Context::load_texture(std::string_view uri, SizeHint hint) {
  return ask<TextureLoad>(state_->loaders, state_->loaders.textures,
                          [&](TextureLoader& loader) { return loader.load(*this, uri, hint); });
}

drawcore::OwnedTexture Context::make_texture(std::string name, drawcore::RgbaImage image,
                                             drawcore::SamplerOptions options) {
  auto pixels = std::make_shared<const drawcore::RgbaImage>(std::move(image));
  const auto textures = state_->textures;
  const std::lock_guard lock(textures->mutex);
  return {textures->registry.allocate(std::move(name), std::move(pixels), options), textures};
}

drawcore::SharedTextures Context::textures() const {
  return state_->textures;
}

void Context::add_loader(std::shared_ptr<BytesLoader> loader) {
  const std::lock_guard lock(state_->loaders.mutex);
  state_->loaders.bytes.push_back(std::move(loader));
}

void Context::add_loader(std::shared_ptr<ImageLoader> loader) {
  const std::lock_guard lock(state_->loaders.mutex);
  state_->loaders.images.push_back(std::move(loader));
}

void Context::add_loader(std::shared_ptr<TextureLoader> loader) {
  const std::lock_guard lock(state_->loaders.mutex);
  state_->loaders.textures.push_back(std::move(loader));
}

}
