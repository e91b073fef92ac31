// Many pages begin with objects that paint the whole page: a letterhead, a designed ground. They are drawn as one picture, and what lies
// under them cannot be seen.

import {
  FPDF_PAGEOBJ_FORM,
  FPDF_PAGEOBJ_IMAGE,
  FPDF_PAGEOBJ_PATH,
  FPDF_PAGEOBJ_SHADING,
  FPDF_PAGEOBJ_TEXT,
  fillColor,
  objectBounds,
  strokeColor,
  topObjects,
  type Pdfium,
} from '../../pdfium'
import { pngOf } from '../../png'
import { intersectRects, mapRect, rectHeight, rectWidth } from '../measures'
import type { PageRender } from '../records'
import type { OpenPage } from './open-pages'
import { formObjects } from './page-objects'
import { ALPHA_OPAQUE_MIN, renderImageObject } from './read-image'
import { drawMode } from './read-path'
import { WHITE_MIN, isNearWhiteImage, keepObjects, renderPixels, wholePage, withPageCopy } from './renders'

/** A share of the page's width and of its height: for the first objects, and for later ones. */
const BG_LAYER_DIM_COVER = 0.9
const BG_EXT_DIM_COVER = 0.96
/** An overlay with more transparent pixels shows what lies under it. */
const OVERLAY_TRANSPARENT_SHARE = 0.5
const BG_FORM_MAX_TEXT_OBJS = 10
const BG_FORM_MAX_OBJS = 64
const BG_FORM_MAX_DEPTH = 3
const BG_FILL_MIN_ALPHA = 128
const BG_RENDER_SCALE = 1.5

interface BackgroundStack {
  /** How many of the page's first objects belong to it. */
  count: number
  /** The object paints the page, for all that can be told without looking. */
  isPainted: boolean
  /** Only near-white areas speak for it. */
  isSuspectOnly: boolean
  /** Text that lies in it or under it. */
  textObjects: Set<number>
}

/** `patterns` are the areas whose colour PDFium does not tell. */
export function detectBackgroundStack({ pdfium, doc, page, whole, toDisplay }: OpenPage, patterns: ReadonlySet<number>): BackgroundStack {
  const objects = topObjects(pdfium, page)
  const textObjects = new Set<number>()
  // Only objects that cover the page have come so far.
  let isFirst = true
  let count = 0
  let isPainted = false
  let isSure = false
  let isBlank = true

  const covers = (object: number): boolean => {
    const bounds = objectBounds(pdfium, object)
    const box = bounds && intersectRects(mapRect(toDisplay.matrix, bounds), whole)
    const cover = isFirst ? BG_LAYER_DIM_COVER : BG_EXT_DIM_COVER
    return box !== undefined && rectWidth(box) >= whole.x1 * cover && rectHeight(box) >= whole.y1 * cover
  }

  for (const [index, object] of objects.entries()) {
    const type = pdfium.FPDFPageObj_GetType(object)
    const isPath = type === FPDF_PAGEOBJ_PATH
    const formTexts = isFirst && type === FPDF_PAGEOBJ_FORM ? textsOfBackgroundForm(pdfium, object) : undefined
    const mayPaint = isPath || type === FPDF_PAGEOBJ_IMAGE || type === FPDF_PAGEOBJ_SHADING || formTexts !== undefined
    if (!mayPaint || !covers(object)) {
      if (isPainted && count === index && isFaintForm(pdfium, object)) count++
      isFirst &&= isPath && !paintsInk(pdfium, object)
      continue
    }
    if (isPath && !paintsInk(pdfium, object)) continue
    const isOverlay = !isFirst && type === FPDF_PAGEOBJ_IMAGE && transparentShare(pdfium, doc, page, object) > OVERLAY_TRANSPARENT_SHARE
    if (isOverlay) continue
    const fill = isPath && !patterns.has(object) ? opaqueFill(pdfium, object) : 'colored'
    const isRaster = fill === 'colored' || (fill === 'white' && isFirst)
    if (isFirst || isRaster || isPainted) count = index + 1
    isPainted ||= isRaster
    isSure ||= fill === 'colored'
    isBlank &&= isFirst && fill === 'white' && !drawMode(pdfium, object).stroked
    for (const text of formTexts ?? []) textObjects.add(text)
  }
  for (const object of objects.slice(0, count)) if (pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_TEXT) textObjects.add(object)
  return { count, isPainted: isPainted && !isBlank, isSuspectOnly: !isSure, textObjects }
}

/** A picture of the stack alone; nothing when it cannot be told from white paper. */
export function renderPageBackground(pdfium: Pdfium, doc: number, pageIndex: number, stackCount: number): PageRender | undefined {
  return withPageCopy(pdfium, doc, pageIndex, page => {
    keepObjects(pdfium, page, index => index < stackCount)
    const image = renderPixels(pdfium, page, wholePage(pdfium, page), BG_RENDER_SCALE)
    return image && !isNearWhiteImage(image) ? pngOf(image) : undefined
  })
}

/** Shapes that one hardly sees adorn the ground, and would be opaque elsewhere. */
function isFaintForm(pdfium: Pdfium, object: number): boolean {
  const isForm = pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_FORM
  return isForm && (fillColor(pdfium, object)?.alpha ?? 255) < BG_FILL_MIN_ALPHA && textsOfBackgroundForm(pdfium, object)?.length === 0
}

/** The text objects in a form that may paint the ground; nothing for a form that holds content. */
function textsOfBackgroundForm(pdfium: Pdfium, form: number): number[] | undefined {
  const profile = profileOf(pdfium, form, 0)
  return profile && profile.paints > 0 ? profile.texts : undefined
}

function profileOf(pdfium: Pdfium, form: number, depth: number): { paints: number; texts: number[] } | undefined {
  const children = formObjects(pdfium, form)
  if (depth > BG_FORM_MAX_DEPTH || children.length === 0 || children.length > BG_FORM_MAX_OBJS || children.includes(0)) return undefined
  const texts: number[] = []
  let paints = 0
  for (const child of children) {
    const type = pdfium.FPDFPageObj_GetType(child)
    if (type === FPDF_PAGEOBJ_TEXT) texts.push(child)
    else if (type === FPDF_PAGEOBJ_FORM) {
      const inner = profileOf(pdfium, child, depth + 1)
      if (!inner || inner.paints === 0) return undefined
      paints += inner.paints
      texts.push(...inner.texts)
    } else paints++
    if (texts.length > BG_FORM_MAX_TEXT_OBJS) return undefined
  }
  return { paints, texts }
}

function paintsInk(pdfium: Pdfium, path: number): boolean {
  const { filled, stroked } = drawMode(pdfium, path)
  return (filled && (fillColor(pdfium, path)?.alpha ?? 0) > 0) || (stroked && (strokeColor(pdfium, path)?.alpha ?? 0) > 0)
}

function opaqueFill(pdfium: Pdfium, path: number): 'colored' | 'white' | undefined {
  const color = drawMode(pdfium, path).filled ? fillColor(pdfium, path) : undefined
  if (!color || color.alpha < BG_FILL_MIN_ALPHA) return undefined
  return Math.min(color.red, color.green, color.blue) < WHITE_MIN ? 'colored' : 'white'
}

function transparentShare(pdfium: Pdfium, doc: number, page: number, image: number): number {
  const pixels = renderImageObject(pdfium, doc, page, image, { width: 256, height: 256 })
  if (!pixels) return 0
  let transparent = 0
  for (let at = 3; at < pixels.rgba.length; at += 4) if (pixels.rgba[at]! < ALPHA_OPAQUE_MIN) transparent++
  return transparent / (pixels.width * pixels.height)
}
