// What the menu "Insert" puts on the sheet.

import type { ChartType } from '../../../../main/charts/kinds'
import type { NewShape } from '../../../../main/xlsx/contract'
import type { LocalPicture } from '../../../../main/hosts/sheets/channels'
import { showMessage } from '../../../../page/ui'
import { dataUrlOf, keptPicture, pictureFailureText } from '../../../clipboard'
import type { Desk } from '../../desk/desk'
import { mayChange } from '../change'
import { numberedName } from '../free-names'
import { accentColors } from '../../book/theme'
import { addDrawing, type NewDrawing } from './add-drawing'
import { chartOfCells } from './charts/chart-of-cells'
import { pastedCharts } from './charts/copied-chart'
import { shapeLook } from './new-shape'

const CHART_SIZE = { width: 560, height: 320 }
const SHAPE_SIZE = { width: 160, height: 100 }
const TEXT_BOX_SIZE = { width: 200, height: 60 }
/** Larger pictures come smaller. */
const MOST_PICTURE_PX = 480

/** Of the selected cells. The next keys are for the chart. */
export function insertChart(desk: Desk, kind: ChartType): void {
  const { editor, turns, t } = desk
  turns.take(async () => {
    if (!mayChange(desk)) return
    const chart = await chartOfCells(editor, kind, t('series'))
    if (chart) await insert(desk, { kind: 'chart', chart, added: { chartColors: accentColors(editor.book) } }, CHART_SIZE)
    else showMessage(t('noNumbers'))
  })
}

/** Answers what else was copied with them. */
export function pasteCharts(desk: Desk, html: string): string {
  const { charts, rest } = pastedCharts(html, desk.clipboard.snapshot.copiedChart)
  if (charts.length === 0 || !mayChange(desk)) return html
  for (const { drawing, size } of charts) void insert(desk, drawing, size)
  return rest
}

export function insertShape(desk: Desk, { shapeType }: Pick<NewShape, 'shapeType'>): void {
  if (mayChange(desk)) void insert(desk, shapeLook({ shapeType, fillColor: accentColors(desk.editor.book)[0]! }), SHAPE_SIZE)
}

export function insertTextBox(desk: Desk): void {
  if (mayChange(desk)) void insert(desk, shapeLook({ shapeType: 'rect', isTextBox: true, text: '', fillColor: '#ffffff' }), TEXT_BOX_SIZE)
}

export function insertPicture(desk: Desk): Promise<void> {
  return insertFound(desk, () => desk.editor.api.pickPicture())
}

export function pastePicture(desk: Desk, picture: Blob): Promise<void> {
  return insertFound(desk, () => localPictureOf(picture))
}

export async function localPictureOf(picture: Blob): Promise<LocalPicture> {
  const kept = await keptPicture(picture)
  const dataUrl = await dataUrlOf(kept)
  return { mediaType: kept.type as LocalPicture['mediaType'], base64: dataUrl.slice(dataUrl.indexOf(',') + 1) }
}

async function insertFound(desk: Desk, find: () => Promise<LocalPicture | null>): Promise<void> {
  if (!mayChange(desk)) return
  try {
    const picture = await find()
    if (picture) await insertLocalPicture(desk, picture)
  } catch (error) {
    showMessage(desk.t('pictureFailed', { error: pictureFailureText(error) }))
  }
}

/** False on a protected sheet. `isQuiet`: no panel takes the place of what stands beside the sheet. */
export async function insertLocalPicture(desk: Desk, image: LocalPicture, isQuiet = false): Promise<boolean> {
  if (!mayChange(desk)) return false
  const mediaDataUrl = `data:${image.mediaType};base64,${image.base64}`
  const shown = new Image()
  shown.src = mediaDataUrl
  await shown.decode()
  const scale = Math.min(1, MOST_PICTURE_PX / Math.max(shown.naturalWidth, shown.naturalHeight))
  const size = { width: shown.naturalWidth * scale, height: shown.naturalHeight * scale }
  await insert(desk, { kind: 'image', mediaDataUrl, mediaType: image.mediaType, added: { image } }, size, isQuiet)
  return true
}

/** The panel opens first, and what is selected stays in sight, so that the new object finds a place there. */
async function insert(
  { editor, place, view, t }: Desk,
  drawing: NewDrawing,
  size: { width: number; height: number },
  isQuiet = false,
): Promise<void> {
  if (!place) return
  if (!isQuiet) view.change({ panel: 'format' })
  await place.grid.settled()
  editor.reveal(editor.snapshot.selection.active)
  await place.grid.settled()
  const taken = new Set(editor.book.feature(editor.sheet, 'drawings').map(({ name }) => name))
  const word = t(drawing.kind === 'image' ? 'picture' : drawing.kind)
  addDrawing(editor, place.grid, { ...drawing, name: numberedName(word, taken) }, size)
}
