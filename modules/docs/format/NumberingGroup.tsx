// The numbers of the list at the cursor: how they are written, where they stand, and where they begin again.

import type { ListReference } from '../../../main/docx'
import { useStrings } from '../../../page/strings'
import { Dropdown, Field, NumberField, PanelRow } from '../../../page/ui'
import { CommandWord, useStore, withOption } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { selectedParagraphs } from '../editing/paragraph-format'
import { withLevelChange, withStyleChange } from '../editing/restyling'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { DOCS_STRINGS } from '../strings'
import type { GroupProps } from './group'
import { LengthField } from './LengthField'
import { firstMarker } from './StyleGroups'

interface NumberFormat {
  numFmt: string
  lvlText: string
}

export function listHere({ view }: DocsEditor): ListReference | undefined {
  return selectedParagraphs(view.state)[0]?.node.attrs.list ?? undefined
}

/** Flat, so that the fields are drawn again only when one of them has changed. */
function numbersHere(editor: DocsEditor) {
  const attrs = selectedParagraphs(editor.view.state)[0]?.node.attrs as ParagraphAttrs | undefined
  const { numId = '', ilvl = 0 } = attrs?.list ?? {}
  const { numFmt = 'decimal', lvlText = '', start = 1 } = editor.shown.numbering.get(numId)?.levels.get(ilvl) ?? {}
  const { indentLeft, firstLine } = editor.look.paragraph(attrs ?? { styleId: null, list: null, format: {} })
  return { numId, ilvl, numFmt, lvlText, start, indentLeft, numberAt: indentLeft + firstLine, styleId: attrs?.styleId ?? null }
}

export function NumberingGroup({ desk: { editor, commands } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const { numFmt, lvlText, start, indentLeft, numberAt, styleId, ...list } = useStore(editor, () => numbersHere(editor))
  const canCountOn = useStore(editor, ({ state }) => editor.lists.countOn(state))
  const current = `${numFmt}/${lvlText}`
  const formats = formatsAt(list.ilvl).map(format => ({ value: `${format.numFmt}/${format.lvlText}`, label: written(format) }))
  const change = (edit: Partial<NumberFormat> & { start?: number; indentLeft?: number; hanging?: number }): void =>
    void editor.restyle(edits => {
      const changed = withLevelChange(edits, { ...list, ...edit })
      const { indentLeft: left, hanging } = edit
      const style = editor.shown.styles.get(styleId ?? '')
      // A style's own indents come before those of its list.
      if (left === undefined || style?.display?.indentLeftTwips === undefined) return changed
      return withStyleChange(changed, style, { pPr: { leftIndentTwips: left, firstLineIndentTwips: -(hanging ?? 0) } })
    })
  const setPlaces = (numberAt: number, textAt: number): void => change({ indentLeft: textAt, hanging: textAt - numberAt })
  const marker = firstMarker(list, editor.look) ?? lvlText
  return (
    <>
      <PanelRow>
        <Field label={t('numberFormat')}>
          <Dropdown
            ariaLabel={t('numberFormat')}
            value={current}
            options={
              formats.some(({ value }) => value === current) ? formats : [{ value: current, label: marker }, ...withOption(formats, '')]
            }
            onPick={value => {
              const at = value.indexOf('/')
              change({ numFmt: value.slice(0, at), lvlText: value.slice(at + 1) })
            }}
          />
        </Field>
        <Field label={t('startAt')}>
          <NumberField decimals={0} least={0} most={32_767} value={start} onApply={next => change({ start: Math.round(next) })} />
        </Field>
      </PanelRow>
      <PanelRow>
        <Field label={t('numberAt')}>
          <LengthField twips={numberAt} onApply={place => setPlaces(place, indentLeft)} />
        </Field>
        <Field label={t('textAt')}>
          <LengthField least={0} twips={indentLeft} onApply={place => setPlaces(numberAt, place)} />
        </Field>
      </PanelRow>
      {numFmt !== 'bullet' && <CommandWord command={commands[canCountOn ? 'continue-numbers' : 'restart-numbers']} />}
    </>
  )
}

function formatsAt(ilvl: number): NumberFormat[] {
  const own = `%${ilvl + 1}`
  const whole = Array.from({ length: ilvl + 1 }, (_, level) => `%${level + 1}`).join('.')
  return [
    { numFmt: 'decimal', lvlText: `${own}.` },
    ...(ilvl > 0 ? [{ numFmt: 'decimal', lvlText: whole }] : [{ numFmt: 'decimal', lvlText: own }]),
    { numFmt: 'decimal', lvlText: `(${own})` },
    // As courts of Portugal and Spain want allegations.
    { numFmt: 'decimal', lvlText: `${own}.º` },
    { numFmt: 'lowerLetter', lvlText: `(${own})` },
    { numFmt: 'lowerLetter', lvlText: `${own})` },
    { numFmt: 'upperLetter', lvlText: `${own}.` },
    { numFmt: 'lowerRoman', lvlText: `(${own})` },
    { numFmt: 'upperRoman', lvlText: `${own}.` },
    { numFmt: 'bullet', lvlText: '•' },
    { numFmt: 'bullet', lvlText: '–' },
  ]
}

const FIRST: Record<string, string> = { decimal: '1', lowerLetter: 'a', upperLetter: 'A', lowerRoman: 'i', upperRoman: 'I' }

function written({ numFmt, lvlText }: NumberFormat): string {
  return lvlText.replace(/%\d/g, FIRST[numFmt] ?? '')
}
