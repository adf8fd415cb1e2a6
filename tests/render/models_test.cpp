/*
 * Follows models from their files to the screen: FBX import, packed meshes, poses, drawing in
 * place of pictures, standing aside and missile launches. The import tests build small FBX trees
 * in memory. The tests on Models run a game on a screen, where Put() adds a unit, LookAt() aims
 * the camera and Draw() brings DrawState up to date, so that state is read after drawing. The
 * missile tests step the reference world tick by tick, and one also sends a launch through a save.
 */
#include "core/files/file.h"
#include "core/text/text_exchange.h"
#include "effects/trail.h"
#include "game_on_screen.h"
#include "platform/fbx_records.h"
#include "render/elbow_room.h"
#include "render/unit_display.h"
#include "render/unit_view.h"
#include "rules/models/model_import.h"
#include "rules/models/model_instance.h"
#include "units/hosting/launch.h"
#include "units/movement/launch_animation.h"
#include "units/tick/step_tools.h"
#include "units/tick/unit_tick.h"

namespace {

using namespace std::string_literals;
using Integers = std::vector<int64_t>;
using Numbers = std::vector<double>;

void ExpectNear(const Vec3& got, const Vec3& wanted) {
    EXPECT_LT(LengthVec3(got - wanted), 1e-3f) << got.x << " " << got.y << " " << got.z;
}

FbxRecord Properties(const std::string& name, std::vector<FbxValue> values) {
    // A property has a name, three strings and then its values. The three strings are left empty
    // here.
    values.insert(values.begin(), {name, ""s, ""s, ""s});
    return {"Properties70", {}, {{"P", values}}};
}

// z is up. A square, moved by 10 along x, whose first point five bones pull at.
std::vector<uint8_t> MakeSkinnedSquare(Integers polygon = {0, 1, 2, ~3}) {
    FbxRecord objects{"Objects"}, links{"Connections"};
    // Adds an object and its link to the parent, which FBX keeps in two separate lists. Parent 0
    // is the root of the scene.
    auto add = [&](int64_t id, const char* kind, std::string name, const char* subKind, int64_t parent,
                   std::vector<FbxRecord> contents) {
        // The suffix s keeps what follows the zero byte; a plain literal would end there and lose
        // the class.
        objects.children.push_back({kind, {id, name + "\0\1Class"s, std::string(subKind)}, contents});
        links.children.push_back({"C", {"OO"s, id, parent}});
    };
    add(1, "Model", "square", "Mesh", 0, {Properties("Lcl Translation", {10.0, 0.0, 0.0})});
    add(2, "Geometry", "", "Mesh", 1,
        {{"Vertices", {Numbers{1, 2, 3, 2, 2, 3, 2, 3, 3, 1, 3, 3}}}, {"PolygonVertexIndex", {polygon}}});
    add(3, "Deformer", "", "Skin", 2, {});
    // The weights run from 0.5 for bone0 to 4.5 for bone4, so bone0 is the one too many for four
    // places.
    for (int64_t i = 0; i < 5; i++) {
        add(10 + i, "Deformer", "", "Cluster", 3,
            {{"Indexes", {Integers{0}}}, {"Weights", {Numbers{double(i) + 0.5}}}});
        add(20 + i, "Model", "bone" + std::to_string(i), "LimbNode", 10 + i, {});
    }
    return WriteFbxRecords({"", {}, {{"GlobalSettings", {}, {Properties("UpAxis", {int64_t(2)})}}, objects, links}});
}

TEST(ModelImport, TurnsTheSceneUprightAndKeepsTheFourHeaviestBones) {
    FbxScene scene;
    std::string error;
    ASSERT_TRUE(ReadFbxScene(MakeSkinnedSquare(), scene, error)) << error;
    UnitModel model;
    // The bone is called bone4, so names have to match whatever their case. The missile part below
    // finds no bone and has to disappear from the definition.
    model.definition.head.name = "BONE4";
    model.definition.missiles.push_back({"absent"});
    ImportFbxScene(scene, model);
    ASSERT_EQ(model.meshes.size(), 1u);
    const ModelMesh& mesh = model.meshes[0];
    EXPECT_EQ(mesh.vertices.size(), 4u);
    // The square is split into two triangles.
    EXPECT_EQ(mesh.indices.size(), 6u);
    // The first point is the one with more than one bone.
    const MeshVertex& pulled =
        *std::ranges::find_if(mesh.vertices, [](auto& vertex) { return vertex.boneIndex[1] >= 0; });
    // Moved by 10, the point is (11, 2, 3). Turning z up into y up makes (x, y, z) into (x, z,
    // -y), which gives (11, 3, -2).
    ExpectNear(pulled.position, {11, 3, -2});
    ExpectNear(pulled.normal, {0, 1, 0});
    // Heaviest first and scaled to a sum of 1: the four that stay add up to 4.5 + 3.5 + 2.5 + 1.5
    // = 12.
    EXPECT_EQ(pulled.boneWeight, (std::array{4.5f / 12, 3.5f / 12, 2.5f / 12, 1.5f / 12}));
    EXPECT_EQ(pulled.boneIndex[0], float(model.definition.head.index));
    EXPECT_TRUE(model.definition.missiles.empty());
}

TEST(ModelImport, DamagedFilesAreRefused) {
    const std::vector<uint8_t> whole = MakeSkinnedSquare();
    std::string error;
    auto reads = [&](std::span<const uint8_t> bytes) {
        FbxScene scene;
        return ReadFbxScene(bytes, scene, error);
    };
    // Corner 7 doesn't exist among four points.
    EXPECT_FALSE(reads(MakeSkinnedSquare({0, 1, ~7})));
    for (size_t i = 0; i < whole.size(); i++) {
        // No beginning of the file may pass for the whole, whichever byte it stops at.
        EXPECT_FALSE(reads(std::span(whole).first(i))) << i;
        std::vector<uint8_t> changed = whole;
        changed[i] ^= 0xC1;
        reads(changed);  // may pass, but must not crash
    }
    // Twenty million numbers of 8 bytes would unpack to 160 MB, so the reader has to refuse them,
    // and the error must speak of numbers.
    EXPECT_FALSE(reads(WriteFbxRecords({"", {}, {{"Objects", {Integers(20'000'000)}}}}))) << "a bomb of 150 KB";
    EXPECT_THAT(error, testing::HasSubstr("numbers"));
}

TEST(ModelImport, NodesTurnAboutTheirPivotsAndCurvesBend) {
    FbxNode node;
    node.rotationPivot = {1, 0, 0};
    std::array<FbxCurve, 6> channels;
    // Channel 5 turns about z, from 0 to 90 degrees.
    channels[5] = {{0, 2}, {0, 90}};
    AnimationTrack track = SampleBoneCurves(node, channels, 2);
    ASSERT_EQ(track.size(), 2u);
    // Before its start and after its end a track holds its first and last pose.
    ExpectNear(SampleBoneTrack(track, -1).Apply({2, 0, 0}), {2, 0, 0});
    // The point is 1 to the right of the pivot, so a quarter turn puts it 1 above, at (1, 1).
    // About the origin it would have come to (0, 2).
    ExpectNear(SampleBoneTrack(track, 2).Apply({2, 0, 0}), {1, 1, 0});

    channels = {};
    // Channel 1 moves along y, up to 1 and back. With the flag set the curve bends, and straight
    // lines between the keys would give less than 0.6875 here.
    channels[1] = {{0, 1, 2}, {0, 1, 0}, true};
    ExpectNear(SampleBoneTrack(SampleBoneCurves(node, channels, 2), 0.25f).position, {0, 0.6875f, 0});
}

using Models = GameOnScreen;

TEST_F(Models, PackedMeshesShareAllButTheirPlaces) {
    // Packs values with the given numbers of bits and puts the length in bytes before them, as a
    // packed file has it.
    auto block = [](std::initializer_list<std::pair<uint32_t, size_t>> values) {
        BitStream stream;
        for (auto [value, bits] : values) bits == 32 ? stream.WriteUInt32(value) : stream.WriteBits(&value, bits);
        const auto length = uint32_t(stream.ByteCount());
        return std::string(reinterpret_cast<const char*>(&length), 4)
            .append(reinterpret_cast<const char*>(stream.Data()), length);
    };
    // A mesh of one vertex and three indices. The index is a single bit, so 0 names the vertex and
    // 1 names none.
    auto first = [&](uint32_t index) {
        return block(
            {{1, 32}, {3, 32}, {0, 2}, {index, 1}, {0, 1}, {2048, 12}, {0, 12}, {1, 1}, {1024, 32}, {300, 9}, {7, 9}});
    };
    SetUserFolder(display.User());
    display.Put("city.bin", first(0) + block({{1024, 12}, {3072, 12}}) + first(1));
    FileStruct file;
    ASSERT_TRUE(file.Open("city.bin", "rb"));
    // Each read goes on where the last one stopped, so the order is that of the blocks. The second
    // block holds just two coordinates and takes the rest from the flat mesh.
    std::shared_ptr<ModelMesh> flat = ReadPackedMesh(file, nullptr), round = ReadPackedMesh(file, flat.get());
    ExpectNear(flat->vertices.at(0).position, {0.5f, -0.5f, 2});
    // A coordinate is its 12 bits / 2048 - 0.5: 1024 gives 0 and 3072 gives 1. The height isn't in
    // this block; it is the 1024 / 512 = 2 of the flat mesh.
    ExpectNear(round->vertices.at(0).position, {0, 1, 2});
    EXPECT_EQ(round->vertices[0].texCoord, (Vec2{300, 7}));
    // While this guard lives, damaged data throws a DataError that the test can catch.
    GuardedLoad guard;
    EXPECT_THROW(ReadPackedMesh(file, nullptr), DataError);  // its index names no vertex
}

TEST(Towns, TheirHousesStandTogether) {
    TestDisplay display;
    const char* const folder = "Units/Images/City/";
    int towns = 0;
    for (const std::string& name : ListDataFolderFiles(folder)) {
        FileStruct file;
        if (!name.ends_with(".bin") || !file.Open((folder + name).c_str(), "rb")) continue;
        towns++;
        const std::shared_ptr<ModelMesh> town = ReadPackedMesh(file, nullptr);
        // No corner may lie half a unit or more from the middle along x or y.
        for (const MeshVertex& corner : town->vertices)
            ASSERT_LT(std::max(std::fabs(corner.position.x), std::fabs(corner.position.y)), 0.5f) << name;
    }
    // An empty or missing folder would otherwise pass.
    EXPECT_GT(towns, 100);
}

TEST_F(Models, ATanksGunPointsAtItsTarget) {
    Unit& tank = Put("Tank", 0, Place(3, 0));
    const UnitModel& model = *GetModelInstance(tank)->model;
    tank.HeadingNormal = PerpendicularAxis(tank.Position.vector, Place(9, 0).vector);
    LookAt(tank.Position, 22);
    Draw();
    // Right, down and up as seen on the screen, so the latitude of the target takes the opposite
    // sign.
    for (Vec2 way : {Vec2{1, 0}, Vec2{0, 1}, Vec2{0, -1}}) {
        const float head = GetSignedHeadingAngleTo(tank, Place(3 + way.x, -way.y).vector);
        const ModelPose pose = model.Pose({GetModelOrientation(tank.DrawState.screenHeading, 0), head});
        // The part with index 2 is the gun. Its two points, from breech to muzzle, give the
        // direction.
        const auto [breech, muzzle] = ComputePartPointPairs(model, {{.name = "", .index = 2}}, pose)[0];
        const Vec3 gun = NormalizeVec3(muzzle - breech);
        // The x of the posed model runs against that of the screen, hence the minus. A cosine of
        // 0.99 allows about 8 degrees.
        EXPECT_GT(-gun.x * way.x + gun.y * way.y, 0.99f) << way.x << " " << way.y;
    }
}

TEST_F(Models, TakeThePlaceOfPicturesCloseToTheGround) {
    LookAt(Place(18, 35), 22);
    // Taken before the ship is there, so that what changes afterwards is the ship.
    Pixels empty = Picture();
    Unit& ship = Put("Carrier", 1, Place(18, 35));
    EXPECT_GT(CountChanges(empty, Picture(), OnScreen(ship.Position), 4), 70);
    EXPECT_EQ(ship.DrawState.fade, 20);
    LookAt(ship.Position, 6);
    // One draw more than the fade of 20 checked above, so it has time to run down.
    Draw(21);
    EXPECT_FALSE(ship.DrawState.modelShown);
}

TEST_F(Models, OneThatIsOutOfSightStillShowsItsParts) {
    const GlobePoint place = Place(14, 28);
    LookAt(place, 24);
    Settle();
    Pixels empty = Picture();
    Unit& radar = Put("RadarTruck", 1, place);
    // Player 0, who is looking, no longer sees the unit.
    radar.Visibility[0].vis = 0;
    Draw(21);
    UITick = 90;  // the ghost is at its brightest
    Pixels ghost = Picture();
    std::vector<int> light;
    for (int y = 0; y < ghost.height; y++)
        for (int x = 0; x < ghost.width; x++)
            if (const int added = ghost.At(x, y)[0] - empty.At(x, y)[0]; added > 12) light.push_back(added);
    ASSERT_GT(light.size(), 100u);
    std::ranges::sort(light);
    // The bright tenth has to be more than twice as bright as the dark tenth. A plain silhouette
    // would light its pixels about equally.
    EXPECT_GT(light[light.size() * 9 / 10], 2 * light[light.size() / 10]);
}

// A group that takes a town, and ships on one spot off the coast.
TEST_F(Models, ThatWouldHideEachOtherOrATownStandAside) {
    const GlobePoint town =
        (*std::ranges::find(map.Cities, std::string("Rome"), [](const auto& city) { return city->Name; }))->Position;
    std::vector<Unit*> units;
    for (int i = 0; i < 10; i++) units.push_back(&Put(i % 2 ? "Tank" : "Artillery", 0, town));
    for (int i = 0; i < 5; i++) units.push_back(&Put("Cruiser", 0, Place(11, 41.5f)));
    LookAt(town, 24);
    // Units move aside bit by bit from draw to draw, and 200 draws give them time to settle.
    TestDisplay::Unseen([&] { Draw(200); });
    for (const Unit* unit : units) {
        const Box body = BodyOf(*unit);
        // Standing aside mustn't take a tank into the sea or a ship ashore.
        EXPECT_EQ(IsOnWater(unit->DrawState.place), IsOnWater(unit->Position));
        EXPECT_FALSE(body.Contains(OnScreen(town).x, OnScreen(town).y));
        for (const Unit* other : units) {
            // The distance down the screen counts double, so units may stand closer behind one
            // another than side by side.
            const Vec2 apart = body.Centre() - BodyOf(*other).Centre();
            EXPECT_TRUE(unit == other || std::hypot(apart.x, 2 * apart.y) > 0.3f * body.width);
        }
    }

    // A shot leaves its gun where that is shown, and goes over to its own way.
    Unit& gun = *units.front();
    gun.AttackReadiness = 1000;
    const Unit& shot =
        *LaunchMissile(&gun, FindMissileTypeByName("Howitzer", true), Place(16, 41), nullptr, nullptr, 300, 0, 0);
    // At the gun's own position the shot appears where the gun is shown. Farther on, at 20
    // degrees, nothing of that shift is left.
    EXPECT_LT(GetShownPlace(shot, gun.Position).DistanceTo(gun.DrawState.place), 1e-4f);
    const GlobePoint beyond = Place(20, 41);
    EXPECT_EQ(GetShownPlace(shot, beyond).vector, beyond.vector);
}

// The way leads through a town and then through an army that stands.
TEST_F(Models, OneOnTheMarchIsNotHeldBackByWhatItPasses) {
    const GlobePoint town =
        (*std::ranges::find(map.Cities, std::string("Madrid"), [](const auto& city) { return city->Name; }))->Position;
    LookAt({town.mapX - 150 / map.FlatMapWidth, town.mapY}, 24);
    // Positive pixels lead west. The tank starts 60 east of the town, passes it at 0 and meets the
    // army between 210 and 276.
    auto at = [&](float pixels) { return GlobePoint(town.mapX - pixels / map.FlatMapWidth, town.mapY); };
    for (int i = 0; i < 15; i++) {
        const GlobePoint place = at(210 + 22 * float(i % 4));
        Put("Tank", 0, {place.mapX, place.mapY + float(i / 4 - 2) * 30 / 20480});
    }
    Unit& tank = Put("Tank", 0, at(-60));
    float farthest = 0;
    TestDisplay::Unseen([&] {
        // The standing army settles first, so that the march meets it in its final places.
        Draw(60);
        for (float way = -60; way < 360; way += 0.5f) {
            tank.Position = at(way);
            Draw();
            // Keeps the greatest distance between where the tank is and where it is shown.
            farthest = std::max(farthest, tank.DrawState.place.DistanceTo(tank.Position));
        }
    });
    // The distance is an angle in radians, and the width of the map over a full turn makes it
    // pixels.
    EXPECT_LT(farthest * map.FlatMapWidth / (2 * Pi), 2.5f * BodyOf(tank).width);
    // At 360 the army lies well behind, so the tank must be back within a kilometre of its true
    // place.
    EXPECT_LT(tank.DrawState.place.DistanceTo(tank.Position) * KmPerRadian, 1);
}

TEST_F(Models, AMissileLeavesItsLauncherAndASaveKeepsHowFar) {
    Unit& lorry = Put("MissileTruckReady", 0, Place(2, 47));
    lorry.AttackReadiness = 1000;
    auto fire = [&] {
        return LaunchMissile(&lorry, FindMissileTypeByName("TacticalMissile", true), Place(6, 47), nullptr, nullptr,
                             300, 0, 0);
    };
    // The second missile just receives what is read back from the save of the first.
    Unit &missile = *fire(), &loaded = *fire();
    ASSERT_TRUE(missile.MissileAnimationData);
    ReferenceWorldStep(missile, TickTime);
    const float startHeight = missile.Position.height;
    // Stops short of the end, as the animation data is gone once the launch is over.
    while (missile.MissileAnimationData->CurrentTime < 0.9f * missile.MissileAnimationData->LaunchTime)
        ReferenceWorldStep(missile, TickTime);
    EXPECT_GT(missile.Position.height, startHeight);

    // The same exchange function writes one missile and reads the other, depending on how the
    // TextExchange was made. The file is closed before it is read, and the reader has to use up
    // all that was written.
    auto passThroughSave = [&](void (*exchange)(TextExchange&, Unit&)) {
        FileStruct file;
        ASSERT_TRUE(file.Open("missile.txt", "wb"));
        TextExchange writing(file);
        exchange(writing, missile);
        file.Close();
        Parser reader;
        ASSERT_TRUE(reader.OpenFile("missile.txt"));
        TextExchange reading(reader);
        exchange(reading, loaded);
        EXPECT_TRUE(reader.AtEnd());
    };
    passThroughSave(ExchangeLaunchAnimation);
    EXPECT_NEAR(GetLaunchFraction(loaded, 0), GetLaunchFraction(missile, 0), 1e-3f);
    EXPECT_LT(
        loaded.MissileAnimationData->GetMapPositionAt(1).DistanceTo(missile.MissileAnimationData->GetMapPositionAt(1)),
        1e-4f);

    // Enough ticks for the last tenth of the launch. From then on there is a trail to save instead
    // of an animation.
    for (int tick = 0; tick < 15; tick++) ReferenceWorldStep(missile, TickTime);
    EXPECT_FALSE(missile.MissileAnimationData);
    passThroughSave(ExchangeTrail);
    ASSERT_TRUE(missile.Trajectory && loaded.Trajectory);
    EXPECT_EQ(loaded.Trajectory->points.size(), missile.Trajectory->points.size());
    EXPECT_NEAR(loaded.Trajectory->points.back().place.height, missile.Position.height, 0.1f);
}

TEST_F(Models, AMissileFromASiloKeepsToItsHeightAndDoesNotPassItsTarget) {
    const GlobePoint target = Place(30, 50);
    Unit& missile =
        *LaunchMissile(&Put("MissileSilo", 0, Place(2, 47)), FindMissileTypeByName("IntercontinentalMissile", true),
                       target, nullptr, nullptr, 2000, 0, 0);
    float top = 0, farthest = 0;
    for (int tick = 0; tick < 3000; tick++) {
        ReferenceWorldStep(missile, TickTime);
        top = std::max(top, missile.Position.height);
        // The target lies to the east, so flying past it would show as a larger mapX.
        farthest = std::max(farthest, missile.Position.mapX);
    }
    // The height has to level off near 1200 instead of growing with the distance.
    EXPECT_NEAR(top, 1200, 50);
    EXPECT_LE(farthest, target.mapX);
}

}  // namespace
