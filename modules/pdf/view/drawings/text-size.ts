import { TEXT_LEADING } from '../../marking/drawings'
import type { Box } from '../../engine/messages'

/** Of the texts that are added to pages, and of those in fields. */
export const PAGE_FONT = "Helvetica, Arial, 'Liberation Sans', sans-serif"

let context: OffscreenCanvasRenderingContext2D | undefined

/** Around the text, from its upper left corner. */
export function boxOfText(left: number, top: number, text: string, sizePt: number): Box {
  context ??= new OffscreenCanvas(1, 1).getContext('2d')!
  // Browsers round small sizes.
  context.font = `100px ${PAGE_FONT}`
  const lines = text.split('\n')
  const width = Math.max(...lines.map(line => context!.measureText(line).width)) * (sizePt / 100)
  return [left, top, left + Math.max(width, sizePt / 2), top + lines.length * sizePt * TEXT_LEADING]
}
