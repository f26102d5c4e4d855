/*
 * Shows one tip, its text chosen by whether the bag manager reports the current answer's reward as
 * mailed or as received directly.
 */
#include "client/model/items/reward_tip.hpp"

#include "client/core/helper.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/ui/overlay/top_ui.hpp"

void ShowRewardTip() {
  TopUI::Instance().ShowTip(BagDataManager::Instance().RewardIsInMail()
                                ? Helper::GetLanguage("reward_in_mail")
                                : Helper::GetLanguage(Texts::kRewardIsYours));
}
