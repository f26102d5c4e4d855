#include "client/model/player/role_parts.hpp"

DISTINCT(IndependentPart);  // its numbers are also those of RolePart
