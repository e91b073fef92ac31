import { editFirst, hasTag, setAttrs } from '../../../office-graphics/markup'
import { rotToDeg, stretchedBox } from '../../../office-graphics/geometry'
import { PRESENTATION_PATH, type Offset, type OpenedDeck, type Slide, type SlideSize } from '../../model'
import { listMasterParts, parseSlideFromArchive } from '../../reader'
import {
  defaultTextStyle,
  isBackgroundLikeElement,
  patchSlideXml,
  withScaledLetters,
  withStatedStyle,
  writeFitted,
  type Stated,
} from '../../writer'
import { stretchDiagram } from '../elements/diagrams'
import { resizeTable } from '../tables/sizes'

/**
 * Everything on slides, layouts and masters is stretched with the page, but for pictures and letters, which keep their proportions. False
 * when the size is the one that it has. EMU.
 */
export function setSlideSize(opened: OpenedDeck, width: number, height: number): boolean {
  const { deck, archive } = opened
  const from = deck.size
  const [cx, cy] = [Math.round(width), Math.round(height)]
  const presentation = archive.readText(PRESENTATION_PATH) ?? ''
  if ((cx === from.cx && cy === from.cy) || !hasTag(presentation, 'p:sldSz')) return false
  archive.writeText(
    PRESENTATION_PATH,
    // The size may have been called a sheet of paper.
    editFirst(presentation, 'p:sldSz', size => setAttrs(size, { cx, cy, type: null })),
  )
  deck.size = { cx, cy }
  const source = { size: from, textStyle: defaultTextStyle(presentation), stated: 'sizes' as const }
  for (const slide of deck.slides) stretch(opened, slide, from)
  // Layouts before their masters, from which they may have their places.
  for (const { partPath } of listMasterParts(archive).toReversed()) fitPart(opened, partPath, source)
  for (const index of deck.slides.keys()) fitLetters(opened, index, source)
  return true
}

/** What a slide was made for. */
interface Source {
  size: SlideSize
  /** Of the presentation. Texts that are no placeholders have to state some of it themselves. */
  textStyle: string
  stated: Stated
}

/**
 * Brings a slide from another presentation onto a page of this one, with the masters and layouts that came along. What has no place of
 * its own stands where this deck's layout wants it already.
 */
export function fitPastedSlide(opened: OpenedDeck, slide: Slide, source: Source, newParts: readonly string[]): Slide {
  for (const path of newParts.toReversed()) fitPart(opened, path, source)
  stretch(opened, slide, source.size, true)
  return fitLetters(opened, opened.deck.slides.indexOf(slide), source)
}

function fitPart(opened: OpenedDeck, path: string, source: Source): void {
  const part = parseSlideFromArchive(opened.archive, path)
  if (!part) return
  stretch(opened, part, source.size)
  writeFitted(opened.archive, path, withFittedLetters(opened, part, source))
}

/** Reads the slide anew. */
function fitLetters(opened: OpenedDeck, index: number, source: Source): Slide {
  const { deck, archive } = opened
  const slide = deck.slides[index]!
  archive.writeText(slide.path, withFittedLetters(opened, slide, source))
  return (deck.slides[index] = parseSlideFromArchive(archive, slide.path)!)
}

function withFittedLetters({ deck }: OpenedDeck, slide: Slide, { size, textStyle, stated }: Source): string {
  const factor = Math.min(deck.size.cx / size.cx, deck.size.cy / size.cy)
  return withScaledLetters(withStatedStyle(patchSlideXml(slide), textStyle, stated), factor)
}

/** `from` is the size of the page for which the slide was made. */
function stretch(opened: OpenedDeck, slide: Slide, from: SlideSize, isPasted = false): void {
  const { size: page } = opened.deck
  const scale = { x: page.cx / from.cx, y: page.cy / from.cy }
  if (scale.x === 1 && scale.y === 1) return
  for (const element of slide.elements) {
    const { id, type, transform, anchor } = element
    const { offset: old } = transform
    if ((old.cx === 0 && old.cy === 0) || (isPasted && !/<[ap]:xfrm[\s>]/.test(anchor.originalXml))) continue
    // One that fills the page goes on filling it.
    const isPicture = type === 'picture' || (type === 'passthrough' && element.previewPicture !== undefined)
    const keepsShape = isPicture && !isBackgroundLikeElement(element, from)
    const offset = keepsShape ? shrunk(old, scale) : stretched(old, scale, transform.rot)
    const el = slide.elements.find(candidate => candidate.id === id)!
    stretchDiagram(opened, slide, el, offset)
    // A table is as large as its columns and rows, whatever its frame says.
    const size = el.type === 'table' ? resizeTable(opened, { slide, el }, offset) : undefined
    const placed = slide.elements.find(candidate => candidate.id === id)!
    placed.transform = { ...transform, offset: { ...offset, ...size } }
    placed.dirtyTransform = true
  }
}

interface Scale {
  x: number
  y: number
}

function stretched(old: Offset, scale: Scale, rot = 0): Offset {
  const { x, y, cx, cy } = stretchedBox(old, rotToDeg(rot), scale)
  return { x: Math.round(x), y: Math.round(y), cx: Math.round(cx), cy: Math.round(cy) }
}

/** In the middle of the place that it would fill. */
function shrunk(old: Offset, scale: Scale): Offset {
  const { x, y, cx, cy } = stretched(old, scale)
  const factor = Math.min(scale.x, scale.y)
  const [width, height] = [Math.round(old.cx * factor), Math.round(old.cy * factor)]
  return { x: x + Math.round((cx - width) / 2), y: y + Math.round((cy - height) / 2), cx: width, cy: height }
}
