// Reverb parameters by kind of room, filled and used by scripts.
#include "client/core/singleton.hpp"

ENUM(BlendMode, Origin, Studio, Concert, Karaoke);

struct BlendModeData {
  float Room = 0, RoomLF = 0, Reverb = 0, RoomHF = 0, Density = 0, DryLevel = 0, DecayTime = 0, Diffusion = 0,
        Reflactions = 0, ReverbDelay = 0, HFReference = 0, LFReference = 0, DecayHFRatio = 0,
        ReflactionsDelay = 0, RoomRollofFactor = 0;
};
RECORD(BlendModeData);
FIELDS(BlendModeData, Room, RoomLF, Reverb, RoomHF, Density, DryLevel, DecayTime, Diffusion, Reflactions,
       ReverbDelay, HFReference, LFReference, DecayHFRatio, ReflactionsDelay, RoomRollofFactor);

class BlendManager : public Singleton<BlendManager> {
 public:
  void Initialize();
  BlendModeData GetBlendData(BlendMode mode);
  std::map<BlendMode, BlendModeData> mData;
};
CLASS(BlendManager, LuaObjectBase);
FIELDS(BlendManager, mData);

// The native body adds no entries, so `mData` stays empty until a script fills it.
void BlendManager::Initialize() { SCRIPTED(BlendManager, Initialize); }

BlendModeData BlendManager::GetBlendData(BlendMode mode) {
  SCRIPTED(BlendManager, GetBlendData, mode);
  // Returns a copy, so a caller's changes to the result do not reach `mData`. A mode without an
  // entry makes `at` throw std::out_of_range, where operator[] would quietly add a row of zeros.
  return mData.at(mode);
}
