/*
 * Collects a name, a notice and a badge for a new guild and asks the server to found it. OnInit
 * registers the listeners; OnOpen binds the buttons and fills in the defaults, the price and the
 * required level. Edits of the name pass through onInputChange, and the ensure button checks the
 * name once more before the request goes out. The window closes on cancel, after a successful
 * answer, or when the player's own guild info arrives with a guild id set. A refused founding
 * leaves it open with its entries.
 */
#include "client/guilds/guild_cells.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/base/signs.hpp"

using namespace Qm;

// Founds a guild.
class CreateGuildWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onBtnEnsureClicked();
  void onBtnCancelClicked();
  void onBtnIconClicked();
  void onInputChange();
  void selectIcon(Args pars);
  void onGuildCreateRes(const Bytes& ms);

  int iconIndex = 1;  // default badge

 private:
  InputField& NameInput() {
    return *GetChildComponent<InputField>("Mask/Board/Information/input_guild_name");
  }
  InputField& NoticeInput() {
    return *GetChildComponent<InputField>("Mask/Board/Information/input_guild_info");
  }
};
CLASS(CreateGuildWindow, UIWindow);
FIELDS(CreateGuildWindow, iconIndex);

namespace {
enum Language { kFounding = 158, kNoName = 1119, kNameToWrite = 5002, kNotAllowed = 9194 };
constexpr int kFirstBadge = 1001, kDiamonds = 1;
constexpr const char* kReport = "createguild";
constexpr std::size_t kLongestName = 12;

// Takes its own copy, so the caller's text keeps its blanks. Only the plain space character is
// removed; tabs and other white space stay.
std::string WithoutBlanks(std::string name) {
  std::erase(name, ' ');
  return name;
}
}  // namespace

void CreateGuildWindow::OnInit() {
  SCRIPTED(CreateGuildWindow, OnInit);
  Listen<CS_PacketGuildCreateRes>({this, &CreateGuildWindow::onGuildCreateRes});
  Listen<CS_PacketGuildMyInfoRes>([this](const Bytes&) {  // closes even if the answer was lost
    if (GuildManager::Instance().SelfGuildId) onBtnCancelClicked();
  });
  Listen(MH_Guild, MA_SetIcon, {this, &CreateGuildWindow::selectIcon});
}

void CreateGuildWindow::OnOpen(Args pars) {
  SCRIPTED(CreateGuildWindow, OnOpen, pars);
  OnTap("Mask/Board/Bottom/btn_ensure", {this, &CreateGuildWindow::onBtnEnsureClicked});
  OnTap("Mask/Board/Bottom/btn_cancel", {this, &CreateGuildWindow::onBtnCancelClicked});
  OnTap("Mask/Board/Information/btn_icon", {this, &CreateGuildWindow::onBtnIconClicked});
  NameInput().SetCharacterLimit(static_cast<int>(2 * kLongestName));  // allows for spaces
  NameInput().SetChange({this, &CreateGuildWindow::onInputChange});
  // The prompt is the field's actual value, not a separate hint, so onBtnEnsureClicked has to
  // compare against the same text to notice that nothing was entered.
  NameInput().SetValue(Helper::GetLanguage(kNameToWrite));
  NoticeInput().SetValue("");
  const int price = Helper::GetGlobalConfig("CREATE_GUILD");
  GetChildComponent<Label>("Mask/Board/Information/Conditions/lab_create_charge")
      ->SetText(std::to_string(price));
  GetChildComponent<Label>("Mask/Board/Information/Conditions/lab_need_level")
      ->SetText(Format("Lv.{0}", Helper::GetGlobalConfig("CREATE_GUILD_LEVEL")));
  // The price is captured by value because it is a local of OnOpen, which may have returned by the
  // time the callback runs.
  AliCollection::Instance().Push(kReport, [price] {
    AliCollection::consumeCoins(Helper::GetLanguage(kFounding), GuildManager::getTokenName(kDiamonds), price);
  });
  GuildEmblem::Show(GetChildComponent<Image>("Mask/Board/Information/btn_icon/tex_icon"), kFirstBadge);
}

void CreateGuildWindow::selectIcon(Args pars) {
  SCRIPTED(CreateGuildWindow, selectIcon, pars);
  iconIndex = pars.Get<int>(0);
  GuildEmblem::Show(GetChildComponent<Image>("Mask/Board/Information/btn_icon/tex_icon"), iconIndex);
}

// Spaces are removed on founding, so they do not count towards the limit.
void CreateGuildWindow::onInputChange() {
  SCRIPTED(CreateGuildWindow, onInputChange);
  std::string name = NameInput().Value();
  while (Utf16Length(WithoutBlanks(name)) > kLongestName) name = CutAtGrapheme(name, Utf16Length(name) - 1);
  NameInput().SetValue(name);
  const bool isFull = Utf16Length(WithoutBlanks(name)) == kLongestName;  // blocks further letters
  // With 12 letters and 2 spaces the limit becomes 14, the present length, so nothing more fits.
  // Deleting a letter brings the count to 11 and the limit back to 24.
  NameInput().SetCharacterLimit(static_cast<int>(isFull ? Utf16Length(name) : 2 * kLongestName));
}

void CreateGuildWindow::onBtnEnsureClicked() {
  SCRIPTED(CreateGuildWindow, onBtnEnsureClicked);
  // This has to come before the blanks are removed: a prompt that contains spaces would no longer
  // match afterwards and would pass as a name.
  if (NameInput().Value() == Helper::GetLanguage(kNameToWrite)) return TopUI::Instance().ShowTip(kNoName);
  const std::string name = WithoutBlanks(NameInput().Value());
  NameInput().SetValue(name);
  // Catches a field that was empty or held nothing but spaces.
  if (name.empty()) return TopUI::Instance().ShowTip(kNoName);
  // A name that ValidateText would alter is refused, whereas the notice below is sent in its
  // altered form.
  if (Helper::ValidateText(name, false) != name) return TopUI::Instance().ShowTip(kNotAllowed);
  const std::string notice = Helper::ValidateText(NoticeInput().Value(), false);
  Client::Send<CS_PacketGuildCreateReq>([&](auto& request) {
    request.name = name;
    request.icon = iconIndex;
    // An empty notice is replaced by a welcome text that contains the new guild's name.
    request.notice = notice.empty() ? Format(Helper::GetLanguage(Texts::kWelcomeTo), name) : notice;
    request.needacp = true;
  });
}

void CreateGuildWindow::onBtnCancelClicked() {
  SCRIPTED(CreateGuildWindow, onBtnCancelClicked);
  UIManager::CloseWindow(Name(), true);
}

void CreateGuildWindow::onBtnIconClicked() {
  SCRIPTED(CreateGuildWindow, onBtnIconClicked);
  // The index is passed on less one, so the initial 1 goes out as 0.
  UIManager::OpenWindow("GuildIconWindow", {"CreateGuildWindow", iconIndex - 1});
}

void CreateGuildWindow::onGuildCreateRes(const Bytes& ms) {
  SCRIPTED(CreateGuildWindow, onGuildCreateRes, ms);
  auto answer = Message::Read<CS_PacketGuildCreateRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res)) return;  // shows why; may be retried
  // The id is stored before the refresh is dispatched, so that listeners which read SelfGuildId
  // already find the new guild.
  GuildManager::Instance().SelfGuildId = answer->guildinfo->guildid;
  ClientMsgDispatcher::Instance().Dispatch(MH_Guild, MA_Refresh, {"createGuild"});
  AliCollection::Instance().Pop(kReport);
  GameNetHandler::Instance().GetSelfUserInfoReq();
  UIManager::CloseWindow(Name(), true);
}
