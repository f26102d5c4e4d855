/*
 * Shows received rewards as a list of cells and holds the native side of two fragment windows.
 * Rewards arrive as one map or as two parallel lists; both forms become the same list of code and
 * count pairs, from which one routine builds the cells. The data and the callback stay in fields
 * until the board or the mask is tapped, which clears them, runs the callback and closes this
 * window together with MaskWindow.
 */
#include "client/items/reward_windows.hpp"

#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/ui/lists/short_list.hpp"

using Qm::UIManager;

CLASS(ShowRewardWindow, UIWindow);
FIELDS(ShowRewardWindow, RewardDic, RewardIds, RewardNums, IsFive, m_Callback);
CLASS(FragmentSynthesisWindow, UIWindow);
FIELDS(FragmentSynthesisWindow, tip1Lab, itemTex, frame, item);
CLASS(FragmentItemTipWindow, UIWindow);

namespace {
constexpr const char* kBoard = "Mask/Sign/Right/Board";
}  // namespace

void ShowRewardWindow::OnOpen(Args pars) {
  SCRIPTED(ShowRewardWindow, OnOpen, pars);
  // The number of arguments alone tells the two forms apart: exactly two means a map and a
  // callback, any other count is read as two lists. A map must therefore come with a second
  // argument.
  IsFive = pars.size() != 2;
  if (IsFive) {
    RewardIds = pars.Get<std::vector<int>>(0);
    RewardNums = pars.Get<std::vector<int>>(1);
  } else {
    RewardDic = pars.Get<std::map<int, int>>(0);
  }
  // The callback follows the data, at index 2 after two lists and at index 1 after a map. The try
  // covers this read alone, so an exception from reading the rewards above still leaves OnOpen.
  try {
    m_Callback = pars.Get<MethodCallback1>(IsFive ? 2 : 1, nullptr);
  } catch (const std::exception&) {  // any other type counts as none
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
  IsFive ? FillFive() : FillSignal();
  // The view is reset after the cells are filled, and only for a list that can scroll: 11 rewards
  // reset it, 10 do not.
  constexpr std::size_t kInView = 10;  // rewards that fit without scrolling
  if ((IsFive ? RewardIds.size() : RewardDic.size()) > kInView)
    GetChildComponent<ScrollView>("Mask/Sign/Right/Board/DragablePanel")->ResetPosition();
}

void ShowRewardWindow::Fill(const std::vector<std::pair<int, int>>& rewards) {
  FillRows(GetChild("Mask/Sign/Right/Board/DragablePanel/Grid/RewardItem"), RewardGoList, rewards,
           [this](Node* cell, auto& reward, int i) {
             // The name holds the position in the list, not the item code, so it stays unique when
             // a code occurs twice.
             cell->name = Format("Reward{0}", i);
             FillRewardInfo(cell, reward.first, reward.second);
           });
}

void ShowRewardWindow::FillSignal() {
  SCRIPTED(ShowRewardWindow, FillSignal);
  // The map yields its codes in ascending order and holds each code once; the list form keeps the
  // caller's order and duplicates.
  Fill({RewardDic.begin(), RewardDic.end()});
}

void ShowRewardWindow::FillFive() {
  SCRIPTED(ShowRewardWindow, FillFive);
  std::vector<std::pair<int, int>> rewards;
  // Stops at the shorter list, so 3 codes with 2 counts give 2 cells, and the at() in
  // GetNumByIndex is not asked for a missing count.
  for (std::size_t i = 0; i < std::min(RewardIds.size(), RewardNums.size()); ++i)
    rewards.emplace_back(RewardIds[i], GetNumByIndex(static_cast<int>(i)));
  Fill(rewards);
}

void ShowRewardWindow::FillRewardInfo(Node* cell, int id, int num) {
  SCRIPTED(ShowRewardWindow, FillRewardInfo, cell, id, num);
  auto item = ItemCell::ThingOf(id);
  Helper::SetCommomItemQuality(cell->Need("background")->Need<Sprite>(), item->Quality);
  if (!item->Avatar.empty()) ItemPicture::Show(cell->Need("background/Icon")->Need<Image>(), item);
  cell->Need("background/numLab")->Need<Label>()->SetText(FillRewardNum(item, num));
}

// The count means pieces for NUM and days for TIME, where -1 stands for no end. A count of 5 gives
// "X5" for NUM, or 5 followed by the word for days for TIME. Other bag types give an empty text,
// which also clears what the label showed before.
std::string ShowRewardWindow::FillRewardNum(std::shared_ptr<Item> item, int num) {
  SCRIPTED(ShowRewardWindow, FillRewardNum, item, num);
  const auto type = static_cast<BagType>(item->BagType);
  if (type == BagType::NUM) return Format("X{0}", num);
  if (type != BagType::TIME) return {};
  return num == -1 ? Helper::GetLanguage(Texts::kForEver) : std::to_string(num) + Spans::DayOrDays(num);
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
  // The field is emptied before the call, so a second tap cannot run the callback again. The
  // callback runs before the two windows are closed.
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
  // A tap does nothing while item is still null.
  if (item) ItemCell::ShowTip(item->ID);
}

void FragmentItemTipWindow::OnOpen(Args pars) { SCRIPTED(FragmentItemTipWindow, OnOpen, pars); }

void FragmentItemTipWindow::onBtnCloseClicked() {
  SCRIPTED(FragmentItemTipWindow, onBtnCloseClicked);
  UIManager::CloseWindow(Name(), true);
}
