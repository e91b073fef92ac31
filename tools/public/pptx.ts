// Presentations: a word, a look, a paragraph, a place and a cell are changed, each by itself. Which ones follows from the name of the file.

import { openPptx, savePptx, type OpenedDeck, type SlideElement } from '../../main/pptx'
import { runTxn, type EditOp } from '../../main/pptx/edit'
import type { ShapeElement, TableElement, TextBody, TextParagraph } from '../../main/pptx/model'
import { contentOf, readBackPptx } from '../../main/pptx/writer'
import { deckProblems } from '../../test/fakes/deck-problems'
import type { Office, OfficeSlide } from '../readers/office'
import { Random } from '../readers/random'
import type { PublicCheck, PublicDocument } from './public-check'

const NEW_WORD = 'Quince'
/** The other program keeps these beside the slide as long as they look as on the layout. */
const FURNITURE = /^(?:dt|ftr|sldNum)$/

interface Change<Element extends SlideElement> {
  fits: (el: SlideElement) => el is Element
  edit: (el: Element, random: Random) => { op: EditOp; /** What the new word has taken the place of. */ oldWord?: string }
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

export const check: PublicCheck = {
  folders: ['public/pptx', 'pptx'],
  async problems({ name, bytes }, office) {
    const random = new Random(
      Array.from(name).reduce((sum, letter) => (sum * 31 + letter.codePointAt(0)!) % 1_000_003, Number(process.env.SEED ?? 1)) + 1,
    )
    const before = await office.slidesOf(bytes)
    const found: string[] = []
    for (const what of Object.keys(CHANGES) as (keyof typeof CHANGES)[]) {
      const problem = await problemOf(CHANGES[what], { bytes, before }, random, office)
      if (problem !== undefined) found.push(`${what} ${problem}`)
    }
    return found
  },
  explained: {
    'pptx/broken/fuzz-central-directory-1.pptx': 'damaged on purpose',
    'pptx/broken/fuzz-central-directory-2.pptx': 'damaged on purpose',
    'pptx/broken/fuzz-not-an-archive.pptx': 'no package at all',
    'pptx/encrypted.pptx': 'has a password',
  },
}

async function problemOf(
  { fits, edit }: Change<SlideElement>,
  { bytes, before }: Pick<PublicDocument, 'bytes'> & { before: readonly OfficeSlide[] },
  random: Random,
  office: Office,
): Promise<string | undefined> {
  const opened = await openPptx(bytes)
  const places = placesIn(opened).filter(({ el }) => fits(el))
  if (places.length === 0) return undefined
  const { slide, el, group } = random.pick(places)
  const { op, oldWord } = edit(el, random)
  const ops = [{ ...op, target: { slide, el: el.id }, ...(group && { group: group.id }) }]
  const { failures } = runTxn(opened, { ops, now: new Date(0) })
  if (failures) return `is refused: ${failures[0]!.error}`
  const content = contentOf(opened)
  const saved = await savePptx(opened)
  await readBackPptx(saved, content)
  const known = await deckProblems(bytes)
  const broken = (await deckProblems(saved)).find(problem => !known.includes(problem))
  if (broken !== undefined) return `breaks the file: ${broken}`
  const after = await office.slidesOf(saved)
  const shown = after.map(page => ({ ...page, text: oldWord === undefined ? page.text : page.text.replace(NEW_WORD, oldWord) }))
  return differenceOf(before, shown)
}

function differenceOf(before: readonly OfficeSlide[], after: readonly OfficeSlide[]): string | undefined {
  if (before.length !== after.length) return `changes the number of slides: ${after.length} instead of ${before.length}`
  // An empty paragraph counts in some shapes only.
  const [old, now] = [before, after].map(slides =>
    slides.map(slide => JSON.stringify({ ...slide, text: slide.text.replace(/\n+/g, '\n').trim() })),
  )
  const at = now!.findIndex((slide, index) => slide !== old![index])
  if (at < 0) return undefined
  const from = Array.from(now![at]!).findIndex((letter, place) => letter !== old![at]![place])
  const [is, was] = [now![at]!, old![at]!].map(slide => slide.slice(Math.max(0, from - 30), from + 50))
  return `changes what else a slide shows: "${is}" instead of "${was}" on slide ${at + 1}`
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
