#pragma once
#include "engine/base/names.hpp"

// Pages of windows to which the player can be led.
ENUM(TraceWindowType, Shop_Suit_HairStyle = 29, Shop_Suit_Coat, Shop_Suit_Pants, Shop_Suit_Ones,
     Shop_Suit_Shoes, Shop_Suit_Wing, Shop_Suit_Face, Shop_Suit_Body, GotoJPShop1 = 44, GotoJPShop2,
     GotoJPShop3, Shop_Mount = 70);
