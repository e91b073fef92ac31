// Gives an outline depth, turns it as the camera says and projects it back onto the slide.

import type { Scene3D } from '../../../../pptx/model'
import type { Extrusion, ExtrusionFace } from '../channels'
import { R2 } from '../path-builder'
import { cameraOf, type Camera } from './cameras'
import { lightOf } from './light'
import { insideRings, type Ring } from './rings'
import { apply, cameraMatrix, dot, type Matrix, type Vector } from './vectors'

/**
 * Rings are flat lists of x and y in pixels from the box's upper left corner. Everything after
 * solidFaces counts from the box's centre instead, until the projector adds half the box again.
 */
export interface ExtrusionInput {
  rings: readonly Ring[]
  w: number
  h: number
  depthPx: number
  /** How far the front stands before the slide. */
  zPx: number
  scene: Scene3D
  frontColor: string
  sideColor: string
  outline?: { color: string; widthPx: number }
  /** The front shows the shape's own fill, since a single colour would not do. */
  frontUsesFill: boolean
}

/**
 * The turned normal decides whether the face is visible and where it shines. The unturned one is
 * kept because newer cameras light the shape as if it had not been turned.
 */
interface Face {
  /** Each ring of corners, turned as the camera says. */
  rings: Vector[][]
  /** Where the face looks, before and after it was turned. */
  shapeNormal: Vector
  normal: Vector
}

/**
 * An inch is 96 pixels or 2540 hundredths of a millimetre, so an eye distance of 38,451 becomes
 * about 1453 pixels.
 */
const PX_PER_MM100 = 96 / 2540
/**
 * Shorter edges have no usable direction, for example when a ring repeats its first point at the
 * end. They get no wall, which also avoids a division by zero.
 */
const SHORTEST_EDGE = 1e-6
/** Far enough to tell on which side of an edge the shape lies. */
const BESIDE_EDGE = 0.75
/**
 * Smaller turns count as parts of a curve: a circle of 36 points turns by 10 degrees at each and
 * gets no wire edges, while a square gets four.
 */
const SHARP_CORNER_DEG = 20

/** Nothing where the shape is better drawn flat. */
export function buildExtrusion(input: ExtrusionInput): Extrusion | undefined {
  const camera = cameraOf(input.scene)
  // A depth of exactly 0 passes: the shape then has a front and a back but no walls, and can still
  // be turned by the camera.
  if (!camera || input.rings.length === 0 || input.depthPx < 0) return undefined
  const turn = cameraMatrix(...camera.angles)
  const { front, back, walls } = solidFaces(input, turn)
  const projector = projectorOf(camera, input)
  return input.scene.material === 'legacyWireframe'
    ? { faces: wireFaces(input, front, back, projector), wireframe: true }
    : { faces: solidPaint(input, camera, front, back, walls, projector) }
}

function solidFaces({ rings, w, h, depthPx, zPx }: ExtrusionInput, turn: Matrix): { front: Face; back: Face; walls: Face[] } {
  const face = (corners: Vector[][], shapeNormal: Vector): Face => ({
    rings: corners.map(ring => ring.map(corner => apply(turn, corner))),
    shapeNormal,
    normal: apply(turn, shapeNormal),
  })
  // The remainder closes the ring: with four corners, or eight numbers, index 4 wraps to the first
  // corner. The last wall needs this, as it asks for index + 1.
  const at = (ring: Ring, index: number, z: number): Vector => {
    const point = (2 * index) % ring.length
    return [ring[point]! - w / 2, ring[point + 1]! - h / 2, z]
  }
  // Larger z is nearer to the viewer. With zPx = 10 and depthPx = 30 the front lies at 10 and the
  // back at -20.
  const behind = zPx - depthPx
  const cap = (z: number): Vector[][] => rings.map(ring => Array.from({ length: ring.length / 2 }, (_, index) => at(ring, index, z)))
  const walls = rings.flatMap(ring =>
    Array.from({ length: depthPx > 0 ? ring.length / 2 : 0 }, (_, index): Face | [] => {
      const [from, to] = [at(ring, index, zPx), at(ring, index + 1, zPx)]
      const normal = outwards(rings, from, to, w, h)
      return normal ? face([[from, to, at(ring, index + 1, behind), at(ring, index, behind)]], normal) : []
    }).flat(),
  )
  return { front: face(cap(zPx), [0, 0, 1]), back: face(cap(behind), [0, 0, -1]), walls }
}

/**
 * Rings may run either way round, so the direction of an edge does not tell its outer side. One
 * perpendicular is tried by testing a point just beside the edge's middle, and is reversed if that
 * point is inside the shape. The walls of a hole thus look into the hole.
 */
function outwards(rings: readonly Ring[], from: Vector, to: Vector, w: number, h: number): Vector | undefined {
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
  const length = Math.hypot(dx, dy)
  if (length < SHORTEST_EDGE) return undefined
  const [x, y] = [dy / length, -dx / length]
  // Adding w and h before halving undoes the shift to the centre, because the rings still count
  // from the upper left corner.
  const beside = [(from[0] + to[0] + w) / 2 + BESIDE_EDGE * x, (from[1] + to[1] + h) / 2 + BESIDE_EDGE * y] as const
  return insideRings(rings, ...beside) ? [-x, -y, 0] : [x, y, 0]
}

interface Projector {
  /** Path data for rings of corners. */
  path: (rings: readonly (readonly Vector[])[], isOpen?: boolean) => string
  /** Whether the viewer sees the front of a face. */
  sees: (face: Face) => boolean
}

/**
 * Both functions must share the same skew and eye; otherwise faces would be kept or dropped that
 * do not match where their corners are drawn.
 */
function projectorOf({ isParallel, origin, skew, skewDeg, eye }: Camera, { w, h }: ExtrusionInput): Projector {
  const angle = (skewDeg * Math.PI) / 180
  const [skewX, skewY] = [skew * Math.cos(angle), skew * Math.sin(angle)]
  const distance = eye[2] * PX_PER_MM100
  const [eyeX, eyeY] = [origin[0] * w + eye[0] * PX_PER_MM100, origin[1] * h + eye[1] * PX_PER_MM100]
  const project = ([x, y, z]: Vector): [number, number] => {
    // With skew 0.5 at 90 degrees, a corner at z = -20 moves 10 pixels down, and one at z = 0
    // stays in place.
    if (isParallel) return [x - z * skewX + w / 2, y - z * skewY + h / 2]
    // Corners at z = 0 keep their place, and deeper ones shrink towards the eye's axis: at
    // distance 1453, z = -100 gives a factor of about 0.94. The lower limit of 1 keeps the divisor
    // positive for corners level with the viewer or behind.
    const factor = distance / Math.max(distance - z, 1)
    return [eyeX + (x - eyeX) * factor + w / 2, eyeY + (y - eyeY) * factor + h / 2]
  }
  return {
    path: (rings, isOpen = false) =>
      rings
        .map(
          ring =>
            ring.map((corner, index) => `${index === 0 ? 'M' : 'L'} ${project(corner).map(R2).join(' ')}`).join(' ') + (isOpen ? '' : ' Z'),
        )
        .join(' '),
    sees: ({ rings, normal }) => {
      // Moving along this vector leaves the projected point unchanged, so it is the line of sight.
      // Faces seen exactly edge-on give 0 and are dropped.
      if (isParallel) return dot(normal, [skewX, skewY, 1]) > 0
      // In perspective the line of sight differs from face to face, so it is taken from the middle
      // of the face to the eye.
      const [x, y, z] = middleOf(rings[0]!)
      return dot(normal, [eyeX - x, eyeY - y, distance - z]) > 0
    },
  }
}

/** The caps, and a line wherever the outline has a corner. */
function wireFaces({ outline }: ExtrusionInput, front: Face, back: Face, { path }: Projector): ExtrusionFace[] {
  const wire = (d: string): ExtrusionFace => {
    return { path: d, color: 'transparent', stroke: outline?.color ?? '#000000', strokeWidthPx: Math.max(outline?.widthPx ?? 1, 0.75) }
  }
  const edges = front.rings.flatMap((ring, at) =>
    ring.flatMap((corner, index) => (isSharp(ring, index) ? [wire(path([[corner, back.rings[at]![index]!]], true))] : [])),
  )
  return [wire(path(back.rings)), ...edges, wire(path(front.rings))]
}

/**
 * Measured on the turned corners, by x and y alone. Directions of 175 and -175 degrees differ by
 * 350, which the last step reads as a turn of 10.
 */
function isSharp(ring: readonly Vector[], index: number): boolean {
  const [before, corner, after] = [ring.at(index - 1)!, ring[index]!, ring[(index + 1) % ring.length]!]
  const into = Math.atan2(corner[1] - before[1], corner[0] - before[0])
  const out = Math.atan2(after[1] - corner[1], after[0] - corner[0])
  const turn = Math.abs(((out - into) * 180) / Math.PI) % 360
  return Math.min(turn, 360 - turn) >= SHARP_CORNER_DEG
}

/** Only what the viewer sees, the farthest first. */
function solidPaint(
  input: ExtrusionInput,
  camera: Camera,
  front: Face,
  back: Face,
  walls: readonly Face[],
  { path, sees }: Projector,
): ExtrusionFace[] {
  const { scene, frontColor, outline, frontUsesFill } = input
  const shade = lightOf(scene)
  const sideColor = scene.extrusionColor ?? input.sideColor
  // Old cameras light the shape as it is turned, newer ones turn the lamps with it.
  const isLegacy = camera.skew > 0 || scene.cameraPreset.startsWith('legacy')
  const lit = ({ shapeNormal, normal }: Face): Vector => (isLegacy ? normal : shapeNormal)

  const faces: ExtrusionFace[] = []
  if (sees(back)) faces.push({ path: path(back.rings), color: shade(isLegacy ? sideColor : frontColor, lit(back), back.normal, true) })
  const depthOf = ({ rings }: Face): number => middleOf(rings[0]!)[2]
  // Later faces paint over earlier ones, so walls are sorted by the mean z of their turned
  // corners, smallest first. The back goes before them and the front after.
  for (const wall of walls.filter(sees).toSorted((one, other) => depthOf(one) - depthOf(other))) {
    faces.push({ path: path(wall.rings), color: shade(sideColor, lit(wall), wall.normal) })
  }
  if (sees(front)) {
    // A front with its own fill is passed on unshaded and marked, and only the front carries the
    // outline.
    faces.push({
      path: path(front.rings),
      ...(frontUsesFill ? { color: frontColor, front: true } : { color: shade(frontColor, lit(front), front.normal, true) }),
      ...(outline && { stroke: outline.color, strokeWidthPx: outline.widthPx }),
    })
  }
  return faces
}

/**
 * The plain mean of the corners, not the centre of area. Callers pass only a face's first ring, so
 * further rings of a cap have no say.
 */
function middleOf(ring: readonly Vector[]): Vector {
  const mean = (axis: 0 | 1 | 2): number => ring.reduce((sum, corner) => sum + corner[axis], 0) / ring.length
  return [mean(0), mean(1), mean(2)]
}
