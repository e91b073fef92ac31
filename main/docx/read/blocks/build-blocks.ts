// The elements of a text, such as the body, as blocks.

import type { BodyElement, BuildContext, DocBlock } from '../../model'
import { buildBlock, controlLabel } from './build-block'
import { sdtMeta, splitSdtParts } from './content-controls'

/** A content control around several paragraphs gives a block for each; `elements` has one entry for each block. */
export async function buildBlocks(
  textElements: readonly BodyElement[],
  textXml: string,
  context: BuildContext,
): Promise<{ blocks: DocBlock[]; elements: BodyElement[] }> {
  const blocks: DocBlock[] = []
  const elements: BodyElement[] = []
  let group = 0
  for (const element of textElements) {
    const { start } = element
    const xml = textXml.slice(start, element.end)
    const parts = element.name === 'w:sdt' || element.name === 'w:customXml' ? splitSdtParts(xml) : undefined
    if (!parts) {
      // The index is the number of blocks so far, not the place in `textElements`, because one
      // control can give several blocks.
      blocks.push(await buildBlock(element, blocks.length, xml, context))
      elements.push(element)
      continue
    }
    const meta = sdtMeta(xml)
    for (const part of parts) {
      const child = { name: part.name, start: start + part.childStart, end: start + part.childEnd }
      const block = await buildBlock(child, blocks.length, xml.slice(part.childStart, part.childEnd), context)
      // For paragraphs at 40–60 and 60–90 in a control of 110 characters, the parts are 0–60 and
      // 60–110. The first opens with 0–40 and closes with nothing; the second opens with nothing
      // and closes with 90–110.
      blocks.push({
        ...block,
        originalXml: xml.slice(part.start, part.end),
        label: block.label ?? controlLabel(meta),
        sdtShell: { ...meta, openXml: xml.slice(part.start, part.childStart), closeXml: xml.slice(part.childEnd, part.end), group },
      })
      // Covers the part with its share of the shell, unlike `child` above, so that it matches
      // `originalXml`.
      elements.push({ name: part.name, start: start + part.start, end: start + part.end })
    }
    // Counts split controls only.
    group++
  }
  return { blocks, elements }
}
