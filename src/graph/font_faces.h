#pragma once

class GlyphSet;

// What the text queue needs of the loaded faces. Main thread only.

// Letters of any height in whole pixels, cut when first asked for. Valid until the next TrimFonts.
GlyphSet& GetGlyphSet(int face, int pixelHeight);
// Lets go of letters in passing sizes when they have become many. Called while no queued text needs them.
void TrimFonts();

// Forgets queued texts, whose letters are about to go.
void DropQueuedText();
