// Presentations written by the engine open in an office program of others and show the slides that they should.

import { slideKind } from '../../main/charts/write'
import { openPptx, savePptx } from '../../main/pptx'
import type { OpenedDeck } from '../../main/pptx/model'
import {
  TABLE_STYLE_PRESETS,
  TRANSITION_KINDS,
  addChart,
  addElement,
  addMedia,
  addPicture,
  addSlideComment,
  addSmartArt,
  addTable,
  applyHeaderFooter,
  createBlankPptx,
  editTableStyle,
  ensureBuiltinLayout,
  ensureTableStyle,
  materializeSlide,
  prepareInsertSlideWithLayout,
  setElementLink,
  setSlideAnimations,
  setSlideNotes,
  setSlideTransition,
} from '../../main/pptx/writer'
import { reparseDeck } from '../../main/pptx/reader'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import type { Office, OfficeSlide } from '../readers/office'

const NEW_WORD = 'Changed'
const OFFSET = { x: 500_000, y: 500_000, cx: 6_000_000, cy: 4_000_000 }
const TEXT = 'One & two'
/** One red pixel. */
const PICTURE = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC', 'base64')

/** What a new slide holds, and what the program then tells of it. */
interface NewSlide {
  name: string
  add: (opened: OpenedDeck, slideIndex: number) => unknown
  shows: Partial<OfficeSlide>
}

const CHARTS = ['bar', 'barStacked', 'bar3D', 'line', 'area', 'pie', 'pie3D', 'doughnut', 'scatter', 'radar', 'comboBarLine']
const DIAGRAMS = ['list', 'process', 'cycle', 'pyramid', 'matrix', 'venn', 'hierarchy']
const LAYOUTS = ['titleSlide', 'titleContent', 'sectionHeader', 'twoContent', 'titleOnly']

const NEW_SLIDES: NewSlide[] = [
  ...CHARTS.map(kind => ({
    name: kind,
    add: (opened: OpenedDeck, slideIndex: number) =>
      addChart(opened, slideIndex, {
        kind: slideKind(kind),
        title: kind,
        categories: ['a', 'b'],
        series: [
          { name: 's', values: [1, 2] },
          { name: 't', values: [3, null] },
        ],
        offset: OFFSET,
      }),
    shows: { objects: 1 },
  })),
  ...DIAGRAMS.map(layout => ({
    name: layout,
    add: (opened: OpenedDeck, slideIndex: number) => addSmartArt(opened, slideIndex, { layout, items: [TEXT, layout], offset: OFFSET }),
    shows: { text: TEXT },
  })),
  ...Object.entries(TABLE_STYLE_PRESETS).map(([name, preset]) => ({
    name,
    add: (opened: OpenedDeck, slideIndex: number) => {
      const { slide, elementId } = addTable(opened, slideIndex, { rows: 3, cols: 3, offset: OFFSET })!
      ensureTableStyle(opened.archive, preset)
      editTableStyle(slide, elementId, { tblPrXml: preset.tblPrXml })
    },
    shows: { tables: 1 },
  })),
  ...TRANSITION_KINDS.map(kind => ({ name: kind, add: addText(kind), shows: { text: TEXT } })),
  {
    name: 'picture',
    add: (opened, slideIndex) => addPicture(opened, opened.deck.slides[slideIndex]!, { bytes: PICTURE, ext: 'png', offset: OFFSET }),
    shows: { pictures: 1 },
  },
  {
    name: 'sound',
    add: (opened, slideIndex) => addMedia(opened, slideIndex, { kind: 'audio', bytes: PICTURE, ext: 'mp3', offset: OFFSET }),
    shows: {},
  },
  { name: 'notes', add: (opened, slideIndex) => setSlideNotes(opened, slideIndex, TEXT), shows: { text: TEXT } },
]

export async function verify(office: Office): Promise<string[]> {
  const problems = await problemsOfNewElements(office)
  for (const file of corpusFiles('pptx', /^(?!encrypted|broken).*\.pp[ts][xm]$/)) {
    const found = await problemOf(readCorpusFile('pptx', file), office).catch(String)
    if (found) problems.push(`${file}: ${found}`)
  }
  return problems
}

/** One new word on the first slide that has text; everything else stays. */
async function problemOf(bytes: Uint8Array, office: Office): Promise<string | undefined> {
  const opened = await openPptx(bytes)
  const oldWord = changeFirstWord(opened)
  const before = await office.slidesOf(bytes)
  const after = await office.slidesOf(await savePptx(opened))
  if (before.length !== after.length) return `shows ${after.length} slides instead of ${before.length}`
  const restored = after.map(slide => ({ ...slide, text: slide.text.replace(NEW_WORD, oldWord ?? NEW_WORD) }))
  const wrong = restored.findIndex((slide, index) => JSON.stringify(slide) !== JSON.stringify(before[index]))
  return wrong < 0 ? undefined : `shows ${JSON.stringify(after[wrong])} instead of ${JSON.stringify(before[wrong])}`.slice(0, 400)
}

function changeFirstWord({ deck }: OpenedDeck): string | undefined {
  for (const element of deck.slides.flatMap(({ elements }) => elements)) {
    const runs = 'text' in element ? element.text?.paragraphs.flatMap(paragraph => paragraph.runs) : undefined
    const run = runs?.find(({ text, field }) => !field && /^[A-Za-z]{3,}/.test(text))
    const word = /^[A-Za-z]+/.exec(run?.text ?? '')?.[0]
    if (!run || word === undefined) continue
    run.text = run.text.replace(word, NEW_WORD)
    element.dirty = true
    return word
  }
  return undefined
}

/** Text with a transition, an animation, a link and a comment. */
function addText(transition: (typeof TRANSITION_KINDS)[number]): NewSlide['add'] {
  return (opened, slideIndex) => {
    const slide = opened.deck.slides[slideIndex]!
    addElement(slide, {
      kind: 'star5',
      offset: OFFSET,
      paragraphs: [{ runs: [{ text: TEXT, bold: true }] }],
      fillColor: '#FFCC00',
    })
    setSlideTransition(slide, transition)
    setSlideAnimations(slide, [{ spid: 2, effect: 'flyIn', trigger: 'onClick', durationMs: 500, delayMs: 0 }])
    const { elements } = materializeSlide(opened, slideIndex)!
    setElementLink(opened, slideIndex, elements[0]!.id, { kind: 'url', url: 'https://a.example' })
    addSlideComment(opened, slideIndex, { author: 'Ana', text: TEXT, at: new Date(0) })
  }
}

async function problemsOfNewElements(office: Office): Promise<string[]> {
  const blank = await openPptx(await createBlankPptx())
  NEW_SLIDES.slice(1).forEach((_, index) => {
    const layout = ensureBuiltinLayout(blank.archive, blank.deck.size, LAYOUTS[index % LAYOUTS.length]!)
    prepareInsertSlideWithLayout(blank.archive, blank.deck, 0, layout!)
  })
  const opened = reparseDeck(blank)
  // Placeholders would stand before what is added.
  for (const slide of opened.deck.slides) slide.elements = []
  NEW_SLIDES.forEach(({ add }, index) => add(opened, index))
  applyHeaderFooter(opened, { footer: 'Footer', date: null, slideNum: true })
  const slides = await office.slidesOf(await savePptx(opened))
  return NEW_SLIDES.flatMap(({ name, shows }, index) =>
    isShown(slides[index], { text: '', ...shows }) ? [] : `new presentation: "${name}" shows ${JSON.stringify(slides[index])}`,
  )
}

function isShown(slide: OfficeSlide | undefined, { text, ...counts }: NewSlide['shows']): boolean {
  if (!slide?.text.includes('Footer') || !slide.text.includes(text ?? '')) return false
  return Object.entries(counts).every(([name, count]) => slide[name as keyof typeof counts] === count)
}
