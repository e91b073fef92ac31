// The styles for tables that a presentation defines.

import { appendChildren, element, hasTag } from '../../../office-graphics/markup'
import { A_NS, XML_DECLARATION } from '../../../office-graphics/package'
import { PRESENTATION_PATH, type PackageArchive } from '../../model'
import { declareTypes, presentationType, relatePart } from '../parts'
import type { TableStylePreset } from './table-presets'

/** Medium, in the first accent: what other programs give new tables. They bring it themselves, as long as the presentation has a list of styles at all. */
export const DEFAULT_TABLE_STYLE_ID = '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}'

const PATH = 'ppt/tableStyles.xml'

/** Other programs know only the styles that the presentation defines. */
export function ensureTableStyle(archive: PackageArchive, { styleId, styleDefXml }: Partial<TableStylePreset>): void {
  if (!styleId || !styleDefXml) return
  const list = ensureStyleList(archive)
  if (!list.includes(styleId)) archive.writeText(PATH, appendChildren(list, styleDefXml))
}

/** Answers its text. */
export function ensureStyleList(archive: PackageArchive): string {
  const old = archive.readText(PATH)
  if (old !== null && hasTag(old, 'a:tblStyleLst')) return old
  const list = `${XML_DECLARATION}\n${element('a:tblStyleLst', { 'xmlns:a': A_NS, def: DEFAULT_TABLE_STYLE_ID })}`
  archive.writeText(PATH, list)
  if (old === null) {
    declareTypes(archive, { [PATH]: presentationType('tableStyles') })
    relatePart(archive, PRESENTATION_PATH, 'tableStyles', PATH)
  }
  return list
}
