// The styles for tables that a presentation defines.

import { appendChildren, element, elementsOf, findElements, firstTag, hasTag, readAttr, startTags } from '../../../office-graphics/markup'
import { A_NS, XML_DECLARATION } from '../../../office-graphics/package'
import { PRESENTATION_PATH, type PackageArchive } from '../../model'
import { OWN_STYLE_ID } from '../../reader'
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

/** The definitions of the styles that these tables name, for another presentation, with that of new tables. */
export function tableStylesOf(archive: PackageArchive, xml: string): string[] {
  const named = stylesNamedIn(xml)
  const list = named.length > 0 ? (archive.readText(PATH) ?? '') : ''
  const wanted = [...named, DEFAULT_TABLE_STYLE_ID]
  return elementsOf(list, 'a:tblStyle').filter(style => wanted.includes(styleIdOf(style)))
}

/**
 * For tables that were copied with `tableStylesOf`. A presentation that defines a style of another program means its defined ones alone
 * from then on. So where it defines none, they come along only if no table loses its look by that, nor a new one.
 */
export function bringTableStyles(archive: PackageArchive, xml: string, styles: readonly string[] = []): void {
  if (!hasTag(xml, 'a:tableStyleId')) return
  const list = ensureStyleList(archive)
  const known = startTags(list, 'a:tblStyle').map(styleIdOf)
  const isOwn = (id: string): boolean => id.startsWith(OWN_STYLE_ID)
  const defined = [...known, ...styles.map(styleIdOf)]
  const takesAll = !known.every(isOwn) || [DEFAULT_TABLE_STYLE_ID, ...stylesInUse(archive)].every(id => defined.includes(id))
  const added = styles.filter(style => !known.includes(styleIdOf(style)) && (takesAll || isOwn(styleIdOf(style))))
  if (added.length > 0) archive.writeText(PATH, appendChildren(list, added.join('')))
}

function stylesInUse(archive: PackageArchive): string[] {
  const parts = [...archive.entries.keys()].filter(path => /^ppt\/slide(?:s|Layouts|Masters)\/[^/]+\.xml$/.test(path))
  return parts.flatMap(path => stylesNamedIn(archive.readText(path) ?? ''))
}

function stylesNamedIn(xml: string): string[] {
  return findElements(xml, 'a:tableStyleId').map(({ contentFrom, contentTo }) => xml.slice(contentFrom, contentTo).trim())
}

function styleIdOf(style: string): string {
  return readAttr(firstTag(style, 'a:tblStyle'), 'styleId') ?? ''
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
