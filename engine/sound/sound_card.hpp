#pragma once

bool HasSoundCard();        // a real one or a StandInCard
double SoundStartDelay();   // seconds until the position of a sound started now advances
int SoundCardLossCount();   // how often all devices were closed, microphones too; their ids are then reused
double SoundCardLatency();  // output latency in seconds, as the card reports it
