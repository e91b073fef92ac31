import type { TextRun } from '../../../main/slides/render/text/channels'
import { fontList } from '../../../main/slides/painting'

let context: CanvasRenderingContext2D | null | undefined

/** As wide as it is painted: what the browser measures is stretched to the width that the piece was given. */
export function measureStart(run: TextRun, count: number): number {
  context ??= document.createElement('canvas').getContext('2d')
  if (!context) return (run.widthPx * count) / run.text.length
  const { bold, italic, fontFamily, letterSizePx = run.fontSizePx } = run
  context.font = `${italic ? 'italic ' : ''}${bold ? 'bold ' : ''}${letterSizePx}px ${fontList(fontFamily)}`
  context.letterSpacing = `${(run.letterSpacingPx ?? 0) + (run.justifyExtraPx ?? 0)}px`
  const whole = context.measureText(run.text).width
  return whole === 0 ? 0 : (context.measureText(run.text.slice(0, count)).width / whole) * run.widthPx
}
