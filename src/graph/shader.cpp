/*
 * Keeps shaders as lasting entries whose programs come and go with the display. An entry made
 * while there is a display is built at once; the others wait for BuildShaders, and DropShaders
 * takes the programs away but leaves the entries, so pointers to them stay good. Uniforms and
 * textures go to the current shader, so UseShader has to come before them. Drawing is shared with
 * the sprite batch, which is flushed before each change of shader or value.
 */
#include "graph/shader.h"

#include <cctype>
#include <cstdlib>
#include <memory>
#include <sstream>
#include <vector>

#include <allegro5/allegro.h>

#include "core/color.h"
#include "core/failure.h"
#include "core/files/file.h"
#include "core/log.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/opengl.h"

ShaderTable ShaderSet;

namespace {
// Made on first use, so that shaders may be created while other files' globals are still being set
// up. The unique pointers keep each Shader at its address when the vector grows.
std::vector<std::unique_ptr<Shader>>& AllShaders() {
    static std::vector<std::unique_ptr<Shader>> shaders;
    return shaders;
}
Shader* current = nullptr;

std::string ShaderPath(const std::string& name) { return "SHADERS/GLSL/" + name + ".glsl"; }

// The line that a compiler's first message names, as in "0:12(5): error" or "0(12) : error"; 0 when it names none.
int FindErrorLine(const std::string& log) {
    // In "0:12(5)" the match is at the first character, and atoi reads 12 and stops at the
    // bracket.
    for (size_t i = 0; i + 2 < log.size(); i++)
        if (log[i] == '0' && (log[i + 1] == ':' || log[i + 1] == '(') &&
            isdigit(static_cast<unsigned char>(log[i + 2])))
            return atoi(&log[i + 2]);
    return 0;
}

// A line #include "NAME" stands for the text of another shader file. What follows a plus in the name is defined.
// #line gives the number of the line before the next one, as shaders of version 1.20 have it.
std::string ReadSource(const std::string& nameAndOptions, std::string& text, int depth = 0) {
    std::vector<uint8_t> source;
    std::string name = nameAndOptions.substr(0, nameAndOptions.find('+'));
    // The limit on depth ends files that include each other in a circle; they get the same message
    // as a missing file.
    if (depth > 4 || !ReadWholeFile(ShaderPath(name).c_str(), source)) return "Shader not found: " + ShaderPath(name);
    std::istringstream lines(std::string(source.begin(), source.end()));
    const std::string include = "#include \"";
    std::string line;
    for (int number = 1; std::getline(lines, line); number++) {
        if (line.rfind(include, 0) != 0) {
            text += line + "\n";
            if (line.rfind("#version", 0) != 0) continue;
            // GLSL wants #version before other statements, so the defines follow right after it.
            // For "map+WATER+FOG" plus goes from 3 to 9 to the end, defining WATER and then FOG. A
            // file without a #version line gets none.
            for (size_t plus = name.size(); plus < nameAndOptions.size();) {
                size_t end = std::min(nameAndOptions.find('+', plus + 1), nameAndOptions.size());
                text += "#define " + nameAndOptions.substr(plus + 1, end - plus - 1) + "\n";
                plus = end;
            }
            text += "#line " + std::to_string(number) + "\n";
            continue;
        }
        std::string part = line.substr(include.size(), line.find('"', include.size()) - include.size());
        text += "#line 0\n";
        if (std::string failure = ReadSource(part, text, depth + 1); !failure.empty()) return failure;
        text += "#line " + std::to_string(number) + "\n";
    }
    return "";
}

std::string Attach(ALLEGRO_SHADER* program, ALLEGRO_SHADER_TYPE type, const std::string& name) {
    std::string text;
    if (std::string failure = ReadSource(name, text); !failure.empty()) return failure;
    // Compiles the source too, so the log read below belongs to this shader.
    if (al_attach_shader_source(program, type, text.c_str())) return "";
    std::string log = al_get_shader_log(program);
    return "Shader " + ShaderPath(name) + ", line " + std::to_string(FindErrorLine(log)) + ": " + log;
}

// Gives an empty text, or what is wrong.
std::string Build(Shader& shader) {
    ALLEGRO_SHADER* program = al_create_shader(ALLEGRO_SHADER_GLSL);
    if (!program) return "Shader " + ShaderPath(shader.pixelName) + ": the graphics driver makes no shaders";
    std::string failure = Attach(program, ALLEGRO_VERTEX_SHADER, shader.vertexName);
    if (failure.empty()) failure = Attach(program, ALLEGRO_PIXEL_SHADER, shader.pixelName);
    if (failure.empty() && !al_build_shader(program))
        failure = "Shader " + ShaderPath(shader.pixelName) + " with " + ShaderPath(shader.vertexName) + ": " +
                  al_get_shader_log(program);
    // The program is stored only when complete, so a Shader has either a usable program or null,
    // which the other functions test for.
    if (failure.empty())
        shader.program = program;
    else
        al_destroy_shader(program);
    return failure;
}

void BuildShaders() {
    for (auto& shader : AllShaders()) {
        // Built already, by Add.
        if (shader->program) continue;
        if (std::string failure = Build(*shader); !failure.empty()) FatalError("%s\n", failure.c_str());
    }
}

void DropShaders() {
    // The current program is about to be destroyed, so setters called before the next UseShader
    // must find none.
    current = nullptr;
    for (auto& shader : AllShaders()) {
        if (shader->program) al_destroy_shader(shader->program);
        shader->program = nullptr;
    }
}
// The constant is there for its initializer, which registers both functions at start-up; the comma
// gives it a value.
[[maybe_unused]] const bool shadersRegistered = (RegisterGpuResources("shaders", BuildShaders, DropShaders), true);

// Without a display the program stays null and failure stays empty, so the entry is kept for
// BuildShaders. A shader that fails to build isn't added.
Shader* Add(Shader made, std::string& failure) {
    if (GetDisplay()) failure = Build(made);
    return failure.empty() ? AllShaders().emplace_back(std::make_unique<Shader>(std::move(made))).get() : nullptr;
}

Shader* FindOrBuild(const char* pixelName, const char* vertexName, std::string& failure) {
    for (auto& shader : AllShaders())
        if (shader->shared && shader->pixelName == pixelName && shader->vertexName == vertexName) return shader.get();
    return Add({pixelName, vertexName}, failure);
}
}  // namespace

Shader* CreateShader(const char* pixelName, const char* vertexName) {
    std::string failure;
    Shader* shader = FindOrBuild(pixelName, vertexName, failure);
    if (!shader) FatalError("%s\n", failure.c_str());
    return shader;
}

Shader* CreateOwnShader(const char* pixelName, const char* vertexName) {
    std::string failure;
    Shader* shader = Add({pixelName, vertexName, nullptr, false}, failure);
    if (!shader) FatalError("%s\n", failure.c_str());
    return shader;
}

// Only for shaders from CreateOwnShader: one from CreateShader may be held in several places, and
// the entry itself is freed here.
void DestroyShader(Shader* own) {
    if (!own) return;
    // Has to come before the program is destroyed, because waiting triangles are still drawn with
    // it.
    if (own == current) UseShader(nullptr);
    if (own->program) al_destroy_shader(own->program);
    std::erase_if(AllShaders(), [&](const std::unique_ptr<Shader>& shader) { return shader.get() == own; });
}

// Calling this again finds the same entries by their names, so the table's pointers don't change.
void CreateSharedShaders() {
    ShaderSet.mixed = CreateShader("mixed", "std_vertex");
    ShaderSet.multiplier = CreateShader("multiplier", "std_vertex");
    ShaderSet.grayscale = CreateShader("grayscale", "std_vertex");
    ShaderSet.silhouette = CreateShader("silhouette", "std_vertex");
    ShaderSet.cutter = CreateShader("cutter", "std_vertex");
}

void UseShader(Shader* shader) {
    // Waiting triangles were meant for the shader before, so they go out before the switch.
    FlushSpriteBatch();
    // A shader that isn't built yet counts as the plain one, and GetCurrentShader then gives null.
    current = shader && shader->program ? shader : nullptr;
    al_use_shader(current ? current->program : nullptr);
}

Shader* GetCurrentShader() { return current; }

bool HasShaderUniform(const Shader* shader, const char* name) {
    // The location is -1 for a name that the program lacks, which includes a uniform that the
    // compiler removed as unused. The shader needn't be current.
    return shader && shader->program && glGetUniformLocation(al_get_opengl_program_object(shader->program), name) >= 0;
}

// Triangles that wait belong to the values from before.
void SetShaderUniform(const char* name, int value) {
    FlushSpriteBatch();
    if (current) al_set_shader_int(name, value);
}

void SetShaderUniform(const char* name, bool value) {
    FlushSpriteBatch();
    if (current) al_set_shader_bool(name, value);
}

void SetShaderUniform(const char* name, float value) {
    FlushSpriteBatch();
    if (current) al_set_shader_float(name, value);
}

void SetShaderUniform(const char* name, const Color& value) {
    const float values[4] = {value.r, value.g, value.b, value.a};
    // The flush happens in the overload for vectors.
    SetShaderUniform(name, values, 4);
}

void SetShaderUniform(const char* name, const ALLEGRO_TRANSFORM& value) {
    FlushSpriteBatch();
    if (current) al_set_shader_matrix(name, &value);
}

// Reads size times count floats: size 4 and count 3 take 12 from values.
void SetShaderUniform(const char* name, const float* values, int size, int count) {
    FlushSpriteBatch();
    if (current) al_set_shader_float_vector(name, size, values, count);
}

void SetShaderTexture(const char* name, ALLEGRO_BITMAP* bitmap, TextureUnit unit) {
    FlushSpriteBatch();
    if (!current || !bitmap) return;
    al_set_shader_sampler(name, bitmap, unit);
    glActiveTexture(GL_TEXTURE0);  // or the next picture that goes to the card would take its place
}
