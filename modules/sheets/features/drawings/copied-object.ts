// Pictures and shapes on their way to another place: all programs get a picture, and workbooks the shape itself where it is a plain one.
// Charts take their data along (`charts/copied-chart.ts`).

import { newShapeSchema, type NewShape } from '../../../../main/xlsx/contract'
import { dataUrlOf, fileOfDataUrl } from '../../../clipboard'
import { themeFonts } from '../../book/theme'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { Drawing } from '../../model/features/drawings'
import { plainShape } from './new-shape'
import { paintShape } from './paint-shape'
import { loadPicture, pictureUrl } from './pictures'

/** At full zoom, in pixels. */
export interface Size {
  width: number
  height: number
}

/** Of the kinds that documents can hold. */
const KEPT = /^data:image\/(?:png|jpeg|gif);/
/** Shapes stay sharp on paper. */
const SCALE = 3

/**
 * Gives the picture as a PNG, and as HTML an image that carries the plain shape in its
 * `data-object` attribute, where `copiedObject` finds it again.
 */
export async function copyObject(editor: SheetsEditor, drawing: Drawing, size: Size): Promise<{ html: string; picture: Blob }> {
  const url = drawing.kind === 'image' ? await pictureUrl(editor.api, editor.file.sessionId, drawing) : undefined
  const picture = await (url === undefined ? drawnShape(editor, drawing, size) : drawnPicture(await loadPicture(url)))
  const image = document.createElement('img')
  // The attribute is written even if there is no plain shape, because `copiedObject` knows the
  // image by it.
  image.dataset.object = JSON.stringify(plainShape(drawing) ?? '')
  image.width = size.width
  image.height = size.height
  // PNG, JPEG and GIF go into the HTML as they are; other kinds, and drawn shapes, go in as the
  // PNG.
  image.src = url && KEPT.test(url) ? url : await dataUrlOf(picture)
  return { html: image.outerHTML, picture }
}

/**
 * Reads back what `copyObject` wrote. Undefined means that the HTML has no such image and should
 * be handled as something else.
 */
export function copiedObject(html: string): { size: Size; picture: Blob; shape: NewShape | undefined } | undefined {
  // A plain search first, so that other HTML is not parsed for nothing.
  if (!html.includes('data-object=')) return undefined
  const image = new DOMParser().parseFromString(html, 'text/html').querySelector<HTMLImageElement>('img[data-object]')
  // The picture must be within the HTML itself; an image that merely links to one is not taken.
  if (!image?.src.startsWith('data:image/')) return undefined
  // A side that is missing, zero or not a number becomes 100.
  const [width, height] = ['width', 'height'].map(side => Number(image.getAttribute(side)) || 100) as [number, number]
  return { size: { width, height }, picture: fileOfDataUrl(image.src), shape: readShape(image.dataset.object!) }
}

/** Anybody may have written it. */
function readShape(text: string): NewShape | undefined {
  try {
    return newShapeSchema.safeParse(JSON.parse(text)).data
  } catch {
    // Text that is no JSON ends here, while JSON of the wrong form already gave undefined above.
    // The picture can still be used in both cases.
    return undefined
  }
}

function drawnPicture(image: HTMLImageElement): Promise<Blob> {
  // The picture's own size, not the size it has on the sheet, so no detail is lost.
  const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight)
  canvas.getContext('2d')!.drawImage(image, 0, 0)
  return canvas.convertToBlob({ type: 'image/png' })
}

function drawnShape({ book }: SheetsEditor, shape: Drawing, { width, height }: Size): Promise<Blob> {
  const canvas = document.createElement('canvas')
  // A shape of 160 by 100 is drawn on 480 by 300 pixels.
  canvas.width = Math.ceil(width * SCALE)
  canvas.height = Math.ceil(height * SCALE)
  paintShape(canvas.getContext('2d')!, shape, { x: 0, y: 0, width: canvas.width, height: canvas.height }, SCALE, themeFonts(book))
  return new Promise(resolve => canvas.toBlob(blob => resolve(blob!), 'image/png'))
}
