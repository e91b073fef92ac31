// How the selected paragraphs stand. The fields show the first of them.

import { useStore } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { selectedParagraphs, setAlignment, setParagraphFormat, type ParagraphChange } from '../editing/paragraph-format'
import type { ParagraphAttrs } from '../look/paragraph-look'
import type { GroupProps } from './group'
import { ParagraphFields, paragraphValues, type LengthName, type ParagraphValues } from './ParagraphFields'

const FIELDS = {
  indentLeft: 'indentLeft',
  indentRight: 'indentRight',
  firstLine: 'indentFirstLine',
  before: 'spaceBefore',
  after: 'spaceAfter',
} as const satisfies Record<LengthName, keyof ParagraphChange>

export function ParagraphGroup({ desk: { editor } }: GroupProps) {
  const values = useStore(editor, () => valuesHere(editor))
  const set = (change: ParagraphChange): void => void editor.run(setParagraphFormat(change))
  const setLength = (name: LengthName, twips: number | undefined): void =>
    set({
      [FIELDS[name]]: twips,
      ...(name === 'before' && { spaceBeforeAuto: undefined }),
      ...(name === 'after' && { spaceAfterAuto: undefined }),
    })
  const change = ({ align, line, lineRule, ...rest }: Partial<ParagraphValues>): void => {
    if (align) editor.run(setAlignment(align, editor.look))
    if (line !== undefined) set(lineRule === 'auto' ? automaticLine(line) : { lineRule, lineRawTwips: line, lineSpacing: undefined })
    for (const [name, value] of Object.entries(rest)) {
      if (typeof value === 'boolean') set({ [name]: value })
      else setLength(name as LengthName, value)
    }
  }
  return <ParagraphFields values={values} onChange={change} onClear={name => setLength(name, undefined)} />
}

function automaticLine(line: number): ParagraphChange {
  return { lineRule: 'auto', lineSpacing: line, lineRawTwips: Math.round(line * 240) }
}

function valuesHere({ view, look }: DocsEditor): ParagraphValues {
  const [paragraph] = selectedParagraphs(view.state)
  return paragraphValues(look.paragraph((paragraph?.node.attrs ?? { styleId: null, list: null, format: {} }) as ParagraphAttrs))
}
