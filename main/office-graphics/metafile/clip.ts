// What may be painted on. A canvas can only narrow its clip, so this is the list of outlines to clip by, one after the other.

import { moved } from './matrix'
import { Path, rectangle } from './path'

export interface ClipShape {
  path: Path
  rule: CanvasFillRule
  /** Made of other shapes: its inside cannot be told apart from its outside any more. */
  isMixed?: true
}

/** The inside of all shapes at once; without any, everything. */
export type Clip = readonly ClipShape[]

export type ClipChange = 'replace' | 'intersect' | 'union' | 'xor' | 'exclude' | 'complement'

export const NO_CLIP: Clip = []
export const EMPTY_CLIP: Clip = [{ path: rectangle({ left: 0, top: 0, right: 0, bottom: 0 }), rule: 'nonzero' }]

/** Canvases apply them one by one, each time that the clip changes. A star cut out of a bitmap in strips had 400. */
const MAX_SHAPES = 1_000
/** Points of all shapes together. */
const MAX_POINTS = 100_000

/** Each saved state holds a clip of its own. Drawings save a dozen inside each other; beyond this, the oldest are forgotten. */
export const MAX_SAVED = 100

/** Wider than any canvas. */
const EVERYWHERE = { left: -(2 ** 24), top: -(2 ** 24), right: 2 ** 24, bottom: 2 ** 24 }

/** Exact for shapes that were not combined before. Else the nearest that canvases can do: to intersect, or to leave the clip as it is. */
export function changeClip(clip: Clip, shape: ClipShape, change: ClipChange): Clip {
  const before = change === 'replace' ? NO_CLIP : clip
  if (!hasRoom(before, [shape])) return before
  const [only] = clip
  const isOne = clip.length === 1 && !only!.isMixed
  const join = (rule: CanvasFillRule): Clip => [{ path: new Path().append(only!.path).append(shape.path), rule, isMixed: true }]
  switch (change) {
    case 'replace':
      return [shape]
    case 'intersect':
      return [...clip, shape]
    case 'exclude':
      return [...clip, outside(shape)]
    case 'union':
      return isOne && !shape.isMixed ? join('nonzero') : clip
    case 'xor':
      return isOne && !shape.isMixed ? join('evenodd') : [...clip, outside(shape)]
    case 'complement':
      return clip.length === 0 ? EMPTY_CLIP : isOne ? [shape, outside(only!)] : [shape]
  }
}

/** The same for a whole clip in place of a shape. */
export function combineClips(clip: Clip, other: Clip, change: ClipChange): Clip {
  const before = change === 'replace' ? NO_CLIP : clip
  if (!hasRoom(before, other)) return before
  if (change === 'replace') return other
  if (other.length === 1) return changeClip(clip, other[0]!, change)
  if (change === 'intersect') return [...clip, ...other]
  if (other.length > 1) return clip
  // The other one is everything.
  if (change === 'union') return NO_CLIP
  return change === 'exclude' || clip.length === 0 ? EMPTY_CLIP : clip.length === 1 ? [outside(clip[0]!)] : clip
}

export function movedClip(clip: Clip, x: number, y: number): Clip {
  return clip.map(shape => ({ ...shape, path: shape.path.mapped(moved(x, y)) }))
}

function hasRoom(clip: Clip, more: Clip): boolean {
  const shapes = [...clip, ...more]
  return shapes.length <= MAX_SHAPES && shapes.reduce((points, { path }) => points + path.pointCount, 0) <= MAX_POINTS
}

function outside({ path }: ClipShape): ClipShape {
  return { path: rectangle(EVERYWHERE).append(path), rule: 'evenodd', isMixed: true }
}
