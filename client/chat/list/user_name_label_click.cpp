/*
 * Turns player names into links inside chat labels and acts on taps on them. FixUserName writes
 * the player's number into the link, and OnClick reads it back from the touched spot and passes it
 * to the callback set by AddListener. A tap that hits no link opens the chat window instead.
 */
#include "client/chat/list/user_name_label_click.hpp"

#include "client/core/upstairs.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/interface.hpp"

CLASS(UserNameLabelClick, LuaBehaviour);
FIELDS(UserNameLabelClick, _root, _callback, _lab);

// A node holds one listener: calling this again for the same node replaces the label and callback
// instead of adding a second reaction to the tap.
void UserNameLabelClick::AddListener(Node* go, Label* lab, OnIntChange fun) {
  SCRIPTED_STATIC(UserNameLabelClick, AddListener, go, lab, fun);
  auto* click = go->GetOrAdd<UserNameLabelClick>();
  click->_root = go;
  click->_lab = lab;
  click->_callback = std::move(fun);
}

void UserNameLabelClick::AddListener(Component* beside, Label* lab, OnIntChange fun) {
  SCRIPTED_STATIC(UserNameLabelClick, AddListener, beside, lab, fun);
  AddListener(beside->node, lab, std::move(fun));
}

// For 42 and "Ann" this gives "[url=42]Ann[/url]". OnClick parses the part after "url=" as an
// integer, so nothing but the number may go there.
std::string UserNameLabelClick::FixUserName(int id, std::string colorname) {
  SCRIPTED_STATIC(UserNameLabelClick, FixUserName, id, colorname);
  return Format("[url={0}]{1}[/url]", id, colorname);
}

// The colour tags go inside the link, so the link encloses the whole coloured name.
std::string Room::ChatName(int usersn, std::string nick, bool colored) {
  const std::string name = ChatText::Nick(nick);
  return UserNameLabelClick::FixUserName(
      usersn, colored ? Format("[{0}]{1}[-]", ChatManager::NICKCOLOR, name) : name);
}

void UserNameLabelClick::OpenChat(Args pars) {
  if (Upstairs::AreVoiceMessagesBlocked() || Qm::UIManager::GetWindow("ChatWindow")) return;
  Qm::UIManager::OpenWindow("ChatWindow", pars);
}

void UserNameLabelClick::OnClick() {
  SCRIPTED(UserNameLabelClick, OnClick);
  // Without a callback or label the tap is dropped entirely, and does not open the chat window
  // either.
  if (!_callback || !_lab) return;
  const std::string link = _lab->GetUrlAtPosition(InterfaceCamera::LastTouch());
  if (link.empty()) return OpenChat();
  if (const auto usersn = ToNumber<int>(link))
    _callback(*usersn);
  else
    LogError("A name in the chat leads to no player: " + link);
}
