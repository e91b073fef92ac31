import { editFirst, hasTag, setAttrs } from '../../../office-graphics/markup'
import { rotToDeg, stretchedBox } from '../../../office-graphics/geometry'
import { PRESENTATION_PATH, type Offset, type OpenedDeck, type Slide, type SlideSize } from '../../model'
import { listMasterParts, parseSlideFromArchive } from '../../reader'
import { isBackgroundLikeElement, materializeSlide, patchSlideXml } from '../../writer'
import { resizeTable } from '../tables/sizes'

/**
 * Everything on slides, layouts and masters is stretched with the page, but for pictures, which keep their proportions. False when the
 * size is the one that it has. EMU.
 */
export function setSlideSize(opened: OpenedDeck, width: number, height: number): boolean {
  const { deck, archive } = opened
  const from = deck.size
  const [cx, cy] = [Math.round(width), Math.round(height)]
  const presentation = archive.readText(PRESENTATION_PATH) ?? ''
  if ((cx === from.cx && cy === from.cy) || !hasTag(presentation, 'p:sldSz')) return false
  archive.writeText(
    PRESENTATION_PATH,
    editFirst(presentation, 'p:sldSz', size => setAttrs(size, { cx, cy })),
  )
  deck.size = { cx, cy }
  for (const slide of deck.slides) stretch(opened, slide, from)
  // Layouts before their masters, from which they may have their places.
  for (const { partPath } of listMasterParts(archive).toReversed()) stretchPart(opened, partPath, from)
  deck.slides.forEach((_, index) => materializeSlide(opened, index))
  return true
}

/**
 * Brings a slide from a page of another size onto this one, with the masters and layouts that came along. What has no place of its own
 * stands where this deck's layout wants it already.
 */
export function fitPastedSlide(opened: OpenedDeck, slide: Slide, from: SlideSize, newParts: readonly string[]): Slide {
  for (const path of newParts.toReversed()) stretchPart(opened, path, from)
  stretch(opened, slide, from, true)
  return materializeSlide(opened, opened.deck.slides.indexOf(slide))!
}

function stretchPart(opened: OpenedDeck, path: string, from: SlideSize): void {
  const part = parseSlideFromArchive(opened.archive, path)
  if (!part) return
  stretch(opened, part, from)
  opened.archive.writeText(path, patchSlideXml(part))
}

/** `from` is the size of the page for which the slide was made. */
function stretch(opened: OpenedDeck, slide: Slide, from: SlideSize, isPasted = false): void {
  const { size: page } = opened.deck
  const scale = { x: page.cx / from.cx, y: page.cy / from.cy }
  for (const element of slide.elements) {
    const { id, type, transform, anchor } = element
    const { offset: old } = transform
    if ((old.cx === 0 && old.cy === 0) || (isPasted && !/<[ap]:xfrm[\s>]/.test(anchor.originalXml))) continue
    // One that fills the page goes on filling it.
    const keepsShape = type === 'picture' && !isBackgroundLikeElement(element, from)
    const offset = keepsShape ? shrunk(old, scale) : stretched(old, scale, transform.rot)
    const el = slide.elements.find(candidate => candidate.id === id)!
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
