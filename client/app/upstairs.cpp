#include "client/ui/upstairs.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/model/room/room.hpp"
#include "client/world/scene/overlook.hpp"
#include "client/world/scene/scene_input_receiver.hpp"

void Upstairs::SelfRiches(int& gold, int& diamond, int& tili) {
  if (auto self = RoleManager::Instance().SelfData())
    gold = self->Gold, diamond = self->Diamond, tili = self->Tili;
}

bool Upstairs::IsGaming() { return Room::IsGaming(); }
void Upstairs::SceneClick(Vector2 screenPoint) { SceneInputReceiver::Tap(screenPoint); }

void Upstairs::SceneDrag(Vector2 delta) {
  if (Overlook::Instance) Overlook::Instance->Drag(delta);
}

void Upstairs::ScenePress(bool down) {
  if (Overlook::Instance) Overlook::Instance->OnPress(down);
}
