// Where a show is, and what its keys do. Whoever presents moves it on; the windows of presenter and audience follow it.

import type { SlideDetails } from '../../../main/hosts/slides/channels'
import type { Texts } from '../../../page/strings'
import { Store, openLink } from '../../editor'
import type { Point } from '../deck/places'
import type { DeckEditor } from '../deck/deck-editor'
import type { ShownStroke } from '../ink/strokes'
import type { SlidesKey } from '../strings'
import { stepsOf, type SlideScript } from '../shown/steps'

export interface ShowState {
  /** Missing before the first slide has come, and at the end. */
  slideId: string | undefined
  isOver: boolean
  /** Clicks since the slide has come. */
  step: number
  isBlack: boolean
  /** What was drawn, on all slides. */
  strokes: readonly ShownStroke[]
  /** The element of the slide whose film or sound runs. */
  playing?: string
}

export type ShowTool = 'pen' | 'eraser' | 'pointer'

/** What the presenter does with the mouse. It changes with every move, so it is told apart. */
export interface Hand {
  tool?: ShowTool
  at?: Point
  stroke?: ShownStroke
}

/** From the presenter to the audience's window. */
export interface Told {
  state?: ShowState
  hand?: Hand
}

/** And back: a key, or what is played there by now. */
export interface ToldByAudience {
  key?: string
  played?: string | null
}

const NEXT = ['ArrowRight', 'ArrowDown', 'PageDown', ' ', 'n', 'Enter']
const BACK = ['ArrowLeft', 'ArrowUp', 'PageUp', 'Backspace']
const TOOLS: Partial<Record<string, ShowTool>> = { p: 'pen', e: 'eraser', l: 'pointer' }

const PLAIN: SlideScript = { steps: [[]], transition: 'none', advanceMs: null, links: [] }

export class Show {
  readonly store: Store<ShowState>
  readonly hand = new Store<Hand>({})
  readonly #scripts = new Map<string, SlideScript>()
  /** A number and Enter go to that slide. */
  #typed = ''
  /** How many slides are on their way. */
  #coming = 0
  /** Pressed meanwhile: they go on from what comes. */
  readonly #early: string[] = []

  constructor(
    readonly editor: DeckEditor,
    readonly first: string,
  ) {
    this.store = new Store<ShowState>({ slideId: undefined, isOver: false, step: 0, isBlack: false, strokes: [] })
    void this.showSlide(first)
  }

  /** Those that are not left out. */
  get slideIds(): string[] {
    return this.editor.snapshot.deck.slides.filter(({ id, isHidden }) => !isHidden || id === this.first).map(({ id }) => id)
  }

  scriptOf(slideId: string): SlideScript {
    return this.#scripts.get(slideId) ?? PLAIN
  }

  /** The keys of whoever presents are the same in every window. False when the show is to end. */
  press(key: string): boolean {
    if (this.#coming > 0 && key !== 'Escape') {
      this.#early.push(key)
      return true
    }
    if (/^\d$/.test(key)) {
      this.#typed += key
      return true
    }
    const wanted = this.editor.snapshot.deck.slides[Number(this.#typed) - 1]
    this.#typed = ''
    if (key === 'Escape') return false
    if (key === 'Enter' && wanted) void this.showSlide(wanted.id)
    else if (NEXT.includes(key)) return this.next()
    else if (BACK.includes(key)) this.back()
    else if (key === 'Home') void this.showSlide(this.slideIds[0]!)
    else if (key === 'End') void this.showSlide(this.slideIds.at(-1)!)
    else if (key.toLowerCase() === 'b' || key === '.') this.toggleBlack()
    else if (TOOLS[key.toLowerCase()]) this.take(TOOLS[key.toLowerCase()]!)
    return true
  }

  /** False when it was at its end already. */
  next(): boolean {
    const { slideId, step, isOver } = this.store.snapshot
    if (slideId === undefined) return !isOver
    if (step + 1 < this.scriptOf(slideId).steps.length)
      this.store.change({ step: step + 1, isBlack: false, ...this.#playedBy(slideId, step + 1) })
    else {
      const next = this.slideAfter(slideId)
      if (next === undefined) this.store.change({ slideId: undefined, isOver: true, isBlack: false, playing: undefined })
      else void this.showSlide(next)
    }
    return true
  }

  back(): void {
    const { slideId, step, isOver } = this.store.snapshot
    if (isOver) return void this.showSlide(this.slideIds.at(-1)!, 'end')
    if (slideId === undefined) return
    if (step > 0) return this.store.change({ step: step - 1, isBlack: false })
    const before = this.#before(slideId)
    if (before !== undefined) void this.showSlide(before, 'end')
  }

  /** To a slide, as "slide:0", or to an address, which opens outside of the program. */
  follow(link: string, t: Texts<SlidesKey>): void {
    const index = /^slide:(\d+)$/.exec(link)?.[1]
    if (index === undefined) return openLink(link, t)
    const slide = this.editor.snapshot.deck.slides[Number(index)]
    if (slide) void this.showSlide(slide.id)
  }

  toggleBlack(): void {
    this.store.change({ isBlack: !this.store.snapshot.isBlack })
  }

  play(playing: string | undefined): void {
    this.store.change({ playing })
  }

  /** Once more puts it down. */
  take(tool: ShowTool): void {
    this.hand.change({ tool: this.hand.snapshot.tool === tool ? undefined : tool, at: undefined, stroke: undefined })
  }

  async showSlide(slideId: string, at: 'start' | 'end' = 'start'): Promise<void> {
    this.#coming++
    await this.#read(slideId).finally(() => this.#coming--)
    const step = at === 'end' ? this.scriptOf(slideId).steps.length - 1 : 0
    this.store.change({
      slideId,
      isOver: false,
      step,
      isBlack: false,
      playing: undefined,
      ...(at === 'start' && this.#playedBy(slideId, 0)),
    })
    // The next slide is there when it is wanted.
    const next = this.slideAfter(slideId)
    if (next !== undefined) void this.#read(next)
    while (this.#coming === 0 && this.#early.length > 0) this.press(this.#early.shift()!)
  }

  /** Also of a slide that is left out, to which a number or a link has led. */
  slideAfter(slideId: string): string | undefined {
    const [, after] = this.#around(slideId)
    return after.find(id => this.slideIds.includes(id))
  }

  #before(slideId: string): string | undefined {
    const [before] = this.#around(slideId)
    return before.findLast(id => this.slideIds.includes(id))
  }

  #around(slideId: string): [before: string[], after: string[]] {
    const ids = this.editor.snapshot.deck.slides.map(({ id }) => id)
    const at = ids.indexOf(slideId)
    return [ids.slice(0, Math.max(at, 0)), ids.slice(at + 1)]
  }

  /** What runs goes on, unless the step begins another film or sound. */
  #playedBy(slideId: string, step: number): Pick<ShowState, 'playing'> {
    const begun = this.scriptOf(slideId).steps[step]?.find(({ plays }) => plays)
    return begun ? { playing: begun.sourceId } : {}
  }

  async #read(slideId: string): Promise<void> {
    this.editor.slides.want(slideId)
    if (this.#scripts.has(slideId)) return
    // The last change may still be on its way.
    await this.editor.queue.settle()
    const details = await this.editor.api.readSlideDetails(slideId)
    if (!details) return
    this.#scripts.set(slideId, scriptFrom(details))
  }
}

export function scriptFrom({ animations, transition, advanceMs, links }: SlideDetails): SlideScript {
  return { steps: stepsOf(animations), transition, advanceMs, links }
}
