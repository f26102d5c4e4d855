/*
 * Notes which places a script has changed and holds the old values in one shared object until
 * FinishDestroyed.
 */
#include "engine/base/script_changes.hpp"

#include <vector>

#include "engine/base/object.hpp"

namespace reflect {

namespace {

struct LastOfFrame : Object {
  ~LastOfFrame() override { current = nullptr; }
  std::vector<std::shared_ptr<void>> values;
  static inline LastOfFrame* current = nullptr;
};

}  // namespace

// Needs `changedByScript` to be set. The type is part of the key, since an object and its first
// member share an address.
bool IsFirstChange(const void* place, const std::type_info& type) {
  auto& places = changedByScript->places;
  if (!places) places = std::make_unique<std::remove_cvref_t<decltype(*places)>>();
  return places->emplace(place, &type).second;
}

void KeepForFrame(std::shared_ptr<void> old) {
  if (!old) return;
  if (!LastOfFrame::current) DestroyNow(LastOfFrame::current = new LastOfFrame);  // freed by FinishDestroyed
  LastOfFrame::current->values.push_back(std::move(old));
}

}  // namespace reflect
