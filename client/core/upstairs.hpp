#pragma once
// Functions of higher layers that lower layers call. Defined in client/app/upstairs.cpp.
#include <string>
#include <vector>

#include "engine/base/math.hpp"

#include "client/core/callbacks.hpp"

class RoleData;
class Routine;

class Role;

namespace Upstairs {

// Start, pause and end of the program
void OnScriptsFailed();  // the scripts failed, so the game cannot start
void SetGameStartActive(bool shown);
void OnGameCreated();
void OnGameStarted();
void OnGamePaused(bool paused, float secondsAway);
void OnGameEnded();

// Resources
std::string InstalledPath(const std::string& path);  // path within the game's own folder
void UnloadUnusedAssets();
void ChooseFont(const std::string& language);

// The player
void GetOwnRiches(int& gold, int& diamond, int& tili);
bool IsGaming();  // true while a round, a wedding or a replay runs
bool IsStarRewardTaken(int id);
void OfferTopUp();  // asks whether to buy diamonds
void OfferGold(MethodCallback1 changed);

// Location and other players
Routine TrackDeviceLocation();
void FollowIntoRoom(int usersn);
bool ShowPlayerOnOpenPage(std::shared_ptr<RoleData> data);  // false while no personal page is open

// The platform
std::string Edition();  // code of the store's edition
bool SignsInByPlatform();
void RunIfFeatureOff(const std::string& editions, int index, MethodCallback1 action);
void QuitApp();  // reports to the platform first

// Scenes
void ChangeScene(const std::string& scene, MethodCallback1 arrived, int loadingPicture);
void AddWorkLead(Args steps);          // takes the same steps as WorkLeadPack
void ClickScene(Vector2 screenPoint);  // taps the scene, unless a window covers it there
void DragScene(Vector2 delta);
void PressScene(bool down);

// Windows
Maybe<Object> FindWindow(const std::string& name);  // none until created

// Other features
void FetchAdverts();
void UpdateChat(float seconds);
void UpdateVoiceMessages(float seconds);
bool AreVoiceMessagesBlocked();               // true while a song is being sung
void ShowChatBubble(Role* role, bool shown);  // opens the chat bubble of an avatar, or closes it
bool IsGuiding();
void AddGuideStep(const Value& row);  // adds a row of the guide's table
void ClearGuideSteps();

}  // namespace Upstairs
