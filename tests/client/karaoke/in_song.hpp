#pragma once
#include "client/karaoke/round/sing_controller.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"
#include "engine/sound/sound.hpp"
#include "tests/client/karaoke/at_karaoke.hpp"
#include "tools/journey/double_tap.hpp"

// Tests of a karaoke round, with Juno as singer or listener.
struct InSong : AtKaraoke {
  inline static const std::string kScreen = "SingGameWindow/Container/",
                                  kPads = kScreen + "BottomRight/Normal/";

  InSong() { ::Settings::SetFloat("MusicOffset", 512.0f / 44100); }  // a desktop's initial music offset

  static std::shared_ptr<AudioClip> LeadTrack() {
    auto lead = AudioClip::FromBytes("lead", *Files::Read(Format("content/songs/music/{0}-lead.mp3", kSong)));
    lead->LoadNow();
    return lead;
  }
  void Begin() {
    Tap(kRoom + "BottomRight/Begin");
    WaitForTheRound();
  }
  void WaitForTheRound() { song = WaitFor(kScreen + "LyricController", 60)->Get<SingController>(); }
  void PlayUntil(float seconds) {
    Until("that place in the song", [&] { return song->_isBegin && song->musicTime() > seconds; }, 120);
  }
  void StallSoundCard() {
    for (int i = 0; i < 5; ++i) {
      Sound::Pause(true);
      Seconds(0.1);
      Sound::Pause(false);
      Seconds(0.5);
    }
    Seconds(2);
  }
  void TypeInChatAtOnce(const std::string& words, const std::string& pads = kPads) {
    Tap(pads + "Talk");
    TapBlindly(*this, PointOf(World::Find(pads + "Talk")));  // the second tap of a double tap
    Input::Post({.kind = InputEvent::Kind::Text, .text = words});
    Seconds(0.5);  // simulates the time that typing takes
    const auto field = InputField::Focused();
    EXPECT_EQ(field ? field->Value() : "nowhere", words);
  }
  // Juno enters a room in which an inhabitant sings kSong.
  void ListenToInhabitant() {
    EnterFirstRoom("Karaoke", kRoom);
    server.Do([&] {
      Session* host = server.FindPlayer(room().RoomInfo->mastersn);
      host->Ask<Qm::CS_PacketRoomSelectSongReq>(0, [](auto& request) { request.song = kSong; });
    });
    WaitForTheRound();
  }

  Ref<SingController> song;
};
