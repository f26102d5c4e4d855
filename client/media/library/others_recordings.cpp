// The library's row actions: watching and searching other players' recordings, and menus about their owners.
#include "client/media/library/museum_window.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;
using enum MEDIA_TYPE;
using enum MEDIA_INFO_MODE;

namespace {
constexpr int kNothingFound = 4085, kShare = 324;
}

void MuseumWindow::UpdateCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, UpdateCell, cell, slot);
}
void MuseumWindow::setKSongCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, setKSongCell, cell, slot);
}
void MuseumWindow::setDanceCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, setDanceCell, cell, slot);
}
void MuseumWindow::setNewsCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, setNewsCell, cell, slot);
}
void MuseumWindow::setMineCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, setMineCell, cell, slot);
}
void MuseumWindow::setSearchCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, setSearchCell, cell, slot);
}

// Selects the row, then opens a menu about the recording's owner at the place of the click. The
// selection is stored before the early returns, so it also changes in the Mine tab and on the
// player's own recordings, where no menu follows. The other click handlers of a row call this
// first.
void MuseumWindow::OnBgClick(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, OnBgClick, cell, slot);
  curselidx = slot;
  if (curTabState == Mine) return;
  const auto info = GetMediaInfoBySlot(slot);
  Vector2 finger;
  if (!info || info->usersn == RoleManager::Instance().UID() ||
      !Helper::TryGetClickButtonPosition(cell->root.get(), finger))
    return;
  const int usersn = info->usersn;
  std::vector<MenuButton> menu;
  // Ref is tested when the button is pressed, because the menu may still be open after this window
  // is gone.
  auto add = [&](int text, void (MuseumWindow::*action)(Value)) {
    menu.push_back({Helper::GetLanguage(text), MethodCallback2([=, self = Ref<MuseumWindow>(this)](Value) {
                      if (self) (self.get()->*action)(usersn);
                    })});
  };
  auto& people = SocialSystemMgr::Ins();
  if (!people.IsFriend(usersn) && !people.IsBlack(usersn))
    add(Texts::kFollow, &MuseumWindow::OnAddFriendClick);
  add(Texts::kProfile, &MuseumWindow::OnGoLookClick);
  // This lambda holds references to `add` and `menu`, so it has to run during the call: later both
  // are gone, and the window opened below would lack the entry anyway.
  GlobalSwitchManager::Instance().ExecuteAction(
      "taiguo,english", 0, [&] { add(kShare, &MuseumWindow::OnSharekClick); }, true);
  UIManager::OpenWindow("PopupMenuWindow", {finger, menu});
}

void MuseumWindow::OnAddFriendClick(Value usersn) {
  SCRIPTED(MuseumWindow, OnAddFriendClick, usersn);
  SocialSystemMgr::Ins().AddFriend(usersn.To<int>());
}

void MuseumWindow::OnGoLookClick(Value usersn) {
  SCRIPTED(MuseumWindow, OnGoLookClick, usersn);
  SocialSystemMgr::Ins().GoLookPlayer(usersn.To<int>());
}

void MuseumWindow::OnSharekClick(Value usersn) { SCRIPTED(MuseumWindow, OnSharekClick, usersn); }

// Looks for an own entry first and returns if there is one, so a shared record is looked up only
// when GetMyMediaInfoBySlot gives null. If both are null, nothing is played.
void MuseumWindow::OnPlayClick(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, OnPlayClick, cell, slot);
  OnBgClick(cell, slot);
  if (auto own = GetMyMediaInfoBySlot(slot)) return MuseumMgr::Instance().PlayRecord(own);
  if (auto shared = GetMediaInfoBySlot(slot)) MuseumMgr::Instance().PlayRecord(shared);
}

void MuseumWindow::OnPauseClick(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, OnPauseClick, cell, slot);
  OnBgClick(cell, slot);
}

// Returns `text` if it fits; else cuts it, one character shorter for the dots.
std::string MuseumWindow::LabelLenLimit(Label* label, std::string text, int width) {
  SCRIPTED(MuseumWindow, LabelLenLimit, label, text, width);
  label->SetText(text);
  if (width >= label->Width()) return text;
  // `before` is the width of the text still on the label, one character longer than the freshly
  // cut `text`. If 4 equally wide letters fit, "abcdef" is shown as "abcde" and then "abcd"; that
  // fits, so the loop ends with "abc" and the result is "abc...". The label keeps "abcd", so the
  // caller has to set the returned text. If not even one letter fits, just the dots are left.
  while (!text.empty()) {
    const int before = label->Width();
    text = Cut(text, 0, Utf16Length(text) - 1);
    if (width >= before) break;
    label->SetText(text);
  }
  return text + "...";
}

// Search

void MuseumWindow::OnSearchClick() {
  SCRIPTED(MuseumWindow, OnSearchClick);
  UIManager::OpenWindow("MuseumSearch");
}

// Searches the visible list; the search tab searches all.
void MuseumWindow::onSearchReq(Args pars) {
  SCRIPTED(MuseumWindow, onSearchReq, pars);
  awaitedWords = pars.Get<std::string>(0);
  Client::Send<CS_PacketSearchMediaReq>([&](auto& request) {
    request.content = awaitedWords;
    // The search tab sends the pair MEDIA_ALL and MEDIA_VIDEO, by which OnSearchRes knows the
    // answer again. Other tabs derive both values from the number of the list in view.
    request.mode = curTabState == Search ? MEDIA_ALL : Num2MediaMode(Style2Num());
    request.type = curTabState == Search ? MEDIA_VIDEO : Num2MediaType(Style2Num());
  });
}

void MuseumWindow::OnSearchRes(const Bytes& stream) {
  SCRIPTED(MuseumWindow, OnSearchRes, stream);
  const auto answer = Message::Read<CS_PacketSearchMediaRes>(stream);
  awaitedWords.clear();
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  if (answer->info.empty()) return TopUI::Instance().ShowTip(kNothingFound);
  const bool isOfAll = answer->type == MEDIA_VIDEO && answer->mode == MEDIA_ALL;
  // Drops an answer for the search tab when another is shown, or the reverse: the player may have
  // switched while it was on its way.
  if (isOfAll != (curTabState == Search)) return;
  if (isOfAll) {
    searchList = answer->info;
    return ReflashUI();
  }
  if (MediaType2Num(answer->type, answer->mode) != Style2Num()) return;
  auto list = getFindTargetList(answer->type, answer->mode);
  if (!list) return;
  searchprab = list;
  list->SetData(answer->info);
  ReflashUI();
}
