/*
 * Defines two independent sets of numbers that together form the key of a local event: MsgHandle
 * for the subject and MsgAction for what happened. The same word can have different numbers in the
 * two, as MH_Shop is 8 and MA_Shop is 12, so one cannot stand in for the other. The `using enum`
 * lines at the end make the names usable without their type, and the prefixes MH_ and MA_ keep the
 * two sets from clashing.
 */
#pragma once
// Keys of local events: their subject, and what happened.
#include "engine/base/names.hpp"

// Names without a number continue from the one before: MH_Chat is 6 and MH_LotteryShop is 9.
// Explicit numbers leave gaps, such as 7 before MH_Shop. A name inserted in the middle would shift
// those after it up to the next explicit number, or collide with that number.
ENUM(MsgHandle, MH_Loading = 0, MH_Guild, MH_Room, MH_Building, MH_SOCIAL, MH_RoleInfo, MH_Chat, MH_Shop = 8,
     MH_LotteryShop, MH_LotteryEffect, MH_Person, MH_Wish, MH_Present, MH_WishAgain, MH_LoversTree, MH_Sing,
     MH_Activity, MH_WorkLead, MH_RoleCamera, MH_BagItemEquip, MH_ShopItemSelect, MH_BagRefresh, MH_Guide,
     MH_Reconnect, MH_Dance = 28, MH_RESET = 30, MH_Interact, MH_MainCamera, MH_PersonVideo, MH_TickBeat,
     MH_KSong = 36, MH_Museum, MH_Badge, MH_ChatTask, MH_BuildName, MH_Riches, MH_GMRedDot, MH_Pet,
     MH_HongBao, MH_ShowDiscountCart = 46, MH_WeiBo, MH_DyMsg, MH_LotteryRefresh, MH_WaWaJiZhuaZi, MH_Ladder,
     MH_LotteryTryOn = 53, MH_Effect, MH_ShowLotteryTaiZi, MH_BindPhone, MH_Dot, MH_Baby, MH_Invite,
     MH_Tumblers, MH_YanHuaZuoJi, MH_PinTu);

// Counts like MsgHandle, with its own gaps: MA_SetCurrent is 4, MA_SearchRoom 6 and MA_PinTu, the
// last, 130.
ENUM(MsgAction, MA_Show = 0, MA_Hide, MA_Refresh, MA_SetIcon, MA_SetCurrent, MA_SearchRoom = 6, MA_Shuabing,
     MA_EnterRoom, MA_LeaveRoom, MA_GetInfo, MA_Shop = 12, MA_LotteryShop, MA_lotteryEffect, MA_PersonIcon,
     MA_PersonPhoto, MA_Wish, MA_Present, MA_PresentSetTarget, MA_PresentItem, MA_WishAgain, MA_CoupleChange,
     MA_RoomTip, MA_RcvUdpBuffer, MA_Start, MA_RoomPos, MA_UserMenu = 28, MA_WorkLead, MA_Baozuo,
     MA_ShowResult, MA_RichesEffect, MA_BagItemEquip, MA_ShopItemSelect, MA_SetVolume, MA_SetBgSurround = 37,
     MA_SetVoiceSfx, MA_SetVoiceReverb, MA_SetVoiceReverbNum, MA_SetVoiceChangePitch, MA_DownloadFinish,
     MA_DownloadProgress, MA_BagRefresh, MA_LingWu = 48, MA_RESET = 50, MA_SetItem, MA_RoleLevelUp,
     MA_FastJoin, MA_MoveCamera, MA_SOUND, MA_PersonVideo, MA_PersonVideoUp, MA_InteractItem, MA_Badge = 60,
     MA_Search, MA_ChatTask, MA_Audience, MA_Gold, MA_Red, MA_SetName, MA_Focus, MA_DeleteSong, MA_KickOut,
     MA_SkipSong, MA_ChangeMaster, MA_PetResolve = 73, MA_Fans, MA_WaitRoomMasterStart20s,
     MA_WaitRoomMasterStart10s, MA_WaitRoomMasterStart, MA_RoomMasterNotStart, MA_TeamNotOk,
     MA_ShowDiscountCart = 82, MA_RotateCamera, MA_ScaleCamera, MA_SingMusicStart, MA_SingStart,
     MA_SingUdpStartPlay, MA_SingSingerKa, MA_SingSelfKa, MA_LotteryRefresh = 91, MA_CartBuy, MA_SaveCartBuy,
     MA_GuideActive = 95, MA_GuideTrigger, MA_GuideShow, MA_GuideNext, MA_GuideSpecialOperation,
     MA_GuideCloseWeak, MA_WaWaJiZhuaZi, MA_LadderAnim, MA_LadderScore, MA_SingerQiehoutai = 106,
     MA_TryOnLottery, MA_EffectTopRose, MA_AutoLaba, MA_AutoLabaStop = 111, MA_ShowLotteryTaiZi, MA_Dot,
     MA_ShowInfo, MA_RefreshBaby, MA_BabyOut, MA_BabyTakeTask, MA_BabyCompleteTask, MA_BabyTaskGetReward,
     MA_SwitchPersonalBoard, MA_BuyPersonalBoard, MA_Num, MA_RedDot, MA_ShopItemSelectCheck, MA_Tumblers,
     MA_BabyAvatarSelect = 128, MA_YanHuaZuoJi, MA_PinTu);

using enum MsgHandle;
using enum MsgAction;
