// Equations: typed as text, shown as they are printed, and kept as the file's own markup.

import { NodeSelection, type Command, type EditorState } from 'prosemirror-state'
import { mathMLToOmml, ommlToLatex } from '../../../../main/office-graphics/math'
import type { PieceFields } from '../../records/runs'

/** The equation that was typed; nothing when it cannot be read. Loads what reads it. */
export async function ommlOf(text: string): Promise<string | undefined> {
  const { default: temml } = await import('temml')
  try {
    return mathMLToOmml(temml.renderToString(text, { throwOnError: true }))
  } catch {
    return undefined
  }
}

/** The selected one as text. */
export function equationAt(state: EditorState): string | undefined {
  const omml = selectedOmml(state)
  return omml && ommlToLatex(omml)
}

/** Takes the place of the selected one, in its line or on lines of its own as that was. */
export function putEquation(omml: string): Command {
  return (state, dispatch) => {
    const { selection, schema, tr } = state
    if (!selection.$from.parent.isTextblock) return false
    const whole = selectedOmml(state)?.replace(/<m:oMath[\s>].*<\/m:oMath>/s, () => omml) ?? omml
    const fields: PieceFields = { text: '', math: { omml: whole } }
    dispatch?.(tr.replaceSelectionWith(schema.node('piece', { fields }), true).scrollIntoView())
    return true
  }
}

function selectedOmml({ selection }: EditorState): string | undefined {
  return selection instanceof NodeSelection ? (selection.node.attrs.fields as PieceFields | undefined)?.math?.omml : undefined
}
