// Sections: names for runs of slides. They live in an extension of the presentation part, which lists the ids of their slides.

import { editChild, element, elementsOf, findElements, firstTag, readAttr, startTags } from '../../office-graphics/markup'
import { P14_NS } from '../../office-graphics/package'
import { PRESENTATION_PATH, type OpenedDeck } from '../model'
import { newGuid } from './guid'
import { PRESENTATION_ORDER, editPresentation, readSlideEntries, reorderSlides } from './presentation'

export interface SectionInfo {
  id: string
  name: string
  /** Places in the presentation. */
  slideIndices: number[]
}

/**
 * Needed for writing only: old extensions are found by the section list in them, whatever their
 * uri.
 */
const SECTION_EXT_URI = '{521415D9-36F7-43E2-AB2F-B90AF26B5E84}'

/** Ids of slides that are gone are passed over, and leave with the next change. */
export function getSections({ deck, archive }: OpenedDeck): SectionInfo[] {
  const [list] = elementsOf(archive.readText(PRESENTATION_PATH) ?? '', 'p14:sectionLst')
  if (list === undefined) return []
  const places = new Map(deck.slides.map(({ path }, index) => [path, index]))
  // A slide that the deck does not hold gets -1, as does an unknown id below, and both are
  // filtered out.
  const indexes = new Map(readSlideEntries(archive).map(({ sldId, path }) => [sldId, places.get(path) ?? -1]))
  return elementsOf(list, 'p14:section').map(section => {
    const tag = firstTag(section, 'p14:section')
    const slides = startTags(section, 'p14:sldId').map(slide => indexes.get(readAttr(slide, 'id') ?? '') ?? -1)
    return { id: readAttr(tag, 'id') ?? newGuid(), name: readAttr(tag, 'name') ?? '', slideIndices: slides.filter(index => index >= 0) }
  })
}

/** An empty list takes all sections away. */
export function setSections({ deck, archive }: OpenedDeck, sections: readonly SectionInfo[]): void {
  const ids = new Map(readSlideEntries(archive).map(({ sldId, path }) => [path, sldId]))
  const sectionXml = ({ id, name, slideIndices }: SectionInfo): string => {
    const slides = slideIndices.flatMap(index => ids.get(deck.slides[index]?.path ?? '') ?? [])
    const list = element('p14:sldIdLst', {}, slides.map(slide => element('p14:sldId', { id: slide })).join(''))
    return element('p14:section', { name, id: id || newGuid() }, list)
  }
  const list = element('p14:sectionLst', { 'xmlns:p14': P14_NS }, sections.map(sectionXml).join(''))
  const extension = sections.length > 0 ? element('p:ext', { uri: SECTION_EXT_URI }, list) : ''
  editPresentation(archive, xml =>
    editChild(xml, PRESENTATION_ORDER, 'p:extLst', (old = '') => {
      // The whole `p:extLst` is replaced, so extensions without a section list are carried over as
      // they were written.
      const others = findElements(old, 'p:ext').filter(({ from, to }) => !old.slice(from, to).includes('<p14:sectionLst'))
      const kept = others.map(({ from, to }) => old.slice(from, to)).join('')
      return kept + extension && element('p:extLst', {}, kept + extension)
    }),
  )
}

/** Nothing for a place outside of the presentation. */
export function addSection(opened: OpenedDeck, atSlideIndex: number, name: string): SectionInfo[] | null {
  const total = opened.deck.slides.length
  // Put this way round, the test also refuses NaN.
  if (!(atSlideIndex >= 0 && atSlideIndex < total)) return null
  const sections = contiguous(opened)
  const added = (to: number): SectionInfo => ({ id: newGuid(), name, slideIndices: range(atSlideIndex, to) })
  // The last section that starts at or before the slide is cut in two. With runs 0 to 3 and 3 to
  // 6, ends left out, a new section at 4 takes 4 and 5 and leaves 3 to the old one. At 3 it takes
  // all of them, and the old one stays without slides.
  const at = sections.findLastIndex(({ start }) => start <= atSlideIndex)
  const cut = sections[at]
  if (cut) {
    sections.splice(at + 1, 0, { ...added(cut.end), start: atSlideIndex, end: cut.end })
    cut.slideIndices = range(cut.start, atSlideIndex)
  } else {
    // No section starts early enough, so the new one reaches to the first, or to the end of the
    // deck when there is none.
    const end = sections[0]?.start ?? total
    sections.unshift({ ...added(end), start: atSlideIndex, end })
    // The slides before the first section that a presentation gets are one too.
    if (sections.length === 1 && atSlideIndex > 0) {
      sections.unshift({ id: newGuid(), name: 'Default Section', slideIndices: range(0, atSlideIndex), start: 0, end: atSlideIndex })
    }
  }
  return stored(opened, sections)
}

export function renameSection(opened: OpenedDeck, id: string, name: string): SectionInfo[] | null {
  // Only the name changes, so the sections are taken as the file lists them, without closing gaps.
  const sections = getSections(opened)
  if (!sections.some(section => section.id === id)) return null
  return stored(
    opened,
    sections.map(section => (section.id === id ? { ...section, name } : section)),
  )
}

/** The section's slides join the one before it, or that behind it. */
export function removeSection(opened: OpenedDeck, id: string): SectionInfo[] | null {
  const sections = contiguous(opened)
  const at = sections.findIndex(section => section.id === id)
  if (at < 0) return null
  const [removed] = sections.splice(at, 1)
  // After the splice, `at - 1` is the section before the removed one; for the first section, index
  // 0 is the one that followed it. The latter's slides come later, hence the sorting. With no
  // section left, the slides belong to none.
  const heir = sections[Math.max(0, at - 1)]
  if (heir) heir.slideIndices = [...heir.slideIndices, ...removed!.slideIndices].toSorted((a, b) => a - b)
  return stored(opened, sections)
}

/** The slide stays in its section behind the last one of that; else it joins the section of the one that it now stands before. */
export function moveSlide(opened: OpenedDeck, fromIndex: number, toIndex: number): boolean {
  const { deck, archive } = opened
  const total = deck.slides.length
  const to = Math.min(total - 1, Math.max(0, toIndex))
  if (!deck.slides[fromIndex] || fromIndex === to) return false
  // Read before the slides change places: runs are worked out from places, and a slide moved away
  // would stretch its section.
  const sections = contiguous(opened)
  const sectionAt = range(0, total).map(index => sections.findLastIndex(({ start, end }) => start <= index && index < end))
  const order = range(0, total)
  // Holds old places in their new order: moving 0 to 2 among four slides gives 1, 2, 0, 3.
  order.splice(to, 0, ...order.splice(fromIndex, 1))
  // The deck follows only once the file's list has changed, so the two keep the same order.
  if (!reorderSlides(archive, order)) return false
  deck.slides = order.map(index => deck.slides[index]!)
  if (sections.length === 0) return true
  const [own] = sectionAt.splice(fromIndex, 1)
  // The moved slide is already taken out, so `to - 1` is its new neighbour in front and `to` the
  // one behind. With sections 0, 0, 1, 1, slide 0 moved to 1 stays in section 0, but moved to 2 it
  // joins section 1. At the end of the deck there is none behind, and the last slide's section
  // counts.
  sectionAt.splice(to, 0, sectionAt[to - 1] === own ? own! : (sectionAt[to] ?? sectionAt.at(-1)!))
  stored(
    opened,
    sections.map((section, ordinal) => ({ ...section, slideIndices: range(0, total).filter(index => sectionAt[index] === ordinal) })),
  )
  return true
}

/** With its slides. Nothing when there is no section on that side. */
export function moveSection(opened: OpenedDeck, id: string, dir: 'up' | 'down'): SectionInfo[] | null {
  const { deck, archive } = opened
  const sections = contiguous(opened)
  const at = sections.findIndex(section => section.id === id)
  const other = at + (dir === 'up' ? -1 : 1)
  // An unknown id gives -1, and going down from there would find section 0, so `at` needs its own
  // test.
  if (at < 0 || !sections[other]) return null
  const lead = range(0, sections[0]!.start)
  ;[sections[at], sections[other]] = [sections[other]!, sections[at]!]
  // With slide 0 before the sections, A at 1 and 2 and B at 3 to 5, moving A down gives 0, 3, 4,
  // 5, 1, 2. The places are then counted anew from `lead.length`: B gets 1 to 3, A 4 and 5.
  const order = [...lead, ...sections.flatMap(({ slideIndices }) => slideIndices)]
  if (order.length !== deck.slides.length || !reorderSlides(archive, order)) return null
  deck.slides = order.map(index => deck.slides[index]!)
  let start = lead.length
  return stored(
    opened,
    sections.map(section => ({ ...section, slideIndices: range(start, (start += section.slideIndices.length)) })),
  )
}

/**
 * The slides from `start` up to, but without, `end`. Only `slideIndices` is stored, so a change to
 * a run must be made there.
 */
interface Run extends SectionInfo {
  start: number
  end: number
}

/** Sections follow one another without gaps, whatever the file says. Slides before the first belong to none. */
function contiguous(opened: OpenedDeck): Run[] {
  let next = opened.deck.slides.length
  // Goes from the last section to the first: each ends where the one behind it starts, and starts
  // at its lowest slide. In a deck of six, B listing only 4 gets 4 and 5, and A listing 0 and 1
  // gets 0 to 3. A section without slides becomes an empty run.
  const runs = getSections(opened)
    .toReversed()
    .map((section): Run => {
      const end = next
      next = section.slideIndices.reduce((first, index) => Math.min(first, index), next)
      return { ...section, slideIndices: range(next, end), start: next, end }
    })
  return runs.toReversed()
}

function stored(opened: OpenedDeck, sections: readonly SectionInfo[]): SectionInfo[] {
  setSections(opened, sections)
  return getSections(opened)
}

function range(from: number, to: number): number[] {
  return Array.from({ length: Math.max(0, to - from) }, (_, index) => from + index)
}
