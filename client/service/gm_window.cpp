/*
 * Switches between the form for a question and the page with the answers, and keeps both supplied
 * with the player's latest records. UpdateGMData requests the list; OnRecords stores it, tells the
 * form whether a new question may be sent, and refills the answers page if needed. While an answer
 * is awaited, OnUpdate looks for news every few seconds. Leaving the answers page goes through
 * AskForRatingThen, which puts a pending rating before the actual step.
 */
#include "client/service/gm_window.hpp"

CLASS(GMWindow, UIWindow);
FIELDS(GMWindow, isAsk, askTag, answerTag, anserRedDot, askWindow, answerWin, replyQuality, gmDatas, host);

namespace {
constexpr float kSecondsBetweenLooks = 5;  // between requests for the list or an answer

// Reduces a question to what matters for a redraw. No question gives {0, false}, so a first
// question, a new id and a fresh answer all count as changes.
std::pair<int, bool> StateOf(const GMQuestion* question) {
  return question ? std::pair(question->id, question->reply_state) : std::pair(0, false);
}
}  // namespace

void GMWindow::OnInit() {
  SCRIPTED(GMWindow, OnInit);
  askTag = &*GetChild("Board/ToggleAsk/Checkmark");
  answerTag = &*GetChild("Board/ToggleAnswer/Checkmark");
  anserRedDot = &*GetChild("Board/AnswerRedDot");
  askWindow = std::make_shared<AskWindow>(GetChild("Board/Ask"));
  answerWin = std::make_shared<AnswerWindow>(GetChild("Board/Answer"));
  replyQuality = std::make_shared<ReplyQualityWindow>(GetChild("Board/PingJia"));
  host = Root->Get<Widget>();
  OnTap("Board/ToggleAsk", {this, &GMWindow::OnBtnAsk});
  OnTap("Board/ToggleAnswer", {this, &GMWindow::OnBtnAnswer});
  OnTap("Board/ButtonClose", {this, &GMWindow::OnBtnClose});
}

void GMWindow::OnOpen(Args pars) {
  SCRIPTED(GMWindow, OnOpen, pars);
  UpdateToggle();
  anserRedDot->SetActive(GMManager::Instance().isUnRead());
  UpdateGMData();
  StartUpdate();
}

bool GMWindow::OnUpdate(float seconds) {
  SCRIPTED(GMWindow, OnUpdate, seconds);
  if (!IsOpen()) return true;
  askWindow->OnRefresh();
  replyQuality->OnRefresh();
  // Waiting means that no list has arrived or that the newest question has no answer. An empty
  // list has nothing to wait for.
  const bool waits = !gmDatas || (Newest() && !Newest()->reply_state);
  // The count restarts while a request is running, so the pause is measured from its end and
  // requests do not pile up.
  sinceLook = waits && !GMManager::Instance().IsBusy(host.get()) ? sinceLook + seconds : 0;
  if (sinceLook > kSecondsBetweenLooks) {
    const auto show = [this](std::shared_ptr<GMDataBase>) {
      anserRedDot->SetActive(GMManager::Instance().isUnRead());
      // The answers page may have marked an unseen answer as read.
      if (!gmDatas || !isAsk || GMManager::Instance().isUnRead()) UpdateGMData();
    };
    GMManager::Instance().GetUnreadStatus(host.get(), {this, show});
  }
  return false;
}

void GMWindow::UpdateToggle() {
  SCRIPTED(GMWindow, UpdateToggle);
  askTag->SetActive(!isAsk);  // a mark covers the tab that is not chosen
  answerTag->SetActive(isAsk);
  if (isAsk) {
    askWindow->Open();
    answerWin->Close();
    return;
  }
  askWindow->Close();
  answerWin->Open();
  // gmDatas is still null if the player comes here before the first list has arrived.
  answerWin->SetData(gmDatas);
  anserRedDot->SetActive(false);
  ClientMsgDispatcher::Instance().Dispatch(MsgHandle::MH_GMRedDot, MsgAction::MA_Hide);
}

// The first record is taken as the newest. The result is null both without a list and with an
// empty one.
Held<GMQuestion> GMWindow::Newest() const {
  return gmDatas && !gmDatas->userRecordList.empty() ? gmDatas->userRecordList[0] : nullptr;
}

void GMWindow::UpdateGMData() {
  SCRIPTED(GMWindow, UpdateGMData);
  GMManager::Instance().GetUserRecords(host.get(), {this, &GMWindow::OnRecords}, 1);
}

void GMWindow::OnRecords(std::shared_ptr<GMDataBase> reply) {
  const bool hadList = gmDatas != nullptr;
  // Must be read before gmDatas is replaced, as Newest looks into the current list.
  const auto before = Newest();
  gmDatas = std::static_pointer_cast<GMGetUserRecords>(reply);
  const auto newest = Newest();
  // An answer that has been seen may still lack a rating, which the history tells.
  if (newest && newest->reply_state && !GMManager::Instance().isUnRead())
    GMManager::Instance().GetRecordHitory(host.get(), {this, &GMWindow::OnHistory}, newest->parent_id, 0);
  // A first verdict: no question yet, or an answered one, allows the next. OnHistory can still
  // withdraw it.
  askWindow->LastQustionReply(!newest || newest->reply_state, {this, &GMWindow::OnAskCallBack});
  // Only if something has changed: refilling scrolls the page back, and briefly forgets the pending rating.
  if (!isAsk && (!hadList || StateOf(before.get()) != StateOf(newest.get()))) UpdateToggle();
}

void GMWindow::OnHistory(std::shared_ptr<GMDataBase> reply) {
  // The list may have been replaced since the request, so the entry is compared with the present
  // newest question. An unrated reply blocks a new question.
  for (auto& entry : static_cast<GMGetRecordHistory&>(*reply).recordHistorys)
    if (Newest() && entry->id == Newest()->id && entry->UnratedReplyId())
      askWindow->LastQustionReply(false, {this, &GMWindow::OnAskCallBack});
}

// The fetched list makes the accepted question the newest one, which starts the waiting in
// OnUpdate.
void GMWindow::OnAskCallBack() {
  SCRIPTED(GMWindow, OnAskCallBack);
  UpdateGMData();
}

// Runs the step at once on the form's page or when pingJiaID is 0, meaning that nothing is to be
// rated. Otherwise the step is handed to the rating window.
void GMWindow::AskForRatingThen(MethodCallback1 then) {
  if (isAsk || answerWin->pingJiaID == 0) return then();
  replyQuality->Open();
  replyQuality->SetReplyId(answerWin->pingJiaID, then);
}

void GMWindow::OnBtnAsk(Node* go) {
  SCRIPTED(GMWindow, OnBtnAsk, go);
  AskForRatingThen({this, [this] {
                      // Changed inside the step, so the answers page stays chosen while the rating
                      // is open.
                      isAsk = true;
                      UpdateGMData();
                      UpdateToggle();
                    }});
}

void GMWindow::OnBtnAnswer(Node* go) {
  SCRIPTED(GMWindow, OnBtnAnswer, go);
  // A question may have been accepted although the reply was lost.
  if (std::exchange(isAsk, false)) UpdateGMData();
  UpdateToggle();
}

void GMWindow::OnBtnClose(Node* go) {
  SCRIPTED(GMWindow, OnBtnClose, go);
  AskForRatingThen({this, [this] { Qm::UIManager::CloseWindow(Name(), true); }});
}
