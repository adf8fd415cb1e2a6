// The picture of shadows holds, for each ray of the light: in red the height at which it leaves the relief, in blue
// whether it does, and in green how much a model or a city takes of it.
const float HighestRelief = 160.0;  // pixels

// What is nearer to the light is greater, in finer steps than its transform has them.
vec4 seen_from_light(vec4 place) {
    return vec4(place.xy, (40000.0 - place.w) / 8192.0 * place.w, place.w);
}
