#pragma once

bool HasSoundCard();      // a real one or a StandInCard
double SoundCardWait();   // seconds until the position of a sound started now advances
int SoundCardsLost();     // how often all devices were closed, microphones too; their ids are then reused
double SoundCardDelay();  // output latency in seconds, as the card reports it
