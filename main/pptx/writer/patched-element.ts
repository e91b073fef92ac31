// An element's XML with the edits of its record. What no edit touched stays as it was written.

import type { EditMarks, SlideElement } from '../model'
import { ensureCreationId } from './durable-ids'
import { modelFillToPatch, patchElementFill } from './shapes/fills'
import { patchPictureSrcRect } from './shapes/pictures'
import { modelStrokeToPatch, patchElementStroke } from './shapes/strokes'
import { patchElementXfrm } from './shapes/transforms'
import { patchTextElementXml } from './text/text-body'

interface ElementPatch {
  marks: readonly (keyof EditMarks)[]
  patch: (element: SlideElement, xml: string) => string
}

/** In the order of their work: each patches the text that the one before left. */
const PATCHES: readonly ElementPatch[] = [
  { marks: ['dirty', 'dirtyPPr'], patch: patchTextElementXml },
  { marks: ['dirtyTransform'], patch: patchElementXfrm },
  { marks: ['dirtyFill'], patch: patchFill },
  { marks: ['dirtyStroke'], patch: patchStroke },
  { marks: ['dirtySrcRect'], patch: (element, xml) => (element.type === 'picture' ? patchPictureSrcRect(xml, element.srcRect) : xml) },
]

const EDIT_MARKS = PATCHES.flatMap(({ marks }) => marks)

/** Clears no marks. An edited element gets a creation id, so that it can be found again after the file was read anew. */
export function patchedElementXml(element: SlideElement): string {
  if (!isEdited(element)) return element.anchor.originalXml
  ensureCreationId(element)
  const patches = PATCHES.filter(({ marks }) => marks.some(mark => element[mark]))
  return patches.reduce((xml, { patch }) => patch(element, xml), element.anchor.originalXml)
}

export function isEdited(element: SlideElement): boolean {
  return EDIT_MARKS.some(mark => element[mark])
}

export function clearEditMarks(element: SlideElement): void {
  for (const mark of EDIT_MARKS) delete element[mark]
}

function patchFill(element: SlideElement, xml: string): string {
  const patch = element.type === 'text' || element.type === 'shape' ? modelFillToPatch(element.fill) : undefined
  return patch === undefined ? xml : patchElementFill(xml, patch)
}

function patchStroke(element: SlideElement, xml: string): string {
  const hasLine = element.type === 'text' || element.type === 'shape' || element.type === 'picture'
  return hasLine ? patchElementStroke(xml, modelStrokeToPatch(element.stroke)) : xml
}
