// The slides of a deck as its pages were given them. What nobody changed is not laid out again.

import type { TextMetrics } from '../../../fonts/text-metrics'
import { parseSlideFromArchive } from '../../../pptx'
import { LAYOUTS_FOLDER, MASTERS_FOLDER, type OpenedDeck, type Slide, type SlideElement } from '../../../pptx/model'
import { patchedElementXml, slideDurableId } from '../../../pptx/writer'
import { buildRenderSlide } from '../../render'
import type { RenderSlide } from '../../render/channels'
import type { ShownSlide } from '../channels'
import type { Touched } from './deck-history'
import { todayForUser } from './today'

interface Drawing extends ShownSlide {
  widthPx: number
  /** By id, as they were drawn. */
  elements: ReadonlyMap<string, DrawnElement>
}

interface DrawnElement {
  /** Records give way to new ones, or are brought up to date in place: then their XML differs. */
  element: SlideElement
  xml: string
}

export class DeckDrawings {
  readonly #drawings = new Map<string, Drawing>()
  /** Versions of single slides; all others have that of the last change to the whole deck. */
  readonly #versions = new Map<string, number>()
  #deckVersion = 1
  #lastVersion = 1

  constructor(
    private readonly opened: OpenedDeck,
    /** The address of a part that the slide of that path shows. */
    private readonly addressOf: (path: string, slidePath: string) => string | undefined,
  ) {}

  touch(slides: Touched): void {
    const version = ++this.#lastVersion
    if (slides !== 'all') {
      for (const id of slides) this.#versions.set(id, version)
      return
    }
    this.#deckVersion = version
    this.#versions.clear()
    this.#drawings.clear()
  }

  versionOf(id: string): number {
    return this.#versions.get(id) ?? this.#deckVersion
  }

  /** A slide by its id, or a layout or master by its path. Nothing when there is none. */
  draw(id: string, widthPx: number, metrics: TextMetrics): ShownSlide | undefined {
    const { deck, archive } = this.opened
    const version = this.versionOf(id)
    const old = this.#drawings.get(id)
    if (old?.version === version && old.widthPx === widthPx) return shownOf(old)
    const index = deck.slides.findIndex(slide => slideDurableId(slide) === id)
    const source = deck.slides[index] ?? (isShownPart(id) ? parseSlideFromArchive(archive, id) : undefined)
    if (!source) return undefined
    const elements = drawnElements(source)
    const slide = buildRenderSlide(source, deck.size, {
      fitWidthPx: widthPx,
      metrics,
      media: path => this.addressOf(path, source.path),
      today: todayForUser(),
      ...(index >= 0 && { slideNo: index + 1 }),
      ...(old?.widthPx === widthPx && { previous: { slide: old.slide, changed: changedSince(old, elements) } }),
    })
    const drawing = { id, version, slide, widthPx, elements }
    this.#drawings.set(id, drawing)
    return shownOf(drawing)
  }
}

function isShownPart(path: string): boolean {
  return [LAYOUTS_FOLDER, MASTERS_FOLDER].some(folder => path.startsWith(folder)) && path.endsWith('.xml')
}

function shownOf({ id, version, slide }: { id: string; version: number; slide: RenderSlide }): ShownSlide {
  return { id, version, slide }
}

function drawnElements({ elements }: Slide): Map<string, DrawnElement> {
  return new Map(elements.map(element => [element.id, { element, xml: patchedElementXml(element) }]))
}

function changedSince({ elements: old }: Drawing, elements: ReadonlyMap<string, DrawnElement>): Set<string> {
  const isSame = (id: string, { element, xml }: DrawnElement): boolean => old.get(id)?.element === element && old.get(id)!.xml === xml
  return new Set([...elements].flatMap(([id, drawn]) => (isSame(id, drawn) ? [] : id)))
}
