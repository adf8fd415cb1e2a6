#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/threads/thread_settings.h"

struct AIGroupComposition;
struct UnitType;

// The roles into which computer players sort unit types. A role's place in its table is its bit in the masks of the
// unit types.

constexpr int MaxAIRoles = 32;
constexpr int MainForce = 0, AuxForce = 1;  // the first two support types
constexpr int TriadSize = 3;                // the first three nuclear types

// How a unit type's worth in a role is measured.
enum class RolePoints { Strength, Count, RadarRange, PreciseRadarRange };

struct AIRole {
    std::string name;
    std::vector<UnitType*> unitTypes;
    std::vector<const AIGroupComposition*> compositions;  // that one of those types leads
    RolePoints points = RolePoints::Strength;
    bool AntiMissile = false;
    bool CheckRadar = false;
    bool NumberByHosted = false;
};

struct NuclearType : AIRole {};

struct SupportType : AIRole {
    UnitType* compareType = nullptr;  // strength is measured against it
    bool AntiAir = false;
    bool SimpleOnTerritory = false;
    bool CityInOccupationRange = false;
    bool NavalSupport = false;
};

// Bit i: support type i has the option.
struct SupportRoleMasks {
    uint32_t Plain = 0;  // neither against aircraft nor against missiles
    uint32_t AntiAir = 0;
    uint32_t AntiMissile = 0;
    uint32_t SimpleOnTerritory = 0;
    uint32_t CityInOccupationRange = 0;
    uint32_t CheckRadar = 0;
};

struct SupportTypeTable {
    std::vector<SupportType> types;
    SupportRoleMasks masks;
    UnitType* defaultMainForce = nullptr;
    std::vector<UnitType*> mainForceProducers;
    bool mainForceNeedsProducers = false;  // every type of the main force is made by a unit, and placed near it
};
extern SupportTypeTable AISupport;
extern std::vector<NuclearType> AINuclearTypes;

inline int SupportTypeCount() { return static_cast<int>(AISupport.types.size()); }
inline int NuclearTypeCount() { return static_cast<int>(AINuclearTypes.size()); }

// Without regard to letter case; -1 for none.
int FindSupportTypeByName(std::string_view name);
int FindNuclearTypeByName(std::string_view name);

bool IsAntiAirSupport(const UnitType& type);
bool IsAntiMissileSupport(const UnitType& type);
bool IsCheckRadarSupport(const UnitType& type);

// What the type is taken for: bits of the support types.
uint32_t GetTypeCapabilityMask(const UnitType& type, int owner);

// The calling thread's choice of weapons leaves these categories out until the end of the scope.
class WithoutCategories {
  public:
    explicit WithoutCategories(uint32_t categories)
        : m_outer(std::exchange(ThreadSettings().disabledWeaponCategories, categories)) {}
    ~WithoutCategories() { ThreadSettings().disabledWeaponCategories = m_outer; }
    WithoutCategories(const WithoutCategories&) = delete;
    WithoutCategories& operator=(const WithoutCategories&) = delete;

  private:
    uint32_t m_outer;
};

void LoadSupportTypes();
void LoadNuclearTypes();  // with the mapping of missile categories
// Once the group compositions are read.
void LinkSupportTypeCompositions();
void LinkNuclearTypeCompositions();
void FreeAITypes();
