/*
 * Maps two enums of avatar parts onto one range of array places, so that a single index reaches
 * either kind.
 */
#pragma once
// The slots of an avatar. A record has 61: RolePart at its own number, IndependentPart ten higher.
#include "engine/base/names.hpp"

ENUM(Gender, None = 0, Boy, Girl, Both);
// All (-1) stands for no single slot, so it must not be passed to PlaceOf.
ENUM(RolePart, All = -1, One = 0, Hair, Coat, Pant, Shoes, Face, Hand, Underwear, PartReserv1, PartReserv2,
     PartEnd);
ENUM(IndependentPart, All = -1, Wing = 1, Head, HandTake, Shoulder, Waist, Leg, Ring, Badge, Glass, Throne,
     Mount, Baozuo, Earrings, SingleRing, Plastron, HandTakeLeft, HandTakeRight, HandHalo, Skin, Eyes, Mouth,
     FaceAct, LeftEar, RightEar, Necklace, LeftFaceAct, RightFaceAct, LeftShoulder, RightShoulder, LeftWing,
     RightWing, Tail, LeftRing, RightRing, LeftWrist, RightWrist, LeftLeg, RightLeg, Ankle, LeftAnkle,
     RightAnkle, LeftCalf, RightCalf, SoleHalo, Socks, BackGround, Theme, IndependentReserv1,
     IndependentReserv2, IndependentReserv3, PartEnd);

// One past the last place: IndependentReserv3 is 50 and lands on 60. New parts must keep this in
// step.
constexpr int kPartPlaces = 61;
constexpr int PlaceOf(RolePart part) { return static_cast<int>(part); }
constexpr int PlaceOf(IndependentPart part) { return static_cast<int>(part) + 10; }
