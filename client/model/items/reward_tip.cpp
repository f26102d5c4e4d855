#include "client/model/items/reward_tip.hpp"

#include "client/core/helper.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"

void TellOfReward() {
  const bool isInMail = BagDataManager::Instance().CheckBagExtends(1) &&
                        RedDotManager::Instance().HasJustCome(Qm::REDPOINT::REDPOINT_NOTE);
  TopUI::Instance().ShowTip(isInMail ? Helper::GetLanguage("reward_in_mail")
                                     : Helper::GetLanguage(Texts::kRewardIsYours));
}
