#pragma once

#include <string>

struct ALLEGRO_SHADER;
struct ALLEGRO_BITMAP;
struct ALLEGRO_TRANSFORM;
struct Color;

// The texture units of all shaders.
enum TextureUnit {
    ColorTextureUnit = 0,
    NormalTextureUnit = 1,
    ShadowTextureUnit = 2,
    MaskTextureUnit0 = 3,
    MaskTextureUnit1 = 4,
    NoiseTextureUnit = 5,
    EnvironmentTextureUnit = 6,
};

// A program of a pixel and a vertex shader. It outlives displays: each new one gets it built again.
struct Shader {
    std::string pixelName;
    std::string vertexName;
    ALLEGRO_SHADER* program = nullptr;
    bool shared = true;
};

// Builds "SHADERS/GLSL/%s.glsl" of both names. A missing or faulty file ends the program with its name, its line and
// the compiler's words. The same pair gives the same shader. A line #include "NAME" stands for another file's text.
// "map+WATER" is the file "map" with WATER defined: a branch costs as much as its contents without a graphics card.
Shader* CreateShader(const char* pixelName, const char* vertexName);

// One that nobody shares, built from the files as they are now.
Shader* CreateOwnShader(const char* pixelName, const char* vertexName);
void DestroyShader(Shader* own);  // null is passed over

// Makes the shader current for the target; null is the plain one. Draws the batch's triangles first.
void UseShader(Shader* shader);
Shader* GetCurrentShader();

bool HasShaderUniform(const Shader* shader, const char* name);

// Uniforms of the current shader. One that the shader doesn't have is passed over.
void SetShaderUniform(const char* name, int value);
void SetShaderUniform(const char* name, bool value);
void SetShaderUniform(const char* name, float value);
void SetShaderUniform(const char* name, const Color& value);
void SetShaderUniform(const char* name, const ALLEGRO_TRANSFORM& value);
// Vectors of size 2, 3 or 4 floats.
void SetShaderUniform(const char* name, const float* values, int size, int count = 1);
void SetShaderTexture(const char* name, ALLEGRO_BITMAP* bitmap, TextureUnit unit);

// The shaders that many screens share. Each display fills them.
struct ShaderTable {
    Shader* multiplier = nullptr;  // "tint", "alpha_mult"
    Shader* grayscale = nullptr;   // "tint", "alpha_mult"
    Shader* silhouette = nullptr;  // "tint", "alpha_mult"
    Shader* mixed = nullptr;       // what the batch draws with while no other is current
    Shader* cutter = nullptr;      // "border_squared"
};
extern ShaderTable ShaderSet;
void CreateSharedShaders();

// Uses a shader until the end of the scope.
class ShaderScope {
  public:
    explicit ShaderScope(Shader* shader) : before(GetCurrentShader()) { UseShader(shader); }
    ~ShaderScope() { UseShader(before); }
    ShaderScope(const ShaderScope&) = delete;

  private:
    Shader* before;
};
