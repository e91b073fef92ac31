// The frame of a chart. What it shows is drawn by code that only documents with charts need.

import { cssText } from './css'
import { plainFont } from './drawn-text'
import type { DrawnChart } from './painted-chart'
import type { DocumentLook } from './document-look'

type Paint = (chart: DrawnChart) => string | undefined

const SIZE = { width: 576, height: 336 }

let paint: Paint | undefined
let loading: Promise<Paint> | undefined

export function drawnChart(chart: DrawnChart['chart'], look: DocumentLook): HTMLElement {
  const { widthPx: width = SIZE.width, heightPx: height = SIZE.height } = chart
  const frame = document.createElement('div')
  frame.className = 'chart-frame'
  frame.style.cssText = cssText({ ...plainFont(look), width: `${width}px`, height: `${height}px` })
  const drawn = { chart, ...look.chartPart(chart.partPath), font: look.styleText(null).fontAscii, width, height }
  const fill = (draw: Paint): void => void (frame.innerHTML = draw(drawn) ?? '')
  if (paint) fill(paint)
  else void loadPaint().then(fill)
  return frame
}

/** Before a document with charts is drawn, or they would come a moment later. */
export async function loadPaint(): Promise<Paint> {
  loading ??= import('./painted-chart').then(({ paintedChart }) => (paint = paintedChart))
  return loading
}
