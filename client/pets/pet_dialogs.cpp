/*
 * Runs two pet dialogs. The first draws each stage of a pet with a camera of its own, marks which
 * stages are in use, available or locked, and asks the server to change the looks; the marks are
 * redrawn when the server agrees. The second takes a list of bag entries into a queue and shows
 * one with each press of its button, closing when the queue is empty. Cameras made for the
 * previews have to be given back, so closing and destroying both release them.
 */
#include "client/pets/pet_dialogs.hpp"

#include "client/config/rows/guilds.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/pets.hpp"
#include "client/resources/optional_files.hpp"
#include "client/world/avatar/pet.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/widgets/second_taps.hpp"

CLASS(PetChooseWindow, UIWindow);
FIELDS(PetChooseWindow, pet, petCfgs);
CLASS(PetResolveWindow, UIWindow);
FIELDS(PetResolveWindow, petDatas);

using namespace Qm;

namespace {
constexpr int kStageText = 7005, kResolveSound = 2020;
const Vector3 kBeforeItsCamera(0, -0.36f, 1.35f);
constexpr float kThreeQuarters = 160;
// Has to match the node names used in SlotPath, since onBtnChangeClicked cuts this prefix off to
// read the slot number.
constexpr std::string_view kSlotName = "Pet_";

std::string SlotPath(int slot, const char* part) { return Format("Mask/Board/Pet_{0}/{1}", slot, part); }
}  // namespace

void PetChooseWindow::OnInit() {
  SCRIPTED(PetChooseWindow, OnInit);
  Listen<CS_PacketPetChangeEvolRes>({this, &PetChooseWindow::onPetChangeShowRes});
}

void PetChooseWindow::OnOpen(Args pars) {
  SCRIPTED(PetChooseWindow, OnOpen, pars);
  OnTap("Mask/Board/Background/btn_close", {this, &PetChooseWindow::onBtnCloseClicked});
  if (!pars.size()) return LogError("PetChooseWindow params error");
  pet = pars.Get<PetManager::Record>(0);
  petCfgs.clear();
  for (int slot = 0; slot < PetManager::kStages; ++slot) {
    // Slots count from 0 and stages from 1, so slot 0 holds the row of stage 1. The later steps
    // rely on this order of petCfgs.
    petCfgs.push_back(PetManager::Row(PetManager::ItemCodeOfStage(pet->itemcode, slot + 1)));
    GetChildComponent<Label>(SlotPath(slot, "lab_name"))
        ->SetText(Format(Helper::GetLanguage(kStageText), slot + 1));
    OnTap(SlotPath(slot, "btn_change"), {this, &PetChooseWindow::onBtnChangeClicked});
  }
  ShowStageMarks();
  showAvatars();
}

void PetChooseWindow::showAvatars() {
  SCRIPTED(PetChooseWindow, showAvatars);
  // Releases the cameras of an earlier call first; otherwise they would pile up each time the
  // previews are drawn.
  ClosePreviews();
  for (int slot = 0; auto& row : petCfgs) {
    auto frame = GetChild(SlotPath(slot++, "Avatar"));
    Camera* camera = AvatarCameras::Instance->AddCamera(GetParentComponent<Camera>(), frame->Find("TopLeft"),
                                                        frame->Find("BottomRight"));
    cameras.emplace_back(camera);
    // Runs when the model file has arrived, possibly after the loop has ended, so it keeps its own
    // copies of the camera pointer and the row. The model becomes a child of the camera's node,
    // which makes the position below relative to that camera.
    const auto show = [camera, row](bool isHere) {
      if (!isHere) return;
      Node* model = Pet::Load(row->model, row->itemcode, camera->node)->node;
      model->SetLocalPosition(kBeforeItsCamera);
      model->SetLocalAngles({0, kThreeQuarters, 0});
    };
    OptionalFiles::Fetch(camera->node, Pet::PathOf(row->model), {camera, show});
  }
}

void PetChooseWindow::ClosePreviews() {
  // The list is emptied before the cameras are deleted, so calling this from OnClose and again
  // from OnDestroy deletes nothing twice. A camera or the manager may already be gone when the
  // scene is torn down, hence both tests.
  for (auto& camera : std::exchange(cameras, {}))
    if (camera && AvatarCameras::Instance) AvatarCameras::Instance->DelCamera(camera.get());
}

void PetChooseWindow::OnClose() {
  SCRIPTED(PetChooseWindow, OnClose);
  ClosePreviews();
}

void PetChooseWindow::OnDestroy() {
  // Also releases the previews when the window is destroyed without having been closed.
  ClosePreviews();
  UIWindow::OnDestroy();
}

void PetChooseWindow::ShowStageMarks() {
  auto& manager = PetManager::Instance();
  if (auto latest = manager.getPet(pet->id)) pet = latest;  // each new list replaces the records
  for (int slot = 0; auto& row : petCfgs) {
    // With curevol 1 and maxevol 2, stage 1 is marked as in use, stage 2 gets the change button
    // and stage 3 is shown as not open. These three marks exclude each other as long as curevol
    // does not exceed maxevol.
    const int stage = slot + 1;
    GetChild(SlotPath(slot, "spr_on_use"))->SetActive(stage == pet->curevol);
    GetChild(SlotPath(slot, "btn_change"))->SetActive(stage != pet->curevol && stage <= pet->maxevol);
    GetChild(SlotPath(slot, "spr_not_open"))->SetActive(stage > pet->maxevol);
    // Marks the stage whose item code the following pet has, which is independent of the three
    // marks above. The slot number advances here, at its last use in the round.
    GetChild(SlotPath(slot++, "spr_equip"))
        ->SetActive(manager.currentPet && manager.currentPet->itemcode == row->itemcode);
  }
}

void PetChooseWindow::onBtnChangeClicked(Node* button) {
  SCRIPTED(PetChooseWindow, onBtnChangeClicked, button);
  Client::Send<CS_PacketPetChangeEvolReq>([&](auto& request) {
    request.petuid = pet->id;
    // The button's parent is the slot's node: "Pet_1" leaves "1", which becomes stage 2.
    request.evol = std::stoi(button->Parent()->name.substr(kSlotName.size())) + 1;
  });
}

void PetChooseWindow::onBtnCloseClicked() {
  SCRIPTED(PetChooseWindow, onBtnCloseClicked);
  UIManager::CloseWindow(Name(), true);
}

void PetChooseWindow::onPetChangeShowRes(const Bytes& ms) {
  SCRIPTED(PetChooseWindow, onPetChangeShowRes, ms);
  // The listener exists from OnInit on, so an answer may come before a pet has been set.
  if (Helper::CheckServerErrorCode(Message::Read<CS_PacketPetChangeEvolRes>(ms)->res) && pet)
    ShowStageMarks();
}

void PetResolveWindow::OnOpen(Args pars) {
  SCRIPTED(PetResolveWindow, OnOpen, pars);
  petDatas = pars.Get<std::vector<BagData>>(0);
  // The queue is used up while the windows are shown; petDatas keeps the full list.
  que.assign(petDatas.begin(), petDatas.end());
  SoundController::Instance->PlaySoundEffect(kResolveSound);
  OnTap("Mask/Board/btn_ok", {this, &PetResolveWindow::OnBtnOkClicked});
  // Shows the first entry without a tap. An empty list closes the window at once by the same path.
  OnBtnOkClicked();
}

void PetResolveWindow::ShowRewardSlot(int slot, int code) {
  auto item = ItemDataManager::Instance().GetItem(code);
  const std::string path = Format("Mask/Board/Reward/{0}/", slot);
  ItemPicture::Show(GetChildComponent<Image>(path + "tex_icon"), item);
  Helper::SetCommomItemQuality(GetChildComponent<Sprite>(path + "spr_quality"), item->Quality);
  GetChildComponent<Label>(path + "lab_name")->SetText(item->Name);
}

// Slot 1 shows the duplicate pet and slot 2 the item given for it, both found through the pet's
// row. The amount belongs to slot 2 alone.
void PetResolveWindow::setData(BagData entry) {
  SCRIPTED(PetResolveWindow, setData, entry);
  auto row = PetManager::Row(entry.ID);
  ShowRewardSlot(1, entry.ID);
  ShowRewardSlot(2, row->retcode);
  GetChildComponent<Label>("Mask/Board/Reward/2/lab_count")->SetText(std::to_string(row->num));
}

void PetResolveWindow::OnBtnOkClicked() {
  SCRIPTED(PetResolveWindow, OnBtnOkClicked);
  if (que.empty()) {
    UIManager::CloseWindow(Name(), true);
    return;
  }
  SecondTaps::Ignore();  // a double tap must not skip the next pet
  // Copied, because a reference to the front would dangle after pop_front.
  const BagData next = que.front();
  que.pop_front();
  setData(next);
}
