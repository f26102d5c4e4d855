// Animates a draw's result on the lottery board.
#include "client/draws/lottery_window.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/base/random.hpp"

namespace {
// A part belongs to the cell node above it, whose name is the cell's number. Cells count from 1,
// so the 0 given for any other name matches no cell.
int CellOf(const Node& part) { return ToNumber<int>(part.Parent()->name).value_or(0); }
}  // namespace

Routine LotteryWindow::LuckyGo() {
  SCRIPTED(LotteryWindow, LuckyGo);
  return IsFive ? FlashRandomCells() : RunLightToPrize();
}

// Lays the moving light over a stop and sizes it to the stop's sprite plus the margin: a sprite of
// 100 by 90 with margin 10 gives 110 by 100.
void LotteryWindow::MoveLightTo(Node& stop, int margin) {
  const auto size = stop.Get<Sprite>();
  LotteryEffectGo->SetPosition(stop.Position());
  LotteryEffectGo->Need<Sprite>()->SetSize(size->Width() + margin, size->Height() + margin);
}

Routine LotteryWindow::RunLightToPrize() {
  constexpr int kMargin = 10;
  constexpr double kHop = 0.1;
  for (std::size_t i = 0; i < LotteryPath->Routine.size(); ++i) {
    if (Node* stop = LotteryPath->Routine[i].get()) {
      MoveLightTo(*stop, kMargin);
      const int cell = CellOf(*stop);
      // The first kCells stops are passed even if one is the prize, so the light runs a while
      // before it lands. The path must reach the prize's cell at or after that index, or the loop
      // ends without ShowWin.
      if (i >= kCells && cell == LotteryJackPot.at(0)) {
        // Cell 1 is at index 0, as InitElement fills the list in order of number.
        LotteryEffectTargetGos.at(static_cast<std::size_t>(cell - 1))->SetActive(true);
        co_await ShowWin();
        co_return;
      }
    }
    co_await Seconds(kHop);
  }
}

Routine LotteryWindow::FlashRandomCells() {
  constexpr int kLit = 5, kLastQuickOne = 6;
  constexpr double kQuick = 0.2, kSlowerBy = 0.15;
  for (int flash = 0; flash < iRangeCount; ++flash) {
    ClearEffectStatus();
    // Only the last flash shows the real prizes; the earlier ones are random.
    if (flash == iRangeCount - 1) {
      ShowFiveRangeReward(LotteryJackPot, true);
      co_await ShowWin();
    } else {
      auto cells = DistinctRandomNumbers(kLit, kCells);
      for (int& cell : cells) ++cell;
      ShowFiveRangeReward(cells, false);
    }
    // Flashes 0 to 6 last 0.2 s, then each takes 0.15 s longer: 0.35 s for flash 7, 0.5 s for
    // flash 8.
    co_await Seconds(kQuick + std::max(flash - kLastQuickOne, 0) * kSlowerBy);
  }
}

// RewardIds and RewardNums must be filled before the wait ends, as the reward window is opened
// with them.
Routine LotteryWindow::ShowWin() {
  constexpr double kShines = 1.8;
  SoundController::Instance->PlaySoundEffect(kWinSound);
  co_await Seconds(kShines);
  Qm::UIManager::OpenWindow("CommonRewardWindow",
                            {RewardIds, RewardNums, Helper::GetLanguage("lottery_won")});
}

void LotteryWindow::ShowFiveRangeReward(std::vector<int> ids, bool isReward) {
  SCRIPTED(LotteryWindow, ShowFiveRangeReward, ids, isReward);
  // Only turns lights on, so ClearEffectStatus has to run first or the previous flash stays lit.
  for (auto& light : LotteryEffectGos)
    if (std::ranges::count(ids, CellOf(*light))) light->SetActive(true);
}

void LotteryWindow::ClearEffectStatus() {
  SCRIPTED(LotteryWindow, ClearEffectStatus);
  for (auto& light : LotteryEffectGos) light->SetActive(false);
  for (auto& landing : LotteryEffectTargetGos) landing->SetActive(false);
}

namespace {
Routine PlayPoseAfter(double after) {
  co_await Seconds(after);
  // The model is looked up after the wait, because it may have changed or gone meanwhile.
  if (Role* model = RoleManager::Instance().Extra())
    model->PlayAnimation(model->mRoleData->CanFly() ? "fly" : "daiji009", 0.2f, 0, 1, false);
}
}  // namespace

Routine LotteryWindow::ShowFly() {
  SCRIPTED(LotteryWindow, ShowFly);
  return PlayPoseAfter(4);
}
