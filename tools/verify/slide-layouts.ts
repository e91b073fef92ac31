// Slides of real presentations on each other layout that their deck has: another program shows the texts where this one does, and whole.
// DECKS in the environment chooses some.

import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import type { EditOp, ShownSlide } from '../../main/hosts/slides/channels'
import type { RenderNode } from '../../main/slides/render/channels'
import { shownSlide } from '../../main/hosts/slides/channels'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import type { SlidesDesk, SlidesTab } from '../../test/fakes/slides-desk'
import { drawnPlaces, markedWord, misplaced, printedPlaces } from '../readers/marked-words'
import type { Office } from '../readers/office'
import { printedWords } from '../readers/printed-words'
import { atSlidesDesk } from '../readers/slides-desk'

const DECKS = new RegExp(process.env.DECKS ?? '')
/** Also one whose embedded documents the other program cannot keep. */
const FILES = /^(?!broken|encrypted|no-slides|audio|video|.*embedded_two).*\.pp[ts][xm]$/
/** Where the two programs differ, and why. */
const EXPLAINED: Readonly<Record<string, string>> = {
  'docling__powerpoint_issue_2663.pptx': 'a font that nobody here has, so that its title breaks elsewhere',
  'placeholders-inherit.pptx': 'a text in an arrow, which the other program writes as if that were a rectangle',
  'shapes-rotation.pptx': 'layouts whose places have no numbers: the other program takes the last one, we take the first',
}
/** Those with the most texts in places of their layout. */
const SLIDES_A_DECK = 3
const WIDTH_PX = 1280
/** The other program begins their text at the other side. */
const IN_COLUMNS = /^vert/

export async function verify(office: Office): Promise<string[]> {
  const problems: string[] = []
  await atSlidesDesk(async (desk, page) => {
    for (const folder of ['pptx', 'public/pptx']) {
      for (const name of corpusFiles(folder, FILES)) {
        if (!DECKS.test(name) || EXPLAINED[name] !== undefined) continue
        const found = await differences(desk, folder, name, office, page).catch(error => [String(error)])
        problems.push(...found.map(problem => `${name}, ${problem}`))
      }
    }
  })
  return problems
}

async function differences(desk: SlidesDesk, folder: string, name: string, office: Office, page: Page): Promise<string[]> {
  const path = desk.file(name, readCorpusFile(folder, name))
  const tab = await desk.openTab(path)
  const changed = await changeLayouts(tab)
  if (changed.length === 0) return []
  const saved = await tab.ask('save')
  if (!saved.ok) return [`it is not saved: ${saved.error}`]
  const printed = printedWords((await office.print(readFileSync(path), 'pptx')).pdf)
  const found: string[] = []
  for (const [at, [id, what]] of changed.entries()) {
    const { slide } = await slideOf(tab, id)
    const drawn = await drawnPlaces(page, slide)
    const print = printed[at]
    const beyond = print?.words.filter(({ top, bottom }) => (top + bottom) / 2 > print.height).map(({ text }) => text) ?? []
    const lost = Array.from(drawn).flatMap(([word, { y }]) => (y > slide.heightPx / slide.widthPx ? `has "${word}" below the slide` : []))
    const problems = [...misplaced(drawn, print && printedPlaces(print)), ...lost]
    if (beyond.length > 0) problems.push(`"${beyond[0]}" is printed below the slide`)
    found.push(...problems.map(problem => `${what}: ${problem}`))
  }
  return found
}

/** The slides that were there go. Answers of each new one what it is, in their order. */
async function changeLayouts(tab: SlidesTab): Promise<[id: string, what: string][]> {
  const { slides } = (await tab.ask('openDeck'))!
  const layouts = (await tab.ask('readLayouts')).filter(({ path, layoutType }) => path.startsWith('ppt/') && !IN_COLUMNS.test(layoutType))
  const seen = slides.filter(({ isHidden }) => !isHidden)
  const drawn = await Promise.all(seen.map(async ({ id }) => ({ id, texts: (await slideOf(tab, id)).slide.nodes.filter(isPlacedText) })))
  const chosen = drawn
    .filter(({ texts }) => texts.length > 0)
    .toSorted((a, b) => b.texts.length - a.texts.length)
    .slice(0, SLIDES_A_DECK)
  let words = 0
  const changed = new Map<string, string>()
  for (const { id } of chosen) {
    for (const layout of layouts) {
      await tab.edit({ op: 'duplicateSlide', target: { slide: id } })
      const now = (await tab.ask('openDeck'))!.slides
      const copy = now[now.findIndex(one => one.id === id) + 1]!.id
      const { slide } = await slideOf(tab, copy)
      const marks = slide.nodes.filter(isPlacedText).map(node => marking(tab, copy, node.durableId ?? node.sourceId, markedWord(++words)))
      await tab.edit(...(await Promise.all(marks)).flat(), { op: 'setSlideLayout', target: { slide: copy }, layoutPath: layout.path })
      changed.set(copy, `slide ${slides.findIndex(one => one.id === id) + 1} as "${layout.name}"`)
    }
  }
  if (changed.size === 0) return []
  await tab.edit(...slides.map(({ id }): EditOp => ({ op: 'deleteSlide', target: { slide: id } })))
  return (await tab.ask('openDeck'))!.slides.map(({ id }) => [id, changed.get(id)!])
}

async function marking(tab: SlidesTab, slide: string, el: string, word: string): Promise<EditOp[]> {
  const old = await tab.ask('readText', { slide, el })
  if (!old) return []
  const paragraphs = old.map(({ runs }, srcPara) => ({ srcPara, runs: runs.map(({ text }, srcRun) => ({ text, srcRun })) }))
  paragraphs[0]!.runs.unshift({ text: `${word} `, srcRun: 0 })
  return [{ op: 'setText', target: { slide, el }, paragraphs }]
}

async function slideOf(tab: SlidesTab, id: string): Promise<ShownSlide> {
  const [sent] = await tab.ask('readSlides', [id], WIDTH_PX)
  return shownSlide(sent!)
}

function isPlacedText(node: RenderNode): boolean {
  if (node.decoration || (node.type !== 'shape' && node.type !== 'text')) return false
  const hasWords = node.text?.lines.some(({ runs }) => runs.some(({ text, isBullet }) => !isBullet && text.trim() !== '')) ?? false
  return hasWords && node.placeholder !== undefined && !/^(?:ftr|dt|sldNum)$/.test(node.placeholder)
}
