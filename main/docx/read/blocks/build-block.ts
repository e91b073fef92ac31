// One element of the body as a block.

import { TagCursor, readAttr, splitXmlChildren, startTags } from '../../../office-graphics/markup'
import {
  joined,
  present,
  type BlockBase,
  type BodyElement,
  type BuildContext,
  type DocBlock,
  type RevisionRecord,
  type TableBlock,
} from '../../model'
import { ownTableRevision, withWholeParagraphRevision } from '../../parts/revisions'
import { filled } from '../formats/property-values'
import { withOldLooks } from '../../parts/old-looks'
import { extractTable } from '../tables/table'
import { hasPageBreak } from '../text/element-text'
import { isBlank, plainText } from '../text/visible-text'
import { parseSdtBlock, parseSdtTable } from './content-controls'
import { addDrawingsOfTable, holdsDrawing } from './drawn-runs'
import { buildParagraphBlock } from './paragraph-block'
import { passthroughBlock } from './paragraph-reading'

/** Marks between paragraphs that show nothing. */
const MARKERS = new Set([
  'w:bookmarkStart',
  'w:bookmarkEnd',
  'w:commentRangeStart',
  'w:commentRangeEnd',
  'w:proofErr',
  'w:permStart',
  'w:permEnd',
  'w:moveFromRangeStart',
  'w:moveFromRangeEnd',
  'w:moveToRangeStart',
  'w:moveToRangeEnd',
  'w:customXmlInsRangeStart',
  'w:customXmlInsRangeEnd',
  'w:customXmlDelRangeStart',
  'w:customXmlDelRangeEnd',
])
/**
 * Limits the preview of tables only; the other previews built here keep their full text.
 */
const PREVIEW_CHARS = 120

/** The element's place serves to look up its section and page. */
export async function buildBlock(element: BodyElement, index: number, xml: string, context: BuildContext): Promise<DocBlock> {
  // The index gives both the id and `docxIndex`, so a caller must not use one twice. `originalXml`
  // keeps the markup as it was handed in, even where a branch below reads an altered or unwrapped
  // copy.
  const base: BlockBase = { id: `b${index}`, docxIndex: index, originalXml: xml }
  const { name } = element
  switch (name) {
    case 'w:p':
      return withWholeParagraphRevision(await buildParagraphBlock(base, element, xml, context), xml)
    case 'w:tbl': {
      // The table is read from the markup that comes with the revision, if there is one, while
      // `base` still holds the original.
      const revised = ownTableRevision(xml)
      const block = await tableBlock(base, revised?.xml ?? xml, context)
      return revised ? { ...block, blockRevision: revised.blockRevision } : block
    }
    case 'w:sectPr':
      return passthroughBlock(base, 'Section properties', { hidden: true })
    case 'w:sdt':
    case 'w:customXml':
      return controlBlock(base, element, xml, context)
    case 'w:ins':
    case 'w:del': {
      // Nothing comes back when the change holds neither a paragraph nor a table, for instance
      // only a bookmark. Then `break` leads to the general passthrough at the end, labelled
      // `w:ins` or `w:del`.
      const block = await wrappedBlock(element, index, xml, context)
      if (block) return block
      break
    }
    case 'w:br':
      // Only a page break is shown; a column break becomes an invisible marker.
      return hasPageBreak(xml)
        ? passthroughBlock(base, 'Page break', { fieldDisplay: { kind: 'pageBreak' } })
        : passthroughBlock(base, name, { invisibleMarker: true })
    default:
  }
  // Elements outside the list may hold words, so those get a preview instead of being marked
  // invisible.
  return MARKERS.has(name)
    ? passthroughBlock(base, name, { invisibleMarker: true })
    : passthroughBlock(base, name, { previewText: plainText(xml) })
}

/** Rows of nested tables count; the cells are those of the first row. */
function tableSummary(tableXml: string): Pick<TableBlock, 'label' | 'previewText'> {
  // Without a closed row the whole table is searched for cells. For rows of two, one and one cells
  // the label becomes `Table 3×2`.
  const firstRowEnd = tableXml.indexOf('</w:tr>')
  const rows = startTags(tableXml, 'w:tr').length
  const cells = startTags(firstRowEnd < 0 ? tableXml : tableXml.slice(0, firstRowEnd), 'w:tc').length
  return { label: `Table ${rows}\u00d7${cells}`, previewText: plainText(tableXml).slice(0, PREVIEW_CHARS) }
}

async function tableBlock(base: BlockBase, tableXml: string, context: BuildContext): Promise<TableBlock> {
  const table = extractTable(tableXml, context)
  // The result of the call is not used: the drawings are put into `table` itself, so this must be
  // awaited before the block is put together.
  if (table && holdsDrawing(tableXml)) await addDrawingsOfTable(table, context)
  // A second reading of the same table with its earlier formatting, made only when `withOldLooks`
  // returns markup.
  const oldXml = withOldLooks(tableXml)
  const oldTable = oldXml && extractTable(oldXml, context)
  return joined<TableBlock>(base, { type: 'table' }, tableSummary(tableXml), { table }, oldTable ? { oldTable } : {})
}

/**
 * A paragraph or table that was inserted or deleted as a whole, with an element of the change around it. Where that holds several,
 * they are carried over together, since a block shows and replaces only one.
 */
async function wrappedBlock(element: BodyElement, index: number, xml: string, context: BuildContext): Promise<DocBlock | undefined> {
  const tags = new TagCursor(xml)
  tags.next()
  // After one `next` the cursor stands behind the opening tag, and the last `</` starts the
  // closing one, so the slice is the content alone. Bookmarks and the like are filtered out here
  // but survive in `originalXml`.
  const children = splitXmlChildren(xml.slice(tags.to, xml.lastIndexOf('</'))).filter(({ name }) => name === 'w:p' || name === 'w:tbl')
  const [inner] = children
  if (!inner) return undefined
  const blockRevision = present<RevisionRecord>({
    kind: element.name === 'w:ins' ? 'ins' : 'del',
    author: readAttr(tags.text, 'w:author') ?? '',
    date: filled(readAttr(tags.text, 'w:date')),
    id: filled(readAttr(tags.text, 'w:id')),
  })
  const base: BlockBase = { id: `b${index}`, docxIndex: index, originalXml: xml, blockRevision }
  if (children.length > 1) return passthroughBlock(base, element.name, { previewText: plainText(xml) })
  // `base` is spread last so that the outer markup and the revision of the wrapper win over those
  // of the inner block. Spread first, `originalXml` would lose the `w:ins` or `w:del` around it.
  // The element keeps the wrapper's offsets and changes only its name, which picks the branch.
  return { ...(await buildBlock({ ...element, name: inner.name }, index, inner.xml, context)), ...base }
}

/** A content control that holds one paragraph or one table, or nothing that can be told apart. */
async function controlBlock(base: BlockBase, element: BodyElement, xml: string, context: BuildContext): Promise<DocBlock> {
  // The table goes first because `parseSdtTable` itself steps back when a paragraph precedes it;
  // asked first, `parseSdtBlock` would find a paragraph inside a cell.
  const table = parseSdtTable(xml)
  if (table) return { ...(await tableBlock(base, table.tableXml, context)), sdtShell: table.shell }
  const single = parseSdtBlock(xml)
  if (single) {
    const { shell, pXml } = single
    const block = await buildBlock({ ...element, name: 'w:p' }, base.docxIndex, pXml, context)
    // The inner block was built from the paragraph alone, so `originalXml` is set back to the
    // whole control. A label of its own, such as `TOC entry`, goes before the control's alias.
    return { ...block, originalXml: xml, sdtShell: shell, label: block.label ?? controlLabel(shell) }
  }
  const previewText = plainText(xml)
  // The pattern wants a space or `>` after `pict`, so that the property `w:picture` does not pass
  // for a drawing.
  const isEmpty = isBlank(previewText) && !/<w:(?:drawing|pict[\s>])/.test(xml)
  return passthroughBlock(base, 'Content control', isEmpty ? { invisibleMarker: true } : { previewText })
}

/** For blocks that have no label of their own. */
export function controlLabel({ alias, tag }: { alias: string; tag: string }): string {
  // `||` and not `??`, since `sdtMeta` gives empty strings for a missing alias or tag.
  return alias || tag || 'Content control'
}
