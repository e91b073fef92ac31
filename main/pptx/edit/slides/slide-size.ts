import { editFirst, hasTag, setAttrs } from '../../../office-graphics/markup'
import { PRESENTATION_PATH, type OpenedDeck, type Slide } from '../../model'
import { listMasterParts, parseSlideFromArchive } from '../../reader'
import { materializeSlide, patchSlideXml } from '../../writer'
import { resizeTable } from '../tables/sizes'

/** Everything on slides, layouts and masters is stretched with the page. False when the size is the one that it has. EMU. */
export function setSlideSize(opened: OpenedDeck, width: number, height: number): boolean {
  const { deck, archive } = opened
  const [cx, cy] = [Math.round(width), Math.round(height)]
  const presentation = archive.readText(PRESENTATION_PATH) ?? ''
  if ((cx === deck.size.cx && cy === deck.size.cy) || !hasTag(presentation, 'p:sldSz')) return false
  const scale = { x: cx / deck.size.cx, y: cy / deck.size.cy }
  archive.writeText(
    PRESENTATION_PATH,
    editFirst(presentation, 'p:sldSz', size => setAttrs(size, { cx, cy })),
  )
  deck.size = { cx, cy }
  for (const slide of deck.slides) stretch(opened, slide, scale)
  for (const { partPath } of listMasterParts(archive)) {
    const part = parseSlideFromArchive(archive, partPath)
    if (!part) continue
    stretch(opened, part, scale)
    archive.writeText(partPath, patchSlideXml(part))
  }
  deck.slides.forEach((_, index) => materializeSlide(opened, index))
  return true
}

function stretch(opened: OpenedDeck, slide: Slide, { x, y }: { x: number; y: number }): void {
  for (const { id, transform } of slide.elements) {
    const { offset: old } = transform
    if (old.cx === 0 && old.cy === 0) continue
    const offset = { x: Math.round(old.x * x), y: Math.round(old.y * y), cx: Math.round(old.cx * x), cy: Math.round(old.cy * y) }
    const el = slide.elements.find(element => element.id === id)!
    // A table is as large as its columns and rows, whatever its frame says.
    const size = el.type === 'table' ? resizeTable(opened, { slide, el }, offset) : undefined
    const placed = slide.elements.find(element => element.id === id)!
    placed.transform = { ...transform, offset: { ...offset, ...size } }
    placed.dirtyTransform = true
  }
}
