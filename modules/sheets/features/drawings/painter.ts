// Draws charts, pictures and shapes, wherever they are shown.

import type { VisualObject } from '../../../../main/xlsx/contract'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { Box } from '../../grid/layout'
import type { Scene } from '../../grid/scene'
import { accentColors } from '../../book/theme'
import { ChartData } from './chart-data'
import { paintChart } from './charts/paint-chart'
import { paintShape } from './paint-shape'
import { frameOf } from './place'
import { Pictures } from './pictures'
import type { Drawing } from './state'

export class DrawingPainter {
  readonly #editor: SheetsEditor
  readonly #pictures: Pictures
  readonly #charts: ChartData

  /** `arrived`: something that was missing can be drawn by now. */
  constructor(editor: SheetsEditor, arrived: () => void) {
    this.#editor = editor
    this.#pictures = new Pictures(editor.api, editor.file.sessionId, arrived)
    this.#charts = new ChartData(editor, arrived)
  }

  /** Something that was drawn is still to come. */
  get isWaiting(): boolean {
    return this.#pictures.isLoading || this.#charts.isReading
  }

  paint({ context, layout, palette, format }: Scene, drawing: Drawing, box: Box): void {
    const { zoom } = layout.options
    const { kind, chart, id, mediaDataUrl, opacity = 1, fillMediaPath } = drawing
    context.globalAlpha = opacity
    if (kind === 'chart' && chart) {
      context.fillStyle = palette.surface
      context.fillRect(box.x, box.y, box.width, box.height)
      context.strokeStyle = palette.gridline
      context.lineWidth = 1
      context.strokeRect(Math.round(box.x) + 0.5, Math.round(box.y) + 0.5, Math.round(box.width) - 1, Math.round(box.height) - 1)
      const colors = accentColors(this.#editor.book)
      const { fontFamily } = getComputedStyle(document.body)
      const pen = { context, zoom, format, colors, ink: palette.muted, line: palette.gridline, fontFamily }
      paintChart(pen, this.#charts.of({ ...drawing, chart }), box)
    } else if (kind === 'image') {
      const image = this.#pictures.image(id, mediaDataUrl)
      if (image) paintPicture(context, image, drawing, box, zoom)
    } else if (kind === 'shape') paintShape(context, drawing, box, zoom, fillMediaPath ? this.#pictures.image(id) : undefined)
    context.globalAlpha = 1
  }
}

function paintPicture(context: CanvasRenderingContext2D, image: HTMLImageElement, picture: VisualObject, box: Box, zoom: number): void {
  const { rotation = 0, flipH, flipV } = picture
  const { width, height } = frameOf(picture, box, zoom)
  context.save()
  context.translate(box.x + box.width / 2, box.y + box.height / 2)
  context.rotate((rotation * Math.PI) / 180)
  context.scale(flipH ? -1 : 1, flipV ? -1 : 1)
  context.drawImage(image, -width / 2, -height / 2, width, height)
  context.restore()
}
