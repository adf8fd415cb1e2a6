#include "core/unbuilt.h"

#include "effects/effect_steps.h"
#include "effects/explosion.h"
#include "effects/live_explosions.h"

void UpdateExplosions(float) { UNBUILT(); }
void UpdateBeams(float) { UNBUILT(); }
Beam CopyBeam(const Beam& source) {
    UNBUILT();
    return source;
}
int AddBeam(MissileType&, Unit&, Unit*, const GlobePoint&, int) {
    UNBUILT();
    return 0;
}
void CreateLaunchSmoke(const GlobePoint&, const Vec3&, Unit&, const MissileType&) { UNBUILT(); }
Explosion* CreateExplosion(int32_t, float, float, float, ExplosionType*, int) {
    UNBUILT();
    return nullptr;
}
void AddExplosionViewers(Explosion&, const Unit*) { UNBUILT(); }
