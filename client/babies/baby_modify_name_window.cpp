/*
 * Sends a baby's new name to the server and closes the window once that name is known to be in
 * place. OK keeps the typed text in sentName before checking it, then sends it with the shown
 * price. Two packets can close the window afterwards: a successful rename answer that carries this
 * player's id, or baby data after which the record already bears sentName.
 */
#include "client/core/helper.hpp"
#include "client/core/texts.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_window.hpp"
#include "client/ui/widgets/follow.hpp"

// Renames a baby. Opened with [its id]; filled in Lua.
class BabyModifyNameWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void onBtnOkClicked();
  void onBtnCancelClicked();
  void onModifyNameRes(const Bytes& stream);

  Ref<Label> tipsLab;
  Ref<Button> okBtn, cancelBtn;
  Ref<InputField> babyNameInput;
  std::string shownName, sentName;
  int babyid = 0, price = -1;  // `price` as shown
};

CLASS(BabyModifyNameWindow, UIWindow);
FIELDS(BabyModifyNameWindow, tipsLab, okBtn, cancelBtn, babyNameInput, shownName, sentName, babyid, price);

void BabyModifyNameWindow::OnInit() {
  SCRIPTED(BabyModifyNameWindow, OnInit);
  Listen<Qm::CS_PacketBabyRenameRes>({this, &BabyModifyNameWindow::onModifyNameRes});
  Listen<Qm::CS_PacketBabyInfoRes>([this](const Bytes&) {  // shows a rename whose answer was lost
    const auto baby = BabyManager::Instance().GetBaby(babyid);
    // An empty sentName means no text has been submitted yet, so an ordinary data update leaves
    // the window open.
    if (baby && !sentName.empty() && baby->name == sentName) onBtnCancelClicked();
  });
}
void BabyModifyNameWindow::OnDestroy() {
  SCRIPTED(BabyModifyNameWindow, OnDestroy);
  UIWindow::OnDestroy();
}
void BabyModifyNameWindow::OnOpen(Args pars) { SCRIPTED(BabyModifyNameWindow, OnOpen, pars); }

void BabyModifyNameWindow::onBtnOkClicked() {
  SCRIPTED(BabyModifyNameWindow, onBtnOkClicked);
  const auto baby = BabyManager::Instance().GetBaby(babyid);
  sentName = babyNameInput->Value();
  if (sentName.empty()) return TopUI::Instance().ShowTip(Texts::kTypeNameFirst);
  // The name is refused if ValidateText changes it in any way, if it holds a line break or tab, or
  // if it ends with a space: "Tim " fails here even when ValidateText returns it unchanged.
  if (Helper::ValidateText(sentName, false) != sentName ||
      sentName.find_first_of("\n\r\t") != std::string::npos || sentName.ends_with(' '))
    return TopUI::Instance().ShowTip(Texts::kForbiddenName);
  // Without a record, or with the name unchanged, there is nothing to ask for and the window just
  // closes.
  if (!baby || sentName == baby->name) return onBtnCancelClicked();
  AskedOnce::AskOneAtATime<Qm::CS_PacketBabyRenameReq>([this](auto& request) {
    request.babyid = babyid;
    request.name = sentName;
    request.price = price;
  });
}

void BabyModifyNameWindow::onBtnCancelClicked() {
  SCRIPTED(BabyModifyNameWindow, onBtnCancelClicked);
  Qm::UIManager::CloseWindow(Name(), true);
}

// Closes once the player has renamed the baby. A renaming by the partner does not overwrite text being typed.
void BabyModifyNameWindow::onModifyNameRes(const Bytes& stream) {
  SCRIPTED(BabyModifyNameWindow, onModifyNameRes, stream);
  auto answer = Message::Read<Qm::CS_PacketBabyRenameRes>(stream);
  // The enum's zero value means success. A refusal, or an answer about another baby, leaves the
  // window and its text as they are.
  if (answer->res != Qm::ret_error_code{} || answer->babyid != babyid) return;
  if (answer->usersn == RoleManager::Instance().UID()) return onBtnCancelClicked();
  Follow(*babyNameInput, shownName, answer->name);
}
