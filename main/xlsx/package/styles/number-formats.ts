// The number formats of cells, read without changing any.

import { ElementFinder, indexAttr, readAttr, readRoot } from '../../../office-graphics/markup'
import { DEFAULT_SHORT_DATE, builtInFormat } from '../../number-format'

/** The code of a number format, undefined for "General". Some built-in formats differ by language. */
export type NumberFormat = (locale: string) => string | undefined

/** The formats of numbers of all cell formats, in their order. */
export function readNumberFormats(stylesXml: string, shortDate = DEFAULT_SHORT_DATE): NumberFormat[] {
  const root = readRoot(stylesXml)
  const finder = new ElementFinder(stylesXml)
  const tagsOf = (section: string, entry: string): string[] => {
    const list = root?.children.find(({ name }) => name === section)
    return list
      ? Array.from(finder.all(entry, list.contentFrom, list.contentTo), ({ from, contentFrom }) => stylesXml.slice(from, contentFrom))
      : []
  }
  const codes = new Map(tagsOf('numFmts', 'numFmt').map(tag => [indexAttr(tag, 'numFmtId'), readAttr(tag, 'formatCode')]))
  return tagsOf('cellXfs', 'xf').map(tag => {
    const id = indexAttr(tag, 'numFmtId') ?? 0
    return locale => codes.get(id) ?? builtInFormat(id, locale, shortDate)
  })
}
