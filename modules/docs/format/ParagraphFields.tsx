// How a paragraph stands, for the selection and for styles alike.

import { AlignCenter, AlignJustify, AlignLeft, AlignRight } from 'lucide-react'
import { useStrings, type Texts } from '../../../page/strings'
import { Checkbox, Dropdown, Field, NumberField, Option, PanelRow, Segments } from '../../../page/ui'
import { TWIPS_PER_CM, TWIPS_PER_POINT } from '../look/lengths'
import type { ParagraphLook } from '../look/paragraph-look'
import { PARAGRAPH_TOGGLES } from '../model/paragraph-edit'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import { lineSpacings } from '../desk/choices'
import { LengthField } from './LengthField'

/** Lengths are twips. */
export interface ParagraphValues {
  align: 'left' | 'center' | 'right' | 'justify'
  indentLeft: number
  indentRight: number
  firstLine: number
  before: number
  after: number
  /** A multiple of a line, or twips for the other rules. */
  line: number
  lineRule: 'auto' | 'atLeast' | 'exact'
  keepNext: boolean
  keepLines: boolean
  pageBreakBefore: boolean
  widowControl: boolean
  contextualSpacing: boolean
}

export interface ParagraphFieldsProps {
  values: ParagraphValues
  onChange: (change: Partial<ParagraphValues>) => void
  /** Where an empty field means what the style says. */
  onClear?: (name: LengthName) => void
}

export type LengthName = 'indentLeft' | 'indentRight' | 'firstLine' | 'before' | 'after'

const PLACES = [
  { value: 'left', key: 'alignLeft', icon: <AlignLeft /> },
  { value: 'center', key: 'alignCentre', icon: <AlignCenter /> },
  { value: 'right', key: 'alignRight', icon: <AlignRight /> },
] as const
const ALIGNMENTS = [...PLACES, { value: 'justify', key: 'justify', icon: <AlignJustify /> }] as const
const LENGTHS = [
  { unit: 'pt', twips: TWIPS_PER_POINT, step: 1, row: ['before', 'after'] },
  { unit: 'cm', twips: TWIPS_PER_CM, step: 0.1, row: ['indentLeft', 'indentRight'] },
] as const
const LABELS = { before: 'spaceBefore', after: 'spaceAfter', indentLeft: 'indentStart', indentRight: 'indentEnd' } as const
/** As high as the line of usual text. */
const FIRST_FIXED = 240

export function ParagraphFields({ values, onChange, onClear }: ParagraphFieldsProps) {
  const t = useStrings(DOCS_STRINGS)
  const { align, line, lineRule } = values
  const isFixed = lineRule !== 'auto'
  const spacing = isFixed ? lineRule : String(Math.round(line * 100) / 100)
  const pickSpacing = (value: string): void => {
    if (value === 'atLeast' || value === 'exact') onChange({ lineRule: value, line: isFixed ? line : FIRST_FIXED })
    else onChange({ lineRule: 'auto', line: Number(value) })
  }
  return (
    <>
      <Segments
        label={t('alignment')}
        value={align}
        options={ALIGNMENTS.map(({ value, key, icon }) => ({ value, label: t(key), icon }))}
        onPick={next => onChange({ align: next })}
      />
      {LENGTHS.map(({ unit, twips, step, row }) => (
        <PanelRow key={unit}>
          {row.map(name => (
            <Field key={name} label={t(LABELS[name])}>
              <NumberField
                unit={unit}
                step={step}
                least={unit === 'pt' ? 0 : undefined}
                value={values[name] / twips}
                onApply={length => onChange({ [name]: Math.round(length * twips) })}
                onClear={onClear && (() => onClear(name))}
              />
            </Field>
          ))}
        </PanelRow>
      ))}
      <PanelRow>
        <Field label={t('firstLine')}>
          <LengthField
            twips={values.firstLine}
            onApply={firstLine => onChange({ firstLine })}
            onClear={onClear && (() => onClear('firstLine'))}
          />
        </Field>
        <Field label={t('lineSpacing')}>
          <Dropdown
            ariaLabel={t('lineSpacing')}
            value={spacing}
            options={[
              ...lineSpacings(isFixed ? '' : spacing),
              { value: 'atLeast', label: t('lineAtLeast') },
              { value: 'exact', label: t('lineExactly') },
            ]}
            onPick={pickSpacing}
          />
        </Field>
      </PanelRow>
      {isFixed && (
        <Field label={t('lineHeight')}>
          <NumberField
            unit="pt"
            least={1}
            value={line / TWIPS_PER_POINT}
            onApply={points => onChange({ lineRule, line: Math.round(points * TWIPS_PER_POINT) })}
          />
        </Field>
      )}
      {PARAGRAPH_TOGGLES.map(name => (
        <Option key={name}>
          <Checkbox checked={values[name]} onChange={event => onChange({ [name]: event.target.checked })} />
          {t(name)}
        </Option>
      ))}
    </>
  )
}

/** Where a picture or a table stands between the margins. */
export function placeOptions(t: Texts<DocsKey>) {
  return PLACES.map(({ value, key, icon }) => ({ value, label: t(key), icon }))
}

export function paragraphValues(look: ParagraphLook): ParagraphValues {
  const { align, isRightToLeft, indentLeft, indentRight, firstLine, before, after, spacing } = look
  const { keepNext, keepLines, pageBreakBefore, widowControl, isContextual } = look
  return {
    align: align === 'distribute' ? 'justify' : (align ?? (isRightToLeft ? 'right' : 'left')),
    indentLeft,
    indentRight,
    firstLine,
    before,
    after,
    ...spacing,
    keepNext,
    keepLines,
    pageBreakBefore,
    widowControl,
    contextualSpacing: isContextual,
  }
}
