#pragma once
// Precompiled header of the managers, the world and the features. A change to any header below recompiles
// them all, so headers of a feature do not belong here.
#include <condition_variable>

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/core/singleton.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_data.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/records/rooms.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/animation/animator.hpp"
#include "engine/animation/tween.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/audio_source.hpp"
#include "engine/widgets/widgets.hpp"
