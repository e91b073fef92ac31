// An element's XML with the edits of its record. What no edit touched stays as it was written.

import type { EditMarks, SlideElement } from '../model'
import { ensureCreationId } from './durable-ids'

interface ElementPatch {
  mark: keyof EditMarks
  patch: (xml: string, element: SlideElement) => string
}

const EDIT_MARKS = ['dirty', 'dirtyPPr', 'dirtyTransform', 'dirtyFill', 'dirtyStroke', 'dirtySrcRect'] as const

/** In the order of their work: each patches the text that the one before left. */
const PATCHES: readonly ElementPatch[] = []

/** Clears no marks. An edited element gets a creation id, so that it can be found again after the file was read anew. */
export function patchedElementXml(element: SlideElement): string {
  const marks = EDIT_MARKS.filter(mark => element[mark])
  if (marks.length === 0) return element.anchor.originalXml
  ensureCreationId(element)
  const unknown = marks.find(mark => !PATCHES.some(patch => patch.mark === mark))
  if (unknown) throw new Error(`nothing writes what "${unknown}" marks`)
  return PATCHES.filter(({ mark }) => element[mark]).reduce((xml, { patch }) => patch(xml, element), element.anchor.originalXml)
}

export function isEdited(element: SlideElement): boolean {
  return EDIT_MARKS.some(mark => element[mark])
}

export function clearEditMarks(element: SlideElement): void {
  for (const mark of EDIT_MARKS) delete element[mark]
}
