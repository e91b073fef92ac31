// Content controls around several paragraphs. Each paragraph is a block of its own and holds a piece of the control's tags, which
// only together are XML.

import { groupedBy } from '../../../../common'
import type { ParsedDocx, SdtShell } from '../../model'
import type { FinalBlock } from './options'

type StoredBlocks = Pick<ParsedDocx, 'blocks'>

/** A paragraph or table of a control, and where it now is; several places are the parts that it was split into. */
interface Part {
  shell: SdtShell
  places: readonly number[]
}

const EMPTY_CONTROL = /<w:sdtContent>\s*<\/w:sdtContent>\s*<\/w:sdt>\s*$/

/** A control stays around what is left of its paragraphs. Where they come in another order, it goes, and they stay. */
export function withWholeControls(document: StoredBlocks, blocks: readonly FinalBlock[]): readonly FinalBlock[] {
  const inControls = document.blocks.flatMap(({ sdtShell }, index) => (sdtShell ? [{ shell: sdtShell, index }] : []))
  if (inControls.length === 0) return blocks
  const places = groupedBy(blocks.keys(), place => originOf(blocks[place]!))
  const shells = new Map<number, SdtShell | undefined>()
  for (const control of groupedBy(inControls, ({ shell, index }) => shell.group ?? `only ${index}`).values()) {
    const parts = control.map(({ shell, index }): Part => ({ shell, places: places.get(index) ?? [] }))
    const left = parts.flatMap(part => part.places)
    const stored = left.filter(place => !isSplitOff(blocks[place]!))
    const isWhole = left.every((place, at) => at === 0 || place > left[at - 1]!) && stored.every(place => shellOf(document, blocks[place]!))
    if (isWhole && parts.every(part => part.places.length === 1)) continue
    // Each copy of a paragraph has a control of its own, and what is filled in has it in the line.
    if (parts.length === 1 && (!isWhole || stored.length !== 1)) continue
    for (const place of left) shells.set(place, undefined)
    if (isWhole) for (const [place, shell] of shellsAround(parts)) shells.set(place, shell)
  }
  return shells.size === 0
    ? blocks
    : blocks.map((block, place) => (shells.has(place) ? withShell(document, block, shells.get(place)) : block))
}

/** The tags of parts that are gone are those of their neighbours. */
function shellsAround(parts: readonly Part[]): Map<number, SdtShell> {
  const shells = new Map<number, SdtShell>()
  let last: SdtShell | undefined
  let before = ''
  for (const { shell, places } of parts) {
    const { openXml, closeXml } = shell
    if (places.length > 0) {
      const start = { ...shell, openXml: (last ? '' : before) + openXml, closeXml: '' }
      last = places.length === 1 ? start : { ...shell, openXml: '' }
      last.closeXml = closeXml
      shells.set(places[0]!, start).set(places.at(-1)!, last)
    } else if (last) last.closeXml = withoutEmptyControl(last.closeXml + openXml + closeXml)
    else before = withoutEmptyControl(before + openXml + closeXml)
  }
  return shells
}

function withoutEmptyControl(tags: string): string {
  const from = EMPTY_CONTROL.test(tags) ? Math.max(tags.lastIndexOf('<w:sdt>'), tags.lastIndexOf('<w:sdt ')) : -1
  return from < 0 ? tags : withoutEmptyControl(tags.slice(0, from))
}

/** The element of the body that the block stands for. */
export function indexOf(block: FinalBlock): number | undefined {
  if (block.kind === 'generated') return block.block.docxIndex
  return 'docxIndex' in block ? block.docxIndex : undefined
}

function isSplitOff(block: FinalBlock): boolean {
  return block.kind === 'generated' && block.splitFrom !== undefined
}

function originOf(block: FinalBlock): number | undefined {
  return (block.kind === 'generated' ? block.splitFrom : undefined) ?? indexOf(block)
}

/** As far as the block still has it. */
function shellOf(document: StoredBlocks, block: FinalBlock): SdtShell | undefined {
  if (block.kind === 'generated') return block.block.sdtShell
  const shell = document.blocks[indexOf(block) ?? -1]?.sdtShell
  if (block.kind !== 'xml' || !shell) return shell
  return block.xml.startsWith(shell.openXml) && block.xml.endsWith(shell.closeXml) ? shell : undefined
}

function withShell(document: StoredBlocks, block: FinalBlock, shell: SdtShell | undefined): FinalBlock {
  if (block.kind === 'generated') return { ...block, block: { ...block.block, sdtShell: shell } }
  const old = shellOf(document, block)
  if (!old) return block
  const docxIndex = indexOf(block)!
  const xml = block.kind === 'xml' ? block.xml : document.blocks[docxIndex]!.originalXml
  const content = xml.slice(old.openXml.length, xml.length - old.closeXml.length)
  return { ...block, kind: 'xml', xml: (shell?.openXml ?? '') + content + (shell?.closeXml ?? ''), docxIndex }
}
