#pragma once

#include <string_view>
#include <vector>

#include "core/usage_counters.h"
#include "hud/hud_drawing.h"
#include "hud/units/info_panel.h"
#include "hud/units/info_panel_context.h"
#include "state/missile_list.h"

// The rows of which info panels are made. Each moves the builder down; while measuring it widens the panel, and while
// drawing it notes what the mouse is over.

inline constexpr Color InfoLabelColour = PaletteText;
inline constexpr Color InfoValueColour = PaletteSand;
inline constexpr Color InfoGoodColour = PaletteGood;
inline constexpr Color InfoGreyColour = Rgb(182, 182, 182);

// ---- Building blocks ----
float GetRowUnit(const InfoPanelBuilder& panel);  // the height of a line of text
void AddGap(InfoPanelBuilder& panel, float rowUnits);
void AddTextGap(InfoPanelBuilder& panel);  // before a row of text
void WidenPanel(InfoPanelBuilder& panel, float right);
float MeasurePanelText(const InfoPanelBuilder& panel, std::string_view text, int sizeDelta = 0);
float GetPanelLineHeight(const InfoPanelBuilder& panel, int sizeDelta = 0);
Box GetCursorBox(const InfoPanelBuilder& panel, int element, float factor = 1);
// These do nothing while measuring.
void PutText(const InfoPanelBuilder& panel, float x, float y, std::string_view text, const Color& color,
             int sizeDelta = 0);
void PutSprite(const InfoPanelBuilder& panel, const AtlasSprite* sprite, const Box& box, float alpha = 1);
void PutIcon(const InfoPanelBuilder& panel, const Box& box, int frame, const AtlasSprite* icon,
             const AtlasSprite* overlay = nullptr);
void PutBadge(const InfoPanelBuilder& panel, float right, float top, int count, bool red);
bool IsPointerOver(const InfoPanelBuilder& panel, const Box& box);
int GetShiftHintText();  // what a click with Shift changes: all selected, or all of the type
void ShowShiftHint(UsageCounter counter);

// A panel's rows stand between these two. The second gives the height.
float BeginPanel(InfoPanelBuilder& panel);
float EndPanel(InfoPanelBuilder& panel, float top);

// ---- Plain rows ----
void AddTextLine(InfoPanelBuilder& panel, std::string_view text, const Color& color, int sizeDelta = 0);
// Gives where the value ends.
float AddLabelValueLine(InfoPanelBuilder& panel, std::string_view label, std::string_view value,
                        const Color& labelColor = InfoLabelColour, const Color& valueColor = InfoValueColour,
                        int sizeDelta = 0);
float AddNumberLine(InfoPanelBuilder& panel, int label, float value);
void AddWrappedText(InfoPanelBuilder& panel, std::string_view text, const Color& color, float maxWidth);
bool AddCheckboxRow(InfoPanelBuilder& panel, std::string_view text, bool checked);  // true with the mouse over the box
Box AddImage(InfoPanelBuilder& panel, const AtlasSprite* image, float width, float alpha = 1);
Box AddUnitWindow(InfoPanelBuilder& panel, const AtlasSprite* icon);

// ---- What happens to a unit or a city ----
void AddSiegeTimer(InfoPanelBuilder& panel, const Unit& unit);
void AddThreatRows(InfoPanelBuilder& panel);  // the timer, lasting effects and weapons in range
void AddIncomingAttackCount(InfoPanelBuilder& panel);

// ---- Rows of slots. With `force` a row without entries shows its empty slots ----
void AddWeaponRow(InfoPanelBuilder& panel, bool force);
void AddRadarRow(InfoPanelBuilder& panel, bool force);
void AddStoredMissilesRow(InfoPanelBuilder& panel);
void AddLoadedMissileRow(InfoPanelBuilder& panel);
void AddRadarsOfType(InfoPanelBuilder& panel, const UnitType& type);
void AddMissileList(InfoPanelBuilder& panel, const MissileList& missiles, const UnitType& carrier, bool withNames);
bool IsRadarListed(const RadarType& radar, int owner);
bool IsProducedWeapon(const MissileType& missile, int owner);

// ---- What a unit carries ----
void AddHangarRow(InfoPanelBuilder& panel);
void AddHostableTypesRow(InfoPanelBuilder& panel);
void AddHostedUnitsGrid(InfoPanelBuilder& panel);
void AddConfigButtons(InfoPanelBuilder& panel, float gap);
void AddConfigButton(InfoPanelBuilder& panel, float x, float y, UnitType& type, WeaponConfig& config, bool expanded,
                     bool small);
std::vector<WeaponConfig*> ListAvailableConfigs(UnitType& type, int owner);

// ---- Whole panels ----
float BuildSelectedUnitPanel(InfoPanelBuilder& panel);
float BuildRegionPanel(InfoPanelBuilder& panel);
float BuildSelectionListPanel(InfoPanelBuilder& panel, const std::vector<Unit*>& selection, float minHeight,
                              ScrolledList& list);
float BuildMissileTypeTooltip(InfoPanelBuilder& panel, const MissileType& missile, int stateText);
float BuildRadarTypeTooltip(InfoPanelBuilder& panel, const RadarType& radar);
float BuildConfigTooltip(InfoPanelBuilder& panel, const WeaponConfig& config, const UnitType& type);
float BuildHostedTypeTooltip(InfoPanelBuilder& panel, const UnitType& type, const Unit* hostedUnit);
float BuildUnitTypeConfigTooltip(InfoPanelBuilder& panel, UnitType& type);

// From 0, a poor region of industry and espionage, to 20, a rich balanced one.
int GetEconomyProfile(float production, float science, float espionage);
