#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <typeinfo>

#include "engine/base/value.hpp"

// What is loaded once and shown by many: textures, atlases, templates, clips, fonts. Whoever shows an asset
// owns it; an asset that nobody owns is gone.
class Asset {
 public:
  virtual ~Asset() = default;
  std::string path;
};

// Finds assets by their path, whatever its letters' case. Sources give bytes (a folder, the bundles of the
// game); readers make assets of them. Main thread only.
class Assets {
 public:
  using Source = std::function<std::optional<std::string>(std::string_view path)>;
  using Reader = std::function<std::shared_ptr<Asset>(const std::string& path, std::string bytes)>;

  static void AddSource(std::string name, Source source);  // asked before those that were there
  static void RemoveSource(std::string_view name);
  static Source Folder(std::string folder);  // a folder of files

  template <class T>
  static bool AddReader(std::function<std::shared_ptr<T>(const std::string& path, std::string bytes)> read) {
    SetReader(typeid(T), std::move(read),
              [](const std::shared_ptr<Asset>& asset) { return Value(std::static_pointer_cast<T>(asset)); });
    return true;
  }

  // One that is missing is an error in the log, and none. Damaged data throws an error that names the file.
  template <class T>
  static std::shared_ptr<T> Load(std::string_view path) {
    return std::static_pointer_cast<T>(Load(path, typeid(T)));
  }
  static std::shared_ptr<Asset> Load(std::string_view path, const std::type_info& type);
  // The same for who knows what to do without it: no error.
  template <class T>
  static std::shared_ptr<T> Find(std::string_view path) {
    return std::static_pointer_cast<T>(Find(path, typeid(T)));
  }
  static std::shared_ptr<Asset> Find(std::string_view path, const std::type_info& type);
  static std::optional<std::string> Bytes(std::string_view path);
  static void WhenLoaded(
      std::function<void(const std::shared_ptr<Asset>&)> tell);  // of each asset that is made
  static bool HasReader(const std::type_info& type);
  static const std::type_info* FindType(
      std::string_view name);  // "Texture": a kind that a reader makes, or none

 private:
  friend struct reflect::TypeOf<std::shared_ptr<Asset>>;
  using ToValue = Value (*)(const std::shared_ptr<Asset>&);
  static void SetReader(const std::type_info& type, Reader reader, ToValue toValue);
};

// An asset as a value is of its own class, whatever pointer it came by.
template <>
struct reflect::TypeOf<std::shared_ptr<Asset>> {
  using P = std::shared_ptr<Asset>;
  static Value Load(const void* p);
  static P Get(const Value& v);
  static void Make(void* p, const Value& v) { new (p) P(Get(v)); }
  static void Destroy(void* p) { static_cast<P*>(p)->~P(); }
  static void Assign(void* p, const Value& v) { *static_cast<P*>(p) = Get(v); }
  static constexpr reflect::Type type{Kind::Record, false,    sizeof(P), &typeid(P), &Load,
                                      &Make,        &Destroy, &Assign,   nullptr,    &typeid(Asset)};
};
