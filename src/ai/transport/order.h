#pragma once

#include <cstdint>

#include "ai/plans/plan.h"

class FileStruct;
class Parser;
struct LandingStructWater;
struct UnitOrder;

// The numbers are saved.
enum TransportStage : int32_t {
    WaitingForCarrier = 0,
    CarrierAssigned = 1,
    Boarding = 2,
    Aboard = 3,
    UnderWay = 4,
    Unloading = 5,  // the same as under way
    TransportFinished = 6,
};

// Bits of TransportOrder::Opt.
enum TransportWay : uint8_t {
    BySea = 0x01,
    ByAir = 0x02,
    DroppedShort = 0x04,   // the aircraft don't reach the destination
    FetchedByAir = 0x08,   // else the cargo goes to their base
    SharesCarrier = 0x10,  // with other orders
};

// Orders to the same region leave together.
enum TransportLaunch : int32_t {
    LaunchUndecided = 0,
    LaunchGather = 1,  // both go to the boarding point and wait there
    LaunchBoard = 2,
    LaunchAlone = 3,  // not concerned
};

// A plan that is to be carried somewhere, and the plan that does it. The strategy owns its orders; its transport lock
// guards them and the plans' lists of them.
struct TransportOrder {
    int32_t Stage = WaitingForCarrier;
    AIPlan* TargetPlan = nullptr;  // the cargo; null once it has given up
    GlobePoint Destination;
    AIPlan* Exec = nullptr;  // the carrier
    uint8_t Opt = 0;
    int32_t Land = -1;  // ids of landing pairs
    int32_t Board = -1;
    int32_t BoardArea = -1;  // their connection areas on land
    int32_t LandArea = -1;
    GlobePoint IntermediatePoint;  // where aircraft drop the cargo
    // Estimates: until the carrier can leave, for its leg, and from there on.
    float StartTime = NoEstimate;
    float TransportTime = NoEstimate;
    float FinishTime = NoEstimate;
    int32_t LaunchState = LaunchUndecided;
    int32_t DestinationRegion = -1;  // -1 until looked up
    int64_t ReadySince = -1;         // tick at which both were first at the boarding point
};

bool IsTransportOrderPending(const TransportOrder& order);  // the cargo is not yet aboard
bool HasDeparted(const TransportOrder& order);
void UpdateTransportOrderAreas(TransportOrder& order);
void DetachTransportOrder(TransportOrder& order);  // from both plans
// Near the own one of a landing pair's two points, or within boarding range of the other.
bool IsAtBerth(const GlobePoint& point, const LandingStructWater& own, const LandingStructWater& other);
bool IsCargoAtBoardingPoint(const TransportOrder& order);
bool IsCarrierAtBoardingPoint(const TransportOrder& order);

// False when nothing could ever carry the plan.
bool RequestTransport(AIPlan& plan, const GlobePoint& destination, bool airFirst);
// The plan no longer wants to be carried; its units stop.
void CancelCargoTransport(AIPlan& plan);
// No carrier has been found for it yet, and it was asked for with another destination.
bool WaitsForLiftElsewhere(const AIPlan& plan, const GlobePoint& destination);
const UnitOrder* FindUnloadOrder(const Unit& host, const Unit& cargo);
AIPlan* GetCarrierPlan(const AIPlan& plan);

// All lines of a strategy's queue in a saved game, behind its plans.
void WriteTransportQueue(const AIStrategy& strategy, FileStruct& file);
void ReadTransportQueue(AIStrategy& strategy, Parser& reader);
