"""Place: turns shapes into a scene with one palette, baked soft shade, marks and cameras; saves and renders it.

Scenes are built with z up; the front of things looks to -y. Saved files follow glTF (y up, front +z)."""
import bpy, json, math, os, struct, sys
from mathutils import Matrix, Vector, Euler
from mathutils.bvhtree import BVHTree
from shapes import Shape

SIT, RIDE = 0.20, 0.24      # height of a seat above the origin of a sitting and of a riding figure 1 unit high
UNIT = 1.0          # height of a figure in rooms; 1.5 saves all rooms and pieces half as large again
HERE = os.path.dirname(os.path.abspath(__file__))
OUT = os.path.dirname(HERE)

PALETTE = {
    # the interface's materials
    'ink': '2b1322', 'wine': '4a1d35', 'plum': '6a2f4c', 'rose': '74425a', 'skin': 'fff4df', 'linen': 'f8e4c4',
    'straw': 'e6cba0', 'peach': 'f0cfa4', 'sun': 'ffbf2f', 'honey': 'd98307', 'lagoon': '2cc9b5', 'deep': '0d6f68',
    'coral': 'ff7d55', 'madder': 'c23a1d', 'red': 'e0234a', 'blue': '316aef',
    # scenery: paler and simpler than avatars
    'clay': 'dd9a68', 'clay2': 'd08a5b', 'clay3': 'b86a4c', 'brick': 'a4523f', 'sand': 'f3cf98', 'path': 'fae0b0',
    'stone': 'e3b98e', 'leaf': '69a553', 'leaf2': '83b95c', 'leaf3': '4f8b4d', 'trunk': '8c4a3a', 'wood': 'c47f4e',
    'wood2': 'a9633f', 'plaster': 'fbdcae', 'pink': 'f2a48c', 'teal': '3fb3a6', 'teal2': '2b8f88', 'cloth': 'f4ead2',
    'water': '43b3ad', 'water2': '7fd0c0', 'foam': 'd8f3e2', 'tin': 'b9a3ad', 'mustard': 'e9a53c', 'denim': '4d7fa8',
    # distance, sky and light (drawn unlit)
    'sky0': '2a7f93', 'sky1': '3a93a2', 'sky2': '8fc7b4', 'sky3': 'f7dfa4', 'sky4': 'ffb878', 'sky5': 'ff9460',
    'far0': 'f4b27c', 'far1': 'e99a70', 'far2': 'd9805f', 'far3': 'c0644f', 'cloud': 'fdeccb', 'lamp': 'fff3c4',
    'window': 'ffdf8e', 'pane': '7a3a4c', 'white': 'ffffff', 'sunray': 'ffe9b0', 'shade': '5a1c4a',
    'dusk0': '1f5d6a', 'dusk1': '3d7a7c', 'dusk2': 'b0705f', 'dusk3': '43182f', 'dusk4': '6b2b41', 'dusk5': '8d4450',
}
NAMES = list(PALETTE)
CELLS = 8                                       # the palette texture has 8 x 8 cells of 8 pixels

# How the engine lights a place; `render` below does the same. Colours are sRGB, strengths multiply linear colours.
LIGHTS = {   # sun: colour, strength; sunFrom: where it stands; above, below: light on faces that look up and down
    'golden': {'sun': ['ffe2b0', 1.12], 'sunFrom': [-0.50, -0.58, 0.64], 'above': 'ae939c', 'below': 'b07a72', 'fog': 'f0a676'},
    'dusk': {'sun': ['ffc890', 0.90], 'sunFrom': [-0.50, -0.58, 0.64], 'above': '8a7c98', 'below': '8a4c5c', 'fog': '7a3a4e'},
    'inside': {'sun': ['ffe2b0', 0.92], 'sunFrom': [-0.45, -0.62, 0.64], 'above': 'b8a09c', 'below': 'b4877a', 'fog': 'f0a676'},
}
TO_ENGINE = Matrix(((-1, 0, 0), (0, 0, 1), (0, -1, 0)))          # source axes to the engine's left-handed ones
SEATS = {                                                       # fixed local position and Euler angles of sitters
    'chair': ((0, 0, 0.03), (90, 0, 0)), 'lounger': ((0, 0, 0.1), (90, 0, 0)), 'horse': ((0, 0, -0.68), (0, 90, 90)),
    'swing': ((-0.4, 0, 0), (-90, -90, 0)), 'doll_right': ((-1.01, 0.19, 0), (90, 0, 0)), 'doll_left': ((0.23, -0.94, 0.06), (90, 0, 0)),
    'house_chair': ((-0.02, 0, -0.02), (0, -90, -90)), 'house_sofa': ((0, 0, -0.01), (90, 0, 0)), 'house_bed': ((0, 0, 0), (90, 0, 0)),
}


def engine_turn(x, y, z):
    """Rotation of engine Euler angles: about z first, then x, then y."""
    r = lambda a, axis: Matrix.Rotation(math.radians(a), 3, axis)
    return r(y, 'Y') @ r(x, 'X') @ r(z, 'Z')


def linear(hexa):
    c = [int(hexa[i:i + 2], 16) / 255 for i in (0, 2, 4)]
    return [v / 12.92 if v <= 0.04045 else ((v + 0.055) / 1.055) ** 2.4 for v in c]


def palette_image():
    path = os.path.join(OUT, 'palette.png')
    im = bpy.data.images.new('palette', CELLS * 8, CELLS * 8)
    px = [0.0] * (CELLS * CELLS * 64 * 4)
    for k, name in enumerate(NAMES):
        rgb = [int(PALETTE[name][i:i + 2], 16) / 255 for i in (0, 2, 4)]
        for y in range(8):
            for x in range(8):
                at = (((k // CELLS) * 8 + y) * CELLS * 8 + (k % CELLS) * 8 + x) * 4
                px[at:at + 4] = rgb + [1.0]
    im.pixels = px
    im.filepath_raw, im.file_format = path, 'PNG'
    im.save()
    im.pack()
    return im


def uv_of(colour):
    k = NAMES.index(colour)
    return (k % CELLS + 0.5) / CELLS, (k // CELLS + 0.5) / CELLS


class Place:
    def __init__(self, name, light='golden', fog=(30, 90, 0.55), reach=1.3, figure=1.0, scenery=True):
        bpy.ops.wm.read_factory_settings(use_empty=True)
        self.name, self.light, self.fog, self.reach, self.figure = name, light, fog, reach, figure
        self.scene = bpy.context.scene
        self.image = palette_image()
        self.marks, self.cameras, self.shapes, self.extra = {}, {}, [], {}
        self.kinds, self.solids, self.root = {}, [], None
        self.root = self.mark('m_Scene') if scenery else None

    # --- contents ---
    def shape(self, name, kind='paint', parent=None, soft=True, under=None, **frame):
        """A new Shape. Kinds: paint (lit), glow (unlit), haze (see-through light or shade), hidden (touch, walking).
        Without `soft` it neither gets nor gives baked shade; 'gives' is for large grounds.
        `under` hangs it below a mark without moving it."""
        s = Shape(name)
        s.soft, s.under = soft, under
        s.kind, s.parent, s.place = kind, parent or self.root, frame
        self.shapes.append(s)
        return s

    def mark(self, name, x=0, y=0, z=0, turn=0, parent=None, tilt=0, **about):
        """A named empty node. It looks to -y when its turn is 0."""
        o = bpy.data.objects.new(name, None)
        o.empty_display_size = 0.3
        o.location, o.rotation_euler = (x, y, z), (math.radians(tilt), 0, math.radians(turn))
        if name != 'm_Scene':
            o.scale = (self.figure,) * 3
        if parent:
            o.parent = parent if not isinstance(parent, str) else bpy.data.objects[parent]
        for k, v in about.items():
            o[k] = v
        self.scene.collection.objects.link(o)
        self.marks[name] = o
        return o

    def row(self, name, points):
        """An array of marks: name_0, name_1, ... from (x, y, z, turn) tuples."""
        for i, p in enumerate(points):
            self.mark('%s_%d' % (name, i), *p)

    def walk(self, outline, blocks=()):
        """Where one may walk: a flat outline, and upright blocks (x, y, width, depth, turn) that stand in the way."""
        self.shape('walk_area', 'hidden').sheet(outline, 'white')
        b = self.shape('walk_blocks', 'hidden')
        for x, y, w, d, turn in blocks:
            with b.at(x, y, 0, turn):
                b.box(w, d, 1.2, 'white')

    def shots(self, suffix, shots):
        """Camera moves by name: keys of (seconds, position, point looked at, field of view)."""
        for name, keys in shots.items():
            out = []
            for t, at, look, fov in keys:
                o = bpy.data.objects.new('shot', None)
                o.matrix_world = Matrix.Translation(at) @ (Vector(look) - Vector(at)).to_track_quat('-Z', 'Y').to_matrix().to_4x4()
                out.append(dict(time=t, fov=fov, **pose(o, True)))
                bpy.data.objects.remove(o)
            self.extra.setdefault('shots' + suffix, {})[name] = out

    def people(self, *names, poses=('dance', 'jump', 'wave', 'stand'), scale=1.0, first=0):
        """Stand-in figures on marks, for pictures."""
        import people
        for i, n in enumerate(names):
            m = self.marks[n]
            people.put(self, *m.location, turn=math.degrees(m.rotation_euler.z), look=i + first, pose=poses[i % len(poses)], scale=scale)

    def seat(self, name, kind, x, y, z=0, turn=0, parent=None, **about):
        """A mark for a thing to sit on. (x, y, z) is where the sitter's origin shall be, looking to -y: SIT below the seat.
        The game sets fixed local offsets and angles on sitters (SEATS); the mark's own axes undo them."""
        offset, angles = SEATS[kind]
        local = engine_turn(*angles)
        b = Matrix.Rotation(math.radians(turn), 3, 'Z')
        axes = TO_ENGINE @ b @ TO_ENGINE.transposed() @ local.transposed()            # engine axes of the mark
        o = self.mark(name, parent=parent, **about)
        at = Vector((x, y, z)) - TO_ENGINE.transposed() @ (axes @ Vector(offset)) * self.figure
        o.matrix_local = Matrix.Translation(at) @ (TO_ENGINE.transposed() @ axes @ TO_ENGINE).to_4x4() @ Matrix.Scale(self.figure, 4)
        return o

    def camera(self, name, position, look=None, fov=40, pitch=None, yaw=0.0, save=True):
        """A camera by the point it looks at, or by pitch (down) and yaw (to the right) in degrees."""
        data = bpy.data.cameras.new(name)
        data.sensor_fit, data.angle, data.clip_end, data.clip_start = 'VERTICAL', math.radians(fov), 300, 0.05
        o = bpy.data.objects.new(name, data)
        o.location = position
        if look:
            o.rotation_euler = (Vector(look) - Vector(position)).to_track_quat('-Z', 'Y').to_euler()
        else:
            o.rotation_euler = (math.radians(90 - pitch), 0, math.radians(-yaw))
        self.scene.collection.objects.link(o)
        self.cameras[name] = (o, fov, save)
        return o

    def clip(self, o, clip, seconds, **curves):
        """Keys for a named clip at 30 frames a second: rotation_euler or location = [(share of the time, value), ...]."""
        action = bpy.data.actions.new('%s %s' % (clip, o.name))
        for path, keys in curves.items():
            for axis in range(3):
                curve = action.fcurves.new(path, index=axis)
                for t, value in keys:
                    v = math.radians(value[axis]) if path == 'rotation_euler' else value[axis]
                    curve.keyframe_points.insert(t * seconds * 30, v).interpolation = 'LINEAR'
        track = (o.animation_data or o.animation_data_create()).nla_tracks.new()
        track.name = clip
        track.strips.new(clip, 0, action)

    # --- from shapes to objects ---
    def build(self, shade=True):
        for s in self.shapes:
            if not s.faces:
                continue
            me = bpy.data.meshes.new(s.name)
            me.from_pydata([tuple(v) for v in s.verts], [], s.faces)
            o = bpy.data.objects.new(s.name, me)
            self.scene.collection.objects.link(o)
            fr = s.place
            o.location = (fr.get('x', 0), fr.get('y', 0), fr.get('z', 0))
            o.rotation_euler = (math.radians(fr.get('tilt', 0)), math.radians(fr.get('roll', 0)), math.radians(fr.get('turn', 0)))
            if s.parent:
                o.parent = bpy.data.objects[s.parent] if isinstance(s.parent, str) else s.parent
            uv = me.uv_layers.new(name='UVMap').data
            col = me.vertex_colors.new(name='Col').data
            kinds = []
            for p in me.polygons:
                name = s.colours[p.index]
                kind = s.kind
                if name.endswith('*'):
                    name, kind = name[:-1], 'glow'
                elif name.startswith('brass'):
                    name, kind = ('sun' if name == 'brass' else 'honey'), 'brass'
                if kind not in kinds:
                    kinds.append(kind)
                    me.materials.append(self.material(kind))
                p.material_index = kinds.index(kind)
                p.use_smooth = True
                u = uv_of(name)
                for li in p.loop_indices:
                    uv[li].uv = u
                    col[li].color = s.tints[me.loops[li].vertex_index]
            me.use_auto_smooth, me.auto_smooth_angle = True, math.radians(61)
            if s.kind in ('haze', 'hidden', 'glow'):
                o.visible_shadow = False
            if s.kind == 'hidden':
                o.hide_render = True
                o['visible'] = False
            else:
                w = o.modifiers.new('even normals', 'WEIGHTED_NORMAL')
                w.keep_sharp = True
            s.object = o
            if s.kind == 'paint' and s.soft:
                self.solids.append((o, s.soft))
        self.scene.view_layers[0].update()
        for s in self.shapes:
            if s.under and s.faces:
                s.object.parent = self.marks[s.under]
                s.object.matrix_parent_inverse = self.marks[s.under].matrix_world.inverted()
        self.scene.view_layers[0].update()
        if shade:
            self.bake()

    def bake(self):
        """Soft shade in the vertex colours: how much of the sky each corner sees, tinted plum."""
        verts, tris = [], []
        for o, _ in self.solids:
            o.data.calc_loop_triangles()
            base = len(verts)
            verts += [o.matrix_world @ v.co for v in o.data.vertices]
            tris += [tuple(base + k for k in t.vertices) for t in o.data.loop_triangles]
        if not tris:
            return
        tree = BVHTree.FromPolygons(verts, tris)
        rays = []
        for i in range(10):                                       # a spiral over the half sphere, denser at its top
            r, a = math.sqrt((i + 0.5) / 10), i * 2.39996
            rays.append(Vector((r * math.cos(a), r * math.sin(a), math.sqrt(max(0.02, 1 - r * r)))))
        low, reach = linear('a06a86'), self.reach
        for o, soft in self.solids:
            if soft == 'gives':
                continue
            me, mw = o.data, o.matrix_world
            col, known = me.vertex_colors['Col'].data, {}
            rot = mw.to_3x3()
            for p in me.polygons:
                n = (rot @ p.normal).normalized()
                t = n.orthogonal().normalized()
                b = n.cross(t)
                mid = mw @ p.center
                for li in p.loop_indices:
                    vi = me.loops[li].vertex_index
                    key = (vi, round(n.x, 1), round(n.y, 1), round(n.z, 1))
                    ao = known.get(key)
                    if ao is None:
                        at = (mw @ me.vertices[vi].co)
                        d = mid - at
                        at = at + d * min(0.12, 0.08 / max(d.length, 1e-3)) + n * 0.012
                        seen = 0.0
                        for r in rays:
                            hit = tree.ray_cast(at, t * r.x + b * r.y + n * r.z, reach)
                            seen += 1.0 if hit[0] is None else 0.85 * (hit[3] / reach)
                        ao = known[key] = min(1.0, seen / len(rays) * 1.06)
                    tint = col[li].color
                    col[li].color = [tint[i] * (low[i] + (1 - low[i]) * ao) ** (1 / 2.2) for i in range(3)] + [tint[3]]

    def material(self, kind, picture=None):
        """The material of a kind; people in pictures bring a picture of their own."""
        key = kind if not picture else kind + picture
        if key in self.kinds:
            return self.kinds[key]
        m = self.kinds[key] = bpy.data.materials.new(kind)
        m['kind'], m['picture'] = kind, picture or ''
        m.use_nodes = True
        m.use_backface_culling = kind != 'haze'
        nodes, links = m.node_tree.nodes, m.node_tree.links
        shader = nodes['Principled BSDF']
        tex = nodes.new('ShaderNodeTexImage')
        tex.image, tex.interpolation = self.image, 'Closest'
        links.new(tex.outputs['Color'], shader.inputs['Base Color'])
        shader.inputs['Roughness'].default_value = 0.35 if kind == 'brass' else 0.8
        shader.inputs['Metallic'].default_value = 0.0
        return m

    def triangles(self):
        return sum(len(p.vertices) - 2 for s in self.shapes if s.kind != 'hidden' and s.name != 'stand_ins' and s.faces for p in s.object.data.polygons)

    # --- saving ---
    def save(self, folder='', turn=0):
        """Write the .glb; returns what index.json says of it. `turn` 180 is for places built as seen from the south.
        To be called before `render`, which changes the materials."""
        size = UNIT if self.figure == 1 else 1.0
        self.turn(turn, size)
        for o in self.scene.objects:
            o.select_set(not o.name.startswith('stand_ins'))
        for name, (o, fov, keep) in self.cameras.items():
            o.select_set(keep)
        path = os.path.join(OUT, folder, self.name + '.glb')
        os.makedirs(os.path.dirname(path), exist_ok=True)
        keep_corner_colours()
        bpy.ops.export_scene.gltf(filepath=path, use_selection=True, export_apply=True, export_cameras=True, export_extras=True,
                                  export_yup=True, export_animations=True, export_nla_strips=True, export_force_sampling=False, export_colors=True)
        finish(path)
        about = {'file': os.path.join(folder, self.name + '.glb'), 'triangles': self.triangles(), 'light': self.light}
        about['marks'] = {n: pose(o) for n, o in sorted(self.marks.items())}
        about['cameras'] = {n: dict(pose(o, True), fov=fov) for n, (o, fov, keep) in self.cameras.items() if keep}
        about['figure'] = self.figure * size
        sun = TO_ENGINE @ Matrix.Rotation(math.radians(turn), 3, 'Z') @ Vector(LIGHTS[self.light]['sunFrom'])
        about['sunFrom'] = [round(v, 3) for v in sun]
        about['fog'] = {'from': self.fog[0] * size, 'to': self.fog[1] * size, 'most': self.fog[2]}
        about.update(sized(self.extra, size))
        self.turn(-turn, 1 / size)
        return about

    def turn(self, degrees, size=1.0):
        """Turn and size the whole place about its origin."""
        if degrees or size != 1:
            for o in self.scene.objects:
                if not o.parent:
                    o.matrix_world = Matrix.Scale(size, 4) @ Matrix.Rotation(math.radians(degrees), 4, 'Z') @ o.matrix_world
            self.scene.view_layers[0].update()

    # --- pictures ---
    def render(self, camera, file, light=None, size=(960, 640), samples=20, hide=()):
        """A picture with the lights of LIGHTS, as the engine is to draw it; `hide` names nodes left out with all below."""
        L = LIGHTS[light or self.light]
        sc = self.scene
        for m in self.kinds.values():
            paint(m, m['kind'], L, self.fog)
        for o in [o for o in sc.objects if o.type == 'LIGHT']:
            bpy.data.objects.remove(o)
        sun = bpy.data.lights.new('sun', 'SUN')
        sun.energy, sun.color, sun.angle = L['sun'][1] * math.pi, linear(L['sun'][0]), 0.01
        so = bpy.data.objects.new('sun', sun)
        so.rotation_euler = Vector(L['sunFrom']).to_track_quat('Z', 'Y').to_euler()
        sc.collection.objects.link(so)
        for o in sc.objects:
            if o.type == 'MESH':
                up = [o]
                while up[-1].parent:
                    up.append(up[-1].parent)
                o.hide_render = o.get('visible', 1) == 0 or any(u.name in hide for u in up)
        sc.render.engine = 'CYCLES'
        c = sc.cycles
        c.samples, c.use_denoising, c.use_adaptive_sampling, c.max_bounces = samples, False, False, 0
        c.diffuse_bounces = c.glossy_bounces = 0
        c.transparent_max_bounces = 24
        sc.render.resolution_x, sc.render.resolution_y = size
        sc.render.film_transparent = False
        sc.view_settings.view_transform = 'Standard'
        if not sc.world:
            sc.world = bpy.data.worlds.new('w')
        sc.world.use_nodes = True
        sc.world.cycles.sampling_method = 'NONE'
        sc.world.node_tree.nodes['Background'].inputs[1].default_value = 0
        sc.camera = self.cameras[camera][0]
        sc.render.image_settings.file_format, sc.render.image_settings.color_mode = 'PNG', 'RGB'
        sc.render.image_settings.compression, sc.render.dither_intensity = 100, 0
        sc.render.filepath = file if file.startswith('/') else os.path.join(OUT, 'renders', file)
        bpy.ops.render.render(write_still=True)


def sized(data, size):
    """Ranges and camera moves for another size of figures."""
    if isinstance(data, dict):
        return {k: [round(c * size, 3) for c in v] if k == 'position' else v if k in ('time', 'fov', 'angles') else sized(v, size) for k, v in data.items()}
    if isinstance(data, list):
        return [sized(v, size) for v in data]
    return round(data * size, 3) if isinstance(data, (int, float)) and not isinstance(data, bool) else data


def pose(o, is_camera=False):
    """Position and Euler degrees in the engine's left-handed axes (x right, y up, z ahead)."""
    place, turn, size = o.matrix_world.decompose()
    turn = turn.to_matrix()
    m = TO_ENGINE @ turn @ (Matrix.Diagonal((1, 1, -1)) if is_camera else TO_ENGINE.transposed())
    x = math.asin(max(-1, min(1, -m[1][2])))
    if abs(m[1][2]) > 0.9999:
        y, z = math.atan2(-m[2][0], m[0][0]), 0.0
    else:
        y, z = math.atan2(m[0][2], m[2][2]), math.atan2(m[1][0], m[1][1])
    r = lambda v: round(v, 3) + 0.0
    return {'position': [r(v) for v in TO_ENGINE @ place], 'angles': [r(math.degrees(a) % 360) for a in (x, y, z)]}


def paint(m, kind, L, fog):
    """Nodes that draw like the engine: sun with shadow + light from above and below + tinted shade, fog by distance."""
    t = m.node_tree
    t.nodes.clear()
    m.cycles.sample_as_light = False
    N, link = t.nodes.new, t.links.new

    def mix(mode, a, b, f=1.0):
        n = N('ShaderNodeMixRGB')
        n.blend_type = mode
        for i, v in ((0, f), (1, a), (2, b)):
            if hasattr(v, 'links'):
                link(v, n.inputs[i])
            else:
                n.inputs[i].default_value = v if i == 0 else (*v, 1)
        return n.outputs[0]

    tex = N('ShaderNodeTexImage')
    tex.image = bpy.data.images.load(m['picture'], check_existing=True) if m['picture'] else bpy.data.images['palette']
    tex.interpolation = 'Linear' if kind == 'face' else 'Closest'
    col = N('ShaderNodeVertexColor')
    col.layer_name = 'Col'
    base = mix('MULTIPLY', tex.outputs[0], col.outputs[0])
    out = N('ShaderNodeOutputMaterial')
    emit, seen = N('ShaderNodeEmission'), N('ShaderNodeLightPath')
    link(seen.outputs['Is Camera Ray'], emit.inputs['Strength'])               # what glows lights nothing else
    if kind not in ('glow', 'haze', 'hidden'):
        geo, sep, up = N('ShaderNodeNewGeometry'), N('ShaderNodeSeparateXYZ'), N('ShaderNodeMapRange')
        link(geo.outputs['Normal'], sep.inputs[0])
        link(sep.outputs[2], up.inputs[0])
        up.inputs[1].default_value = -1
        link(mix('MULTIPLY', base, mix('MIX', linear(L['below']), linear(L['above']), up.outputs[0])), emit.inputs[0])
        dif, add = N('ShaderNodeBsdfDiffuse'), N('ShaderNodeAddShader')
        link(base, dif.inputs[0])
        link(dif.outputs[0], add.inputs[0])
        link(emit.outputs[0], add.inputs[1])
        last = add.outputs[0]
        if kind == 'brass':
            shine, more = N('ShaderNodeBsdfGlossy'), N('ShaderNodeAddShader')
            shine.inputs['Roughness'].default_value = 0.42
            shine.inputs['Color'].default_value = (0.30, 0.24, 0.12, 1)
            link(last, more.inputs[0])
            link(shine.outputs[0], more.inputs[1])
            last = more.outputs[0]
        if kind == 'figure':                                                   # warm edge light on avatars
            facing, power, edge, more = N('ShaderNodeLayerWeight'), N('ShaderNodeMath'), N('ShaderNodeEmission'), N('ShaderNodeAddShader')
            facing.inputs['Blend'].default_value = 0.5
            power.operation, power.inputs[1].default_value = 'POWER', 4
            link(facing.outputs['Facing'], power.inputs[0])
            strength = N('ShaderNodeMath')
            strength.operation = 'MULTIPLY'
            link(power.outputs[0], strength.inputs[0])
            link(seen.outputs['Is Camera Ray'], strength.inputs[1])
            link(strength.outputs[0], edge.inputs['Strength'])
            edge.inputs[0].default_value = (0.20, 0.17, 0.10, 1)
            link(last, more.inputs[0])
            link(edge.outputs[0], more.inputs[1])
            last = more.outputs[0]
        far, ray, haze, fogged = N('ShaderNodeMapRange'), N('ShaderNodeCameraData'), N('ShaderNodeEmission'), N('ShaderNodeMixShader')
        link(ray.outputs['View Distance'], far.inputs[0])
        far.inputs[1].default_value, far.inputs[2].default_value, far.inputs[4].default_value = fog
        haze.inputs[0].default_value = (*linear(L['fog']), 1)
        link(seen.outputs['Is Camera Ray'], haze.inputs['Strength'])
        link(far.outputs[0], fogged.inputs[0])
        link(last, fogged.inputs[1])
        link(haze.outputs[0], fogged.inputs[2])
        last = fogged.outputs[0]
    else:
        link(base, emit.inputs[0])
        last = emit.outputs[0]
    if kind in ('haze', 'face'):
        clear, m2 = N('ShaderNodeBsdfTransparent'), N('ShaderNodeMixShader')
        link((tex if kind == 'face' else col).outputs['Alpha'], m2.inputs[0])
        link(clear.outputs[0], m2.inputs[1])
        link(last, m2.inputs[2])
        last = m2.outputs[0]
    link(last, out.inputs[0])


def keep_corner_colours():
    """Blender 3.4 writes corner colours by the number of their vertex, which mixes them up; write them by corner."""
    import numpy as np
    from io_scene_gltf2.blender.exp.gltf2_blender_gather_primitives_extract import PrimitiveCreator

    def colours(self, attr):
        layer = self.blender_mesh.color_attributes[self.blender_mesh.color_attributes.render_color_index]
        found = np.empty(len(layer.data) * 4, dtype=np.float32)
        layer.data.foreach_get('color', found)
        found = found.reshape(-1, 4)
        if attr['blender_domain'] == 'POINT':
            found = found[self.dots['vertex_index']]
        for i in range(4):
            self.dots[attr['gltf_attribute_name'] + str(i)] = found[:, i]
    PrimitiveCreator._PrimitiveCreator__get_color_attribute = colours


def finish(path):
    """Mark unlit and see-through materials in the saved file, and let it share the palette beside it."""
    data = open(path, 'rb').read()
    size = struct.unpack('<I', data[12:16])[0]
    doc, rest = json.loads(data[20:20 + size]), data[20 + size:]
    for m in doc.get('materials', []):
        if m['name'] in ('glow', 'haze'):
            m['extensions'] = {'KHR_materials_unlit': {}}
            doc['extensionsUsed'] = sorted(set(doc.get('extensionsUsed', [])) | {'KHR_materials_unlit'})
        if m['name'] == 'haze':
            m['alphaMode'], m['doubleSided'] = 'BLEND', True
    text = json.dumps(doc, separators=(',', ':')).encode()
    text += b' ' * (-len(text) % 4)
    with open(path, 'wb') as f:
        f.write(struct.pack('<4sIIII', b'glTF', 2, 20 + len(text) + len(rest), len(text), 0x4E4F534A) + text + rest)
