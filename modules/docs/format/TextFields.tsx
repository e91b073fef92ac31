// Font, size, colour and the like, for the selection and for styles alike.

import { Bold, Italic, Strikethrough, Underline } from 'lucide-react'
import type { CharacterFormat } from '../../../main/docx'
import { useStrings } from '../../../page/strings'
import { ColourField, Dropdown, Field, FieldGroup, IconButton, NumberField, PanelRow } from '../../../page/ui'
import { fontOptions } from '../../editor'
import type { Toggle } from '../editing/text-format'
import { DOCS_STRINGS } from '../strings'
import { TEXT_COLOURS } from '../desk/choices'

export interface TextValues extends Partial<Record<Toggle, boolean>> {
  font: string
  /** In points. */
  size: number
  /** Missing where it is automatic. */
  colour?: string
  caps?: CharacterFormat['caps']
}

export interface TextFieldsProps {
  values: TextValues
  fonts: readonly string[]
  onChange: (change: Partial<TextValues>) => void
}

const TOGGLES = { bold: <Bold />, italic: <Italic />, underline: <Underline />, strike: <Strikethrough /> }
const LARGEST = 1638

export function TextFields({ values, fonts, onChange }: TextFieldsProps) {
  const t = useStrings(DOCS_STRINGS)
  const { font, size, colour, caps = 'none' } = values
  return (
    <>
      <Field label={t('font')}>
        <Dropdown ariaLabel={t('font')} value={font} options={fontOptions(font, fonts)} onPick={next => onChange({ font: next })} />
      </Field>
      <PanelRow>
        <Field label={t('fontSize')}>
          <NumberField unit="pt" least={1} most={LARGEST} value={size} onApply={next => onChange({ size: Math.round(next * 2) / 2 })} />
        </Field>
        <FieldGroup label={t('textColour')}>
          <ColourField
            label={t('textColour')}
            groups={[{ label: t('textColour'), columns: 8, colours: TEXT_COLOURS }]}
            current={colour ?? null}
            none={{ label: t('automatic'), css: '#000000', onPick: () => onChange({ colour: undefined }) }}
            onPick={next => onChange({ colour: next })}
            onPickOther={next => onChange({ colour: next })}
          />
        </FieldGroup>
      </PanelRow>
      <PanelRow>
        <span className="format-buttons">
          {(Object.keys(TOGGLES) as Toggle[]).map(name => (
            <IconButton
              key={name}
              size="small"
              icon={TOGGLES[name]}
              label={t(name)}
              aria-pressed={values[name] === true}
              onClick={() => onChange({ [name]: !values[name] })}
            />
          ))}
        </span>
        <Dropdown
          ariaLabel={t('capitals')}
          value={caps}
          options={[
            { value: 'none', label: t('capitalsNone') },
            { value: 'all', label: t('capitalsAll') },
            { value: 'small', label: t('capitalsSmall') },
          ]}
          onPick={next => onChange({ caps: next as TextValues['caps'] })}
        />
      </PanelRow>
    </>
  )
}
