// Shapes as a save writes new ones: an outline, one colour and plain text. A shape of the file that is no more than that can become a new
// one in its place, and so be changed.

import { ADDABLE_SHAPE_TYPES, type NewShape } from '../../../../main/xlsx/contract'
import { editedParagraphs } from '../../../../main/office-graphics/markup'
import type { NewDrawing } from './add-drawing'
import type { Drawing } from '../../model/features/drawings'

const TEXT_BOX_LINE = { lineColor: '#808080', lineWidth: 0.75 }

type Paragraph = NonNullable<Drawing['paragraphs']>[number]

interface Written {
  paragraph: Paragraph
  lines: readonly string[]
}

export function shapeLook(shape: NewShape): NewDrawing {
  const { shapeType, fillColor, text, isTextBox } = shape
  return {
    kind: 'shape',
    shapeType,
    ...(fillColor && { fillColor }),
    ...(isTextBox && TEXT_BOX_LINE),
    ...(text !== undefined && { text }),
    added: { shape },
  }
}

/** Undefined for shapes that say more than a new one could. */
export function plainShape(drawing: Drawing): NewShape | undefined {
  const { added, kind, shapeType = '', paragraphs = [], fillColor, lineColor, text } = drawing
  if (added) return 'shape' in added ? added.shape : undefined
  if (kind !== 'shape' || !ADDABLE_SHAPE_TYPES.includes(shapeType)) return undefined
  const { customPath, fillGradient, fillMediaPath, rotation, flipH, flipV, lineDash, textColor, textAnchor, opacity } = drawing
  const more = [customPath, fillGradient, fillMediaPath, rotation, flipH, flipV, lineDash, textColor, textAnchor, opacity]
  const isTextBox = lineColor === TEXT_BOX_LINE.lineColor
  const hasOwnLine = lineColor !== undefined && lineColor !== 'none' && !isTextBox
  const isPlainText = paragraphs.every(
    ({ align, runs }) =>
      align === undefined && runs.every(run => Object.keys(run).every(name => name === 'text' || (name === 'size' && run.size === 11))),
  )
  if (hasOwnLine || !isPlainText || more.some(one => one !== undefined && one !== false && one !== 0)) return undefined
  const lines = paragraphs.map(textOf)
  return {
    shapeType,
    ...(fillColor && { fillColor }),
    ...((paragraphs.length > 0 || text !== undefined) && { text: paragraphs.length > 0 ? lines.join('\n') : text! }),
    ...(isTextBox && { isTextBox }),
  }
}

/** A shape of the file keeps its look. */
export function rewritten(drawing: Drawing, text: string): Drawing {
  if (drawing.added && 'shape' in drawing.added) return reshaped(drawing, { ...drawing.added.shape, text })
  const old = (drawing.paragraphs ?? []).map((paragraph): Written => ({ paragraph, lines: textOf(paragraph).split('\n') }))
  const written = editedParagraphs(old, text.split('\n'), (lines, model = old.at(-1)) => {
    const runs = [{ ...model?.paragraph.runs[0], text: lines.join('\n') }]
    return { paragraph: { ...model?.paragraph, runs }, lines }
  })
  return { ...drawing, text, paragraphs: written.map(({ paragraph }) => paragraph) }
}

/** With an id of its own, since the file's shape goes. */
export function reshaped(drawing: Drawing, shape: NewShape): Drawing {
  const { anchor, sheetId, id, added } = drawing
  return { ...shapeLook(shape), anchor, sheetId, id: added ? id : `new-${crypto.randomUUID()}` }
}

function textOf({ runs }: Paragraph): string {
  return runs.map(run => run.text).join('')
}
