// Tests state that belongs to an account, not to the device or the session.
#include "client/model/chat/chat_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/drafts.hpp"
#include "engine/widgets/sprite.hpp"
#include "server/pay/pay_kept.hpp"
#include "tests/client/signing_in.hpp"

// Ada comes first and the original player second. The song added beforehand must therefore vanish
// for Ada and return with its owner, which shows that the list is loaded per account and not just
// cleared.
TEST_F(Playing, SigningInLoadsTheAccountsOwnPaymentsAndSongs) {
  constexpr int kSong = 20021;
  Guest ada(server, "Ada");
  MusicManager::Instance().AddHasSingSongs(kSong);
  server.Do([&] { server.store.Get<Kept::Payments>(usersn).total = 60; });
  for (auto& [player, songs, sign] :
       {std::tuple{ada.usersn, 0u, "sq_btn_shouchong"}, {usersn, 1u, "sq_btn_chongzhi"}}) {
    SignInAs(*this, player);
    // The expected sprite name also serves as the label of the wait. Sees is asked first, so the
    // sprite is read only once the icon is visible.
    Until(sign, [&] {
      return Sees("CommunityWindow/TopRight/TopUp/Icon") &&
             WaitFor("CommunityWindow/TopRight/TopUp/Icon")->Get<Sprite>()->SpriteName() == sign;
    });
    EXPECT_EQ(MusicManager::Instance().GetHasSingSongs().size(), songs);
  }
}

// Leaves a repeating message, a draft and a pending window behind, then changes the account. None
// of them may reach Ada.
TEST_F(Playing, ANewAccountInheritsNoUnfinishedActions) {
  Guest ada(server, "Ada");
  const std::string horn = "ChatWindow/Container/AutoLaba/SendText";
  ChatManager::Instance().StartAutoLaba("Come and dance", 3, true);
  Drafts::Instance().Keep("to Ben", "Don't tell Ada");
  Client::Send<Qm::CS_PacketRoomCreateReq>([](auto& room) {
    room.roomname = "Ours", room.passwd = "sesame", room.musicid = 20021;
    room.gamemode = Qm::GAMEMODE::SINGLE_GAMEMODE_TAIKO;
  });
  WaitFor("DanceWaitingWindow");
  // The server now ignores the request to leave, so the action that waits for the leaving is still
  // pending when the account changes.
  server.Replace<Qm::CS_PacketRoomLeaveReq>([](Session&, auto&) {});
  LoversTreeMgr::Ins().FreeOpenLoversTree();  // would open the tree once Juno has left the room
  SignInAs(*this, ada.usersn);
  WaitFor("CommunityWindow");
  Seconds(2);
  EXPECT_FALSE(Sees("LoversTreeWindow"));
  Open("ChatWindow");
  Tap("ChatWindow/Container/Bottom/btnAutoLaba");
  EXPECT_EQ(WaitFor(horn)->Get<InputField>()->Value(), "");
  EXPECT_EQ(Drafts::Instance().Of("to Ben"), "");
}
