#pragma once

// After the server's yes: the reward is the player's, or waits in the mail since the bag was full.
void TellOfReward();
