/*
 * Runs the pets' window: the list on the left, the details and upgrade on the right, and the model
 * in a separate board window. Opening requests the list; its answer fills the cells and selects
 * one through the same handler as a tap, which then updates the marks, details, board and upgrade
 * panel. Buttons for following and renaming send requests, and the display changes when the
 * server's answer arrives. The selection is a pointer to a cell, so it is cleared when the window
 * closes and while the list is being rebuilt.
 */
#include "client/pets/pet_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/config/rows/guilds.hpp"
#include "client/pets/pet_avatar_board_window.hpp"
#include "client/protocol/messages/pets.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/widgets/center_on_child.hpp"

CLASS(PetWindow, UIWindow);
FIELDS(PetWindow, currentPet, itemList, MATERIAL_ITEM_CODE);

using namespace Qm;

namespace {
enum Language { kHelp = 7011, kHelpTitle = 7012, kRenameTitle = 7016, kRenameHint = 7017 };
constexpr const char* kBoardWindow = "PetAvatarBoardWindow";
constexpr float kOtherCells = 0.9f, kAfterTheName = 40;
}  // namespace

void PetWindow::OnInit() {
  SCRIPTED(PetWindow, OnInit);
  Listen<CS_PacketPetInfoRes>({this, &PetWindow::onPetInfoRes});
  Listen<CS_PacketPetFeedRes>({this, &PetWindow::onPetFeedRes});
  Listen<CS_PacketPetEquipRes>({this, &PetWindow::onPetEquipRes});
  Listen<CS_PacketPetEvolRes>({this, &PetWindow::onPetUpgradeRes});
  Listen<CS_PacketPetChangeEvolRes>({this, &PetWindow::onPetChangeShowRes});
  Listen<CS_PacketPetRenameRes>({this, &PetWindow::onPetRenameRes});
  Listen<CS_PacketUserinfoSelfRes>({this, &PetWindow::onSelfInfoRes});
  Listen(MH_RoleInfo, MA_Refresh, [this](Args) { showUpgrade(); });  // the gold may suffice now
}

void PetWindow::OnOpen(Args pars) {
  SCRIPTED(PetWindow, OnOpen, pars);
  // Pairs each button's path with its handler, so that one loop can bind them; the handlers take
  // no argument and must have this signature.
  const std::pair<const char*, void (PetWindow::*)()> buttons[] = {
      {"TopLeft/btn_close", &PetWindow::onBtnCloseClicked},
      {"TopRight/Material/Button", &PetWindow::onBtnMaterialClicked},
      {"Empty/btn_shop", &PetWindow::onBtnShopClicked},
      {"Left/btn_equip", &PetWindow::onBtnEquipClicked},
      {"Left/btn_remove", &PetWindow::onBtnRemoveClicked},
      {"Right/Feed/btn_help", &PetWindow::onBtnHelpClicked},
      {"Right/Feed/btn_change_name", &PetWindow::onBtnRenameClicked},
      {"Right/Upgrade/btn_upgrade", &PetWindow::onBtnUpgradeClicked},
      {"Right/Upgrade/btn_change", &PetWindow::onBtnChangeClicked},
      {"Right/Upgrade/Information/tex_icon1", &PetWindow::onBtnItems0Clicked},
      {"Right/Upgrade/Information/tex_icon2", &PetWindow::onBtnItems1Clicked}};
  for (auto [path, handler] : buttons) OnTap(FullPath(path), Callback<void()>(this, handler));
  for (const char* tab : {"Right/TopButtons/tog_feed", "Right/TopButtons/tog_upgrade"})
    GetChildComponent<Toggle>(FullPath(tab))->SetChange({this, &PetWindow::onTogChanged});
  GetChildComponent<CenterOnChild>(FullPath("Left/pet_view/Grid"))->onCenter = {this, &PetWindow::onCentered};
  refreshMaterail();
  TopUI::Instance().Show({TopName::Riches});
  ClientMsgDispatcher::Instance().Dispatch(MH_Riches, MA_Hide);
  // Hides the main camera while the window is open; OnClose sends the same message with false to
  // bring it back.
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {true});
  AskWhileOpen::Once(Root, [] { PetManager::Instance().petInfoReq(); });  // GameNetHandler repeats it if lost
}

void PetWindow::OnClose() {
  SCRIPTED(PetWindow, OnClose);
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {false});
  // The board is a window of its own and would stay on the screen if it were not closed along with
  // this one.
  UIManager::CloseWindow(kBoardWindow, true);
  TopUI::Instance().HideAll();
  currentPet = nullptr;
}

void PetWindow::SetText(const std::string& path, const std::string& text) {
  GetChildComponent<Label>(FullPath(path))->SetText(text);
}

void PetWindow::onTogChanged() {
  SCRIPTED(PetWindow, onTogChanged);
  const bool feeds = GetChildComponent<Toggle>(FullPath("Right/TopButtons/tog_feed"))->Value();
  // Both tabs report here, and while one is switched off before the other is on, neither may be
  // set. Returning then keeps the current panel instead of showing the upgrade for a moment.
  if (!feeds && !GetChildComponent<Toggle>(FullPath("Right/TopButtons/tog_upgrade"))->Value()) return;
  GetChild(FullPath("Right/Feed"))->SetActive(feeds);
  GetChild(FullPath("Right/Upgrade"))->SetActive(!feeds);
}

void PetWindow::onBtnCloseClicked() {
  SCRIPTED(PetWindow, onBtnCloseClicked);
  UIManager::CloseWindow(kBoardWindow, true);
  UIManager::ReturnOpenWindow();
}

void PetWindow::onBtnHelpClicked() {
  SCRIPTED(PetWindow, onBtnHelpClicked);
  Box::Tell(kHelpTitle, kHelp);
  // The box is looked up after Tell has opened it, and its text is aligned left if it is found.
  if (const auto box = UIManager::GetWindow<MessageBoxWindow>()) box->setShowTextAlign(Alignment::Left);
}

void PetWindow::onBtnShopClicked() { SCRIPTED(PetWindow, onBtnShopClicked); }

// The list of pets

void PetWindow::onPetInfoRes(const Bytes& ms) {
  SCRIPTED(PetWindow, onPetInfoRes, ms);
  // Listening starts in OnInit, so an answer can arrive after the window was closed; it is ignored
  // then.
  if (!IsOpen()) return;
  showFoods();
  showPets();
}

void PetWindow::showPets() {
  SCRIPTED(PetWindow, showPets);
  auto& manager = PetManager::Instance();
  const auto& pets = manager.pets;
  // Read before the cells are refilled and the selection is cleared below. If nothing was
  // selected, the pet that follows the player is taken.
  const auto chosen = Chosen() ? Chosen() : manager.currentPet;  // a new list keeps the selected pet
  GetChild(FullPath("Empty"))->SetActive(pets.empty());
  for (const char* side : {"Left", "Right"}) GetChild(FullPath(side))->SetActive(!pets.empty());
  FillRows(GetChild(FullPath("Left/pet_view/Grid/PetItem")), petList, pets,
           [this](ItemPetInfo& cell, auto& pet, int i) {
             // Cells are filled in the order of `pets`, so an index into one list is valid for the
             // other, as the selection below needs.
             cell.m_Root->name = Format("pet_{0}", i);
             cell.OnTap("frame", {this, &PetWindow::onPetClicked});
             cell.SetData(pet);
           });
  currentPet = nullptr;
  if (pets.empty()) return;
  // A new list brings new records, so the pet is looked up by its id. With ids 7, 9 and 12, a
  // chosen 9 gives place 1, while a pet that has gone gives place 0, the first cell.
  const auto found = std::ranges::find(pets, chosen ? chosen->id : 0, &PetInfo::id);
  const auto place = found == pets.end() ? 0 : found - pets.begin();
  // Selects as a tap would, so the details, board and marks are all brought up to date by one
  // path. The handler expects the frame and finds the cell from its parent.
  onPetClicked(petList[static_cast<std::size_t>(place)]->GetChild("frame"));
}

void PetWindow::onCentered(Node* centered) {
  SCRIPTED(PetWindow, onCentered, centered);
  // Nodes other than a cell's frame are ignored, since the comparison below relies on the frame's
  // parent being the cell's root.
  if (centered->name != "frame") return;
  for (auto& cell : petList) {
    const bool isIt = cell->m_Root.get() == centered->Parent();
    // The centred cell has full size and the others 0.9 of it. This changes the look of the list
    // and leaves the selected pet as it is.
    cell->m_Root->SetLocalScale(Vector3(isIt ? 1 : kOtherCells));
    cell->GetChild("chosen")->SetActive(isIt);
  }
}

void PetWindow::onPetClicked(Node* button) {
  SCRIPTED(PetWindow, onPetClicked, button);
  // Compares the frame's parent with each cell's root; a button that belongs to no cell leaves the
  // selection untouched.
  auto cell =
      std::ranges::find_if(petList, [=](auto& each) { return each->m_Root.get() == button->Parent(); });
  if (cell == petList.end()) return;
  // Set first, because the calls below work on the chosen pet.
  currentPet = cell->get();
  GetChildComponent<CenterOnChild>(FullPath("Left/pet_view/Grid"))->CenterOn(button);
  MarkFollowingPet();
  refreshPet(Chosen());
  ShowPetOnBoard();
  showUpgrade();
}

Maybe<PetAvatarBoardWindow> PetWindow::Board() {
  const auto board = UIManager::GetWindow<PetAvatarBoardWindow>();
  // A window that is found but closed counts as none, so the caller opens it again with a fresh
  // position.
  return board && board->IsOpen() ? board : nullptr;
}

void PetWindow::ShowPetOnBoard() {
  const int code = Chosen()->itemcode;
  const std::string model = PetManager::Row(code)->model;
  // An open board just changes its model and keeps its place; the position is worked out when it
  // has to be opened.
  if (const auto board = Board()) return board->ChangeAvatar(model, code);
  // Passed as a screen point, because the board turns it back into a world position with a camera
  // it looks up itself. The order of the arguments below is the one its OnOpen reads.
  const Vector2 feet(
      GetParentComponent<Camera>()->WorldToScreen(GetChild(FullPath("Left/PetAvatar"))->Position()));
  UIManager::OpenWindow(kBoardWindow, {model, feet, code});
}

void PetWindow::refreshPet(PetManager::Record pet) {
  SCRIPTED(PetWindow, refreshPet, pet);
  auto row = PetManager::Row(pet->itemcode);
  auto& levels = *DataManager::Instance()._petLevelListDatas;
  const int last = static_cast<int>(levels.ListTable::GetUnits()->size());
  // Rows count from 0 and levels from 1, and the level is kept within the table: with 60 rows,
  // level 1 reads row 0, and levels 60 and 70 both read row 59.
  const int need = levels.GetUnit(std::clamp(pet->level, 1, last) - 1);
  ShowName(pet->name.empty() ? row->name : pet->name);
  // The highest level depends on the highest stage reached, not on the looks in use: a pet showing
  // stage 1 with maxevol 2 gets the limit of stage 2.
  const int most = PetManager::Row(PetManager::ItemCodeOfStage(pet->itemcode, pet->maxevol))->maxlevel;
  SetText("Right/Feed/Information/lab_level", Format("{0}/{1}", pet->level, most));
  // The divisor is at least 1, so a row with 0 needed cannot divide by zero. With 30 of 120 the
  // bar stands at 0.25.
  GetChildComponent<ProgressBar>(FullPath("Right/Feed/Information/pet_exp"))
      ->SetValue(static_cast<float>(pet->exp) / static_cast<float>(std::max(need, 1)));
  SetText("Right/Feed/Information/pet_exp/lab_exp", Format("{0}/{1}", pet->exp, need));
  SetText("Right/Feed/Information/lab_skill", PetManager::Instance().getPetSkillDesc(pet));
  ShowFullness(pet->feed);
}

void PetWindow::ShowFullness(int feed) {
  SetText("Right/Feed/Information/lab_feed_degree", Format("{0}/100", feed));
}

// The pet that follows the player

void PetWindow::MarkFollowingPet() {
  const auto along = PetManager::Instance().currentPet;
  // Without a following pet no cell is marked; the test of `along` comes first for that reason.
  for (auto& cell : petList) cell->checkEquiped(along && cell->Data == along);
  // The two conditions are opposites, so one of the buttons is shown and the other hidden.
  GetChild(FullPath("Left/btn_equip"))->SetActive(Chosen() != along);
  GetChild(FullPath("Left/btn_remove"))->SetActive(Chosen() == along);
}

void PetWindow::SetFollowing(bool along) {
  if (!Chosen()) return;
  // One request serves both ways, with `equip` telling them apart. Nothing is marked here;
  // onPetEquipRes does that once the server has agreed.
  Client::Send<CS_PacketPetEquipReq>([&](auto& request) {
    request.petuid = Chosen()->id;
    request.equip = along;
  });
}

void PetWindow::onBtnEquipClicked() {
  SCRIPTED(PetWindow, onBtnEquipClicked);
  // A pet that already follows needs no request.
  if (Chosen() != PetManager::Instance().currentPet) SetFollowing(true);
}

void PetWindow::onBtnRemoveClicked() {
  SCRIPTED(PetWindow, onBtnRemoveClicked);
  SetFollowing(false);
}

void PetWindow::onPetEquipRes(const Bytes& ms) {
  SCRIPTED(PetWindow, onPetEquipRes, ms);
  if (Helper::CheckServerErrorCode(Message::Read<CS_PacketPetEquipRes>(ms)->res)) MarkFollowingPet();
}

// The pet's name

void PetWindow::ShowName(const std::string& name) {
  auto label = GetChildComponent<Label>(FullPath("Right/Feed/Information/lab_name"));
  label->SetText(name);
  label->ProcessedText();  // lays it out, to know its width
  auto pen = GetChild(FullPath("Right/Feed/btn_change_name"));
  Vector3 place = pen->LocalPosition();
  // Puts the pen just behind the name, whatever its length: a label at x 100 with a width of 80
  // gives 100 + 80 + 40 = 220. The height and depth stay as they were.
  place.x = label->node->LocalPosition().x + static_cast<float>(label->Width()) + kAfterTheName;
  pen->SetLocalPosition(place);
}

void PetWindow::onBtnRenameClicked() {
  SCRIPTED(PetWindow, onBtnRenameClicked);
  if (!Chosen()) return;
  // The current name is passed along, and the player's answer comes back to Rename.
  UIManager::OpenWindow("ModifyNameWindow",
                        {Helper::GetLanguage(kRenameTitle), Helper::GetLanguage(kRenameHint),
                         MethodCallback3(this, &PetWindow::Rename), Chosen()->name});
}

void PetWindow::Rename(Args answer) {
  // The answer holds whether it was confirmed and then the new name, which is read just after a
  // confirmation. The pet is tested again because the selection may have been cleared while the
  // box was open, and an unchanged name sends nothing.
  if (!answer.Get<bool>(0) || !Chosen() || answer.Get<std::string>(1) == Chosen()->name) return;
  Client::Send<CS_PacketPetRenameReq>([&](auto& request) {
    request.petuid = static_cast<int>(Chosen()->id);
    request.name = answer.Get<std::string>(1);
  });
}

void PetWindow::onPetRenameRes(const Bytes& ms) {
  SCRIPTED(PetWindow, onPetRenameRes, ms);
  // Takes nothing but the result from the answer; the name is drawn from the chosen pet's record.
  // After the window has closed there may be no chosen pet, hence the test.
  if (Helper::CheckServerErrorCode(Message::Read<CS_PacketPetRenameRes>(ms)->res) && Chosen())
    refreshPet(Chosen());
}
