// A picture or a shape of the file in another size or place: its drawing is changed, everything else stays.

import { EMU_PER_PX } from '../../../office-graphics/geometry'
import { FIRST_LAYER } from '../../../office-graphics/ink'
import { WP_NS } from '../../../office-graphics/package'
import {
  editChild,
  editFirst,
  element,
  findElements,
  joinXml,
  openTag,
  setAttrs,
  splitXmlChildren,
  startTagOf,
} from '../../../office-graphics/markup'
import { valued } from '../../markup/valued-elements'
import type { DrawingEdit } from '../../model'
import { namespaceAttributes } from '../../package'
import { PPR_CHILD_ORDER, writtenAlign } from '../paragraph/paragraph-format'
import { PLACEMENT, applyImageWrap } from './anchor'

/**
 * Size and turn come first, since they hold for inline and floating drawings alike. Then the wrap
 * decides: null puts the drawing in line and ignores offsets and layer, a value rebuilds the
 * frame, and undefined adjusts the frame that is there. Alignment belongs to the paragraph and
 * comes last.
 */
export function editDrawing(xml: string, edit: DrawingEdit): string {
  const { wrap, offsetXEmu, offsetYEmu, zOrder, align } = edit
  let changed = turned(sized(xml, edit), edit)
  if (wrap === null) changed = inLine(changed)
  else if (wrap !== undefined) {
    // With one offset given the other counts as 0; with neither, the place follows from the name
    // of the wrap.
    const offset = offsetXEmu === undefined && offsetYEmu === undefined ? undefined : { x: offsetXEmu ?? 0, y: offsetYEmu ?? 0 }
    changed = applyImageWrap(changed, wrap, offset, zOrder)
  } else {
    if (zOrder !== undefined) changed = editTag(changed, 'wp:anchor', tag => setAttrs(tag, { relativeHeight: FIRST_LAYER + zOrder }))
    // The offset is written as measured from the column, whatever the old position was measured
    // from; the vertical one likewise from the paragraph.
    if (offsetXEmu !== undefined) changed = placed(changed, 'wp:positionH', 'column', offsetXEmu)
    if (offsetYEmu !== undefined) changed = placed(changed, 'wp:positionV', 'paragraph', offsetYEmu)
  }
  return align === undefined ? changed : aligned(changed, align)
}

/** The frame in the text, then the drawing inside it. */
function sized(xml: string, { widthPx, heightPx }: DrawingEdit): string {
  if (widthPx === undefined && heightPx === undefined) return xml
  // A tiny length still becomes 1 EMU. A length of 0 passes through as 0 and is then left out
  // below, so it leaves that side as it was.
  const emu = (length: number | undefined): number | undefined => length && Math.max(1, Math.round(length * EMU_PER_PX))
  const size = { ...(widthPx && { cx: emu(widthPx) }), ...(heightPx && { cy: emu(heightPx) }) }
  // Sizes in percent of the page, and those that follow the text, would win.
  let own = xml
  if (widthPx) own = editFirst(own, 'wp14:sizeRelH', () => '')
  if (heightPx) {
    own = editFirst(own, 'wp14:sizeRelV', () => '')
    own = editFirst(own, 'a:spAutoFit', () => '<a:noAutofit/>')
  }
  own = editFirst(own, 'wp:extent', tag => setAttrs(tag, size))
  // The search stays inside the transform because extensions elsewhere in a drawing are also named
  // a:ext.
  return editFirst(own, 'a:xfrm', frame => editFirst(frame, 'a:ext', tag => setAttrs(tag, size)))
}

function turned(xml: string, { rotDeg, flipH, flipV }: DrawingEdit): string {
  if (rotDeg === undefined && flipH === undefined && flipV === undefined) return xml
  const flag = (isOn: boolean): string | null => (isOn ? '1' : null)
  // Angles are brought into 0 to 360 and written in 60000ths of a degree: -90 becomes 270, then
  // 16200000. Null drops the attribute; a field not given keeps what the file has.
  const change = {
    ...(rotDeg !== undefined && { rot: rotDeg % 360 === 0 ? null : Math.round((((rotDeg % 360) + 360) % 360) * 60_000) }),
    ...(flipH !== undefined && { flipH: flag(flipH) }),
    ...(flipV !== undefined && { flipV: flag(flipV) }),
  }
  return editTag(xml, 'a:xfrm', tag => setAttrs(tag, change))
}

/**
 * Replaces the whole position element, so an alignment such as centred gives way to the offset.
 */
function placed(xml: string, name: string, from: string, offset: number): string {
  return editFirst(xml, name, () => element(name, { relativeFrom: from }, element('wp:posOffset', {}, String(Math.round(offset)))))
}

function inLine(xml: string): string {
  const anchor = findElements(xml, 'wp:anchor')[0]
  if (!anchor) return xml
  const children = splitXmlChildren(xml.slice(anchor.contentFrom, anchor.contentTo))
  // Some writers declare here what the picture inside needs.
  const namespaces = namespaceAttributes(xml.slice(anchor.from, anchor.contentFrom))
  // The namespace of the frame's own prefix is set after the copied ones and wins over them.
  const attributes = { ...namespaces, 'xmlns:wp': WP_NS, distT: '0', distB: '0', distL: '0', distR: '0' }
  // A size in percent of the page is for floating drawings alone.
  const kept = children.filter(({ name }) => !PLACEMENT.includes(name) && !/:sizeRel[HV]$/.test(name))
  return xml.slice(0, anchor.from) + element('wp:inline', attributes, joinXml(kept)) + xml.slice(anchor.to)
}

function aligned(xml: string, align: 'left' | 'center' | 'right'): string {
  // The properties must stand before the runs, and the alignment at its place among them, so both
  // go in by an order list. A paragraph without properties starts from an empty element.
  return editFirst(xml, 'w:p', paragraph =>
    editChild(paragraph, ['w:pPr', 'w:r'], 'w:pPr', (pPr = '<w:pPr/>') =>
      editChild(pPr, PPR_CHILD_ORDER, 'w:jc', () => valued('w:jc', writtenAlign(align))),
    ),
  )
}

/** Only the start tag of the first element of this name. */
function editTag(xml: string, name: string, edit: (tag: string) => string): string {
  // The rest is cut by the length of the old tag, as the edited one may be longer or shorter. An
  // element with content must keep an open start tag, or its children would fall outside it.
  return editFirst(xml, name, found => {
    const tag = startTagOf(found)
    const edited = edit(tag)
    return (tag.endsWith('/>') ? edited : openTag(edited)) + found.slice(tag.length)
  })
}
