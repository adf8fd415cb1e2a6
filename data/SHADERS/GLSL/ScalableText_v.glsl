#version 120
// A letter of a name that lies on the ground: turned about its middle and put where the name's way leads.
attribute vec4 al_pos;
attribute vec2 al_texcoord;
uniform mat4 al_tex_matrix;
uniform vec4 TU_TV;        // the letter's rectangle in its texture, in pixels
uniform vec3 LetterPos;    // its place on the map and its angle, growing to the left
uniform float Scale;       // pixels of the map for a pixel of the letter
uniform float MiddleLine;  // of the capitals, from the top of the line
varying vec2 place;
#include "map_place"

void main() {
    place = (al_tex_matrix * vec4(al_texcoord, 0.0, 1.0)).xy;
    vec2 step = vec2(al_texcoord.x - 0.5 * (TU_TV.x + TU_TV.z), al_pos.y - MiddleLine) * Scale;
    vec2 along = vec2(cos(LetterPos.z), -sin(LetterPos.z));
    gl_Position = placeOnMap(LetterPos.xy + (step.x * along + step.y * vec2(-along.y, along.x)) / DrawSize);
}
