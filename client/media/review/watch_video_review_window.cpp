/*
 * Runs the overlay shown while a recording plays. Comments stored in the recording and pages of
 * comments from the server go to one CommentBoard, which OnUpdate moves on by the seconds of each
 * frame. OnOpen builds that board before it loads or counts anything, because the loading and
 * counting code writes to it and reads from it. The viewer's flowers, eggs and comments come back
 * as one type of answer, and counts, effects and the comment cooldown change on that answer, not
 * on the tap. What is visible depends on the recording that MuseumMgr names as played.
 */
#include "client/media/review/watch_video_review_window.hpp"

#include "client/model/media/museum_mgr.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/widgets/second_taps.hpp"

using namespace Qm;
using enum EVALUATE_TYPE;

CLASS(WatchVideoReviewWindow, ListWindow);
FIELDS(WatchVideoReviewWindow, _tmSliderButton, _flowerButton, _eggButton, _reviewButton, _setButton,
       _flowerLabel, _eggLabel, _reviewLabel, _reviewgray, _reviewboard, _reviewprab, _commentBoard,
       _praiseef, _dislikeef, _curpageno, _reviewskill);
RECORD(WatchVideoReviewWindow::skill);
KNOWN_AS(WatchVideoReviewWindow::skill, "WatchVideoReviewWindow.skill");
FIELDS(WatchVideoReviewWindow::skill, cd, _usetime, _gray);

namespace {

// An answer can arrive after another recording has started. Comparing both the id and the type
// keeps it from changing that one's numbers.
bool IsForPlayedRecording(const CS_PacketEvaluateMediaRes& answer) {
  const auto& played = MuseumMgr::Instance();
  return answer.mediaid == played.playRecordMediaID && answer.media_type == played.playRecordMediaType;
}

}  // namespace

// The handlers are registered before OnOpen has made the board, so they test _commentBoard before
// they use it.
void WatchVideoReviewWindow::OnInit() {
  SCRIPTED(WatchVideoReviewWindow, OnInit);
  Listen<CS_PacketMediaRecordRes>({this, &WatchVideoReviewWindow::onMediaCommentGetRes});
  Listen<CS_PacketEvaluateMediaRes>({this, &WatchVideoReviewWindow::OnSendCommentRes});
  Listen(MH_PersonVideo, MA_GetInfo, {this, &WatchVideoReviewWindow::getGameTime});
}

void WatchVideoReviewWindow::OnOpen(Args pars) {
  SCRIPTED(WatchVideoReviewWindow, OnOpen, pars);
  ListWindow::OnOpen(pars);
  _tmSliderButton = GetChildComponent<SliderButton>("bg/bl/sliderBtntm");
  _tmSliderButton->SetIssel(true);
  _tmSliderButton->SetClickBack({this, &WatchVideoReviewWindow::ontmButtonClick});
  _flowerButton = GetChildComponent<Button>("bg/b/ButtonFlower");
  _eggButton = GetChildComponent<Button>("bg/b/ButtonEgg");
  _reviewButton = GetChildComponent<Button>("bg/b/ButtonReview");
  _setButton = GetChildComponent<Button>("bg/br/ButtonSet");
  _flowerLabel = GetChildComponent<Label>("bg/b/LabelFlower");
  _eggLabel = GetChildComponent<Label>("bg/b/LabelEgg");
  _reviewLabel = GetChildComponent<Label>("bg/b/LabelReview");
  OnTap("bg/b/ButtonFlower", {this, &WatchVideoReviewWindow::onflowerClick});
  OnTap("bg/b/ButtonEgg", {this, &WatchVideoReviewWindow::oneggClick});
  OnTap("bg/b/ButtonReview", {this, &WatchVideoReviewWindow::onreviewClick});
  OnTap("bg/br/ButtonSet", {this, &WatchVideoReviewWindow::onsetClick});
  _reviewgray = GetChildComponent<Sprite>("bg/b/ButtonReview/gray");
  _praiseef = GetChildComponent<EffectTarget>("bg/ef/1");
  _dislikeef = GetChildComponent<EffectTarget>("bg/ef/2");
  _reviewboard = GetChildComponent<Widget>("bg/reviewboard");
  _reviewboard->AnchorNow();  // the board's size sets the lanes
  _reviewprab = GetChild("bg/reviewboard/Labelprab");
  _reviewprab->SetActive(false);
  // A new board for each opening drops the comments and the clock of the previous recording.
  _commentBoard = std::make_shared<CommentBoard>(_reviewboard.get(), _reviewprab.get());
  // Paging restarts together with the set of ids. If old ids stayed in `known`, the comments of a
  // reopened recording would be dropped as duplicates.
  _curpageno = 1;
  known.clear();
  _reviewskill = std::make_shared<skill>(this, _reviewgray.get());
  _reviewskill->cd = skill::kOfComments;
  AskWhileOpen::Now(Root, {this, &WatchVideoReviewWindow::sendmsg});
  LoadRec();
  StartUpdate();
  // Follows LoadRec, so the comments kept in the recording are on the board when it is counted.
  // Server pages update the number later.
  setreviewnum();
  seteggnum();
  setflowernum();
  setUIShow();
}

void WatchVideoReviewWindow::OnClose() {
  SCRIPTED(WatchVideoReviewWindow, OnClose);
  // The comment input is opened from this window and would otherwise stay up after the overlay has
  // gone.
  UIManager::CloseWindow("InputVideoReviewWindow", true);
  ListWindow::OnClose();
}

bool WatchVideoReviewWindow::OnUpdate(float seconds) {
  SCRIPTED(WatchVideoReviewWindow, OnUpdate, seconds);
  _commentBoard->update(seconds);
  ListWindow::OnUpdate(seconds);
  return false;
}

// Passes the song time from the message to the board, in addition to the frame seconds it gets
// from OnUpdate.
void WatchVideoReviewWindow::getGameTime(Args pars) {
  SCRIPTED(WatchVideoReviewWindow, getGameTime, pars);
  if (_commentBoard) _commentBoard->ReportSongTime(pars);
}

// The comments: from the recording, and from the server, page by page until an empty one

void WatchVideoReviewWindow::LoadRec() {
  SCRIPTED(WatchVideoReviewWindow, LoadRec);
  const auto& recorder = GameRecordManager::Instance().CurRecorder();
  if (!recorder) return LogError("WatchVideoReviewWindow: no recording is played");
  auto kept = recorder->GetMediaComment();
  // Empty entries are skipped here but stay in the list that is handed to the board.
  for (auto& comment : kept)
    if (comment && comment->usersn == 0) comment->usersn = 1;  // 0 would be the viewer
  _commentBoard->AddComment(std::move(kept));
}

void WatchVideoReviewWindow::sendmsg() {
  SCRIPTED(WatchVideoReviewWindow, sendmsg);
  const auto id = MuseumMgr::Instance().playRecordMediaID;
  // With id 0 no request goes out, and the board keeps what LoadRec gave it.
  if (id == 0) return;
  // The lambda reads `id` by reference, so it has to run before sendmsg returns.
  Client::Send<CS_PacketMediaRecordReq>([&](auto& request) {
    request.type = MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT;
    // The message has a signed id and MuseumMgr an unsigned one. The answer's id is cast back
    // before it is compared.
    request.media_id = static_cast<std::int64_t>(id);
    request.pageno = _curpageno;
  });
}

// Skips pages requested by other windows, and pages already shown.
void WatchVideoReviewWindow::onMediaCommentGetRes(const Bytes& ms) {
  SCRIPTED(WatchVideoReviewWindow, onMediaCommentGetRes, ms);
  auto answer = Message::Read<CS_PacketMediaRecordRes>(ms);
  // Page 0 is accepted as well as the awaited page. With _curpageno at 3, pages 3 and 0 pass,
  // while a late page 2 is dropped.
  if (!_commentBoard || answer->res != ret_error_code::ERROR_NONE ||
      answer->type != MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT ||
      static_cast<std::uint64_t>(answer->media_id) != MuseumMgr::Instance().playRecordMediaID ||
      (answer->pageno != 0 && answer->pageno != _curpageno))
    return;
  // Tested before duplicates are removed, since a page of known comments would otherwise look like
  // the end. The number is raised first because sendmsg reads it. If pages 1 and 2 have comments
  // and 3 is empty, the chain stops with _curpageno at 3, and a later request asks for page 3
  // again.
  if (!answer->info.empty()) {
    ++_curpageno;
    sendmsg();
  }
  // New comments shift older ones to later pages, so some may arrive twice.
  std::erase_if(answer->info, [this](auto& comment) { return !known.insert(comment->id).second; });
  for (auto& comment : answer->info)
    if (comment->usersn == 0) comment->usersn = 1;
  _commentBoard->AddComment(answer->info);
  setreviewnum();
}

void WatchVideoReviewWindow::setreviewnum() {
  SCRIPTED(WatchVideoReviewWindow, setreviewnum);
  _reviewLabel->SetText(std::to_string(_commentBoard->GetCommentNum()));
}

// A tap during the cooldown does nothing. The cooldown starts when the server confirms a comment,
// not when the input opens.
void WatchVideoReviewWindow::onreviewClick() {
  SCRIPTED(WatchVideoReviewWindow, onreviewClick);
  if (_reviewskill->IsCool()) UIManager::OpenWindow("InputVideoReviewWindow");
}

void WatchVideoReviewWindow::ontmButtonClick(bool on) {
  SCRIPTED(WatchVideoReviewWindow, ontmButtonClick, on);
  // Only the alpha changes, so OnUpdate keeps moving the hidden comments and they reappear at
  // their current places.
  _reviewboard->SetAlpha(on ? 1 : 0);
}

// Flowers and eggs

void WatchVideoReviewWindow::setflowernum() {
  SCRIPTED(WatchVideoReviewWindow, setflowernum);
  // Without media info the label shows 0. The same holds for eggs.
  const auto& info = MuseumMgr::Instance().playRecordMediaInfo;
  _flowerLabel->SetText(std::to_string(info ? info->flowers : 0));
}

void WatchVideoReviewWindow::seteggnum() {
  SCRIPTED(WatchVideoReviewWindow, seteggnum);
  const auto& info = MuseumMgr::Instance().playRecordMediaInfo;
  _eggLabel->SetText(std::to_string(info ? info->eggs : 0));
}

void WatchVideoReviewWindow::onflowerClick() {
  SCRIPTED(WatchVideoReviewWindow, onflowerClick);
  SendReaction(EVALUATE_FLOWER);
}

void WatchVideoReviewWindow::oneggClick() {
  SCRIPTED(WatchVideoReviewWindow, oneggClick);
  SendReaction(EVALUATE_EGG);
}

void WatchVideoReviewWindow::SendReaction(EVALUATE_TYPE what) {
  const auto& played = MuseumMgr::Instance();
  // Without media info there is no count to raise, so nothing is sent.
  if (!played.playRecordMediaInfo) return;
  SecondTaps::Ignore();  // one per player: a second would be refused
  Client::Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
    request.type = what;
    request.media_type = played.playRecordMediaType;
    request.mediaid = played.playRecordMediaID;
    // The board's clock ties the reaction to a moment of the recording.
    request.time = _commentBoard->time();
  });
}

void WatchVideoReviewWindow::OnSendCommentRes(const Bytes& ms) {
  SCRIPTED(WatchVideoReviewWindow, OnSendCommentRes, ms);
  constexpr float kEffectSeconds = 3;
  auto answer = Message::Read<CS_PacketEvaluateMediaRes>(ms);
  if (!_commentBoard || !Helper::CheckServerErrorCode(answer->res) || !IsForPlayedRecording(*answer)) return;
  const auto& info = MuseumMgr::Instance().playRecordMediaInfo;
  if (answer->type == EVALUATE_COMMENT) {
    // User number 0 marks the comment as the viewer's own. Loaded comments with 0 were changed to
    // 1 for this reason.
    _commentBoard->ShowComment(answer->content, 0);
    setreviewnum();
    _reviewskill->use();
  } else if (answer->type == EVALUATE_FLOWER && info) {
    // Raised in MuseumMgr's info and not just in the label, because setflowernum reads it from
    // there, also when the window is opened again.
    ++info->flowers;
    setflowernum();
    _praiseef->ShowEffect(kEffectSeconds);
  } else if (answer->type == EVALUATE_EGG && info) {
    ++info->eggs;
    seteggnum();
    _dislikeef->ShowEffect(kEffectSeconds);
  }
}

// Shows comments for shared recordings, or the sound mix for the player's own song.
void WatchVideoReviewWindow::setUIShow() {
  SCRIPTED(WatchVideoReviewWindow, setUIShow);
  const auto& played = MuseumMgr::Instance();
  // With media info, the comment parts stay and the settings part goes. Without it, a MEDIA_KTV
  // recording keeps just the settings part, and other types hide the whole background.
  if (played.playRecordMediaInfo) return GetChild("bg/br")->SetActive(false);
  if (played.playRecordMediaType != MEDIA_TYPE::MEDIA_KTV) return GetChild("bg")->SetActive(false);
  for (auto* part : {"bg/bl", "bg/b", "bg/reviewboard"}) GetChild(part)->SetActive(false);
}

void WatchVideoReviewWindow::onsetClick() {
  SCRIPTED(WatchVideoReviewWindow, onsetClick);
  UIManager::OpenWindow("SetVideoSoundQualityWindow");
}

// The cooldown of comments

WatchVideoReviewWindow::skill::skill(ChatInfo::ChatWindowUpdate* update, Sprite* gray)
    : _gray(gray), _update(update) {
  gray->SetFillAmount(0);
}

// The comparison is strict: with cd at 10 and a use at 50, it is still false at 60 and true just
// after. _usetime starts at 0, so before the first use the wait counts from game time 0.
bool WatchVideoReviewWindow::skill::IsCool() {
  SCRIPTED(skill, IsCool);
  return cd < static_cast<float>(Time::Game()) - _usetime;
}

void WatchVideoReviewWindow::skill::use() {
  SCRIPTED(skill, use);
  _usetime = static_cast<float>(Time::Game());
  _gray->SetFillAmount(1);
  // _update can be empty, as in a default-made skill, so the host is tested before it is used.
  if (auto* host = _update.get()) host->AttachUpdate({this, &skill::tick});
}

void WatchVideoReviewWindow::skill::tick(Value unused) {
  SCRIPTED(skill, tick, unused);
  const float since = static_cast<float>(Time::Game()) - _usetime;
  // With cd at 10, the cover is at 0.6 after 4 seconds. The clamp keeps it at 0 when a frame lands
  // later than 10.
  _gray->SetFillAmount(1 - Clamp01(since / cd));
  // Comes after the fill is set. IsCool needs more than cd seconds, so the last tick has already
  // cleared the cover.
  if (auto* host = _update.get(); host && IsCool()) host->DettachUpdate({this, &skill::tick});
}
