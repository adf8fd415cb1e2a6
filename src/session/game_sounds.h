/*
 * Gives names to the fixed numbers of sound effects. The numbers have gaps, so each is written
 * out: an entry added without one would take the number before it plus one.
 */
#pragma once

// The effects that answer the player on the game screen.
enum GameSound {
    ClickSound = 3,
    SwitchSound = 5,
    OverlaySound = 24,
    CoverageSound = 25,
    GlobeSound = 27,
    PanelSound = 28,
    EventLogSound = 31,
    EventLogButtonSound = 32,
    EventLogCloseSound = 33,
    AutoPauseOffSound = 34,
    EventJumpSound = 35,
    ReplayPauseSound = 41,
    ReplayResumeSound = 42,
    SpeedSound = 43,
    PlaceGroundSound = 46,
    PlaceShipSound = 47,
    PlaceSatelliteSound = 48,
    PlaceAircraftSound = 49,
    CannotPlaceSound = 50,
    SelectSound = 61,
    MoveOrderSound = 62,
    AttackOrderSound = 63,
    FollowOrderSound = 64,
    NoOrderSound = 65,
};
