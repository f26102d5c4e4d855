/*
 * Lets players sign in with a game account, register one or play as a guest. Both windows send
 * through the local SignIn, which picks the open connection or a new one, and both listen for the
 * sign-in answer themselves. An account then continues to FirstWindow to pick a server, while a
 * guest enters the last server directly. The settings GUEST and USERNAME carry the choice over to
 * the next opening of LoginWindow.
 */
#include "client/login/sign_in_windows.hpp"

#include "client/core/helper.hpp"
#include "client/login/relogin_window.hpp"
#include "client/model/session/answer_watch.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/widgets/buttons.hpp"
#include "engine/base/calendar.hpp"
#include "engine/device/device.hpp"
#include "engine/device/settings.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;

CLASS(LoginWindow, UIWindow);
CLASS(RegisterAccountWindow, UIWindow);

namespace {

void ShowNoAnswer() {
  // Once closed, the next attempt finds no connection, so SignIn goes through ReloginWindow.
  Client::Instance().tcpClient->Close();  // a late answer could be taken for the next sign-in's
  TopUI::Instance().ShowTip(Helper::GetLanguage("server_silent"), 1.5f);
}

// Uses the open connection, or makes a new one.
void SignIn(ReloginWindow::Mode mode, const std::string& user, const std::string& password) {
  // The callback is empty, so ReloginWindow shows its own tip if nobody answers. Other sign-in
  // results reach the calling window through its own listener.
  if (!Client::Instance().tcpClient->IsConnected())
    return void(UIManager::OpenWindow("ReloginWindow", {static_cast<int>(mode), 0, user, password, {}, ""}));
  // Must come before the window opens: ConnectServerWindow closes itself as soon as nothing is
  // awaited, and Send starts the wait.
  ReloginWindow::Send(mode, user, password, {}, ShowNoAnswer);
  UIManager::OpenWindow("ConnectServerWindow");
}

// Stores the account that was used last; empty for a guest.
void SaveAccount(std::string_view account) {
  // A guest leaves USERNAME as it was. After "ann" signs in, GUEST is 0; if she then plays as a
  // guest, GUEST becomes 1 and the form still offers "ann".
  Settings::SetInt("GUEST", account.empty());
  if (!account.empty()) Settings::SetText("USERNAME", std::string(account));
}

// Focuses the field, but not on phones, where the keyboard would hide other options.
void FocusOnDesktop(Found<InputField> field) {
  if (!Device::IsPhone()) field->SetFocus(true);
}

}  // namespace

std::pair<std::string, std::string> BanMessage(const CS_PacketLoginLoginRes& reply) {
  constexpr int kTitle = 424, kText = 423;
  // The widening must precede the multiplication. A ban of 30 days is 2,592,000 seconds, or
  // 2,592,000,000 milliseconds, more than a 32-bit int can hold. The end is shown in local time.
  const Date end = Date::Local(Time::Utc() + std::int64_t{reply.remainsec} * 1000);
  return {Helper::GetLanguage(kTitle), Format(Helper::GetLanguage(kText), reply.reason, end.year, end.month,
                                              end.day, end.hour, end.minute)};
}

void LoginWindow::OnInit() {
  SCRIPTED(LoginWindow, OnInit);
  UIWindow::OnInit();
  OnTap("Board/SignIn", {this, &LoginWindow::OnSignIn});
  OnTap("Board/Register", {this, &LoginWindow::OnRegister});
  OnTap("Board/Guest", {this, &LoginWindow::OnGuest});
  OnTap("Welcome/Continue", {this, &LoginWindow::OnGuest});
  OnTap("Welcome/Other", {this, &LoginWindow::ShowForm});
  OnTap("Board/Password/Show", {this, &LoginWindow::TogglePasswordVisibility});
  Field("Password")->onSubmit.Set({this, &LoginWindow::OnSignIn});
  Listen<Qm::CS_PacketLoginLoginRes>({this, &LoginWindow::LoginLoginRes});
  Listen<Qm::CS_PacketEnterGameRes>({this, &LoginWindow::EnterGameRes});
}

void LoginWindow::OnOpen(Args pars) {
  SCRIPTED(LoginWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  asGuest = false;
  const std::string account = Settings::GetText("USERNAME");
  Field("Account")->SetValue(account);
  Field("Password")->SetValue({});
  // The welcome needs both the guest mark and a stored nickname. If either is missing, the text is
  // empty and the form appears instead, so exactly one of the two parts is visible.
  const std::string guest = Settings::GetInt("GUEST") ? Settings::GetText("GUEST_NICK") : "";
  GetChildComponent<Label>("Welcome/Name")->SetText(guest);
  GetChild("Welcome")->SetActive(!guest.empty());
  GetChild("Board")->SetActive(guest.empty());
  auto dress = [&](const char* button, const char* look) {
    GetChildComponent<UIButton>(button)->SetLook(look);
  };
  dress("Board/Guest", account.empty() ? "button_sun" : "button_plain");  // as a guest, one starts over
  // Together these highlight the likelier choice: without a stored account the guest button gets
  // "button_sun", with one the sign-in button does.
  dress("Board/SignIn", account.empty() ? "button_lagoon" : "button_sun");
  // The form is hidden while the welcome shows, so nothing is focused then. With the account
  // already filled in, only the password is left to type.
  if (guest.empty()) FocusOnDesktop(Field(account.empty() ? "Account" : "Password"));
}

void LoginWindow::ShowForm() {
  GetChild("Welcome")->SetActive(false);
  GetChild("Board")->SetActive(true);
  FocusOnDesktop(Field("Account"));
}

Found<InputField> LoginWindow::Field(const char* name) {
  return GetChildComponent<InputField>(Format("Board/{0}/Input", name));
}

void LoginWindow::TogglePasswordVisibility() {
  auto field = Field("Password");
  field->kind = field->kind == InputKind::Password ? InputKind::Standard : InputKind::Password;
  field->SetPlaceholder(field->Placeholder());  // redraws the field
}

void LoginWindow::OnSignIn() {
  SCRIPTED(LoginWindow, OnSignIn);
  // Only the name is trimmed: " ann " signs in as "ann", but spaces in a password count.
  std::string name(Trim(Field("Account")->Value())), password = Field("Password")->Value();
  if (name.empty() || password.empty())
    return TopUI::Instance().ShowTip(Helper::GetLanguage("sign_in_empty"), 1.5f);
  if (AnswerWatch::Instance().IsWaiting()) return;  // ignores a second tap
  asGuest = false;
  SignIn(ReloginWindow::Mode::Login, name, password);
}

void LoginWindow::OnRegister() {
  SCRIPTED(LoginWindow, OnRegister);
  UIManager::OpenWindow("RegisterAccountWindow");
}

void LoginWindow::OnGuest() {
  SCRIPTED(LoginWindow, OnGuest);
  // This must precede the assignment. LoginLoginRes reads asGuest when the answer comes, so a tap
  // during an account's sign-in would otherwise make it be saved and treated as a guest.
  if (AnswerWatch::Instance().IsWaiting()) return;
  asGuest = true;
  SignIn(ReloginWindow::Mode::Register, {}, {});
}

void LoginWindow::LoginLoginRes(const Bytes& stream) {
  SCRIPTED(LoginWindow, LoginLoginRes, stream);
  auto reply = Message::Read<CS_PacketLoginLoginRes>(stream);
  if (GameNetHandler::MeansSignedIn(reply->res)) {
    SaveAccount(asGuest ? "" : GameNetHandler::Instance().username);
    // A last server of 0 is fine here, because FirstWindow then falls back to the stored one.
    if (!asGuest) return void(UIManager::OpenWindow("FirstWindow", {reply->lastgsid}));
    GameNetHandler::Instance().EnterGameReq(reply->lastgsid);
    // Entering is a second request and needs its own wait; otherwise silence at this point would
    // go unnoticed.
    AnswerWatch::Instance().Await<CS_PacketEnterGameRes>(ShowNoAnswer);
  } else if (reply->res == ret_error_code::ERROR_LOGIN_BANID) {
    auto [title, text] = BanMessage(*reply);
    Box::Tell(title, text);
  } else {
    Helper::CheckServerErrorCode(reply->res);
  }
}

// Stores the server named in the reply, which need not be the one that was requested.
void LoginWindow::EnterGameRes(const Bytes& stream) {
  SCRIPTED(LoginWindow, EnterGameRes, stream);
  auto reply = Message::Read<CS_PacketEnterGameRes>(stream);
  if (GameNetHandler::MeansEntered(reply->res))
    Settings::SetInt("SERVERID", reply->gsid);
  else
    UIManager::OpenWindow("FirstWindow", {reply->gsid});  // lets the player choose another server
}

void RegisterAccountWindow::OnInit() {
  SCRIPTED(RegisterAccountWindow, OnInit);
  UIWindow::OnInit();
  OnTap("Board/Create", {this, &RegisterAccountWindow::OnCreate});
  OnTap("Board/Back", {this, &RegisterAccountWindow::OnBack});
  GetChildComponent<InputField>("Board/Again/Input")->onSubmit.Set({this, &RegisterAccountWindow::OnCreate});
  // Listens for the sign-in rather than the registration, because a successful registration signs
  // in next and only that answer carries the last server.
  Listen<CS_PacketLoginLoginRes>({this, &RegisterAccountWindow::LoginLoginRes});
}

void RegisterAccountWindow::OnOpen(Args pars) {
  SCRIPTED(RegisterAccountWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  FocusOnDesktop(GetChildComponent<InputField>("Board/Account/Input"));
}

std::string RegisterAccountWindow::InputText(const char* name) {
  return GetChildComponent<InputField>(Format("Board/{0}/Input", name))->Value();
}

void RegisterAccountWindow::OnCreate() {
  SCRIPTED(RegisterAccountWindow, OnCreate);
  std::string name(Trim(InputText("Account"))), password = InputText("Password");
  // Comes before the comparison, since two empty passwords would match each other.
  if (name.empty() || password.empty())
    return TopUI::Instance().ShowTip(Helper::GetLanguage("sign_in_empty"), 1.5f);
  // Compares the texts exactly, so a trailing space in one of them counts as a difference.
  if (password != InputText("Again"))
    return TopUI::Instance().ShowTip(Helper::GetLanguage("passwords_differ"), 1.5f);
  if (AnswerWatch::Instance().IsWaiting()) return;  // ignores a second tap, whose name would be taken
  SignIn(ReloginWindow::Mode::Register, name, password);
}

void RegisterAccountWindow::OnBack() {
  SCRIPTED(RegisterAccountWindow, OnBack);
  UIManager::OpenWindow("LoginWindow");
}

void RegisterAccountWindow::LoginLoginRes(const Bytes& stream) {
  SCRIPTED(RegisterAccountWindow, LoginLoginRes, stream);
  auto reply = Message::Read<CS_PacketLoginLoginRes>(stream);
  if (GameNetHandler::MeansSignedIn(reply->res)) {
    SaveAccount(GameNetHandler::Instance().username);
    UIManager::OpenWindow("FirstWindow", {reply->lastgsid});
  } else if (reply->res != ret_error_code::ERROR_LOGIN_BANID) {
    Helper::CheckServerErrorCode(reply->res);
  }
}
