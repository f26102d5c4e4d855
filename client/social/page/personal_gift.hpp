/*
 * Declares a page tab that keeps lists of presents, each an id with a count, and the item widgets
 * that show them. Gifts, HasLoaded and MakeItem are virtual, so a derived tab can replace the
 * source of the presents, the test for their arrival and the kind of item.
 */
#pragma once
#include "client/model/player/role_data.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// The personal page's tab of received presents, on shelves of three.
class PersonalGift : public ChildWindow {
 public:
  struct GiftDef {
    int id = 0, num = 0;
    // Compares id and num, so two whole vectors of GiftDef can be compared with == as well.
    bool operator==(const GiftDef&) const = default;
  };
  class GiftItem : public Object {
   public:
    explicit GiftItem(Node* root);
    void setData(GiftDef def);
    Maybe<Node> GetRoot() const { return root.get(); }

   private:
    Ref<Node> root, gift;
    Ref<Label> numLabel, nameLabel;
    Ref<Image> iconTexture;
    GiftDef giftdef;
  };

  explicit PersonalGift(Node* root);
  void SetData(std::shared_ptr<RoleData> data);
  void RefreshUI();
  void OnOpen() override;
  void Destroy() override;
  void sendMineGiftReq();
  void onPresentLogRes(const Bytes& stream);
  void UpdateGifts();
  void onBtnGiftLogClicked();

  Ref<Node> mHasGift, mNoGift, mGiftItem, mGiftItem1;
  Ref<ScrollView> mScrollView;
  Ref<Grid> mGrid, mGrid1;  // presents; shelves, which a template may lack
  Ref<Button> giftLogBtn;
  Held<RoleData> mData;
  bool isMine = false, sendMineMsgOnce = false;

 private:
  virtual std::vector<GiftDef> Gifts() const;
  // Another player's presents count as loaded at once; the player's own have to wait until hasCome
  // is set.
  virtual bool HasLoaded() const { return !isMine || hasCome; }
  virtual std::unique_ptr<GiftItem> MakeItem(Node* root) const { return std::make_unique<GiftItem>(root); }
  bool hasCome = false;  // the player's own log has arrived
  std::vector<std::unique_ptr<GiftItem>> mGiftList;
  std::vector<Ref<Node>> mGiftList1;
  std::vector<GiftDef> mminegifts, shown;
  int shownPlayer = 0;
};
