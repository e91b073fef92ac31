// Links of elements and of text, to addresses and to other slides.

import { editChild, editFirst, element, firstElement, firstTag, rawAttr } from '../../office-graphics/markup'
import { R_NS, relationshipKind, resolveRelTarget } from '../../office-graphics/package'
import type { OpenedDeck, Slide, SlideElement, TextParagraph } from '../model'
import { sliceGroupChildren } from '../reader'
import { cleanupSupersededSlideResources } from './cleanup'
import { setElementXml } from './durable-ids'
import { materializeSlide } from './materialize'
import { addRelationship, relatePart } from './parts'
import { clearEditMarks, patchedElementXml } from './patched-element'
import { patchSlideXml } from './save-pptx'

/**
 * The index counts from 0 in the deck as it is now. The package stores the path of the slide
 * instead, so after slides were moved the same link reads back with another index.
 */
export type LinkTarget = { kind: 'url'; url: string } | { kind: 'slide'; slideIndex: number }

/**
 * The id holds only until the slide is read anew, which gives its elements new ones.
 */
export interface SlideLinkEntry {
  elementId: string
  target: LinkTarget
}

/**
 * Both indexes count from 0, the run within its paragraph.
 */
export interface RunLinkEntry extends SlideLinkEntry {
  paraIndex: number
  runIndex: number
}

/** A link to a slide needs this beside its relationship. */
export const SLIDE_JUMP = 'ppaction://hlinksldjump'
/**
 * The order in which the schema wants the children of p:cNvPr. A link has to be put before an
 * extension list that is already there.
 */
export const NON_VISUAL_ORDER = ['a:hlinkClick', 'a:hlinkHover', 'a:extLst']

/** Null takes the link away. Answers the slide, read anew; nothing when it, the element or the slide to go to is missing. */
export function setElementLink(opened: OpenedDeck, slideIndex: number, elementId: string, target: LinkTarget | null): Slide | null {
  // Only elements that stand directly on the slide are found, not the children of groups.
  const slide = opened.deck.slides[slideIndex]
  const linked = slide?.elements.find(({ id }) => id === elementId)
  if (!slide || !linked || !firstTag(linked.anchor.originalXml, 'p:cNvPr')) return null
  // Taken before anything changes: the cleanup below needs the old text to know which
  // relationships may have lost their last use.
  const before = patchSlideXml(slide)
  // A target slide that is missing ends the call here, before a relationship is added or the
  // element touched.
  const attributes = target && linkAttributes(opened, slide, target)
  if (target && !attributes) return null
  // The prefix is declared on the link itself, so it is bound wherever the element stands. An
  // empty text removes the link that is there.
  const link = attributes ? element('a:hlinkClick', { 'xmlns:r': R_NS, ...attributes }) : ''
  // A group's own properties come before those of its children.
  const originalXml = editFirst(patchedElementXml(linked), 'p:cNvPr', own => editChild(own, NON_VISUAL_ORDER, 'a:hlinkClick', () => link))
  setElementXml(linked, originalXml)
  // The new XML was made from the patched text, so edits still waiting are in it already and must
  // not be applied once more.
  clearEditMarks(linked)
  slide.structureDirty = true
  // Has to follow the new XML, or the old link would still count as used.
  cleanupSupersededSlideResources(opened, slide, before)
  return materializeSlide(opened, slideIndex)
}

/**
 * Puts a target into the one string that a run has for it: index 2 becomes "slide:2", an address
 * stays as it is.
 */
export function encodeRunLink(target: LinkTarget): string {
  return target.kind === 'url' ? target.url : `slide:${target.slideIndex}`
}

/**
 * The way back: "slide:2" gives index 2, an empty string no link, and anything else is taken as an
 * address.
 */
function decodeRunLink(link: string): LinkTarget | null {
  const slideIndex = /^slide:(\d+)$/.exec(link)?.[1]
  if (slideIndex !== undefined) return { kind: 'slide', slideIndex: Number(slideIndex) }
  return link === '' ? null : { kind: 'url', url: link }
}

/** Gives relationships to links that an edit has put into the text. To be called before the text is written. */
export function ensureRunLinkRels(opened: OpenedDeck, slide: Slide, paragraphs: readonly TextParagraph[]): boolean {
  let isChanged = false
  for (const run of paragraphs.flatMap(({ runs }) => runs)) {
    // A run with a relationship id is done already, which makes a second call harmless and its
    // answer false.
    const target = run.hyperlink && run.hyperlinkRId === undefined ? decodeRunLink(run.hyperlink) : null
    const attributes = target && linkAttributes(opened, slide, target)
    // An empty link or a slide that is missing leaves the run without a relationship id.
    if (!attributes) continue
    run.hyperlinkRId = attributes['r:id']
    // A run that led to a slide before may hold an action, which must not stay beside an address.
    if (attributes.action) run.hyperlinkAction = attributes.action
    else delete run.hyperlinkAction
    isChanged = true
  }
  return isChanged
}

/**
 * Goes by the relationship ids of the runs, not by their link text, so a link that an edit has
 * just put in appears only after ensureRunLinkRels.
 */
export function getRunLinks(opened: OpenedDeck, slideIndex: number): RunLinkEntry[] {
  const slide = opened.deck.slides[slideIndex]
  const linksOf = (shape: SlideElement): RunLinkEntry[] => {
    if (shape.type === 'group') return shape.children.flatMap(linksOf)
    const paragraphs = (shape.type === 'text' || shape.type === 'shape' ? shape.text?.paragraphs : undefined) ?? []
    return paragraphs.flatMap(({ runs }, paraIndex) =>
      runs.flatMap(({ hyperlinkRId }, runIndex) => {
        const target = targetOf(opened, slide!, hyperlinkRId)
        return target ? { elementId: shape.id, paraIndex, runIndex, target } : []
      }),
    )
  }
  return slide?.elements.flatMap(linksOf) ?? []
}

/**
 * Null stands for a missing slide or element as well as for one without a link. Children of groups
 * are not searched; getSlideLinks has those.
 */
export function getElementLink(opened: OpenedDeck, slideIndex: number, elementId: string): LinkTarget | null {
  const slide = opened.deck.slides[slideIndex]
  const linked = slide?.elements.find(({ id }) => id === elementId)
  return slide && linked ? ownLink(opened, slide, linked.anchor.originalXml) : null
}

/** The links of elements and of the children of groups. */
export function getSlideLinks(opened: OpenedDeck, slideIndex: number): SlideLinkEntry[] {
  const slide = opened.deck.slides[slideIndex]
  const linksOf = (linked: SlideElement, xml: string): SlideLinkEntry[] => {
    const target = ownLink(opened, slide!, xml)
    const own = target ? [{ elementId: linked.id, target }] : []
    if (linked.type !== 'group') return own
    // Hidden children have a text, but no record.
    const texts = new Map(sliceGroupChildren(xml).map(slice => [rawAttr(firstTag(slice.xml, 'p:cNvPr'), 'id'), slice.xml]))
    // Records and texts are paired by the id in the XML. A child without a matching text is given
    // an empty one, which has no link.
    return [...own, ...linked.children.flatMap(child => linksOf(child, texts.get(child.nvId) ?? ''))]
  }
  return slide?.elements.flatMap(linked => linksOf(linked, linked.anchor.originalXml)) ?? []
}

/**
 * The first p:cNvPr is the element's own, also in a group, where it precedes those of the
 * children. Searching only inside it keeps links of text runs and of children out.
 */
function ownLink(opened: OpenedDeck, slide: Slide, xml: string): LinkTarget | null {
  const own = firstElement(xml, 'p:cNvPr') ?? ''
  return targetOf(opened, slide, rawAttr(firstTag(own, 'a:hlinkClick'), 'r:id'))
}

/** Nothing for the slides that are gone, and for links that only an action describes. */
function targetOf({ deck, archive }: OpenedDeck, slide: Slide, relId: string | undefined): LinkTarget | null {
  const relationship = relId ? archive.readRels(slide.path).get(relId) : undefined
  if (!relationship) return null
  const kind = relationshipKind(relationship.type)
  if (kind === 'hyperlink') return { kind: 'url', url: relationship.target }
  // Targets are relative to the slide: "slide3.xml" seen from ppt/slides/slide1.xml is
  // ppt/slides/slide3.xml, the form that deck paths have.
  const path = resolveRelTarget(slide.path, relationship.target)
  const slideIndex = kind === 'slide' ? deck.slides.findIndex(other => other.path === path) : -1
  return slideIndex < 0 ? null : { kind: 'slide', slideIndex }
}

/**
 * Adds the relationship to the slide as it answers, so it is to be called only when the link will
 * really be written. For a slide that is missing it adds nothing.
 */
function linkAttributes({ deck, archive }: OpenedDeck, slide: Slide, target: LinkTarget): { 'r:id': string; action?: string } | null {
  if (target.kind === 'url') {
    return { 'r:id': addRelationship(archive, slide.path, { kind: 'hyperlink', target: target.url, isExternal: true }) }
  }
  const destination = deck.slides[target.slideIndex]
  return destination ? { 'r:id': relatePart(archive, slide.path, 'slide', destination.path), action: SLIDE_JUMP } : null
}
