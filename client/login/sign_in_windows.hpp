#pragma once
#include "client/core/callbacks.hpp"
#include "client/ui/ui_window.hpp"

namespace Qm {
struct CS_PacketLoginLoginRes;
}
class InputField;

// Returns the title and text that tell players about their ban.
std::pair<std::string, std::string> BanMessage(const Qm::CS_PacketLoginLoginRes& reply);

// Signs in with a game account, or as a guest, who goes straight into the game.
class LoginWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnSignIn();
  void OnRegister();
  void OnGuest();
  void LoginLoginRes(const Bytes& stream);
  void EnterGameRes(const Bytes& stream);

 private:
  void ShowForm();  // replaces the welcome for returning guests
  void TogglePasswordVisibility();
  Found<InputField> Field(const char* name);
  bool asGuest = false;
};

// Makes a game account.
class RegisterAccountWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnCreate();
  void OnBack();
  void LoginLoginRes(const Bytes& stream);

 private:
  std::string InputText(const char* name);
};
