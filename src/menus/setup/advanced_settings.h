#pragma once

#include <functional>
#include <string>

#include "menus/room_dialog.h"
#include "state/game_parameters.h"

// Edits a copy of a set-up's rules: their controls at the left, the technologies to ban at the right.
class AdvancedSettingsDialog : public RoomDialog {
  public:
    AdvancedSettingsDialog(GameParameters& setup, bool readOnly, bool newGame);
    const GameRules& Rules() const { return m_rules; }

  private:
    // ---- advanced_settings.cpp ----
    void Draw() override { DrawAdvancedSettings(); }
    void DrawAdvancedSettings();
    bool Intercept(const InputRecord& record) override;
    void InitAdvancedSettings();
    void DrawTitle(Box bar);
    void DrawButtons(Box row);
    float DrawTechnologyBanTree(Box area);
    void ChooseSettingsPreset(bool saving);
    bool EditInPlace(std::string& text, int capacity, const Box& place, int size, bool acceptEmpty);
    void EditGameName();
    void EditLobbyPassword();
    // Refused when the dialog is only to be read.
    Action Editing(Action action) const;
    int ChosenSide() const;

    // ---- advanced_controls.cpp ----
    struct Range {
        float least, most, step = 0;
    };
    using ValueText = std::function<std::string(float value)>;
    float DrawControls(Box column);
    template <class Number>
    void SettingSlider(Box& column, int label, int tooltip, Number& value, Range range, const ValueText& text);
    void DrawStartSliders(Box& column);
    void DrawWarSliders(Box& column);
    void DrawTreatySliders(Box& column);
    void DrawRadioOption(Box& column, int label, int tooltip, int32_t& choice, int value);
    void DrawRadioGroups(Box& column);
    void DrawSettingCheckbox(const Box& row, bool& value, int label, int tooltip, bool enabled);
    void DrawCheckBoxes(Box& column);
    void DrawTeamEditor(Box& column);
    void DrawTeamPickerIfOpen();
    void DrawPasswordRow(Box& column);

    GameParameters& m_setup;
    const bool m_newGame;
    GameRules m_rules;
    bool m_hasOccupation = false;
    MenuScrollList m_controls, m_tree;
    Technology* m_hoveredTechnology = nullptr;
    bool m_limitsHovered = false;
    int m_pickedSide = -1;  // whose team is being chosen
    float m_pickerX = 0, m_pickerY = 0;
    Box m_titlePlace, m_passwordPlace;
    const Box* m_editedPlace = nullptr;  // a text field stands there
};

// The missile types that are kept out of the game.
void RunWeaponLimitsDialog(MissileList& limited);
void DrawWeaponLimitsPreview(const MissileList& limited);
