// Drawings among the runs of a paragraph: each keeps its XML, and gets what is shown of it.

import { hasTag } from '../../../office-graphics/markup'
import {
  present,
  type BuildContext,
  type DocBlock,
  type DocRun,
  type DrawingDisplay,
  type DrawnRun,
  type PassthroughBlock,
  type TableModel,
} from '../../model'
import { DRAWING_HOSTS } from '../drawings/drawing-text'
import { extractTextboxes } from '../drawings/text-boxes'
import { resolveBlipMedia } from '../pictures/media'
import { buildDrawingBlock } from './drawing-block'
import { buildObjectBlock } from './object-block'
import { readingAlone, type ParagraphReading } from './paragraph-reading'

export function holdsDrawing(xml: string): boolean {
  return DRAWING_HOSTS.some(name => hasTag(xml, name))
}

export function drawingBlock(reading: ParagraphReading): Promise<DocBlock> {
  const isObject = hasTag(reading.shownXml, 'w:object') || hasTag(reading.shownXml, 'w:pict')
  return isObject ? buildObjectBlock(reading) : buildDrawingBlock(reading)
}

/** `whole` is what the paragraph is without its text: it tells of a drawing that is the only one. */
export async function withDrawings(runs: readonly DocRun[], reading: AloneReading, whole?: PassthroughBlock): Promise<DrawnRun[]> {
  const alone = runs.map(({ rangeMarkXml }) => (rangeMarkXml === undefined ? undefined : readingAlone(reading, rangeMarkXml)))
  const drawn = alone.map(one => (one && holdsDrawing(one.shownXml) ? one : undefined))
  const isOne = drawn.filter(Boolean).length === 1
  return Promise.all(
    runs.map(async (run, index) => {
      const one = drawn[index]
      if (!one) return run
      const drawing = whole && isOne ? displayOf(whole) : await displayAlone(one)
      return Object.keys(drawing).length > 0 ? { ...run, drawing } : run
    }),
  )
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
  return textboxes.length > 0 ? { textboxes } : present({ imageDataUrl: block.type === 'image' ? block.imageDataUrl : undefined })
}

function displayOf({ textboxes, boxAlign, chartDisplay, diagramDisplay, imageDataUrl, oleProgId }: PassthroughBlock): DrawingDisplay {
  return present({ textboxes, boxAlign, chartDisplay, diagramDisplay, imageDataUrl, oleProgId })
}
