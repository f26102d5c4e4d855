#include "client/core/texts.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/pets.hpp"
#include "client/protocol/messages/shop.hpp"

// Asks for the name of a guild, a pet or the player. Opened with [title, hint, callback, current name]; the
// callback gets [true, new name] or [false]. For guilds, this window handles the server's answer even after
// closing; other windows that rename the guild handle their own.
class ModifyNameWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onBtnOkClicked();
  void onBtnCancelClicked();
  void onModifyNameRes(const Bytes& ms);

  std::string sentName;  // a guild's pending name

 private:
  struct Renaming {
    std::string title, from, to;
  };
  template <class Reply>
  void ListenForSuccess();
  void Answer(Args answer);
  MethodCallback3 m_CallBack;
  Renaming last;  // until accepted or cancelled: a refused or lost name is offered again
};

CLASS(ModifyNameWindow, UIWindow);
FIELDS(ModifyNameWindow, sentName);

void ModifyNameWindow::OnInit() {
  SCRIPTED(ModifyNameWindow, OnInit);
  Listen<Qm::CS_PacketGuildModifyNameRes>({this, &ModifyNameWindow::onModifyNameRes});
  ListenForSuccess<Qm::CS_PacketGuildModifyNameRes>();
  ListenForSuccess<Qm::CS_PacketPetRenameRes>();
  ListenForSuccess<Qm::CS_PacketChangeNickRes>();
  Listen(MH_RESET, MA_RESET, [this](Args) { last = {}; });  // the account may change
}

template <class Reply>
void ModifyNameWindow::ListenForSuccess() {
  Listen<Reply>([this](const Bytes& stream) {
    if (Message::Read<Reply>(stream)->res == Qm::ret_error_code{}) last = {};
  });
}

void ModifyNameWindow::OnOpen(Args pars) {
  SCRIPTED(ModifyNameWindow, OnOpen, pars);
  sentName.clear();
  const bool isWhole = pars.size() == 4;
  if (!isWhole) LogError("ModifyNameWindow wrong parameters");
  auto text = [&](std::size_t i) { return isWhole ? pars.Get<std::string>(i) : std::string(); };
  m_CallBack = isWhole ? pars.Get<MethodCallback3>(2, nullptr) : nullptr;
  OnTap("Mask/Board/Buttons/OK", {this, &ModifyNameWindow::onBtnOkClicked});
  OnTap("Mask/Board/Buttons/Cancel", {this, &ModifyNameWindow::onBtnCancelClicked});
  GetChildComponent<Label>("Mask/Board/Background/lab_title")->SetText(text(0));
  GetChildComponent<Label>("Mask/Board/lab_tips")->SetText(text(1));
  auto name = GetChildComponent<InputField>("Mask/Board/input_name");
  if (last.title != text(0) || last.from != text(3)) last = {text(0), text(3), text(3)};
  name->SetValue(last.to);
  name->onSubmit.Set({this, &ModifyNameWindow::onBtnOkClicked});
}

void ModifyNameWindow::onBtnOkClicked() {
  SCRIPTED(ModifyNameWindow, onBtnOkClicked);
  const std::string name = GetChildComponent<InputField>("Mask/Board/input_name")->Value();
  if (name.empty()) return TopUI::Instance().ShowTip(Texts::kTypeNameFirst);
  if (Helper::ValidateText(name, false) != name || name.find_first_of("\n\r\t") != std::string::npos ||
      name.ends_with(' '))
    return TopUI::Instance().ShowTip(Texts::kForbiddenName);
  last.to = name;
  Answer({true, name});
}

void ModifyNameWindow::onBtnCancelClicked() {
  SCRIPTED(ModifyNameWindow, onBtnCancelClicked);
  last = {};
  Answer({false});
}

void ModifyNameWindow::Answer(Args answer) {
  const auto callback = std::exchange(m_CallBack, nullptr);
  Qm::UIManager::CloseWindow(Name(), true);
  if (callback) callback(answer);
}

void ModifyNameWindow::onModifyNameRes(const Bytes& ms) {
  SCRIPTED(ModifyNameWindow, onModifyNameRes, ms);
  if (const auto name = std::exchange(sentName, ""); !name.empty())
    GuildManager::Instance().TakeNewName(ms, name);
}
