// Small changes of any document, to see what a save makes of the rest.

import type { FinalBlock, ParagraphBlock, ParsedDocx } from '../../main/docx'

export const NEW_WORD = 'Fairchild & Sons'

const SPECIAL_RUNS = ['image', 'link', 'noteRef', 'math', 'ruby', 'refField', 'instrField', 'xeTerm']

export function unchangedBlocks({ blocks }: ParsedDocx): FinalBlock[] {
  return blocks.flatMap(block => (block.hidden ? [] : [{ kind: 'original', docxIndex: block.docxIndex }]))
}

/**
 * The first word of the first paragraph that has one outside of links, fields and the like. Parts of one content control are
 * left out: none of them is an element of its own.
 */
export function withNewWord({ blocks }: ParsedDocx): { block: ParagraphBlock; oldWord: string } | undefined {
  for (const block of blocks) {
    if (!('runs' in block) || block.blockRevision || block.sdtShell?.group !== undefined) continue
    const index = block.runs.findIndex(run => /\p{L}{2}/u.test(run.text) && Object.keys(run).every(key => !SPECIAL_RUNS.includes(key)))
    const run = block.runs[index]
    if (!run) continue
    const [oldWord] = /\p{L}{2,}/u.exec(run.text)!
    return { block: { ...block, runs: block.runs.with(index, { ...run, text: run.text.replace(oldWord, NEW_WORD) }) }, oldWord }
  }
  return undefined
}

/** Every save numbers tracked changes anew. */
export function withoutChangeIds(xml: string): string {
  return xml.replace(/(<w:(?:ins|del|moveFrom|moveTo|\w+Change)\s[^>]*?)w:id="\d+"/g, '$1')
}
