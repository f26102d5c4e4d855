/*
 * Turns a pushed horn message into a display that hides itself again. Both classes get it through
 * MessageOf, show its words through WordsOf and time it with WaitUntilRead. A new message replaces
 * the one on show and restarts its time. SuperHorn2 listens while it is enabled, whereas SuperHorn
 * begins when regionmsg is called and can be muted by SetisHide.
 */
#include "client/chat/horns/super_horn.hpp"

#include "client/chat/list/chat_cell_bg.hpp"
#include "client/chat/list/speech.hpp"
#include "client/chat/list/user_name_label_click.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/ui/overlay/dimming.hpp"

using namespace Qm;

CLASS(SuperHorn, LuaBehaviour);
FIELDS(SuperHorn, ins, _lamp, _label, _maxchatslot, _curchatMessage, isHide, _autohidetime);
CLASS(SuperHorn2, LuaBehaviour);
FIELDS(SuperHorn2, ins, icon, lv, content, chatcellbgs, superbgclickarea);

namespace {

// Name of the hiding routine, by which a new message stops the one of the message before.
constexpr const char* kHiding = "hiding";

// Gives null for an answer with an error, and both callers then show nothing. The check has to
// come before the code is overwritten.
ChatMessage::Ptr MessageOf(const Bytes& ms) {
  auto push = Message::Read<CS_PacketChatDalabaRes>(ms);
  if (push->res != ret_error_code::ERROR_NONE) return nullptr;
  push->res = ret_error_code::ERROR_CHAT_NOTICE;
  return ChatMessage::CreateByMsg(push);
}

std::string WordsOf(const ChatMessage& message) {
  return message.IsVoice() ? Helper::GetLanguage("horn_voice") : message.content;
}

// Waits; pauses while a dialog covers the horn, for at most a minute.
Routine WaitUntilRead(float seconds) {
  constexpr float kIsNews = 60;
  // Age counts all frames, seconds just the uncovered ones. A wait of 5 seconds with a dialog open
  // for 10 of them ends after 15; under a dialog that stays open it ends after 60.
  for (float age = 0; seconds > 0 && age < kIsNews; age += Time::Frame()) {
    if (!Dimming::CoversNews()) seconds -= Time::Frame();
    co_await NextFrame();
  }
}

}  // namespace

void SuperHorn::Start() { ins = this; }
void SuperHorn::OnEnable() { _lamp->SetActive(false); }

void SuperHorn::regionmsg() {
  SCRIPTED(SuperHorn, regionmsg);
  // Drops earlier registrations first, so that a second call does not show each message twice.
  unregionmsg();
  Listen(PacketID::CHAT_PROTOCOL, PacketID2::CHAT_DALABA_HENGFU, {this, &SuperHorn::onDaLaBaHengFuRes});
  Listen(MH_RESET, MA_RESET, {this, &SuperHorn::AppReset});
}

void SuperHorn::unregionmsg() {
  SCRIPTED(SuperHorn, unregionmsg);
  StopListening();
}

void SuperHorn::onDaLaBaHengFuRes(const Bytes& ms) {
  SCRIPTED(SuperHorn, onDaLaBaHengFuRes, ms);
  if (!isHide) Show(MessageOf(ms));
}

void SuperHorn::onDaLaBaRes(Args pars) {
  SCRIPTED(SuperHorn, onDaLaBaRes, pars);
  auto newer = ChatManager::Instance().GetAllChatMessageList(_maxchatslot, 0, {ChatChannel::World});
  // Shows the last line of the list alone; older ones in it are passed over.
  if (!isHide && !newer.empty()) Show(newer.back());
}

void SuperHorn::Show(ChatMessage::Ptr message) {
  if (!message) return;
  _curchatMessage = message;
  _maxchatslot = message->idx;
  _lamp->SetActive(true);
  _label->SetText(GetContent());
  // Without this the routine of the message before would switch off the new one too early. With 5
  // seconds each, messages at 0 and 3 seconds keep the lamp on until 8, not 5.
  Routines::Stop(this, kHiding);
  Run(AutoHide(), kHiding);
}

std::string SuperHorn::GetContent() {
  SCRIPTED(SuperHorn, GetContent);
  if (!_curchatMessage) return {};
  auto& chat = ChatManager::Instance();
  // The arguments are numbered out of order: the colour, {2}, stands before the words, {1}, and
  // [-] ends it.
  return Format("{0}: [{2}]{1}[-]", chat.GetColorName(chat.SummaryOf(_curchatMessage->sendusersn)),
                WordsOf(*_curchatMessage), "ffffff");
}

Routine SuperHorn::AutoHide() {
  SCRIPTED_ROUTINE(SuperHorn, AutoHide);
  co_await WaitUntilRead(_autohidetime);
  _lamp->SetActive(false);
}

// Ending the hiding does not bring back the last message; the lamp waits for the next one.
void SuperHorn::SetisHide(bool hide) {
  SCRIPTED(SuperHorn, SetisHide, hide);
  isHide = hide;
  if (hide) _lamp->SetActive(false);
}

void SuperHorn::AppReset(Args pars) {
  SCRIPTED(SuperHorn, AppReset, pars);
  _maxchatslot = 0;
  _lamp->SetActive(false);
}

void SuperHorn2::Start() {
  ins = this;
  if (superbgclickarea) Listener::Get(superbgclickarea->node)->SetClick({this, &SuperHorn2::onEmptyClick});
}

void SuperHorn2::OnEnable() {
  Show(false);
  regionmsg();
}

void SuperHorn2::OnDisable() { unregionmsg(); }

void SuperHorn2::regionmsg() {
  SCRIPTED(SuperHorn2, regionmsg);
  unregionmsg();
  Listen(PacketID::CHAT_PROTOCOL, PacketID2::CHAT_DALABA_HENGFU, {this, &SuperHorn2::onDaLaBaHengFuRes});
}

void SuperHorn2::unregionmsg() {
  SCRIPTED(SuperHorn2, unregionmsg);
  StopListening();
}

void SuperHorn2::onDaLaBaHengFuRes(const Bytes& ms) {
  SCRIPTED(SuperHorn2, onDaLaBaHengFuRes, ms);
  constexpr int kFirstVipBadge = 150;
  constexpr float kTop = -4;
  auto message = MessageOf(ms);
  if (!message) return;
  const int skin = ChatManager::SkinOrDefault(message->bgcode);
  auto sender = ChatManager::Instance().SummaryOf(message->sendusersn);
  // The first line holds the name in a colour by gender and the badge, the second the words in the
  // skin's colour. The badge's number follows from the level: VIP 3 gives 153, and level 0 has
  // none.
  content->SetText(
      Format("[{3}]{2}[-]{4}\n[{0}]{1}[-]", ChatManager::TextColorOf(skin), WordsOf(*message), sender->name,
             sender->gender == GENDER::GENDER_MALE ? "0099FF" : "CC33CC",
             sender->viplevel >= 1 ? Format("[:({0})]", kFirstVipBadge + sender->viplevel) : ""));
  // Measures the text just set, so it must follow SetText.
  const Vector2 size = Speech::SizeOf(*content);
  Vector3 tail = chatcellbgs->node->LocalPosition();
  // The bubble's origin is its tail at the bottom, so it moves down by the height of the text to
  // keep the top in place: a height of 40 gives -44.
  tail.y = kTop - size.y;  // grows downwards, away from the banners
  chatcellbgs->node->SetLocalPosition(tail);
  chatcellbgs->Surround(content->node, skin, size);
  lv->SetText(Format(Helper::GetLanguage("chat_window_level"), sender->level));
  RoleData::GetHeadIcon(sender->usersn, icon.get(), sender->icon, sender->iconurl, sender->iconurlmd5);
  // Also stops the hiding routine of the message before, so it must come before the new one is
  // run.
  Show(true);
  Run(AutoHide(), kHiding);
}

void SuperHorn2::Show(bool show) {
  SCRIPTED(SuperHorn2, Show, show);
  Routines::Stop(this, kHiding);
  // Hides by transparency and keeps the node active, because OnDisable would end the listening and
  // no further horn would appear. The click area is switched off apart, so that an invisible horn
  // takes no taps.
  node->Need<Widget>()->SetAlpha(show ? 1 : 0);
  if (superbgclickarea) superbgclickarea->node->SetActive(show);
}

Routine SuperHorn2::AutoHide() {
  SCRIPTED_ROUTINE(SuperHorn2, AutoHide);
  constexpr float kStays = 4.5f, kFades = 0.5f;
  co_await WaitUntilRead(kStays);
  for (float t = 0; t <= kFades; t += Time::Frame()) {
    node->Need<Widget>()->SetAlpha(1 - t / kFades);
    co_await NextFrame();
  }
  // Has to be the last step, as Show stops the hiding routine, which is this one.
  Show(false);
}

void SuperHorn2::onEmptyClick(Node* area) {
  SCRIPTED(SuperHorn2, onEmptyClick, area);
  UserNameLabelClick::OpenChat({ChatChannel::World});
}
