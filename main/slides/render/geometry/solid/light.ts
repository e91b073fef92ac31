// How faces look in the light: rigs of lamps, and the materials that they shine on.

import { hexRgb } from '../../../../office-graphics/colors'
import type { Scene3D } from '../../../../pptx/model'
import { apply, cameraMatrix, dot, rotZ, transposed, unit, type Matrix, type Vector } from './vectors'

/** Red, green and blue, 1 for a lamp of usual strength. */
type Strength = readonly [number, number, number]

/**
 * The direction is the way the light travels, so shade reverses it to find the lamp. It need not
 * have length 1, as shade scales it.
 */
interface Lamp {
  strength: Strength
  direction: Vector
  /** Adds a shine only. */
  isShineOnly?: boolean
}

/**
 * Ambient light reaches every face alike, whatever its direction. At 1, with lamps that only
 * shine, a material with ambient 1 keeps its own colour apart from the shine.
 */
interface LightRig {
  ambient: number
  lamps: readonly Lamp[]
}

/**
 * Diffuse and ambient scale the two kinds of light before they multiply the face's colour, whereas
 * shine is added on top as white.
 */
export interface Material {
  shine: number
  /** The higher, the smaller the shine. */
  sharpness: number
  diffuse: number
  ambient: number
  /** Faces that are seen edge-on are as much darker. */
  rim?: number
}

const lamp = (strength: number | Strength, x: number, y: number, z: number, isShineOnly = false): Lamp => ({
  strength: typeof strength === 'number' ? [strength, strength, strength] : strength,
  direction: [x, y, z],
  isShineOnly,
})

/**
 * Each entry is combined with all four pairs of directions below. legacyNormal1 lights an unturned
 * matte front with 0.153 + 0.671 + 0.183, about 1, and so nearly keeps its colour.
 */
const LEGACY: Record<string, readonly [ambient: number, key: number, fill: number]> = {
  legacyFlat: [0.305, 0.58, 0.29],
  legacyHarsh: [0.061, 0.793, 0.214],
  legacyNormal: [0.153, 0.671, 0.183],
}
/**
 * The order matters: the position plus one becomes the digit at the end of the rig's name.
 */
const LEGACY_DIRECTIONS: readonly (readonly [key: Vector, fill: Vector])[] = [
  [
    [0, 0, -0.2],
    [0, 0, -0.2],
  ],
  [
    [-1, -1, -0.2],
    [0, 1, -0.2],
  ],
  [
    [0, -1, -0.2],
    [0, 1, -0.2],
  ],
  [
    [1, -1, -0.2],
    [0, 1, -0.2],
  ],
]

/**
 * Also stands in for rigs that are not known. An unturned front gets 1.141 * 0.7093 + 0.5 *
 * 0.4686, about 1.04. The third lamp shines from behind and adds nothing there.
 */
const THREE_POINTS: LightRig = {
  ambient: 0,
  lamps: [lamp(1.141, -0.6515, -0.2693, -0.7093), lamp(0.5, 0.8482, 0.2469, -0.4686), lamp(1, 0.5634, -0.2812, 0.7769)],
}

/** Four lamps whose colours tell the time of day. */
const sky = (ambient: number, key: Strength, fill: Strength, top: Strength, back: Strength): LightRig => ({
  ambient,
  lamps: [
    lamp(key, -0.6515, -0.2693, -0.7093),
    lamp(fill, 0.8482, 0.2469, -0.4686),
    lamp(top, 0, -0.95, -0.3),
    lamp(back, 0.5634, -0.2812, 0.7769),
  ],
})

/**
 * A negative strength takes light away: an unturned front in brightRoom gets 1.5 - 0.5 = 1 from
 * the ambient light and the lamp that points straight at it, while walls square to it lose nothing
 * to that lamp.
 */
const LIGHT_RIGS = new Map<string, LightRig>([
  ['threePt', THREE_POINTS],
  [
    'balanced',
    { ambient: 0.13, lamps: [lamp(1.05, 0.5263, -0.4092, -0.7453), lamp(1, -0.9386, 0.3426, -0.041), lamp(0.5, 0.0934, 0.763, 0.6396)] },
  ],
  ['soft', { ambient: 0.3, lamps: [lamp(0.8, -0.6897, 0.2484, -0.6802)] }],
  ['contrasting', { ambient: 1, lamps: [lamp(1, 0, -1, 0, true), lamp(1, 0, 1, 0, true)] }],
  [
    'flat',
    {
      ambient: 1,
      lamps: [
        lamp(0.821, -0.9546, -0.1619, -0.2502, true),
        lamp([2.072, 2.54, 2.91], 0.0009, 0.8605, 0.5095, true),
        lamp(3.843, 0.6574, -0.7316, -0.1806, true),
      ],
    },
  ],
  [
    'brightRoom',
    { ambient: 1.5, lamps: [lamp(1, 0, -1, 0), lamp(1, 0.8227, -0.1882, -0.5364, true), lamp(-0.5, 0, 0, -1), lamp(0.5, 0, 1, 0)] },
  ],
  [
    'flood',
    {
      ambient: 0.13,
      lamps: [lamp(1.1, 0.5685, -0.7651, -0.3022), lamp(1.1, -0.2366, -0.9595, -0.1531), lamp(0.55, -0.8982, 0.1386, -0.4171)],
    },
  ],
  ['glow', { ambient: 1, lamps: [lamp(1, 0, -1, 0), lamp(0.7, 0, 1, 0)] }],
  ['harsh', { ambient: 0.28, lamps: [lamp(0.88, 0.6689, -0.6755, -0.3104), lamp(0.88, -0.592, -0.7371, -0.326)] }],
  ['twoPt', { ambient: 0.25, lamps: [lamp(0.84, 0.5266, -0.4089, -0.7454), lamp(0.3, -0.8983, 0.2365, -0.3704)] }],
  ['chilly', sky(0.11, [0.65, 0.78, 0.95], [0.4, 0.5, 0.65], [0.2, 0.25, 0.35], [0.5, 0.6, 0.8])],
  ['freezing', sky(0, [0.6, 0.8, 1.1], [0.35, 0.5, 0.75], [0.2, 0.3, 0.45], [0.5, 0.65, 0.9])],
  ['morning', sky(0, [1, 0.9, 0.7], [0.5, 0.45, 0.4], [0.25, 0.25, 0.25], [0.8, 0.7, 0.5])],
  ['sunrise', sky(0, [1.05, 0.8, 0.55], [0.5, 0.4, 0.35], [0.25, 0.2, 0.2], [0.9, 0.65, 0.4])],
  ['sunset', sky(0, [1.1, 0.55, 0.4], [0.5, 0.4, 0.4], [0.3, 0.25, 0.3], [0.8, 0.5, 0.35])],
  ...Object.entries(LEGACY).flatMap(([name, [ambient, key, fill]]) =>
    LEGACY_DIRECTIONS.map(([keyFrom, fillFrom], at): [string, LightRig] => [
      `${name}${at + 1}`,
      { ambient, lamps: [lamp(key, ...keyFrom), lamp(fill, ...fillFrom)] },
    ]),
  ),
])

/** The colour of what cannot be read. */
const GREY = [128, 128, 128] as const

/**
 * Used only when the scene gives no rotation for the light. Directions that are not listed count
 * as 0, like t.
 */
const RIG_DIR_DEG: Record<string, number> = { t: 0, tr: 45, r: 90, br: 135, b: 180, bl: 225, l: 270, tl: 315 }

const material = (shine: number, sharpness: number, others: Partial<Material> = {}): Material => ({
  shine,
  sharpness,
  diffuse: 1,
  ambient: 1,
  ...others,
})

/**
 * Without shine the sharpness has no effect, as shade then skips that step.
 */
const LAMBERT = material(0, 1)
const WARM_MATTE = material(0.5, 3)
const MATERIALS = new Map([
  ['warmMatte', WARM_MATTE],
  ['matte', LAMBERT],
  ['flat', LAMBERT],
  ['legacyMatte', LAMBERT],
  ['plastic', material(0.6, 6)],
  ['legacyPlastic', material(0.8, 4)],
  ['metal', material(0.9, 4, { diffuse: 1.05 })],
  ['legacyMetal', material(0.9, 5, { diffuse: 0.55, ambient: 0.6 })],
  ['softmetal', material(0.6, 4)],
  ['dkEdge', material(0.8, 5, { rim: 0.45 })],
  ['softEdge', material(0.4, 4)],
  ['clear', material(0.8, 5)],
  ['powder', material(0.3, 3)],
  ['translucentPowder', material(0.3, 3)],
])

/** Gives the colour of a face. `facing` is where its front looks, `seen` the same for the shine. */
export type Shade = (color: string, facing: Vector, seen: Vector, isCap?: boolean) => string

/**
 * Rig, turn and materials are settled once, and the returned function is then called for each
 * face. A rotation of the light, in 60,000ths of a degree, takes precedence over its named
 * direction.
 */
export function lightOf({ lightRig = '', lightDir = 't', lightRot, material: name }: Scene3D): Shade {
  const rig = LIGHT_RIGS.get(lightRig) ?? THREE_POINTS
  const turn = lightRot ? transposed(cameraMatrix(lightRot.lat / 60_000, lightRot.lon / 60_000, 0)) : rotZ(RIG_DIR_DEG[lightDir] ?? 0)
  // A scene that names no material is matte, but a name that is not in the table gives warmMatte,
  // which has some shine.
  const walls = name === undefined ? LAMBERT : (MATERIALS.get(name) ?? WARM_MATTE)
  // Caps lose only the shine and keep the other values of the material, including the darker rim.
  const caps = { ...walls, shine: 0 }
  return (color, facing, seen, isCap) => shade(color, facing, seen, rig, turn, isCap ? caps : walls)
}

function shade(color: string, facing: Vector, seen: Vector, rig: LightRig, turn: Matrix, surface: Material): string {
  // Kept per channel because lamps can be coloured, starting from the ambient part.
  const light = [0, 0, 0].map(() => rig.ambient * surface.ambient)
  let shine = 0
  for (const { strength, direction, isShineOnly } of rig.lamps) {
    // The lamp's x and y become -y and x, a quarter turn in the plane, before the rig's own turn
    // applies.
    const [x, y, z] = unit(apply(turn, [-direction[1], direction[0], direction[2]]))
    const towards: Vector = [-x, -y, -z]
    // A lamp behind the face would give a negative share. Cutting it to 0 keeps it from darkening
    // what other lamps light.
    const share = Math.max(0, dot(facing, towards))
    if (!isShineOnly) for (const channel of [0, 1, 2]) light[channel]! += share * strength[channel]! * surface.diffuse
    if (surface.shine > 0) {
      // Halfway between the lamp and a viewer straight ahead at (0, 0, 1). The shine peaks where
      // the face looks this way, and a higher power narrows it: 0.9 gives 0.73 at sharpness 3 but
      // 0.53 at 6.
      const half = unit([towards[0], towards[1], towards[2] + 1])
      shine += Math.max(0, dot(seen, half)) ** surface.sharpness * surface.shine * Math.max(...strength)
    }
  }
  // With a rim of 0.45, a face seen edge-on keeps 45% of its light, one at z = 0.5 keeps 72.5% and
  // one facing the viewer keeps all.
  const rim = surface.rim === undefined ? 1 : surface.rim + (1 - surface.rim) * Math.min(1, Math.abs(seen[2]))
  // Only the six digits after the first character are read, so an alpha part is dropped. The sum
  // can leave the range, as light may exceed 1 and shine comes on top, hence the limits of 0 and
  // 255.
  const channels = (hexRgb(color.slice(1, 7)) ?? GREY).map((base, channel) =>
    Math.round(Math.min(Math.max(base * light[channel]! * rim + shine * 255, 0), 255)),
  )
  // Padding keeps two digits per channel: 7 must become 07, or the colour would be too short.
  return `#${channels.map(channel => channel.toString(16).padStart(2, '0')).join('')}`
}
