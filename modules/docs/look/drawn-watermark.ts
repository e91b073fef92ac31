// Pale letters behind the page, as large as in the file.

import { watermarkSize } from '../../../main/office-graphics/geometry'
import { svgElement } from './drawn-outline'

/** How much of its size a capital letter fills. */
const CAPITALS = 0.716

export function drawnWatermark(text: string): HTMLElement {
  const element = document.createElement('div')
  element.className = 'watermark'
  const { widthPt, heightPt } = watermarkSize(text)
  const box = svgElement('svg', { width: `${widthPt}pt`, height: `${heightPt}pt`, viewBox: `0 0 ${widthPt} ${heightPt}` })
  const letters = svgElement('text', {
    y: heightPt,
    'font-size': heightPt / CAPITALS,
    textLength: widthPt,
    lengthAdjust: 'spacingAndGlyphs',
  })
  letters.textContent = text
  box.append(letters)
  element.append(box)
  return element
}
