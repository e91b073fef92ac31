// What panels show of a deck, beside its drawn slides.

import { basename } from 'node:path/posix'
import { firstTag, readAttr } from '../../office-graphics/markup'
import type { OpenedDeck, Slide, TextBody, TextParagraph } from '../../pptx/model'
import { listMasterParts, listSlideLayouts, parseSlideFromArchive, type LayoutInfo } from '../../pptx/reader'
import {
  builtinLayoutInfos,
  elementSpid,
  getChartElementData,
  learnChartFormulas,
  getElementLink,
  getSlideAnimations,
  getSlideComments,
  getSlideLinks,
  getSlideNotes,
  getSlideTransition,
  matchesElementRef,
  readHeaderFooter,
  readSlideAdvanceTimeXml,
  shouldOfferBuiltinLayouts,
  slideDurableId,
  type ChartElementData,
  type LinkTarget,
} from '../../pptx/writer'
import { dateText } from '../render'
import type { DeckDetails, EditableParagraph, OfferedLayout, SlideAnimation, SlideDetails, TextTarget } from '../../hosts/slides/channels'
import { chartPalettes } from './chart-palettes'
import { themeOf } from './deck-theme'
import { todayForUser } from './today'
import { childOf, findElement, findSlide } from './find-element'

/** The paragraphs as the file has them: a layout leaves out blanks, and shows small letters as capitals. Nothing for what has no text. */
export function readText(
  { deck, archive }: OpenedDeck,
  { slide: slideId, el: name, group: groupName, cell }: TextTarget,
): EditableParagraph[] | null {
  // The target may also be a master part, named by its path. Such a part is not among the deck's
  // slides and is parsed from the archive on each call.
  const isPart = listMasterParts(archive).some(({ partPath }) => partPath === slideId)
  const slide = isPart ? parseSlideFromArchive(archive, slideId) : findSlide(deck.slides, slideId)
  const group = groupName === undefined ? undefined : slide?.elements.find(element => matchesElementRef(element, groupName))
  // Without a group, or when the named one is not found, the name is looked for among the slide's
  // own elements.
  const element = group ? childOf(slide!, group, name) : slide?.elements.find(candidate => matchesElementRef(candidate, name))
  // An empty list means that there is room for text but none yet; null means that there is no text
  // to edit here.
  if (element?.type === 'text' || element?.type === 'shape') return element.standsIn ? null : withShownDates(element.text?.paragraphs ?? [])
  if (element?.type !== 'table' || !cell) return null
  // A cell outside the table gives null, an empty cell an empty list.
  const found = element.rows[cell.row]?.[cell.col]
  return found ? (found.text?.paragraphs ?? []) : null
}

/**
 * Date fields get the text that they show today, with the file's own text kept in `stored`: a run
 * holding "1 May" and shown as "2 June" becomes `text` "2 June", `stored` "1 May". Changed runs
 * are copies, so the deck itself keeps what it had.
 */
function withShownDates(paragraphs: readonly TextParagraph[]): EditableParagraph[] {
  const today = todayForUser()
  return paragraphs.map(paragraph => {
    const runs = paragraph.runs.map(run => {
      const text = dateText(run, today) ?? run.text
      return text === run.text ? run : { ...run, text, stored: run.text }
    })
    return { ...paragraph, runs }
  })
}

/**
 * One answer for each id, in the same order; a slide that is gone gives an empty string, so that
 * the others keep their places.
 */
export function readNotes({ deck, archive }: OpenedDeck, slideIds: readonly string[]): string[] {
  return slideIds.map(id => {
    const slide = findSlide(deck.slides, id)
    return slide ? getSlideNotes(archive, slide.path) : ''
  })
}

/** What a new deck is named after. */
export function firstWords({ deck }: OpenedDeck): string {
  // Only the first slide counts, and there the first text that is more than blanks, returned
  // untrimmed. A deck without slides gives an empty string.
  const texts = deck.slides[0]?.elements.flatMap(element => ('text' in element && element.text ? textOf(element.text) : [])) ?? []
  return texts.find(text => text.trim() !== '') ?? ''
}

/**
 * Runs are joined without a gap, since they may split a word, and paragraphs with a space: "Hel"
 * and "lo", then "World", give "Hello World".
 */
function textOf({ paragraphs }: TextBody): string {
  return paragraphs.map(({ runs }) => runs.map(({ text }) => text).join('')).join(' ')
}

/** Layouts of one master follow each other. */
export function readLayouts({ deck, archive }: OpenedDeck): OfferedLayout[] {
  const layouts = listSlideLayouts(archive)
  const names = layouts.map(({ name }) => name)
  if (shouldOfferBuiltinLayouts(layouts)) return [...layouts, ...builtinLayoutInfos(deck.size, names)]
  // Layouts without a known master share the empty path and so form one group.
  const masterOf = ({ path }: LayoutInfo): string => archive.resolveSlideChain(path).masterPath ?? ''
  const masters = [...new Set(layouts.map(masterOf))]
  // With a single master its name would tell nothing apart, so the layouts stay as listed.
  if (masters.length < 2) return layouts
  // Masters come in the order in which their first layouts are listed: A1, B1, A2 become A1, A2,
  // B1.
  return masters.flatMap(masterPath => {
    const { themePath = '' } = archive.resolveSlideChain(masterPath)
    // An empty theme name counts as none, hence `||`; the file name then serves, as "slideMaster2"
    // for "slideMaster2.xml".
    const master = readAttr(firstTag(archive.readText(themePath) ?? '', 'a:theme'), 'name') || basename(masterPath, '.xml')
    return layouts.filter(layout => masterOf(layout) === masterPath).map(layout => ({ ...layout, master }))
  })
}

export function readSlideDetails(opened: OpenedDeck, id: string): SlideDetails | null {
  const { deck, archive } = opened
  // The index is kept because links are asked for by position. For an unknown id it is -1, which
  // finds no slide, and the answer is null.
  const index = deck.slides.findIndex(slide => slideDurableId(slide) === id)
  const slide = deck.slides[index]
  if (!slide) return null
  return {
    ...(slide.layoutPath !== undefined && { layoutPath: slide.layoutPath }),
    comments: getSlideComments(archive, slide.path),
    links: getSlideLinks(opened, index),
    transition: getSlideTransition(slide),
    advanceMs: readSlideAdvanceTimeXml(slide.bodySuffix),
    animations: animationsOf(slide),
    headerFooter: readHeaderFooter(slide),
  }
}

export function readDeckDetails({ deck, archive }: OpenedDeck): DeckDetails {
  return { masters: listMasterParts(archive), chartPalettes: chartPalettes(themeOf({ deck, archive })) }
}

export function readLink(opened: OpenedDeck, slideId: string, elementId: string): LinkTarget | null {
  const index = opened.deck.slides.findIndex(slide => slideDurableId(slide) === slideId)
  // `elementId` may be any reference that `matchesElementRef` accepts; the link is then asked for
  // by the element's own id.
  const linked = opened.deck.slides[index]?.elements.find(element => matchesElementRef(element, elementId))
  return linked ? getElementLink(opened, index, linked.id) : null
}

export async function readChart(opened: OpenedDeck, slideId: string, elementId: string): Promise<ChartElementData | null> {
  const asked = findElement(opened.deck.slides, slideId, elementId)
  // The formulas must be learnt before the data is read. As this is awaited, the slide and element
  // found above serve for this step only.
  await learnChartFormulas(opened, asked.slide, asked.element.id)
  // Meanwhile somebody may have edited it.
  const { slide, element } = findElement(opened.deck.slides, slideId, elementId)
  return getChartElementData(slide, element.id)
}

/** Animations of shapes that are gone are passed over. */
function animationsOf(slide: Slide): SlideAnimation[] {
  // Of two entries with the same key a Map keeps the later one. Reversing lets the first element
  // win: if a and b both have spid 5, b is set first and then replaced by a.
  const elements = new Map(slide.elements.toReversed().map(element => [elementSpid(element), element.id]))
  return getSlideAnimations(slide).flatMap(({ spid, ...animation }) => {
    const sourceId = elements.get(spid)
    return sourceId === undefined ? [] : { sourceId, ...animation }
  })
}
