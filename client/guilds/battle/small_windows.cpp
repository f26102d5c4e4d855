// The guild battle's small windows: signed-up guilds, the own dancers, the rules, and reward details.
#include "client/core/helper.hpp"
#include "client/guilds/battle/battle_parts.hpp"
#include "client/guilds/duties.hpp"
#include "client/guilds/guild_cells.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/ui_manager.hpp"

using namespace Qm;
using TableView::ElementBase;

// Lists the guilds that have signed up. Opening sends the request, and the table gets its rows
// when the answer arrives; until then _list may be empty.
class GuildBattleGamersListWindow : public UIWindow {
 public:
  void OnInit() override {
    SCRIPTED(GuildBattleGamersListWindow, OnInit);
    Listen<CS_PacketBattleSignInfoRes>({this, &GuildBattleGamersListWindow::onGuildBattleSignInfoRes});
  }
  void OnOpen(Args pars) override {
    SCRIPTED(GuildBattleGamersListWindow, OnOpen, pars);
    UIWindow::OnOpen(pars);
    OnTap("mask/ButtonClose", {this, [this] { UIManager::CloseWindow(Name(), true); }});
    _table = std::make_shared<TableView::ScrollList>(GetChild("mask/Scroll View/Container/Item"));
    AskWhileOpen::Now(Root, [] { GuildBattleMgr::Instance().SendSignInfoReq(); });
  }
  void onGuildBattleSignInfoRes(const Bytes& ms) {
    SCRIPTED(GuildBattleGamersListWindow, onGuildBattleSignInfoRes, ms);
    // The answer replaces the whole list, so a repeated answer does not add guilds twice. It is
    // stored before setData because setCell reads guilds from it by slot.
    _list = Message::Read<CS_PacketBattleSignInfoRes>(ms)->guildinfo;
    _table->setData(static_cast<int>(_list.size()),
                    {ElementBase::Action(this, &GuildBattleGamersListWindow::setCell)});
  }
  void setCell(ElementBase* cell) {
    SCRIPTED(GuildBattleGamersListWindow, setCell, cell);
    auto& guild = *_list.at(static_cast<std::size_t>(cell->slot));
    Node* row = cell->root.get();
    BattleParts::Write(row, "name", guild.name);
    BattleParts::Write(row, "lv", Format("Lv.{0}", guild.level));
    // Shows members against the limit, such as 12/30.
    BattleParts::Write(row, "num", Format("{0}/{1}", guild.curmember, guild.maxmember));
    BattleParts::Write(row, "score", std::to_string(guild.point));
    GuildEmblem::Show(row->Need("Sprite/icon")->Need<Image>(), guild.icon);
  }

  Held<TableView::ScrollList> _table;
  std::vector<std::shared_ptr<GuildBattleSignedGuild>> _list;
};
CLASS(GuildBattleGamersListWindow, UIWindow);
FIELDS(GuildBattleGamersListWindow, _table, _list);

// Selects the guild's dancers. Filled by scripts. A leader's changes are sent when the window closes.
class GuildBattleSelectSoldiersWindow : public UIWindow {
 public:
  void OnInit() override {
    SCRIPTED(GuildBattleSelectSoldiersWindow, OnInit);
    Listen<CS_PacketBattleSignInfoRes>({this, &GuildBattleSelectSoldiersWindow::onGuildBattleSignInfoRes});
  }
  void OnOpen(Args pars) override {
    SCRIPTED(GuildBattleSelectSoldiersWindow, OnOpen, pars);
    UIWindow::OnOpen(pars);
    OnTap("mask/ButtonClose", {this, &GuildBattleSelectSoldiersWindow::onCloseClick});
    // Emptied on opening, so that closing before the answer arrives finds no members and sends no
    // line-up left from an earlier visit.
    _list.clear();
    _shown.clear();
    _table = std::make_shared<TableView::ScrollList>(GetChild("mask/Scroll View/Container/Item"));
    _numlab = GetChildComponent<Label>("mask/num");
    AskWhileOpen::Now(Root, [] { GuildBattleMgr::Instance().SendSignInfoReq(); });
  }
  void onGuildBattleSignInfoRes(const Bytes& ms);
  void setCell(ElementBase* cell);
  void SetNum();
  void onCloseClick() {
    SCRIPTED(GuildBattleSelectSoldiersWindow, onCloseClick);
    UIManager::CloseWindow(Name(), true);
  }
  // Sends a changed line-up. Without members the list has not loaded: nothing is sent.
  void OnClose() override {
    SCRIPTED(GuildBattleSelectSoldiersWindow, OnClose);
    UIWindow::OnClose();
    // Members below deputy can open the window, but nothing is sent for them.
    if (_list.empty() || GuildManager::Instance().Duty < Duties::kDeputy) return;
    std::vector<int> chosen;
    // Keeps the order of _list, which matters for the comparison that follows.
    for (auto& member : _list)
      if (member->issigned) chosen.push_back(member->usersn);
    // Compares order as well as content: {5, 7} and {7, 5} count as different, so _shown has to
    // follow the order of _list.
    if (chosen == _shown) return;  // nothing changed
    AskedOnce::Ask<CS_PacketBattleModifyMemberReq>([&](auto& request) {
      // Both line-ups go out: the new one and the one the changes were based on.
      request.usersn = chosen;
      request.shown = _shown;
    });
  }

  Ref<Label> _numlab;
  Held<TableView::ScrollList> _table;
  std::vector<std::shared_ptr<GuildBattleSignedUser>> _list;
  std::vector<int> _shown;  // the line-up last sent by the server
  // The limit shown after the slash by SetNum. OnClose does not check the choice against it.
  int _maxnum = 10;
};
CLASS(GuildBattleSelectSoldiersWindow, UIWindow);
FIELDS(GuildBattleSelectSoldiersWindow, _numlab, _table, _list, _shown, _maxnum);

// No work is done in C++ here. OnClose relies on the scripts to fill _list and _shown from this
// answer, and sends nothing while _list is empty.
void GuildBattleSelectSoldiersWindow::onGuildBattleSignInfoRes(const Bytes& ms) {
  SCRIPTED(GuildBattleSelectSoldiersWindow, onGuildBattleSignInfoRes, ms);
}

void GuildBattleSelectSoldiersWindow::setCell(ElementBase* cell) {
  SCRIPTED(GuildBattleSelectSoldiersWindow, setCell, cell);
}

void GuildBattleSelectSoldiersWindow::SetNum() {
  SCRIPTED(GuildBattleSelectSoldiersWindow, SetNum);
  // Counts the members marked as signed, not all members: 7 marked out of 25 with a limit of 10
  // shows 7/10.
  _numlab->SetText(
      Format("{0}/{1}", std::ranges::count(_list, true, &GuildBattleSignedUser::issigned), _maxnum));
}

// Shows a title and a text that the caller passes in that order; the window holds no rules of its
// own.
class GuildBattleRuleWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override {
    SCRIPTED(GuildBattleRuleWindow, OnOpen, pars);
    UIWindow::OnOpen(pars);
    _title = GetChildComponent<Label>("mask/bg1/Label_kafei");
    _content = GetChildComponent<Label>("mask/Scroll View/content");
    OnTap("mask/ButtonClose", {this, [this] { UIManager::CloseWindow(Name(), true); }});
    // A missing argument, or one that is not a string, becomes an empty text. A call with a title
    // alone therefore opens with empty content instead of failing.
    auto text = [&](std::size_t i) {
      return pars.size() > i && pars[i].Is<std::string>() ? pars.Get<std::string>(i) : "";
    };
    _title->SetText(text(0));
    _content->SetText(text(1));
    // Done after the new text is set, so that the reset applies to this content and not to the one
    // before.
    GetChildComponent<ScrollView>("mask/Scroll View")->ResetPosition();
  }

  Ref<Label> _title, _content;
};
CLASS(GuildBattleRuleWindow, UIWindow);
FIELDS(GuildBattleRuleWindow, _title, _content);

// The details of a reward. Filled and placed by scripts.
class GuildBattleItemTip : public UIWindow {
 public:
  void OnOpen(Args pars) override {
    SCRIPTED(GuildBattleItemTip, OnOpen, pars);
    UIWindow::OnOpen(pars);
  }
  void InitElement();
  // Takes the offset from the anchor first, then the anchor's number from 0 to 8.
  void setPos(Args pars);
  // Works out a position without moving anything; setPos applies it.
  Vector3 getAbsPos(Vector3 pos, int type);
  void OnClickOk();

  Ref<Label> _labItemName, _labItemTips;
  Ref<Node> _btnOk, _btnUse, _btnCancel;
  Ref<Widget> _btnRoot;  // the tip has this widget's size
  Ref<Sprite> tr;
};
CLASS(GuildBattleItemTip, UIWindow);
FIELDS(GuildBattleItemTip, _labItemName, _labItemTips, _btnOk, _btnUse, _btnCancel, _btnRoot, tr);

void GuildBattleItemTip::InitElement() { SCRIPTED(GuildBattleItemTip, InitElement); }

void GuildBattleItemTip::setPos(Args pars) {
  SCRIPTED(GuildBattleItemTip, setPos, pars);
  // Placing the tip also makes it visible, so callers need not show it themselves.
  tr->node->SetActive(true);
  tr->node->SetLocalPosition(getAbsPos(pars.Get<Vector3>(0), pars.Get<int>(1)));
}

// Returns the tip's position at one of nine screen anchors, numbered row by row from the lower right.
Vector3 GuildBattleItemTip::getAbsPos(Vector3 pos, int type) {
  SCRIPTED(GuildBattleItemTip, getAbsPos, pos, type);
  // Half of a 960 by 640 screen area with its origin in the centre.
  constexpr float kHalfWidth = 480, kHalfHeight = 320;
  // An unknown anchor gives the origin, and pos is ignored.
  if (type < 0 || type > 8) return Vector3(0);
  // Column 0 is the right edge and column 2 the left; row 0 is the bottom and row 2 the top. Type
  // 5 gives column 2 and row 1, the middle of the left edge.
  const auto column = static_cast<float>(type % 3), row = static_cast<float>(type / 3);
  const auto width = static_cast<float>(_btnRoot->Width()), height = static_cast<float>(_btnRoot->Height());
  // The first term goes to the screen's edge, the second steps back by half the tip so that it
  // stays inside. For type 0, a 200 by 100 tip and a zero pos, x is 480 - 100 = 380 and y is -320
  // + 50 = -270. For type 4 both terms vanish and the tip sits at pos.
  return {pos.x + kHalfWidth * (1 - column) + width * (column - 1) / 2,
          pos.y + kHalfHeight * (row - 1) + height * (1 - row) / 2, 0};
}

void GuildBattleItemTip::OnClickOk() {
  SCRIPTED(GuildBattleItemTip, OnClickOk);
  UIManager::CloseWindow(Name(), true);
}
