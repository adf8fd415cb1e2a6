/*
 * Fills the table of film links from the current language's file. Each entry is read whole before
 * it is judged, so a refused one doesn't put the parser out of step.
 */
#include "ui/video_links.h"

#include "core/files/settings.h"
#include "core/log.h"
#include "core/text/parser.h"

std::string VideoLinks[VideoLinkCount];

// A language may come from anywhere: its links must not start programs.
static bool IsWebAddress(const std::string& link) {
    return link.starts_with("http://") || link.starts_with("https://");
}

void LoadVideoLinks() {
    constexpr const char* Names[VideoLinkCount] = {"MainMenu", "Link1", "Link2", "Link3", "Link4",
                                                   "Link5",    "Link6", "Link7", "Link8", "Link9"};
    Parser parser;
    if (!parser.OpenFile(("Lang/" + Locale.Get() + "/videolinks.txt").c_str())) return;
    // Cleared only once the file is open: slots that this language doesn't list must not keep the
    // last language's links.
    for (std::string& link : VideoLinks) link.clear();
    // Lets ReadInt take a slot's name as well as its number.
    for (int slot = 0; slot < VideoLinkCount; slot++) parser.AddConstant(Names[slot], slot);
    while (!parser.AtEnd() && !parser.MatchKeyword("END")) {
        int64_t slot = parser.ReadInt();
        std::string link = parser.ReadString();
        parser.RecodeText(link);
        // Checked while still 64 bits wide, so a huge number can't wrap into a valid slot.
        if (slot < 0 || slot >= VideoLinkCount) {
            ReportParseError(parser, "Unexpected ident found: %d\n", int(slot));
        } else if (link.empty() || IsWebAddress(link)) {
            VideoLinks[slot] = link;
        } else {
            LogWarning("%s: \"%s\" is no web address.\n", parser.FileName().c_str(), link.c_str());
        }
    }
}
