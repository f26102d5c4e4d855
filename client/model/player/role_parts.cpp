#include "client/model/player/role_parts.hpp"

DISTINCT(IndependentPart);  // shares its numbers with RolePart
