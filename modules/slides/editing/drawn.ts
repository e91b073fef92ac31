// New elements that the pointer draws on the slide.

import type { RenderSlide } from '../../../main/slides/render/channels'
import type { ShownSlide } from '../../../main/hosts/slides/channels'
import { docksAt, nearestDock } from '../deck/docking'
import { strokeElement } from '../ink/strokes'
import type { InsertTool, SlidesDesk } from '../desk/desk'
import type { DeckEditor } from '../deck/deck-editor'
import { TEXT_BOX, TEXT_BOX_PT, createdIn, growWithText } from './inserting'
import { newColours } from './new-colours'
import { isCalled, nameOf, placeOf } from '../deck/nodes'
import { emuRect, rectBetween, toEmu, type Point, type Rect } from '../deck/places'

const SHAPE = { w: 240, h: 150 }
const LINE_PX = 240
/** Heads of arrows grow with it, and have to be seen from afar. */
export const LINE_EMU = 28_575
const LEAST_PX = 8
const PEN = { colour: '#1F5BA8', width: 4 }

/** Between two points, or in a usual size at the first one. */
export async function insertDrawn(desk: SlidesDesk, tool: InsertTool, from: Point, to: Point | undefined): Promise<void> {
  const { editor } = desk
  const { shown } = editor
  if (!shown) return
  await editor.bring(() =>
    tool.kind === 'line'
      ? insertLine(editor, shown, tool.line, from, to ?? { x: from.x + LINE_PX, y: from.y })
      : insertShape(desk, shown, tool.shape, from, to),
  )
}

/** The line's ends dock to shapes that are near. */
async function insertLine(editor: DeckEditor, { id, slide }: ShownSlide, kind: string, from: Point, to: Point): Promise<void> {
  const step = editor.newStep()
  const stroke = { color: newColours(editor).text, widthEmu: LINE_EMU }
  const offset = emuRect(rectBetween(from, to), slide)
  const result = await editor.edit([{ op: 'addElement', target: { slide: id }, kind, offset, stroke }], step)
  editor.selectCreated(id, result)
  const el = createdIn(result)
  const [first, last] = [from, to].map(point => nearestDock(docksAt(slide, point), point))
  if (el === undefined || (to.x >= from.x && to.y >= from.y && !first && !last)) return
  const emu = ({ x, y }: Point): Point => ({ x: toEmu(x, slide), y: toEmu(y, slide) })
  const ends = { p1: emu(first?.point ?? from), p2: emu(last?.point ?? to), start: first?.site, end: last?.site }
  await editor.edit([{ op: 'setConnectorEndpoints', target: { slide: id, el }, ...ends }], step)
}

/** A text box is written in at once. */
async function insertShape(
  { editor, text }: SlidesDesk,
  { id, slide }: ShownSlide,
  kind: string,
  from: Point,
  to: Point | undefined,
): Promise<void> {
  const isTextBox = kind === 'textbox'
  const colours = newColours(editor)
  const look = isTextBox
    ? { paragraphs: [{ runs: [{ text: '', fontSize: TEXT_BOX_PT }] }] }
    : {
        fill: colours.fill,
        paragraphs: [{ align: 'center', runs: [{ text: '', fontSize: TEXT_BOX_PT, color: colours.text }] }],
        bodyPr: { anchor: 'ctr' },
      }
  const offset = emuRect(to ? drawnBox(from, to) : usualBox(slide, from, isTextBox), slide)
  const step = editor.newStep()
  const result = await editor.edit([{ op: 'addElement', target: placeOf(id), kind, offset, ...look }], step)
  editor.selectCreated(id, result)
  if (!isTextBox) return
  await growWithText(editor, id, result, step)
  const [made] = editor.selection
  const el = createdIn(result)
  // Whoever has gone on by now writes elsewhere.
  if (made && el !== undefined && editor.snapshot.slideId === id && isCalled(made.node, el)) await text.open(nameOf(made.node), undefined)
}

function drawnBox(from: Point, to: Point): Rect {
  const { w, h, ...corner } = rectBetween(from, to)
  return { ...corner, w: Math.max(LEAST_PX, w), h: Math.max(LEAST_PX, h) }
}

/** The first line of a text box stands where the pointer was. */
function usualBox({ widthPx }: RenderSlide, { x, y }: Point, isTextBox: boolean): Rect {
  const size = isTextBox ? TEXT_BOX : SHAPE
  return { x: Math.min(x, widthPx - size.w), y: isTextBox ? y - size.h / 2 : y, ...size }
}

/** A line that was drawn by hand. It is not selected, since the next one follows. */
export async function insertStroke({ editor }: SlidesDesk, points: readonly Point[], name: string): Promise<void> {
  const { shown } = editor
  if (!shown) return
  const items = [strokeElement({ points, ...PEN }, shown.slide, name)]
  await editor.edit([{ op: 'pasteElements', target: { slide: shown.id }, items, dx: 0, dy: 0 }])
}
