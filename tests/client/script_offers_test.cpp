// Runs the cases of script_offers.lua in a signed-in game.
#include "client/config/data_manager.hpp"
#include "client/protocol/messages/chat.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/script/script.hpp"
#include "tests/client/playing.hpp"

using Qm::UIManager;

// Starts each case of the Lua table as a routine of its own, so that a case may wait. A case that
// ends removes its entry from `cases`, while one that fails or hangs stays there. The loop runs up
// to 200 rounds of 0.1 seconds, which is 20 seconds of game time, and the name of a remaining case
// appears in the failure. The other tests pass script values to windows, open the configured
// windows without data, and stop the game while scripts fail.
TEST_F(Playing, TheClientsScriptInterfaceWorksFromLua) {
  ExpectErrors("none.csv", "/nothing", "127.0.0.1");  // two missing files; a download that may fail
  Script::SetGlobal("home", Device::persistentPath);
  Script::SetGlobal("cases",
                    Script::Run(*Files::Read("tests/client/script_offers.lua"), "script_offers.lua"));
  // A case may end at once and clear its entry during this loop; Lua allows that for existing
  // keys.
  Lua("for name, case in pairs(cases) do Game.Instance:StartRoutine(function() case() cases[name] = nil end) "
      "end");
  // The inner brackets reduce the two results of `next` to the key, which is nil once the table is
  // empty.
  auto unfinished = [] { return Script::Run("return (next(cases))", "test"); };
  for (int round = 0; round < 200 && !unfinished().IsNone(); ++round) {
    Seconds(0.1);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));  // lets other threads work
  }
  EXPECT_TRUE(unfinished().IsNone()) << unfinished().Text();
}

// Windows ask for lists, maps and callbacks of their own types.
TEST_F(Playing, WindowsTakeTheListsMapsAndFunctionsOfScripts) {
  // Values go in from Lua and are read back from the window: a list of two records, a map within a
  // map with the key 0, and a function that one drag must call exactly once.
  Lua(R"(local function opened(name, pars)
      Qm.UIManager.OpenWindow(name, pars)
      return Qm.UIManager.GetWindow(name)
    end
    local rows, turns = { Qm.PacketRecord {}, Qm.PacketRecord {} }, 0
    assert(#opened('DanceGame1v1ResultWindow', { rows })._results == 2)
    assert(opened('AskForGift', { { [25001] = { [0] = 'please' } } })._SelectItems[25001][0] == 'please')
    local board = opened('DragRoleBoardWindow', { function() turns = turns + 1 end })
    board:OnDarg(board.Root, Vector2(5, 0))
    assert(turns == 1))");
}

TEST_F(Playing, TheClientSurvivesEachWindowOpenedWithoutData) {
  ExpectErrors("");  // allows any error: most windows log missing parts
  std::vector<std::string> names;
  for (auto [key, row] : DataManager::Instance()._windowConfigDatas->GetUnits())
    names.push_back(row->winName);
  for (auto& name : names)
    for (const Args& nothing : {Args{}, Args{Value(), Value(), Value()}}) {
      SCOPED_TRACE(name);
      RunGuarded(name, [&] { UIManager::OpenWindow(name, nothing); });
      Frames(2);
      RunGuarded(name, [&] { UIManager::CloseWindow(name, true); });
    }
  Open("BagWindow");
  // A script's direct call of Destroy must be refused, and the windows opened afterwards must
  // still work.
  EXPECT_THROW(Lua("Qm.UIManager.GetWindow('BagWindow'):Destroy()"), std::exception);
  Open("CommunityWindow");
  Open("BagWindow");
}

// Saving and stopping at exit also run script code.
TEST_F(Playing, AFailingScriptDoesNotPreventExit) {
  ExpectErrors("late", "127.0.0.1");
  Guest noor(server, "Noor");
  noor.Send<Qm::CS_PacketChatPrivateReq>(
      [&](auto& request) { request.targetsn = usersn, request.content = "Hello"; });
  // The message has to arrive before FillData is replaced, so that the error is left for the
  // restart.
  Seconds(0.2);
  // Dispose does nothing here, so the pending download is not ended in the usual way when the game
  // stops.
  Lua(R"(function ChatMessage:FillData() error 'late' end
         function Qm.Downloader:Dispose() end
         Qm.Downloader.DownloadFiles({ Qm.DownloadFile('http://127.0.0.1:1/a', '', 'a', 1, 0, false) }, function() end))");
  Restart();
}
