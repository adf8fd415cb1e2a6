#pragma once

#include "core/geometry/great_circle.h"

// One piece of a coast line or outline.
struct CoastSegment {
    bool chainStart = false;  // the first segment of an open line
    bool chainEnd = false;
    ExtendedArc arc;
    float simplifyCost = 0;     // of removing the start point
    Vec3 startCornerDirection;  // out of the corner at the start; unit vectors
    Vec3 endCornerDirection;
    bool startCornerRecomputed = false;  // the first estimate fell on the wrong side
    bool convex = false;                 // starts at a convex corner
    CoastSegment* next = nullptr;

    void Reverse();
};
CoastSegment* NewCoastSegment();
void FreeCoastSegment(CoastSegment* segment);

// Segments that follow one another. It doesn't own them: they come from one pool and move between lists.
struct ArcPolygon {
    int count = 0;
    CoastSegment* head = nullptr;
    ArcPolygon* next = nullptr;
    CoastSegment* closing = nullptr;  // the last segment when the polygon is closed

    void UpdateClosure();
    void ComputeCorners();
    // Marks the segments that start at a convex corner; gives how many there are. Land outlines turn the other way.
    int MarkConvexCorners(bool mode, bool landLayer);
    // Drops the cheapest corner points while they cost less than the limit and more than four segments remain.
    void Simplify(float limit);
    float SignedArea() const;  // over latitude and longitude; -1 when open, 0 below three segments
    void Reverse();
};
