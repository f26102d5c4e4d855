// Tests exporting recordings as MP3 files, and downloading the files that songs need.
#include "client/config/client_configs.hpp"
#include "client/core/dir_container.hpp"
#include "client/karaoke/export/audio_share_tool.hpp"
#include "client/model/songs/sing_song_data.hpp"
#include "client/protocol/media_form.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/device/files.hpp"
#include "engine/sound/codecs.hpp"
#include "tests/client/karaoke/sung_recording.hpp"
#include "tests/client/playing.hpp"

namespace {

struct SongExport : Playing {
  static std::string RecordingFolder() { return DirContainer::Instance().museum(); }
  // Leaves out nothing but the recordings themselves, so an unfinished file left by an export
  // would be counted too.
  static std::vector<std::string> SongFiles() {
    auto files = Files::List(RecordingFolder());
    std::erase_if(files, [](auto& name) { return name.ends_with(".replay"); });
    return files;
  }
  // Exports the recording. Returns the callback's result, or "" after a failure.
  std::string Export(const std::string& song = "Paper Boats") {
    // Song and path travel as globals, because the next script has braces of its own and is not
    // passed through Format.
    Lua(Format("song, path = '{0}', '{1}'", song, path));
    // `shared` starts as '', so a failure that does not call back also ends as "".
    Lua(R"(shared = ''
           local file = LocalRecord { type = Qm.MEDIA_TYPE.MEDIA_KTV, upname = song, filepath = path }
           AudioShareTool.getInstance():StartConver(MyMedia_Info { localRecord = file },
                                                    function(_, url) shared = url end))");
    // The export is over when the tool is gone and its progress window has closed as well.
    Until("the end of the export", [&] { return !AudioShareTool::Ins && !Sees("WeiboProgressUI"); }, 3000);
    Frames(2);
    return Lua("return shared").To<std::string>();
  }
  const std::string path = RecordingFolder() + "/sung.replay";
};

}  // namespace

TEST_F(SongExport, TheVoiceIsPlacedInTimeAndACompleteFileIsReused) {
  SungRecording(2, 3, 4).Save(path);
  const std::string file = Export();
  auto samples = SoundReader(Files::Read(file).value()).ReadAll();
  // The samples of both channels are interleaved, hence the division by 2. With a kRate of 44100,
  // 7276500 samples would be the expected 82.5 seconds.
  EXPECT_NEAR(static_cast<double>(samples.size()) / 2 / Mixdown::kRate, 82.5, 1);
  EXPECT_GT(ToneStrength(samples, 2.3), 5000);
  // The tone must be heard at 2.3 seconds but not at 1.4 or 3.2, so a voice shifted by about a
  // second fails here.
  for (double silent : {1.4, 3.2}) EXPECT_LT(ToneStrength(samples, silent), 500);

  std::atomic<int> uploads = 0;
  ClientConfigs::Instance().shareUrl = updates.Url() + "share";
  updates.Answers("/share", [&](const HttpServer::Request& request) {
    // The && counts an upload only if it is larger than 10240 bytes. The first such upload gets a
    // reply without an address, the second gets "there".
    const bool isKept = request.files.at(0).content.size() > 10240 && ++uploads > 1;
    const std::string reply =
        isKept ? R"({"errorno":true,"info":"","url":"there"})" : R"({"errorno":true,"info":""})";
    return HttpServer::Answer{MediaForm::Scrambled(reply, std::string(MediaForm::kUsualKey))};
  });
  // From here the list covers the second export alone. No .mp3 among its transfers shows that the
  // song was not fetched for a new mix, and that the finished file was used again.
  updates.ForgetTransfers();
  EXPECT_EQ(Export(), "") << "the service has told no address";
  for (auto& transfer : updates.Transfers()) EXPECT_FALSE(transfer.path.ends_with(".mp3"));
  ExpectErrors("no sound file");
  // This junk is large enough for the service's limit of 10240, so size alone would let it pass. A
  // length above 20000 afterwards shows that a new mix has replaced it.
  Files::Write(file, std::string(20000, 'x'));
  EXPECT_EQ(Export(), "there");
  EXPECT_GT(Files::Length(file), 20000);
  // The configuration outlives this test.
  ClientConfigs::Instance().shareUrl.clear();
}

TEST_F(SongExport, AFailedExportLeavesNoFile) {
  SungRecording recording(0, 1, 1);
  // The recording has not been saved yet, so there is nothing at the path.
  EXPECT_EQ(Export(), "") << "no such file";
  recording.Save(path);
  EXPECT_EQ(Export("Unheard Of"), "");

  ExpectErrors("nowhere/20021-inst.mp3");
  // Keeps the old address and restores it below, so that the last export can fail through its
  // damaged frame and not through a missing song.
  const std::string songs = std::exchange(ClientConfigs::Instance().singSongUrl, updates.Url() + "nowhere/");
  EXPECT_EQ(Export(), "");
  ClientConfigs::Instance().singSongUrl = songs;

  auto& frame = *recording.ktvGameRecord->audioRecords.back()->audio;
  // Places the frame at the very end of the int range, where adding to its position would
  // overflow. The export has to give up.
  frame.begin = INT32_MAX - 9, frame.end = INT32_MAX;
  recording.Save(path);
  EXPECT_EQ(Export(), "");
  // Checked once for all four failures above.
  EXPECT_TRUE(SongFiles().empty());
}

TEST_F(SongExport, AMixdownFileAppearsOnlyWhenComplete) {
  constexpr int kBlock = 4096;
  const std::string file = RecordingFolder() + "/mix.mp3";
  const Mixdown::Stereo loud{Mixdown::Samples(2 * kBlock, 0.8f), Mixdown::Samples(2 * kBlock, -0.8f)};
  // Runs without the finish first, when the folder must stay empty, then with it.
  for (bool finishes : {false, true}) {
    {
      Mixdown mix(file, 64, 5, kBlock);
      mix.SendNewBgData(loud, 0, 2 * kBlock);
      mix.SendBgDataFinish();
      // The voice begins at the second block. Together with the finished background this is enough
      // to encode blocks 0 and 1, the first without a voice.
      mix.SendNewRecData(loud, kBlock, 2 * kBlock);
      EXPECT_EQ(mix.EncodedBlocks(), 2);
      mix.SendNewRecData(loud, 0, kBlock);  // ignored: this block is already encoded
      EXPECT_FALSE(Files::Exists(file));
      if (finishes) mix.SendRecDataFinish();
      // Finishing adds a third block to the two that are already encoded.
      EXPECT_EQ(mix.EncodedBlocks(), finishes ? 3 : 2);
    }
    // Counted after the inner scope, so `mix` has been destroyed: without the finish, nothing may
    // be left behind then either.
    EXPECT_EQ(SongFiles().size(), finishes ? 1u : 0u);
  }
}

TEST_F(SongExport, TheSongDownloadRetriesAndCallsBackOnlyWhenComplete) {
  ExpectErrors("503");
  ExpectErrors("download file");
  ExpectErrors("background music");
  // Resets `calls` on every opening, so the count belongs to the latest window.
  auto open = [] {
    Lua("calls = 0 Qm.UIManager.OpenWindow('SongDownTip', { 0, 20024, function() calls = calls + 1 end })");
  };
  updates.faults.failEvery = 1;
  open();
  // The position is kept, so that later taps need not wait for the button.
  const Vector2 cancel = PointOf(WaitFor("SongDownTip/mask/Cancel"));
  for (int frames = 1; frames < 30; ++frames) {  // cancels at different moments, also just before a retry
    Frames(frames);
    Tap(cancel);
    Frames(2);
    EXPECT_FALSE(Sees("SongDownTip")) << "after " << frames;
    // Gives a retry of the cancelled download time to show itself before the window is opened
    // anew.
    Seconds(0.5);
    open();
  }
  Until(
      "the last try",
      [&] {
        // Waits for retry number 11 and for a label other than "0%", the state that the picture
        // should show.
        return Lua("return SongDownTip._retrynum").To<int>() == 11 &&
               Text("SongDownTip/mask/Board/progresslab") != "0%";
      },
      120);
  Shot("song_download_failed");
  Tap("SongDownTip/mask/Cancel");
  Until("its end", [&] { return !Sees("SongDownTip"); });
  // Neither failed tries nor the cancel may run the callback.
  EXPECT_EQ(Lua("return calls").To<int>(), 0);

  updates.faults.failEvery = 0;
  // The first pass fetches the files and the second finds them in place; each must call back
  // exactly once.
  for (int again = 0; again < 2; ++again) {
    open();
    Until("the files", [&] { return !Sees("SongDownTip"); }, 600);
    EXPECT_EQ(Lua("return calls").To<int>(), 1);
    EXPECT_TRUE(Common::ResourceManager::NeedDownloadFiles(SingSongData::Files(20024)).empty());
  }
}

TEST_F(SongExport, ScriptsCanFetchSongFilesAndWriteWaveHeaders) {
  ExpectErrors("20021");
  // One name comes with its folder and the other without; both have to load.
  Lua(R"(SingResources.LoadAsync('Optional/SingSongs/20021-lrc.txt', 'string', function(text) words = text end)
         SingResources.LoadAsync('20021-inst.mp3', 'AudioClip', function(clip) music = clip end))");
  Until("both", [] { return Lua("return words ~= nil and music ~= nil").To<bool>(); }, 600);
  // 88200 zero bytes are one second of mono sound with 2 bytes a sample, hence the byte rate of
  // 44100 * 2 = 88200. BytesBehind is 88200 + 36, as a 44-byte header has 36 bytes after its first
  // 8.
  Lua(R"(assert(words:find 'Paper Boats' and #SingResources.NeedDownloadFiles { '20021-lrc.txt' } == 0)
         local data = WaveData(('\0'):rep(88200))
         head, body = WaveHeader.ToBytes(WaveHeader(44100, 1, data:Size())), WaveData.ToBytes(data)
         local header = WaveHeader.Parse(head)
         assert(header:BytesBehind() == 88236 and header:ByteRates() == 88200 and header:FormatSymbol() == 'fmt ')
         local song = SingSongData.Create(7, 'Seven', 'Nobody', 60)
         song:UpdateSize(2, 500)
         assert(song:TotalSize() == 500 and not song:HasMotions() and not song:CheckMotion(9)))");
  // Header and data joined must read as a wave file: 88200 bytes give 44100 samples.
  SoundReader wave(Lua("return head").To<Bytes>() + Lua("return body").To<Bytes>());
  EXPECT_EQ(std::tuple(wave.Rate(), wave.Channels(), wave.ReadAll().size()), std::tuple(44100, 1, 44100u));
}
