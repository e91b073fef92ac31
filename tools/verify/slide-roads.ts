// A random road through each deck: a hundred things that a user does, saved after every ten. Another program opens each saved deck, and
// shows all texts that this one shows, where it shows them. SEED, DECKS and STEPS in the environment choose others.

import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { shownSlide, type EditOp, type ShownSlide, type SlideBundle } from '../../main/hosts/slides/channels'
import type { RenderNode } from '../../main/slides/render/channels'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import type { SlidesDesk, SlidesTab } from '../../test/fakes/slides-desk'
import type { Office } from '../readers/office'
import { drawnPlaces, markedWord, misplaced, printedPlaces } from '../readers/marked-words'
import { printedWords } from '../readers/printed-words'
import { atSlidesDesk } from '../readers/slides-desk'
import { Random } from '../readers/random'
import { randomGesture } from '../readers/user-gestures'

const SEED = Number(process.env.SEED ?? 1)
const STEPS = Number(process.env.STEPS ?? 100)
const DECKS = new RegExp(process.env.DECKS ?? '')
const STEPS_A_SAVE = 10
/** Recordings, passwords, nothing that is shown, or so many pictures that the other program takes minutes. */
const FILES = /^(?!broken|encrypted|no-slides|audio|video|animations).*\.pp[ts][xm]$/
/** Where the two programs differ, and why. */
const EXPLAINED: Readonly<Record<string, string>> = {
  'japanese-text.pptx': 'a text whose margins are larger than its box, which no program has room for',
  'right-to-left-hebrew.pptx': 'the other program knows no tables from right to left',
  'table-merged-cells.pptx': 'the other program does not break turned texts of cells, so that their rows become too high',
}
/** Their slides have three sizes. */
const COPIED = ['layouts.pptx', 'web-made-deck.pptx', 'table-styles.pptx']
const EMU_PER_PX = 9525
const RIGHT_TO_LEFT = /[\u0590-\u08FF]/
const PICTURE = /<office:binary-data>[^<]*/g

export async function verify(office: Office): Promise<string[]> {
  const problems: string[] = []
  await atSlidesDesk(async (desk, page) => {
    const copied = (await Promise.all(COPIED.map(name => copiedSlides(desk, name)))).flat()
    for (const [index, name] of corpusFiles('pptx', FILES).entries()) {
      if (!DECKS.test(name) || EXPLAINED[name] !== undefined) continue
      const found = walk(desk, name, copied, new Random(SEED + index), office, page)
      problems.push(...(await found.catch(error => [`${name}: ${String(error)}`])))
    }
  })
  return problems
}

async function copiedSlides(desk: SlidesDesk, name: string): Promise<SlideBundle[]> {
  const tab = await desk.openTab(desk.file(`copied-${name}`, readCorpusFile('pptx', name)))
  const { slides } = (await tab.ask('openDeck'))!
  return tab.ask(
    'copySlides',
    slides.slice(0, 6).map(({ id }) => id),
  )
}

async function walk(
  desk: SlidesDesk,
  name: string,
  copied: readonly SlideBundle[],
  random: Random,
  office: Office,
  page: Page,
): Promise<string[]> {
  const path = desk.file(name, readCorpusFile('pptx', name))
  const tab = await desk.openTab(path)
  await tab.ask('openDeck')
  const layouts = await tab.ask('readLayouts')
  let words = 0
  const done: string[] = []
  for (let step = 1; step <= STEPS; step++) {
    const deck = (await tab.ask('openDeck'))!
    const shown = await slideOf(tab, random.pick(deck.slides).id, deck.size.cx)
    if (random.below(10) === 0) {
      await tab.ask(random.pick(['undo', 'undo', 'redo']))
      done.push('undo')
    } else {
      const newWord = (): string => markedWord(++words)
      let ops: EditOp[] = []
      while (ops.length === 0) ops = randomGesture({ random, deck, shown, layouts, copied, newWord })
      // Whether a chart of another program may become simpler.
      desk.runtime.answers.message = [0]
      const { applied } = await tab.ask('edit', { ops })
      if (applied) done.push(...ops.map(({ op }) => op))
    }
    if (step % STEPS_A_SAVE > 0) continue
    const saved = await tab.ask('save')
    const found = saved.ok ? await differences(tab, readFileSync(path), office, page) : [`is not saved: ${saved.error}`]
    if (found.length > 0)
      return found.slice(0, 5).map(problem => `${name}, after ${step} steps (${done.slice(-STEPS_A_SAVE).join(', ')}): ${problem}`)
  }
  return []
}

/**
 * Places are compared of what has one of its own. Where a layout has none for a text, the other program takes that of whatever bears its
 * number on the master, and `pptx-layouts` compares those that layouts have.
 */
async function differences(tab: SlidesTab, bytes: Uint8Array, office: Office, page: Page): Promise<string[]> {
  const { size, slides } = (await tab.ask('openDeck'))!
  // The other program prints no empty document.
  if (slides.every(({ isHidden }) => isHidden)) return []
  const { pdf, content } = await office.print(bytes, 'pptx')
  const texts = content
    .replaceAll(PICTURE, '')
    .split('<draw:page ')
    .slice(1)
    .map(text => lettersOf(text.replaceAll(/<[^>]*>/g, '')))
  if (texts.length !== slides.length) return [`${texts.length} slides instead of ${slides.length}`]
  const printed = printedWords(pdf).map(printedPlaces)
  const found: string[] = []
  for (const [index, { id, isHidden }] of slides.entries()) {
    const { slide } = await slideOf(tab, id, size.cx)
    const own = slide.nodes.filter(node => !node.decoration && !isFurniture(node)).flatMap(paragraphsIn)
    const lost = own.filter(text => !RIGHT_TO_LEFT.test(text) && !texts[index]!.includes(lettersOf(text)))
    const problems = lost.map(text => `lacks "${text.slice(0, 60)}"`)
    if (!isHidden) {
      const placed = { ...slide, nodes: slide.nodes.filter(node => !('placeholder' in node && node.placeholder)) }
      problems.push(...misplaced(await drawnPlaces(page, placed), printed.shift()))
    }
    found.push(...problems.map(problem => `slide ${index + 1}: ${problem}`))
  }
  return found
}

/** One pixel for 9525 EMU. */
async function slideOf(tab: SlidesTab, id: string, width: number): Promise<ShownSlide> {
  const [sent] = await tab.ask('readSlides', [id], width / EMU_PER_PX)
  return shownSlide(sent!)
}

/** What stands at the lower edge of all slides is held apart from them by the other program. */
function isFurniture(node: RenderNode): boolean {
  return 'placeholder' in node && /^(?:ftr|dt|sldNum)$/.test(node.placeholder ?? '')
}

/** All that is written in the element, without the signs of lists. */
function paragraphsIn(node: RenderNode): string[] {
  if (node.type === 'group') return node.children.flatMap(paragraphsIn)
  const layouts = node.type === 'table' ? node.cells.map(({ text }) => text) : 'text' in node ? [node.text] : []
  return layouts.flatMap(layout => {
    const paragraphs: string[] = []
    for (const { runs, paraStart } of layout?.lines ?? []) {
      const text = runs.map(run => (run.isBullet || run.isNumber ? '' : run.text)).join('')
      if (paraStart || paragraphs.length === 0) paragraphs.push(text)
      else paragraphs[paragraphs.length - 1] += text
    }
    // Dates and numbers of slides are written in the way of each program.
    return paragraphs.filter(text => /\p{L}/u.test(text))
  })
}

function lettersOf(text: string): string {
  return text
    .replaceAll(/&\w+;/g, '')
    .replaceAll(/[^\p{L}\p{N}]/gu, '')
    .toLowerCase()
}
