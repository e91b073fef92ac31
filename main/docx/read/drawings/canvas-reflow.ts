// Text that overflows the shapes of a drawing canvas, as in vertical lettering, set one below the other.

import type { DiagramShape } from '../../model'

/** Letters and lines measured by the height of their font. */
const LETTER_WIDTH = 0.72
const LINE_PITCH = 1.2
/** A little more text than the shape holds is no overflow. */
const TOLERANCE = 2
const OVERLAP_PX = 23
/** Longer texts are no lettering, and each letter becomes a shape. */
const MAX_LETTERS = 1000

interface TextFlow {
  lines: number
  pitchPx: number
  overflows: boolean
}

export function reflowCanvasText(shapes: DiagramShape[]): DiagramShape[] {
  const flows = shapes.map(textFlowOf)
  if (!flows.some(flow => flow?.overflows)) return shapes
  let nextYPx = 0
  return shapes
    .flatMap((shape, index) => {
      const flow = flows[index]
      if (!flow?.overflows) return [shape]
      const yPx = nextYPx
      nextYPx = Math.round(yPx + Math.ceil(flow.lines / 2) * flow.pitchPx - OVERLAP_PX)
      const characters = Array.from(shape.texts!.join(''))
      return flow.lines >= characters.length && characters.length <= MAX_LETTERS
        ? oneBelowTheOther(shape, characters, yPx, flow.pitchPx)
        : [{ ...shape, yPx }]
    })
    .toSorted((a, b) => a.yPx - b.yPx)
}

function textFlowOf({ texts, fontSizePt, wPx, hPx }: DiagramShape): TextFlow | undefined {
  if (!texts || !fontSizePt) return undefined
  const heightPx = (fontSizePt * 96) / 72
  const lineLength = Math.max(1, Math.floor(wPx / (heightPx * LETTER_WIDTH)))
  const lines = Math.ceil(texts.join('').length / lineLength)
  const pitchPx = heightPx * LINE_PITCH
  return { lines, pitchPx, overflows: lines * pitchPx > TOLERANCE * hPx }
}

function oneBelowTheOther(
  { xPx, wPx, fontSizePt, textColorHex }: DiagramShape,
  characters: string[],
  yPx: number,
  pitchPx: number,
): DiagramShape[] {
  return characters.map((character, index) => ({
    xPx,
    yPx: Math.round(yPx + index * pitchPx),
    wPx,
    hPx: Math.ceil(pitchPx),
    texts: [character],
    fontSizePt,
    ...(textColorHex && { textColorHex }),
  }))
}
