// New elements. Each is selected when it is there, and a text box is ready to be written in.

import type { EditOp, EditResult } from '../../../main/slides/host/channels'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { contrast, hexRgb, type Rgb } from '../../../main/office-graphics/colors'
import type { Texts } from '../../../page/strings'
import { errorText } from '../../../common'
import { dataUrlOf, keptPicture } from '../../shared'
import { docksAt, nearestDock } from '../canvas/docking'
import type { PastedParagraph } from '../canvas/pasted-html'
import { strokeElement } from '../ink/strokes'
import type { SlidesKey } from '../strings'
import type { ChartKind } from '../view/charts'
import type { InsertTool, SlidesDesk } from '../view/desk'
import { drawnAsPng } from './answer-host'
import type { DeckEditor } from './deck-editor'
import { boxOnSlide, hasText, isEmpty, isMainTitle, isTitle, isUnfilled, nameOf, ownNodes, targetOf } from './nodes'
import { emuRect, rectBetween, toEmu, type Point, type Rect } from './places'
import { editSelected } from './selected'

/** On a slide that is 1280 pixels wide. */
const TEXT_BOX = { w: 400, h: 44 }
const SHAPE = { w: 240, h: 150 }
const LINE_PX = 240
/** Heads of arrows grow with it, and have to be seen from afar. */
const LINE_EMU = 28_575
const TABLE = { w: 960, rowPx: 46 }
const CHART: Wanted = { w: 800, h: 440, stretches: 'both' }
const DIAGRAM = { w: 900, h: 440 }
/** The heads of its arrows are as long as half their height, and leave the rest for text. */
const STEPS = { w: 1000, h: 200 }
const PEN = { colour: '#1F5BA8', width: 4 }
const PICTURE_SHARE = 0.6
const RECORDINGS = { video: { w: 768, h: 432 }, audio: { w: 307, h: 65 } }

const NEW_FILL = '#D9E2EF'
const NEW_TEXT = '#17212C'
const TEXT_BOX_PT = 18

/** In a diagram. */
const FEW_ITEMS = 4

const WHITE: Rgb = [255, 255, 255]
/** Of large letters on what is behind them. */
const LEAST_CONTRAST = 3

/** Between two points, or in a usual size at the first one. */
export function insertDrawn(desk: SlidesDesk, tool: InsertTool, from: Point, to: Point | undefined): Promise<void> {
  return desk.editor.bring(() => draw(desk, tool, from, to))
}

async function draw({ editor, text }: SlidesDesk, tool: InsertTool, from: Point, to: Point | undefined): Promise<void> {
  const { shown } = editor
  if (!shown) return
  const { slide, id } = shown
  if (tool.kind === 'line') {
    const end = to ?? { x: from.x + LINE_PX, y: from.y }
    const step = editor.newStep()
    const stroke = { color: NEW_TEXT, widthEmu: LINE_EMU }
    const made = await editor.edit(
      [{ op: 'addElement', target: { slide: id }, kind: tool.line, offset: emuRect(rectBetween(from, end), slide), stroke }],
      step,
    )
    editor.selectCreated(made)
    const [line] = editor.selection
    const [first, last] = [from, end].map(point => nearestDock(docksAt(slide, point), point))
    if (!line || (end.x >= from.x && end.y >= from.y && !first && !last)) return
    const emu = ({ x, y }: Point): Point => ({ x: toEmu(x, slide), y: toEmu(y, slide) })
    const ends = { p1: emu(first?.point ?? from), p2: emu(last?.point ?? end), start: first?.site, end: last?.site }
    await editor.edit([{ op: 'setConnectorEndpoints', target: { slide: id, el: nameOf(line.node) }, ...ends }], step)
    return
  }
  const isTextBox = tool.shape === 'textbox'
  const usual = isTextBox ? TEXT_BOX : SHAPE
  const box = to
    ? {
        x: Math.min(from.x, to.x),
        y: Math.min(from.y, to.y),
        w: Math.max(8, Math.abs(to.x - from.x)),
        h: Math.max(8, Math.abs(to.y - from.y)),
      }
    : { x: Math.min(from.x, slide.widthPx - usual.w), y: from.y - (isTextBox ? usual.h / 2 : 0), ...usual }
  const look = isTextBox
    ? { paragraphs: [{ runs: [{ text: '', fontSize: TEXT_BOX_PT }] }] }
    : {
        fill: NEW_FILL,
        paragraphs: [{ align: 'center', runs: [{ text: '', fontSize: TEXT_BOX_PT, color: NEW_TEXT }] }],
        bodyPr: { anchor: 'ctr' },
      }
  const op = { op: 'addElement', target: { slide: id }, kind: tool.shape, offset: emuRect(box, slide), ...look }
  const step = editor.newStep()
  editor.selectCreated(await editor.edit([op], step))
  if (!isTextBox) return
  await growWithText(editor, step)
  const [made] = editor.selection
  if (made) await text.open(nameOf(made.node), undefined)
}

export async function insertTable(desk: SlidesDesk, rows: number, cols: number): Promise<void> {
  await insertInMiddle(desk, tableSize(rows), offset => ({ op: 'addTable', rows, cols, offset }))
}

function tableSize(rows: number, scale = 1): Wanted {
  return { w: TABLE.w, h: rows * TABLE.rowPx * scale, stretches: 'across' }
}

/** Small enough for its rows to find room. */
export async function insertFilledTable(desk: SlidesDesk, rows: readonly PastedParagraph[][][], step: string): Promise<void> {
  const { editor } = desk
  const cols = Math.max(...rows.map(row => row.length))
  const fontSize = rows.length > 12 ? 10 : rows.length > 7 ? 14 : TEXT_BOX_PT
  await insertInMiddle(
    desk,
    tableSize(rows.length, fontSize / TEXT_BOX_PT),
    offset => ({ op: 'addTable', rows: rows.length, cols, offset }),
    step,
  )
  await editor.editShown(({ id }) => {
    const [table] = editor.selection
    if (table?.node.type !== 'table') return []
    const cells = rows.flatMap((row, at) => row.map((paragraphs, col) => ({ row: at, col, paragraphs: inSize(paragraphs, fontSize) })))
    return cells.filter(({ paragraphs }) => paragraphs.length > 0).map(cell => ({ op: 'setTableCell', ...targetOf(id, table), ...cell }))
  }, step)
}

/** Into the first free place, where a slide has one. A text of several paragraphs is no title. */
export async function insertText({ editor }: SlidesDesk, paragraphs: readonly PastedParagraph[], step: string): Promise<void> {
  const { shown } = editor
  if (!shown) return
  const place = ownNodes(shown.slide).find(node => isUnfilled(node) && (paragraphs.length === 1 || !isTitle(node)))
  if (place) {
    // Its own bullets look like those of the other slides.
    const plain = paragraphs.map(({ bullet, ...paragraph }) => ({ ...paragraph, ...(bullet === 'number' && { bullet }) }))
    await editor.edit([{ op: 'setText', ...targetOf(shown.id, { node: place }), paragraphs: plain }], step)
    return editor.select([editor.nameNow(nameOf(place))])
  }
  const { widthPx, heightPx } = shown.slide
  const offset = emuRect({ x: widthPx / 4, y: heightPx / 3, w: widthPx / 2, h: TEXT_BOX.h }, shown.slide)
  const op = { op: 'addElement', target: { slide: shown.id }, kind: 'textbox', offset, paragraphs: inSize(paragraphs, TEXT_BOX_PT) }
  editor.selectCreated(await editor.edit([op], step))
  await growWithText(editor, step)
}

/** The new text box is as high as what stands in it. */
function growWithText(editor: DeckEditor, step: string): Promise<void> {
  return editSelected(editor, { op: 'setTextBodyProps', props: { autofit: 'resize' } }, step)
}

function inSize(paragraphs: readonly PastedParagraph[], fontSize: number): PastedParagraph[] {
  return paragraphs.map(({ runs, ...paragraph }) => ({ ...paragraph, runs: runs.map(run => ({ ...run, fontSize })) }))
}

export async function insertChart(desk: SlidesDesk, { kind, barDir }: ChartKind, t: Texts<SlidesKey>): Promise<void> {
  const categories = [1, 2, 3, 4].map(number => t('categoryName', { number }))
  const series = [
    { name: t('seriesName', { number: 1 }), values: [4.3, 2.5, 3.5, 4.5] },
    { name: t('seriesName', { number: 2 }), values: [2.4, 4.4, 1.8, 2.8] },
  ]
  const isRound = kind === 'pie' || kind === 'doughnut'
  await insertInMiddle(desk, CHART, offset => ({
    op: 'addChart',
    kind,
    barDir,
    categories,
    series: isRound ? series.slice(0, 1) : series,
    offset,
  }))
}

/**
 * Of more than eight items the first eight are shown. The colours are those of the theme on which white letters can be read, and few items
 * have room for large letters.
 */
export async function insertDiagram(desk: SlidesDesk, layout: string, items: readonly string[]): Promise<void> {
  const { editor } = desk
  const step = editor.newStep()
  const size = layout === 'process' ? STEPS : DIAGRAM
  await insertInMiddle(desk, size, offset => ({ op: 'addSmartArt', layout, items, offset }), step)
  const accents = editor.snapshot.themeColours
    .slice(4)
    .filter(colour => contrast(hexRgb(colour.slice(1)) ?? WHITE, WHITE) >= LEAST_CONTRAST)
  const [group] = editor.selection
  if (group?.node.type !== 'group') return
  const boxes = group.node.children.filter(node => hasText(node) && !isEmpty(node))
  const lookOf = (at: number): EditOp[] => [
    ...(accents.length > 0 ? [{ op: 'setFill', fill: accents[at % accents.length] }] : []),
    ...(boxes.length <= FEW_ITEMS ? [{ op: 'setFont', font: { fontSizePt: TEXT_BOX_PT } }] : []),
    // Its circles are half transparent.
    ...(layout === 'venn' ? [{ op: 'setFont', font: { color: NEW_TEXT } }] : []),
  ]
  await editor.editShown(
    ({ id }) => boxes.flatMap((node, at) => lookOf(at).map(op => ({ ...op, ...targetOf(id, { node, group: group.node }) }))),
    step,
  )
}

/** A line that was drawn by hand. It is not selected, since the next one follows. */
export async function insertStroke({ editor }: SlidesDesk, points: readonly Point[], name: string): Promise<void> {
  const { shown } = editor
  if (!shown) return
  const items = [strokeElement({ points, ...PEN }, shown.slide, name)]
  await editor.edit([{ op: 'pasteElements', target: { slide: shown.id }, items, dx: 0, dy: 0 }])
}

/** As large as it is, unless that is too much for the slide. */
export async function insertPicture(desk: SlidesDesk, file: Blob): Promise<void> {
  const { shown } = desk.editor
  if (!shown) return
  const picture = file.type === 'image/tiff' ? await drawnAsPng(file) : await keptPicture(file)
  const { width, height } = await createImageBitmap(picture)
  const bytes = await dataUrlOf(picture)
  const { widthPx, heightPx, scale } = shown.slide
  const factor = Math.min(scale, (widthPx * PICTURE_SHARE) / width, (heightPx * PICTURE_SHARE) / height)
  await insertInMiddle(desk, { w: width * factor, h: height * factor }, offset => ({
    op: 'addPicture',
    bytes,
    ext: pictureExtension(picture),
    offset,
  }))
}

export function pictureExtension({ type }: Blob): string {
  return type.split('/')[1]!.replace('jpeg', 'jpg')
}

/** Pictures, films and sounds that somebody drops on the slide. False when there are none among the files. */
export function insertDropped(desk: SlidesDesk, files: readonly File[]): boolean {
  const usable = files.filter(({ type }) => /^(?:image|video|audio)\//.test(type))
  void (async () => {
    for (const file of usable) await (file.type.startsWith('image/') ? insertPicture(desk, file) : insertRecording(desk, file))
  })().catch(error => desk.editor.store.change({ refusal: errorText(error) }))
  return usable.length > 0
}

async function insertRecording(desk: SlidesDesk, file: File): Promise<void> {
  const kind = file.type.startsWith('video/') ? 'video' : 'audio'
  const bytes = new Uint8Array(await file.arrayBuffer())
  const ext = file.name.split('.').at(-1)!.toLowerCase()
  await insertInMiddle(desk, RECORDINGS[kind], offset => ({ op: 'addMedia', kind, bytes, ext, name: file.name, offset }))
}

/** From a file that the host asks for. */
export async function insertMedia({ api, editor, text }: SlidesDesk, kind: 'video' | 'audio' | 'model'): Promise<void> {
  const { slideId } = editor.snapshot
  if (slideId === undefined) return
  text.close()
  const result = await api.insertMedia(slideId, kind)
  await editor.readShown()
  editor.selectCreated(result)
}

/** The size that something has in the middle of a slide, and how it fills a place that the layout keeps. */
interface Wanted extends Pick<Rect, 'w' | 'h'> {
  stretches?: 'across' | 'both'
}

async function insertInMiddle(
  { editor, text }: SlidesDesk,
  size: Wanted,
  op: (offset: object) => EditOp,
  step?: string,
): Promise<EditResult | undefined> {
  const { shown } = editor
  if (!shown) return undefined
  text.close()
  const place = ownNodes(shown.slide).find(node => isUnfilled(node) && !isTitle(node))
  const box = place ? fitted(size, boxOnSlide({ node: place })) : centred(size, roomBelowTitle(shown.slide))
  const removal = place ? [{ op: 'deleteElement', target: { slide: shown.id, el: nameOf(place) } }] : []
  return editor.bring(async () => {
    const result = await editor.edit([...removal, { ...op(emuRect(box, shown.slide)), target: { slide: shown.id } }], step)
    editor.selectCreated(result)
    return result
  })
}

function roomBelowTitle(slide: RenderSlide): Rect {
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
