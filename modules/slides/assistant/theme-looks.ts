// What a model adds without telling its look gets that of the theme, as it does when the user adds it.

import type { EditOp, EditResult } from '../../../main/hosts/slides/channels'
import { contrast, hexRgb } from '../../../main/office-graphics/colors'
import type { DeckEditor } from '../deck/deck-editor'
import { LINE_EMU } from '../editing/drawn'
import { dressDiagram } from '../editing/inserting'
import { newColours } from '../editing/new-colours'

const LINE = /line|connector/i
const WHITE = '#FFFFFF'

/** Without one, a shape would be nothing but its words, which stand in its middle. */
export function withThemeLook({ snapshot }: DeckEditor, op: EditOp, slideId: string | undefined): EditOp {
  if (op.op !== 'addElement' || op.kind === 'textbox') return op
  const { fill, text } = newColours({ snapshot: { ...snapshot, slideId } })
  const isPlain = op.fill === undefined && op.stroke === undefined
  if (LINE.test(String(op.kind))) return isPlain ? { ...op, stroke: { color: text, widthEmu: LINE_EMU } } : op
  const isDark = onDark(op.fill, text)
  return { ...op, ...(isPlain && { fill }), ...(isDark && { paragraphs: inWhite(op.paragraphs) }), bodyPr: { anchor: 'ctr' } }
}

function onDark(fill: unknown, text: string): boolean {
  const [behind, white, dark] = [String(fill), WHITE, text].map(colour => hexRgb(colour.slice(1)))
  return !!behind && !!white && !!dark && contrast(behind, white) > contrast(behind, dark)
}

/** Words with a colour of their own keep it. */
function inWhite(paragraphs: unknown): unknown {
  if (!Array.isArray(paragraphs)) return paragraphs
  return paragraphs.map((paragraph: { runs?: object[] }) => ({
    ...paragraph,
    ...(Array.isArray(paragraph.runs) && { runs: paragraph.runs.map(run => ({ color: WHITE, ...run })) }),
  }))
}

export async function dressDiagrams(
  editor: DeckEditor,
  ops: readonly EditOp[],
  { records = [] }: EditResult,
  slideIdOf: (op: EditOp) => string | undefined,
  step: string,
): Promise<void> {
  for (const [index, op] of ops.entries()) {
    const [el] = records[index]?.created ?? []
    if (op.op === 'addSmartArt' && el !== undefined) await dressDiagram(editor, { slideId: slideIdOf(op), step }, el, op.layout)
  }
}
