/*
 * Fills inputs from GuildManager's copy of the guild, compares them with it on OK and sends only
 * what differs. Save marks each change as pending in sentGuildName, sentNotice or waitsForFlag;
 * each accepted answer clears its own mark, and CloseWhenSaved acts when none is left. A new name
 * first passes through AskToRename, whose callback then runs Save for the rest. The old values
 * kept beside the inputs let Follow take in other members' changes while the window is open.
 */
#include "client/guilds/duties.hpp"
#include "client/guilds/guild_cells.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/prices.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/widgets/follow.hpp"

using namespace Qm;

// Edits the guild's notice, its name and, for the head, whether applicants need approval. Each is sent in its
// own request, and the window closes once the server has accepted all.
class ModifyGuildWindow : public UIWindow {
 public:
  // Asks for consent: a new name costs a renaming charter, or the price of one.
  static void AskToRename(std::string name, MethodCallback1 yes);

  void OnInit() override;
  void OnOpen(Args pars) override;
  void selectIcon(Args pars);
  void onInputChange();
  void onBtnEnsureClicked();
  void onBtnCancelClicked();
  void onBtnIconClicked();
  bool CheckInfoLength();
  void onBtnModifyGuildNameClicked();
  void onGuildModifyRes(const Bytes& ms);
  void onModifyNameRes(const Bytes& ms);
  void onModifyAcpRes(const Bytes& ms);

  Ref<Label> guildIdLab;
  // The badge on show; Save does not send it.
  int iconIndex = 1;
  // Values last sent. An empty name or notice is not pending.
  std::string sentGuildName, sentNotice;
  bool sentNeedAcp = false;
  std::string oldName;  // name before the player's change

 private:
  static std::string Info(const std::string& path) { return "Mask/Board/Information/" + path; }
  InputField& Input(const char* name) { return *GetChildComponent<InputField>(Info(name)); }
  std::string Notice();
  bool NeedsApproval();
  void ShowOthersChanges();
  void Save(bool renames);
  void CloseWhenSaved();
  // A flag has no empty value that could mean "not pending", so waitsForFlag tells whether
  // sentNeedAcp awaits an answer. wasOpen and oldNotice serve Follow as oldName does.
  bool waitsForFlag = false, wasOpen = false;
  std::string oldNotice;
};
CLASS(ModifyGuildWindow, UIWindow);
FIELDS(ModifyGuildWindow, guildIdLab, iconIndex, sentGuildName, sentNotice, sentNeedAcp, oldName);

namespace {

enum Language {
  kTooLong = 1070,
  kNoCharter = 1071,
  kPaysForName = 2488,
  kUsesCharter = 2489,
};
constexpr const char *kName = "input_guild_name", *kNotice = "input_guild_info", *kFlag = "tog_examine_join";
constexpr std::size_t kLongestNotice = 50;

// A reference into GuildManager: what the answer handlers write through it changes the shared
// guild.
GuildInfoDetail& Guild() { return GuildManager::Instance().MyGuild(); }

}  // namespace

void ModifyGuildWindow::AskToRename(std::string name, MethodCallback1 yes) {
  SCRIPTED_STATIC(ModifyGuildWindow, AskToRename, name, yes);
  const int charters = BagDataManager::Instance().GetItemNum(GuildManager::CHANGE_NAME_CARD_ID);
  const auto offer = ShopDataManager::Instance().GetItemByItemId(GuildManager::CHANGE_NAME_CARD_ID);
  // A charter in the bag comes first. With 2 charters the price is 0 and the box names the 2; with
  // none, and an offer on sale at 100, it is 100.
  const int price = charters < 1 && offer->Sale ? offer->Cost : 0;
  Box::Ask("guild_new_name",
           price ? Format(Helper::GetLanguage(kPaysForName), Prices::PriceText(offer->CostType, price)) +
                       Prices::UnusedPiecesNote(*offer)
                 : Format(Helper::GetLanguage(kUsesCharter), charters),
           [name, price, money = offer->CostType, yes] {
             // Checked when the player agrees, not when the box opens. Price and currency are
             // copies, so the request carries the price that was shown. `yes` runs once the
             // request is sent, before the server has answered.
             if (!Prices::CanPay(money, price, Prices::kInBoxes)) return;
             GuildManager::Instance().RenameReq(name, price);
             if (yes) yes();
           });
}

void ModifyGuildWindow::OnInit() {
  SCRIPTED(ModifyGuildWindow, OnInit);
  Listen<CS_PacketGuildSettingRes>({this, &ModifyGuildWindow::onGuildModifyRes});
  Listen<CS_PacketGuildModifyNameRes>({this, &ModifyGuildWindow::onModifyNameRes});
  Listen<CS_PacketGuildModifyNeedAcpRes>({this, &ModifyGuildWindow::onModifyAcpRes});
  Listen<CS_PacketGuildMyInfoRes>([this](const Bytes&) {
    if (IsOpen() && GuildManager::Instance().SelfGuildId) ShowOthersChanges();
  });
  Listen(MH_Guild, MA_SetIcon, {this, &ModifyGuildWindow::selectIcon});
}

void ModifyGuildWindow::OnOpen(Args pars) {
  SCRIPTED(ModifyGuildWindow, OnOpen, pars);
  OnTap("Mask/Board/Bottom/btn_ensure", {this, &ModifyGuildWindow::onBtnEnsureClicked});
  OnTap("Mask/Board/Bottom/btn_cancel", {this, &ModifyGuildWindow::onBtnCancelClicked});
  OnTap(Info("btn_icon"), {this, &ModifyGuildWindow::onBtnIconClicked});
  // Whatever the inputs hold now becomes the starting point, so texts left from an earlier opening
  // do not count as the player's edits. This must come before ShowOthersChanges, which hands these
  // values to Follow.
  oldName = Input(kName).Value();
  oldNotice = Input(kNotice).Value();
  wasOpen = GetChildComponent<Toggle>(Info(kFlag))->Value();
  ShowOthersChanges();
  const auto& guild = Guild();
  for (auto [input, text] : {std::pair(kName, guild.name), std::pair(kNotice, guild.notice)}) {
    Input(input).SetPlaceholder(text);
    Input(input).SetChange({this, &ModifyGuildWindow::onInputChange});
  }
  guildIdLab = GetChildComponent<Label>(Info("LabelID/lab_guild_id"));
  guildIdLab->SetText(std::to_string(guild.guildid));
  selectIcon({guild.icon});
}

// Shows others' changes, so that OK keeps them.
void ModifyGuildWindow::ShowOthersChanges() {
  // NeedsApproval later reads this visibility to tell whether the toggle counts.
  GetChild(Info(kFlag))->SetActive(GuildManager::Instance().Duty == Duties::kHead);
  Follow(Input(kName), oldName, Guild().name);
  Follow(Input(kNotice), oldNotice, Guild().notice);
  // The toggle is the reverse of needacp: on means that applicants join without approval.
  Follow(*GetChildComponent<Toggle>(Info(kFlag)), wasOpen, !Guild().needacp);
}

void ModifyGuildWindow::selectIcon(Args pars) {
  SCRIPTED(ModifyGuildWindow, selectIcon, pars);
  iconIndex = pars.Get<int>(0);
  GuildEmblem::Show(GetChildComponent<Image>(Info("btn_icon/tex_icon")), iconIndex);
}

void ModifyGuildWindow::onInputChange() {
  SCRIPTED(ModifyGuildWindow, onInputChange);
  // Both inputs share this handler, so it filters the one in use; there may be none.
  if (const auto input = InputField::Current()) input->SetValue(Helper::ValidateText(input->Value(), false));
}

std::string ModifyGuildWindow::Notice() {
  // An empty input stands for the welcome text with the name as typed, not as saved, so a new name
  // changes this default too.
  const std::string words = Input(kNotice).Value();
  return words.empty() ? Format(Helper::GetLanguage(Texts::kWelcomeTo), Input(kName).Value()) : words;
}

bool ModifyGuildWindow::NeedsApproval() {
  const bool isHead = GetChild(Info(kFlag))->IsActive();
  // Anyone but the head keeps the guild's value, so Save sees no change and sends no flag.
  return isHead ? !GetChildComponent<Toggle>(Info(kFlag))->Value() : Guild().needacp;
}

void ModifyGuildWindow::onBtnEnsureClicked() {
  SCRIPTED(ModifyGuildWindow, onBtnEnsureClicked);
  if (!GuildManager::Instance().SelfGuildId) return;
  const std::string name = Input(kName).Value();
  // An empty or unchanged name only skips the renaming; the notice and the flag are still saved.
  if (name.empty() || name == Guild().name) return Save(false);
  // Without the right, the saved name returns to the input and nothing is sent. The next tap finds
  // the name unchanged and saves the rest.
  if (Duties::CheckRight(&GuildRight::rename))
    AskToRename(name, [window = Ref(this)] {
      // The window may have closed while the question was open. By now the rename request has gone
      // out.
      if (window && window->IsOpen()) window->Save(true);
    });
  else
    Input(kName).SetValue(Guild().name);
}

// AskToRename has already sent the name; `renames` only records that its answer is awaited.
void ModifyGuildWindow::Save(bool renames) {
  sentGuildName = renames ? Input(kName).Value() : "";
  sentNotice = Notice() == Guild().notice ? "" : Notice();
  if (!sentNotice.empty())
    Client::Send<CS_PacketGuildSettingReq>([&](auto& request) { request.notice = sentNotice; });
  sentNeedAcp = NeedsApproval();
  waitsForFlag = sentNeedAcp != Guild().needacp;
  if (waitsForFlag)
    Client::Send<CS_PacketGuildModifyNeedAcpReq>([&](auto& request) { request.needacp = sentNeedAcp; });
  CloseWhenSaved();
}

void ModifyGuildWindow::CloseWhenSaved() {
  // Answers may come in any order; the one that clears the last mark gets past this line. If Save
  // sent nothing, it gets past at once.
  if (!sentGuildName.empty() || !sentNotice.empty() || waitsForFlag) return;
  ClientMsgDispatcher::Instance().Dispatch(MH_Guild, MA_Refresh, {"modifyGuild"});
  UIManager::CloseWindow(Name(), true);
}

void ModifyGuildWindow::onGuildModifyRes(const Bytes& ms) {
  SCRIPTED(ModifyGuildWindow, onGuildModifyRes, ms);
  // Without a pending notice the answer is not for this window. A refusal keeps sentNotice, so the
  // window stays open and the next OK sets it anew.
  if (sentNotice.empty() || !Helper::CheckServerErrorCode(Message::Read<CS_PacketGuildSettingRes>(ms)->res))
    return;
  Guild().notice = std::exchange(sentNotice, "");
  CloseWhenSaved();
}

void ModifyGuildWindow::onModifyNameRes(const Bytes& ms) {
  SCRIPTED(ModifyGuildWindow, onModifyNameRes, ms);
  if (sentGuildName.empty() || !GuildManager::Instance().TakeNewName(ms, sentGuildName)) return;
  sentGuildName.clear();
  CloseWhenSaved();
}

void ModifyGuildWindow::onModifyAcpRes(const Bytes& ms) {
  SCRIPTED(ModifyGuildWindow, onModifyAcpRes, ms);
  // Asks waitsForFlag, since sentNeedAcp may well be false while pending.
  if (!waitsForFlag || !Helper::CheckServerErrorCode(Message::Read<CS_PacketGuildModifyNeedAcpRes>(ms)->res))
    return;
  Guild().needacp = sentNeedAcp;
  waitsForFlag = false;
  CloseWhenSaved();
}

void ModifyGuildWindow::onBtnCancelClicked() {
  SCRIPTED(ModifyGuildWindow, onBtnCancelClicked);
  UIManager::CloseWindow(Name(), true);
}

void ModifyGuildWindow::onBtnIconClicked() {
  SCRIPTED(ModifyGuildWindow, onBtnIconClicked);
  // Passes the saved badge, not iconIndex, less one: badge 3 goes as 2.
  UIManager::OpenWindow("GuildIconWindow", {"ModifyGuildWindow", Guild().icon - 1});
}

// For scripts

bool ModifyGuildWindow::CheckInfoLength() {
  SCRIPTED(ModifyGuildWindow, CheckInfoLength);
  // Counts UTF-16 units, so a character outside the basic plane takes two. 50 units pass, 51 bring
  // the tip.
  if (Utf16Length(Input(kNotice).Value()) <= kLongestNotice) return true;
  TopUI::Instance().ShowTip(kTooLong);
  return false;
}

void ModifyGuildWindow::onBtnModifyGuildNameClicked() {
  SCRIPTED(ModifyGuildWindow, onBtnModifyGuildNameClicked);
  constexpr int kCharter = GuildManager::CHANGE_NAME_CARD_ID;
  if (BagDataManager::Instance().CheckHasItem(kCharter)) return Input(kName).SetFocus(true);
  const std::string name = ItemDataManager::Instance().GetItem(kCharter)->Name;
  UIManager::OpenWindow("ItemPurchaseMessageBox", {Format(Helper::GetLanguage(kNoCharter), name), kCharter});
}
