#pragma once
#include "client/net/frames.hpp"

// Answers come in the order of the requests: once a ping is answered, none to an earlier request will come.
namespace Pings {

void NoteSent(Frames::Ids message);
void NoteHeard(Frames::Ids message);
void Forget();  // a new line brings no old answers

// Whether an answer to what was asked then, by Time::Real, is still on its way. While that is unknown, a ping
// finds it out.
bool MayStillBeAnswered(double asked);

}  // namespace Pings
