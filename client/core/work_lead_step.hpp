#pragma once
#include "engine/base/names.hpp"

namespace WorkLead {
// Steps that scenes report with MH_WorkLead when the player arrives.
ENUM(Step, Enter_Room, Enter_World, Enter_NormalWaitRoom, Enter_EmptyScene);
}  // namespace WorkLead
