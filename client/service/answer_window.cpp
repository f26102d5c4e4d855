/*
 * Shows the player's newest question to the service with its reply, and takes a rating for a
 * reply. AnswerWindow gets the fetched list in SetData; UpdateUI shows an unanswered question at
 * once, but asks for the history of an answered one, where OnHistory picks the matching entry and
 * keeps the number of an unrated reply in pingJiaID. Both ways end in Show, which refills one
 * reused record. ReplyQualityWindow is started by SetReplyId, sends the chosen stars and calls
 * back when done or dismissed.
 */
#include "client/core/prefab_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/service/gm_window.hpp"

using QuestionRecord = AnswerWindow::QuestionRecord;
using RecordContent = QuestionRecord::RecordContent;

CLASS(AnswerWindow, ChildWindow);
CONSTRUCTOR(AnswerWindow, Node*);
FIELDS(AnswerWindow, noQuestion, ansers, myQustionPfb, gmAnswerPfb, endLinePfb, scrollView, table, gmDatas,
       updateIndex, host, pingJiaID, records);
MAY_BE_NONE(AnswerWindow, SetData, list);
RECORD(QuestionRecord);
FIELDS(QuestionRecord, qustionObj, answerObj, lineObj, myQuestion, gmAnswer, endline);
RECORD(RecordContent);
CONSTRUCTOR(RecordContent, Node*);
FIELDS(RecordContent, root, icon, content, frame, sp, deltaHeight);
CLASS(ReplyQualityWindow, ChildWindow);
CONSTRUCTOR(ReplyQualityWindow, Node*);
FIELDS(ReplyQualityWindow, stars, star, replyId, finishCallback, host);

namespace {
constexpr int kStillWaiting = 435, kAnswered = 436;
}

// deltaHeight is the frame's margin around the text, measured before any text is set: a frame of
// 60 around a label of 20 gives 40, so text 50 high later makes the frame 90.
RecordContent::RecordContent(Node* copy)
    : root(copy),
      icon(copy->GetInChildren<Image>()),
      content(copy->GetInChildren<Label>()),
      frame(Helper::GetElement<Sprite>(copy, "Frame")),
      sp(Helper::GetElement<Sprite>(copy, "Sprite")),
      deltaHeight(frame->Height() - content->Height()) {}

void RecordContent::SetContent(std::string str, bool self) {
  SCRIPTED(RecordContent, SetContent, str, self);
  // Empty text hides the whole entry, which is how a question without a reply shows no answer.
  root->SetActive(!str.empty());
  if (str.empty()) return;
  content->SetText(str);
  frame->SetHeight(deltaHeight + static_cast<int>(content->PrintedSize().y));
  const auto me = RoleManager::Instance().SelfData();
  if (!self || !me) return;
  sp->SetSprite(me->Gender == Gender::Boy ? "pic_bg_touxiangbg2" : "pic_bg_touxiangbg");
  RoleData::GetHeadIcon(static_cast<int>(me->ID), icon.get(), me->HeadIcon, me->HeadIconUrl, me->HeadIconMd5);
}

QuestionRecord::QuestionRecord(Node* question, Node* answer, Node* line)
    : qustionObj(PrefabManager::Instantiate(question)),
      answerObj(PrefabManager::Instantiate(answer)),
      lineObj(PrefabManager::Instantiate(line)),
      myQuestion(std::make_shared<RecordContent>(qustionObj.get())),
      gmAnswer(std::make_shared<RecordContent>(answerObj.get())),
      endline(lineObj->GetInChildren<Label>()) {}

void QuestionRecord::SetData(std::shared_ptr<GMQuestion> entry) {
  SCRIPTED(QuestionRecord, SetData, entry);
  // The state alone is not enough: with no entry in reply_infos the question still counts as
  // waiting.
  const auto reply = entry->reply_state && !entry->reply_infos.empty() ? entry->reply_infos[0] : nullptr;
  lineObj->SetActive(true);
  myQuestion->SetContent(entry->content, true);
  gmAnswer->SetContent(reply ? reply->content : "", false);
  endline->SetText(Helper::GetLanguage(reply ? kAnswered : kStillWaiting));
  if (reply) GMManager::Instance().UpdateReplyRead(endline.get(), nullptr, reply->id);
}

AnswerWindow::AnswerWindow(Node* root) : ChildWindow(root) {
  noQuestion = &*GetChild("NoQuestion");
  ansers = &*GetChild("QuestionAnswers");
  scrollView = ansers->Get<ScrollView>();
  table = &*GetChildComponent<Table>("QuestionAnswers/Table");
  myQustionPfb = &*GetChild("QuestionAnswers/Table/MyQustion");
  gmAnswerPfb = &*GetChild("QuestionAnswers/Table/GMAnswer");
  endLinePfb = &*GetChild("QuestionAnswers/Table/EndLine");
  for (auto& original : {myQustionPfb, gmAnswerPfb, endLinePfb}) original->SetActive(false);
  host = root->Get<Widget>();
}

void AnswerWindow::SetData(std::shared_ptr<GMGetUserRecords> list) {
  SCRIPTED(AnswerWindow, SetData, list);
  gmDatas = list;
  // Null means that the service gave no list, a total of 0 that it holds no questions; each case
  // has its own text.
  const bool hasAny = list && list->total != 0;
  noQuestion->SetActive(!hasAny);
  noQuestion->Need<Label>()->SetText(Helper::GetLanguage(list ? "service_none" : "service_unreached"));
  ansers->SetActive(hasAny);
  if (!hasAny) return;
  UpdateUI();
  GMManager::Instance().GetUnreadData(host.get(), nullptr, true);
}

void AnswerWindow::UpdateUI() {
  SCRIPTED(AnswerWindow, UpdateUI);
  // An old reply's number must not remain while the history is still on its way.
  pingJiaID = updateIndex = 0;
  // Made once from the templates and refilled by each Show, which relies on this first record.
  if (records.empty())
    records.push_back(
        std::make_shared<QuestionRecord>(myQustionPfb.get(), gmAnswerPfb.get(), endLinePfb.get()));
  if (!gmDatas || gmDatas->userRecordList.empty()) return;
  const auto newest = gmDatas->userRecordList[0];
  if (!newest->reply_state) return Show(newest);
  GMManager::Instance().GetRecordHitory(host.get(), {this, &AnswerWindow::OnHistory}, newest->parent_id, 0);
}

void AnswerWindow::OnHistory(std::shared_ptr<GMDataBase> reply) {
  // The list may have been replaced since the request, so it is tested again and each id is
  // compared with the current newest.
  if (!gmDatas || gmDatas->userRecordList.empty()) return;
  for (auto& entry : static_cast<GMGetRecordHistory&>(*reply).recordHistorys)
    if (entry->id == gmDatas->userRecordList[0]->id) {
      Show(entry);
      pingJiaID = entry->UnratedReplyId();
    }
}

// The texts change the heights, so the table is laid out before the scroll position is reset.
void AnswerWindow::Show(std::shared_ptr<GMQuestion> question) {
  records.at(0)->SetData(question);
  table->Reposition();
  scrollView->ResetPosition();
}

ReplyQualityWindow::ReplyQualityWindow(Node* root) : ChildWindow(root) {
  for (int i = 0; i <= kBestStar; ++i) {
    stars.emplace_back(&*GetChild(Format("Board/Star_{0}", i)));
    OnTap(Format("Board/BG_{0}", i), {this, &ReplyQualityWindow::OnBtnStar});
  }
  OnTap("Board/OK", {this, &ReplyQualityWindow::OnBtnOK});
  OnTap("Board/Close", {this, &ReplyQualityWindow::OnBtnClose});
  host = root->Get<Widget>();
}

void ReplyQualityWindow::SetReplyId(int id, MethodCallback1 callBack) {
  SCRIPTED(ReplyQualityWindow, SetReplyId, id, callBack);
  star = kBestStar;
  replyId = id;
  finishCallback = callBack;
  // Without this the unsent note of an earlier reply would show again.
  tried = false;
  DrawStars();
}

void ReplyQualityWindow::DrawStars() {
  for (int i = 0; i <= kBestStar; ++i) stars.at(i)->SetActive(i <= star);
}

void ReplyQualityWindow::OnRefresh() {
  SCRIPTED(ReplyQualityWindow, OnRefresh);
  // A successful send closes the window, so a finished attempt that still finds it open has
  // failed.
  GetChild("Board/Unsent")->SetActive(tried && !GMManager::Instance().IsBusy(host.get()));
}

void ReplyQualityWindow::OnBtnStar(Node* go) {
  SCRIPTED(ReplyQualityWindow, OnBtnStar, go);
  // The star is the last character of the button's name, so BG_3 gives 3; this works for single
  // digits only.
  star = go->name.back() - '0';
  DrawStars();
}

void ReplyQualityWindow::OnBtnOK(Node* go) {
  SCRIPTED(ReplyQualityWindow, OnBtnOK, go);
  auto& service = GMManager::Instance();
  if (service.IsBusy(host.get())) return;
  tried = true;
  // The scale is reversed for the service: the best star is sent as 0, and the one below it as 1.
  service.ReplyQuality(host.get(), {this, [this](std::shared_ptr<GMDataBase>) { Finish(); }}, replyId,
                       kBestStar - star);
}

// Leaves without rating: the rating stays due, and is asked again.
void ReplyQualityWindow::OnBtnClose(Node*) { Finish(); }

void ReplyQualityWindow::Finish() {
  const auto then = finishCallback;  // a copy: the callback may destroy this
  Close();
  if (then) then();
}
