// New texts, tables, charts and diagrams. Each is selected when it is there.

import { amountIn, type CopiedChart, type SampleData } from '../../../main/charts/edit'
import type { EditOp, EditResult, ShownSlide } from '../../../main/hosts/slides/channels'
import type { RenderNode, RenderSlide } from '../../../main/slides/render/channels'
import { contrast, hexRgb, type Rgb } from '../../../main/office-graphics/colors'
import type { Texts } from '../../../page/strings'
import { textOf } from '../text/edited-text'
import type { PastedParagraph, PastedTable } from '../text/pasted-html'
import type { SlidesKey } from '../strings'
import type { ChartRow } from './chart-kinds'
import type { SlidesDesk } from '../desk/desk'
import type { DeckEditor } from '../deck/deck-editor'
import { themeColoursHere } from '../deck/deck-view'
import {
  boxOnSlide,
  hasText,
  isCalled,
  isEmpty,
  isMainTitle,
  isTitle,
  isUnfilled,
  nameOf,
  ownNodes,
  placeOf,
  targetOf,
} from '../deck/nodes'
import { newColours } from './new-colours'
import { emuRect, type EmuRect, type Rect } from '../deck/places'

/** On a slide that is 1280 pixels wide. */
export const TEXT_BOX = { w: 400, h: 44 }
const TABLE = { w: 960, rowPx: 46 }
const CHART: Wanted = { w: 800, h: 440, stretches: 'both' }
const MOST_CHART = { w: 1100, h: 560 }
const DIAGRAM = { w: 900, h: 440 }
/** The heads of its arrows are as long as half their height, and leave the rest for text. */
const STEPS = { w: 1000, h: 200 }
export const TEXT_BOX_PT = 18

/** In a diagram. */
const FEW_ITEMS = 4

const WHITE: Rgb = [255, 255, 255]
/** The contrast of large letters on what is behind them. */
const LEAST_CONTRAST = 3

/**
 * The slide on which something was wanted. Large pictures take a moment to be read, and what others copy comes in several parts: the user may
 * be on another slide by then.
 */
export interface InsertPlace {
  slideId: string | undefined
  /** All that comes together is undone together. */
  step: string
  /** What it shares with nothing else; it stands at the top of that. */
  room?: Rect
}

export function placeHere({ editor }: Pick<SlidesDesk, 'editor'>): InsertPlace {
  return { slideId: editor.snapshot.slideId, step: editor.newStep() }
}

/** That on the canvas is there at once. Nothing for one that is gone. */
export async function slideAt(editor: DeckEditor, { slideId }: InsertPlace): Promise<ShownSlide | undefined> {
  if (slideId === undefined || slideId === editor.snapshot.slideId) return editor.shown
  return editor.readSlide(slideId)
}

export async function insertTable(desk: SlidesDesk, rows: number, cols: number): Promise<void> {
  await insertInMiddle(desk, tableSize(rows), offset => ({ op: 'addTable', rows, cols, offset }))
}

function tableSize(rows: number, scale = 1): Wanted {
  return { w: TABLE.w, h: rows * TABLE.rowPx * scale, stretches: 'across' }
}

/** Small enough for its rows to find room. */
export async function insertFilledTable(desk: SlidesDesk, { rows, columnShares, merges }: PastedTable, place: InsertPlace): Promise<void> {
  const { editor } = desk
  const { slideId, step, room } = place
  const cols = columnShares.length
  const fontSize = rows.length > 12 ? 10 : rows.length > 7 || room ? 14 : TEXT_BOX_PT
  let widthEmu = 0
  const result = await insertInMiddle(
    desk,
    tableSize(rows.length, fontSize / TEXT_BOX_PT),
    offset => {
      widthEmu = offset.cx
      return { op: 'addTable', rows: rows.length, cols, offset }
    },
    place,
  )
  const el = result && createdIn(result)
  if (slideId === undefined || el === undefined) return
  const target = { ...placeOf(slideId), el }
  const amounts = Array.from({ length: cols }, (_, col) => hasAmounts(rows.slice(1).map(row => row[col] ?? [])))
  const cells = rows.flatMap((row, at) =>
    row.map((paragraphs, col) => {
      const sized = inSize(paragraphs, fontSize)
      return { row: at, col, paragraphs: amounts[col] ? sized.map(paragraph => ({ align: 'right', ...paragraph })) : sized }
    }),
  )
  const filled = cells.filter(({ paragraphs }) => paragraphs.length > 0)
  await editor.edit(
    [
      ...columnShares.map((share, col) => ({ op: 'setTableColWidth', target, col, wEmu: Math.round(share * widthEmu) })),
      ...(filled.length > 0 ? [{ op: 'setTableCell', target, cells: filled }] : []),
    ],
    step,
  )
  // Pages may have cells that lie over each other: those stay apart.
  const blocks = merges.map(merge => ({ op: 'tableMerge', target, kind: 'merge-block', ...merge }))
  if (blocks.length > 0) await editor.edit(blocks, step, 'per_op')
}

/** Whether the cells hold amounts, which stand at the right, as in the workbook that they come from. */
function hasAmounts(cells: readonly PastedParagraph[][]): boolean {
  const texts = cells.map(paragraphs => paragraphs.map(textOf).join('\n')).filter(text => text !== '')
  return texts.length > 0 && texts.every(text => amountIn(text) !== undefined)
}

/** Into the first free place, where a slide has one. A text of several paragraphs is no title. */
export async function insertText({ editor }: SlidesDesk, paragraphs: readonly PastedParagraph[], at: InsertPlace): Promise<void> {
  const { step, room } = at
  const shown = await slideAt(editor, at)
  if (!shown) return
  const place = room ? undefined : ownNodes(shown.slide).find(node => isUnfilled(node) && (paragraphs.length === 1 || !isTitle(node)))
  if (place) {
    // The place's own bullets look like those of the other slides.
    const plain = paragraphs.map(({ bullet, ...paragraph }) => ({ ...paragraph, ...(bullet !== 'char' && bullet && { bullet }) }))
    await editor.edit([{ op: 'setText', ...targetOf(shown.id, { node: place }), paragraphs: plain }], step)
    if (shown.id === editor.snapshot.slideId) editor.select([editor.slides.nameNow(nameOf(place))])
    return
  }
  const { widthPx, heightPx } = shown.slide
  const offset = emuRect(
    room ? { ...room, h: TEXT_BOX.h } : { x: widthPx / 4, y: heightPx / 3, w: widthPx / 2, h: TEXT_BOX.h },
    shown.slide,
  )
  const op = { op: 'addElement', target: placeOf(shown.id), kind: 'textbox', offset, paragraphs: inSize(paragraphs, TEXT_BOX_PT) }
  const result = await editor.edit([op], step)
  editor.selectCreated(shown.id, result)
  await growWithText(editor, shown.id, result, step)
}

/** The one element that an edit has made, whatever is selected by now. */
export function createdIn({ records = [] }: EditResult): string | undefined {
  return records.flatMap(({ created = [] }) => created)[0]
}

/** The new text box is as high as what stands in it. On layouts it stays as it is: the host refuses that there. */
export async function growWithText(editor: DeckEditor, slideId: string, made: EditResult, step: string): Promise<void> {
  const el = createdIn(made)
  if (el === undefined || slideId.endsWith('.xml')) return
  await editor.edit([{ op: 'setTextBodyProps', target: { ...placeOf(slideId), el }, props: { autofit: 'resize' } }], step, 'per_op')
}

function inSize(paragraphs: readonly PastedParagraph[], fontSize: number): PastedParagraph[] {
  return paragraphs.map(({ runs, ...paragraph }) => ({ ...paragraph, runs: runs.map(run => ({ ...run, fontSize })) }))
}

/** Of new charts. */
export function sampleData(t: Texts<SlidesKey>): SampleData {
  return {
    categories: [1, 2, 3, 4].map(number => t('categoryName', { number })),
    series: [
      { name: t('seriesName', { number: 1 }), values: [4.3, 2.5, 3.5, 4.5] },
      { name: t('seriesName', { number: 2 }), values: [2.4, 4.4, 1.8, 2.8] },
    ],
  }
}

export async function insertChart(desk: SlidesDesk, { kind, barDir, hasOneSeries }: ChartRow, t: Texts<SlidesKey>): Promise<void> {
  const { categories: names, series } = sampleData(t)
  // Its points have places, which somebody will want to change.
  const categories = kind === 'scatter' ? names.map((_, at) => String(at + 1)) : names
  await insertInMiddle(desk, CHART, offset => ({
    op: 'addChart',
    kind,
    barDir,
    categories,
    series: hasOneSeries ? series.slice(0, 1) : series,
    offset,
  }))
}

/** It fills the place that the layout keeps for it, as a new one does. Elsewhere it is as large as it was, where there is room for that. */
export async function insertCopiedChart(desk: SlidesDesk, { xml, widthPx, heightPx }: CopiedChart, place: InsertPlace): Promise<void> {
  const size: Wanted = {
    w: Math.min(widthPx, MOST_CHART.w),
    h: Math.min(heightPx, MOST_CHART.h),
    stretches: place.room ? undefined : 'both',
  }
  await insertInMiddle(desk, size, offset => ({ op: 'pasteChart', xml, offset }), place)
}

/** The diagram shows the first eight of more items. */
export async function insertDiagram(desk: SlidesDesk, layout: string, items: readonly string[]): Promise<void> {
  const place = placeHere(desk)
  const size = layout === 'process' ? STEPS : DIAGRAM
  const result = await insertInMiddle(desk, size, offset => ({ op: 'addSmartArt', layout, items, offset }), place)
  const el = result && createdIn(result)
  if (el !== undefined) await dressDiagram(desk.editor, place, el, layout)
}

/** Its colours are those of the theme on which white letters can be read, and few items have room for large letters. */
export async function dressDiagram(editor: DeckEditor, place: InsertPlace, el: string, layout: unknown): Promise<void> {
  const { snapshot } = editor
  const here = { ...snapshot, slideId: place.slideId }
  const accents = themeColoursHere(here)
    .slice(4)
    .filter(colour => contrast(hexRgb(colour.slice(1)) ?? WHITE, WHITE) >= LEAST_CONTRAST)
  const shown = await slideAt(editor, place)
  const group = shown?.slide.nodes.find(node => isCalled(node, el))
  if (!shown || group?.type !== 'group') return
  const boxes = group.children.filter(node => hasText(node) && !isEmpty(node))
  const lookOf = (at: number): EditOp[] => [
    ...(accents.length > 0 ? [{ op: 'setFill', fill: accents[at % accents.length] }] : []),
    ...(boxes.length <= FEW_ITEMS ? [{ op: 'setFont', font: { fontSizePt: TEXT_BOX_PT } }] : []),
    // The circles of this diagram are half transparent.
    ...(layout === 'venn' ? [{ op: 'setFont', font: { color: newColours({ snapshot: here }).text } }] : []),
  ]
  await editor.edit(
    boxes.flatMap((node, at) => lookOf(at).map(op => ({ ...op, ...targetOf(shown.id, { node, group }) }))),
    place.step,
  )
}

/** The size that something has in the middle of a slide, and how it fills a place that the layout keeps. */
export interface Wanted extends Pick<Rect, 'w' | 'h'> {
  stretches?: 'across' | 'both'
}

/** In the place that the layout keeps for such things, where there is a free one. */
export async function insertInMiddle(
  desk: Pick<SlidesDesk, 'editor' | 'text'>,
  wanted: Wanted | ((slide: RenderSlide) => Wanted),
  op: (offset: EmuRect) => EditOp,
  at: InsertPlace = placeHere(desk),
): Promise<EditResult | undefined> {
  const { editor, text } = desk
  const isShown = at.slideId === editor.snapshot.slideId
  const shown = isShown ? editor.shown : await slideAt(editor, at)
  if (!shown) return undefined
  const size = typeof wanted === 'function' ? wanted(shown.slide) : wanted
  if (isShown) text.close()
  // The places of a layout are for its slides.
  const place = at.room || shown.id.endsWith('.xml') ? undefined : freePlace(shown.slide)
  const box = at.room
    ? { ...fitted(size, at.room), y: at.room.y }
    : place
      ? fitted(size, boxOnSlide({ node: place }))
      : centred(size, roomBelowTitle(shown.slide))
  const removal = place ? [{ op: 'deleteElement', target: { slide: shown.id, el: nameOf(place) } }] : []
  return editor.bring(async () => {
    const result = await editor.edit([...removal, { ...op(emuRect(box, shown.slide)), target: placeOf(shown.id) }], at.step)
    editor.selectCreated(shown.id, result)
    return result
  })
}

export function freePlace(slide: RenderSlide): RenderNode | undefined {
  return ownNodes(slide).find(node => isUnfilled(node) && !isTitle(node))
}

export function roomBelowTitle(slide: RenderSlide): Rect {
  const { widthPx: w, heightPx: h } = slide
  const title = ownNodes(slide).find(isMainTitle)
  const y = title ? title.box.y + title.box.h : 0
  return y < h / 2 ? { x: 0, y, w, h: h - y } : { x: 0, y: 0, w, h }
}

function fitted(size: Wanted, place: Rect): Rect {
  if (size.stretches === 'both') return place
  return size.stretches === 'across' ? { ...place, h: Math.min(size.h, place.h) } : centred(size, place)
}

/** Made smaller where there is too little room. */
function centred({ w, h }: Pick<Rect, 'w' | 'h'>, room: Rect): Rect {
  const factor = Math.min(1, room.w / w, room.h / h)
  const [width, height] = [w * factor, h * factor]
  return { x: room.x + (room.w - width) / 2, y: room.y + (room.h - height) / 2, w: width, h: height }
}
