/*
 * Shows two tabs about one recording, comments and gifts, and fills their grids from the server's
 * answers. A tab change sets CurMediaType and sends a request; OnGotMediaLogRes keeps the answer's
 * entries in MediaCommentLst and fills the grid that matches the answer's own type. Each comment
 * row has its comment id as node name, which OnClickDelLog reads back to ask for the deletion. A
 * confirmed deletion leads to a new request, not to a local removal.
 */
#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/chat/pen_text.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;

// The latest comments on a recording, and the flowers and eggs that it got. Opened with its media id.
class CommentAndHotLogWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void InitElement();
  void OnSwithLog();
  void OnClickOk();
  void RequestMediaLog();
  void OnGotMediaLogRes(const Bytes& res);
  void UpdateComentLog();
  void FillCommentLogInfo(Node* go, std::shared_ptr<MediaComment> info);
  void UpdateHotLog();
  void FillHotLogInfo(Node* go, std::shared_ptr<MediaComment> info);
  void OnClickDelLog(Node* go);
  void OnGotDelCommentRes(const Bytes& ms);
  std::string GetTimeText(int seconds);  // text of a time span

  Ref<Node> CommentPfb, HotPfb, btnOK;
  Ref<Grid> CommentGrid, HotGrid;
  Ref<Toggle> CommentTog, HotTog;
  std::uint64_t mediaId = 0;
  // The type for the next request. Answers are sorted by the type they carry, since the tab may
  // have changed while one was on its way.
  MEDIA_RECORD_TYPE CurMediaType = MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT;
  std::vector<Ref<Node>> CommentLogGoLst, HotLogGoLst;  // recycled rows
  // Entries of the last accepted answer, of either kind; the next answer replaces them whole.
  std::vector<std::shared_ptr<MediaComment>> MediaCommentLst;
};

CLASS(CommentAndHotLogWindow, UIWindow);
FIELDS(CommentAndHotLogWindow, CommentPfb, HotPfb, btnOK, CommentGrid, HotGrid, CommentTog, HotTog, mediaId,
       CurMediaType, CommentLogGoLst, HotLogGoLst, MediaCommentLst);

// Seconds since the comment was written, by the server's clock: server time 1000 and date 400 give
// 600. The difference is taken in 64 bits and then clamped, so extreme dates cannot overflow the
// int.
static int Age(const MediaComment& comment) {
  return ClampToInt(std::int64_t{Client::Instance().ServerTime()} - comment.date);
}

void CommentAndHotLogWindow::OnInit() {
  SCRIPTED(CommentAndHotLogWindow, OnInit);
  Listen<CS_PacketMediaRecordRes>({this, &CommentAndHotLogWindow::OnGotMediaLogRes});
  Listen<CS_PacketMediaRecordDelRes>({this, &CommentAndHotLogWindow::OnGotDelCommentRes});
  UIWindow::OnInit();
}

void CommentAndHotLogWindow::OnDestroy() {
  SCRIPTED(CommentAndHotLogWindow, OnDestroy);
  UIWindow::OnDestroy();
}

void CommentAndHotLogWindow::OnOpen(Args pars) {
  SCRIPTED(CommentAndHotLogWindow, OnOpen, pars);
  // Must be set before InitElement, because the tab handlers attached there send requests with
  // this id.
  mediaId = pars.Get<std::uint64_t>(0);
  InitElement();
  UIWindow::OnOpen(pars);
  AskWhileOpen::Again(Root, {this, &CommentAndHotLogWindow::RequestMediaLog});
}

// The tabs report their state in their first frame, which requests the first list.
void CommentAndHotLogWindow::InitElement() {
  SCRIPTED(CommentAndHotLogWindow, InitElement);
  const std::string view = "Mask/Board/Scroll View/";
  CommentPfb = GetChild(view + "CommentLogGrid/LabItem");
  HotPfb = GetChild(view + "PraiseLogGrid/LabItem");
  CommentGrid = GetChildComponent<Grid>(view + "CommentLogGrid");
  HotGrid = GetChildComponent<Grid>(view + "PraiseLogGrid");
  btnOK = GetChild("Mask/BtnOk");
  OnTap("Mask/BtnOk", {this, &CommentAndHotLogWindow::OnClickOk});
  CommentTog = GetChildComponent<Toggle>("Mask/Board/Title/ToggleComment");
  HotTog = GetChildComponent<Toggle>("Mask/Board/Title/TogglePraise");
  for (auto& tab : {CommentTog, HotTog}) tab->SetChange({this, &CommentAndHotLogWindow::OnSwithLog});
}

// Serves both toggles and reads their present state, so it does not matter which one reported.
// With neither on, the type keeps its last value. Each run sends a request, even if the type is
// unchanged.
void CommentAndHotLogWindow::OnSwithLog() {
  SCRIPTED(CommentAndHotLogWindow, OnSwithLog);
  if (CommentTog->Value()) CurMediaType = MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT;
  if (HotTog->Value()) CurMediaType = MEDIA_RECORD_TYPE::MEDIA_RECORD_GIFT;
  CommentGrid->node->SetActive(CommentTog->Value());
  HotGrid->node->SetActive(HotTog->Value());
  // Both grids lie in this one scroll view, so the offset of the tab just left would otherwise
  // carry over to the new one.
  GetChildComponent<ScrollView>("Mask/Board/Scroll View")->ResetPosition();
  RequestMediaLog();
}

void CommentAndHotLogWindow::OnClickOk() {
  SCRIPTED(CommentAndHotLogWindow, OnClickOk);
  UIManager::CloseWindow(Name(), true);
}

void CommentAndHotLogWindow::RequestMediaLog() {
  SCRIPTED(CommentAndHotLogWindow, RequestMediaLog);
  Client::Send<CS_PacketMediaRecordReq>([&](auto& request) {
    request.type = CurMediaType;
    // The message holds a signed id. OnGotMediaLogRes casts it back before comparing, so ids
    // beyond the signed range still match.
    request.media_id = static_cast<std::int64_t>(mediaId);
  });
}

void CommentAndHotLogWindow::OnGotMediaLogRes(const Bytes& res) {
  SCRIPTED(CommentAndHotLogWindow, OnGotMediaLogRes, res);
  auto answer = Message::Read<CS_PacketMediaRecordRes>(res);
  // The error code is checked last, so an error about another recording, or one that arrives after
  // closing, is not reported here.
  if (!IsOpen() || static_cast<std::uint64_t>(answer->media_id) != mediaId ||
      !Helper::CheckServerErrorCode(answer->res))
    return;
  MediaCommentLst = answer->info;
  const bool isOfComments = answer->type == MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT;
  if (isOfComments)
    UpdateComentLog();
  else
    UpdateHotLog();
  // Each hint needs its own kind of answer and an empty list, so at most one shows: an empty gift
  // answer turns NoGifts on and NoComments off.
  GetChild("Mask/Board/NoComments")->SetActive(isOfComments && MediaCommentLst.empty());
  GetChild("Mask/Board/NoGifts")->SetActive(!isOfComments && MediaCommentLst.empty());
}

void CommentAndHotLogWindow::UpdateComentLog() {
  SCRIPTED(CommentAndHotLogWindow, UpdateComentLog);
  FillRows(CommentPfb.get(), CommentLogGoLst, MediaCommentLst,
           [this](Node* row, auto& comment) { FillCommentLogInfo(row, comment); });
}

void CommentAndHotLogWindow::UpdateHotLog() {
  SCRIPTED(CommentAndHotLogWindow, UpdateHotLog);
  FillRows(HotPfb.get(), HotLogGoLst, MediaCommentLst,
           [this](Node* row, auto& gift) { FillHotLogInfo(row, gift); });
}

void CommentAndHotLogWindow::FillCommentLogInfo(Node* go, std::shared_ptr<MediaComment> info) {
  SCRIPTED(CommentAndHotLogWindow, FillCommentLogInfo, go, info);
  constexpr int kRoomForTheName = 2307;
  // OnClickDelLog parses this name to learn which comment to delete. Rows are reused, so it must
  // be set again on each fill.
  go->name = std::to_string(info->id);
  ListRows::Name(go, go->name);
  go->Need("labName")->Need<Label>()->SetText(ChatText::Nick(info->name));
  // The eight-digit colour ends in zero alpha, so the text up to "[-]" takes up room without being
  // seen. That moves the comment clear of the name, which is drawn by a label of its own.
  go->Need("Label")->Need<Label>()->SetText("[ffffff00]" + Helper::GetLanguage(kRoomForTheName) + "[-]" +
                                            PenText::Read(info->content).words + "（" +
                                            GetTimeText(Age(*info)) + ")");
  // The handler captures the button, not the comment id. The id is read from the row at the time
  // of the tap and so fits whatever comment the row then holds.
  go->Need("BtnDel")->Need<Button>()->onClick.Set(
      {this, [this, button = Ref<Node>(go->Need("BtnDel"))] { OnClickDelLog(button.get()); }});
}

void CommentAndHotLogWindow::FillHotLogInfo(Node* go, std::shared_ptr<MediaComment> info) {
  SCRIPTED(CommentAndHotLogWindow, FillHotLogInfo, go, info);
  constexpr int kFlower = 9189, kEgg = 9190;
  go->Need("labName")->Need<Label>()->SetText(ChatText::Nick(info->name));
  // Gifts are told apart by the entry's own type, while the request and the answer as a whole use
  // the common type MEDIA_RECORD_GIFT.
  const bool isEgg = info->type == MEDIA_RECORD_TYPE::MEDIA_RECORD_EGG;
  if (!isEgg && info->type != MEDIA_RECORD_TYPE::MEDIA_RECORD_FLOWER) return;
  go->Need("Label")->Need<Label>()->SetText(Helper::GetLanguage(isEgg ? kEgg : kFlower) +
                                            GetTimeText(Age(*info)) + ")");
}

std::string CommentAndHotLogWindow::GetTimeText(int seconds) {
  SCRIPTED(CommentAndHotLogWindow, GetTimeText, seconds);
  return Spans::FormatInTwoUnits(seconds, Texts::kDaysAgo, Texts::kHoursAgo, Texts::kMinutesAgo);
}

void CommentAndHotLogWindow::OnClickDelLog(Node* go) {
  SCRIPTED(CommentAndHotLogWindow, OnClickDelLog, go);
  // A row whose name is not a number, such as the template LabItem, sends nothing.
  const auto id = ToNumber<std::int64_t>(go->Parent()->name);
  if (!id) return;
  LogInfo(Format("del logid=={0}", *id));
  Client::Send<CS_PacketMediaRecordDelReq>([&](auto& request) { request.id = *id; });
  ListRows::Rest(&*go->Parent());
}

void CommentAndHotLogWindow::OnGotDelCommentRes(const Bytes& ms) {
  SCRIPTED(CommentAndHotLogWindow, OnGotDelCommentRes, ms);
  auto answer = Message::Read<CS_PacketMediaRecordDelRes>(ms);
  if (!IsOpen() || !Helper::CheckServerErrorCode(answer->res)) return;
  TopUI::Instance().ShowTip(Texts::kCommentIsGone);
  // If Delays returns true, it has taken over the request; otherwise the list is asked for at
  // once. Either way the deleted comment goes away through a fresh answer.
  if (!ListRows::Delays(CommentGrid->node, {this, &CommentAndHotLogWindow::RequestMediaLog}))
    RequestMediaLog();
}
