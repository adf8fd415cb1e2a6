// Technologies as round nodes.
#include "hud/economy/technology_nodes.h"

#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "graph/sprite.h"
#include "hud/economy/research_layout.h"
#include "hud/hud_drawing.h"
#include "players/economy/economy.h"
#include "rules/technologies/research.h"
#include "session/game_speed_table.h"
#include "state/technology.h"
#include "state/world_state.h"

using namespace hudkit;

namespace {

constexpr int EmptyText = 2059, NodeUnavailableText = 2447, NodeAvailableInText = 2851;
// The icon is cut a little inside the node's edge.
constexpr float IconRadius = 0.95f;  // of the node's

Box GetImageBox(const TechTreeNode& node) { return Box{node.x, node.y}.Resized(node.imageWidth, node.imageHeight); }

void DrawBackground(const TechTreeNode& node) {
    if (node.big) return Paint(Main2_Research_Button, GetImageBox(node));
    BatchSoftEllipseRing(node.x, node.y, 0, 0.98f * node.radius, 0.98f * node.radius, PaletteBlack,
                         0.03f * node.radius);
}

void DrawNodeIcon(const TechTreeNode& node) {
    const Box box = GetImageBox(node);
    if (node.image) DrawLazyImageQuad(node.image, box.x, box.y, 0, box.width, box.height);
}

// Darkens the part still to be researched. At a quarter done, angle is Pi / 2, so the sector
// starts at 0 and covers the other 1.5 Pi. Technologies without points are left out, as the
// progress is divided by them.
void DrawProgressArc(const TechTreeNode& node, bool large) {
    if (!node.unresearched || node.technology->points <= 0) return;
    const float angle = 2 * Pi * GetProgress(*node.technology, LocalPlayer) / node.technology->points;
    const float radius = (large ? 0.9f : 0.98f) * node.radius, soft = (large ? 0.1f : 0.03f) * node.radius;
    BatchEllipseSector(node.x, node.y, 0, radius, radius, angle - Pi / 2, 2 * Pi - angle,
                       {0, 0, 0, large ? 0.5f : 0.75f}, soft, soft);
}

void DrawLabel(const TechTreeNode& node) {
    const std::string text = node.technology ? node.technology->localizedName : GetUIString(EmptyText);
    // The text is fitted to the node between font sizes 7 and 2, and may still wrap below.
    const int size = FindFontSizeForWidth(text, (node.technology ? 1.6f : 1.8f) * node.radius, 7, 2);
    const float width = 1.75f * node.radius;
    if (!node.technology)
        WriteCentred(GetImageBox(node), text, size, PaletteWhite);
    else
        WriteWrapped(node.x - width / 2, node.y - LineHeight(2) - WrappedHeight(width, text, size), width, text, size,
                     PaletteWhite, Centre);
}

// The first reason that applies is shown: not available at all, available later, or else the time
// that the full cost would take, whatever has been done already.
void DrawTimeLeft(const TechTreeNode& node) {
    const Technology& technology = *node.technology;
    auto show = [&](const std::string& text, int size, const Color& color) {
        // Without a label the text stands alone in the middle, and its box is a little wider than
        // the text so that it stays on one line.
        const float width = node.labelShown ? 1.5f * node.radius : TextWidth(text, size) + 1;
        WriteWrapped(node.x - width / 2, node.y + (node.labelShown ? LineHeight(2) : -LineHeight(size) / 2), width,
                     text, size, color, Centre);
    };
    const int size = node.big ? 5 : 2;
    if (technology.banned[0] || IsHiddenFrom(technology, LocalPlayer))
        return show(GetUIString(NodeUnavailableText), size, PaletteWarning);
    // Small nodes skip this question and go on to the research time.
    if (const int64_t wait = node.big ? MaxTicksUntilAvailable(technology) : 0; wait > 0)
        return show(FormatText(GetUIString(NodeAvailableInText), FormatWait(wait, true)), node.labelShown ? 2 : 0,
                    PaletteWarning);
    show(FormatWait(EstimateTicksForPoints(LocalPlayer, SciencePoints, 100 * technology.totalCost), true), size,
         PaletteWhite);
}

// The arc comes first, so that it doesn't darken the texts.
void DrawProgress(const TechTreeNode& node) {
    DrawProgressArc(node, node.big);
    if (node.unresearched) DrawTimeLeft(node);
    if (node.labelShown) DrawLabel(node);
}

void DrawStateFrame(const TechTreeNode& node) {
    if (node.big) return;
    // The added flags pick the next picture, so the two frames of each colour must have
    // consecutive numbers. Researched goes before highlighted, and highlighted before queued: a
    // queued node under the mouse shows the blue frame. A node without a technology can't be
    // green.
    const int frame = node.technology && !node.unresearched ? CES_Tech_Frame_Green + node.pointerInside
                      : node.highlighted                    ? CES_Tech_Frame_Blue + node.pointerInside
                                                            : CES_Tech_Frame_Gray + node.queued;
    Paint(frame, GetImageBox(node));
}

}  // namespace

// Enters itself in its technology, so the node must stay at its address while it is in use. If a
// technology gets several nodes, the last one made is entered. Whether the mouse is inside is
// settled here, once.
TechTreeNode::TechTreeNode(Technology* shown, float callersValue, float centreX, float centreY, float nodeRadius,
                           float nodeMargin, TechTreeNode* nextNode)
    : x(centreX),
      y(centreY),
      radius(nodeRadius),
      margin(nodeMargin),
      technology(shown),
      extra(callersValue),
      next(nextNode) {
    imageWidth = imageHeight = 2 * radius;
    highlighted = pointerInside = IsMouseWithin(radius, x, y);
    // Nodes without a technology end here; the rest of the constructor needs one.
    if (!technology) return;
    technology->treeNode = this;
    image = technology->image;
    // The width stays at the diameter and the height follows the picture: 200 wide with an aspect
    // of 2 gives 100.
    if (const AtlasSprite picture{image}; image) imageHeight /= GetSpriteAspect(&picture);
    unresearched = !IsTechnologyResearched(*technology, LocalPlayer);
    // The first two tests guard the access to the player: there may be no world, or no local
    // player.
    queued = displayWorld && LocalPlayer >= 0 &&
             std::ranges::count(displayWorld->players[LocalPlayer].CurrentResearch, technology) > 0;
}

TechTreeNode::~TechTreeNode() {
    // A later node may have taken the entry, and that one must stay.
    if (technology && technology->treeNode == this) technology->treeNode = nullptr;
}

// Draws in passes over the linked list, so that the icons of all nodes lie above all backgrounds,
// and the frames above everything. Texts with progress give times and the labels of nodes that
// show one; texts alone label all nodes; progress alone gives just the arcs.
void DrawTechnologyTreeNodes(TechTreeNode* first, bool drawTexts, bool drawProgress) {
    auto forEach = [first](auto draw) {
        for (const TechTreeNode* node = first; node; node = node->next) draw(*node);
        // Sprites are collected, so each pass must be sent off before the next begins. For the
        // icons this happens while the cutter shader is still active; later they would be drawn
        // without it.
        FlushSpriteBatch();
    };
    forEach(DrawBackground);
    {
        ShaderScope round(ShaderSet.cutter);
        SetShaderUniform("border_squared", IconRadius * IconRadius);
        forEach(DrawNodeIcon);
    }
    if (drawTexts) {
        forEach(drawProgress ? DrawProgress : DrawLabel);
        // Texts have layers of their own, which must be out before the frames are drawn.
        FlushAllTextLayers();
    } else if (drawProgress) {
        forEach([](const TechTreeNode& node) { DrawProgressArc(node, false); });
    }
    forEach(DrawStateFrame);
}
