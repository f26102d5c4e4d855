/*
 * Shows the reactions to one upload in three paged lists: comments, praise and gifts. Each praise
 * or gift list calls back into this window to request a page, to react to the scroll end and to
 * measure a row. One message type answers for all lists, so OnGotMediaLogRes offers each answer to
 * all three and shows again those whose AddPage returns true. The comment list comes from the base
 * class, which learns through the private overrides what this window allows. OnOpen must store the
 * record before InitElement, which picks the tabs by its type.
 */
#include "client/media/media_log.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/widgets/list_rows.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;

// The reactions to an upload: comments, and praise or, for recordings, flowers and eggs. Opened with its
// record. The owner may delete comments.
class CommentAndPraiseLogWindow : public MediaLogWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void InitElement();
  void OnSwithLog();
  void OnClickOk();
  void OnGotMediaLogRes(const Bytes& stream);

  void RequestPraiseLog(int page);
  void praiseScrollToEnd();
  void setpraiseScrollView();
  int GetpraiseCellHeight(int slot);
  std::string getpraiseContent(Record info);
  void updatepraiseCell(int slot, PraiseRecord* cell);

  void RequestHotLog(int page);
  void hotScrollToEnd();
  void sethotScrollView();
  int GethotCellHeight(int slot);
  std::string gethotContent(Record info);
  void updatehotCell(int slot, PraiseRecord* cell);

  void OnClickDelLog(Node* go);
  void OnGotDelCommentRes(const Bytes& ms);

  Ref<Node> btnOK, reViewRoot, praiseRoot, hotRoot;
  Ref<Toggle> CommentTog, PraiseTog, HotTog;
  // Must not be null once the window is open: MayDelete and IsAboutRecording read it without a
  // check.
  Held<MEDIA_INFO> mediaInfo;
  Held<Log> praiseScrollView, HotScrollView;  // none while the window is closed

 private:
  // Built anew on each call, because opening creates new lists and closing drops them. The
  // pointers do not own the lists, and those for praise and gifts are null while the window is
  // closed.
  std::vector<Log*> Logs() override {
    return {reViewScrollView.get(), praiseScrollView.get(), HotScrollView.get()};
  }
  bool HasPenPerComment() override { return IsAboutRecording(); }
  // Depends on who uploaded the item, not on who wrote the comment.
  bool MayDelete() override { return mediaInfo->usersn == RoleManager::Instance().UID(); }
  // Decides between the gift tab and the praise tab. A media type not named here counts as an
  // upload with praise.
  bool IsAboutRecording() const {
    using enum MEDIA_TYPE;
    return mediaInfo->type == MEDIA_VIDEO || mediaInfo->type == MEDIA_KTV || mediaInfo->type == MEDIA_DANCE;
  }
};

CLASS(CommentAndPraiseLogWindow, MediaLogWindow);
FIELDS(CommentAndPraiseLogWindow, btnOK, CommentTog, PraiseTog, HotTog, mediaInfo, praiseScrollView,
       HotScrollView, reViewRoot, praiseRoot, hotRoot);

namespace {

// `text` is the number of a language entry that takes the nickname as {0} and the content as {1}.
// An entry "{0}: {1}" would turn Ann and hi into "Ann: hi".
std::string Words(int text, const MediaComment& record) {
  return Format(Helper::GetLanguage(text), ChatText::Nick(record.name), ChatText::Line(record.content));
}

}  // namespace

void CommentAndPraiseLogWindow::OnInit() {
  SCRIPTED(CommentAndPraiseLogWindow, OnInit);
  Listen<CS_PacketMediaRecordRes>({this, &CommentAndPraiseLogWindow::OnGotMediaLogRes});
  Listen<CS_PacketMediaRecordDelRes>({this, &CommentAndPraiseLogWindow::OnGotDelCommentRes});
  UIWindow::OnInit();
}

void CommentAndPraiseLogWindow::OnDestroy() {
  SCRIPTED(CommentAndPraiseLogWindow, OnDestroy);
  UIWindow::OnDestroy();
}

void CommentAndPraiseLogWindow::OnOpen(Args pars) {
  SCRIPTED(CommentAndPraiseLogWindow, OnOpen, pars);
  MediaLogWindow::OnOpen(pars);
  mediaInfo = pars.Get<std::shared_ptr<MEDIA_INFO>>(0);
  mediaId = mediaInfo->mediaid;
  InitElement();
}

void CommentAndPraiseLogWindow::OnClose() {
  SCRIPTED(CommentAndPraiseLogWindow, OnClose);
  praiseScrollView = HotScrollView = nullptr;
  MediaLogWindow::OnClose();
}

void CommentAndPraiseLogWindow::InitElement() {
  SCRIPTED(CommentAndPraiseLogWindow, InitElement);
  using W = CommentAndPraiseLogWindow;
  using enum MEDIA_RECORD_TYPE;
  btnOK = GetChild("Mask/BtnOk");
  OnTap("Mask/BtnOk", {this, &W::OnClickOk});
  CommentTog = GetChildComponent<Toggle>("Mask/Board/Title/ToggleComment");
  PraiseTog = GetChildComponent<Toggle>("Mask/Board/Title/TogglePraise");
  HotTog = GetChildComponent<Toggle>("Mask/Board/Title/ToggleHot");
  for (auto& tab : {CommentTog, PraiseTog, HotTog}) tab->SetChange({this, &W::OnSwithLog});
  // Exactly one of these two tabs shows, yet all three lists are created below. Code that passes
  // an answer on therefore needs no case for a missing list.
  PraiseTog->node->SetActive(!IsAboutRecording());
  HotTog->node->SetActive(IsAboutRecording());
  reViewRoot = GetChild("Mask/Board/pinglun");
  praiseRoot = GetChild("Mask/Board/dianzan");
  hotRoot = GetChild("Mask/Board/redu");

  CreateCommentList();
  // The list gets its panel, the record type it stands for, and the three methods of this window
  // that it calls as steps.
  praiseScrollView = std::make_shared<TypedMediaLog<PraiseRecord>>(
      this, "Mask/Board/dianzan", MEDIA_RECORD_PRAISE,
      Log::Steps{
          {this, &W::RequestPraiseLog}, {this, &W::praiseScrollToEnd}, {this, &W::GetpraiseCellHeight}});
  HotScrollView = std::make_shared<TypedMediaLog<HotRecord>>(
      this, "Mask/Board/redu", MEDIA_RECORD_GIFT,
      Log::Steps{{this, &W::RequestHotLog}, {this, &W::hotScrollToEnd}, {this, &W::GethotCellHeight}});
  // Shows both lists before this window has handled an answer; OnGotMediaLogRes shows them again
  // for each page they accept.
  setpraiseScrollView();
  sethotScrollView();
  // Places the panels by the toggles' present state. Without this they would stay where the
  // template has them until a toggle reports a change.
  OnSwithLog();
}

// Hidden lists stay active, off-screen.
void CommentAndPraiseLogWindow::OnSwithLog() {
  SCRIPTED(CommentAndPraiseLogWindow, OnSwithLog);
  constexpr float kAway = 2048;
  auto show = [](Ref<Node>& panel, const Ref<Toggle>& tab) {
    // With the comment tab on, its panel sits at the origin and the other two at (2048, 2048, 0).
    panel->SetLocalPosition(tab->Value() ? Vector3(0) : Vector3(kAway, kAway, 0));
  };
  show(reViewRoot, CommentTog);
  show(praiseRoot, PraiseTog);
  show(hotRoot, HotTog);
}

void CommentAndPraiseLogWindow::OnClickOk() {
  SCRIPTED(CommentAndPraiseLogWindow, OnClickOk);
  UIManager::CloseWindow(Name(), true);
}

void CommentAndPraiseLogWindow::OnGotMediaLogRes(const Bytes& stream) {
  SCRIPTED(CommentAndPraiseLogWindow, OnGotMediaLogRes, stream);
  auto answer = Message::Read<CS_PacketMediaRecordRes>(stream);
  // This one check also guards the praise and gift lists used below, so all three must exist or be
  // gone together.
  if (!reViewScrollView || !Helper::CheckServerErrorCode(answer->res)) return;
  if (reViewScrollView->AddPage(*answer)) setreViewScrollView(true);
  if (praiseScrollView->AddPage(*answer)) setpraiseScrollView();
  if (HotScrollView->AddPage(*answer)) sethotScrollView();
}

// Praise

void CommentAndPraiseLogWindow::RequestPraiseLog(int page) {
  SCRIPTED(CommentAndPraiseLogWindow, RequestPraiseLog, page);
  // The praise list calls this as its request step, and the page number goes straight back to that
  // list, which does the sending.
  praiseScrollView->Request(page);
}

void CommentAndPraiseLogWindow::praiseScrollToEnd() {
  SCRIPTED(CommentAndPraiseLogWindow, praiseScrollToEnd);
  praiseScrollView->pages.SendMsg();
}

void CommentAndPraiseLogWindow::setpraiseScrollView() {
  SCRIPTED(CommentAndPraiseLogWindow, setpraiseScrollView);
  praiseScrollView->Show({PraiseRecord::Fill(this, &CommentAndPraiseLogWindow::updatepraiseCell)}, true);
}

// Measures the same text that updatepraiseCell writes. If the two took their text from different
// places, rows could overlap or leave gaps.
int CommentAndPraiseLogWindow::GetpraiseCellHeight(int slot) {
  SCRIPTED(CommentAndPraiseLogWindow, GetpraiseCellHeight, slot);
  return praiseScrollView->HeightOf(slot, [this](Record info) { return getpraiseContent(info); });
}

std::string CommentAndPraiseLogWindow::getpraiseContent(Record info) {
  SCRIPTED(CommentAndPraiseLogWindow, getpraiseContent, info);
  constexpr int kPraises = 2309;
  return Words(kPraises, *info);
}

void CommentAndPraiseLogWindow::updatepraiseCell(int slot, PraiseRecord* cell) {
  SCRIPTED(CommentAndPraiseLogWindow, updatepraiseCell, slot, cell);
  auto& record = praiseScrollView->At(slot);
  cell->Show(*record, getpraiseContent(record));
}

// Flowers and eggs

void CommentAndPraiseLogWindow::RequestHotLog(int page) {
  SCRIPTED(CommentAndPraiseLogWindow, RequestHotLog, page);
  HotScrollView->Request(page);
}

void CommentAndPraiseLogWindow::hotScrollToEnd() {
  SCRIPTED(CommentAndPraiseLogWindow, hotScrollToEnd);
  HotScrollView->pages.SendMsg();
}

// Gift rows use the same cell class as praise rows, so PraiseRecord::Fill serves here too,
// although the list itself is typed by HotRecord.
void CommentAndPraiseLogWindow::sethotScrollView() {
  SCRIPTED(CommentAndPraiseLogWindow, sethotScrollView);
  HotScrollView->Show({PraiseRecord::Fill(this, &CommentAndPraiseLogWindow::updatehotCell)}, true);
}

// As with praise, the height must come from the text that updatehotCell shows, hence the shared
// gethotContent.
int CommentAndPraiseLogWindow::GethotCellHeight(int slot) {
  SCRIPTED(CommentAndPraiseLogWindow, GethotCellHeight, slot);
  return HotScrollView->HeightOf(slot, [this](Record info) { return gethotContent(info); });
}

std::string CommentAndPraiseLogWindow::gethotContent(Record info) {
  SCRIPTED(CommentAndPraiseLogWindow, gethotContent, info);
  constexpr int kFlower = 2310, kOther = 2311;
  // Only flowers are singled out; eggs, and whatever else the list holds, get the second text.
  return Words(info->type == MEDIA_RECORD_TYPE::MEDIA_RECORD_FLOWER ? kFlower : kOther, *info);
}

void CommentAndPraiseLogWindow::updatehotCell(int slot, PraiseRecord* cell) {
  SCRIPTED(CommentAndPraiseLogWindow, updatehotCell, slot, cell);
  auto& record = HotScrollView->At(slot);
  cell->Show(*record, gethotContent(record));
}

// Deleting comments

// For scripts. The row containing the button must be named by comment id.
void CommentAndPraiseLogWindow::OnClickDelLog(Node* go) {
  SCRIPTED(CommentAndPraiseLogWindow, OnClickDelLog, go);
  const auto id = ToNumber<std::int64_t>(go->Parent()->name);
  // A name that is not a number sends nothing. The list stays unchanged until OnGotDelCommentRes
  // brings the server's consent.
  if (id) Client::Send<CS_PacketMediaRecordDelReq>([&](auto& request) { request.id = *id; });
}

void CommentAndPraiseLogWindow::OnGotDelCommentRes(const Bytes& ms) {
  SCRIPTED(CommentAndPraiseLogWindow, OnGotDelCommentRes, ms);
  auto answer = Message::Read<CS_PacketMediaRecordDelRes>(ms);
  if (!reViewScrollView || !Helper::CheckServerErrorCode(answer->res)) return;
  TopUI::Instance().ShowTip(Texts::kCommentIsGone);
  // May run later than this answer, so it holds a reference to the window and shares the answer.
  // It looks for the window and the comment list again, as the player may have closed the page in
  // between.
  auto remove = [self = Ref(this), answer] {
    if (!self || !self->reViewScrollView) return;
    // Removes by comment id, so the other loaded comments stay and no page is requested again.
    self->reViewScrollView->pages.DelDataByCondition(nullptr,
                                                     [&](auto&, auto& one) { return one->id == answer->id; });
    self->setreViewScrollView(true);
  };
  // True from Delays means that it keeps `remove` for later; on false it must run here, or the
  // deleted comment would stay in view.
  if (!ListRows::Delays(reViewRoot.get(), remove)) remove();
}
