// The theme part of a new package, with everything that the schema demands.

import type { ThemeColorSlot } from '../colors'
import { element } from '../markup'
import { XML_DECLARATION } from './declaration'
import { A_NS } from './namespaces'

export const DEFAULT_THEME_COLORS: Readonly<Record<ThemeColorSlot, string>> = {
  dk1: '000000',
  lt1: 'FFFFFF',
  dk2: '44546A',
  lt2: 'E7E6E6',
  accent1: '4472C4',
  accent2: 'ED7D31',
  accent3: 'A5A5A5',
  accent4: 'FFC000',
  accent5: '5B9BD5',
  accent6: '70AD47',
  hlink: '0563C1',
  folHlink: '954F72',
}

const SYSTEM_COLORS = '<a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1><a:lt1><a:sysClr val="window" lastClr="FFFFFF"/></a:lt1>'

export const THEME_CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.theme+xml'

interface NewTheme {
  majorFont?: string
  minorFont?: string
  eastAsianFont?: string
  /** The name of the colours. */
  name?: string
  /** Text and paper always have the colours of the system. */
  colors?: Partial<Record<ThemeColorSlot, string>>
}

export function newThemeXml({
  majorFont = 'Calibri Light',
  minorFont = 'Calibri',
  eastAsianFont = '',
  name = 'Office',
  colors = {},
}: NewTheme = {}): string {
  const fill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>'
  const lines = [6350, 12_700, 19_050].map(width => element('a:ln', { w: width }, fill)).join('')
  const [, , ...slots] = Object.entries({ ...DEFAULT_THEME_COLORS, ...colors }).map(([slot, color]) =>
    element(`a:${slot}`, {}, element('a:srgbClr', { val: color })),
  )
  const fonts = (group: string, latin: string): string =>
    element(
      group,
      {},
      element('a:latin', { typeface: latin }) + element('a:ea', { typeface: eastAsianFont }) + element('a:cs', { typeface: '' }),
    )
  const elements = [
    element('a:clrScheme', { name }, SYSTEM_COLORS + slots.join('')),
    element('a:fontScheme', { name: 'Office' }, fonts('a:majorFont', majorFont) + fonts('a:minorFont', minorFont)),
    element(
      'a:fmtScheme',
      { name: 'Office' },
      `<a:fillStyleLst>${fill.repeat(3)}</a:fillStyleLst><a:lnStyleLst>${lines}</a:lnStyleLst>` +
        `<a:effectStyleLst>${'<a:effectStyle><a:effectLst/></a:effectStyle>'.repeat(3)}</a:effectStyleLst>` +
        `<a:bgFillStyleLst>${fill.repeat(3)}</a:bgFillStyleLst>`,
    ),
  ]
  const theme = element('a:theme', { 'xmlns:a': A_NS, name: 'Office' }, element('a:themeElements', {}, elements.join('')))
  return `${XML_DECLARATION}\n${theme}`
}
