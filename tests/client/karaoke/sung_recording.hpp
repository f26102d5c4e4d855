#pragma once
#include <complex>
#include <numbers>

#include "client/karaoke/export/mixdown.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/model/voice/audio_tool.hpp"

// A recording of the song Paper Boats with one held tone, and silence before and after it.
struct SungRecording : SingGameRecorder {
  static constexpr int kRate = AudioTool::kRate, kFrame = kRate / 8;
  static constexpr float kTone = 3217;  // Hz; the song itself has no such tone

  SungRecording(int from, int to, int seconds) {
    roomInfo->roominfo = std::make_shared<Qm::PacketRoomInfo>();
    roomInfo->roominfo->gamemode = Qm::GAMEMODE::SINGLE_GAMEMODE_KSONG;
    roomInfo->roominfo->musicid = ktvGameRecord->songId = 20021;
    for (int begin = 0; begin < seconds * kRate; begin += kFrame) {
      std::vector<std::int16_t> samples(kFrame);
      for (int i = 0; i < kFrame; ++i)
        if (const int at = begin + i; at >= from * kRate && at < to * kRate)
          samples[i] = static_cast<std::int16_t>(10000 * std::sin(2 * std::numbers::pi * kTone * at / kRate));
      auto frame = std::make_shared<Qm::AudioUDPPackage>();
      Bytes block(std::string(2 * kFrame, 0));
      int size = 2 * kFrame;
      frame->length = AudioTool::EncodeAudio(
          Bytes(std::string(reinterpret_cast<char*>(samples.data()), size)), size, block);
      frame->buffer = Bytes(block.substr(0, frame->length));
      frame->begin = begin;
      frame->end = begin + kFrame;
      AddAudioRecord(static_cast<float>(frame->end) / kRate, frame);
    }
  }
};

// Returns the tone's strength in half a second of an exported song, from `second` on.
inline double ToneStrength(const std::vector<std::int16_t>& stereo, double second) {
  std::complex<double> sum;
  const int from = static_cast<int>(second * Mixdown::kRate), count = Mixdown::kRate / 2;
  for (int i = from; i < from + count; ++i)
    sum += std::polar<double>(1, 2 * std::numbers::pi * SungRecording::kTone * i / Mixdown::kRate) *
           static_cast<double>(stereo.at(2 * i));
  return std::abs(sum) * 2 / count;
}
