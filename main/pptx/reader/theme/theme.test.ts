import { expect, test } from 'vitest'
import { THEME } from '../../../../test/fakes/pptx'
import { resolveFontRef } from '../../../office-graphics/themes'
import { xmlParser } from '../../../office-graphics/xml'
import type { Theme } from '../../model'
import { parseClrMap } from './color-map'
import { resolveColorNodeWithTheme } from './colors'
import { parseTheme, themeWithOverride } from './theme'

test('colours are modified in a fixed order and keep their alpha', () => {
  const theme: Theme = { ...parseTheme(THEME), clrMap: { bg1: 'dk1', tx1: 'lt1' } }
  delete theme.colors.accent6
  for (const [color, result] of [
    ['srgbClr val="4472c4"><a:lumMod val="75000"/>', '#2F5597'],
    ['schemeClr val="accent1"><a:lumMod val="60000"/><a:lumOff val="40000"/>', '#8FAADC'],
    ['schemeClr val="accent1"><a:lumOff val="80000"/><a:lumMod val="20000"/>', '#DAE3F3'],
    ['schemeClr val="accent1"><a:alpha val="50000"/>', '#4472C480'],
    ['schemeClr val="accent1"><a:alpha val="100000"/>', '#4472C4'],
    ['schemeClr val="accent1"><a:satMod val="150000"/>', '#2469E4'],
    ['srgbClr val="FF0000"><a:tint val="50000"/>', '#FFBABA'],
    ['srgbClr val="FFFFFF"><a:shade val="50000"/>', '#BABABA'],
    ['srgbClr val="FF0000"><a:hueOff val="-7200000"/>', '#0000FF'],
    ['schemeClr val="bg1">', '#111111'],
    ['schemeClr val="tx2">', '#222222'],
    ['schemeClr val="phClr">', '#ABCDEF'],
    ['schemeClr val="accent6">', undefined],
    ['schemeClr val="constructor">', undefined],
    ['sysClr val="windowText">', '#000000'],
    ['prstClr val="medAquamarine">', '#66CDAA'],
    ['prstClr val="DarkBlue">', undefined],
  ] as const) {
    const [holder] = xmlParser.parse(`<a:solidFill><a:${color}</a:${color.split(' ')[0]}></a:solidFill>`)
    expect(resolveColorNodeWithTheme(holder, theme, '#ABCDEF'), color).toBe(result)
  }
})

test('a slide replaces the colour map of its master whole, unless it says to keep it', () => {
  const master = '<p:clrMap bg1="lt1" tx1="dk1"/>'
  const own = '<a:overrideClrMapping bg1="dk1"/>'
  expect(parseClrMap(master, null, '<a:masterClrMapping/>')).toEqual({ bg1: 'lt1', tx1: 'dk1' })
  expect(parseClrMap(master, own, '<a:masterClrMapping/>')).toEqual({ bg1: 'dk1' })
  expect(parseClrMap(master, own, '<a:overrideClrMapping tx1="lt2"/>')).toEqual({ tx1: 'lt2' })
  expect(parseClrMap()).toBeUndefined()
})

test('a chart may replace parts of the theme', () => {
  const base: Theme = { ...parseTheme(THEME), clrMap: { bg1: 'dk1' } }
  const colors = '<a:clrScheme><a:dk1><a:srgbClr val="abcdef"/></a:dk1></a:clrScheme>'
  const merged = themeWithOverride(base, `<a:themeOverride>${colors}</a:themeOverride>`)
  expect(merged).toEqual({ ...base, colors: { ...base.colors, dk1: '#ABCDEF' } })
  expect(['<other/>', 'no XML'].map(xml => themeWithOverride(undefined, xml))).toEqual([{ colors: {} }, { colors: {} }])
  expect(['+mj-lt', '+mn-ea', '+xx-yy', 'Arial', ''].map(name => resolveFontRef(name, base))).toEqual([
    'Head',
    'Text',
    'Text',
    'Arial',
    undefined,
  ])
})
