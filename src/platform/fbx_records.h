#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// The binary form of FBX files, versions 7.x: a tree of named records with values.

using FbxValue = std::variant<int64_t, double, std::string, std::vector<int64_t>, std::vector<double>>;

struct FbxRecord {
    std::string name;
    std::vector<FbxValue> values = {};
    std::vector<FbxRecord> children = {};

    // What is missing, or of another kind, is empty or 0.
    const FbxRecord& operator[](std::string_view child) const;
    double Number(size_t index = 0) const;
    int64_t Integer(size_t index = 0) const;
    std::string_view Text(size_t index = 0) const;
    std::span<const double> Numbers() const;
    std::span<const int64_t> Integers() const;
};

// The records become the children of the root. False, with the reason, for anything else than a whole file.
bool ReadFbxRecords(std::span<const uint8_t> bytes, FbxRecord& root, std::string& error);
std::vector<uint8_t> WriteFbxRecords(const FbxRecord& root);
