// What the user has done to the elements of one slide, as its page tells it: in pixels, at the size in which it shows the slide.

import { EMU_PER_PT } from '../../office-graphics/geometry'
import type { Deck } from '../model'
import type { EditOp, OpTarget } from './script/edit-op'

export interface EditScriptRequest {
  /** The slide, or a master or layout. */
  target: Pick<OpTarget, 'slide' | 'part'>
  /** How wide the page shows it. */
  fitWidthPx: number
  boxes: readonly ScriptBox[]
  edits: readonly ScriptEdit[]
}

export interface ScriptBox {
  id: string
  /** The group of a child. */
  groupId?: string
  x: number
  y: number
  w: number
  h: number
  /** Degrees. */
  rotation: number
  /** Columns and rows grow with the box. */
  resizesTable?: boolean
}

export interface ScriptEdit {
  id: string
  groupId?: string
  /** Tells which of the other fields counts. */
  kind: 'text' | 'style' | 'fill' | 'stroke'
  paragraphs?: unknown
  style?: { align?: string; fontSize?: number; [font: string]: unknown }
  fill?: unknown
  /** Without one the outline goes. */
  stroke?: { color: string; widthPt: number; dash?: string; headEnd?: string; tailEnd?: string } | null
}

/** Groups are placed before their children. */
export function mapScriptOps({ deck }: { deck: Pick<Deck, 'size'> }, script: EditScriptRequest): EditOp[] {
  const { target, fitWidthPx, boxes, edits } = script
  const emuPerPx = deck.size.cx / fitWidthPx
  const emu = (px: number): number => Math.round(px * emuPerPx)
  const moves = boxes
    .toSorted((a, b) => Number(Boolean(a.groupId)) - Number(Boolean(b.groupId)))
    .map(({ id, groupId, x, y, w, h, rotation: rotDeg, resizesTable }): EditOp => {
      const box = { x: emu(x), y: emu(y), cx: emu(w), cy: emu(h) }
      const place = groupId ? { group: groupId, absBox: box } : { box }
      return { op: 'setTransform', target: { ...target, el: id }, rotDeg, ...place, ...(resizesTable && { resizeTableGrid: true }) }
    })
  const changes = edits.flatMap(edit => {
    const { id, groupId: group } = edit
    return changesOf(edit).map((op): EditOp => ({ ...op, target: { ...target, el: id }, ...(group && { group }) }))
  })
  return [...moves, ...changes]
}

function changesOf({ kind, paragraphs, style, fill, stroke }: ScriptEdit): EditOp[] {
  switch (kind) {
    case 'text':
      return [{ op: 'setText', paragraphs }]
    case 'style': {
      const { align, fontSize, ...rest } = style ?? {}
      const font = { ...rest, ...(fontSize !== undefined && { fontSizePt: fontSize }) }
      return [
        ...(Object.keys(font).length > 0 ? [{ op: 'setFont', font }] : []),
        ...(align ? [{ op: 'setParagraphFormat', format: { align } }] : []),
      ]
    }
    case 'fill':
      return [{ op: 'setFill', fill }]
    case 'stroke':
      return [{ op: 'setStroke', stroke: stroke ? strokeField(stroke) : null }]
  }
}

function strokeField({ widthPt, ...stroke }: NonNullable<ScriptEdit['stroke']>): object {
  return { ...stroke, widthEmu: Math.round(widthPt * EMU_PER_PT) }
}
