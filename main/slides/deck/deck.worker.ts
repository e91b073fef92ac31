// A presentation in a thread of its own: whatever it takes to read, lay out, change or write it, the rest of the program goes on.

import { workerData } from 'node:worker_threads'
import { answerWorkerCalls, ownerCaller } from '../../files'
import { SlideFonts, familiesOf, type SlideFontsOptions } from '../../fonts'
import type { TextToMeasure } from '../../fonts/page-measuring'
import { SystemFonts, type SystemFontsOptions } from '../../fonts/system'
import type { OpenedDeck } from '../../pptx/model'
import { listEmbeddedFonts } from '../../pptx/reader'
import type { SlideBundle } from '../../pptx/writer'
import type { EditRequest, GeneratedPage, TextTarget } from '../../hosts/slides/channels'
import { copyElements, copySlides, deckOfCopy } from './copies'
import { Deck, type DeckChange, type DeckContent, type KeptDeck } from './deck'
import { makeFile } from './deck-file'
import { firstWords, readChart, readDeckDetails, readLayouts, readLink, readNotes, readSlideDetails, readText } from './details'
import { editDeck, listOperations, losesChartDetails } from './edit-deck'
import { addGeneratedPage } from './generated-pages'
import { mediaAddress, readMedia } from './media'
import { newDeck } from './new-deck'
import { slidePages, type PagesHost, type PagesOptions, type SlidePages } from './slide-pages'

/**
 * Handed over as the thread's `workerData`, which is cloned on the way. That keeps plain data but
 * not the methods of class instances, so `installed` comes as options here and the `SystemFonts`
 * is made inside the thread.
 */
export interface DeckStart {
  fonts: Omit<SlideFontsOptions, 'installed'> & { installed: SystemFontsOptions }
  /** The deck of a thread that has ended; a first one is given its deck by `open`. */
  deck?: KeptDeck
}

/** What the thread asks of the deck's host. */
export interface DeckOwner {
  changed: (change: DeckChange) => void
  /** Widths by key, as a page measures them. */
  measureTexts: (texts: readonly TextToMeasure[]) => Promise<Readonly<Record<string, unknown>>>
  drawMetafiles: PagesHost['drawMetafiles']
  /** Tells how far the task with that number is. */
  drewSlides: (task: number, done: number, total: number) => void
}

const start = workerData as DeckStart
const owner = ownerCaller<DeckOwner>()
const fonts = new SlideFonts({ ...start.fonts, installed: new SystemFonts(start.fonts.installed) })
/**
 * The answer is not waited for, so an edit never stands still until the host has dealt with the
 * news of it.
 */
const tell = (change: DeckChange): void => void owner('changed', change)

/**
 * `openDeck` runs at once up to its first await and already uses `fonts` and `tell`, so this must
 * stay below them. A promise is kept instead of the deck, so that jobs arriving while the file is
 * still being read simply wait for it.
 */
let deck: Promise<Deck> | undefined = start.deck && openDeck(start.deck)
// The deck's pages have the drawings of the thread before.
void deck?.then(goesOn => goesOn.redraw())

async function openDeck(kept: KeptDeck): Promise<Deck> {
  // Reading the file and readying the fonts do not need each other and run side by side. The
  // embedded fonts need the archive, so they come after. If they fail, there is a warning and the
  // deck opens without them; if the reading fails, the opening fails.
  const [opened] = await Promise.all([Deck.open(kept, tell), fonts.ready()])
  await fonts.registerEmbeddedFonts(listEmbeddedFonts(opened.opened.archive)).catch(error => {
    console.warn('[slides] the fonts of a presentation could not be used:', error)
  })
  return opened
}

/**
 * Needs a deck, from `DeckStart` or from an earlier `open`; without one the call is rejected.
 */
async function opened(): Promise<OpenedDeck> {
  return (await deck!).opened
}

/** Some scripts are laid out by an estimate until a page has measured them. */
async function measureTexts(drawn: Deck): Promise<void> {
  // Redraws only if the measuring made a difference. `redraw` tells the host of a change, and a
  // host that answers with another `draw` comes back here, so redrawing regardless could go round
  // without end.
  if (await fonts.refineComplexWidths(texts => owner('measureTexts', texts))) drawn.redraw()
}

/**
 * Progress is told under the number of the task; pages that are made without one report as task 0.
 */
const pagesHost = (task = 0): PagesHost => ({
  drewSlides: (done, total) => owner('drewSlides', task, done, total),
  drawMetafiles: files => owner('drawMetafiles', files),
})

/**
 * The host calls these by their names, and `DeckJobs` is derived from them, so renaming one or
 * changing its parameters changes what the host has to send.
 */
const jobs = {
  prepare: () => fonts.ready(),
  newDeck,
  async open(kept: KeptDeck): Promise<DeckContent> {
    // Set before anything is awaited, so that calls coming in during the opening wait for this
    // deck and not for the one before.
    deck = openDeck(kept)
    return (await deck).describe()
  },
  async draw(id: string, widthPx: number, known?: number) {
    const drawn = (await deck!).draw(id, widthPx, fonts.getFontMetrics(), known)
    // Not awaited: the drawing goes out at once with estimated widths, and a redraw follows if the
    // measured ones differ.
    void measureTexts(await deck!)
    return drawn
  },

  listOperations,
  losesChartDetails: async (request: EditRequest) => losesChartDetails(await opened(), request.ops),
  edit: async (request: EditRequest) => editDeck(await deck!, request, fonts.getFontMetrics()),
  addGeneratedPage: async (page: GeneratedPage) => addGeneratedPage(await deck!, fonts.getFontMetrics(), page),
  undo: async (step?: string) => (await deck!).undo(step),
  redo: async () => (await deck!).redo(),
  undoStep: async (step: string) => (await deck!).undoStep(step),

  readText: async (target: TextTarget) => readText(await opened(), target),
  async readTexts(targets: readonly TextTarget[]) {
    // Fetched once for all targets: nothing is awaited between the reads, so no edit can fall
    // between two of them.
    const deck = await opened()
    return targets.map(target => readText(deck, target))
  },
  readNotes: async (slideIds: readonly string[]) => readNotes(await opened(), slideIds),
  firstWords: async () => firstWords(await opened()),
  readLayouts: async () => readLayouts(await opened()),
  readSlideDetails: async (slideId: string) => readSlideDetails(await opened(), slideId),
  readDeckDetails: async () => readDeckDetails(await opened()),
  readLink: async (slideId: string, elementId: string) => readLink(await opened(), slideId, elementId),
  readChart: async (slideId: string, elementId: string) => readChart(await opened(), slideId, elementId),
  mediaAddress: async (slideId: string, elementId: string) => mediaAddress(await deck!, slideId, elementId),
  readMedia: async (path: string, slidePath: string) => readMedia((await opened()).archive, path, slidePath),
  copyElements: async (slideId: string, names: readonly string[]) => copyElements(await opened(), slideId, names),
  copySlides: async (slideIds: readonly string[]) => copySlides(await opened(), slideIds),

  listPrivateFonts: () => fonts.listPrivateFontFaces(),
  readPrivateFont: (id: string) => fonts.getPrivateFontData(id) ?? null,
  usedFonts: async () => [...familiesOf(await opened())],
  async useNewFonts(): Promise<void> {
    // The old metrics must go first, or the slides would be drawn again with the widths they had.
    fonts.resetFontMetrics()
    ;(await deck!).redraw()
  },

  makeFile: async () => makeFile(await deck!),
  slidePages: async (options: PagesOptions, task: number) => slidePages(await opened(), options, fonts, pagesHost(task)),
  // The copied slides are opened as a deck of their own, so this works without an open deck and
  // leaves an open one as it is. Null if no deck can be made of the bundle.
  async copiedSlidePages(bundle: SlideBundle): Promise<SlidePages | null> {
    const copy = await deckOfCopy(bundle)
    return copy && slidePages(copy, { layout: 'full' }, fonts, pagesHost())
  },
}

export type DeckJobs = typeof jobs

answerWorkerCalls(jobs)
