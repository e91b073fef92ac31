// The characters of the selection, or those that are typed next.

import { useMemo } from 'react'
import { useStrings } from '../../../page/strings'
import { ColourField, Field, FieldGroup, NumberField, PanelRow } from '../../../page/ui'
import { CommandIcon, useStore } from '../../editor'
import { setColour, setFont, setTextFormat, toggleText, type Toggle } from '../editing/text-format'
import { TWIPS_PER_POINT } from '../look/lengths'
import { DOCS_STRINGS } from '../strings'
import { HIGHLIGHT_COLOURS, fontsOf } from '../desk/choices'
import type { GroupProps } from './group'
import { TextFields, type TextValues } from './TextFields'

/**
 * Shows the character format of the selection and turns each edit into editor commands. Values
 * come from the format store; TextFields reports its edits as a partial set of values to change,
 * while highlight and letter spacing run their commands directly. This constant bounds letter
 * spacing in points, both narrower and wider.
 */
const WIDEST_PT = 100

export function FontGroup({ desk: { editor, format, commands } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const now = useStore(format, snapshot => snapshot)
  const fonts = useMemo(() => fontsOf(editor), [editor])
  // Each value present runs a command of its own, so one call with a font and a size makes two
  // runs.
  const change = ({ font, size, caps, ...rest }: Partial<TextValues>): void => {
    if (font !== undefined) editor.run(setFont(font))
    // Sizes are kept in half points: 10.5 pt becomes 21.
    if (size !== undefined) editor.run(setTextFormat({ sizeHalfPoints: size * 2 }))
    if (caps !== undefined) editor.run(setTextFormat({ caps }))
    // Tested by presence, not by value, so that a colour of undefined still reaches setColour.
    if ('colour' in rest) editor.run(setColour(rest.colour))
    for (const name of ['bold', 'italic', 'underline', 'strike'] satisfies Toggle[]) {
      // The new value in rest is not read: its name being there is enough, and toggleText works
      // from editor.look.
      if (name in rest) editor.run(toggleText(name, editor.look))
    }
  }
  // Letter spacing is rounded to whole twips, and a result of 0 is stored as undefined rather than
  // as a number.
  return (
    <>
      <TextFields values={now} fonts={fonts} onChange={change} />
      <PanelRow>
        <FieldGroup label={t('highlight')}>
          <ColourField
            label={t('highlight')}
            groups={[{ label: t('highlight'), columns: 8, colours: HIGHLIGHT_COLOURS }]}
            current={now.highlight ?? null}
            none={{ label: t('none'), onPick: () => editor.run(setTextFormat({ highlight: undefined })) }}
            onPick={highlight => editor.run(setTextFormat({ highlight }))}
          />
        </FieldGroup>
        <Field label={t('letterSpacing')}>
          <NumberField
            unit="pt"
            step={0.1}
            least={-WIDEST_PT}
            most={WIDEST_PT}
            value={now.letterSpacing}
            onApply={points => editor.run(setTextFormat({ charSpacingTwips: Math.round(points * TWIPS_PER_POINT) || undefined }))}
          />
        </Field>
      </PanelRow>
      <span className="format-buttons">
        <CommandIcon command={commands.superscript} />
        <CommandIcon command={commands.subscript} />
        <CommandIcon command={commands['clear-format']} />
      </span>
    </>
  )
}
