/*
 * Shows a letter's text and, on OK, has the letter deleted. Opening stores the letter id and
 * requests the text. The answer arrives as a message that is kept only if its id matches; it then
 * fills the labels and brings up OK. OK, the close button and a failed read all end in
 * OnClickCloseEmailText, which closes the window and then tells the callback true.
 */
#include "client/social/mail/letter_windows.hpp"
#include "client/ui/ask_while_open.hpp"

using namespace Qm;

CLASS(ReadingWindow, UIWindow);
FIELDS(ReadingWindow, emailId, callback, readRes);
CLASS(EmailTextWindow, ReadingWindow);

std::string ReadingWindow::Path(std::string_view child) {
  return Format("Container/Mask/EmailAera/Box/InBox/{0}", child);
}

void ReadingWindow::OnOpen(Args pars) {
  SCRIPTED(ReadingWindow, OnOpen, pars);
  emailId = pars.Get<int>(0);
  // A missing, untyped or non-function second argument leaves the callback null, and closing then
  // tells nobody.
  const bool callsBack = pars.size() > 1 && pars[1].type && pars[1].type->kind == reflect::Kind::Function;
  callback = callsBack ? pars.Get<OnBoolChange>(1) : nullptr;
  AskWhileOpen::Now(Root, {this, [this] {
                             // Once an answer is stored, a repeated call sends no second request.
                             if (!readRes) EmailManager::Ins().RequestReadEmail(emailId);
                           }});
}

bool ReadingWindow::StoreAnswer(const Bytes& ms) {
  auto answer = Message::Read<CS_PacketNoteReadRes>(ms);
  if (answer->noteid != emailId) return false;
  // An answer without note info gets an empty one, so that ShowLetterText has an object to pass
  // on.
  if (!answer->noteinfo) answer->noteinfo = std::make_shared<PacketNoteInfoLite>();
  readRes = answer;
  return true;
}

void ReadingWindow::ShowLetterText(std::string_view contentLabel) {
  auto& mail = EmailManager::Ins();
  GetChildComponent<Label>(Path("EmailContent/SendTitle/title/titlelab"))
      ->SetText(mail.GetTileByNoteInfo(readRes->noteinfo));
  GetChildComponent<Label>(Path(contentLabel))->SetText(mail.GetContentByNoteInfo(readRes));
}

void EmailTextWindow::OnInit() {
  SCRIPTED(EmailTextWindow, OnInit);
  Listen<CS_PacketNoteReadRes>({this, &EmailTextWindow::onEmailReadRes});
  OnTap(Path("btnClose"), {this, &EmailTextWindow::OnClickCloseEmailText});  // even if no text arrives
}

void EmailTextWindow::onEmailReadRes(const Bytes& ms) {
  SCRIPTED(EmailTextWindow, onEmailReadRes, ms);
  if (!StoreAnswer(ms)) return;
  // StoreAnswer has already set readRes here, so a refused read is not requested again either.
  if (!Helper::CheckServerErrorCode(readRes->res)) {  // expired while the mailbox was open
    LogError("read email failed! " + NameOf(readRes->res));
    return OnClickCloseEmailText(nullptr);
  }
  EmailManager::Ins().SetReadFlagById(emailId);
  ShowLetterText("EmailContent/Content/contentlab");
  SetBtnStatus();
}

// onEmailReadRes calls this after setting the text, so OK gets its handler only when there is a
// text to delete.
void EmailTextWindow::SetBtnStatus() {
  SCRIPTED(EmailTextWindow, SetBtnStatus);
  GetChild(Path("btnOk"))->SetActive(true);
  OnTap(Path("btnOk"), {this, &EmailTextWindow::OnClickOk});
}

void EmailTextWindow::OnClickOk(Node* go) {
  SCRIPTED(EmailTextWindow, OnClickOk, go);
  EmailManager::Ins().RequestDelEmail(emailId);
  OnClickCloseEmailText(go);
}

void EmailTextWindow::OnClickCloseEmailText(Node* go) {
  SCRIPTED(EmailTextWindow, OnClickCloseEmailText, go);
  // Copied first, because closing may destroy this window and its callback field with it.
  const OnBoolChange tell = callback;
  UIManager::CloseWindow("EmailTextWindow", true);
  if (tell) tell(true);
}
