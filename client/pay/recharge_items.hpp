#pragma once
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

class Button;
namespace Qm {
struct RechargeInfo;
}

// One product of the recharge table, as a card with its price.
class RechargeWindowItemInfo : public ChildWindow {
 public:
  using Product = std::shared_ptr<Qm::RechargeInfo>;
  using List = std::vector<std::shared_ptr<RechargeWindowItemInfo>>;
  static std::vector<Product> Products();  // sorted as displayed
  static void BuyTappedCard(const List& cards);

  explicit RechargeWindowItemInfo(Node* root);
  void SetData(Product data, bool isRecharged, bool monthCardOverTime);

  Held<Qm::RechargeInfo> Data;
  Ref<Button> btn;
  static inline std::vector<std::string> RechargeHis;  // products whose double bonus is used
};
