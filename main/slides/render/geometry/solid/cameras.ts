// The cameras that solid shapes are seen by.

import type { Scene3D } from '../../../../pptx/model'

export interface Camera {
  /** Without perspective. */
  isParallel: boolean
  /** How the shape is turned, in degrees: about the horizontal axis, the upright one, and the one towards the viewer. */
  angles: readonly [lat: number, lon: number, rev: number]
  /** The point that everything runs towards, in fractions of the box from its centre. */
  origin: readonly [x: number, y: number]
  /** How far depth moves sideways, as a share of it, and in which direction. */
  skew: number
  skewDeg: number
  /** The viewer, in hundredths of a millimetre from the centre of the slide's plane. */
  eye: readonly [x: number, y: number, distance: number]
}

const FRONT: Camera = { isParallel: true, angles: [0, 0, 0], origin: [0, 0], skew: 0, skewDeg: 0, eye: [0, 0, 0] }

const ISOMETRIC: Record<string, Camera['angles']> = {
  BottomDown: [35.4, 314.7, 299.8],
  BottomUp: [35.4, 45.3, 60.2],
  LeftDown: [35, 45, 0],
  LeftUp: [325, 45, 0],
  OffAxis1Left: [18, 64, 0],
  OffAxis1Right: [18, 334, 0],
  OffAxis1Top: [301.3, 306.5, 57.6],
  OffAxis2Left: [18, 26, 0],
  OffAxis2Right: [18, 296, 0],
  OffAxis2Top: [301.3, 53.5, 302.4],
  OffAxis3Bottom: [58.7, 306.5, 302.4],
  OffAxis3Left: [342, 64, 0],
  OffAxis3Right: [342, 334, 0],
  OffAxis4Bottom: [58.7, 53.5, 57.6],
  OffAxis4Left: [342, 26, 0],
  OffAxis4Right: [342, 296, 0],
  RightDown: [325, 315, 0],
  RightUp: [35, 315, 0],
  TopDown: [324.6, 45.3, 299.8],
  TopUp: [324.6, 314.7, 60.2],
}

const PERSPECTIVE: Record<string, Camera['angles']> = {
  Above: [340, 0, 0],
  AboveLeftFacing: [338, 26, 11],
  AboveRightFacing: [338, 334, 349],
  Below: [20, 0, 0],
  ContrastingLeftFacing: [10.4, 43.9, 356.4],
  ContrastingRightFacing: [10.4, 316.1, 3.6],
  Front: [0, 0, 0],
  HeroicExtremeLeftFacing: [8.1, 34.5, 357.1],
  HeroicExtremeRightFacing: [8.1, 325.5, 2.9],
  HeroicLeftFacing: [5, 20, 358],
  HeroicRightFacing: [5, 340, 2],
  Left: [0, 20, 0],
  Relaxed: [309.6, 0, 0],
  RelaxedModerately: [324.8, 0, 0],
  Right: [0, 340, 0],
}

/** Where the depth of a shape that is seen from the front runs to. */
const DIRECTIONS: Record<string, { origin: Camera['origin']; skewDeg: number }> = {
  Top: { origin: [0, -0.5], skewDeg: -90 },
  TopLeft: { origin: [-0.5, -0.5], skewDeg: -45 },
  TopRight: { origin: [0.5, -0.5], skewDeg: -135 },
  Left: { origin: [-0.5, 0], skewDeg: -360 },
  Right: { origin: [0.5, 0], skewDeg: 180 },
  Bottom: { origin: [0, 0.5], skewDeg: 90 },
  BottomLeft: { origin: [-0.5, 0.5], skewDeg: 45 },
  BottomRight: { origin: [0.5, 0.5], skewDeg: 135 },
}

const EYE = 38_451
const NEAR_EYE = 18_981
const LEGACY_EYE = 25_000
const LEGACY_EYE_OFFSET = 3472

const CAMERA_PRESETS = new Map<string, Camera>([
  ['orthographicFront', FRONT],
  ['legacyObliqueFront', FRONT],
  ['legacyPerspectiveFront', { ...FRONT, isParallel: false, eye: [0, 0, LEGACY_EYE] }],
  ...Object.entries(ISOMETRIC).map(([name, angles]): [string, Camera] => [`isometric${name}`, { ...FRONT, angles }]),
  ...Object.entries(PERSPECTIVE).map(([name, angles]): [string, Camera] => {
    const distance = name.startsWith('HeroicExtreme') ? NEAR_EYE : EYE
    return [`perspective${name}`, { ...FRONT, isParallel: false, angles, eye: [0, 0, distance] }]
  }),
  ...Object.entries(DIRECTIONS).flatMap(([name, direction]): [string, Camera][] => {
    const [x, y] = direction.origin.map(part => LEGACY_EYE_OFFSET * Math.sign(part)) as [number, number]
    return [
      [`oblique${name}`, { ...FRONT, ...direction, skew: 0.3 }],
      [`legacyOblique${name}`, { ...FRONT, ...direction, skew: 0.5 }],
      [`legacyPerspective${name}`, { ...FRONT, ...direction, isParallel: false, skew: 0.5, eye: [x, y, LEGACY_EYE] }],
    ]
  }),
])

/** Nothing for a camera that is not known: the shape is then drawn flat. */
export function cameraOf({ cameraPreset, cameraRot }: Scene3D): Camera | undefined {
  const camera = CAMERA_PRESETS.get(cameraPreset)
  if (!camera || !cameraRot) return camera
  return { ...camera, angles: [cameraRot.lat / 60_000, cameraRot.lon / 60_000, cameraRot.rev / 60_000] }
}
