#pragma once

#include <cstdint>
#include <memory>
#include <string>

class Parser;
struct BorderSet;

// The outlines that a map maker has opened for editing.
struct OutlineEditor {
    std::shared_ptr<BorderSet> First, Second;
    std::string FirstSaveName, SecondSaveName;
    float Width = 0, MapWidth = 0, MapHeight = 0;
    int32_t MaskLayer = 3;  // a movement layer, 3 for none

    void Open(const char* svg, int size, const char* saveName);
    void OpenSecond(const char* svg, const char* saveName);
    void ReadMaskLayer(Parser& parser);
};
extern OutlineEditor MapOutlineEditor;
