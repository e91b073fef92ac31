// Shapes as a save writes new ones: an outline, one colour and plain text. A shape of the file that is no more than that can become a new
// one in its place, and so be changed.

import { ADDABLE_SHAPE_TYPES, type NewShape } from '../../../../main/xlsx/contract'
import type { NewDrawing } from './add-drawing'
import type { Drawing } from '../../model/features/drawings'

const TEXT_BOX_LINE = { lineColor: '#808080', lineWidth: 0.75 }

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
    ({ align, runs }) => align === undefined && runs.every(run => Object.keys(run).every(name => name === 'text')),
  )
  if (hasOwnLine || !isPlainText || more.some(one => one !== undefined && one !== false && one !== 0)) return undefined
  const lines = paragraphs.map(({ runs }) => runs.map(run => run.text).join(''))
  return {
    shapeType,
    ...(fillColor && { fillColor }),
    ...((paragraphs.length > 0 || text !== undefined) && { text: paragraphs.length > 0 ? lines.join('\n') : text! }),
    ...(isTextBox && { isTextBox }),
  }
}

/** With an id of its own, since the file's shape goes. */
export function reshaped(drawing: Drawing, shape: NewShape): Drawing {
  const { anchor, sheetId, id, added } = drawing
  return { ...shapeLook(shape), anchor, sheetId, id: added ? id : `new-${crypto.randomUUID()}` }
}
