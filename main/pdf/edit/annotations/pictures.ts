// Pictures on pages: signatures as annotations, stamps as a part of the page.

import { degrees, type PDFDocument, type PDFImage, type PDFPage } from '@pdfme/pdf-lib'
import type { PdfPicture, PdfStamp } from '../channels'
import { angleOf, appendAnnotation, drawingOf, drawnNumber, drawnNumbers, type Origin } from './page-annotations'

/** Upright on a page that is shown turned. */
export async function addPicture(doc: PDFDocument, page: PDFPage, picture: PdfPicture, origin: Origin): Promise<void> {
  const { rect, rotate = angleOf(page), formFieldName } = picture
  const [width, height] = [rect[2] - rect[0], rect[3] - rect[1]]
  const image = await embed(doc, picture.image)
  const upright: Record<number, number[]> = {
    0: [width, 0, 0, height, 0, 0],
    90: [0, height, -width, 0, width, 0],
    180: [-width, 0, 0, -height, width, height],
    270: [0, -height, width, 0, 0, height],
  }
  const lines = [`q ${drawnNumbers(...(upright[rotate] ?? upright[0]!))} cm /Im0 Do Q`]
  const drawing = drawingOf(doc, lines, [0, 0, width, height].map(drawnNumber), { XObject: { Im0: image.ref } })
  appendAnnotation(doc, page, { Subtype: 'Stamp', Rect: rect.map(drawnNumber), AP: { N: drawing } }, origin, formFieldName)
}

/** Upright as well. */
export async function drawStamp(
  doc: PDFDocument,
  page: PDFPage,
  { image, rect, rotate: angle = angleOf(page), opacity = 1 }: PdfStamp,
): Promise<void> {
  const [left, bottom, right, top] = rect
  const isOnSide = angle % 180 !== 0
  page.drawImage(await embed(doc, image), {
    // The picture turns around this corner.
    x: angle === 90 || angle === 180 ? right : left,
    y: angle >= 180 ? top : bottom,
    width: isOnSide ? top - bottom : right - left,
    height: isOnSide ? right - left : top - bottom,
    rotate: degrees(angle),
    opacity,
  })
}

function embed(doc: PDFDocument, picture: Uint8Array): Promise<PDFImage> {
  // The library reads the memory behind the bytes from its beginning, and after a message that holds more.
  const bytes = new Uint8Array(picture)
  const isJpeg = bytes[0] === 0xff && bytes[1] === 0xd8
  return isJpeg ? doc.embedJpg(bytes) : doc.embedPng(bytes)
}
