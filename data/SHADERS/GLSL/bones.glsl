// Poses a vertex of a model by up to four bones. Posed, z points up.
attribute vec4 al_pos;
attribute vec2 al_texcoord;
attribute vec3 al_user_attr_0;  // normal
attribute vec4 al_user_attr_1;  // bones, -1 for none
attribute vec4 al_user_attr_2;  // their weights
uniform mat4 al_projview_matrix;
uniform mat4 al_tex_matrix;
uniform bool al_use_tex_matrix;
uniform vec3 finalBonesPos[100];
uniform vec4 finalBonesQuats[100];

vec3 turn(vec4 rotation, vec3 v) {
    return v + 2.0 * cross(rotation.xyz, rotation.w * v + cross(rotation.xyz, v));
}

#ifdef RIGID
// Each vertex follows one bone.
void pose(out vec3 position, out vec3 normal) {
    int bone = int(al_user_attr_1.x);
    position = al_user_attr_2.x * (finalBonesPos[bone] + turn(finalBonesQuats[bone], al_pos.xyz));
    normal = al_user_attr_2.x * turn(finalBonesQuats[bone], al_user_attr_0);
}
#else
void pose(out vec3 position, out vec3 normal) {
    position = normal = vec3(0.0);
    for (int slot = 0; slot < 4; slot++) {
        if (al_user_attr_1[slot] < 0.0) break;
        int bone = int(al_user_attr_1[slot]);
        position += al_user_attr_2[slot] * (finalBonesPos[bone] + turn(finalBonesQuats[bone], al_pos.xyz));
        normal += al_user_attr_2[slot] * turn(finalBonesQuats[bone], al_user_attr_0);
    }
}
#endif
