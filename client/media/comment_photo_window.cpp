/*
 * Shows the paged comments on one upload and sends what the player types. Sending goes through
 * Comments, and OnSendCommentRes puts an accepted comment at the top of the list without
 * requesting a page. Text that fits is kept as a draft under the media id; the field is filled
 * from that draft on opening, on a chat refresh and after each answer to a comment. This way an
 * unsent or refused text can return to the field.
 */
#include "client/media/media_log.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/media/comments.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/drafts.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/widgets/second_taps.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;

// Comments on an upload, with an input field. Opened with its media id.
class CommentPhotoWindow : public MediaLogWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClickSendComment();
  void OnClickCloseUI();
  void OnExpressionButtonClick();
  void InsertExpression(Value sequence);
  void PrivateInputOnChange();
  void OnSendCommentRes(const Bytes& stream);
  void OnGotMediaLogRes(const Bytes& stream);
  void ShowDraft();

  Ref<InputField> privateInput;
};

CLASS(CommentPhotoWindow, MediaLogWindow);
FIELDS(CommentPhotoWindow, privateInput);

void CommentPhotoWindow::OnInit() {
  SCRIPTED(CommentPhotoWindow, OnInit);
  Comments::Instance();  // must get each answer before this window
  Listen<CS_PacketEvaluateMediaRes>({this, &CommentPhotoWindow::OnSendCommentRes});
  Listen<CS_PacketMediaRecordRes>({this, &CommentPhotoWindow::OnGotMediaLogRes});
  // Listening starts before OnOpen has looked up the field, so the handler has to cope with a
  // missing one.
  Listen(MH_Chat, MA_Refresh, [this](Args) {  // disconnected: restores the unsent text
    if (privateInput) ShowDraft();
  });
  UIWindow::OnInit();
}

void CommentPhotoWindow::OnDestroy() {
  SCRIPTED(CommentPhotoWindow, OnDestroy);
  UIWindow::OnDestroy();
}

void CommentPhotoWindow::OnOpen(Args pars) {
  SCRIPTED(CommentPhotoWindow, OnOpen, pars);
  MediaLogWindow::OnOpen(pars);
  mediaId = pars.Get<std::uint64_t>(0);
  privateInput = GetChildComponent<InputField>("PrivateUI/InputChat");
  // The draft goes in before the change handler is attached, so the handler deals only with later
  // changes.
  ShowDraft();
  privateInput->SetChange({this, &CommentPhotoWindow::PrivateInputOnChange});
  privateInput->onSubmit.Set({this, &CommentPhotoWindow::OnClickSendComment});
  OnTap("PrivateUI/ButtonSend", {this, &CommentPhotoWindow::OnClickSendComment});
  OnTap("PrivateUI/ButtonExpression", {this, &CommentPhotoWindow::OnExpressionButtonClick});
  OnTap("Mask/BtnClose", {this, &CommentPhotoWindow::OnClickCloseUI});
  CreateCommentList();
}

void CommentPhotoWindow::OnGotMediaLogRes(const Bytes& stream) {
  SCRIPTED(CommentPhotoWindow, OnGotMediaLogRes, stream);
  auto answer = Message::Read<CS_PacketMediaRecordRes>(stream);
  // The order matters: AddPage needs the list to exist, and a failed answer must not add a page.
  if (reViewScrollView && Helper::CheckServerErrorCode(answer->res) && reViewScrollView->AddPage(*answer))
    setreViewScrollView(true);
}

void CommentPhotoWindow::OnClickSendComment() {
  SCRIPTED(CommentPhotoWindow, OnClickSendComment);
  constexpr int kNothingWritten = 2314;
  const std::string words = ChatManager::Instance().ValidateText(privateInput->Value());
  // Trim only serves the test for emptiness. Blanks alone are refused, while `words` goes out with
  // any outer blanks that ValidateText has left.
  if (Trim(words).empty()) return TopUI::Instance().ShowTip(kNothingWritten);
  // If Send returns false, the text stays in the field for another try.
  if (!Comments::Instance().Send(words, [&](auto& request) { request.mediaid = mediaId; })) return;
  SecondTaps::Ignore();  // a double tap would find an empty input
  privateInput->SetValue("");
}

void CommentPhotoWindow::ShowDraft() {
  privateInput->SetValue(Drafts::Instance().Of(Comments::DraftOf(mediaId)));
}

// Also called for other reactions to uploads. The page behind shows refusals.
void CommentPhotoWindow::OnSendCommentRes(const Bytes& stream) {
  SCRIPTED(CommentPhotoWindow, OnSendCommentRes, stream);
  constexpr int kSent = 2315;
  auto answer = Message::Read<CS_PacketEvaluateMediaRes>(stream);
  if (privateInput && answer->type == EVALUATE_TYPE::EVALUATE_COMMENT) ShowDraft();  // restores refused text
  // From here on only a successful comment on this upload counts. The draft is handled above
  // because a refused comment ends here.
  if (!reViewScrollView || answer->res != ret_error_code::ERROR_NONE || answer->mediaid != mediaId ||
      answer->type != EVALUATE_TYPE::EVALUATE_COMMENT)
    return;
  TopUI::Instance().ShowTip(kSent);
  auto self = RoleManager::Instance().SelfData();
  // Builds the list entry on the spot: the answer supplies the content, the player's own data the
  // author, and the server's clock the time.
  auto record = std::make_shared<MediaComment>();
  record->type = MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT;
  record->usersn = static_cast<int>(self->ID);
  record->name = self->Name;
  record->date = static_cast<int>(Client::Instance().ServerTime());
  record->content = answer->content;
  reViewScrollView->pages.AddDataToBegin(record);
  setreViewScrollView(false);
}

void CommentPhotoWindow::OnExpressionButtonClick() {
  SCRIPTED(CommentPhotoWindow, OnExpressionButtonClick);
  UIManager::OpenWindow("InputExpression", {MethodCallback2(this, &CommentPhotoWindow::InsertExpression)});
}

void CommentPhotoWindow::InsertExpression(Value sequence) {
  SCRIPTED(CommentPhotoWindow, InsertExpression, sequence);
  // Appends at the end of the text, wherever the cursor is. A value that is not a string is
  // ignored.
  if (sequence.Is<std::string>()) privateInput->SetValue(privateInput->Value() + sequence.To<std::string>());
}

void CommentPhotoWindow::PrivateInputOnChange() {
  SCRIPTED(CommentPhotoWindow, PrivateInputOnChange);
  // The label shows only the end of a long line.
  const std::string fits = ChatManager::Shortened(privateInput->Value(), privateInput->label.get(),
                                                  Helper::GetGlobalConfig("CHAT_MAX_NUM"));
  // Text that is too long is only replaced by its shortened form; the draft is stored in a pass
  // where nothing had to be cut.
  if (fits != privateInput->Value()) return privateInput->SetValue(fits);
  Drafts::Instance().Keep(Comments::DraftOf(mediaId), fits);
}

void CommentPhotoWindow::OnClickCloseUI() {
  SCRIPTED(CommentPhotoWindow, OnClickCloseUI);
  UIManager::CloseWindow(Name(), true);
}
