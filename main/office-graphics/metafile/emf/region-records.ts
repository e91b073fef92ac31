// Clips, and areas made of rectangles that are painted.

import type { Bytes } from '../bytes'
import { NO_CLIP, movedClip, type ClipChange } from '../clip'
import type { DeviceContext } from '../gdi/device-context'
import { paintPath } from '../gdi/painting'
import type { Matrix } from '../matrix'
import { Path, rectangle } from '../path'
import { boxAt, type Handler } from './fields'

/**
 * Handlers, looked up by record number, that change the clip or paint a list of rectangles. The
 * clip handlers replace or combine `dc.state.clip`, directly or through `dc`, while paintRegion
 * fills and then puts back the brush and mix it borrowed. Both sides build their area with
 * regionAt, which maps the rectangles by whatever matrix its caller passes.
 */
const CHANGES: Record<number, ClipChange> = { 1: 'intersect', 2: 'union', 3: 'xor', 4: 'exclude', 5: 'replace' }
const REPLACE = 5
const REGION_HEADER = 32
const INVERT = 6

export const REGION_RECORDS: Record<number, Handler> = {
  26: (dc, record) => {
    // Only the linear part of the matrix counts, as the offset is a distance and not a place: at a
    // scale of 0.5, (10, 20) moves the clip by (5, 10).
    const [a, b, c, d] = dc.matrix
    const [x, y] = [record.int32(8), record.int32(12)]
    dc.state.clip = movedClip(dc.state.clip, a * x + c * y, b * x + d * y)
  },
  29: (dc, record) => dc.changeClipBox(boxAt(record, 8), 'exclude'),
  30: (dc, record) => dc.changeClipBox(boxAt(record, 8), 'intersect'),
  67: (dc, record) => {
    const change = CHANGES[record.length < 12 ? REPLACE : record.uint32(8)]
    if (dc.path && change) dc.changeClip(dc.path, change, dc.state.fillRule)
    // The path is used up even where the mode is unknown.
    dc.path = undefined
  },
  71: (dc, record) => paintRegion(dc, record, 32, { brush: record.uint32(28) }),
  73: (dc, record) => paintRegion(dc, record, 28, { mix: INVERT }),
  74: (dc, record) => paintRegion(dc, record, 28, {}),
  75: selectRegion,
}

/** Unlike all other coordinates, those of a clip's region are units of the device. */
function selectRegion(dc: DeviceContext, record: Bytes): void {
  const [size, mode] = [record.uint32(8), record.uint32(12)]
  const change = CHANGES[mode]
  // An empty region lifts the clip only when it replaces; with other modes it changes nothing.
  if (size === 0 && mode === REPLACE) dc.state.clip = NO_CLIP
  else if (size >= REGION_HEADER && change) dc.changeClip(regionAt(record, 16, dc.device.toPixels), change)
}

function regionAt(record: Bytes, at: number, matrix: Matrix): Path {
  const path = new Path()
  // The stated count is cut to what fits: 80 bytes read from 16 leave room for (80 - 16 - 32) / 16
  // = 2 rectangles.
  const count = Math.min(record.uint32(at + 8), Math.floor((record.length - at - REGION_HEADER) / 16))
  for (let index = 0; index < count; index++) path.append(rectangle(boxAt(record, at + REGION_HEADER + index * 16)))
  return path.mapped(matrix)
}

function paintRegion(dc: DeviceContext, record: Bytes, at: number, { brush, mix }: { brush?: number; mix?: number }): void {
  const { state } = dc
  const { brush: selected, mix: before } = state
  if (brush !== undefined) dc.select(dc.objects.get(brush))
  if (mix !== undefined) state.mix = mix
  paintPath(dc, regionAt(record, at, dc.matrix), 'fill')
  state.brush = selected
  state.mix = before
}
