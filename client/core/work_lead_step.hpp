#pragma once
#include "engine/base/names.hpp"

namespace WorkLead {
// What the scenes report with MH_WorkLead when the player has arrived.
ENUM(Step, Enter_Room, Enter_World, Enter_NormalWaitRoom, Enter_EmptyScene);
}  // namespace WorkLead
