// The workbook's theme as it is now, and what takes its colours and fonts from it.

import type { CellStyle, WorkbookFile, WorkbookThemeState } from '../../../main/xlsx/contract'
import { tintedColor, type ThemeColorAt } from '../../../main/xlsx/package'
import type { Workbook } from '../model/workbook'
import type { OpenedFile } from './opened-file'

/** Light 1, dark 1, light 2, dark 2, accents 1 to 6, hyperlink, followed hyperlink: what a workbook without a theme is shown with. */
export const USUAL_COLORS = '#ffffff #000000 #e7e6e6 #44546a #4472c4 #ed7d31 #a5a5a5 #ffc000 #5b9bd5 #70ad47 #0563c1 #954f72'.split(' ')
const USUAL_FONTS = { major: 'Calibri Light', minor: 'Calibri' }

interface Themed {
  workbook: Workbook
  file: OpenedFile
}

export function themeColors({ workbook, file }: Themed): readonly string[] {
  return workbook.theme?.colors?.values ?? colorsInFile(file.record)
}

export function colorsInFile({ themeColors: colors = USUAL_COLORS }: WorkbookFile): readonly string[] {
  return colors
}

/** What series, slices and shapes take by themselves. */
export function accentColors(book: Themed): readonly string[] {
  return themeColors(book).slice(4, 10)
}

export function themeFonts({ workbook, file }: Themed): { major: string; minor: string } {
  return workbook.theme?.fonts ?? file.record.themeFonts ?? USUAL_FONTS
}

export function themeColorAt(book: Themed): ThemeColorAt {
  const colors = themeColors(book)
  return (slot, tint) => tintedColor(colors[slot] ?? '#000000', tint)
}

/** The file's formats, which follow a theme that the user has changed. */
export class ThemedStyles {
  readonly #styles: WorkbookFile['styles']
  readonly #changed = new WeakMap<WorkbookThemeState, (CellStyle | undefined)[]>()

  constructor({ styles }: WorkbookFile) {
    this.#styles = styles
  }

  at(index: number, theme: WorkbookThemeState | undefined): CellStyle | undefined {
    const style = this.#styles[index]
    if (!theme || !style) return style
    let changed = this.#changed.get(theme)
    if (!changed) this.#changed.set(theme, (changed = []))
    return (changed[index] ??= inTheme(style, theme))
  }
}

function inTheme(style: CellStyle, { colors, fonts }: WorkbookThemeState): CellStyle {
  const { fontScheme, fontColorTheme, fontColorTint = 0, fillColorTheme, fillColorTint = 0 } = style
  const fontColor = fontColorTheme === undefined ? undefined : colors?.values[fontColorTheme]
  const fillColor = fillColorTheme === undefined ? undefined : colors?.values[fillColorTheme]
  return {
    ...style,
    ...(fontScheme && fonts && { fontFamily: fonts[fontScheme] }),
    ...(fontColor && { fontColor: tintedColor(fontColor, fontColorTint) }),
    ...(fillColor && { fillColor: tintedColor(fillColor, fillColorTint) }),
  }
}
