// Curves and slanted lines have no place among lines and areas. On slides, where everything keeps its place, those that are
// no plain shapes become pictures.

import { rectAround, rectUnionAll, touches, touchingGroups, type Rect } from '../measures'
import type { ExtractedImage, ExtractedPath } from '../records'
import { normalizeShapes } from '../shapes'
import type { OpenPage } from './open-pages'
import { drawShadings, type PlacedShading } from './shadings'

/** Lines are wider than their path. */
const ROOM_PT = 1
/** A page with more is a plan or a map, of which nobody wants the pieces. */
const MOST_DRAWINGS = 500

/**
 * Those that touch are one, unless something else lies between them; `others` are the places of pictures in paint order. `rest` are the
 * paths that need no picture.
 */
export function takeDrawings(
  paths: readonly ExtractedPath[],
  others: readonly number[],
): { drawings: PlacedShading[]; rest: readonly ExtractedPath[] } {
  const kept = new Set(paths.flatMap(path => (isLost(path) ? [] : path.z)))
  const lost = paths.filter(path => !kept.has(path.z))
  if (lost.length === 0 || lost.length > MOST_DRAWINGS) return { drawings: [], rest: paths }
  const pieces = lost.map(pieceOf)
  // The line of an arrow goes with its head.
  const lines = paths.filter(path => kept.has(path.z) && isLine(path)).map(pieceOf)
  const drawn = [...pieces, ...lines.filter(line => pieces.some(piece => touches(line.box, piece.box, 0)))]
  const places = new Set(drawn.map(({ z }) => z))
  const between = [...others, ...paths.flatMap(({ z }) => (places.has(z!) ? [] : z!))]
  const drawings = touchingGroups(drawn, 0).flatMap(group => {
    const runs: Piece[][] = []
    for (const piece of group.toSorted((a, b) => a.z - b.z)) {
      const last = runs.at(-1)?.at(-1)
      if (last && !between.some(z => z > last.z && z < piece.z)) runs.at(-1)!.push(piece)
      else runs.push([piece])
    }
    return runs.map(run => ({ box: rectUnionAll(run.map(({ box }) => box)), objects: run.map(({ z }) => z) }))
  })
  return { drawings, rest: paths.filter(({ z }) => !places.has(z!)) }
}

/** Those that `isWanted` by their place, as transparent pictures. */
export function drawCurves(open: OpenPage, paths: readonly ExtractedPath[], isWanted: (box: Rect) => boolean): ExtractedImage[] {
  return drawShadings(
    open,
    takeDrawings(paths, []).drawings.filter(({ box }) => isWanted(box)),
  )
}

interface Piece {
  box: Rect
  /** The place in paint order. */
  z: number
}

function isLost(path: ExtractedPath): boolean {
  const { fills, strokes, curvedFills = [], ignoredPaths } = normalizeShapes([path])
  return fills.length + strokes.length === 0 && curvedFills.length + ignoredPaths.length > 0
}

function isLine({ subpaths: [first, ...others], filled }: ExtractedPath): boolean {
  return !filled && others.length === 0 && first!.points.length === 2
}

function pieceOf(path: ExtractedPath): Piece {
  return { box: boxOf(path), z: path.z! }
}

function boxOf({ subpaths, stroked, strokeWidth }: ExtractedPath): Rect {
  const { x0, y0, x1, y1 } = rectAround(subpaths.flatMap(({ points }) => points))!
  const room = ROOM_PT + (stroked ? strokeWidth / 2 : 0)
  return { x0: x0 - room, y0: y0 - room, x1: x1 + room, y1: y1 + room }
}
