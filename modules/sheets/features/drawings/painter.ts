// Draws charts, pictures and shapes, wherever they are shown.

import { paintChart } from '../../../../main/charts/draw'
import type { VisualObject } from '../../../../main/xlsx/contract'
import { themeFonts } from '../../book/theme'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { Box } from '../../grid/layout'
import type { Palette } from '../../grid/palette'
import type { Scene } from '../../grid/scene'
import { ChartData } from './chart-data'
import { ChartDrawings, stackOf } from './charts/chart-drawings'
import { paintShape } from './paint-shape'
import { frameOf } from './place'
import { Pictures } from './pictures'
import type { Drawing } from '../../model/features/drawings'
import { textPath } from './text-path'

/**
 * Chooses by kind how a drawing is painted. Nothing here waits: asking for a picture starts its
 * loading, and until it is there the painting goes on without it. `arrived` then tells the owner
 * that painting again will show more.
 */
export class DrawingPainter {
  readonly #editor: SheetsEditor
  readonly #pictures: Pictures
  readonly #charts: ChartData
  readonly #drawings: ChartDrawings

  /** `arrived`: something that was missing can be drawn by now. */
  constructor(editor: SheetsEditor, arrived: () => void) {
    this.#editor = editor
    this.#pictures = new Pictures(editor.api, editor.file.sessionId, arrived)
    this.#charts = new ChartData(editor, arrived)
    this.#drawings = new ChartDrawings(editor)
  }

  /** Something that was drawn is still to come. */
  get isWaiting(): boolean {
    // A picture that could not be read counts as finished, so it does not keep this true.
    return this.#pictures.isLoading || this.#charts.isReading
  }

  paint({ context, layout, palette }: Scene, drawing: Drawing, box: Box): void {
    const { zoom } = layout.options
    const { kind, chart, id, mediaDataUrl, opacity = 1, fillMediaPath } = drawing
    // Set outside of any saved state, so the last line of the method has to put it back. A branch
    // that returned early would hand its opacity on to whatever is painted next.
    context.globalAlpha = opacity
    if (kind === 'chart' && chart) {
      const { width, height } = box
      // Only size, zoom and colours go in, not the place: the chart is drawn from (0, 0), and the
      // translation below moves it to its box.
      const drawn = this.#drawings.of({ ...drawing, chart }, this.#charts.of({ ...drawing, chart }), { width, height, zoom, palette })
      if (!drawn) paintEmptyChart(context, chart.title, box, zoom, palette)
      else {
        context.save()
        context.translate(box.x, box.y)
        paintChart(context, drawn, {
          fontStack: stackOf,
          pathOf: textPath,
          // The address is both key and source, so a picture used several times is loaded once,
          // and the workbook is not asked for it.
          pictureOf: url => this.#pictures.image(url, url),
        })
        context.restore()
      }
    } else if (kind === 'image') {
      // Undefined on the first call, which starts the loading. Without a `mediaDataUrl` the
      // picture is read from the workbook by its id.
      const image = this.#pictures.image(id, mediaDataUrl)
      if (image) paintPicture(context, image, drawing, box, zoom)
    } else if (kind === 'shape')
      paintShape(context, drawing, box, zoom, themeFonts(this.#editor.book), fillMediaPath ? this.#pictures.image(id) : undefined)
    context.globalAlpha = 1
  }
}

/** Its cells are empty, or have been deleted: whoever wants to fill or remove it has to see it. */
function paintEmptyChart(context: CanvasRenderingContext2D, title: string, box: Box, zoom: number, palette: Palette): void {
  const { x, y, width, height } = box
  context.save()
  context.fillStyle = palette.surface
  context.fillRect(x, y, width, height)
  context.strokeStyle = palette.gridline
  context.strokeRect(x, y, width, height)
  // Keeps a title that is wider than the box from running over the cells beside it.
  context.beginPath()
  context.rect(x, y, width, height)
  context.clip()
  context.fillStyle = palette.text
  context.font = `bold ${14 * zoom}px ${stackOf('Calibri')}`
  context.textAlign = 'center'
  context.textBaseline = 'top'
  context.fillText(title, x + width / 2, y + 8 * zoom)
  context.restore()
}

function paintPicture(context: CanvasRenderingContext2D, image: HTMLImageElement, picture: VisualObject, box: Box, zoom: number): void {
  const { rotation = 0, flipH, flipV } = picture
  // A turned picture is drawn in its own frame, around the middle of the box, and not stretched to
  // the box.
  const { width, height } = frameOf(picture, box, zoom)
  context.save()
  context.translate(box.x + box.width / 2, box.y + box.height / 2)
  // The turn has to be set before the flip, so that the picture is mirrored along its own axes and
  // then turned. The other way round, one with a single flip would turn in the opposite direction.
  context.rotate((rotation * Math.PI) / 180)
  context.scale(flipH ? -1 : 1, flipV ? -1 : 1)
  context.drawImage(image, -width / 2, -height / 2, width, height)
  context.restore()
}
