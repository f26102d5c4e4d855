/*
 * Defines the shaders and the materials that refer to them, and compiles GPU programs on demand. A
 * Material, built in code or read from XML, holds a pointer into the table of Shaders(). When
 * something is drawn, Program::Use() looks up the shader's program for the wanted form, builds it
 * if needed and makes it current. Texture binding and blending for drawing are set here too. The
 * OpenGL functions need a current context.
 */
#include "engine/graphics/material.hpp"

#include <pugixml.hpp>

#include "engine/graphics/gl.hpp"
#include "engine/graphics/shaders.hpp"

RECORD(Material);
FIELDS(Material, texture, textureScale, textureOffset, color, mask);

class Shader {
 public:
  std::string_view name;
  std::string_view defines;
  Blending blending = Blending::None;
  bool widget = false, casts = false;
  // Mutable, because Program::Use() fills this cache through the const pointers that materials
  // hold.
  mutable std::unordered_map<unsigned, Program> programs = {};  // by Program::Form
};

namespace {

std::vector<Shader>& Shaders() {
  // Materials keep pointers to these elements, so the vector must not grow or be reordered after
  // its creation. As a local static it is ready even for materials made during static
  // initialisation.
  static std::vector<Shader> shaders = {
      {"paint", "#define LIT\n", Blending::None, false, true},
      {"brass", "#define LIT\n#define BRASS\n", Blending::None, false, true},
      {"avatar", "#define LIT\n#define AVATAR\n", Blending::None, false, true},
      {"face", "#define LIT\n#define AVATAR\n#define BLENDED\n", Blending::Mix},
      {"glow", "", Blending::None},
      {"haze", "#define BLENDED\n#define HAZE\n", Blending::Mix},
      {"add", "#define BLENDED\n#define ADDING\n", Blending::Add},
      {"hidden", "", Blending::None},
      {"widget", "", Blending::Mix, true},
      {"widget_mask", "#define MASKED\n", Blending::Mix, true},
      {"widget_grey", "#define GREY\n", Blending::Mix, true},
      {"widget_add", "#define ADDING\n", Blending::Add, true},
      {"sky", "", Blending::None},
  };
  return shaders;
}

// Joins the parts in the given order, so defines must stand before the source that tests them.
// Throws with the driver's log if compilation fails.
GLuint Compile(GLenum kind, const std::vector<std::string>& parts) {
  GLuint shader = glCreateShader(kind);
  std::string text;
  for (auto& part : parts) text += part;
  const char* source = text.c_str();
  glShaderSource(shader, 1, &source, nullptr);
  glCompileShader(shader);
  GLint compiled = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
  if (!compiled) {
    char log[2000] = "";
    glGetShaderInfoLog(shader, sizeof log, nullptr, log);
    throw std::runtime_error(std::string("a shader does not compile: ") + log);
  }
  return shader;
}

std::shared_ptr<Texture> ReadTexture(const char* path) {
  // An empty path, as from a missing attribute, means no texture; a path that is not found is an
  // error.
  if (!*path) return nullptr;
  auto texture = Assets::Find<Texture>(path);
  if (!texture) throw std::runtime_error(Format("there is no picture {0}", path));
  return texture;
}

// <material shader="widget_mask" texture="..." mask="..." color="#ffffff" scale="1 1" offset="0 0"/>
const bool reader = Assets::AddReader<Material>([](const std::string&, std::string bytes) {
  pugi::xml_document document;
  auto parsed = document.load_buffer(bytes.data(), bytes.size());
  auto element = document.child("material");
  // Well-formed XML may still lack the element, so both are checked.
  if (!parsed || !element) throw std::runtime_error("no material: " + std::string(parsed.description()));
  auto material = std::make_shared<Material>(element.attribute("shader").as_string("paint"));
  material->texture = ReadTexture(element.attribute("texture").as_string());
  material->mask = ReadTexture(element.attribute("mask").as_string());
  // A missing attribute leaves the material's default, while one that cannot be read throws.
  auto read = [&](const char* name, auto& value) {
    if (auto text = element.attribute(name); text && !ReadText(text.value(), value))
      throw std::runtime_error(Format("the material's {0} cannot be read: {1}", name, text.value()));
  };
  read("color", material->color);
  read("scale", material->textureScale);
  read("offset", material->textureOffset);
  return material;
});

}  // namespace

const Shader* FindShader(std::string_view name) {
  for (auto& shader : Shaders())
    if (shader.name == name) return &shader;
  return nullptr;
}
Blending BlendingOf(const Shader* shader) { return shader->blending; }
bool CastsShadow(const Shader* shader) { return shader->casts; }

Material::Material(std::string_view name) { SetShader(name); }

void Material::SetShader(std::string_view name) {
  // Looks up before assigning, so an unknown name throws and leaves the former shader in place. As
  // the constructor comes through here too, ShaderName() can do without a null check.
  const Shader* found = FindShader(name);
  if (!found) throw std::runtime_error(Format("there is no shader {0}", name));
  shader = found;
}
std::string_view Material::ShaderName() const { return shader->name; }

// Names other than "_MainTex" refer to the mask, here and in GetTexture().
void Material::SetTexture(std::string_view property, std::shared_ptr<Texture> value) {
  (property == "_MainTex" ? texture : mask) = std::move(value);
}
std::shared_ptr<Texture> Material::GetTexture(std::string_view property) const {
  return property == "_MainTex" ? texture : mask;
}
// A material has one colour, so the property's name is ignored.
void Material::SetColor(std::string_view, Color value) { color = value; }
Color Material::GetColor(std::string_view) const { return color; }

const Program& Program::Use(const Shader* shader, unsigned form) {
  static unsigned generation = 0;
  // Program names belong to the context that made them. After a new one is created they mean
  // nothing, so they are dropped without being deleted in OpenGL.
  if (generation != Screen::ContextGeneration()) {
    for (auto& known : Shaders()) known.programs.clear();
    generation = Screen::ContextGeneration();
  }
  // Creates an empty entry on first use, whose name 0 leads to compilation. Adding other forms
  // does not move it, so returned references hold until the cache is cleared.
  Program& program = shader->programs[form];
  if (!program.name) {
    // The larger count wins if both bits are set. Form 37, which is Skinned, ThreeClips and
    // TwoPages, yields CLIPS 3, PAGES 2 and SKINNED.
    int clips = form & ThreeClips ? 3 : form & OneClip ? 1 : 0;
    std::string defines = Format("#define CLIPS {0}\n", clips) + std::string(shader->defines);
    defines += Format("#define PAGES {0}\n", form & FourPages ? 4 : form & TwoPages ? 2 : 1);
    if (form & Masked) defines += "#define MASK\n";
    if (form & Skinned) defines += "#define SKINNED\n";
    if (form & Crowded) defines += "#define CROWDED\n";
    bool sky = shader->name == "sky";
    const char* vertex = sky ? kSkyVertex : shader->widget ? kWidgetVertex : kSurfaceVertex;
    const char* fragment = sky ? kSkyFragment : shader->widget ? kWidgetFragment : kSurfaceFragment;
    // Replaces only the fragment stage, so shadow casters are still placed by the shader's own
    // vertex code.
    if (form & Caster) fragment = kCasterFragment;
    GLuint parts[] = {Compile(GL_VERTEX_SHADER, {kShaderHead, defines, kFrame, kClipVertex, vertex}),
                      Compile(GL_FRAGMENT_SHADER, {kShaderHead, defines, kFrame, kClipFragment, fragment})};
    program.name = glCreateProgram();
    for (GLuint part : parts) glAttachShader(program.name, part);
    glLinkProgram(program.name);
    // Only marks them: attached shaders live on until the program is deleted.
    for (GLuint part : parts) glDeleteShader(part);
    GLint linked = 0;
    glGetProgramiv(program.name, GL_LINK_STATUS, &linked);
    if (!linked) {
      char log[2000] = "";
      glGetProgramInfoLog(program.name, sizeof log, nullptr, log);
      throw std::runtime_error(std::string("a shader does not link: ") + log);
    }
    // Gives -1 for a uniform that this form does not have; OpenGL ignores values set at location
    // -1.
    auto find = [&](const char* name) { return glGetUniformLocation(program.name, name); };
    program.world = find("world");
    program.surface = find("surface");
    program.tint = find("tint");
    program.bones = find("bones");
    program.firstRow = find("firstRow");
    program.clip = find("clipSpace");
    program.clipRegion = find("clipRegion");
    program.clipSoftness = find("clipSoftness");
    // glUniform1i writes to the current program, so this must come before the samplers are set.
    glUseProgram(program.name);
    // The position in this list is the texture unit: pages take 0 to 3, the mask 4, shadow maps 5
    // and 6, poses 7. Callers of BindTexture() must use the same numbers.
    const char* samplers[] = {"picture", "picture1",   "picture2",   "picture3",
                              "mask",    "shadows[0]", "shadows[1]", "poses"};
    for (int i = 0; i < 8; ++i)
      if (int place = find(samplers[i]); place >= 0) glUniform1i(place, i);
    if (GLuint block = glGetUniformBlockIndex(program.name, "Frame"); block != GL_INVALID_INDEX)
      glUniformBlockBinding(program.name, block, 0);
  }
  // Needed for programs found in the cache; callers can set uniforms right after Use().
  glUseProgram(program.name);
  return program;
}

Vector4 ToLinear(const Color& color) {
  // The sRGB curve, with its straight piece near black: 0.5 becomes about 0.214. Alpha is already
  // linear and passes unchanged.
  auto part = [](float c) { return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f); };
  return {part(color.r), part(color.g), part(color.b), color.a};
}

void BindTexture(int unit, const std::shared_ptr<Texture>& texture) {
  static const auto white = [] {
    Picture picture(1, 1);
    picture.pixels.assign(4, 255);
    return std::make_shared<Texture>(std::move(picture));
  }();
  // Selects the unit first, since glBindTexture acts on the active one.
  glActiveTexture(GL_TEXTURE0 + static_cast<unsigned>(unit));
  unsigned name = (texture ? texture : white)->Use();
  glBindTexture(GL_TEXTURE_2D, name);
}

void SetBlending(Blending blending) {
  // Mix and Add share the function below and differ in the alpha that the shader writes. Over a
  // background of 0.5, a colour of 0.2 gives 0.45 with alpha 0.5, and 0.7 with alpha 0.
  if (blending == Blending::None) return glDisable(GL_BLEND);
  glEnable(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);  // premultiplied alpha; additive has alpha 0
}
