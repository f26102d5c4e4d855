/*
 * Casts plain numbers to the protocol's result type, so that they fit wherever a handler gives a
 * result. A handler made with Answer may throw one through Require, which undoes its changes, or
 * write it to `res` and return, which keeps them. Either way the request is not stored as granted,
 * since only ERROR_NONE counts as success. The number is what travels to the client, so changing
 * it here alone would part it from its text.
 */
#pragma once
// Result codes of this server only. Their texts are in content/scripts/texts/session_en.lua.
#include "client/protocol/ids.hpp"

namespace Server {

// Numbers 2 to 4, 12, 13 and 15 to 19 have no name here. Before giving one to a new code, compare
// it with Qm::ret_error_code, because equal numbers cannot be told apart.
constexpr auto kWrongPassword = static_cast<Qm::ret_error_code>(1);
constexpr auto kNameTaken = static_cast<Qm::ret_error_code>(5);
constexpr auto kNameNotAllowed = static_cast<Qm::ret_error_code>(6);
constexpr auto kPasswordNotAllowed = static_cast<Qm::ret_error_code>(7);
constexpr auto kTooManyTries = static_cast<Qm::ret_error_code>(8);
constexpr auto kServerFull = static_cast<Qm::ret_error_code>(9);
constexpr auto kChannelFull = static_cast<Qm::ret_error_code>(10);
constexpr auto kTooManyAccounts = static_cast<Qm::ret_error_code>(11);
// Session::ReportFailedCommit puts this into each answer with a `res` that the job had ready for
// its client, in place of the handler's own result.
constexpr auto kNothingIsKept = static_cast<Qm::ret_error_code>(14);
constexpr auto kNoBirthday = static_cast<Qm::ret_error_code>(20);
constexpr auto kTextNotAllowed = static_cast<Qm::ret_error_code>(21);
constexpr auto kLooksNotAllowed = static_cast<Qm::ret_error_code>(22);
constexpr auto kNoSuchCode = static_cast<Qm::ret_error_code>(23);
constexpr auto kCodeIsUsed = static_cast<Qm::ret_error_code>(24);
constexpr auto kTooManyCodes = static_cast<Qm::ret_error_code>(25);
constexpr auto kNoRoomThere = static_cast<Qm::ret_error_code>(26);
constexpr auto kPurseFull = static_cast<Qm::ret_error_code>(27);
constexpr auto kFirstShow = static_cast<Qm::ret_error_code>(28);
constexpr auto kManyRedPackets = static_cast<Qm::ret_error_code>(29);
constexpr auto kNoRivals = static_cast<Qm::ret_error_code>(30);
constexpr auto kTooFast = static_cast<Qm::ret_error_code>(31);
constexpr auto kSomebodyElsesTurn = static_cast<Qm::ret_error_code>(32);
constexpr auto kSomebodyWasQuicker = static_cast<Qm::ret_error_code>(33);
constexpr auto kNobodySings = static_cast<Qm::ret_error_code>(34);
constexpr auto kVotesTooFast = static_cast<Qm::ret_error_code>(35);
constexpr auto kSongListFull = static_cast<Qm::ret_error_code>(36);
constexpr auto kSongHasBegun = static_cast<Qm::ret_error_code>(37);
constexpr auto kCommentGone = static_cast<Qm::ret_error_code>(38);
constexpr auto kRecordingGone = static_cast<Qm::ret_error_code>(39);
constexpr auto kPhotoGone = static_cast<Qm::ret_error_code>(40);
constexpr auto kNoLongerHost = static_cast<Qm::ret_error_code>(41);
constexpr auto kTheyHaveLeft = static_cast<Qm::ret_error_code>(42);
constexpr auto kNotAllReady = static_cast<Qm::ret_error_code>(43);
constexpr auto kTeamsUneven = static_cast<Qm::ret_error_code>(44);
constexpr auto kWishGone = static_cast<Qm::ret_error_code>(45);
constexpr auto kOtherBabyWearsIt = static_cast<Qm::ret_error_code>(46);
constexpr auto kNoLongerInRoom = static_cast<Qm::ret_error_code>(47);
constexpr auto kUnknownRequest = static_cast<Qm::ret_error_code>(48);
constexpr auto kAllTasksTaken = static_cast<Qm::ret_error_code>(49);
constexpr auto kOtherRedPackets = static_cast<Qm::ret_error_code>(50);
constexpr auto kGardenHasClosed = static_cast<Qm::ret_error_code>(51);
constexpr auto kCannotBeShown = static_cast<Qm::ret_error_code>(52);
constexpr auto kCouplesAreFull = static_cast<Qm::ret_error_code>(53);
constexpr auto kDoesNotDance = static_cast<Qm::ret_error_code>(54);

}  // namespace Server
