#include "client/model/player/role_parts.hpp"

DISTINCT(IndependentPart);  // its numbers are also those of RolePart

std::string NameOfPlace(int place) {
  if (place >= 0 && place < PlaceOf(RolePart::PartEnd)) return NameOf(static_cast<RolePart>(place));
  if (place > 10 && place < kPartPlaces) return NameOf(static_cast<IndependentPart>(place - 10));
  return {};
}
