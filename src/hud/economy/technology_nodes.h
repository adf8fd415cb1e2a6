#pragma once

#include <cstdint>

struct ALLEGRO_BITMAP;
struct LazyImage;
struct Technology;

// Technologies as round nodes of a drawn tree.
struct TechTreeNode {
    TechTreeNode() = default;
    TechTreeNode(Technology* technology, float extra, float x, float y, float radius, float margin, TechTreeNode* next);
    ~TechTreeNode();  // the technology forgets it
    TechTreeNode(const TechTreeNode&) = delete;
    TechTreeNode& operator=(const TechTreeNode&) = delete;

    float x = 0;  // of the centre
    float y = 0;
    float radius = 0;
    float margin = 0;
    Technology* technology = nullptr;  // null: an empty node
    bool labelShown = true;
    bool unresearched = false;  // by the local player
    float extra = 0;
    TechTreeNode* next = nullptr;
    LazyImage* image = nullptr;
    float imageWidth = 0;
    float imageHeight = 0;
    bool pointerInside = false;
    bool highlighted = false;
    bool queued = false;
    bool callerFlag = true;
    bool big = false;  // the large view of one node
};
void DrawTechnologyTreeNodes(TechTreeNode* first, bool drawTexts, bool drawProgress);
