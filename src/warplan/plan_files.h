#pragma once

class FileStruct;
class Parser;

// The local player's plans in a saved game. The reader returns at once without their section.
void ReadStrategicPlans(Parser& reader);
void WriteStrategicPlans(FileStruct& file, bool withRunState);
void ClearAllPlans();
void ReadReconnectPlans();  // of a player who has come back into a network game
