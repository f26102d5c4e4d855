/*
 * Declares the panel that LoversTreeWindow builds for its board slot, with one list of cells for
 * each of three boards. A bag of couples stands behind each of the two couple boards, and requests
 * for them go out by page. The static fields outlive the panel, so a panel built later can find
 * the place that an earlier one held. LoversTreeWindow reads holdpos to choose its first panel,
 * and calls ForgetPlace after a tap on its close button.
 */
#pragma once
#include "client/couples/tree/wedding_room_cell.hpp"
#include "client/social/friends/friend_cell.hpp"
#include "client/ui/lists/additive_media_bag.hpp"
#include "client/ui/widgets/moving_panels.hpp"

namespace Qm {
struct CoupleBlessInfo;
struct CS_PacketBlessListRes;
struct PacketWeddingRoomInfo;
}  // namespace Qm

// The panel with all couples: the most blessed, friends' couples, and current weddings. When it reopens,
// it returns to the selected row.
class CoupleRankWindow : public MoveInterface {
 public:
  using Couple = std::shared_ptr<Qm::CoupleBlessInfo>;
  using Wedding = std::shared_ptr<Qm::PacketWeddingRoomInfo>;
  using Place = std::optional<TableView::Progress>;
  using Bag = AdditiveMediaBag<Couple>;

  CoupleRankWindow(Node* go, ChatInfo::ChatWindowUpdate* update);
  ~CoupleRankWindow() override;
  void regionMsg();
  void unRegionMsg();
  void Destroy() override;
  void OnOpen() override;
  void OnClose() override;
  void OnRefresh() override;
  void beginMoveWork() override;
  void endMoveWork() override;
  static void ForgetPlace();

  // The boards
  void onBlessSelect();
  void onFriendSelect();
  void onWeddingRoomSelect();
  void onSwitchPanel(Args pars);  // [board number]
  void setBlessSelect(Value);     // runs a frame later
  void setFriendSelect(Value);
  void setWeddingRoomSelect(Value);
  void setBlessUI(bool save);  // true keeps the scroll position
  void setFriendUI(bool save);
  void setWeddingRoomUI(bool save);
  Couple updateBlessCell(int slot);
  Couple updateFriendCell(int slot);
  Wedding updateWeddingRoomCell(int slot);
  void BlessClick(int slot);
  void FriendClick(int slot);
  void WeddingRoomClick(int slot);
  void WeddingRoomEnter(int slot);

  // Requests and answers
  void SendBlessMsg(int page);
  void SendFriendMsg(int page);
  void BlessBoardEnterBottom();
  void FriendBoardEnterBottom();
  void sendRoomListMsg(Value seconds);
  void onBlessListRes(const Bytes& ms);
  void onCoupleBlessRes(const Bytes& ms);
  void onCoupleChange(Args pars);

  // The bar below the lists
  void setConfessNum();
  void onMyLetterClick();
  void onConfessionClick();
  void onGoMyCoupleClick();

  // Static because LoversTreeWindow builds a new panel at each switch. While holdpos is true, a
  // window opened without parameters starts on this panel even if the player has a couple.
  static inline bool holdpos = false, showcouple = false, showwedding = false, showfriend = false;
  // An empty value means that no scroll position is held for that list.
  static inline Place curcouplePos, curfriendPos, curweddingPos;
  Held<Bag> _coupleBlessInfos, _friendBlessInfos;  // couples on the boards

 private:
  // These are not the numbers of TreePanels::Which. LoversTreeWindow::onSwitchPanel sends 1 with
  // MA_SetCurrent to mean the weddings, so that value must stay in step.
  enum Board { kBlessed, kWeddings, kFriends };
  void ShowBoard(Board board);
  // The set...Select methods take a Value so that they fit this pointer type.
  void SelectInNextFrame(void (CoupleRankWindow::*step)(Value));
  void Fill(TableView::ScrollList& list, std::size_t rows, Args cells, bool save, const Place& held,
            int selected, bool isShown);
  void ReloadList();
  void AddReloadedPage(Bag& bag, const Qm::CS_PacketBlessListRes& answer, int& selected);
  void ShowReceivedList(bool isOfAll, bool keepsPlace);

  ChatInfo::Host host;
  Ref<Toggle> _zhufuselect, _xingfuselect, _haoyouselect;
  // Optional, so that no reload and a reload without couples yet stay distinct.
  std::optional<Bag> renewed;  // pages received so far while reloading
  Held<TableView::TableScrollView<BlessCell>> _blesscells;
  Held<TableView::TableScrollView<FriendCell>> _friendcells;
  Held<TableView::TableScrollView<WeddingRoomCell>> _weddingRoomcells;
  int _weddingroomselectid = 0;
  double _nextsendtime = 0;
};
