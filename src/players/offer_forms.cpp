/*
 * Converts offers to and from bits and keyword text. ExchangeOffer and ExchangeOffers serve both
 * directions with one sequence of fields, while the text has a separate Write and Read whose order
 * must agree. Loading the whole set, from either form, clears the present offers and appends only
 * those whose two sides are valid players. Only open offers are stored as part of the set, and the
 * disabled item types follow them.
 */
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "players/offers.h"
#include "state/player.h"
#include "state/snapshot_version.h"

// How messages and saves hold offers.

namespace {

// Two requests give the line "Requests 2" and then two indented "Request" lines; ReadItems depends
// on that count.
void WriteItems(FileStruct& file, const char* list, const char* item, const OfferItemList& items) {
    file.Printf("%s %d\n", list, static_cast<int>(items.size()));
    for (const OfferItem& entry : items) file.Printf("  %s %d %d\n", item, entry.type, entry.value);
}

// Appends without clearing, so the list should be empty on entry, as it is for the fresh offer in
// ReadOffersSection.
void ReadItems(Parser& reader, const char* list, const char* item, OfferItemList& items) {
    reader.ExpectKeyword(list);
    for (int64_t count = reader.ReadInt(); count > 0; count--) {
        // If fewer items follow than the count promised, reading stops at the first missing
        // keyword and keeps what it has.
        if (!reader.ExpectKeyword(item)) return;
        OfferItem entry;
        entry.type = static_cast<int32_t>(reader.ReadInt());
        entry.value = static_cast<int32_t>(reader.ReadInt());
        items.push_back(entry);
    }
}

// Flags and optional values get a line only when set. Read tests for the keywords in this same
// order, so a new line must go in the same place in both.
void Write(const DiplomaticOffer& offer, FileStruct& file) {
    file.Printf("GlobalOfferID %d\n", offer.GlobalOfferID);
    file.Printf("OfferingSide %d\n", offer.OfferingSide);
    file.Printf("ReceivingSide %d\n", offer.ReceivingSide);
    if (offer.RequiresConfirmationFromAllies) file.Printf("RequiresConfirmationFromAllies\n");
    if (offer.AllowsAttackIfRejected != DiplomaticOffer::NoAttackIfRejected)
        file.Printf("AllowsAttackIfRejected %d\n", offer.AllowsAttackIfRejected);
    if (offer.StartWarIfRejected) file.Printf("StartWarIfRejected\n");
    if (offer.ForcedAccept) file.Printf("ForcedAccept\n");
    // A tick of -1 stands for no timeout, here and in ExchangeOffer.
    if (offer.TimeoutTick != -1) file.Printf("TimeoutTick %lld\n", static_cast<long long>(offer.TimeoutTick));
    if (offer.IsCounterOffer) file.Printf("IsCounterOffer\n");
    WriteItems(file, "Requests", "Request", offer.Requests);
    WriteItems(file, "Offers", "Offer", offer.Offers);
}

void Read(DiplomaticOffer& offer, Parser& reader) {
    auto readInt = [&](const char* keyword) {
        reader.ExpectKeyword(keyword);
        return static_cast<int32_t>(reader.ReadInt());
    };
    offer.GlobalOfferID = readInt("GlobalOfferID");
    offer.OfferingSide = readInt("OfferingSide");
    offer.ReceivingSide = readInt("ReceivingSide");
    offer.RequiresConfirmationFromAllies = reader.MatchKeyword("RequiresConfirmationFromAllies");
    if (reader.MatchKeyword("AllowsAttackIfRejected"))
        offer.AllowsAttackIfRejected = static_cast<int32_t>(reader.ReadInt());
    offer.StartWarIfRejected = reader.MatchKeyword("StartWarIfRejected");
    offer.ForcedAccept = reader.MatchKeyword("ForcedAccept");
    if (reader.MatchKeyword("TimeoutTick")) offer.TimeoutTick = reader.ReadInt();
    offer.IsCounterOffer = reader.MatchKeyword("IsCounterOffer");
    ReadItems(reader, "Requests", "Request", offer.Requests);
    ReadItems(reader, "Offers", "Offer", offer.Offers);
}

bool HasValidSides(const DiplomaticOffer& offer) {
    auto isPlayer = [](int player) { return player >= 0 && player < PlayerCount; };
    return isPlayer(offer.OfferingSide) && isPlayer(offer.ReceivingSide);
}

}  // namespace

void ExchangeOffer(BitExchange& form, DiplomaticOffer& offer) {
    auto exchangeItem = [](BitExchange& item, OfferItem& value) {
        item(value.type);
        item(value.value);
    };
    form(offer.GlobalOfferID);
    form(offer.OfferingSide);
    form(offer.ReceivingSide);
    // The bit passes through a local copy that is stored back; when writing, this merely stores
    // the same value again.
    bool needsConfirmation = offer.RequiresConfirmationFromAllies;
    form.Bit(needsConfirmation);
    offer.RequiresConfirmationFromAllies = needsConfirmation;
    form.List(offer.Requests, exchangeItem, 64);
    form.List(offer.Offers, exchangeItem, 64);
    form(offer.Value);
    // A snapshot marked as lacking these fields has no bits for them, so reading must skip the
    // whole block or all later fields would be misread. Writing includes it regardless.
    if (form.Writing() || !AbsentSnapshotFields[SnapshotOfferConsequences]) {
        form(offer.AllowsAttackIfRejected);
        form.Bit(offer.StartWarIfRejected);
        form.Bit(offer.ForcedAccept);
        // When reading, the bit replaces this first value, and a clear bit leaves TimeoutTick as
        // it was.
        bool hasTimeout = offer.TimeoutTick != -1;
        form.Bit(hasTimeout);
        if (hasTimeout) form(offer.TimeoutTick);
    }
    form.Bit(offer.IsCounterOffer);
}

void ExchangeOffers(BitExchange& form) {
    std::vector<DiplomaticOffer> offers;
    // If the next ID is 8, the last one used is 7, and 7 is what the reading side passes to
    // NoteOfferId.
    int32_t lastId = GetNextOfferId() - 1;
    uint16_t disabled = 0;
    if (form.Writing()) {
        for (const OfferRef& offer : GetOffers())
            if (offer->State == OfferOpen) offers.push_back(*offer);
        // One bit for each type: with types 0 and 3 disabled the mask is 1 + 8 = 9, and 9 >> 3 & 1
        // gives type 3 back. More than sixteen types would not fit.
        for (int type = 0; type < OfferItemTypes; type++) disabled |= uint16_t(IsOfferTypeDisabled(type) << type);
    }
    constexpr size_t LeastBits = 195;
    form.List(offers, ExchangeOffer, LeastBits);
    form(lastId);
    form(disabled);
    // A failed read leaves before ClearOffers, so the offers already held survive it.
    if (form.Writing() || form.Failed()) return;
    ClearOffers();
    for (const DiplomaticOffer& offer : offers)
        if (HasValidSides(offer)) AppendOffer(std::make_shared<DiplomaticOffer>(offer));
    NoteOfferId(lastId);
    for (int type = 0; type < OfferItemTypes; type++) SetOfferTypeDisabled(type, disabled >> type & 1);
}

// Disabled types come after the offers because ReadOffersSection looks for them in that order.
void WriteOffersSection(FileStruct& file) {
    for (const OfferRef& offer : GetOffers())
        if (offer->State == OfferOpen) Write(*offer, file);  // an answered one would be open again
    for (int type = 0; type < OfferItemTypes; type++)
        if (IsOfferTypeDisabled(type)) file.Printf("OfferTypeDisabled %d\n", type);
}

void ReadOffersSection(Parser& reader) {
    ClearOffers();
    // Passing false has to leave the keyword unread, as Read expects it again as its first line.
    while (reader.MatchKeyword("GlobalOfferID", false)) {
        auto offer = std::make_shared<DiplomaticOffer>();
        Read(*offer, reader);
        // An offer with an invalid side is still read to its end, which leaves the reader at the
        // start of the next one.
        if (HasValidSides(*offer)) AppendOffer(offer);
    }
    while (reader.MatchKeyword("OfferTypeDisabled")) SetOfferTypeDisabled(static_cast<int>(reader.ReadInt()), true);
}
