// Tests that a foreign server's scripts reach neither files outside the game nor memory beyond a list.
#include "client/model/rooms/room.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "engine/data/file_limit.hpp"
#include "engine/device/files.hpp"
#include "engine/script/script.hpp"
#include "tests/client/playing.hpp"

namespace fs = std::filesystem;

// Puts a file with a secret into a folder beside the allowed one, then lets scripts try to read
// it, copy it or create files next to it. Each attempt must report "lies outside", either thrown
// or logged, and the final look into both folders would reveal a silent success. The second test
// hands numbers far out of range to windows and to a room, which must select nothing.
TEST_F(Playing, ScriptsCannotAccessFilesOutsideTheGame) {
  const fs::path home = Device::persistentPath, outside = home.string() + "_outside";
  const std::string secret = "her diary";
  Files::Write(outside / "diary", secret);
  Files::Write(home / "own", "own");
  // Both files are written before this call, because `outside` is out of bounds once the limit is
  // set.
  FileLimit::Set({home}, {".", "content"});  // the server reads "." and "content"
  Lua(Format("home, diary, new = '{0}/', '{1}/diary', '{1}/new'", home.string(), outside.string()));

  int told = 0;
  for (const char* way :
       {"Files.Read(diary)", "Files.Write(new, 'x')", "FileHelper.CopyFile(diary, home .. 'copy')",
        "FileHelper.CopyFile(home .. 'own', new)", "WWWForm():AddFile(diary)",
        "GMManager.Instance:SubmitImage(Game.Instance, function() end, diary)",
        "Qm.DownloadFile('http://127.0.0.1:1/a', '', new .. '/a', 1, 0, false)",
        "SevenZipHelper.CompressFile(diary, home .. 'packed')",
        "SevenZipHelper.CompressFile(home .. 'own', new .. '1')",
        "SevenZipHelper.DecompressFile(home .. 'own', new)",
        "CopyStreamingAssetFile('info.dat', 1, new, false, 'a')",
        "local file = CopyStreamingAssetFile('info.dat', 1, home, false, 'a') "
        "file.savePath = new .. '2' "
        "CopyStreamingAssets.CopyStreamingAssetsFiles({ file }, function() ended = true end)",
        "GameRecorder():Save(new .. '3')",
        "Common.ResourceManager.SaveProtoBin(new .. '4/a', Qm.SceneInfo(), false)",
        "DirectorySizeMgr(diary:sub(1, -7), 0):FileStateUpdate('', false)",
        "ExcuNativeInterface.ExcuNative(PhotoOperateCmd.getCutPhotoInitSizeCmd(diary, 9, 9))",
        "Device.persistentPath = diary:sub(1, -7) Files.Write(new, 'x')"}) {
    SCOPED_TRACE(way);
    // pcall turns a thrown error into a result, and select(2, ...) picks its text. Ways that only
    // log their error leave no such text here.
    const std::string thrown =
        Script::Run(Format("return select(2, pcall(function() {0} end))", way), "test").Text();
    // The last way moves persistentPath to `outside`: sub(1, -7) cuts the six characters of
    // "/diary". What follows needs the real folder again.
    Device::persistentPath = home;
    const bool isThrown = thrown.find("lies outside") != thrown.npos;
    auto logged = [] {
      return std::ranges::count_if(UnexpectedErrors(),
                                   [](auto& line) { return line.find("lies outside") != line.npos; });
    };
    // Some ways report later than the call, so without a thrown error this waits for the log to
    // grow.
    Until("an error", [&] { return isThrown || logged() > told; });
    EXPECT_EQ(logged() - told, isThrown ? 0 : 1) << "it is told once";
    told = static_cast<int>(logged());
  }
  Until("the end of the copy", [] { return !Script::Global("ended").IsNone(); });
  ExpectErrors("cannot delete", "record file path", "Save Proto file", "lies outside");
  Lua("FileHelper.DeleteFile(diary)");

  // The limit now includes `outside`, so that the test itself can look there.
  FileLimit::Set({home, outside}, {".", "content"});
  // A single entry shows that no copy or archive was created and that DeleteFile left the diary
  // alone.
  EXPECT_EQ(Files::List(outside), std::vector<std::string>{"diary"});
  EXPECT_EQ(Files::Read(outside / "diary"), secret);
  for (auto& file : fs::recursive_directory_iterator(home))
    if (file.is_regular_file())
      EXPECT_EQ(Files::Read(file.path()).value_or("").find(secret), std::string::npos) << file.path();
  fs::remove_all(outside);
}

TEST_F(Playing, OddNumbersOfScriptsSelectNothingBeyondAList) {
  for (const int odd : {-7, 100'000}) {
    // The tab is set before the window opens, so that opening already meets the odd number.
    Lua(Format("MuseumWindow.curTabState = {0}", odd));
    Open("MuseumWindow");
    Lua(
        Format("Qm.UIManager.OpenWindow('GuildWindow', {})"
               "Qm.UIManager.Instance:GetWindow('GuildWindow'):CallBack111({ {0} })",
               odd));

    const auto info = std::make_shared<Qm::PacketRoomInfo>();
    info->ktvpos = {0, 255};
    Room room(info, {std::make_shared<Room::Slot>()});
    // The room now gets -7 or 100000 as the player's own seat, though it has one slot and two
    // entries in `ktvpos`. Both entries must stay as they are.
    Lua(Format("function Room:GetKtvIndex() return {0} end function Room:SelfSlot() return {0} end", odd));
    EXPECT_EQ(room.GetMyPlayer(), nullptr);
    Qm::CS_PacketRoomSetPosRes moved;
    moved.pos = Qm::EPOS::E_OBSERVE;
    room.SetRoomPosRes(Bytes(moved.Encode()));
    EXPECT_EQ(info->ktvpos, (std::vector<int>{0, 255}));
  }
  ExpectErrors("there is no seat");
}
