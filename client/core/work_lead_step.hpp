#pragma once
#include "engine/base/names.hpp"

namespace WorkLead {
// Places; MH_WorkLead reports when the player arrives there.
ENUM(Step, Enter_Room, Enter_World, Enter_NormalWaitRoom, Enter_EmptyScene);
}  // namespace WorkLead
