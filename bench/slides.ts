// Rendering a presentation of 200 slides, and one slide after a typed letter, beside the layout of the text that was typed into; and a
// slide of 100 shapes beside the picture that an office program of others makes of it.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SlideFonts } from '../main/fonts'
import { SystemFonts } from '../main/fonts/system'
import type { TextMetrics } from '../main/fonts/text-metrics'
import { openPptx } from '../main/pptx'
import type { OpenedDeck, ShapeElement } from '../main/pptx/model'
import { buildRenderSlide, layoutShapeText } from '../main/slides/render'
import { pptxBytes, shapeXml } from '../test/fakes/pptx'
import { measure, row } from '../tools/measure'
import { ROOT, hasReaders } from '../tools/prepare.mjs'
import { Office } from '../tools/readers/office'

const SLIDES = 200
const SHAPES = 100
const EMU = 9525
const WORDS = 'The seller shall deliver to the buyer all documents that relate to said Property within thirty days after notice'.split(' ')

/**
 * No folders of installed fonts are given, so the text is not measured with whatever this machine
 * has. One temporary folder serves the fonts and their user data, and goes even when a benchmark
 * throws.
 */
export async function bench(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'slides-bench-'))
  try {
    const fonts = new SlideFonts({
      installed: new SystemFonts({ folders: [] }),
      folders: { hidden: [], cloudCaches: [] },
      temporary: folder,
      resources: join(ROOT, 'resources'),
      userData: folder,
    })
    // The metrics are asked for after this, since both benchmarks lay out text with them.
    await fonts.ready()
    await benchDeck(fonts.getFontMetrics())
    await benchShapes(fonts.getFontMetrics())
  } finally {
    rmSync(folder, { recursive: true })
  }
}

async function benchDeck(metrics: TextMetrics): Promise<void> {
  // A heading of 2 words and two boxes of 80 each, side by side.
  const slide = textBox(2, 100, 20, 2) + textBox(3, 60, 100, 80) + textBox(4, 680, 100, 80)
  const { deck } = await openPptx(await pptxBytes({ slides: Array.from({ length: SLIDES }, () => slide) }))
  // Reading the slides is another matter.
  for (const { elements } of deck.slides) if (elements.length !== 3) throw new Error('The benchmark has lost its shapes')
  // Without a previous slide, each call builds the slide from nothing. The number shown counts
  // from 1, the index from 0.
  const render = (index: number) => buildRenderSlide(deck.slides[index]!, deck.size, { fitWidthPx: 1280, metrics, slideNo: index + 1 })
  row(`${SLIDES} slides with 160 words each`, await measure(async () => deck.slides.forEach((_, index) => render(index))))

  // The first box of 80 words, with the id 3. Its text is changed in place, so layout and slide
  // both see the new letter without a transaction.
  const typed = deck.slides[0]!.elements[1] as ShapeElement
  const [run] = typed.text!.paragraphs[0]!.runs
  const written = run!.text
  // Adds a letter and takes it away in turn, so each call changes the text but 100 calls do not
  // lengthen it. The 80 words end with "deliver", which becomes "delivers" and then "deliver"
  // again.
  const type = (): void => {
    run!.text = run!.text === written ? `${written}s` : written
  }
  let shown = render(0)
  // The width and height are those that textBox gives to a box of more than 10 words. This is the
  // part of the work that a letter cannot avoid, and the base for the whole slide below.
  const layout = await measure(repeated(() => (type(), layoutShapeText(typed, { w: 540, h: 500 }, { vp: { scale: 1 }, metrics }))))
  // Names the shape whose text differs from the previous slide; type touches no other, so one set
  // serves all runs.
  const changed = new Set([typed.id])
  const letter = await measure(
    repeated(() => {
      type()
      // Each result becomes the previous slide of the next run, as in a row of typed letters. The
      // text must be changed before this call, or there would be nothing new to build.
      shown = buildRenderSlide(deck.slides[0]!, deck.size, { fitWidthPx: 1280, metrics, slideNo: 1, previous: { slide: shown, changed } })
    }),
  )
  row('100 letters: layout of their text', layout)
  row('100 letters: their slide', letter, layout, 2)
}

async function benchShapes(metrics: TextMetrics): Promise<void> {
  const presets = ['roundRect', 'ellipse', 'chevron', 'star5', 'heart', 'rightArrow', 'cube', 'cloud']
  // Five words keep the boxes at 120 by 65, so steps of 125 and 70 leave 5 pixels between them.
  // The presets repeat after eight: shape 8 is a roundRect again.
  const shapes = Array.from({ length: SHAPES }, (_, at) =>
    textBox(at + 2, (at % 10) * 125, Math.floor(at / 10) * 70, 5, presets[at % presets.length]),
  )
  const bytes = await pptxBytes({ slides: [shapes.join('')] })
  const opened = await openPptx(bytes)
  const own = await measure(repeated(() => render(opened, metrics)))
  // Without the office program there is nothing to compare with, so the total of 100 renderings is
  // shown by itself.
  if (!hasReaders()) return row(`100 times a slide of ${SHAPES} shapes`, own)
  const office = new Office()
  try {
    const theirs = await measure(() => office.print(bytes, 'pptx'))
    row(`its picture by an office program`, theirs)
    // The measured work renders the slide 100 times while the office program prints it once, hence
    // the division.
    row(`a slide of ${SHAPES} shapes`, own / 100, theirs, 0.1)
  } finally {
    office.close()
  }
}

function render({ deck }: OpenedDeck, metrics: TextMetrics): unknown {
  return buildRenderSlide(deck.slides[0]!, deck.size, { fitWidthPx: 1280, metrics })
}

/**
 * The work is called without being awaited, so it has to be synchronous; a promise from it would
 * be left out of the time.
 */
function repeated(work: () => unknown): () => Promise<void> {
  return async () => {
    for (let run = 0; run < 100; run++) work()
  }
}

/**
 * The number of words also chooses the look: above 10, a box of 540 by 500 with text of 20 points,
 * otherwise 120 by 65 with 10 points, as sz counts hundredths of a point. The 19 words start over
 * as often as needed.
 */
function textBox(id: number, x: number, y: number, words: number, preset = 'rect'): string {
  const text = Array.from({ length: words }, (_, at) => WORDS[at % WORDS.length]).join(' ')
  const place = `<a:xfrm><a:off x="${x * EMU}" y="${y * EMU}"/><a:ext cx="${(words > 10 ? 540 : 120) * EMU}" cy="${(words > 10 ? 500 : 65) * EMU}"/></a:xfrm>`
  const run = `<a:r><a:rPr sz="${words > 10 ? 2000 : 1000}"><a:latin typeface="Calibri"/></a:rPr><a:t>${text}</a:t></a:r>`
  return shapeXml({ id, spPr: `${place}<a:prstGeom prst="${preset}"/>`, text: `<a:p>${run}</a:p>` })
}
