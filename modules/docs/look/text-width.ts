// How wide a text is in a font, without a place for it in the page.

import { fontStack } from '../../../common'
import { TWIPS_PER_PX } from './lengths'
import type { TextFormat } from './text-css'

let pen: CanvasRenderingContext2D | null | undefined

/** In twips; 0 where nothing can be measured. */
export function textTwips(text: string, font: string): number {
  pen ??= newPen()
  if (!pen) return 0
  pen.font = font
  return pen.measureText(text).width * TWIPS_PER_PX
}

/** One that writes as documents are written: without kerning, and without ligatures, which any space between letters prevents. */
function newPen(): CanvasRenderingContext2D | null {
  const context = document.createElement('canvas').getContext('2d')
  if (context) Object.assign(context, { fontKerning: 'none', textRendering: 'geometricPrecision', letterSpacing: '0.01px' })
  return context
}

/** As a canvas names it. */
export function canvasFont({ fontAscii, bold, italic, sizeHalfPoints = 20 }: TextFormat): string {
  return `${italic ? 'italic ' : ''}${bold ? 'bold ' : ''}${sizeHalfPoints / 2}pt ${fontStack([fontAscii]) ?? 'serif'}`
}
