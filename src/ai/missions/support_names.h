#pragma once

class Parser;

// Lets a definition file write the support and nuclear types by name.
void RegisterAITypeConstants(Parser& reader);
// Unit types that a strategy uses as invasion support become such, with a warning, if they aren't listed.
void CheckCompositionSupportTypes();
