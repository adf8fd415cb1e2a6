#pragma once

struct ContactSnapshot;
struct Unit;

// What a player is told when a unit or missile of others comes into sight, or is no longer where it was.
void ReportSighting(Unit& target, int player, const ContactSnapshot& snapshot);
// The scripts of a computer player learn of a new contact.
void ReportToScripts(const Unit& target, int player, const Unit* spotter);
