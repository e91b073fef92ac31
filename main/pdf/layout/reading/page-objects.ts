// What a page paints, object by object, forms entered and clips followed.

import {
  FPDF_PAGEOBJ_FORM,
  FPDF_PAGEOBJ_IMAGE,
  FPDF_PAGEOBJ_PATH,
  FPDF_PAGEOBJ_TEXT,
  fillColor,
  objectMatrix,
  topObjects,
  withAlloc,
  type Pdfium,
} from '../../pdfium'
import { IDENTITY, composeMatrix, intersectRects, mapRect, rectAround, type Matrix, type Point, type Rect } from '../measures'

/** Forms within forms are followed this far. */
const FORM_RECURSION_MAX = 4

/** A path or an image. */
export interface PaintedObject {
  handle: number
  type: number
  /** Paint order: the index of the page's object that draws it. */
  z: number
  /** From the object's coordinates to the page's. */
  matrix: Matrix
  isInForm: boolean
  /** Around everything that clips it. */
  clip?: Rect
  /** The opacity of the forms around it, from 0 to 255. */
  formAlpha: number
}

/** The page's paths and images in paint order, without those of its first `skipped` objects. */
export function* paintedObjects(pdfium: Pdfium, page: number, skipped: number): Generator<PaintedObject> {
  const whole = { matrix: IDENTITY, formAlpha: 255 }
  for (const [z, handle] of topObjects(pdfium, page).entries()) if (z >= skipped) yield* visit(pdfium, handle, z, 0, whole)
}

/** Whether there are more than `most` objects, those in forms among them. A form that is drawn ten times has ten times its objects. */
export function holdsMoreObjects(pdfium: Pdfium, page: number, most: number): boolean {
  let count = 0
  const isPassed = (objects: readonly number[], depth: number): boolean => {
    count += objects.length
    if (count > most) return true
    const forms = depth < FORM_RECURSION_MAX ? objects.filter(object => pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_FORM) : []
    return forms.some(form => isPassed(formObjects(pdfium, form), depth + 1))
  }
  return isPassed(topObjects(pdfium, page), 0)
}

export function formObjects(pdfium: Pdfium, form: number): number[] {
  return Array.from({ length: Math.max(0, pdfium.FPDFFormObj_CountObjects(form)) }, (_, index) => pdfium.FPDFFormObj_GetObject(form, index))
}

/** Those in forms among them. */
export function textObjects(pdfium: Pdfium, objects: readonly number[], depth = 0): number[] {
  return objects.flatMap(object => {
    const type = pdfium.FPDFPageObj_GetType(object)
    if (type === FPDF_PAGEOBJ_FORM && depth < FORM_RECURSION_MAX) return textObjects(pdfium, formObjects(pdfium, object), depth + 1)
    return type === FPDF_PAGEOBJ_TEXT ? object : []
  })
}

const FOLLOWED = [FPDF_PAGEOBJ_PATH, FPDF_PAGEOBJ_IMAGE, FPDF_PAGEOBJ_FORM]

function* visit(
  pdfium: Pdfium,
  handle: number,
  z: number,
  depth: number,
  around: Pick<PaintedObject, 'matrix' | 'formAlpha' | 'clip'>,
): Generator<PaintedObject> {
  const type = handle === 0 ? 0 : pdfium.FPDFPageObj_GetType(handle)
  if (!FOLLOWED.includes(type)) return
  const own = objectClipBox(pdfium, handle)
  const clipOnPage = own && mapRect(around.matrix, own)
  const clip = clipOnPage ? intersectRects(clipOnPage, around.clip ?? clipOnPage) : around.clip
  // Clipped away, with everything in it.
  if (own && !clip) return
  const matrix = composeMatrix(around.matrix, objectMatrix(pdfium, handle) ?? IDENTITY)
  if (type !== FPDF_PAGEOBJ_FORM) {
    yield { handle, type, z, matrix, isInForm: depth > 0, clip, formAlpha: around.formAlpha }
  } else if (depth < FORM_RECURSION_MAX) {
    const formAlpha = fillColor(pdfium, handle)?.alpha ?? around.formAlpha
    for (const child of formObjects(pdfium, handle)) yield* visit(pdfium, child, z, depth + 1, { matrix, formAlpha, clip })
  }
}

/** Nothing when nothing clips the object; a box without area when everything is clipped away. */
function objectClipBox(pdfium: Pdfium, object: number): Rect | undefined {
  const clipPath = pdfium.FPDFPageObj_GetClipPath(object)
  const count = clipPath === 0 ? 0 : pdfium.FPDFClipPath_CountPaths(clipPath)
  let box: Rect | undefined
  for (let path = 0; path < count; path++) {
    const segments = pdfium.FPDFClipPath_CountPathSegments(clipPath, path)
    const points = readPoints(pdfium, segments, index => pdfium.FPDFClipPath_GetPathSegment(clipPath, path, index))
    const pathBox = rectAround(points)
    if (!pathBox) return undefined
    box = box ? intersectRects(box, pathBox) : pathBox
    if (!box) return { x0: 0, y0: 0, x1: 0, y1: 0 }
  }
  return box
}

function readPoints(pdfium: Pdfium, count: number, segmentAt: (index: number) => number): Point[] {
  return withAlloc(pdfium, 8, buffer =>
    Array.from({ length: Math.max(0, count) }, (_, index) => readPoint(pdfium, segmentAt(index), buffer)).flatMap(point => point ?? []),
  )
}

/** `buffer` has room for two floats. */
export function readPoint(pdfium: Pdfium, segment: number, buffer: number): Point | undefined {
  if (segment === 0 || !pdfium.FPDFPathSegment_GetPoint(segment, buffer, buffer + 4)) return undefined
  const { HEAPF32 } = pdfium.memory
  return { x: HEAPF32[buffer >> 2]!, y: HEAPF32[(buffer >> 2) + 1]! }
}
