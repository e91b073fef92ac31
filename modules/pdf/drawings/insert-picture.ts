// Pictures from files and the clipboard, and stamps made of a word: each becomes a part of the page.

import { dataUrlOf, pngOf, uprightPicture, pictureFailureText } from '../../clipboard'
import type { PdfDesk, Placing } from '../desk/desk'
import { PAGE_FONT } from './text-size'

/** As wide at first, in the middle of a page. */
const WIDTH_PT = 220
const MOST_HEIGHT_PT = 300
const STAMP_PX = 96
const STAMP_WIDTH_PT = 180

/** From a file that the host asks for. Nothing when the user cancels. */
export async function choosePicture({ api }: PdfDesk): Promise<Blob | undefined> {
  const picked = await api.pickPicture()
  return picked ? new Blob([new Uint8Array(picked.bytes)], { type: picked.type }) : undefined
}

/** The picture hangs at the pointer until a click places it. */
export async function takePicture(desk: PdfDesk, file: Blob | Promise<Blob | undefined>): Promise<void> {
  const { view } = desk
  view.change({ failure: undefined })
  try {
    const picture = await file
    if (!picture) return
    const kept = await plainPicture(picture)
    const { width, height } = await createImageBitmap(kept)
    const scale = Math.min(WIDTH_PT / width, MOST_HEIGHT_PT / height)
    take(desk, { look: { kind: 'picture', picture: await dataUrlOf(kept), opacity: 1 }, widthPt: width * scale, heightPt: height * scale })
  } catch (error) {
    view.change({ failure: { text: 'pictureFailed', error: pictureFailureText(error) } })
  }
}

/** A page of a PDF holds still pictures in two kinds, which stand upright. */
export async function plainPicture(file: Blob): Promise<Blob> {
  return file.type === 'image/png' || file.type === 'image/jpeg' ? uprightPicture(file) : pngOf(file)
}

/** The word in capitals within a frame. */
export async function takeStamp(desk: PdfDesk, word: string): Promise<void> {
  const canvas = new OffscreenCanvas(1, 1)
  const context = canvas.getContext('2d')!
  const font = `bold ${STAMP_PX}px ${PAGE_FONT}`
  const text = word.toUpperCase()
  context.font = font
  canvas.width = Math.ceil(context.measureText(text).width + STAMP_PX)
  canvas.height = STAMP_PX * 1.6
  context.font = font
  context.fillStyle = context.strokeStyle = '#b3261e'
  context.lineWidth = STAMP_PX / 12
  context.beginPath()
  context.roundRect(
    context.lineWidth,
    context.lineWidth,
    canvas.width - 2 * context.lineWidth,
    canvas.height - 2 * context.lineWidth,
    STAMP_PX / 5,
  )
  context.stroke()
  context.textBaseline = 'middle'
  context.fillText(text, STAMP_PX / 2, canvas.height * 0.53)
  const picture = await dataUrlOf(await canvas.convertToBlob({ type: 'image/png' }))
  const heightPt = (STAMP_WIDTH_PT * canvas.height) / canvas.width
  take(desk, { look: { kind: 'picture', picture, opacity: 0.75 }, widthPt: STAMP_WIDTH_PT, heightPt })
}

function take({ view }: PdfDesk, placing: Placing): void {
  view.change({ tool: 'place', placing, selection: undefined, selected: undefined })
}
