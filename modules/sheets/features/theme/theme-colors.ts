// The colours of the workbook's theme as it is now.

import { tintedColor, type ThemeColorAt } from '../../../../main/xlsx/package'
import type { Book } from '../../book/book'

/** Light 1, dark 1, light 2, dark 2, accents 1 to 6, hyperlink, followed hyperlink: what a workbook without a theme is shown with. */
const USUAL = '#ffffff #000000 #e7e6e6 #44546a #4472c4 #ed7d31 #a5a5a5 #ffc000 #5b9bd5 #70ad47 #0563c1 #954f72'.split(' ')

export function themeColors({ workbook, file }: Book): readonly string[] {
  return workbook.theme?.colors?.values ?? file.record.themeColors ?? USUAL
}

export function themeColorAt(book: Book): ThemeColorAt {
  const colors = themeColors(book)
  return (slot, tint) => tintedColor(colors[slot] ?? '#000000', tint)
}
