/*
 * Declares one enumeration in which the order of the names matters. UnopenWindow alone has a
 * written number; the other values come from the place in the list.
 */
#pragma once
// Windows and older screen groups, for buttons and scripts.
#include "engine/base/names.hpp"

// Counting starts at 0, so ShopWindow is 0, DanceHallWindow 1 and LoversTreeWindow 2. A name
// inserted or removed in the middle shifts those after it up to FactoryMain, which changes their
// meaning wherever a plain number is kept. A new name fits between FactoryMain and UnopenWindow
// without moving others; after UnopenWindow it would get 10000.
ENUM(UINames, ShopWindow, DanceHallWindow, LoversTreeWindow, GuildWindow, MuseumWindow, Island, RankingWindow,
     SingHallWindow, CommunityWindow, CarnivalHallWindow, BagWindow, CartWindow, ChatWindow, LoginWindow,
     Servers, PasswordWindow, SingRoomWindow, SingSong, DanceSong, CreateRoleWindow, NotableEnd, Settlement,
     Invitation, RoomGiftWindow, InviteOthers, DanceWaitingWindow, DanceSettingWindow, RegisterAccountWindow,
     DanceControllerWindow, DanceNotesPanel, ClassicsDanceWindow, SocialSystemWindow, DanceSettlement,
     CreateRolePreview, PersonalWindow, DailySign, FirstPaySurprise, NormalPay, Pay, VipSet, Vip,
     WonderfulActivities, Email, SysSet, TaskWindow, AchievementWindow, ChatSettingWindow, HornWindow,
     VipWelfare, LuckyDrawWindow, ShowRewardWindow, MoneyExchangeWindow, MaskWindow, ItemUseWindow,
     InviteChatWindow, EmailTextWindow, EmailGiftWindow, MessageHintWindow, ItemTip, RankRewardWindow,
     ItemTipCenter, LotteryWindow, LotteryShopWindow, CommonRewardWindow, GoToWishWindow, WishListWindow,
     WishTip, WishPoolWindow, WishTipBox, ActivityWindow, BannerWindow, ConstellationShopWindow,
     RechargeWindow, ConstellationTipWindow, MysteryShopWindow, CommentAndPraiseLogWindow, CommentPhotoWindow,
     CommentAndHotWindow, BadgePreviewWindow, BadgeFactoryWindow, BadgeTaskWindow, BadgeMineWindow,
     RoleBoardWindow, CarnivalWindow, GameMsgWindow, PetWindow, MarryHelpWindow, ChargeBrocastWindow,
     PartyDanceShopWindow, PartyDanceWindow, TaiguDanceWindow, BubbleDanceWindow, TakePhotoWindow,
     FriendShipWindow, ActivityNewWindow, WaWaJiWindow, DanceGameArenaStageWindow, ItemTip2, ShopMain,
     WaWaPreviewWindow, WaWaExchangeWindow, WaWaJiRankWindow, CoupleHouseWindow, PinTuWindow,
     TotalServerActivity, FactoryMain, UnopenWindow = 9999);
