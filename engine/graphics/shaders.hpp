/*
 * GLSL ES 3.00 source pieces that are joined into whole programs. The head must come first, since
 * #version has to open a shader, and the clip pieces must precede the mains that call Clip and
 * Clipped. Surface and sky code read camera, sun, haze and sky values from the shared Frame block,
 * while widgets get by with their own uniforms. Vertex stages place the points and work out what
 * can be interpolated; fragment stages turn that into colours premultiplied by alpha.
 */
#pragma once
// The sources of all shaders. One surface program serves every mesh; defines choose its form.

inline constexpr char kShaderHead[] = R"(#version 300 es
precision highp float;
precision highp int;
precision highp sampler2DShadow;
)";

// With std140, each mat4 takes 64 bytes and each vec4 16, so shadowSpace starts at byte 128 and
// eye at 256. A member added or moved here must change in the uploaded block too. The two curves
// map 0 to 0 and 1 to 1. FromLinear clamps its result as well, because the polynomial dips below
// zero for very dark colours.
inline constexpr char kFrame[] = R"(
layout(std140) uniform Frame {
  mat4 view, viewProjection;
  mat4 shadowSpace[2];
  vec4 eye;
  vec4 sun, sunFrom, above, below, edge;
  vec4 haze, hazeRange;
  vec4 skyTop, skyMiddle, skyBottom;
};
vec3 ToLinear(vec3 c) { return c * (c * (c * 0.305306011 + 0.682171111) + 0.012522878); }
vec3 FromLinear(vec3 c) {  // roots are cheaper than powers
  c = max(c, vec3(0));
  vec3 a = sqrt(c), b = sqrt(a), d = sqrt(b);
  return max(0.662002687 * a + 0.684122060 * b - 0.323583601 * d - 0.0225411470 * c, vec3(0));
}
)";

// CLIPS regions, each given by a matrix into its space, centre and half size, and softness.
inline constexpr char kClipVertex[] = R"(
#if CLIPS
uniform mat4 clipSpace[CLIPS];
out vec2 clipPoint[CLIPS];
void Clip(vec4 p) { for (int i = 0; i < CLIPS; ++i) clipPoint[i] = (clipSpace[i] * p).xy; }
#else
void Clip(vec4 p) {}
#endif
)";
// A region's share is the distance to its nearest edge divided by the softness: with half size 10,
// softness 4 and a point 8 from the centre, (10 - 8) / 4 gives 0.5. Points outside turn negative
// and clamp to 0. Shares multiply, so a pixel must lie inside all regions. The lower limit of the
// softness prevents division by zero and gives a hard edge.
inline constexpr char kClipFragment[] = R"(
#if CLIPS
uniform vec4 clipRegion[CLIPS];
uniform vec2 clipSoftness[CLIPS];
in vec2 clipPoint[CLIPS];
float Clipped() {
  float share = 1.0;
  for (int i = 0; i < CLIPS; ++i) {
    vec2 inside = (clipRegion[i].zw - abs(clipPoint[i] - clipRegion[i].xy)) / max(clipSoftness[i], vec2(0.0001));
    share *= clamp(min(inside.x, inside.y), 0.0, 1.0);
  }
  return share;
}
#else
float Clipped() { return 1.0; }
#endif
)";

// In software rendering, uniforms are slow to read per pixel, so the vertex shader computes all it can.
inline constexpr char kSurfaceVertex[] = R"(
layout(location = 0) in vec3 position;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec2 uv;
layout(location = 3) in vec4 color;
layout(location = 4) in uvec4 joints;
layout(location = 5) in vec4 weights;
uniform mat4 world;
uniform vec4 surface;  // scale and offset of the texture
#ifdef CROWDED
layout(location = 6) in uint owner;
uniform highp sampler2D poses;  // a row for each owner
uniform int firstRow;
vec4 Bone(int i) { return texelFetch(poses, ivec2(i, firstRow + int(owner)), 0); }
#elif defined(SKINNED)
uniform vec4 bones[192];  // three rows per bone
vec4 Bone(int i) { return bones[i]; }
#endif
uniform vec4 tint;
out vec2 atUv;
out vec4 atColor;
#ifdef LIT
out vec3 atNormal, atEye, atAmbient, atShadow[2];
out float atFacing;
#endif
void main() {
  vec3 place, n;
#ifdef SKINNED
  vec4 x = vec4(0), y = vec4(0), z = vec4(0);
  for (int i = 0; i < 4; ++i) {
    int bone = int(joints[i]) * 3;
    x += Bone(bone) * weights[i];
    y += Bone(bone + 1) * weights[i];
    z += Bone(bone + 2) * weights[i];
  }
  vec4 p = vec4(position, 1);
  place = vec3(dot(x, p), dot(y, p), dot(z, p));
  n = vec3(dot(x.xyz, normal), dot(y.xyz, normal), dot(z.xyz, normal));
#else
  place = (world * vec4(position, 1)).xyz;
  n = mat3(world) * normal;
#endif
  atUv = uv * surface.xy + surface.zw;
  atColor = color * tint;
#ifdef LIT
  atNormal = n = normalize(n);
  atEye = eye.xyz - place * eye.w;
  atAmbient = mix(below.rgb, above.rgb, n.y * 0.5 + 0.5);
  atFacing = dot(n, sunFrom.xyz);
  vec4 lifted = vec4(place + n * (0.012 + 0.03 * (1.0 - max(atFacing, 0.0))), 1);  // else surfaces shade themselves
  for (int i = 0; i < 2; ++i) atShadow[i] = (shadowSpace[i] * lifted).xyz * 0.5 + 0.5;
#endif
  Clip(vec4(place, 1));
  gl_Position = viewProjection * vec4(place, 1);
}
)";

// Blended or clipped texels are divided by their alpha first, as the result is multiplied by the
// full alpha at the end. Points outside a shadow map count as lit. hazeRange holds start, one over
// length, strength, and in w the darkness of shadows: 0.6 leaves 0.4 of the sun in full shade. The
// HAZE power turns an alpha of 0.5 into about 0.38 for black and 0.62 for white. Sampler arrays
// need constant indices in this GLSL version, hence shadows[0] and shadows[1] are written out.
inline constexpr char kSurfaceFragment[] = R"(
in vec2 atUv;
in vec4 atColor;
uniform sampler2D picture, mask;
out vec4 result;
#ifdef LIT
in vec3 atNormal, atEye, atAmbient, atShadow[2];
in float atFacing;
uniform sampler2DShadow shadows[2];
float Tap(sampler2DShadow map, vec3 at, vec2 texels) {
  return texture(map, at + vec3(texels / vec2(textureSize(map, 0)), 0));
}
float OnMap(vec3 at, float lit) { return any(greaterThan(abs(at - 0.5), vec3(0.5))) ? 1.0 : lit; }
// Shadow lookups cost most of a pixel. Moving shadows need two, else their edges crawl.
float Lit(vec3 still, vec3 moving) {
  float figures = Tap(shadows[1], moving, vec2(0.9, 0.4)) + Tap(shadows[1], moving, vec2(-0.9, -0.4));
  return min(OnMap(still, texture(shadows[0], still)), OnMap(moving, figures / 2.0));
}
#endif
void main() {
  vec4 texel = texture(picture, atUv);
  float alpha = texel.a * atColor.a * Clipped();
#ifdef MASK
  alpha *= texture(mask, atUv).a;
#endif
#if defined(BLENDED) || CLIPS
  if (alpha < 0.004) discard;
  texel.rgb /= max(texel.a, 0.004);
#endif
  vec3 color = texel.rgb * atColor.rgb;
#ifdef LIT
  vec3 n = normalize(atNormal);
  float far = length(atEye);
  vec3 toEye = atEye / far;
  float light = max(atFacing, 0.0) * (1.0 - hazeRange.w * (1.0 - Lit(atShadow[0], atShadow[1])));
  color = ToLinear(color) * (sun.rgb * light + atAmbient);
#ifdef BRASS
  vec3 mirrored = reflect(-toEye, n);
  float shine = pow(max(dot(mirrored, sunFrom.xyz), 0.0), 12.0);
  color += vec3(0.30, 0.24, 0.12) * (sun.rgb * shine * step(0.001, light) * 2.0 + mix(below.rgb, above.rgb, mirrored.y * 0.5 + 0.5));
#endif
#ifdef AVATAR
  float rim = 1.0 - max(dot(n, toEye), 0.0);
  rim *= rim;
  color += edge.rgb * rim * rim * clamp(1.0 + 1.4 * n.y, 0.0, 1.0);  // none on surfaces that face down
#endif
  color = mix(color, haze.rgb, hazeRange.z * clamp((far - hazeRange.x) * hazeRange.y, 0.0, 1.0));
  color = FromLinear(color);
#endif
#ifdef ADDING
  result = vec4(color * alpha, 0);
#else
#ifdef HAZE
  // Blending is in sRGB, not linear: this keeps glows from being too weak, and shades too strong.
  alpha = pow(alpha, mix(1.4, 0.68, dot(color * color, vec3(0.3, 0.59, 0.11))));
#endif
  result = vec4(color * alpha, alpha);
#endif
}
)";

// Only depth is written. No texture is read and nothing is discarded, so a cut-out picture casts
// the shadow of its whole mesh.
inline constexpr char kCasterFragment[] = R"(
void main() {}
)";

// Only page 0 goes through the scale and offset in `surface`; other pages use their coordinates
// unchanged. Colour is premultiplied after tinting, so white at alpha 0.5 becomes 0.5 in all four
// channels. Clip gets the untransformed position here, unlike in the surface shader, so clipSpace
// must start from the object's space.
inline constexpr char kWidgetVertex[] = R"(
layout(location = 0) in vec3 position;
layout(location = 1) in vec2 uv;
layout(location = 2) in vec4 color;
layout(location = 3) in uint page;
layout(location = 4) in vec2 maskUv;
uniform mat4 world;  // from the object to the screen
uniform vec4 surface;
uniform vec4 tint;
out vec2 atUv, atMask;
out vec4 atColor;
flat out uint atPage;
void main() {
  atUv = page == 0u ? uv * surface.xy + surface.zw : uv;
  atMask = maskUv;
  vec4 c = color * tint;
  atColor = vec4(c.rgb * c.a, c.a);
  atPage = page;
  Clip(vec4(position, 1));
  gl_Position = world * vec4(position, 1);
}
)";

// PAGES above 2 adds pages 2 and 3 together. Colours are premultiplied, so clip and mask scale all
// four channels alike. ADDING clears alpha last, so that premultiplied blending keeps all of what
// lies behind.
inline constexpr char kWidgetFragment[] = R"(
in vec2 atUv, atMask;
in vec4 atColor;
flat in uint atPage;
uniform sampler2D picture, picture1, picture2, picture3, mask;
out vec4 result;
void main() {
  // In software rendering each page costs a lookup per pixel, used or not.
  vec4 texel = texture(picture, atUv);
#if PAGES > 1
  if (atPage == 1u) texel = texture(picture1, atUv);
#endif
#if PAGES > 2
  if (atPage == 2u) texel = texture(picture2, atUv);
  if (atPage == 3u) texel = texture(picture3, atUv);
#endif
  texel *= atColor * Clipped();
#ifdef MASKED
  texel *= texture(mask, atMask).a;
#endif
#ifdef GREY
  texel.rgb = vec3(dot(texel.rgb, vec3(0.3, 0.59, 0.11)));
#endif
#ifdef ADDING
  texel.a = 0.0;
#endif
  result = texel;
}
)";

// Three vertex numbers give the corners (-1, -1), (3, -1) and (-1, 3): one triangle that covers
// the screen without a vertex buffer. Subtracting the near point from the far one gives the view
// ray without needing the eye's position. Depth 1 puts the sky on the far plane.
inline constexpr char kSkyVertex[] = R"(
uniform mat4 world;  // from the screen back into the world
out vec3 direction;
void main() {
  vec2 corner = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
  vec4 far = world * vec4(corner, 1, 1), near = world * vec4(corner, -1, 1);
  direction = far.xyz / far.w - near.xyz / near.w;
  gl_Position = vec4(corner, 1, 1);
}
)";

// `height` is the sine of the angle above the horizon. A value of 0.06 is halfway from bottom to
// middle colour, 0.41 halfway from middle to top, and from 0.7 up it is all top. The pieces meet
// at 0 and 0.12, so no seam shows.
inline constexpr char kSkyFragment[] = R"(
in vec3 direction;
out vec4 result;
void main() {
  float height = normalize(direction).y;
  vec3 c = height < 0.0 ? skyBottom.rgb : height < 0.12 ? mix(skyBottom.rgb, skyMiddle.rgb, height / 0.12)
                                                        : mix(skyMiddle.rgb, skyTop.rgb, smoothstep(0.12, 0.7, height));
  result = vec4(c, 1);
}
)";
