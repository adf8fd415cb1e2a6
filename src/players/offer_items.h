#pragma once

struct DiplomaticOffer;

// Carries out an accepted offer in the head world, which tells everybody.
void ApplyOffer(const DiplomaticOffer& offer);
