// What the lists of fonts and sizes in toolbars and panels offer.

import { writtenNumber, type DropdownOption } from '../../page/ui'

export const USUAL_FONTS = [
  'Aptos',
  'Arial',
  'Calibri',
  'Cambria',
  'Courier New',
  'Georgia',
  'Segoe UI',
  'Tahoma',
  'Times New Roman',
  'Verdana',
]

/** Each written in itself. */
export function fontOptions(used: string, fonts: readonly string[] = USUAL_FONTS): DropdownOption[] {
  const options = fonts.map(name => ({ value: name, label: name, render: <span style={{ fontFamily: `'${name}'` }}>{name}</span> }))
  return withOption(options, used)
}

export function sizeOptions(sizes: readonly number[], used: string): DropdownOption[] {
  const all = new Set([...sizes, ...(used === '' ? [] : [Number(used)])])
  return [...all].toSorted((a, b) => a - b).map(size => ({ value: String(size), label: writtenNumber(size, 2) }))
}

/** What is there must be shown, also when nobody would choose it. Without a value, nothing is. */
export function withOption(options: readonly DropdownOption[], used: string): DropdownOption[] {
  return used === '' || options.some(({ value }) => value === used) ? [...options] : [{ value: used, label: used }, ...options]
}
