// Drawings among the runs of a paragraph: each keeps its XML, and gets what is shown of it.

import { stripInkRuns } from '../../../office-graphics/ink'
import { hasTag } from '../../../office-graphics/markup'
import {
  present,
  type BuildContext,
  type DocRun,
  type DrawingDisplay,
  type DrawnRun,
  type ImageBlock,
  type PassthroughBlock,
  type RunImage,
  type TableModel,
} from '../../model'
import { DRAWING_HOSTS } from '../drawings/drawing-text'
import { extractTextboxes } from '../drawings/text-boxes'
import { resolveBlipMedia } from '../pictures/media'
import { emuToPx } from '../pictures/units'
import { buildDrawingBlock } from './drawing-block'
import { buildObjectBlock } from './object-block'
import { readingAlone, type ParagraphReading } from './paragraph-reading'

export function holdsDrawing(xml: string): boolean {
  return DRAWING_HOSTS.some(name => hasTag(xml, name))
}

/** What is drawn by hand stands on the page, and not in the text. */
export function isDrawing({ image, rangeMarkXml }: DocRun): boolean {
  return image !== undefined || (rangeMarkXml !== undefined && holdsDrawing(stripInkRuns(`<w:p>${rangeMarkXml}</w:p>`)))
}

/** The block of a paragraph that holds nothing else. */
export function drawingBlock(reading: ParagraphReading): Promise<ImageBlock | PassthroughBlock> {
  const isObject = hasTag(reading.shownXml, 'w:object') || hasTag(reading.shownXml, 'w:pict')
  return isObject ? buildObjectBlock(reading) : buildDrawingBlock(reading)
}

export function withDrawings(runs: readonly DocRun[], reading: AloneReading): Promise<DrawnRun[]> {
  return Promise.all(
    runs.map(async run => {
      if (run.image || !isDrawing(run)) return run
      const drawing = await displayAlone(readingAlone(reading, run.rangeMarkXml!))
      return Object.keys(drawing).length > 0 ? { ...run, drawing } : run
    }),
  )
}

/** Pictures that leave no text beside them may still stand beside each other. */
export function withPicturesInRow(runs: readonly DrawnRun[]): DrawnRun[] {
  let last: DocRun['image']
  return runs.map(run => {
    const { image } = run
    if (image?.wrap !== 'topBottom') return run
    const before = last
    last = image
    if (!before || !areInRow(before, image)) return run
    const [above, own] = [rangeOf(before), rangeOf(image)]
    const raisedPx = Math.min(above.bottom - own.top, above.bottom - above.top)
    return { ...run, image: { ...image, besideLast: { raisedPx, belowPx: Math.max(0, above.bottom - own.bottom) } } }
  })
}

function areInRow(one: RunImage, other: RunImage): boolean {
  const [a, b] = [rangeOf(one), rangeOf(other)]
  return a.top < b.bottom && b.top < a.bottom && (a.right <= b.left || b.right <= a.left)
}

/** In pixels from where their paragraph begins. */
function rangeOf({ offsetXEmu = 0, offsetYEmu = 0, widthPx = 0, heightPx = 0 }: RunImage) {
  const [left, top] = [emuToPx(offsetXEmu), emuToPx(offsetYEmu)]
  return { left, top, right: left + widthPx, bottom: top + heightPx }
}

/** Tables are read without waiting, but parts such as those of charts are not there at once. */
export async function addDrawingsOfTable({ rows }: TableModel, context: BuildContext): Promise<void> {
  const reading: AloneReading = {
    base: { id: '', docxIndex: 0, originalXml: '' },
    context,
    placement: { section: undefined, firstPage: false },
    boxOptions: { shapes: true, pictures: true },
  }
  for (const cell of rows.flat()) {
    for (const paragraph of cell.richParas ?? []) {
      if (paragraph.runs.some(({ rangeMarkXml }) => rangeMarkXml !== undefined))
        paragraph.runs = await withDrawings(paragraph.runs, reading)
    }
    for (const table of cell.nestedTables ?? []) await addDrawingsOfTable(table, context)
  }
}

type AloneReading = Parameters<typeof readingAlone>[0]

/** A picture is a box then, which has its place beside the text. */
async function displayAlone(reading: ParagraphReading): Promise<DrawingDisplay> {
  const { shownXml, context, boxOptions } = reading
  const block = await drawingBlock(reading)
  if (block.type === 'passthrough') return displayOf(block)
  await resolveBlipMedia(shownXml, context)
  const textboxes = extractTextboxes(shownXml, context, boxOptions)
  if (textboxes.length > 0) return { textboxes }
  const { imageDataUrl, imageWidthPx, imageHeightPx, imageCrop } = block
  return present({ imageDataUrl, imageWidthPx, imageHeightPx, imageCrop })
}

function displayOf(block: PassthroughBlock): DrawingDisplay {
  const { textboxes, boxAlign, chartDisplay, diagramDisplay, oleProgId, imageDataUrl, imageWidthPx, imageHeightPx } = block
  const { decorative, ruleColorHex, ruleThicknessPx, ruleWidthPx } = block
  const rule = decorative && !textboxes ? { decorative, ruleColorHex, ruleThicknessPx, ruleWidthPx } : {}
  const object = imageDataUrl || oleProgId ? { oleProgId, imageDataUrl, imageWidthPx, imageHeightPx } : {}
  return present({ textboxes, boxAlign, chartDisplay, diagramDisplay, ...object, ...rule })
}
