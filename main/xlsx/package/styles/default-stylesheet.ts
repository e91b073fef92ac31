// The stylesheet for packages that come without one.

import { SHEET_NS, XML_DECLARATION, type PackageEditor } from '../../../office-graphics/package'
import { ElementFinder, editChild } from '../../../office-graphics/markup'
import { STYLESHEET_ORDER } from '../markup/schema-orders'
import { STYLES_CONTENT_TYPE, WORKBOOK_PATH } from '../workbook-parts'

/** What every format stands on. */
const BASE_SECTIONS = {
  fonts: '<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts>',
  fills: '<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>',
  borders: '<borders count="1"><border/></borders>',
  cellStyleXfs: '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
  cellXfs: '<cellXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/></cellXfs>',
}

export const DEFAULT_STYLESHEET_XML = [
  XML_DECLARATION,
  `<styleSheet xmlns="${SHEET_NS}">`,
  ...Object.values(BASE_SECTIONS),
  '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
  '</styleSheet>',
].join('')

/** A stylesheet may be empty, or have only some of its sections. */
export function withBaseSections(stylesheetXml: string): string {
  const finder = new ElementFinder(stylesheetXml)
  const isFilled = (section: string): boolean => {
    const stored = finder.next(section)
    return stored !== undefined && !finder.children(stored.contentFrom, stored.contentTo).next().done
  }
  const missing = Object.entries(BASE_SECTIONS).filter(([section]) => !isFilled(section))
  return missing.reduce((xml, [section, text]) => editChild(xml, STYLESHEET_ORDER, section, () => text), stylesheetXml)
}

/** Where the workbook says that its formats are, whether or not that part exists. */
export async function stylesheetPath(editor: PackageEditor): Promise<string> {
  return (await editor.relatedPart(WORKBOOK_PATH, 'styles')) ?? 'xl/styles.xml'
}

/** `reservedIds` are relationship ids that sheets added by the same save will take later. */
export async function addDefaultStylesheet(editor: PackageEditor, reservedIds: readonly string[]): Promise<void> {
  const path = await stylesheetPath(editor)
  editor.add(path, DEFAULT_STYLESHEET_XML)
  if ((await editor.relatedPart(WORKBOOK_PATH, 'styles')) === undefined) {
    const highest = Math.max(await editor.maxRelationshipId(WORKBOOK_PATH), ...reservedIds.map(id => Number(id.replace('rId', ''))))
    await editor.addRelationships(WORKBOOK_PATH, [{ id: `rId${highest + 1}`, kind: 'styles', target: 'styles.xml' }])
  }
  await editor.addContentTypes({ [path]: STYLES_CONTENT_TYPE })
}
