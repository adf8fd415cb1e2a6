/*
 * Saves the voting weights of the players, each block headed by the player's quoted id, and on
 * loading finds the player again by that id instead of by index.
 */
#include "ai/diplomacy/computer_votes.h"
#include "ai/map/places.h"
#include "core/files/file.h"
#include "core/text/parser.h"
#include "state/player.h"

void ReadAIVotingEntries(Parser& reader) {
    while (reader.MatchKeyword("AIVoting")) ReadAIVotingWeights(reader, GetPlayerIndexById(reader.ReadString(), true));
}

void WriteAIVotingEntries(FileStruct& file) {
    for (int i = 0; i < PlayerCount; i++) {
        file.Printf("AIVoting \"%s\"\n", PlayerTable[i].Id.c_str());
        WriteAIVotingWeights(file, i);
    }
}
