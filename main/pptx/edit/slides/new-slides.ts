// Slides that are added to a presentation: copies, empty ones, and those of a clipboard.

import { relationshipKind, relsPathFor, removeRelationships } from '../../../office-graphics/package'
import { PRESENTATION_PATH, type OpenedDeck, type PackageArchive, type Slide, type SlideElement } from '../../model'
import { listMasterParts, listSlideLayouts, parseSlideFromArchive } from '../../reader'
import {
  BLANK_SLIDE_XML,
  chooseLayout,
  copySlideNotes,
  defaultTextStyle,
  getSections,
  goneSlides,
  importSourceLayout,
  isHeaderFooter,
  materializeSlideBundle,
  moveSlide,
  nextSlidePath,
  followSlide,
  pasteComments,
  patchSlideXml,
  prepareInsertSlideWithLayout,
  registerSlide,
  relatePart,
  returnBelongings,
  setSections,
  setSlideNotes,
  sourcePlace,
  type SlideBundle,
} from '../../writer'
import { writeText } from '../text/edit-texts'
import { applyEditParagraphs } from '../text/edited-paragraphs'
import { keepPlaces } from './layouts'
import { returnLinks } from './slide-links'
import { fitPastedSlide } from './slide-size'

/** Behind the original. It has notes of its own, and shares all other parts with it until one of them is edited. */
export function duplicateSlide(opened: OpenedDeck, index: number, { clearText = false } = {}): Slide | null {
  const { deck, archive } = opened
  const source = deck.slides[index]
  if (!source) return null
  const path = nextSlidePath(archive)
  archive.writeText(path, patchSlideXml(source))
  const rels = archive.readText(relsPathFor(source.path))
  if (rels !== null) {
    archive.writeText(
      relsPathFor(path),
      removeRelationships(rels, ({ type }) => relationshipKind(type) === 'notesSlide'),
    )
  }
  if (!clearText) copySlideNotes(archive, source.path, path)
  const copy = insertSlide(opened, index, path)
  followSlide(archive, path)
  if (copy && clearText) clearTexts(opened, copy)
  return copy
}

/** Without shapes, behind a slide and on its layout. The first slide of a presentation takes its empty layout. */
export function insertBlankSlide(opened: OpenedDeck, index: number): Slide | null {
  const { deck, archive } = opened
  const before = deck.slides[index]
  if (!before && deck.slides.length > 0) return null
  const path = nextSlidePath(archive)
  archive.writeText(path, BLANK_SLIDE_XML)
  const layoutPath = before ? archive.resolveSlideChain(before.path).layoutPath : emptyLayout(archive)
  if (layoutPath) relatePart(archive, path, 'slideLayout', layoutPath)
  return insertSlide(opened, index, path)
}

/** With the layout's placeholders, behind a slide or as the first one. */
export function insertSlideWithLayout(opened: OpenedDeck, index: number, layoutPath: string): Slide | null {
  const path = prepareInsertSlideWithLayout(opened.archive, opened.deck, index, layoutPath)
  return path === null ? null : readInserted(opened, index, path)
}

/** -1 puts it first. It takes a layout of this presentation unless it is to keep its look. */
export function pasteSlide(
  opened: OpenedDeck,
  afterIndex: number,
  bundle: SlideBundle,
  { keepSourceFormatting = false } = {},
): Slide | null {
  const { deck, archive } = opened
  // -1 in a presentation without slides.
  const before = Math.min(deck.slides.length - 1, Math.max(0, Math.trunc(afterIndex)))
  const neighbour = deck.slides[before]
  const pasted = insertBundle(opened, before, bundle, keepSourceFormatting, () => {
    const own = keepSourceFormatting ? importSourceLayout(archive, bundle) : null
    return own ?? chooseLayout(archive, bundle, neighbour?.path)
  })
  if (pasted && neighbour && Math.trunc(afterIndex) < 0) moveSlide(opened, 1, 0)
  return pasted
}

/** The last slide from now on, on the layout of the one before unless another is given. */
export function appendSlide(opened: OpenedDeck, bundle: SlideBundle, given?: string): Slide | null {
  const { deck, archive } = opened
  const last = deck.slides.at(-1)
  const layoutPath = given ?? (last && archive.resolveSlideChain(last.path).layoutPath)
  const findLayout = (): string | null => layoutPath ?? importSourceLayout(archive, bundle) ?? chooseLayout(archive, bundle)
  return insertBundle(opened, deck.slides.length - 1, bundle, false, findLayout)
}

/**
 * For a page that is to stand there: that of a neighbour, but not the one that only the title or the last slide has. Its graphics and colours
 * are seen behind the page.
 */
export function layoutAt({ deck, archive }: OpenedDeck, index: number): string | undefined {
  const layouts = deck.slides.map(({ path }) => archive.resolveSlideChain(path).layoutPath)
  const countOf = (layout: string | undefined): number => layouts.filter(other => other === layout).length
  const usual = (some: readonly (string | undefined)[]): string | undefined =>
    some.reduce<string | undefined>((best, layout) => (best === undefined || countOf(layout) > countOf(best) ? layout : best), undefined)
  // The slide behind comes first: behind a title there is what follows.
  const near = usual([layouts[index], layouts[index - 1]])
  const general = usual(layouts)
  return countOf(near) === 1 && countOf(general) > 1 && countOf(general) * 2 >= layouts.length ? general : near
}

function emptyLayout(archive: PackageArchive): string | undefined {
  const layouts = listSlideLayouts(archive)
  return (layouts.find(({ layoutType }) => layoutType === 'blank') ?? layouts[0])?.path
}

/** `findLayout` may bring masters and layouts along, which belong to a page of the slide's size. */
function insertBundle(
  opened: OpenedDeck,
  index: number,
  bundle: SlideBundle,
  keepsLook: boolean,
  findLayout: () => string | null,
): Slide | null {
  const { archive, deck } = opened
  const partPaths = (): string[] => listMasterParts(archive).map(({ partPath }) => partPath)
  const known = partPaths()
  const layoutPath = findLayout()
  if (layoutPath === null) return null
  const isBack = bundle.deckId === archive.id && goneSlides(archive).has(bundle.path) && !archive.has(bundle.path)
  const path = isBack ? bundle.path : nextSlidePath(archive)
  materializeSlideBundle(archive, bundle, path, layoutPath)
  if (isBack) returnBelongings(archive, path)
  // At home they stay with the original.
  else if (bundle.comments && bundle.deckId !== archive.id) pasteComments(archive, path, bundle.comments)
  const slide = insertSlide(opened, index, path)
  if (isBack) returnLinks(opened, path)
  if (isBack) followSlide(archive, path)
  if (slide) keepPlaces(opened, slide, layoutPath, (_, ref) => sourcePlace(bundle, ref))
  if (slide && bundle.notes) setSlideNotes(opened, deck.slides.indexOf(slide), bundle.notes)
  const { slideSize: size, defaultTextStyle: style = '' } = bundle
  const isSameStyle = style === defaultTextStyle(archive.readText(PRESENTATION_PATH) ?? '')
  if (!slide || (isSameStyle && size.cx === deck.size.cx && size.cy === deck.size.cy)) return slide
  const newParts = partPaths().filter(part => !known.includes(part))
  const stated = isSameStyle ? 'sizes' : keepsLook ? 'look' : 'places'
  return fitPastedSlide(opened, slide, { size, textStyle: style, stated }, newParts)
}

function insertSlide(opened: OpenedDeck, index: number, path: string): Slide | null {
  registerSlide(opened.archive, path, opened.deck.slides[index]?.path)
  return readInserted(opened, index, path)
}

function readInserted(opened: OpenedDeck, index: number, path: string): Slide | null {
  const slide = parseSlideFromArchive(opened.archive, path)
  if (!slide) return null
  opened.deck.slides.splice(index + 1, 0, slide)
  joinSection(opened, index)
  return slide
}

/** A new slide belongs to the section of the one before it. */
function joinSection(opened: OpenedDeck, before: number): void {
  const sections = getSections(opened)
  const own = sections.find(({ slideIndices }) => slideIndices.includes(before))
  if (!own) return
  own.slideIndices = [...own.slideIndices, before + 1].toSorted((a, b) => a - b)
  setSections(opened, sections)
}

/** What is written there next looks like the old text. What every slide has at its lower edge stays. */
function clearTexts(opened: OpenedDeck, slide: Slide): void {
  const staying: readonly SlideElement[] = slide.elements.filter(isHeaderFooter)
  for (const el of slide.elements) {
    if ((el.type !== 'text' && el.type !== 'shape') || !el.text || staying.includes(el)) continue
    const text = { ...el.text, paragraphs: applyEditParagraphs(el.text.paragraphs, [{ runs: [{ text: '' }] }]) }
    writeText(opened, { slide, el }, el, text)
  }
}
