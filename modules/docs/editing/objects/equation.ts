// Equations: typed as text, shown as they are printed, and kept as the file's own markup.

import { NodeSelection, type Command, type EditorState } from 'prosemirror-state'
import type { PassthroughBlock } from '../../../../main/docx'
import { mathMLToOmml, ommlToLatex } from '../../../../main/office-graphics/math'
import type { PieceFields } from '../../records/runs'

/** Of what was typed; nothing when it cannot be read. Loads what reads it. */
export async function ommlOf(text: string): Promise<string | undefined> {
  const { default: temml } = await import('temml')
  try {
    return mathMLToOmml(temml.renderToString(text, { throwOnError: true }))
  } catch {
    return undefined
  }
}

/** The selected one as text, also where it is a paragraph of its own. */
export function equationAt({ selection }: EditorState): string | undefined {
  if (!(selection instanceof NodeSelection)) return undefined
  const { fields, block } = selection.node.attrs as { fields?: PieceFields; block?: PassthroughBlock | null }
  const omml = fields?.math?.omml ?? block?.formulaDisplay?.omml
  return omml && (block?.formulaDisplay?.latex ?? ommlToLatex(omml))
}

export function putEquation(omml: string): Command {
  return (state, dispatch) => {
    const { selection, schema, tr } = state
    const isBlock = selection instanceof NodeSelection && selection.node.isBlock
    const whole = isBlock ? `<m:oMathPara>${omml}</m:oMathPara>` : omml
    const piece = schema.node('piece', { fields: { text: '', math: { omml: whole } } satisfies PieceFields })
    if (isBlock && equationAt(state) === undefined) return false
    if (!isBlock && !selection.$from.parent.isTextblock) return false
    dispatch?.(
      (isBlock
        ? tr.replaceWith(selection.from, selection.to, schema.node('paragraph', null, piece))
        : tr.replaceSelectionWith(piece, true)
      ).scrollIntoView(),
    )
    return true
  }
}
