// Pictures of pages: new ones, others in their place, moved, sized, turned, restacked and deleted.

import { objectMatrix, readBytes, setObjectMatrix, withAlloc, withBytes, type ObjectMatrix } from '../../pdfium'
import type { Rect } from '../../layout/measures'
import type { PdfEditSkip, PdfImageEdit, PdfImageLayer } from '../channels'
import {
  EditError,
  applyEdits,
  forgetWords,
  rectOf,
  removeObjects,
  transformObject,
  type EditedPage,
  type OpenDocument,
} from '../page-content'
import { firstTextIndex, imagesOf, matchImage, type PageImage } from './page-images'

const PNG = [0x89, 0x50, 0x4e, 0x47]
const JPEG = [0xff, 0xd8, 0xff]

/** Clockwise, for each number of quarter turns. */
const TURNS = [
  [1, 0, 0, 1],
  [0, -1, 1, 0],
  [-1, 0, 0, -1],
  [0, 1, -1, 0],
] as const

interface EditedImages {
  applied: PdfImageEdit[]
  skipped: PdfEditSkip[]
}

/**
 * Hands each edit to `applyEdit`; `applyEdits` gives back which ones were applied and which were
 * skipped.
 */
export function editImages(document: OpenDocument, edits: readonly PdfImageEdit[]): EditedImages {
  return applyEdits(document, edits, applyEdit)
}

/**
 * An insert needs no match on the page. Every other kind first finds its picture by `oldRect`, and
 * throws when none is near enough. Deleting ends there; replacing and transforming go on to
 * restack the object if a layer is given, and at the end to fit it to `rect`.
 */
function applyEdit(page: EditedPage, edit: PdfImageEdit): void {
  const { pdfium } = page
  if (edit.kind === 'insertImage') {
    const image = createImage(page, edit.image)
    setObjectMatrix(pdfium, image, boxMatrix(rectOf(edit.rect), edit.rotate))
    insertAt(page, image, edit.layer)
    return
  }
  const found = matchImage(page, edit.oldRect)
  if (!found) throw new Error('the image could not be located on the page')
  if (edit.kind !== 'transformImage') forgetWords(page, found.obj)
  if (edit.kind === 'deleteImage') {
    removeObjects(page, [found.obj])
    return
  }
  const obj = edit.kind === 'replaceImage' ? replacePicture(page, found, edit.image) : found.obj
  if (edit.layer) {
    // Taking an object off the page does not destroy it, so the same handle can go back in at its
    // new depth.
    if (!pdfium.FPDFPage_RemoveObject(page.page, obj)) throw new Error('FPDFPage_RemoveObject failed')
    page.changed?.redraw(obj)
    insertAt(page, obj, edit.layer)
  }
  // `found.bounds` were measured before any change. They still hold for a replacement object,
  // because that takes over the old one's matrix.
  turnAndFit(page, obj, found.bounds, rectOf(edit.rect), edit.quarterTurns)
}

/** Belongs to no page yet. */
function createImage(document: OpenDocument, picture: Uint8Array): number {
  const { pdfium, doc } = document
  const obj = pdfium.FPDFPageObj_NewImageObj(doc)
  try {
    // No page shows the new object yet, hence no pages and a count of 0. Until it is inserted
    // nothing else owns it, so a failure has to destroy it here.
    setPicture(document, obj, picture, 0, 0)
    return obj
  } catch (error) {
    pdfium.FPDFPageObj_Destroy(obj)
    throw error
  }
}

/** `pages` and `count` tell PDFium which pages show the object already. */
function setPicture({ pdfium }: OpenDocument, obj: number, picture: Uint8Array, pages: number, count: number): void {
  // A picture shorter than the signature gives undefined at the missing places, so it matches
  // neither format.
  const begins = (bytes: readonly number[]): boolean => bytes.every((byte, at) => picture[at] === byte)
  const set = begins(PNG) ? pdfium.EPDFImageObj_SetPng : begins(JPEG) ? pdfium.EPDFImageObj_SetJpeg : undefined
  if (!set) throw new EditError('picture', 'the picture is neither PNG nor JPEG')
  const isSet = withBytes(pdfium, picture, data => set(pages, count, obj, data, picture.length))
  // PDFium takes damaged files too.
  const bitmap = isSet ? pdfium.FPDFImageObj_GetBitmap(obj) : 0
  if (bitmap === 0) throw new EditError('picture', 'the picture could not be read')
  pdfium.FPDFBitmap_Destroy(bitmap)
}

/** Answers the object that has the new picture, in the place of the old one. */
function replacePicture(page: EditedPage, old: PageImage, picture: Uint8Array): number {
  const { pdfium } = page
  // Made before the old picture is touched: bad data throws here and leaves the page as it was.
  const fresh = createImage(page, picture)
  const isShared = imagesOf(page).some(({ obj }) => obj !== old.obj && hasSamePicture(page, obj, old.obj))
  if (!isShared) {
    // The picture's clip and its transparency stay.
    pdfium.FPDFPageObj_Destroy(fresh)
    // A list with one entry, the page's handle as a 32-bit pointer, copied into PDFium's memory
    // for the call.
    withBytes(pdfium, new Uint8Array(Uint32Array.of(page.page).buffer), pages => setPicture(page, old.obj, picture, pages, 1))
    return old.obj
  }
  // Objects that draw the same picture would all change with it.
  setObjectMatrix(pdfium, fresh, objectMatrix(pdfium, old.obj)!)
  // The new object takes the old one's index and pushes that up by one; removing the old one then
  // leaves the stacking as it was.
  pdfium.FPDFPage_InsertObjectAtIndex(page.page, fresh, old.index)
  removeObjects(page, [old.obj])
  return fresh
}

function hasSamePicture({ pdfium }: EditedPage, one: number, other: number): boolean {
  // Two 32-bit numbers, width at `size` and height 4 bytes on. HEAPU32 counts in steps of 4 bytes,
  // hence the shift by 2. The key reads like "640,480".
  const sizeOf = (obj: number): string =>
    withAlloc(pdfium, 8, size => {
      pdfium.FPDFImageObj_GetImagePixelSize(obj, size, size + 4)
      return pdfium.memory.HEAPU32.subarray(size >> 2, (size >> 2) + 2).join()
    })
  const lengthOf = (obj: number): number => pdfium.FPDFImageObj_GetImageDataRaw(obj, 0, 0)
  // Sizes and lengths are cheap to ask for, so the data of both is copied out only when these
  // agree.
  if (sizeOf(one) !== sizeOf(other) || lengthOf(one) !== lengthOf(other)) return false
  const [data, otherData] = [one, other].map(obj =>
    readBytes(pdfium, (buffer, size) => pdfium.FPDFImageObj_GetImageDataRaw(obj, buffer, size)),
  )
  return data !== undefined && otherData !== undefined && Buffer.compare(data, otherData) === 0
}

function insertAt(edited: EditedPage, obj: number, layer: PdfImageLayer | undefined): void {
  const { pdfium, page } = edited
  // Drawing goes by index, so a picture put at the index of the first text lies under all text:
  // with that text at 3, the picture becomes 3 and the text 4. Without text, or for another layer,
  // it goes on top.
  const text = layer === 'belowText' ? firstTextIndex(edited) : -1
  if (text < 0) {
    pdfium.FPDFPage_InsertObject(page, obj)
    edited.changed?.putAbove(obj)
  } else if (!pdfium.FPDFPage_InsertObjectAtIndex(page, obj, text)) throw new Error('FPDFPage_InsertObjectAtIndex failed')
}

/** A picture is one unit wide and high. `degrees` are anticlockwise. */
function boxMatrix({ x0, y0, x1, y1 }: Rect, degrees = 0): ObjectMatrix {
  // For 90 degrees and a box from (100, 200) to (300, 260), the picture's corner (0, 0) lands on
  // (300, 200) and (1, 0) on (300, 260): its lower edge now runs up the right side.
  const [width, height] = [x1 - x0, y1 - y0]
  const turned: Record<number, ObjectMatrix> = {
    90: { a: 0, b: height, c: -width, d: 0, e: x1, f: y0 },
    180: { a: -width, b: 0, c: 0, d: -height, e: x1, f: y1 },
    270: { a: 0, b: -height, c: width, d: 0, e: x0, f: y1 },
  }
  // Brings negative and large angles into 0 to 359, so -90 finds 270. What is no quarter turn is
  // laid upright.
  return turned[((degrees % 360) + 360) % 360] ?? { a: width, b: 0, c: 0, d: height, e: x0, f: y0 }
}

/** Turns the object, which fills `bounds`, about its middle and lays it on `rect`. */
function turnAndFit(page: EditedPage, obj: number, bounds: Rect, box: Rect, quarterTurns = 0): void {
  const turns = ((quarterTurns % 4) + 4) % 4
  const [x, y] = [(bounds.x0 + bounds.x1) / 2, (bounds.y0 + bounds.y1) / 2]
  let [width, height] = [bounds.x1 - bounds.x0, bounds.y1 - bounds.y0]
  if (turns !== 0) {
    const [a, b, c, d] = TURNS[turns] ?? TURNS[0]
    // The last two numbers shift the turned object so that its middle stays put. For one turn
    // about (10, 20) they are -10 and 30, and (10, 20) maps to itself.
    transformObject(page, obj, a, b, c, d, x - a * x - c * y, y - b * x - d * y)
    if (turns % 2 === 1) [width, height] = [height, width]
  }
  // A side of no length cannot be stretched, and the divisions below would give no finite factor.
  if (Math.min(width, height) <= 1e-6) return
  const [left, bottom] = [x - width / 2, y - height / 2]
  const [along, up] = [(box.x1 - box.x0) / width, (box.y1 - box.y0) / height]
  // Scaling also moves the left and lower edges, which the shift makes up for. From left 50 and
  // width 100 to a box from 200 to 250, the factor is 0.5 and the shift 175: 50 goes to 200 and
  // 150 to 250.
  transformObject(page, obj, along, 0, 0, up, box.x0 - along * left, box.y0 - up * bottom)
}
