#pragma once
#include "client/protocol/records/items.hpp"

// Items that the cart passes to the gift windows: by shop id, counts with their texts.
using ShopSelection = std::map<int, std::map<int, std::string>>;

inline std::shared_ptr<Qm::ShopBatch> ToShopBatch(const ShopSelection& selection) {
  auto batch = std::make_shared<Qm::ShopBatch>();
  for (auto& [shopID, choice] : selection) {
    if (choice.empty()) continue;
    batch->shopid.push_back(shopID);
    batch->buycnt.push_back(choice.begin()->first);
  }
  return batch;
}
