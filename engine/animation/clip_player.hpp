#pragma once
#include "engine/animation/pose.hpp"

// Plays single clips by name on its node's tree.
class ClipPlayer : public Component {
 public:
  std::vector<std::shared_ptr<AnimationClip>> clips;  // from a template, named after their files
  std::string playOnShow;

  void AddClip(std::shared_ptr<AnimationClip> clip, std::string name);
  bool HasClip(std::string name) const;
  std::shared_ptr<AnimationClip> GetClip(std::string name) const;  // null for an unknown name
  void Play(std::string name = {});                                // plays the first clip if `name` is empty
  void Stop(std::string name = {});                                // stops all clips if `name` is empty
  bool IsPlaying(std::string name = {}) const;
  void SetSpeed(std::string name, float speed);
  float GetSpeed(std::string name) const;
  void SetTime(std::string name, float seconds);

  void Wake() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Entry {
    std::string name;
    std::shared_ptr<AnimationClip> clip;
    float speed = 1, time = 0;
    bool playing = false, fresh = false;
  };
  void Advance(float seconds);
  Entry* Find(std::string_view name);  // the first entry if `name` is empty
  const Entry* Find(std::string_view name) const { return const_cast<ClipPlayer*>(this)->Find(name); }
  static void AdvanceAll();

  std::vector<Entry> entries;
  Pose pose;
};
