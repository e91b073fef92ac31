/*
 * Feeds small pieces of drawing XML to the fill, colour and shadow readers and compares the plain
 * objects that come out. A piece is wrapped in a shape properties element, parsed by the reader's
 * own XML parser and handed over with one shared context, made of a parsed theme and a single
 * picture relationship. The case with a group fill copies that context, so the shared one stays
 * without it.
 */
import { expect, test } from 'vitest'
import { THEME } from '../../../../test/fakes/pptx'
import { xmlParser } from '../../../office-graphics/xml'
import { parseTheme } from '../theme/theme'
import { parseShadow } from './effects'
import { colorNodeXml, parseFill } from './fills'

const ctx = { theme: parseTheme(THEME), mediaRels: new Map([['rId1', 'ppt/media/a.png']]) }
const holder = (xml: string) => xmlParser.parse(`<p:spPr>${xml}</p:spPr>`)[0]!
const rgb = (value: string, modifiers = ''): string => `<a:srgbClr val="${value}">${modifiers}</a:srgbClr>`
const stop = (pos: number, color: string): string => `<a:gs pos="${pos}">${color}</a:gs>`

test('each kind of fill is read; what cannot be told lets the next kind speak', () => {
  // The stops stand out of order and are expected back in the same order, with 100000 read as 1.
  // The third has a colour element without values and is dropped, which leaves two.
  const stops = `<a:gsLst>${stop(100_000, rgb('FF0000'))}${stop(0, rgb('00FF00'))}${stop(5, '<a:hslClr/>')}</a:gsLst>`
  const read = [
    { pos: 1, color: '#FF0000' },
    { pos: 0, color: '#00FF00' },
  ]
  const image = { type: 'image', mediaRef: 'ppt/media/a.png' }
  const blip = (content: string): string => `<a:blip r:embed="rId1">${content}</a:blip>`
  // In the first row a:noFill wins over the solid fill before it. A grey picture comes back as a
  // duotone from black to white, and beside a:lum a duotone that begins with white comes back with
  // its dark colour first.
  for (const [xml, fill] of [
    [`<a:solidFill>${rgb('FF0000')}</a:solidFill><a:noFill/>`, { type: 'none' }],
    ['<a:grpFill/>', undefined],
    ['<a:solidFill><a:hslClr/></a:solidFill><a:pattFill/>', { type: 'pattern', fg: '#000000', bg: '#FFFFFF', preset: 'pct50' }],
    [`<a:gradFill>${stops}</a:gradFill>`, { type: 'gradient', stops: read, angle: 5_400_000 }],
    [`<a:gradFill>${stops}<a:lin ang="7" scaled="1"/></a:gradFill>`, { type: 'gradient', stops: read, angle: 7, scaled: true }],
    [
      `<a:gradFill>${stops}<a:path path="circle"><a:fillToRect l="50000"/></a:path></a:gradFill>`,
      { type: 'gradient', stops: read, path: 'circle', fillTo: { l: 0.5, t: 0, r: 0, b: 0 } },
    ],
    ['<a:gradFill/><a:pattFill/>', undefined],
    ['<a:blipFill><a:blip r:embed="rId9"/></a:blipFill>', undefined],
    [
      `<a:blipFill>${blip('<a:alphaModFix amt="50000"/><a:grayscl/>')}<a:tile/></a:blipFill>`,
      {
        ...image,
        mode: 'tile',
        alpha: 0.5,
        tile: { tx: 0, ty: 0, sx: 1, sy: 1, algn: 'tl' },
        duotone: ['#000000', '#FFFFFF'],
      },
    ],
    [
      `<a:blipFill>${blip(`<a:duotone>${rgb('FFFFFF')}<a:schemeClr val="tx1"/></a:duotone><a:lum bright="0"/>`)}<a:stretch><a:fillRect t="-5000"/></a:stretch></a:blipFill>`,
      { ...image, mode: 'stretch', fillRect: { l: 0, t: -0.05, r: 0, b: 0 }, duotone: ['#111111', '#FFFFFF'] },
    ],
    [
      `<a:blipFill>${blip(`<a:duotone>${rgb('FFFFFF')}${rgb('000000')}</a:duotone>`)}</a:blipFill>`,
      {
        ...image,
        mode: 'stretch',
        duotone: ['#FFFFFF', '#000000'],
      },
    ],
  ] as const) {
    expect(parseFill(holder(xml), ctx), xml).toEqual(fill)
  }
  expect(parseFill(holder('<a:grpFill/>'), { ...ctx, groupFill: { type: 'none' } })).toEqual({ type: 'none' })
})

test('the colour element of an edited text is written back as it was', () => {
  for (const xml of [
    '<a:schemeClr val="accent1"><a:lumMod val="75000"/><a:lumOff val="25000"/></a:schemeClr>',
    '<a:srgbClr val="FF0000"/>',
    '<a:hslClr hue="&amp;1"/>',
  ]) {
    // The ampersand in the last row is plain once parsed, so writing it back has to escape it
    // again.
    expect(colorNodeXml(holder(xml))).toBe(xml)
  }
})

test('an outer shadow hides an inner one', () => {
  const inner = `<a:innerShdw dir="5400000">${rgb('FF0000')}</a:innerShdw>`
  // An alpha of 0 gives the last two digits of #00000000, and 50000 becomes a scale of 0.5.
  const outer = `<a:outerShdw sx="50000" kx="0">${rgb('000000', '<a:alpha val="0"/>')}</a:outerShdw>`
  const shadow = { blurRad: 0, dist: 0, dirDeg: 0 }
  expect(parseShadow(holder(`<a:effectLst>${inner}${outer}</a:effectLst>`), ctx)).toEqual({ ...shadow, color: '#00000000', sx: 0.5 })
  // Angles are counted in 60000ths of a degree, so 5400000 is 90.
  expect(parseShadow(holder(`<a:effectLst>${inner}</a:effectLst>`), ctx)).toEqual({ ...shadow, color: '#FF0000', dirDeg: 90, inner: true })
})
