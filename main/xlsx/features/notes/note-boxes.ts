// The boxes that show notes, in a vocabulary older than the rest of the format. Their part may hold buttons and other shapes too.

import { element, readRoot, rootStartTag } from '../../../office-graphics/markup'
import { OFFICE_NS, VML_NS } from '../../../office-graphics/package'
import { cutOut } from '../../../office-graphics/xml'
import { LAST_COLUMN, LAST_ROW } from '../../contract'
import { noteBoxesIn } from '../../package'
import type { Note } from './comments-part'

const NAMESPACES = { 'xmlns:v': VML_NS, 'xmlns:o': OFFICE_NS, 'xmlns:x': 'urn:schemas-microsoft-com:office:excel' }
const NEW_PART =
  '<xml><o:shapelayout v:ext="edit"><o:idmap v:ext="edit" data="1"/></o:shapelayout>' +
  '<v:shapetype id="_x0000_t202" coordsize="21600,21600" o:spt="202" path="m,l,21600r21600,l21600,xe">' +
  '<v:stroke joinstyle="miter"/><v:path gradientshapeok="t" o:connecttype="rect"/></v:shapetype></xml>'
/** Elements that draw nothing by themselves. */
const FRAME_ELEMENTS = ['o:shapelayout', 'v:shapetype']
const FIRST_SHAPE = 1025
/** The size of a box, in cells. */
const [WIDTH, HEIGHT] = [3, 4]

export function noteBoxesPartXml(notes: readonly Note[]): string {
  return replaceNoteBoxes(NEW_PART, notes)!
}

/** A note that stands where one stood keeps its box: its size, and whether it is always seen. Nothing when the text is no such part. */
export function replaceNoteBoxes(xml: string, notes: readonly Note[]): string | undefined {
  const boxes = noteBoxesIn(xml).map(box => {
    const [row, column] = (['Row', 'Column'] as const).map(name => {
      const field = box.field(name)
      return field && Number(xml.slice(field.contentFrom, field.contentTo))
    })
    return { ...box, place: placeOf({ row, column }) }
  })
  const placed = new Set(notes.map(placeOf))
  const left = new Map(boxes.filter(({ place }) => placed.has(place)).map(box => [box.place, box]))
  const kept = cutOut(
    xml,
    boxes.filter(box => left.get(box.place) !== box),
  )
  const root = readRoot(kept)
  if (root?.name !== 'xml') return undefined
  const added = notes.filter(note => !left.has(placeOf(note)))
  if (added.length === 0) return kept
  const ids = Array.from(kept.matchAll(/\sid="_x0000_s(\d{1,9})"/g), ([, id]) => Number(id))
  const first = ids.reduce((max, id) => Math.max(max, id + 1), FIRST_SHAPE)
  const content =
    kept.slice(root.contentFrom, root.contentTo) + added.map((note, index) => boxXml(note, left.size + index, first + index)).join('')
  // Some programs name the vocabularies in each shape alone.
  return `${kept.slice(0, root.from)}${rootStartTag(kept, 'xml', NAMESPACES, NAMESPACES)}${content}</xml>`
}

export function hasShapes(xml: string): boolean {
  return readRoot(xml)?.children.some(({ name }) => !FRAME_ELEMENTS.includes(name)) ?? true
}

function placeOf({ row, column }: { row?: number; column?: number }): string {
  return `${row} ${column}`
}

/** Right of its cell, but never beyond the end of the sheet. */
function boxXml({ row, column }: Note, index: number, id: number): string {
  const [left, top] = [Math.min(column + 1, LAST_COLUMN - WIDTH), Math.min(row, LAST_ROW - HEIGHT)]
  // Column and offset, row and offset, for the upper left corner and for the lower right one.
  const anchor = [left, 15, top, 2, left + WIDTH, 15, top + HEIGHT, 2]
  const data = [
    '<x:MoveWithCells/><x:SizeWithCells/>',
    `<x:Anchor>${anchor.join(',')}</x:Anchor><x:AutoFill>False</x:AutoFill>`,
    `<x:Row>${row}</x:Row><x:Column>${column}</x:Column>`,
  ]
  const look = [
    '<v:fill color2="#ffffe1"/><v:shadow on="t" color="black" obscured="t"/><v:path o:connecttype="none"/>',
    '<v:textbox style="mso-direction-alt:auto"><div style="text-align:left"></div></v:textbox>',
  ]
  const attributes = {
    id: `_x0000_s${id}`,
    type: '#_x0000_t202',
    style: `position:absolute;margin-left:80pt;margin-top:2pt;width:108pt;height:60pt;z-index:${index + 1};visibility:hidden`,
    fillcolor: '#ffffe1',
    'o:insetmode': 'auto',
  }
  return element('v:shape', attributes, look.join('') + element('x:ClientData', { ObjectType: 'Note' }, data.join('')))
}
