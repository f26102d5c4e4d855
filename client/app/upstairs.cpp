#include "client/core/upstairs.hpp"

#include "client/app/game_updater.hpp"
#include "client/core/elsewhere.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/room/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/overlook.hpp"
#include "client/world/scene/scene_input_receiver.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/scene/work_lead.hpp"

void Upstairs::SelfRiches(int& gold, int& diamond, int& tili) {
  if (auto self = RoleManager::Instance().SelfData())
    gold = self->Gold, diamond = self->Diamond, tili = self->Tili;
}

bool Upstairs::IsGaming() { return Room::IsGaming(); }
bool Upstairs::HasStarReward(int id) { return MusicManager::Instance().HasStarReward(id); }

void Upstairs::ChangeScene(const std::string& scene, MethodCallback1 arrived, int loadingPicture) {
  SceneManager::Instance().ChangeScene(scene, arrived, loadingPicture);
}

void Upstairs::AddWorkLead(Args steps) { WorkLead::WorkLeadPack::AddWorkLead(steps); }
void Upstairs::SceneClick(Vector2 screenPoint) { SceneInputReceiver::Tap(screenPoint); }

void Upstairs::SceneDrag(Vector2 delta) {
  if (Overlook::Instance) Overlook::Instance->Drag(delta);
}

void Upstairs::ScenePress(bool down) {
  if (Overlook::Instance) Overlook::Instance->OnPress(down);
}

Object* Upstairs::FindWindow(const std::string& name) { return Qm::UIManager::GetWindow(name); }

void Upstairs::FetchAdverts() {
  if (auto updater = GameUpdater::Instance()) updater->Run(updater->DonloadChargeAd(), "DonloadChargeAd");
}

void Upstairs::ClearRoomChat() { Elsewhere::Call("ChatManager.ClearChannel"); }

bool Upstairs::PetLevelUp() { return Elsewhere::Get("PetManager.isLevelUp", false); }
bool Upstairs::TakePetReminder() {
  const bool hungry = Elsewhere::Get("PetManager.needMsgFeed", false);
  Elsewhere::Set("PetManager.needMsgFeed", false);
  return hungry;
}

void Upstairs::ReportGain(const std::string& source, const std::vector<int>& items,
                          const std::vector<int>& counts) {
  Elsewhere::Call("AliCollection.gainItems", {source, items, counts});
}

bool Upstairs::MayOpenWindow(const std::string& window, std::string&) {
  return Elsewhere::Get("GuideManager.CheckCanOpenWindow", true, {window});
}
