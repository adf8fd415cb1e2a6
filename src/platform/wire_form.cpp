/*
 * Runs a record's one exchange function over a bit stream, as writer or as reader, so both
 * directions keep the same field order.
 */
#include "platform/wire_form.h"

#include "core/memory/bit_stream.h"

std::string WriteWireForm(void* record, void (*exchange)(BitExchange&, void*)) {
    BitStream stream;
    BitExchange form = BitExchange::Writer(stream);
    exchange(form, record);
    return {reinterpret_cast<const char*>(stream.Data()), stream.ByteCount()};
}

bool ReadWireForm(std::string_view bytes, void* record, void (*exchange)(BitExchange&, void*)) {
    BitStream stream(bytes.data(), bytes.size());
    BitExchange form = BitExchange::Reader(stream);
    exchange(form, record);
    constexpr size_t BitsOfAByte = 8;  // the last one may be filled up
    // 13 bits read from 2 bytes leave 3, which passes; 8 or more left over mean data behind the
    // record.
    return !form.Failed() && stream.BitsLeft() < BitsOfAByte;
}
