/*
 * Drives the window where a player looks after the babies, with a growth page, an items page and a
 * 3D preview on which clothes are tried. Tapping a row changes the preview's outfit alone;
 * CheckEquipChanged compares it with the saved record and lights the save button's red dot. That
 * dot is the shared flag for unsaved changes: leaving the items page, the baby or the window first
 * goes through AskToSaveLook, whose answer reaches a Do... method that saves or reverts before
 * moving on. Server answers then refresh the info, the list and the model.
 */
#include "client/babies/baby_growth_window.hpp"

#include "client/babies/baby_bag_item.hpp"
#include "client/core/path_manager.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/babies/baby_texts.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/animation/tween.hpp"
#include "engine/base/sort.hpp"
#include "engine/templates/template.hpp"

CLASS(BabyGrowthWindow, UIWindow);
FIELDS(BabyGrowthWindow, m_babyId, m_Baby, CameraBaby, m_layerSelect, m_ToggleBaby, m_ToggleGrowth,
       m_ToggleItems, m_SaveRedDot, _SelectSecond, times, secondClassification, _SecondClassificationNum,
       _SecondClassificationName, m_loopSrollViewItems);

using namespace Qm;

namespace {

enum Language { kAskToSave = 8422, kSaved = 8423 };
// kItemsPage is the optional second opening parameter. OnBtnShop stores it in param so that the
// window comes back on the items page.
constexpr int kTabs = 10, kUsesUntilCleaned = 10, kItemsPage = 1;
const std::string kRight = "Mask/BoardRight/", kLeft = "Mask/BoardLeft/", kGrowth = kRight + "layerGrowth/",
                  kItems = kRight + "layerItems/", kTabStrip = kItems + "SecondClassification/Scroll View";

std::shared_ptr<Item> ItemByCode(int code) { return ItemDataManager::Instance().GetItem(code); }

}  // namespace

void BabyGrowthWindow::OnInit() {
  SCRIPTED(BabyGrowthWindow, OnInit);
  Listen<CS_PacketBabyInfoRes>({this, &BabyGrowthWindow::OnBabyInfoRes});
  Listen<CS_PacketBabyEvolRes>({this, &BabyGrowthWindow::OnBabyEvolUpRes});
  Listen<CS_PacketBabyRenameRes>({this, &BabyGrowthWindow::OnBabyRenameRes});
  Listen<CS_PacketBabyAvatarRes>({this, &BabyGrowthWindow::OnBabyEquipRes});
  // Rows of the bag send this question to learn whether the preview wears their garment;
  // OnAvatarSelectCheck replies.
  Listen(MH_Baby, MA_BabyAvatarSelect, {this, &BabyGrowthWindow::OnAvatarSelectCheck});
}

void BabyGrowthWindow::OnDestroy() {
  SCRIPTED(BabyGrowthWindow, OnDestroy);
  ClosePreview();
  UIWindow::OnDestroy();
}

void BabyGrowthWindow::OnOpen(Args pars) {
  SCRIPTED(BabyGrowthWindow, OnOpen, pars);
  TopUI::Instance().Show({TopName::Riches});
  const std::pair<std::string, void (BabyGrowthWindow::*)()> buttons[] = {
      {"Mask/TopLeft/Return", &BabyGrowthWindow::onBtnReturnClicked},
      {"Mask/TopLeft/btnHelp", &BabyGrowthWindow::OnBtnHelp},
      {kGrowth + "name/btnChangeName", &BabyGrowthWindow::OnBtnChangeName},
      {kGrowth + "items/item1/frame", &BabyGrowthWindow::OnShowTips1},
      {kGrowth + "items/item2/frame", &BabyGrowthWindow::OnShowTips2},
      {kGrowth + "items/item3/frame", &BabyGrowthWindow::OnShowTips3},
      {kGrowth + "btn_Evolution", &BabyGrowthWindow::OnBtnEvolution},
      {kItems + "Shop", &BabyGrowthWindow::OnBtnShop},
      {kLeft + "select/btnLeft", &BabyGrowthWindow::OnBtnLeft},
      {kLeft + "select/btnRight", &BabyGrowthWindow::OnBtnRight},
      {kLeft + "btn_save", &BabyGrowthWindow::OnBtnSave}};
  for (auto& [path, handler] : buttons) OnTap(path, Callback<void()>(this, handler));
  m_ToggleGrowth = GetChildComponent<Toggle>(kRight + "Top/ToggleGrowth");
  m_ToggleItems = GetChildComponent<Toggle>(kRight + "Top/ToggleItems");
  for (auto& toggle : {m_ToggleGrowth, m_ToggleItems})
    toggle->SetChange({this, &BabyGrowthWindow::UpdatePages});
  // Besides being a picture, the dot's active state is what the save and leave paths test for
  // unsaved changes, so hiding it also means "nothing to save".
  m_SaveRedDot = GetChild(kLeft + "btn_save/redSpr");
  m_SaveRedDot->SetActive(false);
  GetChild(kLeft + "btn_save")->SetActive(false);
  ListenerOf(kLeft + "dizuo/AvatarShow")->SetDrag({this, &BabyGrowthWindow::OnDrag});

  OpenPreview(pars.Get<int>(0, 0));
  for (auto& toggle : m_ToggleBaby) toggle->SetChange({this, &BabyGrowthWindow::OnChangeBaby});
  if (auto record = Record()) Show(std::make_shared<BabyData>(record));
  RefreshBabyInfo();

  auto cell = Assets::Load<Template>(PathManager::Instance().GetUITemplatePath("BabyBagItem") + ".tmpl");
  rowTemplate = cell;
  // Stays null if the template could not be loaded.
  row = cell ? cell->root : nullptr;
  const auto grid = GetChild(kTabStrip + "/Grid");
  for (int i = 0; i < kTabs; ++i) {
    Node* tab = PrefabManager::Instantiate(grid->Need("Toggle"), grid);
    // The copies become item_00 to item_09, which leaves the name "Toggle" to the template tab
    // that is looked up again in each round and hidden after the loop.
    tab->name = Format("item_{0:00}", i);
    tab->SetActive(false);
    secondClassification.emplace_back(tab->Get<Toggle>())
        ->SetChange({this, &BabyGrowthWindow::OnSwitchSecondClassification});
  }
  grid->Need("Toggle")->SetActive(false);
  // Comes last because switching a toggle can run UpdatePages, and the items page needs the tabs
  // and the row template built above. Without a second parameter the toggles keep their state.
  if (pars.size() > 1) (pars.Get<int>(1) == kItemsPage ? m_ToggleItems : m_ToggleGrowth)->SetValue(true);
}

void BabyGrowthWindow::OnClose() {
  SCRIPTED(BabyGrowthWindow, OnClose);
  ClosePreview();
}

void BabyGrowthWindow::RefreshBabyInfo() { SCRIPTED(BabyGrowthWindow, RefreshBabyInfo); }
void BabyGrowthWindow::OnShowTips1() { SCRIPTED(BabyGrowthWindow, OnShowTips1); }
void BabyGrowthWindow::OnShowTips2() { SCRIPTED(BabyGrowthWindow, OnShowTips2); }
void BabyGrowthWindow::OnShowTips3() { SCRIPTED(BabyGrowthWindow, OnShowTips3); }

// Unsaved changes

void BabyGrowthWindow::AskToSaveLook(OnBoolChange answer) {
  // Without unsaved changes the answer is called at once with false, so callers continue the same
  // way whether or not a box was shown.
  if (m_SaveRedDot->Active())
    Box::Ask("baby_tab_things", kAskToSave, answer, {"baby_look_keep", "baby_look_drop", true});
  else
    answer(false);
}

void BabyGrowthWindow::SaveOrRevertLook(bool save) {
  if (save)
    OnBtnSave();
  else if (m_SaveRedDot->Active())
    ShowSavedLook();
  // Cleared after both branches, because OnBtnSave and the revert test the dot themselves;
  // clearing it earlier would send and restore nothing.
  m_SaveRedDot->SetActive(false);
}

void BabyGrowthWindow::ShowSavedLook() {
  const auto record = Record();
  // While the growth scene runs the model is left alone, so an info answer arriving meanwhile
  // cannot replace it.
  if (!record || isGrowing) return;
  auto data = std::make_shared<BabyData>(record);
  // The same baby at the same stage just changes its clothes on the existing model. If the record
  // has moved from stage 1 to stage 2, a different model is needed and Show loads it.
  if (m_Baby && m_Baby->babyData->id == data->id && m_Baby->babyData->evol == data->evol)
    m_Baby->UpdateBaby(data);
  else
    Show(data);
}

void BabyGrowthWindow::OnBabyShown() {
  CheckEquipChanged();
  // The rows' worn marks depend on the preview, so they are asked to refresh once a new model
  // stands there.
  ClientMsgDispatcher::Instance().Dispatch(MH_Baby, MA_BagItemEquip, {});
}

// The pages: growth and items

void BabyGrowthWindow::UpdatePages() {
  SCRIPTED(BabyGrowthWindow, UpdatePages);
  if (const auto changed = Toggle::Current(); changed && !changed->Value())
    return;  // ignores the tab that was switched off
  // Outfits are tried on from the items page, so the question belongs to the switch back to
  // growth.
  if (m_ToggleGrowth->Value())
    AskToSaveLook({this, &BabyGrowthWindow::DoChangePage});
  else
    DoChangePage(false);
}

void BabyGrowthWindow::DoChangePage(bool save) {
  SCRIPTED(BabyGrowthWindow, DoChangePage, save);
  SaveOrRevertLook(save);
  // The page comes from the toggles; the parameter concerns the outfit alone.
  const bool showsItems = !m_ToggleGrowth->Value();
  GetChild(kRight + "layerGrowth")->SetActive(!showsItems);
  GetChild(kRight + "layerItems")->SetActive(showsItems);
  GetChild(kLeft + "btn_save")->SetActive(showsItems);
  if (!showsItems) return;
  for (int i = 0; auto& tab : secondClassification) {
    // Selecting silently keeps OnSwitchSecondClassification from running, as the list is filled
    // once below.
    tab->SetSilently(i == 0);
    // With a count of 3, tabs 0 to 2 appear and 3 to 9 stay hidden. The name list needs an entry
    // for each visible tab, since at() throws past its end.
    tab->node->SetActive(i < _SecondClassificationNum.at(0));
    if (tab->node->Active())
      for (auto* label : {"Background/Label_fen", "Checkmark/Label_lv"})
        tab->node->Need(label)->Need<Label>()->SetText(
            Helper::GetLanguage(_SecondClassificationName.at(static_cast<std::size_t>(i))));
    ++i;
  }
  _SelectSecond = 0;
  GetChildComponent<ScrollView>(kTabStrip)->ResetPosition();
  GetChildComponent<Grid>(kTabStrip + "/Grid")->Reposition();
  UpdateItems();
  CheckEquipChanged();
}

void BabyGrowthWindow::OnSwitchSecondClassification() {
  SCRIPTED(BabyGrowthWindow, OnSwitchSecondClassification);
  const auto on = std::ranges::find_if(secondClassification, [](auto& tab) { return tab->Value(); });
  const int chosen = static_cast<int>(on - secondClassification.begin());
  // A switch can notify for the tab going off as well as the one going on. Having no tab on, or
  // the one already shown, is ignored, so the list is not rebuilt twice.
  if (on == secondClassification.end() || chosen == _SelectSecond) return;
  _SelectSecond = chosen;
  UpdateItems();
}

void BabyGrowthWindow::UpdateItems() {
  SCRIPTED(BabyGrowthWindow, UpdateItems);
  enum Tab { kClothes, kWings, kBag };
  constexpr int kFirstWings = 804;  // sub-type; lower ones are hair, bodies and faces
  auto& manager = BabyManager::Instance();
  std::vector<BagData> items;
  if (_SelectSecond == kBag) items = manager.GetItems();
  // Sub-type 803 lands under clothes and 804 under wings. No garment matches kBag, so that tab
  // holds just what GetItems returned.
  for (auto& garment : manager.babyAvatars)
    if (_SelectSecond == (ItemByCode(garment->itemcode)->SubType < kFirstWings ? kClothes : kWings))
      items.push_back({garment->itemcode, garment->sec});
  Sort(items, [this](auto& left, auto& right) { return CompareByUse(left, right); });
  ShowShopItems(items);
}

void BabyGrowthWindow::ShowShopItems(std::vector<BagData> items) {
  SCRIPTED(BabyGrowthWindow, ShowShopItems, items);
  m_loopSrollViewItems = items;
  const auto view = GetChildComponent<ScrollView>(kItems + "DragablePanel");
  const auto loop = view->node->Need<UIScrollViewLoop>();
  Args rows;
  for (auto& item : items) rows.Add(item);
  GetChild(kItems + "Empty")->SetActive(items.empty());
  // If the loop can take the new rows, matched by item ID, the work ends here; otherwise the view
  // is reset and the loop set up from the row template.
  if (loop->Refill(rows, [](Value item) { return item.To<BagData>().ID; })) return;
  view->ResetPosition();
  view->MoveBy(view->node->Need<Panel>()->ClipOffset());
  loop->Init(row.get(), rows, UIScrollViewLoop::DelegateHandler(this, &BabyGrowthWindow::OnRefreshItem));
  view->ResetPosition();
}

int BabyGrowthWindow::CompareByUse(BagData left, BagData right) {
  SCRIPTED(BabyGrowthWindow, CompareByUse, left, right);
  // The flags lie four bits apart because they are added once per owned copy: up to 15 copies fit
  // before a sum spills into the next flag. Leaving kIsOldEnough aside, one fitting copy that is
  // worn gives 0x1110000, while two fitting unworn copies give 0x1200000 and rank higher.
  constexpr unsigned kIsGarment = 1 << 24, kFits = 1 << 20, kIsWorn = 1 << 16, kIsOldEnough = 1 << 12;
  const auto baby = Record();
  auto weight = [&](int code) {
    const auto item = ItemByCode(code);
    // Items that are not garments weigh 0, and so does everything when there is no baby record,
    // which makes all rows equal.
    if (!baby || !BabyManager::IsGarment(*item)) return 0u;
    unsigned sum = kIsGarment;
    for (auto& garment : BabyManager::Instance().babyAvatars) {
      if (garment->itemcode != code) continue;
      if (item->Gender == Gender::Both || static_cast<int>(item->Gender) == static_cast<int>(baby->gender))
        sum += kFits;
      if (garment->babyid) sum += kIsWorn;
      if (item->Value < baby->evol) sum += kIsOldEnough;
    }
    return sum;
  };
  const unsigned ofLeft = weight(left.ID), ofRight = weight(right.ID);
  // Turned round from the usual comparison: a lighter left side gives 1, so heavier rows come
  // first.
  return ofLeft < ofRight ? 1 : ofLeft > ofRight ? -1 : 0;
}

void BabyGrowthWindow::OnRefreshItem(Node* go, Value data) {
  SCRIPTED(BabyGrowthWindow, OnRefreshItem, go, data);
  auto& manager = BabyManager::Instance();
  const int code = data.To<BagData>().ID;
  BagData shown = manager.GetItem(code);
  // The row's data is looked up afresh by code rather than taken from the list entry. A garment
  // without an owned copy falls back to the plain item.
  if (auto garment = BabyManager::IsGarment(*ItemByCode(code)) ? manager.GetBabyAvatar(code) : nullptr)
    shown = {code, garment->sec};
  go->Need<BabyBagItem>()->SetData(shown, {this, &BabyGrowthWindow::OnSelect}, m_babyId);
}

// Trying clothes on

void BabyGrowthWindow::OnSelect(Value par) {
  SCRIPTED(BabyGrowthWindow, OnSelect, par);
  const auto item = par.To<Held<Item>>();
  // Negative means the item has no place on the body, so the tap leaves the outfit unchanged.
  const int place = BabyManager::IsGarment(*item) ? BabyData::GetBabyPart(item->SubType) : -1;
  if (const auto record = Record(); record && m_Baby && place >= 0) {
    int code = item->ID;
    if (m_Baby->babyData->mParts.at(static_cast<std::size_t>(place)) == code) {  // a second tap takes it off
      const auto first = std::ranges::find_if(record->defaultavatar, [&](int other) {
        return BabyData::GetBabyPart(ItemByCode(other)->SubType) == place;
      });
      // Taking a garment off puts back the baby's default one for the same place, or 0 if the
      // defaults have none there.
      code = first == record->defaultavatar.end() ? 0 : *first;
    }
    PutOn(place, code);
    CheckEquipChanged();
  }
  // Each tap counts, whether or not it changed the outfit. Taps 1 to 9 return here; the tenth
  // resets the counter and unloads unused assets.
  if (++times < kUsesUntilCleaned) return;
  times = 0;
  Common::ResourceManager::UnloadUnusedAssets();
}

bool BabyGrowthWindow::CheckEquipChanged() {
  SCRIPTED(BabyGrowthWindow, CheckEquipChanged);
  const auto record = Record();
  // Compares whole outfits instead of noting taps, so putting a garment on and taking it off again
  // clears the dot. Without a record or a model nothing counts as changed.
  const bool isChanged = record && m_Baby && BabyData(record).mParts != m_Baby->babyData->mParts;
  m_SaveRedDot->SetActive(isChanged);
  return isChanged;
}

void BabyGrowthWindow::OnBtnSave() {
  SCRIPTED(BabyGrowthWindow, OnBtnSave);
  // The dot stays lit after sending; OnBabyEquipRes checks it again once the server has accepted
  // the outfit.
  if (m_SaveRedDot->Active()) SendOutfit();
}

void BabyGrowthWindow::OnAvatarSelectCheck(Args pars) {
  SCRIPTED(BabyGrowthWindow, OnAvatarSelectCheck, pars);
  // Writes nothing when the garment is not worn, because the asking row has already put false
  // there.
  if (Wears(pars.Get<int>(0))) pars.Get<Args>(1)[0] = true;
}

void BabyGrowthWindow::OnDrag(Node* go, Vector2 delta) {
  SCRIPTED(BabyGrowthWindow, OnDrag, go, delta);
  RotateBaby(delta);
}

// Choosing a baby, and leaving

void BabyGrowthWindow::OnBtnLeft() {
  SCRIPTED(BabyGrowthWindow, OnBtnLeft);
  AskToSaveLook({this, &BabyGrowthWindow::DoChangeBaby});
}

void BabyGrowthWindow::OnBtnRight() {
  SCRIPTED(BabyGrowthWindow, OnBtnRight);
  // Both arrows do the same, as DoChangeBaby goes to the other baby in either direction.
  AskToSaveLook({this, &BabyGrowthWindow::DoChangeBaby});
}

void BabyGrowthWindow::DoChangeBaby(bool save) {
  SCRIPTED(BabyGrowthWindow, DoChangeBaby, save);
  // Settles the old baby's outfit while m_babyId still names that baby. It also clears the dot,
  // without which OnChangeBaby below would ask again.
  SaveOrRevertLook(save);
  SelectBabyToggle(OtherBabyId());
  OnChangeBaby();
}

void BabyGrowthWindow::OnChangeBaby() {
  SCRIPTED(BabyGrowthWindow, OnChangeBaby);
  const int chosen = SelectedBabyId();
  // Also stops repeated notifications, since m_babyId already equals the chosen baby after the
  // first one.
  if (!chosen || chosen == m_babyId) return;
  if (m_SaveRedDot->Active()) {
    // The toggle goes back to the current baby until the question is answered; DoChangeBaby then
    // makes the switch.
    SelectBabyToggle(m_babyId);
    return OnBtnLeft();  // asks whether to save first
  }
  m_babyId = chosen;
  ChangeBaby();
}

void BabyGrowthWindow::ChangeBaby() {
  SCRIPTED(BabyGrowthWindow, ChangeBaby);
  if (auto record = Record()) Show(std::make_shared<BabyData>(record));
  RefreshBabyInfo();
  // The order and the rows depend on the baby, so an open list is rebuilt. On the growth page this
  // can wait, because DoChangePage fills the list when the items page opens.
  if (!m_ToggleGrowth->Value()) UpdateItems();
}

void BabyGrowthWindow::onBtnReturnClicked() {
  SCRIPTED(BabyGrowthWindow, onBtnReturnClicked);
  AskToSaveLook({this, &BabyGrowthWindow::DoReturn});
}

void BabyGrowthWindow::DoReturn(bool save) {
  SCRIPTED(BabyGrowthWindow, DoReturn, save);
  SaveOrRevertLook(save);
  UIManager::ReturnOpenWindow();
}

void BabyGrowthWindow::OnBtnHelp() {
  SCRIPTED(BabyGrowthWindow, OnBtnHelp);
  Box::Tell("baby_tasks", Texts::kAboutTasks);
}

void BabyGrowthWindow::OnBtnChangeName() {
  SCRIPTED(BabyGrowthWindow, OnBtnChangeName);
  if (Record()) UIManager::OpenWindow("BabyModifyNameWindow", {m_babyId});
}

void BabyGrowthWindow::OnBtnEvolution() {
  SCRIPTED(BabyGrowthWindow, OnBtnEvolution);
  if (Record()) growth.Ask<CS_PacketBabyEvolReq>([&](auto& request) { request.babyid = m_babyId; });
}

void BabyGrowthWindow::OnBtnShop() {
  SCRIPTED(BabyGrowthWindow, OnBtnShop);
  if (!Helper::GetGlobalConfig("BABY_SHOP_OPEN")) return TopUI::Instance().ShowTip(Texts::kShopOpensSoon);
  m_SaveRedDot->SetActive(false);
  // Has the shape OnOpen reads: {7, 1} would bring back baby 7 on the items page.
  param = {m_babyId, kItemsPage};  // reopens with the same baby
  UIManager::OpenWindow("BabyShopWindow", {m_babyId});
}

// Answers, already handled by BabyManager

void BabyGrowthWindow::OnBabyInfoRes(const Bytes& ms) {
  SCRIPTED(BabyGrowthWindow, OnBabyInfoRes, ms);
  RefreshBabyInfo();
  if (!m_ToggleGrowth->Value()) UpdateItems();   // the partner may have bought clothes
  // An outfit still being tried on is kept instead of being overwritten by the saved one.
  if (!m_SaveRedDot->Active()) ShowSavedLook();  // the partner may have changed the look
  MergePartnerChanges();
}

void BabyGrowthWindow::OnBabyEvolUpRes(const Bytes& ms) {
  SCRIPTED(BabyGrowthWindow, OnBabyEvolUpRes, ms);
  const auto answer = Message::Read<CS_PacketBabyEvolRes>(ms);
  // Ends the player's own request before the result is checked, so a refused one is finished too.
  if (answer->usersn == RoleManager::Instance().UID()) growth.End();
  if (answer->res != ret_error_code::ERROR_NONE) return;
  const auto record = BabyManager::Instance().GetBaby(answer->babyid);
  // The scene is for the player who asked; when the partner did, this client just sends the
  // refresh message below.
  if (record && answer->usersn == RoleManager::Instance().UID()) {
    constexpr float kSeconds = 1;
    isGrowing = true;
    // With the controls hidden, the player cannot switch, save or leave through them during the
    // scene.
    for (const auto& path : {std::string("Mask/TopLeft"), std::string("Mask/TopRight"),
                             std::string("Mask/BoardRight"), kLeft + "select", kLeft + "btn_save"})
      GetChild(path)->SetActive(false);
    Tween::Move(GetChild(kLeft + "dizuo"), {0, 120, 0}, kSeconds);
    Tween::Scale(GetChild(kLeft + "dizuo"), {1.25f, 1.25f, 1}, kSeconds);
    // Two separate copies, so setting the new stage on one leaves the other as it was.
    auto before = std::make_shared<BabyData>(record), after = std::make_shared<BabyData>(record);
    after->evol = answer->newevol;
    // Waits as long as the two tweens last, so the next window opens when the enlarged pedestal
    // has come to rest.
    TimerManager::Instance().AddTimer(kSeconds, {this, &BabyGrowthWindow::OnGrown}, {before, after});
  }
  ClientMsgDispatcher::Instance().Dispatch(MH_Baby, MA_RefreshBaby, {});
}

void BabyGrowthWindow::OnGrown(Args stages) {
  // The window may have been closed during that second.
  if (!IsOpen()) return;
  param = {m_babyId};
  // If the scene cannot open, this window is left as well, because its controls are already
  // hidden.
  if (!UIManager::OpenWindow("BabyEvolutionWindow", stages)) UIManager::ReturnOpenWindow();
}

void BabyGrowthWindow::OnBabyRenameRes(const Bytes& ms) {
  SCRIPTED(BabyGrowthWindow, OnBabyRenameRes, ms);
  const auto answer = Message::Read<CS_PacketBabyRenameRes>(ms);
  if (answer->res != ret_error_code::ERROR_NONE) return;
  RefreshBabyInfo();
  if (answer->babyid != m_babyId || !m_Baby) return;
  // The model holds its own copy of the data, so the new name has to be written there before it is
  // shown.
  m_Baby->babyData->name = answer->name;
  m_Baby->ShowName(true, true);
}

void BabyGrowthWindow::OnBabyEquipRes(const Bytes& ms) {
  SCRIPTED(BabyGrowthWindow, OnBabyEquipRes, ms);
  if (Message::Read<CS_PacketBabyAvatarRes>(ms)->res != ret_error_code::ERROR_NONE) return;
  TopUI::Instance().ShowTip(kSaved);
  if (!m_ToggleGrowth->Value()) UpdateItems();
  // The dot goes out if the saved outfit now matches the preview, and stays if another garment was
  // put on while the answer was under way.
  CheckEquipChanged();
}
