// What was one text elsewhere, with tables and pictures in it: on a slide these stand beside the words.

import type { CopiedChart } from '../../../main/charts/edit'
import { fileOfDataUrl } from '../../clipboard'
import { boxOnSlide, nameOf } from '../deck/nodes'
import type { Rect } from '../deck/places'
import type { SlidesDesk } from '../desk/desk'
import type { PastedContent } from '../text/pasted-html'
import { freePlace, insertCopiedChart, insertFilledTable, insertText, roomBelowTitle, slideAt, type InsertPlace } from './inserting'
import { insertPicture } from './media'

/** A share of the slide's width, where its layout keeps no place. */
const MARGIN = 0.06
const GAP = 0.02
const TEXT_SHARE = 0.42

export interface MixedContent extends PastedContent {
  charts: readonly CopiedChart[]
}

/** The words at the left, all else below each other at the right. */
export async function insertBeside(desk: SlidesDesk, content: MixedContent, at: InsertPlace): Promise<void> {
  const { editor } = desk
  const shown = await slideAt(editor, at)
  if (!shown) return
  const { slide } = shown
  const { paragraphs, tables, charts, pictures } = content
  const others = [
    ...tables.map(table => (room: Rect) => insertFilledTable(desk, table, { ...at, room })),
    ...charts.map(chart => (room: Rect) => insertCopiedChart(desk, chart, { ...at, room })),
    ...pictures.map(url => (room: Rect) => insertPicture(desk, fileOfDataUrl(url), { ...at, room })),
  ]
  const place = freePlace(slide)
  const all = place ? boxOnSlide({ node: place }) : withoutMargins(roomBelowTitle(slide), slide.widthPx * MARGIN)
  if (place) await editor.edit([{ op: 'deleteElement', target: { slide: shown.id, el: nameOf(place) } }], at.step)
  const gap = slide.widthPx * GAP
  const textWidth = paragraphs.length > 0 ? all.w * TEXT_SHARE : -gap
  const h = (all.h - gap * (others.length - 1)) / others.length
  for (const [index, insert] of others.entries())
    await insert({ x: all.x + textWidth + gap, y: all.y + index * (h + gap), w: all.w - textWidth - gap, h })
  if (paragraphs.length > 0) await insertText(desk, paragraphs, { ...at, room: { ...all, w: textWidth } })
}

function withoutMargins({ x, y, w, h }: Rect, margin: number): Rect {
  return { x: x + margin, y: y + margin / 2, w: w - 2 * margin, h: h - margin }
}
