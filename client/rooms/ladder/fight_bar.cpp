/*
 * Shows the scores of two fighters live, with a bar whose red part widens as red pulls ahead.
 * Listening starts at OnInit, while widgets and fighters are looked up in OnOpen. The older
 * display is hidden, but its two time labels are still read and copied here. Each accepted score
 * message replaces the running bar animation with one towards the new share.
 */
#include "client/rooms/ladder/fight_bar.hpp"

#include "client/core/helper.hpp"
#include "client/model/player/role_data.hpp"
#include "client/rooms/ladder/fight_parts.hpp"
#include "engine/objects/world.hpp"

CLASS(DanceGame1v1RealTimeFight, UIWindow);
FIELDS(DanceGame1v1RealTimeFight, _leftscore, _rightscore, _musictime, _finishcutdown, _mirrormusictime,
       _mirrorfinishcutdown, _leftblock, _rightblock, _leftdata, _rightdata, m_RedScore, m_BlueScore, _minlen,
       _maxlen, _targetlen, _movespeed, _movetime);

void DanceGame1v1RealTimeFight::OnInit() {
  SCRIPTED(DanceGame1v1RealTimeFight, OnInit);
  Listen(MH_Ladder, MA_LadderScore, {this, &DanceGame1v1RealTimeFight::onScoreMsg});
}

void DanceGame1v1RealTimeFight::OnDestroy() {
  SCRIPTED(DanceGame1v1RealTimeFight, OnDestroy);
  StopListening();
}

void DanceGame1v1RealTimeFight::OnOpen(Args pars) {
  SCRIPTED(DanceGame1v1RealTimeFight, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _leftscore = GetChildComponent<Label>("mask/top/leftscore");
  _rightscore = GetChildComponent<Label>("mask/top/rightscore");
  _leftblock = GetChildComponent<Sprite>("mask/top/red");
  _rightblock = GetChildComponent<Sprite>("mask/top/blue");
  _musictime = GetChildComponent<Label>("mask/top/time");
  _finishcutdown = GetChildComponent<Label>("mask/top/finishcutdown");
  HideOldUI();
  ShowContent();
}

void DanceGame1v1RealTimeFight::HideOldUI() {
  SCRIPTED(DanceGame1v1RealTimeFight, HideOldUI);
  // Used without a check, so this component must exist in the world when the window opens.
  const Ref<DanceGameLadderHideUI> match = World::FindComponent<DanceGameLadderHideUI>();
  _mirrormusictime = match->_timeLab;
  _mirrorfinishcutdown = match->_timecutdown;
  match->Hide();
  StartUpdate();
}

void DanceGame1v1RealTimeFight::ShowContent() {
  SCRIPTED(DanceGame1v1RealTimeFight, ShowContent);
  _leftdata = LadderMgr::Instance().GetData(0);
  _rightdata = LadderMgr::Instance().GetData(1);
  for (auto& [fighter, path] : {std::pair(_leftdata, std::string("mask/top/left")),
                                std::pair(_rightdata, std::string("mask/top/right"))}) {
    // A missing fighter leaves that side as it is, and onScoreMsg then ignores all scores.
    if (!fighter) continue;
    FightCards::ShowHead(*this, path, *fighter->baseinfo);
    GetChildComponent<Label>(path + "name")->SetText(fighter->baseinfo->nick);
    GetChildComponent<Label>(path + "score")->SetText("0");
  }
  // The widths from the layout serve as limits: red's is the narrowest, blue's the widest the red
  // bar can get. They must be read before SetWidth changes red's. With 100 and 500 the bar starts
  // at 300.
  _minlen = _leftblock->Width();
  _maxlen = _rightblock->Width();
  _leftblock->SetWidth(BarWidthOf(0.5f));
}

bool DanceGame1v1RealTimeFight::OnUpdate(float seconds) {
  SCRIPTED(DanceGame1v1RealTimeFight, OnUpdate, seconds);
  if (_mirrormusictime) _musictime->SetText(_mirrormusictime->Text());
  if (_mirrorfinishcutdown) _finishcutdown->SetText(_mirrorfinishcutdown->Text());
  return false;
}

void DanceGame1v1RealTimeFight::onScoreMsg(Args args) {
  SCRIPTED(DanceGame1v1RealTimeFight, onScoreMsg, args);
  // A message can arrive before OnOpen has set the fighters.
  if (!_leftdata || !_rightdata) return;
  const int id = args.Get<std::shared_ptr<RoleData>>(0)->ID, score = args.Get<int>(1);
  if (id == _leftdata->baseinfo->usersn) {
    _leftscore->SetText(Format("{0:N0}", score));
    m_RedScore = score;
  } else if (id == _rightdata->baseinfo->usersn) {
    _rightscore->SetText(Format("{0:N0}", score));
    m_BlueScore = score;
  }
  // Two animations at once would fight over the width. The new one starts from wherever the old
  // one stopped.
  _leftblock->StopAllRoutines();
  _leftblock->Run(UpdateTeamScoreBar());
}

// Maps the ratio of the scores, each raised by `base`, to a share: 1 to `rate` gives 0, equal
// gives 0.5, `rate` to 1 gives 1. For 3000 against 1000 with base 1000 and rate 3, `ahead` is
// 4000, `total` 6000 and `range` 3000, so the share is (4000 - 1500) / 3000, about 0.83.
float DanceGame1v1RealTimeFight::ShareOfRed(int red, int blue, int base, float rate) {
  constexpr float kLeast = 0.05f, kMostBehind = 0.45f;
  if (red == blue) return 0.5f;
  const float ahead = static_cast<float>(red) + base, total = ahead + blue + base;
  const float range = (1 - 2 / (1 + rate)) * total;
  // A rate of 1 makes the range 0; the leader then gets the full share, which the clamp below
  // lowers to 0.95.
  const float share = range != 0 && std::isfinite(range) ? (ahead - total / (1 + rate)) / range : red > blue;
  // Keeps a narrow lead visible: 1100 against 1000 in the example above gives about 0.52, raised
  // to 0.55. The one behind keeps at least 0.05.
  return red > blue ? std::clamp(share, 1 - kMostBehind, 1 - kLeast) : std::clamp(share, kLeast, kMostBehind);
}

int DanceGame1v1RealTimeFight::BarWidthOf(float share) const {
  return _minlen + static_cast<int>(share * static_cast<float>(_maxlen - _minlen));
}

Routine DanceGame1v1RealTimeFight::UpdateTeamScoreBar() {
  SCRIPTED_ROUTINE(DanceGame1v1RealTimeFight, UpdateTeamScoreBar);
  constexpr double kMoving = 0.5;  // seconds
  // Equal limits would mean a division by zero below.
  if (_maxlen == _minlen) co_return;
  // The ratio is configured in ten-thousandths: 30000 means a rate of 3.
  const float to = ShareOfRed(m_RedScore, m_BlueScore, Helper::GetGlobalConfig("BASE_SCORE_BATTEL"),
                              static_cast<float>(Helper::GetGlobalConfig("SCORE_RATIO_BATTEL")) / 10000);
  // The inverse of BarWidthOf, to start from the width now on screen.
  const float from =
      static_cast<float>(_leftblock->Width() - _minlen) / static_cast<float>(_maxlen - _minlen);
  // Progress follows the clock and not the number of frames, so the duration does not depend on
  // the frame rate.
  for (const double start = Time::Real(); Time::Real() < start + kMoving;) {
    _leftblock->SetWidth(
        BarWidthOf(std::lerp(from, to, static_cast<float>((Time::Real() - start) / kMoving))));
    co_await NextFrame();
  }
}

void DanceGame1v1RealTimeFight::CalcBlockMoveAction() {
  SCRIPTED(DanceGame1v1RealTimeFight, CalcBlockMoveAction);
  const float total = static_cast<float>(m_RedScore) + static_cast<float>(m_BlueScore);
  // The plain share without base or clamping: 300 against 100 gives 0.75. No points at all counts
  // as half, which avoids dividing by zero.
  _targetlen = BarWidthOf(total == 0 ? 0.5f : static_cast<float>(m_RedScore) / total);
  _movetime = static_cast<float>(std::abs(_targetlen - _leftblock->Width())) / _movespeed;
}
