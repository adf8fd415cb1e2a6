// What is decided by votes: the affairs of the local player's alliance, and treaties among all nations.
#include <algorithm>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "graph/fonts.h"
#include "hud/diplomacy/pages.h"
#include "hud/diplomacy/panel.h"
#include "hud/game_hud.h"
#include "hud/score_panel.h"
#include "net/messages/diplomacy.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"

using namespace hudkit;

namespace {

enum {
    LeaveAllianceText = 3208,
    BannedTechnologiesText = 3240,
};

// What proposes a vote whose subject is picked from a list.
struct Proposal {
    VoteType type;
    // Both are text numbers: the caption of the button that opens the list, and the title of that
    // list.
    int button, listTitle;
};
constexpr Proposal AllianceProposals[] = {
    {VoteAdmitPartner, 3203, 3205}, {VoteMerger, 3204, 3206}, {VoteExpelMember, 3207, 3205}};
constexpr Proposal TreatyProposals[] = {
    {VoteBanMissiles, 3210, 3220},       {VoteReleaseMissiles, 3211, 3221}, {VoteBanTechnology, 3212, 3222},
    {VoteReleaseTechnology, 3213, 3223}, {VoteLengthenPeace, 3214, 3235},   {VoteShortenPeace, 3215, 3236},
    {VoteLengthenNoNukes, 3216, 3235},   {VoteShortenNoNukes, 3217, 3236},
};

constexpr int NameSize = 7;

bool IsBanned(const MissileType& missile) { return missile.ChosenInWorld.reference; }

// What isn't being voted on yet.
std::vector<PickEntry> ListProposals(int type) {
    // Asks the rules for the subjects that the local player may put to a vote, and turns them into
    // rows. The button, the list and its closing all depend on this result, so an empty one hides
    // the proposal altogether.
    std::vector<PickEntry> entries;
    for (const int subject : ListVoteSubjects(type, LocalPlayer)) {
        if (HasOpenVote(type, GetVotingAlliance(type, LocalPlayer), subject)) continue;
        std::string name = NameVoteSubject(type, subject);
        // A treaty goes on among partners, and our troops stop at the other's border until it ends.
        const int64_t treaty =
            type == VoteAdmitPartner ? GetLocalPlayerState().CeaseFire[subject] - displayWorld->tick : 0;
        // CeaseFire holds the tick at which the treaty ends: 1200 at tick 1000 leaves 200. Nothing
        // is added once it has run out, nor for other types of votes, where this is 0.
        if (treaty > 0) name += ". " + FormatText(GetUIString(TreatyText), FormatWait(treaty, true));
        entries.push_back({std::move(name), subject});
    }
    return entries;
}

// ---- Drawing ----

// Gives the y below the last button.
float DrawProposalButtons(std::span<const Proposal> proposals, float x, float y, DiplomacyHover& hover) {
    for (const Proposal& proposal : proposals) {
        // A button without subjects takes no room, so the later ones move up.
        if (ListProposals(proposal.type).empty()) continue;
        if (DrawTextButton(x, y, Sx(480), proposal.button, 0.85f)) hover.proposal = proposal.type;
        y += 0.95f * SkinHeight(Main2_Button_Left);
    }
    return y;
}

void DrawSubjectPicker(std::span<const Proposal> proposals, const Box& page, DiplomacyPanel& panel) {
    // The number may belong to the other page's proposals, or its last subject may have gone since
    // the list was opened. Either way the list closes here instead of being drawn empty.
    const auto proposal = std::ranges::find(proposals, panel.proposal, &Proposal::type);
    const std::vector<PickEntry> subjects = ListProposals(panel.proposal);
    if (proposal == proposals.end() || subjects.empty()) {
        panel.proposal = -1;
        return;
    }
    // Beside the open list only the buttons that open another one take a click.
    panel.hover.vote = 0;
    // These undo what the page has already noted in this frame, so the picker must be drawn after
    // the policies, the leave button and the votes.
    panel.hover.policy = -1;
    panel.hover.leaveAlliance = panel.votes.hovered = false;
    OfferChoice(panel, panel.picker, {page.CentreX() + Sx(128), page.y - Sy(40), Sx(520), Sy(440)}, subjects,
                GetUIString(proposal->listTitle));
    if (!panel.hover.choice) return;
    const int subject = *panel.hover.choice;
    // A subject under the mouse is also shown elsewhere: an alliance by its mark, a technology or
    // a missile's unit type through the hover.
    if (proposal->type == VoteMerger) panel.markedAlliance = subject;
    if (proposal->type == VoteBanTechnology || proposal->type == VoteReleaseTechnology)
        panel.hover.technology = FindTechnologyByUID(uint16_t(subject), false);
    // Only ids above 0 are looked up, as the result is dereferenced at once.
    if ((proposal->type == VoteBanMissiles || proposal->type == VoteReleaseMissiles) && subject > 0)
        panel.hover.unitType = FindMissileTypeById(subject)->CompanionUnitType;
}

// The right two fifths of the page, less a margin. If the page starts at 0 and is 1000 wide, and
// Sx(48) is 48, the box runs from 600 to 952.
Box GetVotesBox(const Box& page) {
    return {page.x + 0.6f * page.width, page.y + Sy(16), 0.4f * page.width - Sx(48), page.height - Sy(32)};
}

void DrawAllianceName(float x, float y, DiplomacyPanel& panel) {
    if (panel.nameEdit) {
        // The field's callbacks draw and measure at this place, so it must be set before the field
        // is redrawn. The early return also keeps the name from being hovered while it is edited.
        panel.nameEdit->place = {x, y};
        panel.nameEdit->drawn = true;
        FinishLayer();
        return RedrawTextField(panel.nameEdit->field);
    }
    const float width = Write(x, y, InCapitals(GetAllianceName(LocalPlayer)), NameSize, PaletteTitle);
    panel.hover.allianceName = Box{x, y, width, LineHeight(NameSize)}.HasMouse();
    if (panel.hover.allianceName) WriteHint(x + width + Sx(24), y + LineHeight(NameSize) / 3, RenameHintText, Left);
}

// Gives the y below it.
float DrawBans(int heading, const std::vector<std::string>& names, float x, float y, float width) {
    // With no names, y comes back unchanged and the next list takes this one's place.
    if (names.empty()) return y;
    std::string text;
    for (const std::string& name : names) text += (text.empty() ? "" : ", ") + name;
    Write(x, y, GetUIString(heading), 3, PaletteTitle);
    y += 1.25f * LineHeight(3);
    return y + WriteWrapped(x, y, width, text, 2) + Sy(32);
}

bool IsListed(const DiplomaticVote& vote, VoteChoice choice) {
    // Without a local player nothing is listed. The page lists keep closed votes, while the
    // unanswered ones drop them.
    if (LocalPlayer < 0 || !vote.Concerns(LocalPlayer)) return false;
    return choice == UnansweredVotes ? vote.Awaits(LocalPlayer) && !vote.closed
                                     : IsAllianceVote(vote.type) == (choice == AllianceVotes);
}

}  // namespace

// Draws each vote twice: first below the screen, only to learn its height, then in place over a
// frame of that height. The frame has to be drawn before the text it lies behind, so the height is
// needed first.
void DrawVoteList(const Box& box, VoteChoice choice, DiplomacyPanel& panel) {
    std::vector<VoteRef> votes = GetVotes();
    std::erase_if(votes, [&](const VoteRef& vote) { return !IsListed(*vote, choice); });
    if (votes.empty()) return;
    const bool scrolls = choice != UnansweredVotes;
    // Scrolling moves the starting point up; everything below is placed relative to it.
    const float margin = SkinHeight(Blue_Win_Back_Top_Left), top = box.y - (scrolls ? panel.votes.offset : 0);
    const Box view = scrolls ? box.Resized(box.width + 2 * margin, box.height + 2 * margin) : WholeScreen();
    if (scrolls) {
        panel.votes.Begin({view.Right(), box.y, Sx(26), box.height});
        panel.votes.hovered = view.Resized(view.width + Sx(64), view.height).HasMouse();
    }
    float y = top;
    {
        ClipScope clip(view);
        for (const VoteRef& vote : votes) {
            int answer = 0;
            const float height = Draw(*vote, box.x, 2 * ScreenHeight(), box.width, answer);  // out of sight
            // Without a scroll bar, those that don't fit wait for the others to be answered.
            if (!scrolls && y > top && y + height > box.Bottom()) break;
            // The first vote always gets here, even if it is taller than the box; otherwise an
            // unscrolled list could stay blank.
            DrawInsetFrame(box.x, y, box.width, height);
            Draw(*vote, box.x, y, box.width, answer);
            // The sign carries the answer: for vote 12, yes gives 12 and no gives -12. The mouse
            // must be within the view, or buttons scrolled out of it could still be hit.
            if (answer != 0 && view.HasMouse()) panel.hover.vote = answer * vote->id;
            y += height + 2.5f * margin;
        }
    }
    if (!scrolls) return;
    // The content's height doesn't depend on the offset, since top is already shifted by it: from
    // 50 to 230 is 180, wherever the list stands.
    panel.votes.End(y - top);
    panel.votes.DrawBar();
}

// Draws the name, the policies, the proposals and the votes, noting in the hover what the mouse is
// over. The open picker comes last because it overrides some of that.
void DrawAlliancePage(const Box& page, DiplomacyPanel& panel) {
    const float x = page.x + Sx(32), top = page.y + 1.4f * LineHeight(NameSize), buttonsX = page.x + 0.3f * page.width;
    DrawAllianceName(x, page.y, panel);
    float y = top;
    for (int policy = 0; policy < AlliancePolicies; policy++) {
        const bool agreedOn = AllianceHasPolicy(LocalPlayer, policy);
        // A policy in force can only be voted out, another only in. Those that can't be put to a
        // vote are skipped without a gap, so the hover keeps the policy's number and not its row.
        if (!CanBePutToVote(agreedOn ? VoteRemovePolicy : VoteAddPolicy, policy, LocalPlayer)) continue;
        if (DrawCheckBox(x, y, agreedOn, FirstPolicyText + policy, 2)) panel.hover.policy = policy;
        y += 1.15f * SkinHeight(Info_CheckBoxFrame);
    }
    y = DrawProposalButtons(AllianceProposals, buttonsX, top, panel.hover);
    // Leaving is offered only if the mask of permanent allies holds nobody besides the local
    // player.
    if (!(GetPermanentAllyMask(LocalPlayer) - PlayerSet(LocalPlayer)))
        panel.hover.leaveAlliance = DrawTextButton(buttonsX, y, Sx(480), LeaveAllianceText, 0.85f);
    DrawVoteList(GetVotesBox(page), AllianceVotes, panel);
    if (panel.proposal >= 0) DrawSubjectPicker(AllianceProposals, page, panel);
}

void DrawVotePage(const Box& page, DiplomacyPanel& panel) {
    DrawProposalButtons(TreatyProposals, page.x + Sx(32), page.y, panel.hover);
    std::vector<std::string> weapons, technologies;
    for (const MissileType* missile : MissileTypes())
        if (IsBanned(*missile)) weapons.push_back(NameOf(*missile));
    for (const Technology* technology : CurrentMap->BannedTechnologies)
        technologies.push_back(technology->localizedName);
    const float x = page.x + Sx(560), width = GetVotesBox(page).x - Sx(64) - x;
    // The inner call runs first: it draws the weapons and gives the y at which the technologies
    // start.
    DrawBans(BannedTechnologiesText, technologies, x, DrawBans(BannedWeaponsText, weapons, x, page.y, width), width);
    DrawVoteList(GetVotesBox(page), GlobalVotes, panel);
    if (panel.proposal >= 0) DrawSubjectPicker(TreatyProposals, page, panel);
}

// Acts on what the last drawing left in the hover. An open list comes first, so a click on one of
// its rows can't also set off a button behind it. Answers to votes and the alliance's name are not
// handled here.
void HandleProposalClick(DiplomacyPanel& panel) {
    const DiplomacyHover& hover = panel.hover;
    auto propose = [](int type, int subject) {
        StartLocalVote(type, GetVotingAlliance(type, LocalPlayer), subject, {});
    };
    if (hover.choice || hover.closeChoice) {
        // The list closes on a choice as well as on closing; the type is kept, as the proposal
        // still needs it.
        const int type = std::exchange(panel.proposal, -1);
        if (hover.choice) propose(type, *hover.choice);
    } else if (hover.proposal >= 0) {
        panel.proposal = hover.proposal;
        // A fresh picker, so that nothing from the list opened before carries over.
        panel.picker = {};
    } else if (hover.policy >= 0) {
        propose(AllianceHasPolicy(LocalPlayer, hover.policy) ? VoteRemovePolicy : VoteAddPolicy, hover.policy);
    } else if (hover.leaveAlliance) {
        ChangeRelation(LocalPlayer, -1, RelationPeace, 0);
    } else {
        // Nothing was hit, so no sound is played either.
        return;
    }
    Play(SwitchSound);
}

void BeginAllianceNameEdit(DiplomacyPanel& panel) {
    // The callbacks below hold a reference to this object, which stays at its address on the heap
    // until nameEdit is reset or replaced. The field must not outlive it.
    panel.nameEdit = std::make_unique<AllianceNameEdit>();
    AllianceNameEdit& edit = *panel.nameEdit;
    // The buffer is filled before the field is set up on it, so that editing starts from the
    // present name.
    CopyStringBounded(edit.text, GetAllianceName(LocalPlayer));
    InitTextField(
        edit.field, edit.text, sizeof edit.text,
        [&edit](const char* text, const char* before, const char* after) {
            SetDrawColor(PaletteTitle);
            DrawTextFieldContent(text, before, after, edit.place.x, edit.place.y, NameSize);
        },
        [&edit](const char* text, int caret) {
            FontFaceScope face(FontCondensed);
            return GetTextFieldClickIndex(text, caret, NameSize, edit.place.x, edit.place.y);
        });
}
