/*
 * Declares the readers and writers of alliances and agreements, as text and as bits; a reader
 * replaces what its target held.
 */
#pragma once

class BitStream;
class FileStruct;
class Parser;
struct Agreements;
struct Alliance;

// How files and messages hold alliances and agreements.

// Behind the word Alliance.
void ReadAlliance(Alliance& alliance, Parser& reader);
// Writes the word Alliance itself, which ReadAlliance expects to be consumed already.
void WriteAlliance(const Alliance& alliance, FileStruct& file);
void ReadAllianceStream(Alliance& alliance, BitStream& stream);
void WriteAllianceStream(const Alliance& alliance, BitStream& stream);
void ReadAgreements(Agreements& agreements, Parser& reader);
void WriteAgreements(const Agreements& agreements, FileStruct& file);
void ReadAgreementsStream(Agreements& agreements, BitStream& stream);
void WriteAgreementsStream(const Agreements& agreements, BitStream& stream);
