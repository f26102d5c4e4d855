#include "client/model/friends/boards.hpp"

#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/net/add_temp_msg_handle.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;

namespace {

void Show(int board) {
  auto self = RoleManager::Instance().SelfData();
  if (!self) return;
  self->PersonalBoardID = board == Boards::kPlain ? 0 : board;
  ClientMsgDispatcher::Instance().Dispatch(MH_SOCIAL, MA_SwitchPersonalBoard, {board});
}

// Shows the board that the player's record names, after requesting it.
void ShowFromRecord() {
  AddTempMsgHandle::AddMsg(Message::New<CS_PacketUserinfoSelfReq>(), [](Value stream) {
    if (!RoleManager::Instance().SelfData()) return;  // signed out
    stream.IsNone() ? ShowFromRecord() : Show(Boards::Worn());
  });
}

}  // namespace

int Boards::Worn() {
  const int board = RoleManager::Instance().SelfData()->PersonalBoardID;
  return board ? board : kPlain;
}

void Boards::Wear(int board) {
  const int before = Worn();
  auto request = Message::New<CS_PacketItemEquipReq>();
  request->inuse = board != kPlain;
  request->itemcode = request->inuse ? board : before;
  Show(board);
  // Shows the board again even on success, as a record sent earlier may have shown the former one.
  AddTempMsgHandle::AddMsg(request, [board, before](Value stream) {
    if (stream.IsNone()) return ShowFromRecord();  // the request or its answer was lost
    const bool isWorn = Message::Read<CS_PacketItemEquipRes>(stream.To<Bytes>())->res == ret_error_code{};
    Show(isWorn ? board : before);
  });
}

void Boards::Bought(int board) {
  if (!needsave) return TopUI::Instance().ShowTip(Texts::kItIsYours, 0.5f);
  Wear(board);
  UIManager::CloseWindow("PersonalBoardSelect");
}
