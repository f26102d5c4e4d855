// The screen of a round in a karaoke room: adds score, likes and comments to SongWindow.
#include "client/karaoke/round/song_window.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/second_taps.hpp"

// These are ids of localised texts: some go to the tip overlay, while the vote texts and kYou are
// looked up with Helper::GetLanguage to build a chat line.
constexpr int kWaitToVote = 355, kCheered = 358, kThumbsDown = 359, kYou = 360, kWithSongsVoice = 462;

class SingGameWindow : public SongWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void UpdateUI() override;
  void OnUpdateScores(int score) override;
  void OnSelectSong() override;
  void OnSwitchToggle() override;
  void onItemSendRes(const Bytes& stream) override;
  void OnClickDanmu();
  void OnClickLike();
  void OnClickDislike();
  void LikeRes(const Bytes& stream);
  void DislikeRes(const Bytes& stream);

  // Both counts start at zero with the window and grow by one for each accepted vote reply; the
  // replies carry no total that is read here.
  int _likeNum = 0, _diskLikeNum = 0;
  // Starts at zero, so the first comment is not held back.
  double nextComment = 0;  // real time of the next allowed comment

 private:
  // What differs between a like and a dislike. The counter is a path without its leading
  // "Container/": ShowVote passes it to Write as it is and adds the prefix itself to find the
  // effect.
  struct Vote {
    const char* counter;
    std::uint32_t sound;
    int tip;
  };
  // Returns true if the vote may be sent. Likes and dislikes share one cooldown, so either vote
  // blocks both buttons.
  bool StartVoteCooldown();
  void ShowVote(const Vote& vote, int count, int slot);
};

CLASS(SingGameWindow, SongWindow);
FIELDS(SingGameWindow, _likeNum, _diskLikeNum);

void SingGameWindow::OnInit() {
  SCRIPTED(SingGameWindow, OnInit);
  SongWindow::OnInit();
  Listen<Qm::CS_PacketRoomPraiseRes>({this, &SingGameWindow::LikeRes});
  Listen<Qm::CS_PacketRoomNegativeRes>({this, &SingGameWindow::DislikeRes});
}

void SingGameWindow::OnOpen(Args pars) {
  SCRIPTED(SingGameWindow, OnOpen, pars);
  SongWindow::OnOpen(pars);
  OnTap("Container/LifeBg/ButtonLike", {this, &SingGameWindow::OnClickLike});
  OnTap("Container/LifeBg/ButtonDislike", {this, &SingGameWindow::OnClickDislike});
  OnTap("Container/BottomRight/Normal/Danmu", {this, &SingGameWindow::OnClickDanmu});
  // A recording plays with the mix that is saved in it.
  OnTap("Container/BottomRight/Replay/Mixer",
        [] { Qm::UIManager::OpenWindow("SetVideoSoundQualityWindow"); });
  for (auto* part : {"Top/Like", "Top/DisLike", "ScoreLabel", "ComboLabel"}) Show(part, !_isReplay);
  for (auto* vote : {"Container/LifeBg/ButtonLike", "Container/LifeBg/ButtonDislike"})
    GetChildComponent<BoxCollider>(vote)->SetEnabled(!_isSinger);  // singers only see the counts
  // The rest reads the singer's role from the room. The taps and the visibility above are set up
  // even without one.
  if (!_room) return;
  ShowHead();
  if (auto singer = _room->GetRoleData(_controller->SingerId())) Write("Top/LabelSceneName", singer->nick);
}

void SingGameWindow::UpdateUI() {
  SCRIPTED(SingGameWindow, UpdateUI);
  Write("TopLeft/LabelRoomName", Format(Helper::GetLanguage("sing_room"), _room->RoomInfo->roomno));
  SongWindow::UpdateUI();
}

// The bar is full at the score of the top rank, not at the highest possible score. With
// illustrative settings of 100 points a line and a rank share of 8000 ten-thousandths, 20 lines
// give best = 2000 and full = 1600, so a score of 800 fills half. LyricNum is 0 until the lyrics
// are loaded; full is then 0, and the bar stays empty instead of dividing by zero.
void SingGameWindow::OnUpdateScores(int score) {
  SCRIPTED(SingGameWindow, OnUpdateScores, score);
  auto value = [](const char* key) { return static_cast<float>(Helper::GetGlobalConfig(key)); };
  const float best = value("SING_PERFECT2") * static_cast<float>(_controller->LyricNum());
  const float full = std::trunc(best * value("SING_RANK_S") / 10000);
  GetChildComponent<ProgressBar>("Container/LifeBg/LifeBar")
      ->SetValue(full > 0 ? static_cast<float>(score) / full : 0);
  Write("ScoreLabel/Label", std::to_string(score));
}

void SingGameWindow::OnSelectSong() {
  SCRIPTED(SingGameWindow, OnSelectSong);
  Qm::UIManager::OpenWindow("SingSelectSongWindow");
}

void SingGameWindow::OnSwitchToggle() {
  SCRIPTED(SingGameWindow, OnSwitchToggle);
  SongWindow::OnSwitchToggle();
  // Read after the base class has handled the switch.
  if (!IsOn("Modes")) TopUI::Instance().ShowTip(kWithSongsVoice);
}

void SingGameWindow::onItemSendRes(const Bytes& stream) {
  SCRIPTED(SingGameWindow, onItemSendRes, stream);
  auto present = Message::Read<Qm::CS_PacketItemSendPresentRes>(stream);
  // The value-initialised code, zero, means success and ends the handling here; only other codes
  // can reach the base class.
  if (present->res == Qm::ret_error_code{}) return ShowPresent(present->itemcode, present->itemcnt);
  // The sender gets this notice, too: skip it.
  if (present->sourcesn != RoleManager::Instance().UID()) SongWindow::onItemSendRes(stream);
}

void SingGameWindow::OnClickDanmu() {
  SCRIPTED(SingGameWindow, OnClickDanmu);
  if (Time::Real() < nextComment) return;
  // The wait begins when the input window calls back, not at the tap, so merely opening that
  // window does not start it.
  MethodCallback1 said = [self = Ref(this)] {
    if (self) self->nextComment = Time::Real() + Helper::GetGlobalConfig("COMMENT_CD");
  };
  Qm::UIManager::OpenWindow("InputVideoReviewWindow", {false, said});
}

// Likes

bool SingGameWindow::StartVoteCooldown() {
  // The exchange tests and sets the flag in one step: the first tap finds false and goes on, and
  // later taps get the tip until the cooldown ends.
  if (std::exchange(_isCD, true)) return TopUI::Instance().ShowTip(kWaitToVote), false;
  // The same setting limits comments, but they keep their own time in nextComment, so a comment
  // does not delay a vote.
  cdTime = Helper::GetGlobalConfig("COMMENT_CD");
  TimerManager::Instance().AddTimer(static_cast<float>(cdTime), {this, &SingGameWindow::FinishCD});
  auto label = GetChildComponent<Label>("Container/LifeBg/CountDown1");
  // Ends a countdown that may still run on this label, so that two of them don't write to it in
  // turn.
  label->StopAllRoutines();
  label->Run(CountDown());
  return true;
}

void SingGameWindow::OnClickLike() {
  SCRIPTED(SingGameWindow, OnClickLike);
  SecondTaps::Ignore();
  // Only the request goes out here. The count, sound and effect follow in LikeRes, once the reply
  // has passed its check.
  if (StartVoteCooldown()) Client::Send<Qm::CS_PacketRoomPraiseReq>();
}

void SingGameWindow::OnClickDislike() {
  SCRIPTED(SingGameWindow, OnClickDislike);
  SecondTaps::Ignore();
  if (StartVoteCooldown()) Client::Send<Qm::CS_PacketRoomNegativeReq>();
}

void SingGameWindow::LikeRes(const Bytes& stream) {
  SCRIPTED(SingGameWindow, LikeRes, stream);
  auto like = Message::Read<Qm::CS_PacketRoomPraiseRes>(stream);
  // The count is raised inside the call's arguments, so a reply with an error leaves it unchanged.
  // The slot tells who voted.
  if (Helper::CheckServerErrorCode(like->res)) ShowVote({"Top/Like", 2017, kCheered}, ++_likeNum, like->slot);
}

void SingGameWindow::DislikeRes(const Bytes& stream) {
  SCRIPTED(SingGameWindow, DislikeRes, stream);
  auto dislike = Message::Read<Qm::CS_PacketRoomNegativeRes>(stream);
  if (Helper::CheckServerErrorCode(dislike->res))
    ShowVote({"Top/DisLike", 2016, kThumbsDown}, ++_diskLikeNum, dislike->slot);
}

// Shows the vote in two stages. The count, sound and effect come first and need no roles, so they
// appear even if the voter or the singer can't be found; only the chat line is then dropped.
void SingGameWindow::ShowVote(const Vote& vote, int count, int slot) {
  constexpr float kEffectSeconds = 3;
  const std::string counter = vote.counter;
  Write(counter + "/LikeNum", std::to_string(count));
  SoundController::Instance->PlaySoundEffect(vote.sound);
  GetChildComponent<EffectTarget>("Container/" + counter + "/Effect")->ShowEffect(kEffectSeconds);

  auto voter = _room->GetRoleData(_room->SlotID(slot)), singer = _room->GetRoleData(_controller->SingerId());
  if (!voter || !singer) return;
  const std::string color = ItemDataManager::GetPlayerNameColorStr();
  // The singer's own client says "you" here, with 0 in place of a user number; others see the
  // singer's name.
  const std::string whose = _isSinger ? Room::ChatName(0, Helper::GetLanguage(kYou), false)
                                      : Room::ChatName(singer->usersn, singer->nick, false);
  // The arguments are positional: colour, voter, colour, singer. The texts of both votes have to
  // use them in this order.
  ClientMsgDispatcher::Instance().Dispatch(
      MH_Chat, MA_RoomTip,
      {Format(Helper::GetLanguage(vote.tip), color, Room::ChatName(voter->usersn, voter->nick, false), color,
              whose)});
}
