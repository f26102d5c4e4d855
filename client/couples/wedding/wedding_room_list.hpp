#pragma once
#include "client/ui/lists/list_window.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/base/held.hpp"

namespace Qm {
struct PacketWeddingRoomInfo;
}

// Lists the weddings that can be visited. Leaving one returns to the lovers' tree.
class WeddingRoomList : public ListWindow {
 public:
  using elementClick = Callback<void(int)>;  // gets the row

  class Element : public TableView::ElementBase {
   public:
    void reset() override;
    void setObject(Node* o) override;
    void update() override;
    void OnBgClick();
    void OnEnterClick();

    elementClick _elementClick;
    Held<Qm::PacketWeddingRoomInfo> _packetWeddingRoomInfo;
    Ref<Label> _indexLabel, _nameLabel;
    Ref<Node> _lockSprite, _enterButton;
  };

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;

  void setUI();
  void onCoupleChange(Args pars);
  void OnCloseClick();
  void OnElementClick(int slot);

  Held<TableView::TableScrollView<Element>> tableScrollView;
};

// Button beside the lovers' tree to its board of weddings, if there are any.
class WeddingRoomListEnter : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void onCoupleChange(Args pars);
  void OnRobRedPacketClick();

  Ref<Node> _robRedPacket;
};
