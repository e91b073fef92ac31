// The slides of a deck as its pages were given them. What nobody changed is not laid out again.

import { forReading } from '../../../common'
import type { TextMetrics } from '../../fonts/text-metrics'
import { naturalSize } from '../../office-graphics/pictures'
import { parseSlideFromArchive } from '../../pptx'
import { LAYOUTS_FOLDER, MASTERS_FOLDER, type OpenedDeck, type Slide, type SlideElement } from '../../pptx/model'
import { patchedElementXml, slideDurableId } from '../../pptx/writer'
import { buildRenderSlide } from '../render'
import type { RenderNode, RenderSlide } from '../render/channels'
import type { SentSlide } from '../../hosts/slides/channels'
import type { Touched } from './deck-history'
import { todayForUser } from './today'
import { ifBearable, tooLargeSlide } from './too-large'

interface Drawing {
  version: number
  widthPx: number
  slide: RenderSlide
  /** By id, as they were drawn. */
  elements: ReadonlyMap<string, DrawnElement>
}

interface DrawnNode {
  json: string
  /** The first version of the slide in which it looks so. */
  since: number
}

interface DrawnElement {
  /** Records give way to new ones, or are brought up to date in place: then their XML differs. */
  element: SlideElement
  xml: string
}

interface DrawingOptions {
  /** The address of a part that the slide of that path shows. */
  addressOf: (path: string, slidePath: string) => string | undefined
  /** The first one. */
  version: number
  tooLarge: readonly string[]
}

/** Longer texts take the main process too long: bytes pass through it. */
const LONG_LETTERS = 1_000_000
/** A page needs some seconds to paint so much. Slides of real presentations have a hundredth of it. */
const MOST_LETTERS = 20_000_000
/** Metafiles and the like, which do not count. */
const DATA = /"data:[^"]*"/g

export class DeckDrawings {
  readonly #drawings = new Map<string, Drawing>()
  /** Versions of single slides; all others have that of the last change to the whole deck. */
  readonly #versions = new Map<string, number>()
  /** Pictures that are not tried again until they have changed themselves. */
  readonly #tooLarge: Set<string>
  /** What was drawn of single elements, which later drawings take over as long as they look the same. */
  readonly #drawn = new WeakMap<RenderNode, DrawnNode>()
  #deckVersion: number
  #lastVersion: number

  constructor(
    private readonly opened: OpenedDeck,
    private readonly options: DrawingOptions,
  ) {
    this.#tooLarge = new Set(options.tooLarge)
    this.#deckVersion = this.#lastVersion = options.version
  }

  touch(slides: Touched): void {
    const version = ++this.#lastVersion
    if (slides !== 'all') {
      for (const id of slides) {
        this.#versions.set(id, version)
        this.#tooLarge.delete(id)
      }
      return
    }
    this.#deckVersion = version
    this.#versions.clear()
    this.#drawings.clear()
  }

  versionOf(id: string): number {
    return this.#versions.get(id) ?? this.#deckVersion
  }

  /** A slide by its id, or a layout or master by its path. Nothing when there is none. `known`: the version that the page has. */
  draw(id: string, widthPx: number, metrics: TextMetrics, known = 0): SentSlide | undefined {
    const version = this.versionOf(id)
    let drawing = this.#drawings.get(id)
    if (drawing?.version !== version || drawing.widthPx !== widthPx) {
      drawing = this.#drawAnew(id, widthPx, metrics, drawing)
      if (!drawing) return undefined
      this.#drawings.set(id, drawing)
    }
    const json = this.#jsonOf(drawing, known)
    return { id, version, drawing: json.length > LONG_LETTERS ? new TextEncoder().encode(json) : json }
  }

  #jsonOf({ slide: { nodes, ...slide }, version }: Pick<Drawing, 'slide' | 'version'>, known = 0): string {
    const isTold = known < version && new Set(nodes.map(({ id }) => id)).size === nodes.length
    const written = nodes.map(node => {
      let drawn = this.#drawn.get(node)
      if (!drawn) this.#drawn.set(node, (drawn = { json: JSON.stringify(node), since: version }))
      return isTold && drawn.since <= known ? JSON.stringify(node.id) : drawn.json
    })
    return `${JSON.stringify(slide).slice(0, -1)},"nodes":[${written.join(',')}]}`
  }

  #drawAnew(id: string, widthPx: number, metrics: TextMetrics, old: Drawing | undefined): Drawing | undefined {
    const { deck, archive } = this.opened
    const version = this.versionOf(id)
    const index = deck.slides.findIndex(slide => slideDurableId(slide) === id)
    const source = deck.slides[index] ?? (isShownPart(id) ? parseSlideFromArchive(archive, id) : undefined)
    if (!source) return undefined
    if (!this.#tooLarge.has(id)) {
      const elements = drawnElements(source)
      const options = {
        fitWidthPx: widthPx,
        media: Object.assign((path: string) => this.options.addressOf(path, source.path), {
          sizeOf: (path: string) => naturalSize(forReading(archive.readBytes(path)!)),
        }),
        today: todayForUser(),
        // Layouts may remember the number of any slide.
        slideNo: index >= 0 ? index + 1 : '‹#›',
        ...(old?.widthPx === widthPx && { previous: { slide: old.slide, changed: changedSince(old, elements) } }),
      }
      const slide = ifBearable(metrics, counted => buildRenderSlide(source, deck.size, { ...options, metrics: counted }))
      const json = slide ? this.#jsonOf({ slide, version }) : ''
      const isSmall = json.length <= MOST_LETTERS || json.replaceAll(DATA, '').length <= MOST_LETTERS
      if (slide && isSmall) return { version, widthPx, slide, elements }
      this.#tooLarge.add(id)
    }
    const slide = tooLargeSlide(deck.size, widthPx, metrics)
    return { version, widthPx, slide, elements: new Map() }
  }
}

function isShownPart(path: string): boolean {
  return [LAYOUTS_FOLDER, MASTERS_FOLDER].some(folder => path.startsWith(folder)) && path.endsWith('.xml')
}

function drawnElements({ elements }: Slide): Map<string, DrawnElement> {
  return new Map(elements.map(element => [element.id, { element, xml: patchedElementXml(element) }]))
}

function changedSince({ elements: old }: Drawing, elements: ReadonlyMap<string, DrawnElement>): Set<string> {
  const isSame = (id: string, { element, xml }: DrawnElement): boolean => {
    const before = old.get(id)
    return before?.xml === xml && isCopy(before.element, element)
  }
  return new Set([...elements].flatMap(([id, drawn]) => (isSame(id, drawn) ? [] : id)))
}

/** Undoing brings copies of the records back, which share what they hold. */
function isCopy(one: SlideElement, other: SlideElement): boolean {
  const fields = Object.entries(other)
  return (
    one === other ||
    (fields.length === Object.keys(one).length && fields.every(([name, value]) => one[name as keyof SlideElement] === value))
  )
}
