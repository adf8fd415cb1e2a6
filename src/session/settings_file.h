#pragma once

#include <memory>

#include "core/text/definition_format.h"

// Reads keys with their values in any order, and the files that USE names, up to the first word that is neither.
template <class Record>
void ReadSettingsKeys(Parser& reader, const DefinitionFormat<Record>& format, Record& record) {
    for (;;) {
        if (std::unique_ptr<Parser> used = reader.ReadUseDirective())
            ReadSettingsKeys(*used, format, record);
        else if (!format.ReadOne(reader, record))
            return;
    }
}
