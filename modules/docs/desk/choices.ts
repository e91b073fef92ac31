// What toolbar and panel offer for text.

import type { Texts } from '../../../page/strings'
import { writtenNumber, type DropdownOption } from '../../../page/ui'
import { useStore, withOption } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { HIGHLIGHTS } from '../look/text-css'
import type { DocsKey } from '../strings'

export const SIZES = [8, 9, 10, 10.5, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48, 72]
const LINE_SPACINGS = ['1', '1.15', '1.5', '2', '2.5']
const FONTS = ['Arial', 'Calibri', 'Cambria', 'Courier New', 'Garamond', 'Georgia', 'Times New Roman', 'Verdana']
/** Two rows. */
export const TEXT_COLOURS =
  '000000 404040 7F7F7F BFBFBF FFFFFF 1F3864 2F5496 0563C1 C00000 FF0000 ED7D31 FFC000 70AD47 375623 00B0F0 7030A0'
    .split(' ')
    .map(value => ({ value, css: `#${value}` }))

const MOST_STYLES = 40
const HEADING = /^heading ?([1-9])$/i
const TITLE = /^title$/i

export const CELL_COLOURS = 'F2F2F2 D9D9D9 DDEBF7 E2EFDA FFF2CC FCE4D6'.split(' ').map(value => ({ value, css: `#${value}` }))

export const HIGHLIGHT_COLOURS = Object.entries(HIGHLIGHTS).map(([value, css]) => ({ value, css }))

/** The styles to choose from, also when some are added, and the `used` one. */
export function useStyles(editor: DocsEditor, t: Texts<DocsKey>, used: string): DropdownOption[] {
  useStore(editor, ({ state }) => state.doc.attrs.styling)
  const options = styleOptions(editor, t)
  const style = options.some(({ value }) => value === used) ? undefined : editor.shown.styles.get(used)
  return style ? [{ value: used, label: styleName(style.name, t) }, ...options] : withOption(options, used)
}

/** In the order of the file, title and headings first. The default style stands for none: it is the text that nobody has given another. */
function styleOptions({ shown }: DocsEditor, t: Texts<DocsKey>): DropdownOption[] {
  const styles = [...shown.styles.values()].filter(
    ({ type, name, styleId, semiHidden, isDefault, qFormat }) =>
      type === 'paragraph' &&
      !semiHidden &&
      !isDefault &&
      (qFormat || HEADING.test(name) || shown.usedStyles.has(styleId)) &&
      !/^toc /i.test(name),
  )
  const levelOf = (name: string): number => (TITLE.test(name) ? 0 : Number(HEADING.exec(name)?.[1] ?? 7))
  return [
    { value: '', label: t('normalText') },
    ...styles
      .filter(({ name }) => !HEADING.test(name) || levelOf(name) <= 6)
      .toSorted((a, b) => Math.min(7, levelOf(a.name)) - Math.min(7, levelOf(b.name)))
      .slice(0, MOST_STYLES)
      .map(({ styleId, name }) => ({ value: styleId, label: styleName(name, t) })),
  ]
}

/** The file's names of title and headings are English; others are shown as they are, with a capital letter. */
export function styleName(name: string, t: Texts<DocsKey>): string {
  if (TITLE.test(name)) return t('titleStyle')
  const level = Number(HEADING.exec(name)?.[1])
  return level ? t('heading', { level }) : name.replace(/^./, letter => letter.toUpperCase())
}

export function fontsOf({ shown }: DocsEditor): string[] {
  const named = (shown.fontTable ?? []).map(font => font.name).filter(name => !/symbol|wingdings|webdings/i.test(name))
  return [...new Set([...named, ...FONTS])].toSorted()
}

/** In lines; `current` is one of them, whatever it is. */
export function lineSpacings(current = ''): DropdownOption[] {
  const spacings = LINE_SPACINGS.includes(current) || current === '' ? LINE_SPACINGS : [current, ...LINE_SPACINGS]
  return spacings.map(value => ({ value, label: writtenNumber(Number(value), 2) }))
}
