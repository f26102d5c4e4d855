/*
 * Reads a mixer from text and lets the game change its parameters by name. The constructor takes
 * one line at a time and throws at the first that it does not understand, so a mixer exists only
 * if its whole file made sense. The groups point to the mixer's one set of parameters, so a later
 * SetFloat reaches all of them.
 */
#include "engine/sound/audio_mixer.hpp"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/base/text.hpp"

static const bool reader = Assets::AddReader<AudioMixer>(
    [](const std::string&, std::string text) { return std::make_shared<AudioMixer>(text); });

AudioMixer::AudioMixer(std::string_view text) {
  int number = 0;
  for (auto line : Split(text, '\n')) {
    // Counted before blank lines are skipped, so that the number in an error matches the file.
    ++number;
    auto words = Words(line.substr(0, line.find('#')));
    if (words.empty()) continue;
    bool understood = false;
    if (words[0] == "parameter" && words.size() == 3) {
      auto value = ToNumber<float>(words[2]);
      understood = value && SetFloat(words[1], *value);
    } else if (words[0] == "group" && words.size() >= 2) {
      auto group = std::make_shared<MixerGroup>();
      group->name = words[1];
      group->parameters = parameters;
      understood = true;
      for (std::size_t i = 2; i < words.size(); ++i) {
        if (words[i] == "voice") {
          group->isVoice = true;
        } else if (auto width = words[i] == "width" && i + 1 < words.size() ? ToNumber<float>(words[++i])
                                                                            : std::nullopt) {
          group->width = *width;
        } else {
          understood = false;
        }
      }
      groups.push_back(std::move(group));
    }
    if (!understood)
      throw std::runtime_error("line " + std::to_string(number) + ": \"" + std::string(Trim(line)) +
                               "\" means nothing to a mixer");
  }
}

// The first match in file order wins: "mix" finds "inst_mix" unless an earlier group also contains
// "mix".
std::shared_ptr<const MixerGroup> AudioMixer::FindGroup(std::string_view name) const {
  for (auto& group : groups)
    if (group->name.find(name) != std::string::npos) return group;
  return nullptr;
}

bool AudioMixer::SetFloat(std::string_view parameter, float value) {
  auto found = std::find(MixerParameters::kNames.begin(), MixerParameters::kNames.end(), parameter);
  if (found == MixerParameters::kNames.end() || !std::isfinite(value)) return false;
  // The value is stored before the counter rises, so a thread that sees the new count also reads
  // this value or a later one.
  parameters->values[static_cast<std::size_t>(found - MixerParameters::kNames.begin())] = value;
  ++parameters->changes;
  return true;
}

float AudioMixer::GetFloat(std::string_view parameter) const {
  auto found = std::find(MixerParameters::kNames.begin(), MixerParameters::kNames.end(), parameter);
  return found == MixerParameters::kNames.end()
             ? 0.0f
             : parameters->values[static_cast<std::size_t>(found - MixerParameters::kNames.begin())].load();
}
