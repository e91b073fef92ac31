/*
 * Writes chart parts from a model and checks them in two ways: by reading them back through the
 * preview's parser, and by looking at single elements of the XML. The models hold what may get
 * lost or misread on the way, such as markup characters, gaps and surplus values.
 */
import { expect, test } from 'vitest'
import { buildChartPartXml } from '.'
import { parseChartPartXml, type ChartModel } from '../preview'
import { attrsOf, collectNodes, textOf, xmlParser } from '../../office-graphics/xml'

/**
 * Three categories cut the five values to three. The second series has neither name nor values and
 * does not read back.
 */
const MODEL: ChartModel = {
  partPath: 'p',
  kind: 'bar',
  title: 'A & B',
  categories: ['North', 'Sou<th', ''],
  series: [{ name: 'North', values: [1, null, 0.1, 4, 5] }, { values: [] }],
}

test('a written chart reads back as what was written', () => {
  for (const [kind, plot, readKind] of [
    ['bar', 'c:barChart', 'bar'],
    ['pie', 'c:pieChart', 'pie'],
    ['scatter', 'c:lineChart', 'line'],
  ] as const) {
    // Stacking is asked for but not written, so it is missing from what reads back.
    const xml = buildChartPartXml({ ...MODEL, kind, horizontal: true, grouping: 'stacked' }, 'rId1')
    expect(parseChartPartXml(xml, 'p')).toEqual({
      partPath: 'p',
      kind: readKind,
      ...(readKind === 'line' && { markers: true }),
      ...(readKind === 'bar' && { horizontal: true }),
      title: 'A & B',
      categories: ['North', 'Sou<th', ''],
      series: [{ name: 'North', values: [1, null, 0.1] }],
    })
    const top = xmlParser.parse(xml)
    const axes = [...collectNodes(top, 'c:catAx'), ...collectNodes(top, 'c:valAx')]
    expect(axes).toHaveLength(kind === 'pie' ? 0 : 2)
    expect(collectNodes(top, plot)).toHaveLength(1)
    expect(collectNodes(top, 'c:externalData').map(attrsOf)).toEqual([{ 'r:id': 'rId1' }])
  }
  // The pattern also catches `autoTitleDeleted`.
  expect(buildChartPartXml({ ...MODEL, title: '' }, 'rId1')).not.toMatch(/itle/)
})

test('formulas name the cells of the workbook', async () => {
  const series = Array.from({ length: 27 }, (_, index) => ({ name: `S${index}`, values: [index] }))
  const formulas = collectNodes(xmlParser.parse(buildChartPartXml({ ...MODEL, series }, 'rId1')), 'c:f').map(textOf)
  expect(formulas.slice(0, 3)).toEqual(['Sheet1!$B$1', 'Sheet1!$A$2:$A$4', 'Sheet1!$B$2:$B$4'])
  // Each series has three formulas: name, categories, values. Series 24 stands in column Z, as A
  // holds the categories.
  expect([formulas[24 * 3], formulas[25 * 3], formulas[26 * 3]]).toEqual(['Sheet1!$Z$1', 'Sheet1!$AA$1', 'Sheet1!$AB$1'])
})
