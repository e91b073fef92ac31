import { expect, test } from 'vitest'
import { openPptx, savePptx, type OpenedDeck, type Slide } from '../../main/pptx'
import { runTxn } from '../../main/pptx/edit'
import { listSlideLayouts, reparseDeck } from '../../main/pptx/reader'
import {
  TABLE_STYLE_PRESETS,
  addMedia,
  addPicture,
  addSection,
  addSlideComment,
  addTable,
  applyHeaderFooter,
  copySlide,
  createBlankPptx,
  deleteElement,
  elementSpid,
  ensureTableStyle,
  getSlideAnimations,
  getSlideNotes,
  hasWords,
  importSourceLayout,
  materializeSlideBundle,
  nextSlidePath,
  prepareInsertSlideWithLayout,
  registerSlide,
  setElementLink,
  setSlideAnimations,
  setSlideNotes,
  setSlideTransition,
} from '../../main/pptx/writer'
import { deckProblems } from '../fakes/deck-problems'
import { corpusFiles, readCorpusFile } from './files'

const OFFSET = { x: 1, y: 1, cx: 1000, cy: 1000 }
const FILE = { bytes: new Uint8Array([1]), offset: OFFSET }

/** The last one removes what the first slide had, and what only it needed. */
const CHANGES: ((opened: OpenedDeck) => unknown)[] = [
  opened => addPicture(opened, opened.deck.slides[0]!, { ...FILE, ext: 'jpg' }),
  opened => addMedia(opened, 0, { ...FILE, kind: 'video', ext: 'mp4' }),
  opened => addTable(opened, 0, { rows: 2, cols: 2, offset: OFFSET }),
  opened => ensureTableStyle(opened.archive, TABLE_STYLE_PRESETS.zebraBlue),
  opened => setElementLink(opened, 0, opened.deck.slides[0]!.elements[0]!.id, { kind: 'slide', slideIndex: 0 }),
  opened => addSlideComment(opened, 0, { author: 'Ana', text: 'a', at: new Date(0) }),
  opened => addSection(opened, 0, 'All'),
  opened => applyHeaderFooter(opened, { footer: 'Footer', slideNum: true, date: null }),
  opened => opened.deck.slides.forEach(slide => setSlideTransition(slide, 'morph')),
  addNotes,
  addAnimations,
  opened => listSlideLayouts(opened.archive).forEach(({ path }) => prepareInsertSlideWithLayout(opened.archive, opened.deck, 0, path)),
  opened => paste(opened, opened),
  opened => deleteAll(opened, opened.deck.slides[0]!),
]

const FILES = corpusFiles('pptx', /^(?!encrypted|broken|no-slides).*\.pp[ts][xm]$/)

test.each(FILES)('%s takes everything that can be added', async name => {
  const bytes = readCorpusFile('pptx', name)
  const opened = await openPptx(bytes)
  for (const change of CHANGES) change(opened)
  const known = await deckProblems(bytes)
  expect((await problemsOf(opened)).filter(problem => !known.includes(problem))).toEqual([])
})

test('slides of many presentations stand in one, each with its own look', async () => {
  const opened = await openPptx(await createBlankPptx())
  const counts = [0]
  for (const name of FILES) {
    const source = await openPptx(readCorpusFile('pptx', name))
    counts.push(source.deck.slides[0]!.elements.length)
    paste(source, opened)
  }
  expect(await problemsOf(opened)).toEqual([])
  expect(reparseDeck(opened).deck.slides.map(({ elements }) => elements.length)).toEqual(counts)
})

test.each(corpusFiles('pptx', /^smartart\.pptx$/))('the diagrams of %s go with all of their parts', async name => {
  const opened = await openPptx(readCorpusFile('pptx', name))
  for (const slide of opened.deck.slides) deleteAll(opened, slide)
  expect([...opened.archive.entries.keys()].filter(path => path.startsWith('ppt/diagrams/'))).toEqual([])
})

test.each(corpusFiles('pptx', /^(?:layouts|placeholders-populated)\.pptx$/))(
  'no other layout lays the texts of %s over each other',
  async name => {
    const bytes = readCorpusFile('pptx', name)
    const { deck, archive } = await openPptx(bytes)
    for (const { path } of listSlideLayouts(archive)) {
      const opened = await openPptx(bytes)
      for (const slide of deck.slides.keys()) {
        const before = coveredTexts(opened.deck.slides[slide]!)
        // As the page does it.
        const ops = [{ layoutPath: path }, {}].map(fields => ({ op: 'setSlideLayout', target: { slide }, ...fields }))
        expect(runTxn(opened, { ops, now: new Date(0) }).failures).toBeUndefined()
        const shown = opened.deck.slides[slide]!
        expect(coveredTexts(shown), `slide ${slide + 1} on ${path}`).toBeLessThanOrEqual(before)
      }
    }
  },
)

/** Pairs of placeholders whose texts share more than their edges. */
function coveredTexts({ elements }: Slide): number {
  const texts = elements.filter(
    el => 'placeholder' in el && el.placeholder && !/^(?:dt|ftr|sldNum)$/.test(el.placeholder) && el.text && hasWords(el.text),
  )
  const boxes = texts.map(({ transform }) => transform.offset)
  return boxes.flatMap((a, at) =>
    boxes.slice(at + 1).filter(b => {
      const width = Math.min(a.x + a.cx, b.x + b.cx) - Math.max(a.x, b.x)
      const height = Math.min(a.y + a.cy, b.y + b.cy) - Math.max(a.y, b.y)
      return width > Math.min(a.cx, b.cx) / 5 && height > Math.min(a.cy, b.cy) / 5
    }),
  ).length
}

/** Some files have shapes that share an id, and copies of their slides have them too. */
async function problemsOf(opened: OpenedDeck): Promise<string[]> {
  return (await deckProblems(await savePptx(opened))).filter(problem => !problem.includes('two shapes'))
}

function deleteAll(opened: OpenedDeck, slide: Slide): void {
  while (slide.elements[0]) deleteElement(opened, slide, slide.elements[0].id)
}

function addNotes(opened: OpenedDeck): void {
  opened.deck.slides.forEach(({ path }, index) => {
    const notes = `${getSlideNotes(opened.archive, path)}\nmore`
    setSlideNotes(opened, index, notes)
    expect(getSlideNotes(opened.archive, path)).toBe(notes)
  })
}

function addAnimations({ deck }: OpenedDeck): void {
  for (const slide of deck.slides) {
    const items = getSlideAnimations(slide)
    const spid = slide.elements.map(elementSpid).find(id => id !== null)
    if (typeof spid !== 'number') continue
    const added = { spid, effect: 'zoom', trigger: 'afterPrev', durationMs: 10, delayMs: 0 } as const
    setSlideAnimations(slide, [...items, added])
    expect(getSlideAnimations(slide)).toEqual([...items, added])
  }
}

/** The first slide with its own look. */
function paste(source: OpenedDeck, { archive }: OpenedDeck): void {
  const bundle = copySlide(source, 0)!
  const path = nextSlidePath(archive)
  materializeSlideBundle(archive, bundle, path, importSourceLayout(archive, bundle)!)
  registerSlide(archive, path)
}
