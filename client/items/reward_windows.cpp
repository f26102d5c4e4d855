#include "client/items/reward_windows.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/core/spans.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"

using Qm::UIManager;

CLASS(ShowRewardWindow, UIWindow);
FIELDS(ShowRewardWindow, RewardDic, RewardIds, RewardNums, IsFive, m_Callback);
CLASS(FragmentSynthesisWindow, UIWindow);
FIELDS(FragmentSynthesisWindow, tip1Lab, itemTex, frame, item);
CLASS(FragmentItemTipWindow, UIWindow);

namespace {
constexpr const char *kBoard = "Mask/Sign/Right/Board", *kGrid = "Mask/Sign/Right/Board/DragablePanel/Grid",
                     *kCell = "Mask/Sign/Right/Board/DragablePanel/Grid/RewardItem";
constexpr int kForEverText = 123;
}  // namespace

void ShowRewardWindow::OnOpen(Args pars) {
  SCRIPTED(ShowRewardWindow, OnOpen, pars);
  IsFive = pars.size() != 2;
  if (IsFive) {
    RewardIds = pars.Get<std::vector<int>>(0);
    RewardNums = pars.Get<std::vector<int>>(1);
  } else {
    RewardDic = pars.Get<std::map<int, int>>(0);
  }
  try {
    m_Callback = pars.Get<MethodCallback1>(IsFive ? 2 : 1, nullptr);
  } catch (const std::exception&) {  // whatever else stands there counts as none
    m_Callback = nullptr;
  }
  InitUI();
}

void ShowRewardWindow::InitUI() {
  SCRIPTED(ShowRewardWindow, InitUI);
  for (const char* path : {kBoard, "Mask"}) OnTap(path, {this, &ShowRewardWindow::OnBoardClicked});
  FillReward();
}

void ShowRewardWindow::FillReward() {
  SCRIPTED(ShowRewardWindow, FillReward);
  GetChild(kCell)->SetActive(false);
  for (auto& cell : RewardGoList) cell->SetActive(false);
  IsFive ? FillFive() : FillSignal();
  GetChildComponent<Grid>(kGrid)->Reposition();
  constexpr std::size_t kInView = 10;  // they stand in the middle
  if ((IsFive ? RewardIds.size() : RewardDic.size()) > kInView)
    GetChildComponent<ScrollView>("Mask/Sign/Right/Board/DragablePanel")->ResetPosition();
}

Node* ShowRewardWindow::Cell(std::size_t index) {
  if (index == RewardGoList.size()) RewardGoList.emplace_back(PrefabManager::Instantiate(GetChild(kCell)));
  Node* cell = RewardGoList[index].get();
  cell->name = Format("Reward{0}", index);
  cell->SetActive(true);
  return cell;
}

void ShowRewardWindow::FillSignal() {
  SCRIPTED(ShowRewardWindow, FillSignal);
  std::size_t index = 0;
  for (auto [id, num] : RewardDic) FillRewardInfo(Cell(index++), id, num);
}

void ShowRewardWindow::FillFive() {
  SCRIPTED(ShowRewardWindow, FillFive);
  for (std::size_t i = 0; i < std::min(RewardIds.size(), RewardNums.size()); ++i)
    FillRewardInfo(Cell(i), RewardIds[i], GetNumByIndex(static_cast<int>(i)));
}

void ShowRewardWindow::FillRewardInfo(Node* cell, int id, int num) {
  SCRIPTED(ShowRewardWindow, FillRewardInfo, cell, id, num);
  auto item = ItemDataManager::Instance().GetItem(id);
  Helper::SetCommomItemQuality(cell->Need("background")->Need<Sprite>(), item->Quality);
  if (!item->Avatar.empty()) ItemPicture::Show(cell->Need("background/Icon")->Need<Image>(), item);
  cell->Need("background/numLab")->Need<Label>()->SetText(FillRewardNum(item, num));
}

std::string ShowRewardWindow::FillRewardNum(std::shared_ptr<Item> item, int num) {
  SCRIPTED(ShowRewardWindow, FillRewardNum, item, num);
  const auto type = static_cast<BagType>(item->BagType);
  if (type == BagType::NUM) return Format("X{0}", num);
  if (type != BagType::TIME) return {};
  return num == -1 ? Helper::GetLanguage(kForEverText) : std::to_string(num) + Spans::UnitOfDays(num);
}

int ShowRewardWindow::GetNumByIndex(int index) {
  SCRIPTED(ShowRewardWindow, GetNumByIndex, index);
  return RewardNums.at(index);
}

void ShowRewardWindow::OnRePos() { SCRIPTED(ShowRewardWindow, OnRePos); }

void ShowRewardWindow::OnBoardClicked() {
  SCRIPTED(ShowRewardWindow, OnBoardClicked);
  RewardDic.clear();
  RewardIds.clear();
  RewardNums.clear();
  IsFive = false;
  if (auto closed = std::exchange(m_Callback, nullptr)) closed();
  UIManager::CloseWindow("ShowRewardWindow", true);
  UIManager::CloseWindow("MaskWindow", true);
}

void FragmentSynthesisWindow::OnOpen(Args pars) {
  SCRIPTED(FragmentSynthesisWindow, OnOpen, pars);
  tip1Lab = GetChildComponent<Label>("Mask/Board/lab_tips1");
  itemTex = GetChildComponent<Image>("Mask/Board/RewardItem/Background/tex_item");
  frame = GetChildComponent<Sprite>("Mask/Board/RewardItem/Background/frame");
  OnTap("Mask/Board/btn_ok", {this, &FragmentSynthesisWindow::onBtnOkClicked});
}

void FragmentSynthesisWindow::onBtnOkClicked() {
  SCRIPTED(FragmentSynthesisWindow, onBtnOkClicked);
  UIManager::CloseWindow(Name(), true);
}

void FragmentSynthesisWindow::onRewardItemClicked() {
  SCRIPTED(FragmentSynthesisWindow, onRewardItemClicked);
  if (item) ItemCell::ShowTip(item->ID);
}

void FragmentItemTipWindow::OnOpen(Args pars) { SCRIPTED(FragmentItemTipWindow, OnOpen, pars); }

void FragmentItemTipWindow::onBtnCloseClicked() {
  SCRIPTED(FragmentItemTipWindow, onBtnCloseClicked);
  UIManager::CloseWindow(Name(), true);
}
