// Names for slides and elements that outlive a parse, a save and the program: made from what stands in the file.

import { findElements, firstTag, openTag, rawAttr, tagAt } from '../../office-graphics/markup'
import type { ElementAnchor, GroupElement, Slide, SlideElement } from '../model'
import { creationIdExtXml, creationIdXml } from './creation-id'

const CREATION_ID = /<a16:creationId\s[^<>]*\bid=["']\{?([0-9a-fA-F-]{36})\}?["']/

export function slideDurableId({ path }: Pick<Slide, 'path'>): string {
  const number = /slide(\d+)\.xml$/.exec(path)?.[1]
  return `s_${number ?? path.replace(/[^A-Za-z0-9]/g, '_')}`
}

/** From the creation id, else from the id in the drawing, which other programs may give anew. */
export function elementDurableId(element: SlideElement): string | null {
  const { originalXml } = element.anchor
  if (!originalXml) return element.nvId ? `e_${element.nvId}` : null
  const own = cNvPrOf(originalXml)
  return (own && creationForm(own.content)) ?? drawingForm(own)
}

export function elementCNvPrId(element: SlideElement): string | null {
  const { originalXml } = element.anchor
  if (!originalXml) return element.nvId ? `e_${element.nvId}` : null
  return drawingForm(cNvPrOf(originalXml))
}

/** The child of a group has no XML of its own: its creation id stands in that of the group. */
export function groupChildDurableId({ anchor }: SlideElement, child: SlideElement): string | null {
  return (child.nvId && creationForms(anchor).get(child.nvId)) || elementDurableId(child)
}

const known = new WeakMap<ElementAnchor, ReadonlyMap<string, string>>()

/** By the number of their shape. Groups may have thousands of children, which all ask; another text brings another anchor. */
function creationForms(anchor: ElementAnchor): ReadonlyMap<string, string> {
  const read = known.get(anchor)
  if (read) return read
  const forms = new Map<string, string>()
  const { originalXml: xml } = anchor
  for (const { from, contentFrom, contentTo } of findElements(xml, 'p:cNvPr')) {
    const [id, form] = [rawAttr(xml.slice(from, contentFrom), 'id'), creationForm(xml.slice(contentFrom, contentTo))]
    if (id && form && !forms.has(id)) forms.set(id, form)
  }
  known.set(anchor, forms)
  return forms
}

export function matchesElementRef(element: SlideElement, reference: string): boolean {
  return reference === element.id || reference === elementDurableId(element) || reference === elementCNvPrId(element)
}

/** Also one that stands in a group of that group. */
export function findGroupChild(slide: Slide, groupId: string, childId: string): { grp: GroupElement; child: SlideElement } | null {
  const grp = slide.elements.find(element => element.id === groupId)
  const child = grp?.type === 'group' ? findInGroup(grp, ({ id }) => id === childId) : undefined
  return child ? { grp: grp as GroupElement, child } : null
}

/** The first of all that a group holds, in its groups too. */
export function findInGroup({ children }: GroupElement, isMeant: (child: SlideElement) => boolean): SlideElement | undefined {
  for (const child of children) {
    const found = isMeant(child) ? child : child.type === 'group' && findInGroup(child, isMeant)
    if (found) return found
  }
  return undefined
}

export function ensureCreationId(element: SlideElement): void {
  const xml = element.anchor.originalXml
  const own = cNvPrOf(xml)
  if (!own || creationForm(own.content)) return
  if (own.isEmpty) {
    const opened = `${openTag(own.tag)}${creationIdXml()}</p:cNvPr>`
    setElementXml(element, xml.slice(0, own.from) + opened + xml.slice(own.contentTo))
    return
  }
  const list = /<\/a:extLst>\s*$/.exec(own.content)
  const at = list ? own.contentTo - list[0].length : own.contentTo
  setElementXml(element, xml.slice(0, at) + (list ? creationIdExtXml() : creationIdXml()) + xml.slice(at))
}

/** Copies of the record keep the old text. */
export function setElementXml(element: SlideElement, originalXml: string): void {
  element.anchor = { ...element.anchor, originalXml }
}

interface NonVisual {
  from: number
  tag: string
  isEmpty: boolean
  content: string
  contentTo: number
}

/** The first `p:cNvPr` is the element's own; those of a group's children follow it. */
function cNvPrOf(xml: string): NonVisual | undefined {
  const tag = firstTag(xml, 'p:cNvPr')
  if (tag === undefined) return undefined
  const from = tagAt(xml, 'p:cNvPr')
  const contentFrom = from + tag.length
  if (tag.endsWith('/>')) return { from, tag, isEmpty: true, content: '', contentTo: contentFrom }
  const contentTo = xml.indexOf('</p:cNvPr>', contentFrom)
  return contentTo < 0 ? undefined : { from, tag, isEmpty: false, content: xml.slice(contentFrom, contentTo), contentTo }
}

function creationForm(content: string): string | undefined {
  const guid = CREATION_ID.exec(content)?.[1]
  return guid && `e_${guid.slice(0, 8).toLowerCase()}`
}

function drawingForm(own: NonVisual | undefined): string | null {
  const id = rawAttr(own?.tag, 'id')
  return id !== undefined && /^\d+$/.test(id) ? `e_${id}` : null
}
