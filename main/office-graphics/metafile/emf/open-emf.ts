// An EMF: a header that says what part of a device's area the picture shows, and records that draw there.

import { skipDamaged, type Bytes } from '../bytes'
import { fitted, type Box } from '../matrix'
import { MAX_RECORDS, PX_PER_MM, type DrawInner, type Metafile } from '../metafile'
import { PlusPlayer } from '../emfplus/play-emfplus'
import { PlusContext } from '../emfplus/plus-context'
import type { Surface } from '../surface'
import { DeviceContext } from '../gdi/device-context'
import { boxAt } from './fields'
import { EMF_RECORDS } from './records'

const HEADER_SIZE = 88
const HEADER = 1
const END = 14
const COMMENT = 70
const PLUS_COMMENT = 0x2b464d45

interface Header {
  /** In units of the device, of which a pixel has one. */
  shown: Box
  unitsPerMm: readonly [x: number, y: number]
}

export function openEmf(bytes: Bytes): Metafile | undefined {
  const header = bytes.length >= HEADER_SIZE && bytes.uint32(0) === HEADER ? readHeader(bytes) : undefined
  if (!header) return undefined
  const { shown, unitsPerMm } = header
  return {
    width: ((shown.right - shown.left) / unitsPerMm[0]) * PX_PER_MM,
    height: ((shown.bottom - shown.top) / unitsPerMm[1]) * PX_PER_MM,
    play: (surface, thinnest, drawInner) => play(bytes, header, surface, thinnest, drawInner),
  }
}

/** The frame is what programs show; the bounds only say where something is drawn. */
function readHeader(bytes: Bytes): Header | undefined {
  const [bounds, frame] = [boxAt(bytes, 8), boxAt(bytes, 24)]
  const [unitsX, unitsY, mmX, mmY] = bytes.list('int32', 72, 4) as [number, number, number, number]
  const isMeasured = unitsX > 0 && unitsY > 0 && mmX > 0 && mmY > 0
  const unitsPerMm = isMeasured ? ([unitsX / mmX, unitsY / mmY] as const) : ([PX_PER_MM, PX_PER_MM] as const)
  if (!isEmpty(frame)) {
    const [x, y] = unitsPerMm.map(units => units / 100) as [number, number]
    return { shown: { left: frame.left * x, top: frame.top * y, right: frame.right * x, bottom: frame.bottom * y }, unitsPerMm }
  }
  return isEmpty(bounds) ? undefined : { shown: bounds, unitsPerMm }
}

function isEmpty({ left, top, right, bottom }: Box): boolean {
  return right <= left || bottom <= top
}

async function play(bytes: Bytes, { shown, unitsPerMm }: Header, surface: Surface, thinnest: number, drawInner: DrawInner): Promise<void> {
  const { width, height } = surface.canvas
  const toPixels = fitted(shown, { left: 0, top: 0, right: width, bottom: height })
  const device = { toPixels, unitsPerMm, thinnest }
  const dc = new DeviceContext(surface, device)
  const plus = new PlusPlayer(new PlusContext(surface, device, drawInner))
  let at = 0
  for (let count = 0; count < MAX_RECORDS && at + 8 <= bytes.length; count++) {
    const [type, size] = [bytes.uint32(at), bytes.uint32(at + 4)]
    if (type === END || size < 8 || at + size > bytes.length) return
    const record = bytes.part(at, size)
    at += size
    if (type === COMMENT && size >= 16 && record.uint32(12) === PLUS_COMMENT) {
      await plus.play(record.part(16, Math.min(size - 16, record.uint32(8) - 4)))
      // A picture may hold everything twice, for programs that know only one kind of records.
      dc.isMuted = !plus.leavesDrawing
    } else await skipDamaged(() => EMF_RECORDS[type]?.(dc, record))
  }
}
