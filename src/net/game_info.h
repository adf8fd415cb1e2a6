#pragma once

class BitStream;

// The session's set-up, sides and peers, as a player who joins gets them.
void WriteGameInfo(BitStream& stream, bool toLobby, bool withPeers);
