// Presentations that show everything of a kind: all preset shapes with text in them, and all kinds of charts.

import { slideKind } from '../../main/charts/write'
import { openPptx, savePptx } from '../../main/pptx'
import { addChart } from '../../main/pptx/writer'
import { readCorpusFile } from '../../test/corpus/files'
import { pptxBytes, shapeXml } from '../../test/fakes/pptx'

const COLUMNS = 6
const ROWS = 4
const CHART_KINDS = 'bar barStacked barPercentStacked bar3D line area pie pie3D doughnut scatter radar comboBarLine'.split(' ')
const CHART_PLACE = { x: 1_000_000, y: 500_000, cx: 10_000_000, cy: 5_800_000 }

export async function presetShapes(): Promise<Uint8Array> {
  const { deck } = await openPptx(readCorpusFile('pptx', 'shapes-187-presets.pptx'))
  // Elements without a preset give an empty list, which flatMap drops, so only names are left.
  const names = deck.slides.flatMap(({ elements }) =>
    elements.flatMap(element => ('presetGeometry' in element && element.presetGeometry) || []),
  )
  // Each slide takes 24 names and the last one the rest: 50 names would make three slides, with
  // 24, 24 and 2. The index that namedShape gets counts within the slice, so each slide fills from
  // its upper left corner again.
  const slides = Array.from({ length: Math.ceil(names.length / (COLUMNS * ROWS)) }, (_, slide) =>
    names
      .slice(slide * COLUMNS * ROWS, (slide + 1) * COLUMNS * ROWS)
      .map(namedShape)
      .join(''),
  )
  return pptxBytes({ slides })
}

export async function chartKinds(): Promise<Uint8Array> {
  // One empty slide for each kind has to exist first, as the loop below adds each chart to the
  // slide of the same index.
  const opened = await openPptx(await pptxBytes({ slides: CHART_KINDS.map(() => '') }))
  // Each series has four values, one for each of the four categories below.
  const series = [
    { name: 'Lisbon', values: [4.3, 2.5, 3.5, 4.5] },
    { name: 'Porto', values: [2.4, 4.4, 1.8, 2.8] },
    { name: 'Faro', values: [2, 2, 3, 5] },
  ]
  for (const [index, kind] of CHART_KINDS.entries()) {
    addChart(opened, index, {
      kind: slideKind(kind),
      title: kind,
      categories: ['First', 'Second', 'Third', 'Fourth'],
      series,
      offset: CHART_PLACE,
    })
  }
  return savePptx(opened)
}

function namedShape(preset: string, at: number): string {
  // The ninth shape, at 8, stands in column 2 and row 1, so x is 4,300,000 and y is 1,900,000. The
  // steps exceed the shape's size by 400,000 across and 550,000 down, which keeps neighbours
  // apart.
  const [x, y] = [300_000 + (at % COLUMNS) * 2_000_000, 250_000 + Math.floor(at / COLUMNS) * 1_650_000]
  const place = `<a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="1600000" cy="1100000"/></a:xfrm><a:prstGeom prst="${preset}"/>`
  const solid = (color: string): string => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`
  const run = `<a:r><a:rPr sz="1000">${solid('000000')}<a:latin typeface="Arial"/></a:rPr><a:t>${preset} holds text</a:t></a:r>`
  // Ids differ within a slide because `at` does. Without insets, the text gets the whole text area
  // that the preset leaves it.
  return shapeXml({
    id: at + 2,
    spPr: `${place}${solid('9DC3E6')}<a:ln w="19050">${solid('1F4E79')}</a:ln>`,
    text: `<a:bodyPr lIns="0" tIns="0" rIns="0" bIns="0" anchor="ctr"/><a:p><a:pPr algn="ctr"/>${run}</a:p>`,
  })
}
