#include "engine/base/script_changes.hpp"

#include "engine/base/release_later.hpp"

namespace reflect {

bool IsFirstChange(const void* place, const std::type_info& type) {
  return changedByScript->emplace(place, &type).second;
}

void KeepForFrame(std::shared_ptr<void> old) {
  if (old) ReleaseLater(old);
}

}  // namespace reflect
