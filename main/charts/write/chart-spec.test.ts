/*
 * Checks that the references in a chart's XML match the workbook's layout, also past column Z.
 */
import { expect, test } from 'vitest'
import { collectNodes, textOf, xmlParser } from '../../office-graphics/xml'
import { buildChartSpaceXml, slideKind } from '.'

test('formulas name the cells of the workbook', () => {
  const series = Array.from({ length: 27 }, (_, index) => ({ name: `S${index}`, values: [index] }))
  const chart = { kind: slideKind('anything'), categories: ['North', 'Sou<th', ''], series }
  const formulas = collectNodes(xmlParser.parse(buildChartSpaceXml(chart, 'rId1')), 'c:f').map(textOf)
  // Each series writes three formulas: name, categories, values. So 24 * 3 is the name of S24, in
  // column Z.
  expect(formulas.slice(0, 3)).toEqual(['Sheet1!$B$1', 'Sheet1!$A$2:$A$4', 'Sheet1!$B$2:$B$4'])
  expect([formulas[24 * 3], formulas[25 * 3], formulas[26 * 3]]).toEqual(['Sheet1!$Z$1', 'Sheet1!$AA$1', 'Sheet1!$AB$1'])
})
