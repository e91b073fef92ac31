/*
 * Pins the colour arithmetic to exact hexadecimal results, on two levels. The first test calls the
 * channel and lightness functions directly and turns their result back into digits. The second
 * parses small pieces of XML and sends them through drawingColor with one shared palette, so
 * lookup of names, order of modifiers and opacity are checked together.
 */
import { expect, test } from 'vitest'
import { xmlParser } from '../xml'
import { drawingColor, hexRgb, lumRgb, rgbHex, saturationModulate, shadeRgb, tintRgb, type Rgb } from '.'

test('colours are modified as documents show them', () => {
  const lum =
    (modulate: number, offset = 0) =>
    (rgb: Rgb) =>
      lumRgb(rgb, modulate, offset)
  // For 804040 the lightness is (128 + 64) / 510 and the saturation a third. Factor 0 leaves the
  // grey 96, or 60 in hexadecimal; factor 3 reaches full saturation, 192 and 0. The last row
  // ignores its base and checks that rounding and clamping wait until rgbHex.
  for (const [base, modify, result] of [
    ['4472C4', lum(0.75), '2F5597'],
    ['4472C4', lum(0.6, 0.4), '8FAADC'],
    ['FFFFFF', lum(0.85), 'D9D9D9'],
    ['70AD47', lum(1, 2), 'FFFFFF'],
    ['ed7d31', rgb => shadeRgb(rgb, 0.75), 'B25E25'],
    ['ED7D31', rgb => tintRgb(rgb, 0.6), 'F4B183'],
    ['804040', rgb => saturationModulate(rgb, 0), '606060'],
    ['804040', rgb => saturationModulate(rgb, 3), 'C00000'],
    ['123456', () => [-5, 127.5, 300], '0080FF'],
  ] as [string, (rgb: Rgb) => Rgb, string][])
    expect(rgbHex(modify(hexRgb(base)!)), base).toBe(result)
  expect(['12345', '#12345', '1234567', '', undefined].map(hexRgb)).toEqual(Array(5).fill(undefined))
})

test('colours of drawings come out as other programs draw them', () => {
  // The map sends tx1 to lt1, so it must give FEFEFE and not the black of dk1. With dk1 and
  // accent3 left out, the first falls back to black and the second to nothing.
  const palette = { theme: { accent1: '4472C4', accent2: '#4F81BD', lt1: 'FEFEFE' }, colorMap: { tx1: 'lt1' }, placeholder: '#ABCDEF' }
  for (const [color, hex, alpha = 1] of [
    ['a:schemeClr val="accent1"><a:shade val="50000"/>', '32538F'],
    ['a:srgbClr val="0066CC"><a:gamma/><a:shade val="46275"/><a:invGamma/>', '002F5E'],
    ['a:srgbClr val="0066CC"><a:gamma/><a:tint val="40000"/><a:invGamma/>', '99C2EB'],
    ['a:schemeClr val="accent1"><a:lumMod val="75000"/>', '2F5597'],
    ['a:srgbClr val="4472c4"><a:lumMod val="75000"/>', '2F5597'],
    ['a:schemeClr val="accent1"><a:tint val="40000"/>', 'CDD4EA'],
    ['a:schemeClr val="accent1"><a:satMod val="150000"/>', '2469E4'],
    ['a:prstClr val="navy">', '000080'],
    ['a:sysClr val="window">', 'FFFFFF'],
    ['a:sysClr val="windowText">', '000000'],
    ['a:sysClr val="window" lastClr="FDFDFD">', 'FDFDFD'],
    // Modifiers work in their order, as in the soft fills of older themes, but lightness is scaled before it is added to.
    ['a:schemeClr val="accent2"><a:tint val="50000"/><a:satMod val="300000"/>', 'A2C3FF'],
    ['a:schemeClr val="accent1"><a:lumOff val="80000"/><a:lumMod val="20000"/>', 'DAE3F3'],
    ['a:schemeClr val="accent1"><a:alpha val="50000"/>', '4472C4', 0.5],
    ['a:schemeClr val="tx1">', 'FEFEFE'],
    ['a:schemeClr val="bg1">', 'FEFEFE'],
    ['a:schemeClr val="dk1">', '000000'],
    ['a:schemeClr val="phClr">', 'ABCDEF'],
    ['a:schemeClr val="accent3">', undefined],
    ['a:prstClr val="constructor">', undefined],
    ['w14:schemeClr w14:val="accent1"><w14:lumMod w14:val="75000"/>', '2F5597'],
    ['schemeClr val="accent1"><lumMod val="75000"/>', '2F5597'],
  ] as const) {
    // The rows leave out the first bracket and the closing tag, whose name, prefix included, is
    // the text before the first blank.
    const [holder] = xmlParser.parse(`<a:solidFill><${color}</${color.split(' ')[0]}></a:solidFill>`)
    const found = drawingColor(holder, palette)
    expect(found && [rgbHex(found.rgb), found.alpha], color).toEqual(hex && [hex, alpha])
  }
})
