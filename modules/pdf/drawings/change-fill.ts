// A click on an entry that a form has already: with the tool that wrote it, a text is written on, and a tick or a cross goes.

import type { PdfColor, PdfStaticFormFill } from '../../../main/pdf/edit/channels'
import type { Box, Matrix } from '../engine/messages'
import { inverse, mapBox, mapPoint, turnedView } from '../engine/places'
import { textEditsOf, type TextChange } from '../content/content-changes'
import type { Changes } from '../marking/changes'
import { TEXT_LEADING, type Drawing } from '../marking/drawings'
import { beforeChange } from '../desk/before-change'
import type { PdfDesk } from '../desk/desk'
import type { PagePoint } from '../desk/page-point'
import type { ToolName } from '../desk/tools'

/**
 * Either mark answers to both tools: a click with the tick on a cross removes the cross. A tool
 * that is not listed finds no entry.
 */
const KINDS: Partial<Record<ToolName, readonly PdfStaticFormFill['kind'][]>> = {
  text: ['text'],
  tick: ['check', 'cross'],
  cross: ['check', 'cross'],
}
/** Around the line of a drawing by pen, as the file has it. */
const INK_MARGIN_PT = 2

/** Answers whether there was one. The point is one of the page after `turns`. */
export async function changeFill(desk: PdfDesk, { page, x, y }: PagePoint, turns: number): Promise<boolean> {
  // Drawings of this session are tried first, as they need no reading of the file; then the
  // entries saved in it. On false, nothing has been changed and the caller may put something new
  // there.
  const { marking, pdf, savedFills, texts, view } = desk
  const kinds = KINDS[view.snapshot.tool] ?? []
  const shape = pdf.pages[page]!
  // Taken back to the page as the file shows it, since each drawing may have been made under other
  // turns than those on the screen now.
  const onFile = mapPoint(inverse(turnedView(shape, turns)), [x, y])
  const isHit = ([left, top, right, bottom]: Box, itsTurns = 0): boolean => {
    // The point is turned into the coordinates of the box being tested. Edges count as hits.
    const [across, down] = mapPoint(turnedView(shape, itsTurns), onFile)
    return across >= left && across <= right && down >= top && down <= bottom
  }
  // The last one is the one painted on top.
  const own = marking.changes.drawings.findLast(
    drawing => drawing.page === page && kinds.includes(kindOf(drawing)!) && isHit(drawing.box, drawing.turns),
  )
  if (own?.kind === 'text') write(desk, own.id)
  else if (own) marking.remove(own.id)
  if (own) return true

  const { drawings, takenFills = [] } = marking.changes
  // An entry taken up before is still in the file, so without this a second click would take it up
  // again.
  const onPage = savedFills.filter(({ id, kind, pageIndex }) => pageIndex === page && kinds.includes(kind) && !takenFills.includes(id))
  if (onPage.length === 0) return false
  // Saved rectangles are in the file's own coordinates, and toView brings them to the view in
  // which isHit compares.
  const { toView } = await texts.read(page, 0)
  const fill = onPage.findLast(({ rect }) => isHit(mapBox(toView, rect)))
  const text = fill && textOf(fill, toView)
  const gone = text ? await withoutText(desk, text) : fill && (await withoutInk(desk, fill))
  // If the old entry cannot be taken off the page, it is left as it is.
  if (!fill || !gone) return false
  beforeChange(desk, () => {
    // Erasing the old words and adding the text as a drawing go into one change, so the page never
    // shows both or neither.
    marking.change({ ...gone, takenFills: [...takenFills, fill.id], ...(text && { drawings: [...drawings, text] }) }, `write ${fill.id}`)
    if (text) write(desk, text.id)
  })
  return true
}

/**
 * Giving up the tool takes away the ground that lies over the page, and `writing` opens the field.
 */
function write({ view }: PdfDesk, id: string): void {
  view.change({ tool: 'select', selected: id, selection: undefined, writing: id })
}

function kindOf(drawing: Drawing): PdfStaticFormFill['kind'] | undefined {
  // Only ink put down as a tick or a cross has a sign; a line by free hand has none and is never
  // removed by a click here.
  if (drawing.kind === 'ink') return drawing.sign
  return drawing.kind === 'text' ? 'text' : undefined
}

type DrawnText = Extract<Drawing, { kind: 'text' }>

/** The file may come from anywhere. */
function textOf({ id, pageIndex, kind, rect, ...look }: PdfStaticFormFill, toView: Matrix): DrawnText | undefined {
  const { text, shown, columnPt, sizePt, color } = look
  const isColor = Array.isArray(color) && color.length === 3 && color.every(Number.isFinite)
  // Words and a size above zero are indispensable. A broken colour only turns black, and a broken
  // width or wrapping is left out.
  if (kind !== 'text' || typeof text !== 'string' || typeof sizePt !== 'number' || !(sizePt > 0)) return undefined
  return {
    id,
    page: pageIndex,
    kind,
    text,
    ...(typeof shown === 'string' && { shown }),
    ...(typeof columnPt === 'number' && columnPt > 0 && { columnPt }),
    sizePt,
    color: isColor ? (color as PdfColor) : [0, 0, 0],
    box: mapBox(toView, rect),
    toView,
  }
}

/** Nothing when another program has changed the words. */
async function withoutText(
  { api, marking }: PdfDesk,
  { id, page, text, shown = text, sizePt, color, box, toView }: DrawnText,
): Promise<Partial<Changes> | undefined> {
  const [left, top, right] = box
  const change: TextChange = {
    id: `fill ${id}`,
    page,
    toView,
    lines: shown.split('\n').flatMap((line, at) => {
      // Each line gets a strip one leading high: at 10 pt from a top of 100, the second begins at
      // 100 + 10 × TEXT_LEADING. Blank lines are skipped but still counted, so those below keep
      // their places.
      const y = top + at * sizePt * TEXT_LEADING
      return line.trim() === '' ? [] : { text: line, box: [left, y, right, y + sizePt * TEXT_LEADING] }
    }),
    looks: { font: 'arial', sizePt, bold: false, italic: false, color },
    newText: '',
    newLines: [],
    newLooks: {},
  }
  const checks = await api.checkTextEdits(textEditsOf(change))
  // A single refused line is enough to give up the whole change, so no text is erased in part.
  return checks.every(({ reason }) => reason === null) ? { texts: [...marking.changes.texts, change] } : undefined
}

async function withoutInk({ marking, reader }: PdfDesk, fill: PdfStaticFormFill): Promise<Partial<Changes> | undefined> {
  // A width that is missing counts as none. With a width of 2 the margin is 4, and [100, 200, 111,
  // 211] is searched as [96, 196, 115, 215].
  const margin = INK_MARGIN_PT + (typeof fill.widthPt === 'number' ? fill.widthPt : 0)
  // Here the bottom comes before the top, unlike in a Box, because y grows upward in the file.
  const [left, bottom, right, top] = fill.rect
  const rect: typeof fill.rect = [left - margin, bottom - margin, right + margin, top + margin]
  const note = await reader.ask<'findInk'>({ do: 'findInk', page: fill.pageIndex, rect }, 0)
  // The ink is noted as deleted beside the other changes to notes; when none is found, there is no
  // change to make.
  return note && { notes: { ...marking.changes.notes, [note.key]: { note, replies: [], isDeleted: true } } }
}
