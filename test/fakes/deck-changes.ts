// A presentation after each of the small changes that people make, as the program saves it: a word, a look, a paragraph, a place and a cell,
// each by itself. Which ones follows from the name of the file.

import { openPptx, savePptx, type OpenedDeck, type SlideElement } from '../../main/pptx'
import { runTxn, type EditOp } from '../../main/pptx/edit'
import type { ShapeElement, TableElement, TextBody, TextParagraph } from '../../main/pptx/model'
import { contentOf, readBackPptx } from '../../main/pptx/writer'
import { Random } from '../../tools/readers/random'
import { deckProblems } from './deck-problems'

export interface ChangedDeck {
  change: string
  /** Why the program does not do it, or what is wrong with the file. */
  problem?: string
  bytes: Uint8Array
  /** What a slide said before, of what it says afterwards. */
  withoutChange: (text: string) => string
}

const NEW_WORD = 'Quince'
/** Other programs keep these beside the slide as long as they look as on the layout. */
const FURNITURE = /^(?:dt|ftr|sldNum)$/

interface Change<Element extends SlideElement> {
  fits: (el: SlideElement) => el is Element
  edit: (el: Element, random: Random) => { op: EditOp; oldWord?: string }
}

const CHANGES = {
  'a word': change(hasWords, ({ text }, random) => {
    const { paragraphs, oldWord } = withNewWord(text.paragraphs, random)
    return { op: { op: 'setText', paragraphs }, oldWord }
  }),
  bold: change(hasText, () => ({ op: { op: 'setFont', font: { bold: true } } })),
  'a new paragraph': change(hasText, ({ text: { paragraphs } }) => {
    const added = { srcPara: paragraphs.length - 1, runs: [{ text: NEW_WORD, srcRun: 0 }] }
    return { op: { op: 'setText', paragraphs: [...asPagesSend(paragraphs), added] }, oldWord: '' }
  }),
  'another place': change(isPlaced, ({ transform: { offset, rot } }) => {
    return { op: { op: 'setTransform', box: { ...offset, x: offset.x + 90_000, y: offset.y + 90_000 }, rotDeg: rot / 60_000 } }
  }),
  'a cell': change(isTableWithWords, (table, random) => {
    const { row, col, text } = random.pick(cellsWithWords(table))
    const { paragraphs, oldWord } = withNewWord(text.paragraphs, random)
    return { op: { op: 'setTableCell', row, col, paragraphs }, oldWord }
  }),
}

/** Fails when the presentation does not open, and when what was saved does not hold what the pages show. */
export async function* changedDecks(name: string, bytes: Uint8Array): AsyncGenerator<ChangedDeck> {
  const random = new Random(
    Array.from(name).reduce((sum, letter) => (sum * 31 + letter.codePointAt(0)!) % 1_000_003, Number(process.env.SEED ?? 1)) + 1,
  )
  const known = await deckProblems(bytes)
  for (const [change, { fits, edit }] of Object.entries(CHANGES)) {
    const opened = await openPptx(bytes)
    const places = placesIn(opened).filter(({ el }) => fits(el))
    if (places.length === 0) continue
    const { slide, el, group } = random.pick(places)
    const { op, oldWord } = edit(el, random)
    const ops = [{ ...op, target: { slide, el: el.id }, ...(group && { group: group.id }) }]
    const { failures } = runTxn(opened, { ops, now: new Date(0) })
    const content = contentOf(opened)
    const saved = await savePptx(opened)
    await readBackPptx(saved, content)
    const broken = (await deckProblems(saved)).find(problem => !known.includes(problem))
    const problem = failures ? `is refused: ${failures[0]!.error}` : broken && `breaks the file: ${broken}`
    const withoutChange = (text: string): string => (oldWord === undefined ? text : text.replace(NEW_WORD, oldWord))
    yield { change, ...(problem && { problem }), bytes: saved, withoutChange }
  }
}

function change<Element extends SlideElement>(fits: Change<Element>['fits'], edit: Change<Element>['edit']): Change<SlideElement> {
  return { fits, edit } as unknown as Change<SlideElement>
}

function placesIn({ deck }: OpenedDeck): { slide: number; el: SlideElement; group?: SlideElement }[] {
  return deck.slides.flatMap(({ elements }, slide) =>
    elements
      .flatMap(el => [{ slide, el }, ...(el.type === 'group' ? el.children.map(child => ({ slide, el: child, group: el })) : [])])
      .filter(({ el }) => !('placeholder' in el && FURNITURE.test(el.placeholder ?? ''))),
  )
}

type Written = ShapeElement & { text: TextBody }

function hasText(el: SlideElement): el is Written {
  return (el.type === 'text' || el.type === 'shape') && !el.standsIn && el.text !== undefined && el.text.paragraphs.length > 0
}

function hasWords(el: SlideElement): el is Written {
  return hasText(el) && wordsOf(el.text.paragraphs).length > 0
}

function isPlaced(el: SlideElement): el is SlideElement {
  return el.transform.offset.cx > 0
}

function isTableWithWords(el: SlideElement): el is TableElement {
  return el.type === 'table' && cellsWithWords(el).length > 0
}

function cellsWithWords({ rows }: TableElement): { row: number; col: number; text: TextBody }[] {
  return rows.flatMap((cells, row) =>
    cells.flatMap(({ merged, text }, col) => (merged || !text || wordsOf(text.paragraphs).length === 0 ? [] : { row, col, text })),
  )
}

function wordsOf(paragraphs: readonly TextParagraph[]): { para: number; run: number; word: string }[] {
  return paragraphs.flatMap(({ runs }, para) =>
    runs.flatMap(({ text, field }, run) => (field ? [] : Array.from(text.matchAll(/\p{L}{2,}/gu), ([word]) => ({ para, run, word })))),
  )
}

function withNewWord(paragraphs: readonly TextParagraph[], random: Random): { paragraphs: object[]; oldWord: string } {
  const { para, run, word } = random.pick(wordsOf(paragraphs))
  const sent = asPagesSend(paragraphs)
  const changed = sent[para]!.runs[run]!
  changed.text = changed.text.replace(word, NEW_WORD)
  return { paragraphs: sent, oldWord: word }
}

function asPagesSend(paragraphs: readonly TextParagraph[]): { srcPara: number; runs: { text: string; srcRun: number }[] }[] {
  return paragraphs.map(({ runs }, srcPara) => ({ srcPara, runs: runs.map(({ text }, srcRun) => ({ text, srcRun })) }))
}
