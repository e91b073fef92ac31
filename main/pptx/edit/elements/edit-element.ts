// Edits of one element in its XML. The element is read anew from the edited text, so its record says what the file will say.

import { firstTag, rawAttr } from '../../../office-graphics/markup'
import type { GroupElement, OpenedDeck, PassthroughElement, Slide, SlideElement } from '../../model'
import { rereadElement, sliceGroupChildren, type GroupSlice } from '../../reader'
import { cleanupSupersededSlideResources, patchedElementXml } from '../../writer'

export interface ElementPlace {
  slide: Slide
  el: SlideElement
  /** The group that the element is a child of. Children have no XML of their own, but a piece of their group's. */
  group?: GroupElement
  /** The diagram in which a text stands. Nothing else of it can be edited. */
  diagram?: PassthroughElement
}

/**
 * Passes the XML of an element through `edit`, and lets go of the parts that it needs no more. The record gives way to a new one with
 * the same id, by which it is found here too: `el` may be older. Where `edit` answers nothing, all stays and the answer is false.
 */
export function editElement(opened: OpenedDeck, { slide, el, group }: ElementPlace, edit: (xml: string) => string | undefined): boolean {
  const at = slide.elements.findIndex(({ id }) => id === (group ?? el).id)
  const whole = slide.elements[at]
  if (!whole) return false
  const old = patchedElementXml(whole)
  const edited = group ? editChildSlice(old, el, edit) : edit(old)
  if (edited === undefined) return false
  slide.elements[at] = rereadElement(opened.archive, slide, whole, edited)
  slide.structureDirty = true
  if (losesRelationship(old, edited)) cleanupSupersededSlideResources(opened, slide, old)
  return true
}

/** Reads an element anew after a change of what it shows or leads to, such as the part of a chart. */
export function refreshElement({ archive }: OpenedDeck, slide: Slide, elementId: string): void {
  const at = slide.elements.findIndex(({ id }) => id === elementId)
  const old = slide.elements[at]
  if (!old) return
  const xml = patchedElementXml(old)
  // The element's record is ahead of the file no more, so the slide has to be.
  if (xml !== old.anchor.originalXml) slide.structureDirty = true
  slide.elements[at] = rereadElement(archive, slide, old, xml)
}

/** As it was last written: without what its record tells since. */
export function storedXml({ el, group }: Pick<ElementPlace, 'el' | 'group'>): string {
  return group ? (childSlice(group.anchor.originalXml, el)?.xml ?? '') : el.anchor.originalXml
}

/** The child may stand in a group of the group. */
function childSlice(groupXml: string, child: SlideElement): GroupSlice | undefined {
  const slices = sliceGroupChildren(groupXml)
  const own = slices.find(({ xml }) => child.nvId !== undefined && rawAttr(firstTag(xml, 'p:cNvPr'), 'id') === child.nvId)
  if (own) return own
  for (const { name, xml, start } of slices) {
    const inner = name === 'p:grpSp' ? childSlice(xml, child) : undefined
    if (inner) return { ...inner, start: start + inner.start }
  }
  return undefined
}

function editChildSlice(groupXml: string, child: SlideElement, edit: (xml: string) => string | undefined): string | undefined {
  const slice = childSlice(groupXml, child)
  const edited = slice && edit(slice.xml)
  return edited === undefined ? undefined : groupXml.slice(0, slice!.start) + edited + groupXml.slice(slice!.start + slice!.xml.length)
}

function losesRelationship(old: string, edited: string): boolean {
  return Array.from(old.matchAll(/\sr:\w+="([^"]+)"/g)).some(([, id]) => !edited.includes(`"${id}"`))
}
