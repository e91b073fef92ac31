// The metadata that lets the results of a formula spill. Cells name it by its number; without it, programs keep the results in the cells
// that they took when they were stored.

import { ElementFinder, appendContent, editChild, elementsOf, rawAttr, setAttrs } from '../../../office-graphics/markup'
import { SHEET_NS, XML_DECLARATION, type PackageEditor } from '../../../office-graphics/package'
import { METADATA_CONTENT_TYPE, WORKBOOK_PATH } from '../workbook-parts'

const PATH = 'xl/metadata.xml'
const TYPE = 'XLDAPR'
/**
 * Handed to each editChild call below, so that a list the part does not have yet goes in at its
 * place among the others.
 */
const ORDER = ['metadataTypes', 'metadataStrings', 'mdxMetadata', 'futureMetadata', 'cellMetadata', 'valueMetadata', 'extLst']
const EMPTY = `${XML_DECLARATION}<metadata xmlns="${SHEET_NS}"/>`
const TYPE_XML =
  `<metadataType name="${TYPE}" minSupportedVersion="120000" copy="1" pasteAll="1" pasteValues="1" merge="1" splitFirst="1" ` +
  'rowColShift="1" clearFormats="1" clearComments="1" assign="1" coerce="1" cellMeta="1"/>'
const FUTURE_XML =
  `<futureMetadata name="${TYPE}" count="1"><bk><extLst><ext uri="{bdbb8cdc-fa1e-496e-a857-3c3f30c029c3}">` +
  '<xda:dynamicArrayProperties xmlns:xda="http://schemas.microsoft.com/office/spreadsheetml/2017/dynamicarray" fDynamic="1" fCollapsed="0"/>' +
  '</ext></extLst></bk></futureMetadata>'

/** Answers its number, and adds it to a workbook that has none. */
export async function arrayMetadata(editor: PackageEditor): Promise<number> {
  const path = await editor.relatedPart(WORKBOOK_PATH, 'sheetMetadata')
  // A workbook without the relationship, or with one that leads to no part, starts from the empty
  // root, so the same edits serve both cases.
  const stored = path !== undefined && editor.has(path) ? await editor.readText(path) : EMPTY
  const known = numberIn(stored)
  // Returns before anything is written, so a workbook that has the entry keeps its part as it is.
  if (known !== undefined) return known
  // Both are counted before the edits, because new items go last and are numbered from 1. With 2
  // types and 3 blocks stored, the new block gets t="3" and the answer is 4. Its v counts from 0
  // and means the one block inside FUTURE_XML.
  const types = elementsOf(stored, 'metadataType').length
  const blocks = cellBlocks(stored).length
  let xml = editChild(stored, ORDER, 'metadataTypes', list => withItem(list ?? '<metadataTypes/>', TYPE_XML, types + 1))
  xml = editChild(xml, ORDER, 'futureMetadata', others => `${others ?? ''}${FUTURE_XML}`)
  const block = `<bk><rc t="${types + 1}" v="0"/></bk>`
  xml = editChild(xml, ORDER, 'cellMetadata', list => withItem(list ?? '<cellMetadata/>', block, blocks + 1))
  if (path !== undefined && editor.has(path)) editor.write(path, xml)
  else {
    editor.add(PATH, xml)
    // Numbers of relationships may be promised to new sheets.
    await editor.addRelationships(WORKBOOK_PATH, [{ id: 'rIdMetadata', kind: 'sheetMetadata', target: 'metadata.xml' }])
    await editor.addContentTypes({ [PATH]: METADATA_CONTENT_TYPE })
  }
  return blocks + 1
}

/**
 * Finds the position of the type first, then the first cell block with a record that names this
 * position. Both count from 1, so a type position of 0 means that the type is not there.
 */
function numberIn(xml: string): number | undefined {
  const type = elementsOf(xml, 'metadataType').findIndex(element => rawAttr(element, 'name') === TYPE) + 1
  const at =
    type === 0 ? -1 : cellBlocks(xml).findIndex(block => elementsOf(block, 'rc').some(record => rawAttr(record, 't') === String(type)))
  return at < 0 ? undefined : at + 1
}

function cellBlocks(xml: string): string[] {
  return elementsOf(xml, 'cellMetadata').flatMap(list => elementsOf(list, 'bk'))
}

function withItem(list: string, item: string, count: number): string {
  const [element] = new ElementFinder(list).children(0, list.length)
  const { from, to, insert } = appendContent(list, element!, item)
  // The opening tag is read from the lengthened text, because a self-closed list has to be opened
  // before it can hold the item. Only then does the tag get its new count.
  const longer = list.slice(0, from) + insert + list.slice(to)
  const tag = longer.slice(0, longer.indexOf('>') + 1)
  return setAttrs(tag, { count }) + longer.slice(tag.length)
}
