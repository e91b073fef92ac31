import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { SlideFonts } from '../../main/fonts'
import { SystemFonts } from '../../main/fonts/system'
import { openPptx, type OpenedDeck } from '../../main/pptx'
import type { ShapeElement } from '../../main/pptx/model'
import { buildRenderSlide, layoutShapeText } from '../../main/slides/render'
import { slideSvg } from '../../main/slides/painting'
import { ROOT } from '../../tools/prepare.mjs'
import { corpusFiles, readCorpusFile } from './files'

const EMU_PER_PX = 9525

const folder = mkdtempSync(join(tmpdir(), 'slides-'))
afterAll(() => rmSync(folder, { recursive: true }))

/** Carlito alone, which is as wide as Calibri, so that every machine measures the same. */
async function shippedFonts() {
  const installed = new SystemFonts({ folders: [] })
  const folders = { hidden: [], cloudCaches: [] }
  const fonts = new SlideFonts({ installed, folders, temporary: folder, resources: join(ROOT, 'resources'), userData: folder })
  await fonts.ready()
  return fonts.getFontMetrics()
}

test.each(corpusFiles('pptx', /^(?!encrypted|broken\/fuzz).*\.pp[ts][xm]$/))('every slide of %s can be drawn', async name => {
  const { deck } = await openPptx(readCorpusFile('pptx', name))
  for (const [index, slide] of deck.slides.entries()) {
    const drawn = buildRenderSlide(slide, deck.size, { fitWidthPx: 960, slideNo: index + 1 })
    expect(drawn.nodes.filter(({ type }) => type === 'placeholder-chip')).toEqual([])
    expect(slideSvg(drawn, 's'), `slide ${index + 1}`).not.toMatch(/="[^"]*(?:NaN|Infinity|undefined)/)
  }
})

/** One line, whose last word ends at the very edge, is broken in the file's program. */
const ALMOST = /^MACAM/

test.each(corpusFiles('pptx', /^(?:animations-transitions|math-and-morph)\.pptx$/))(
  'text boxes of %s that grow with their text are as high as their file says',
  async name => {
    const metrics = await shippedFonts()
    const boxes = growingBoxes(await openPptx(readCorpusFile('pptx', name)))
    expect(boxes.length).toBeGreaterThan(5)
    for (const box of boxes) {
      const { cx, cy } = box.transform.offset
      const { lines, contentHeight, insets } = layoutShapeText(
        box,
        { w: cx / EMU_PER_PX, h: cy / EMU_PER_PX },
        { vp: { scale: 1 }, metrics },
      )!
      const apart = Math.abs(contentHeight + insets.t + insets.b - cy / EMU_PER_PX)
      expect(apart, textOf(box)).toBeLessThan(lines[0]!.height / 2)
    }
  },
)

/** Those in Calibri that stand on the slide itself. */
function growingBoxes({ deck }: OpenedDeck): ShapeElement[] {
  return deck.slides
    .flatMap(({ elements }) => elements)
    .filter((element): element is ShapeElement => {
      if (!('text' in element) || element.text?.autofit !== 'resize' || element.text.vert) return false
      const runs = element.text.paragraphs.flatMap(paragraph => paragraph.runs)
      return (
        runs.some(({ text }) => text.trim()) && runs.every(({ fontFamily }) => fontFamily === 'Calibri') && !ALMOST.test(textOf(element))
      )
    })
}

function textOf({ text }: ShapeElement): string {
  return text!.paragraphs.map(({ runs }) => runs.map(run => run.text).join('')).join('\n')
}

/** The page knows these by their names, or has them from a corner radius. */
const WITHOUT_OUTLINE = [
  'rect',
  'roundRect',
  'ellipse',
  'flowChartProcess',
  'flowChartTerminator',
  'flowChartAlternateProcess',
  'actionButtonBlank',
]

test.each(corpusFiles('pptx', /^shapes-187-presets\.pptx$/))('every shape in %s has an outline', async name => {
  const { deck } = await openPptx(readCorpusFile('pptx', name))
  const shapes = deck.slides.flatMap(slide =>
    buildRenderSlide(slide, deck.size, { fitWidthPx: 960 }).nodes.filter(({ type }) => type === 'shape'),
  )
  expect(shapes).toHaveLength(187)
  const plain = shapes.filter(
    shape => !['pathData', 'fillPathData', 'strokePathData', 'polygonPoints', 'line'].some(field => field in shape),
  )
  expect(plain.map(shape => 'presetGeometry' in shape && shape.presetGeometry)).toEqual(WITHOUT_OUTLINE)
})
