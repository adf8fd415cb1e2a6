/*
 * Builds the list of starter models out of simple solids. A model's function adds the hull as the
 * first piece and chains shapes onto it; what has to move by itself becomes a further piece with a
 * pivot. The text in parts names such pieces in quotes, so those names must match the ones given
 * to Add. Parents are given as indices, so the order of the Add calls matters. References to
 * pieces stay good while more are added, since a deque holds them.
 */
#include "workshop.h"

namespace {

// Indices by order of Add: the hull must be added first, and a piece that carries another one
// second.
constexpr int OnHull = 0, OnSecond = 1;  // pieces that others sit on

// ---- On land ----

Piece& AddTrackedHull(Model& model) {
    // Ribs go from the rear to the front: place, half width, bottom and top. The hull hangs at
    // least 0.5 above the ground, between its tracks.
    Piece& hull =
        model.Add("hull").Body(Plain, {{-4, 1.7f, 0.7f, 1.7f}, {2.6f, 1.7f, 0.5f, 1.9f}, {4.1f, 1.7f, 0.9f, 1.2f}});
    // A track reaches 0.5 to both sides of its x, so from 1.5 to 2.5, and overlaps the hull, which
    // ends at 1.7. It touches the ground between -3.4 and 3.3.
    for (float x : {-2.0f, 2.0f})
        hull.Body(Dark,
                  {{-4.3f, 0.5f, 0.6f, 1.3f}, {-3.4f, 0.5f, 0, 1.4f}, {3.3f, 0.5f, 0, 1.4f}, {4.3f, 0.5f, 0.7f, 1.2f}},
                  x);
    return hull.Box(Dull, {-1.2f, 1.7f, -3.8f}, {1.2f, 1.9f, -2.6f});
}

Piece& AddWheels(Piece& hull, std::initializer_list<float> axles) {
    // One block across the whole width stands for both wheels of an axle. It touches the ground
    // from z - 0.3 to z + 0.3 and has eight corners when seen from the side.
    for (float z : axles)
        hull.Body(Dark, {{z - 0.7f, 1.8f, 0.4f, 1},
                         {z - 0.3f, 1.8f, 0, 1.3f},
                         {z + 0.3f, 1.8f, 0, 1.3f},
                         {z + 0.7f, 1.8f, 0.4f, 1}});
    return hull;
}

Piece& AddLorry(Model& model) {
    Piece& lorry = model.Add("hull").Box(Dull, {-1.5f, 0.8f, -5}, {1.5f, 1.5f, 3});
    lorry.Body(Bright, {{2.8f, 1.5f, 0.8f, 3, 0.85f}, {4.4f, 1.5f, 0.8f, 3, 0.85f}, {5, 1.5f, 0.8f, 1.9f}});
    // Lies just above the slope of the cab: at z = 4.95 the slope is about 1.99 high, and this
    // 2.05.
    lorry.Body(Dark, {{4.42f, 1.15f, 2.1f, 3}, {4.95f, 1.25f, 2, 2.05f}});
    // Gives the hull, so that callers can chain a load onto the bed, whose top is at 1.5.
    return AddWheels(lorry, {-3.9f, -2.2f, 1.2f, 3.7f});
}

std::vector<Vec2> Rocket(float tail, float nose, float radius) {
    // The tip is three radii long: Rocket(-2.6, 3.4, 0.4) is straight up to 2.2 and ends at 3.4.
    // The whole must be longer than its tip, or the profile would run backwards.
    return {{tail, radius}, {nose - 3 * radius, radius}, {nose, 0}};
}

Model Gun(const std::string& name, float turretZ, float turretHeight, float barrelLength) {
    Model model{name, "HEAD \"turret\"\nBARREL \"gun\" Axis x\n"};
    // The turret sits at 1.9. The Tank's is 1.1 high, so its top is at 3 and its gun at 2.45,
    // halfway up.
    const float top = 1.9f + turretHeight, axis = 1.9f + turretHeight / 2;
    AddTrackedHull(model);
    model.Add("turret", OnHull, {0, 1.9f, turretZ})
        .Body(Bright, {{turretZ - 2, 1.2f, 2.1f, top, 0.85f},
                       {turretZ + 0.6f, 1.55f, 1.9f, top, 0.75f},
                       {turretZ + 1.8f, 0.8f, 2, top - 0.3f}})
        .Tower(Dull, 0.5f, turretZ - 0.5f, {{top, 0.45f}, {top + 0.25f, 0.4f}});
    // The pivot is the rear end of the tube, where the gun tilts. The length counts from the
    // turret's pivot: the Tank's gun goes from 1.7 to 6.2.
    model.Add("gun", OnSecond, {0, axis, turretZ + 1.5f})
        .Tube(Bright, 0, axis, {{turretZ + 1.5f, 0.3f}, {turretZ + barrelLength, 0.2f}});
    return model;
}

// Its small gun is fixed.
Model TroopCarrier() {
    Model model{"TroopCarrier"};
    AddWheels(model.Add("hull"), {-3, -1.3f, 0.9f, 2.6f})
        .Body(Plain, {{-4.2f, 1.6f, 0.9f, 2.5f, 0.8f}, {2, 1.6f, 0.7f, 2.5f, 0.8f}, {4.4f, 1.3f, 1.1f, 1.5f}})
        .Box(Dull, {-0.9f, 2.5f, -3.8f}, {0.9f, 2.65f, -1.6f})
        .Tower(Bright, 0, 0.5f, {{2.5f, 1}, {3.3f, 0.7f}})
        .Tube(Bright, 0, 3, {{1, 0.16f}, {3.6f, 0.12f}});
    return model;
}

// Open, with a gun for whoever stands behind the driver.
Model Jeep() {
    Model model{"Jeep"};
    AddWheels(model.Add("hull"), {-2.4f, 2.3f})
        .Body(Plain, {{-3.9f, 1.4f, 0.8f, 2.1f}, {3.6f, 1.4f, 0.7f, 2, 0.9f}, {4.1f, 1.2f, 0.8f, 1.5f}})
        .Box(Dark, {-1.1f, 2.1f, -2.9f}, {1.1f, 2.2f, 0.4f})
        .Body(Bright, {{0.8f, 1.3f, 2, 3.2f, 0.9f}, {1.1f, 1.3f, 2, 3.1f, 0.9f}})
        .Tower(Dull, 0, -1.4f, {{2.1f, 0.25f}, {3.5f, 0.2f}})
        .Tube(Bright, 0, 3.6f, {{-2.3f, 0.25f}, {-0.6f, 0.25f}, {1.8f, 0.12f}});
    return model;
}

Model AirDefence() {
    Model model{"AirDefence", "HEAD \"rack\"\n"};
    AddTrackedHull(model);
    // The pivot is in the middle of the turntable, so the rack turns in place.
    Piece& rack = model.Add("rack", OnHull, {0, 1.9f, 0}).Tower(Dull, 0, 0, {{1.9f, 1.3f}, {2.9f, 1}});
    for (float x : {-1.2f, 0.0f, 1.2f}) rack.Tube(Bright, x, 3.3f, Rocket(-2.6f, 3.4f, 0.4f));
    return model;
}

Model MissileLorry() {
    Model model{"MissileLorry", "MISSILE \"missile\" Axis z LaunchLength 1.5\nLaunchPoint \"start\"\n"};
    AddLorry(model);
    // Being the second piece, the ramp carries the missile and its start, which rise with it by 70
    // degrees about the pivot near its rear end.
    model.Add("ramp", OnHull, {0, 1.7f, -4.6f}).Box(Plain, {-0.9f, 1.5f, -4.8f}, {0.9f, 1.9f, 1.2f}).raisesBy = 70;
    model.Add("missile", OnSecond, {0, 2.5f, 0}).Tube(Bright, 0, 2.5f, Rocket(-4.7f, 2.7f, 0.65f));
    model.Add("start", OnSecond).Mark(0, 2.5f, -1.2f, -0.8f, 0.2f);
    return model;
}

void AddAntenna(Model& model, float z, float y, float half) {
    // Replaces the text, so a caller that has other parts must add them afterwards.
    model.parts = "ELEMENT \"antenna\" Axis y Speed 3\n";
    // The panel grows with its half width, and leans: for half = 2.4 and y = 2.8 its rear edge
    // goes from 4.8 to 6.2, its front edge from 3.6 to 3.9.
    model.Add("antenna", OnHull, {0, y, z})
        .Tower(Dull, 0, z, {{y, 0.4f}, {y + 1, 0.3f}})
        .Body(Bright, {{z - 0.5f, half, y + 2, y + 1 + half}, {z + 0.5f, half, y + 0.8f, y + 1.1f}});
}

Model RadarLorry() {
    Model model{"RadarLorry"};
    AddLorry(model).Box(Plain, {-1.4f, 1.5f, -4.8f}, {1.4f, 2.8f, 2.4f});
    AddAntenna(model, -1.5f, 2.8f, 2.4f);
    return model;
}

// Its mast stands still and sends in all directions.
Model JammerLorry() {
    Model model{"JammerLorry"};
    // The mast and its two crossed bars belong to the hull piece, so nothing here turns. Both bars
    // have their middle at the mast, z = -1.5.
    AddLorry(model)
        .Box(Plain, {-1.4f, 1.5f, -4.8f}, {1.4f, 2.8f, 2.4f})
        .Tower(Dull, 0, -1.5f, {{2.8f, 0.4f}, {6.6f, 0.2f}})
        .Box(Bright, {-2.6f, 4.4f, -1.65f}, {2.6f, 4.7f, -1.35f})
        .Box(Bright, {-0.15f, 5.2f, -3.5f}, {0.15f, 5.5f, 0.5f})
        .Tower(Bright, 0, -1.5f, {{6.4f, 0.3f}, {6.9f, 0.9f}, {7.4f, 0.9f}, {7.9f, 0.3f}});
    return model;
}

Model SupplyLorry() {
    Model model{"SupplyLorry"};
    AddLorry(model).Body(Plain, {{-5, 1.55f, 1.5f, 3.6f, 0.75f}, {2.5f, 1.55f, 1.5f, 3.6f, 0.75f}});
    return model;
}

Model RadarStation() {
    Model model{"RadarStation"};
    model.Add("hull")
        .Box(Dull, {-4, 0, -4}, {4, 0.3f, 4})
        .Tower(Plain, 0, 0, {{0.3f, 1.8f}, {2.6f, 1.1f}})
        .Box(Plain, {1.8f, 0.3f, -3.5f}, {3.5f, 1.5f, -1})
        .Tower(Bright, -2.6f, 2.6f, {{0.3f, 0.9f}, {1.1f, 1.1f}, {1.8f, 0.8f}, {2.15f, 0}});
    // Sits on the tower's top, at 2.6, and reaches up to 2.6 + 1 + 3 = 6.6.
    AddAntenna(model, 0, 2.6f, 3);
    return model;
}

// ---- At sea ----

Piece& AddShipHull(Model& model, float beam) {
    // The beam scales widths alone. Tapers above 1 make the deck wider than the bottom: a beam of
    // 2 gives 1.5 below and about 2 above amidships. The last rib has no width, which closes the
    // bow to an edge.
    return model.Add("hull").Body(Plain, {{-10, 0.6f * beam, -0.3f, 0.9f, 1.25f},
                                          {-6, 0.75f * beam, -0.5f, 0.9f, 1.33f},
                                          {3, 0.75f * beam, -0.5f, 1, 1.33f},
                                          {7, 0.4f * beam, -0.5f, 1.2f, 1.6f},
                                          {10.5f, 0, 1.1f, 1.4f}});
}

Model Warship(const std::string& name, int funnels, float beam) {
    Model model{name, "HEAD \"turret\"\nELEMENT \"radar\" Axis y Speed 4\n"};
    Piece& hull = AddShipHull(model, beam);
    hull.Body(Bright, {{0, 1.3f, 1, 3, 0.8f}, {3, 1.3f, 1, 3, 0.8f}, {3.8f, 1.1f, 1, 2, 0.8f}})
        .Tower(Dull, 0, 1.2f, {{3, 0.5f}, {5.2f, 0.15f}})
        .Box(Bright, {-1.1f, 0.9f, -6}, {1.1f, 1.8f, 0})
        .Box(Dark, {-1.1f, 0.9f, -9.4f}, {1.1f, 0.96f, -6.6f});
    // Each funnel stands 2.4 behind the one before: -1.8, then -4.2. The box below ends at -6, so
    // a third, at -6.6, would stand beyond it.
    for (int i = 0; i < funnels; i++) hull.Tower(Dull, 0, -1.8f - 2.4f * float(i), {{1.8f, 0.8f}, {3.2f, 0.55f}});
    model.Add("turret", OnHull, {0, 1.1f, 5.6f})
        .Tower(Bright, 0, 5.6f, {{1.1f, 0.8f}, {1.9f, 0.55f}})
        .Tube(Dark, 0, 1.6f, {{6, 0.16f}, {8, 0.13f}});
    model.Add("radar", OnHull, {0, 5.2f, 1.2f}).Box(Bright, {-0.9f, 5.1f, 1.1f}, {0.9f, 5.5f, 1.3f});
    return model;
}

// All its sides lean inwards, and nothing stands on them.
Model StealthBoat() {
    Model model{"StealthBoat"};
    model.Add("hull")
        .Body(Plain, {{-8, 2.3f, -0.4f, 1.2f, 0.8f}, {2, 2.3f, -0.4f, 1.2f, 0.8f}, {9.6f, 0.2f, 0.2f, 0.8f, 0.8f}})
        .Body(Bright, {{-5, 1.6f, 1.1f, 1.6f, 0.7f},
                       {-3, 1.7f, 1.1f, 3.5f, 0.35f},
                       {1, 1.6f, 1.1f, 3.5f, 0.35f},
                       {4.4f, 0.9f, 1, 1.4f, 0.7f}})
        .Box(Dark, {-1, 1.2f, -7.5f}, {1, 1.26f, -5.3f});
    return model;
}

// Half of it is under water.
Model SeaMine() {
    Model model{"SeaMine"};
    model.Add("hull")
        .Tower(Plain, 0, 0, {{-1.8f, 0.8f}, {-0.8f, 2.2f}, {0.6f, 2.7f}, {2, 2.2f}, {3, 0.9f}, {3.2f, 0}})
        .Tower(Bright, 0, 0, {{3, 0.3f}, {4.4f, 0.25f}})
        .Box(Bright, {-3.9f, 0.4f, -0.25f}, {3.9f, 0.9f, 0.25f})
        .Box(Bright, {-0.25f, 0.4f, -3.9f}, {0.25f, 0.9f, 3.9f});
    return model;
}

Model Carrier() {
    Model model{"Carrier"};
    // x points to the left, so the deck reaches 3.3 to the left and 2.8 to the right, where the
    // tower stands. The dark strip starts at 1.6, the deck's top.
    AddShipHull(model, 2)
        .Plate(
            Plain, 1.3f, 0.3f,
            {{2.1f, -10}, {3.3f, -1}, {3.1f, 3}, {1.3f, 10.4f}, {-1.3f, 10.4f}, {-2.8f, 3}, {-2.8f, -6}, {-2.1f, -10}})
        .Plate(Dark, 1.6f, 0.05f, {{0.7f, -9.7f}, {2.9f, 2.6f}, {1.2f, 3}, {-1, -9.4f}})
        .Box(Bright, {-2.7f, 1.6f, -3}, {-1.6f, 3.4f, 0.6f})
        .Tower(Dull, -2.1f, -1.2f, {{3.4f, 0.4f}, {5, 0.1f}});
    return model;
}

Model Freighter() {
    Model model{"Freighter"};
    Piece& hull = AddShipHull(model, 2.2f).Box(Bright, {-1.7f, 0.9f, -9}, {1.7f, 3.4f, -6.4f});
    // Boxes 3 long every 3.6, so 0.6 stays free between them.
    for (float z : {-5.6f, -2.0f, 1.6f}) hull.Box(Dull, {-1.5f, 0.9f, z}, {1.5f, 1.8f, z + 3});
    return model;
}

Model Submarine(const std::string& name, float sail) {
    Model model{name};
    // The sail and its small wings move along with the argument, the tail stays. The sail's foot
    // at 2.4 is sunk into the tube, whose top is at 2.8.
    model.Add("hull")
        .Tube(Bright, 0, 1.4f, {{-10, 0.2f}, {-5.5f, 1.4f}, {7, 1.4f}, {9.2f, 0.95f}, {10, 0}})
        .Body(Bright, {{sail - 2, 0.3f, 2.5f, 4.3f},
                       {sail - 1, 0.7f, 2.4f, 4.6f},
                       {sail + 0.8f, 0.7f, 2.4f, 4.6f},
                       {sail + 2, 0.4f, 2.5f, 4.6f}})
        .Wings(Plain, 3.5f, {{0, sail + 1.6f}, {1.9f, sail + 1.2f}, {1.9f, sail + 0.6f}, {0, sail + 0.4f}})
        .Wings(Bright, 1.4f, {{0, -7.2f}, {2.3f, -8.4f}, {2.3f, -9.2f}, {0, -9.2f}})
        .Fin(Bright, 0, {{-7.2f, 1.4f}, {-8.4f, 3.4f}, {-9.2f, 3.4f}, {-9.2f, 1.4f}});
    return model;
}

// Its missiles stand behind the sail. The one that is launched is out of sight under the deck.
Model MissileSubmarine() {
    Model model = Submarine("MissileSubmarine", 5);
    model.parts = "MISSILE \"missile\" Axis y LaunchLength 5\n";
    model.Add("deck", OnHull)
        .Body(Plain,
              {{-4.8f, 0.8f, 1.6f, 2.6f}, {-3.4f, 1.6f, 1.6f, 4.2f}, {2.4f, 1.6f, 1.6f, 4.2f}, {3, 0.9f, 1.6f, 3.2f}});
    // Sits on the hull, not on the deck, and ends at 4.1, just under the deck's top at 4.2.
    model.Add("missile", OnHull).Tower(Bright, 0, 0, {{-0.6f, 1.4f}, {3.1f, 1.4f}, {3.8f, 0.9f}, {4.1f, 0}});
    return model;
}

// ---- In the air ----

Model Fighter() {
    Model model{"Fighter", "EXHAUST \"flame\" Axis z\n"};
    model.Add("hull")
        .Tube(Bright, 0, 0, {{-4.4f, 0.5f}, {-1, 0.8f}, {3, 0.55f}, {5.5f, 0}})
        .Tube(Dark, 0, 0.5f, {{1.2f, 0.05f}, {2.4f, 0.38f}, {3.8f, 0.05f}})
        .Wings(Plain, 0, {{0.4f, 1.8f}, {4, -1.8f}, {4, -2.6f}, {0.4f, -2.4f}})
        .Wings(Plain, 0, {{0.4f, -2.8f}, {2.1f, -4.3f}, {2.1f, -4.9f}, {0.4f, -4.4f}})
        .Fin(Bright, 0, {{-2, 0.5f}, {-3.9f, 2.4f}, {-4.6f, 2.4f}, {-4.2f, 0.4f}});
    model.Add("flame", OnHull).Mark(0, 0, -7.2f, -4.4f, 0.65f);
    return model;
}

Model LargePlane(const std::string& name, float sweep) {
    Model model{name};
    Piece& hull = model.Add("hull").Tube(Bright, 0, 0, {{-6, 0.15f}, {-3, 0.75f}, {4, 0.75f}, {5.4f, 0.45f}, {6, 0}});
    // The sweep moves the wing tips back: their front edge is at 1.6 - 4 = -2.4 for the Bomber, at
    // 1.2 for the Transport.
    hull.Wings(Plain, 0.3f, {{0.4f, 2.4f}, {6.6f, 1.6f - sweep}, {6.6f, 0.8f - sweep}, {0.4f, -0.2f}})
        .Wings(Plain, 0.2f, {{0.2f, -3.9f}, {2.4f, -5.3f}, {2.4f, -6}, {0.2f, -5.6f}})
        .Fin(Bright, 0, {{-3.4f, 0.5f}, {-5.4f, 2.6f}, {-6.1f, 2.6f}, {-5.8f, 0.1f}});
    for (float x : {-3.9f, -2.1f, 2.1f, 3.9f}) {
        // Follows the slope of the wing's front edge, which falls back by sweep + 0.8 over a width
        // of 6.2, so the engines stay ahead of it. For the Bomber, x = 3.9 gives about 0.18, where
        // the edge is at about -0.31.
        const float front = 3.2f - std::fabs(x) * (sweep + 0.8f) / 6.2f;
        hull.Tube(Dull, x, 0, {{front - 1.7f, 0.25f}, {front, 0.38f}});
    }
    return model;
}

Model RadarPlane() {
    Model model = LargePlane("RadarPlane", 2.5f);
    model.parts = "ELEMENT \"dish\" Axis y Speed 2\n";
    // The dish and its strip have their middle at the pivot, z = -1.6, so they turn without
    // wobbling.
    model.Add("dish", OnHull, {0, 1.4f, -1.6f})
        .Tower(Dark, 0, -1.6f, {{1.3f, 1.7f}, {1.6f, 1.7f}})
        .Box(Bright, {-1.65f, 1.6f, -1.9f}, {1.65f, 1.68f, -1.3f});
    return model;
}

Model FlyingWing() {
    Model model{"FlyingWing"};
    model.Add("hull")
        .Wings(Plain, 0, {{0, 3}, {6.5f, -1.8f}, {5.6f, -2.6f}, {0, 0}})
        .Wings(Plain, 0, {{0, 1}, {3.4f, -1}, {1.8f, -2.4f}, {0, -1.6f}})
        .Body(Bright, {{-2.6f, 0.1f, 0, 0.2f}, {0.6f, 1.4f, 0, 0.8f, 0.4f}, {3, 0.05f, 0, 0.2f}});
    return model;
}

Model Helicopter() {
    Model model{"Helicopter", "ELEMENT \"rotor\" Axis y Speed 23\n"};
    model.Add("hull")
        .Tube(Bright, 0, 0, {{-5.6f, 0.2f}, {-1.6f, 0.45f}, {-0.4f, 1.1f}, {2.2f, 1.1f}})
        .Tube(Dull, 0, 0, {{2.2f, 1.1f}, {3.2f, 0.7f}, {3.7f, 0}})
        .Wings(Plain, -0.2f, {{0.8f, 1.2f}, {2.3f, 1}, {2.3f, 0.3f}, {0.8f, 0.2f}})
        .Fin(Bright, 0, {{-4.6f, 0}, {-5.5f, 1.6f}, {-6, 1.6f}, {-5.7f, 0}});
    // Two crossed blades with their middle at the pivot, x = 0 and z = 0.7.
    model.Add("rotor", OnHull, {0, 1.4f, 0.7f})
        .Box(Plain, {-4.6f, 1.4f, 0.5f}, {4.6f, 1.5f, 0.9f})
        .Box(Plain, {-0.2f, 1.4f, -3.9f}, {0.2f, 1.5f, 5.3f});
    return model;
}

}  // namespace

std::vector<Model> BuildStarterModels() {
    // A name becomes the name of the model's files, so two equal ones would overwrite each other.
    return {Gun("Tank", 0.2f, 1.1f, 6),
            Gun("Howitzer", -1.4f, 1.8f, 8),
            TroopCarrier(),
            Jeep(),
            AirDefence(),
            MissileLorry(),
            RadarLorry(),
            JammerLorry(),
            SupplyLorry(),
            RadarStation(),
            Warship("Frigate", 1, 1.7f),
            Warship("Cruiser", 2, 2),
            StealthBoat(),
            SeaMine(),
            Carrier(),
            Freighter(),
            Submarine("Submarine", 2.6f),
            MissileSubmarine(),

            Fighter(),
            LargePlane("Bomber", 4),
            LargePlane("Transport", 0.4f),
            RadarPlane(),
            FlyingWing(),
            Helicopter()};
}
