/*
 * Small pieces of markup go straight into the helpers that read colours, sizes, visibility and
 * text, without building whole boxes. Most tests run through a table of inputs and expected
 * results, and pass the input as the message so that a failing row can be told apart. The later
 * tests check how paragraphs are gathered from tables and nested boxes, where the order and number
 * of results matter as much as the text.
 */
import { expect, test } from 'vitest'
import { node, runContext } from '../../../../test/fakes/docx'
import type { ThemeColors } from '../../model'
import { vmlColorHex, vmlShapeDimPx, vmlStyleOf } from '../pictures/vml-style'
import { txbxContentParas } from './box-paragraphs'
import { colorNodeHex, gradFillApproxHex } from './drawing-colors'
import { plainText } from '../text/visible-text'
import { stripTextboxes, topLevelDrawings } from './drawing-text'
import { isInvisibleEmptyShape, isInvisibleVmlPict } from './invisible-shapes'

/**
 * The theme holds a single colour, so that `accent2` shows what happens to a name the theme lacks.
 */
const THEME: ThemeColors = { accent1: '4472C4' }
const paragraph = (text: string, properties = '') => `<w:p>${properties}<w:r><w:t>${text}</w:t></w:r></w:p>`

test('colours of fills, outlines and gradients', () => {
  // "constructor" guards the lookup of names: a plain object would answer with an inherited
  // function. In the row with `lumOff` before `lumMod`, the modulation still has to come first: a
  // lightness of about 0.52 times 0.2 plus 0.8 gives 0.90, the lightness of DAE3F3. A shade of 50
  // percent leaves each channel at about 73 percent, not half.
  for (const [color, hex] of [
    ['<a:srgbClr val="ff0000"/>', 'FF0000'],
    ['<a:sysClr val="windowText"/>', '000000'],
    ['<a:sysClr val="window" lastClr="FEFEFE"/>', 'FEFEFE'],
    ['<a:prstClr val="gray"/>', '808080'],
    ['<a:prstClr val="constructor"/>', undefined],
    ['<a:schemeClr val="bg1"/>', 'FFFFFF'],
    ['<a:schemeClr val="accent2"/>', undefined],
    ['<a:schemeClr val="phClr"/>', undefined],
    ['<a:schemeClr val="accent1"><a:lumOff val="80000"/><a:lumMod val="20000"/></a:schemeClr>', 'DAE3F3'],
    ['<a:schemeClr val="accent1"><a:shade val="50000"/></a:schemeClr>', '32538F'],
    ['', undefined],
  ] as const)
    expect(colorNodeHex(node(`<a:solidFill>${color}</a:solidFill>`), THEME), color).toBe(hex)

  const gradient = (...colors: string[]) =>
    node(
      `<wps:spPr><a:gradFill><a:gsLst>${colors.map(color => `<a:gs pos="0">${color}</a:gs>`).join('')}</a:gsLst></a:gradFill></wps:spPr>`,
    )
  const [red, blue, none] = ['<a:srgbClr val="FF0000"/>', '<a:srgbClr val="0000FF"/>', '<a:schemeClr val="phClr"/>']
  // The stop without a colour is left out of the average: red and blue alone give 127.5 in both
  // channels, rounded to 80 in hex.
  expect(gradFillApproxHex(gradient(red, none, blue), THEME)).toBe('800080')
  expect(gradFillApproxHex(gradient(none), THEME)).toBeUndefined()
})

test('colours and sizes of older drawings', () => {
  // The bracketed index is dropped, names are matched in either case, and three digits are
  // doubled. Hex digits keep the case they were written in.
  for (const [color, hex] of [
    ['#ff00aa [3204]', 'ff00aa'],
    [' #1aF', '11aaFF'],
    ['Red [3]', 'FF0000'],
    ['windowText', undefined],
    ['constructor', undefined],
    [undefined, undefined],
  ] as const)
    expect(vmlColorHex(color), color).toBe(hex)
  // A bare number counts as points outside a group and is multiplied by the group's scale inside
  // one: 600 times 0.133 gives 80. A value with a unit ignores the scale. The vertical factor of 9
  // would show up at once if the axes were mixed.
  for (const [style, scale, width] of [
    ['left:3;width:2in', undefined, 192],
    ['width: 72', undefined, 96],
    ['width:0pt', undefined, undefined],
    ['width:-72pt', undefined, undefined],
    ['width:600', { sx: 0.133, sy: 9 }, 80],
    ['width:72pt', { sx: 0.133, sy: 9 }, 96],
    ['max-width:72pt', undefined, undefined],
  ] as const)
    expect(vmlShapeDimPx(vmlStyleOf(style), 'width', scale), style).toBe(width)
})

test('shapes that draw nothing', () => {
  const shape = (properties: string, content = '') => `<w:p><wps:wsp><wps:spPr>${properties}</wps:spPr>${content}</wps:wsp></w:p>`
  const bare = '<a:noFill/><a:ln><a:noFill/></a:ln>'
  // Fill and outline must both be switched off. An effect, text, a picture or a second shape that
  // may draw is enough to make the paragraph visible.
  for (const [xml, isInvisible] of [
    [shape(bare), true],
    [shape(`${bare}<a:effectLst/>`), true],
    [shape(`${bare}<a:effectLst><a:glow/></a:effectLst>`), false],
    [shape('<a:noFill/>'), false],
    [shape(bare, paragraph('text')), false],
    [shape(bare) + '<a:blip/>', false],
    [`<w:p>${shape(bare)}${shape('')}</w:p>`, false],
  ] as const)
    expect(isInvisibleEmptyShape(xml), xml).toBe(isInvisible)
  // A lone shape template draws nothing, yet an empty `w:pict` is not reported as invisible. Image
  // data keeps even a hidden shape from being reported.
  for (const [shapes, isInvisible] of [
    ['<v:shapetype id="t"/>', true],
    ['<v:shapetype/><v:rect stroked="f" fillcolor=" #FFFFFF"/>', true],
    ['<v:rect style="left:0;visibility: hidden"/>', true],
    ['<v:rect stroked="f" fillcolor="ffffff"/>', false],
    ['<v:rect fillcolor="white"/>', false],
    ['<v:shape style="visibility:hidden"><v:imagedata/></v:shape>', false],
    ['', false],
  ] as const)
    expect(isInvisibleVmlPict(`<w:pict>${shapes}</w:pict>`), shapes).toBe(isInvisible)
})

test('text in boxes, with tables as a paragraph for each row', () => {
  const cell = (...content: string[]) => `<w:tc>${content.join('')}</w:tc>`
  const row = (...cells: string[]) => `<w:tr>${cells.join('')}</w:tr>`
  const table = (...rows: string[]) => `<w:tbl>${rows.join('')}</w:tbl>`
  const content =
    `<w:txbxContent>${paragraph('one', '<w:pPr><w:pStyle w:val="S"/><w:jc w:val="center"/></w:pPr>')}` +
    `<w:sdt><w:sdtContent><w:p/></w:sdtContent></w:sdt>` +
    table(
      row(cell(paragraph(' ')), cell(paragraph('a'), '<w:p/>', paragraph('b')), cell(paragraph('c'), table(row(cell(paragraph('d')))))),
      row(cell(table(row(cell(paragraph('e')))))),
      row(cell('<w:p/>')),
    ) +
    '</w:txbxContent>'
  const paras = txbxContentParas(node(content), runContext())
  // Paragraphs in a cell are joined by a space and cells by two en spaces, with the blank first
  // cell left out. Rows of a nested table follow the row that holds them. A row holding nothing
  // but a nested table adds no empty paragraph, while a row that is itself empty does.
  expect(paras.map(({ runs }) => runs.map(run => run.text).join(''))).toEqual(['one', '', 'a b\u2002\u2002c', 'd', 'e', ''])
  expect(paras[0]).toEqual({ runs: [{ text: 'one' }], align: 'center', styleId: 'S' })
})

test('what belongs to a paragraph and not to its boxes', () => {
  const box = (content: string) => `<w:r><w:drawing><wp:anchor><w:txbxContent>${content}</w:txbxContent></wp:anchor></w:drawing></w:r>`
  // The paragraph after the inner box catches a search that stops at the first closing tag:
  // "after" would then be left over as the paragraph's own text.
  const nested = box(`${paragraph('in')}<w:p>${box(paragraph('deep'))}</w:p>${paragraph('after')}`)
  const xml = `<w:p><w:pPr><w:pStyle w:val="S"/></w:pPr><w:r><w:t>own</w:t></w:r>${nested}${box('')}</w:p>`
  // The inner drawing is not counted, but the box without content is.
  expect(topLevelDrawings(xml)).toHaveLength(2)
  expect(plainText(stripTextboxes(xml))).toBe('own')
})
