/*
 * Checks how theme colours and fonts are looked up, read, changed and written. The first tests
 * resolve colour names with tint and shade, once on the channels and once by lightness. The others
 * share one small theme text, or build a new theme and read it back.
 */
import { expect, test } from 'vitest'
import { hexRgb } from '../../office-graphics/colors'
import { DEFAULT_THEME_COLORS } from '../../office-graphics/package'
import { xmlParser } from '../../office-graphics/xml'
import {
  applyThemeColors,
  applyThemeFonts,
  buildThemeXml,
  readThemeColors,
  readThemeFonts,
  resolveThemeColor,
  tonedThemeColor,
} from './theme'

test('theme colours are found by their names in the text, shaded before they are tinted', () => {
  // For black text a tint of 80 is 128 / 255, which leaves 255 - 128 = 127, or 7F, in each
  // channel. "x" and empty text are no numbers and change nothing, and "phClr" names no slot.
  for (const [name, tint, shade, expected] of [
    ['accent1', '99', undefined, '8FAADC'],
    ['accent2', undefined, 'BF', 'B25E25'],
    ['text1', '80', undefined, '7F7F7F'],
    ['background1', undefined, '80', '808080'],
    ['hyperlink', 'x', '', '0563C1'],
    ['phClr', undefined, undefined, undefined],
  ] as const)
    expect(resolveThemeColor(name, DEFAULT_THEME_COLORS, tint, shade), name).toBe(expected)
  // Text falls back to black in an empty record, but an accent has no fallback.
  expect(resolveThemeColor('text1', {})).toBe('000000')
  expect(resolveThemeColor('accent3', {})).toBeUndefined()
})

test('tints and shades are shown as other programs write them beside their names', () => {
  for (const [name, tint, shade, written] of [
    ['accent1', undefined, 'BF', '2F5496'],
    ['accent1', undefined, '7F', '1F3763'],
    ['accent2', undefined, 'BF', 'C45911'],
    ['text2', '99', undefined, '8496B0'],
  ] as const) {
    const shown = hexRgb(tonedThemeColor(name, DEFAULT_THEME_COLORS, tint, shade))!
    // The greatest difference in any channel counts, and the limit of 2 leaves room for rounding.
    const furthest = Math.max(...hexRgb(written)!.map((channel, at) => Math.abs(channel - shown[at]!)))
    expect(furthest, `${name} ${tint} ${shade}`).toBeLessThanOrEqual(2)
  }
})

/**
 * The accents differ in kind: a hexadecimal colour with a child, a system colour and a preset one.
 */
const THEME =
  '<a:theme><a:clrScheme name="One"><a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1>' +
  '<a:accent1> <a:srgbClr val="aabbcc"><a:alpha/></a:srgbClr></a:accent1><a:accent2><a:sysClr val="window" lastClr="FFFFFF"/></a:accent2>' +
  '<a:accent3><a:prstClr val="red"/></a:accent3></a:clrScheme><a:fontScheme name="Two">' +
  '<a:majorFont><a:latin typeface="Head &amp; Co" panose="1"/><a:ea typeface=""/></a:majorFont>' +
  '<a:minorFont><a:latin typeface="Text"/><a:ea typeface="East"/><a:font script="Jpan" typeface="Yu"/></a:minorFont></a:fontScheme></a:theme>'

test('fonts and colours are read from the theme', () => {
  expect(readThemeFonts(THEME)).toEqual({ major: 'Head & Co', minor: 'Text', eastAsia: 'East', minorScripts: { Jpan: 'Yu' } })
  // `accent3` is missing because preset colours are not read, and "aabbcc" comes back in capitals.
  expect(readThemeColors(THEME)).toEqual({ name: 'One', dk1: '000000', accent1: 'AABBCC', accent2: 'FFFFFF' })
  expect([readThemeFonts('<a:theme/>'), readThemeColors('<a:theme/>')]).toEqual([undefined, undefined])
})

test('only the values that a record names change in a theme', () => {
  expect(applyThemeFonts(THEME, { major: 'A"', minor: 'B' })).toBe(THEME.replace('Head &amp; Co', 'A&quot;').replace('"Text"', '"B"'))
  // Empty text clears the East Asian font, whereas leaving the field out, as above, keeps it.
  expect(applyThemeFonts(THEME, { major: 'A', minor: 'B', eastAsia: '' })).toContain('<a:latin typeface="B"/><a:ea typeface=""/>')
  // `dk1` is not among the slots that a record may change, and `accent2` holds a system colour, so
  // both stay.
  expect(applyThemeColors(THEME, { name: 'N', dk1: '111111', accent1: '222222', accent2: '333333' })).toBe(
    THEME.replace('aabbcc', '222222').replace('"One"', '"N"'),
  )
})

test('a new theme reads back with its fonts and colours, but keeps the colours of links', () => {
  const xml = buildThemeXml({ major: 'M & N', minor: 'T' }, { accent1: '123456', hlink: '654321' })
  // The ampersand in the font's name would break the XML if it were not escaped.
  expect(() => xmlParser.parse(xml)).not.toThrow()
  expect(readThemeFonts(xml)).toEqual({ major: 'M & N', minor: 'T' })
  // The `hlink` passed in is ignored, so the default link colour comes back.
  expect(readThemeColors(xml)).toEqual({ ...DEFAULT_THEME_COLORS, name: 'Office', accent1: '123456' })
})
