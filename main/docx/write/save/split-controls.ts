// Content controls around several paragraphs. Each paragraph is a block of its own and holds a piece of the control's tags, which
// only together are XML.

import type { ParsedDocx, SdtShell } from '../../model'
import { TagCursor } from '../../../office-graphics/markup'
import type { FinalBlock } from './options'

/** Where the blocks that are left no longer make up a control, it goes, and its paragraphs stay. */
export function withWholeControls(document: Pick<ParsedDocx, 'blocks'>, blocks: readonly FinalBlock[]): readonly FinalBlock[] {
  if (!document.blocks.some(block => block.sdtShell?.group !== undefined)) return blocks
  const tags = new Map<number, string>()
  const groupOf = (block: FinalBlock): number | undefined => document.blocks[indexOf(block) ?? -1]?.sdtShell?.group
  for (const block of blocks) {
    const group = groupOf(block)
    const { openXml = '', closeXml = '' } = shellOf(document, block) ?? {}
    if (group !== undefined) tags.set(group, (tags.get(group) ?? '') + openXml + closeXml)
  }
  const broken = new Set(Array.from(tags).flatMap(([group, xml]) => (isBalanced(xml) ? [] : [group])))
  return blocks.map(block => (broken.has(groupOf(block) ?? -1) ? withoutShell(document, block) : block))
}

/** The element of the body that the block stands for. */
export function indexOf(block: FinalBlock): number | undefined {
  if (block.kind === 'generated') return block.block.docxIndex
  return 'docxIndex' in block ? block.docxIndex : undefined
}

/** As far as the block still has it. */
function shellOf(document: Pick<ParsedDocx, 'blocks'>, block: FinalBlock): SdtShell | undefined {
  if (block.kind === 'generated') return block.block.sdtShell
  const shell = document.blocks[indexOf(block) ?? -1]?.sdtShell
  if (block.kind !== 'xml' || !shell) return shell
  return block.xml.startsWith(shell.openXml) && block.xml.endsWith(shell.closeXml) ? shell : undefined
}

function withoutShell(document: Pick<ParsedDocx, 'blocks'>, block: FinalBlock): FinalBlock {
  const shell = shellOf(document, block)
  if (!shell) return block
  if (block.kind === 'generated') return { ...block, block: { ...block.block, sdtShell: undefined } }
  const docxIndex = indexOf(block)!
  const xml = block.kind === 'xml' ? block.xml : document.blocks[docxIndex]!.originalXml
  return { ...block, kind: 'xml', xml: xml.slice(shell.openXml.length, xml.length - shell.closeXml.length), docxIndex }
}

function isBalanced(xml: string): boolean {
  const open: string[] = []
  for (const tags = new TagCursor(xml); tags.next();) {
    if (tags.kind === 'open') open.push(tags.name)
    else if (tags.kind === 'close' && open.pop() !== tags.name) return false
  }
  return open.length === 0
}
