// What the menu "Insert" puts on the sheet.

import type { ChartType } from '../../../../main/charts/kinds'
import type { NewShape } from '../../../../main/xlsx/contract'
import type { LocalPicture } from '../../../../main/hosts/sheets/channels'
import { showMessage } from '../../../../page/ui'
import { dataUrlOf, fileOfDataUrl, keptPicture, pictureFailureText } from '../../../clipboard'
import type { Desk } from '../../desk/desk'
import { mayChange } from '../change'
import { numberedName } from '../free-names'
import { accentColors } from '../../book/theme'
import { addDrawing, type NewDrawing } from './add-drawing'
import { chartOfCells } from './charts/chart-of-cells'
import { pastedCharts } from './charts/copied-chart'
import { copiedObject, type Size } from './copied-object'
import { shapeLook } from './new-shape'

export const CHART_SIZE = { width: 560, height: 320 }
const SHAPE_SIZE = { width: 160, height: 100 }
const TEXT_BOX_SIZE = { width: 200, height: 60 }
/** Larger pictures come smaller. */
const MOST_PICTURE_PX = 480

/** Of the selected cells. The next keys are for the chart. */
export function insertChart(desk: Desk, kind: ChartType): void {
  const { editor, turns, t } = desk
  turns.take(async () => {
    // Asked when the turn comes, not when the menu was pressed.
    if (!mayChange(desk)) return
    const chart = await chartOfCells(editor, kind, t('series'))
    // The theme's accent colours of this moment go with the chart.
    if (chart) await insert(desk, { kind: 'chart', chart, added: { chartColors: accentColors(editor.book) } }, CHART_SIZE)
    else showMessage(t('noNumbers'))
  })
}

/** Charts, or a picture or shape. Answers what else was copied with them. */
export function pasteObjects(desk: Desk, html: string): string {
  // The answer tells the caller what is left to paste: the HTML unchanged if nothing was taken,
  // the rest if there were only charts, and nothing once a picture or shape was taken.
  const { charts, rest } = pastedCharts(html, desk.clipboard.snapshot.copiedChart)
  const object = copiedObject(html)
  if ((charts.length === 0 && !object) || !mayChange(desk)) return html
  // Not awaited, so the objects are still on their way when this method returns.
  for (const { drawing, size } of charts) void insert(desk, drawing, size)
  if (!object) return rest
  const { shape, size, picture } = object
  // The shape goes before its picture, since as a shape it can still be edited.
  void (shape ? insert(desk, shapeLook(shape), size) : insertFound(desk, () => Promise.resolve(picture), size))
  return ''
}

export function insertShape(desk: Desk, { shapeType }: Pick<NewShape, 'shapeType'>): void {
  insertNow(desk, { shapeType, fillColor: accentColors(desk.editor.book)[0]! }, SHAPE_SIZE)
}

export function insertTextBox(desk: Desk): void {
  insertNow(desk, { shapeType: 'rect', isTextBox: true, text: '', fillColor: '#ffffff' }, TEXT_BOX_SIZE)
}

/** The next keys are for its text. */
function insertNow(desk: Desk, shape: NewShape, size: Size): void {
  if (mayChange(desk)) desk.turns.take(() => insert(desk, shapeLook(shape), size))
}

export function insertPicture(desk: Desk): Promise<void> {
  // Picking happens inside `insertFound`, so no dialog opens on a sheet that may not be changed,
  // and a failure while picking gets the same message as one while inserting.
  return insertFound(desk, async () => {
    const picked = await desk.editor.api.pickPicture()
    // Without a picked picture the empty answer is passed on, and `insertFound` does nothing.
    return picked && fileOfPicture(picked)
  })
}

export function pastePicture(desk: Desk, picture: Blob): Promise<void> {
  return insertFound(desk, () => Promise.resolve(picture))
}

export function fileOfPicture({ mediaType, base64 }: LocalPicture): File {
  return fileOfDataUrl(`data:${mediaType};base64,${base64}`)
}

/**
 * The common way for pictures that have to be waited for. Errors from finding, converting and
 * placing all end in one message, so callers need not catch them.
 */
async function insertFound(desk: Desk, find: () => Promise<Blob | null>, size?: Size): Promise<void> {
  if (!mayChange(desk)) return
  try {
    const picture = await find()
    if (picture) await insertFile(desk, picture, { size })
  } catch (error) {
    showMessage(desk.t('pictureFailed', { error: pictureFailureText(error) }))
  }
}

/** False on a protected sheet. `isQuiet`: no panel takes the place of what stands beside the sheet. */
export async function insertFile(
  desk: Desk,
  picture: Blob,
  { size, isQuiet = false }: { size?: Size | undefined; isQuiet?: boolean } = {},
): Promise<boolean> {
  // Asked again although `insertFound` has done so, because time passes while a picture is found
  // and other callers come here directly.
  if (!mayChange(desk)) return false
  const kept = await keptPicture(picture)
  const mediaDataUrl = await dataUrlOf(kept)
  // The type is that of the kept picture, which need not be the one that was handed in.
  const mediaType = kept.type as LocalPicture['mediaType']
  // A data URL has its base64 after the first comma: 'data:image/png;base64,AAAA' gives 'AAAA'.
  const image = { mediaType, base64: mediaDataUrl.slice(mediaDataUrl.indexOf(',') + 1) }
  await insert(desk, { kind: 'image', mediaDataUrl, mediaType, added: { image } }, size ?? (await sizeOf(kept)), isQuiet)
  return true
}

async function sizeOf(picture: Blob): Promise<Size> {
  const { width, height } = await createImageBitmap(picture)
  // 1920 by 1080 is scaled by 0.25 to 480 by 270. The limit of 1 keeps small pictures from
  // growing.
  const scale = Math.min(1, MOST_PICTURE_PX / Math.max(width, height))
  return { width: width * scale, height: height * scale }
}

/** The panel opens first, and what is selected stays in sight, so that the new object finds a place there. */
export async function insert({ editor, place, view, t }: Desk, drawing: NewDrawing, size: Size, isQuiet = false): Promise<void> {
  // Without a place there is no grid to put the object on, and nothing happens.
  if (!place) return
  if (!isQuiet) view.change({ panel: 'format' })
  // Waits twice: the panel changes the room for the grid, and `reveal` needs that to be done; then
  // the grid has to settle again before a place is looked for.
  await place.grid.settled()
  editor.reveal(editor.snapshot.selection.active)
  await place.grid.settled()
  // Names are read after the last wait, right before adding, so that objects which came in
  // meanwhile are counted.
  const taken = new Set(editor.book.feature(editor.sheet, 'drawings').map(({ name }) => name))
  const word = t(drawing.kind === 'image' ? 'picture' : drawing.kind)
  addDrawing(editor, place.grid, { ...drawing, name: numberedName(word, taken) }, size)
}
