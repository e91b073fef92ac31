// Presentations written by the engine open in an office program of others and show the slides that they should.

import { openPptx, savePptx } from '../../main/pptx'
import { addChart, addSmartArt, type ChartSpec } from '../../main/pptx/writer'
import type { OpenedDeck } from '../../main/pptx/model'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { pptxBytes } from '../../test/fakes/pptx'
import type { Office, OfficeSlide } from '../readers/office'

const NEW_WORD = 'Changed'
const OFFSET = { x: 500_000, y: 500_000, cx: 6_000_000, cy: 4_000_000 }
const CHART_KINDS = ['bar', 'barStacked', 'bar3D', 'line', 'area', 'pie', 'pie3D', 'doughnut', 'scatter', 'radar', 'comboBarLine']
const DIAGRAMS = ['list', 'process', 'cycle', 'pyramid', 'matrix', 'venn', 'hierarchy']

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
  for (const slide of deck.slides) {
    for (const { anchor } of slide.elements) {
      const word = /<a:t>([A-Za-z]{3,})/.exec(anchor.originalXml)?.[1]
      if (!word) continue
      anchor.originalXml = anchor.originalXml.replace(`<a:t>${word}`, `<a:t>${NEW_WORD}`)
      slide.structureDirty = true
      return word
    }
  }
  return undefined
}

async function problemsOfNewElements(office: Office): Promise<string[]> {
  const opened = await openPptx(await pptxBytes({ slides: [...CHART_KINDS, ...DIAGRAMS].map(() => '') }))
  const chart: ChartSpec = {
    kind: '',
    categories: ['a', 'b'],
    series: [
      { name: 's', values: [1, 2] },
      { name: 't', values: [3, null] },
    ],
  }
  CHART_KINDS.forEach((kind, slide) => addChart(opened, slide, { ...chart, kind, title: kind, offset: OFFSET }))
  DIAGRAMS.forEach((layout, index) =>
    addSmartArt(opened, CHART_KINDS.length + index, { layout, items: ['One & two', layout], offset: OFFSET }),
  )
  const slides = await office.slidesOf(await savePptx(opened))
  const isShown = (slide: OfficeSlide | undefined, index: number): boolean =>
    index < CHART_KINDS.length ? slide?.objects === 1 : slide?.text.includes('One & two') === true
  return [...CHART_KINDS, ...DIAGRAMS]
    .filter((_, index) => !isShown(slides[index], index))
    .map(name => `new presentation: does not show "${name}"`)
}
