// How new documents look. An empty field shows what it follows.

import { Check } from 'lucide-react'
import { useId, type FormEvent, type ReactNode } from 'react'
import { DOCUMENT_DEFAULTS_LIMITS } from '../../../../common/service-input'
import { useI18n, type ShellKey } from '../../strings'
import { Button, Dropdown, TextField } from '../../../ui'
import type { FieldControl } from '../../patterns'
import {
  INHERITED,
  MARGIN_SIDES,
  MIN_BODY_CM,
  inheritedText,
  numberText,
  type DocumentForm,
  type FormIssue,
  type NumberField,
} from './document-form'
import { useDocumentDefaults, type DocumentDefaultsForm } from './use-document-defaults'
import './documents-pane.css'

/**
 * Suggestions for the datalist, not a closed list: another name can be typed, and fontIssue judges
 * it when the field is left.
 */
const FONT_OPTIONS = ['Times New Roman', 'Arial', 'Calibri', 'Aptos', 'Georgia', 'Garamond', 'Verdana', 'Segoe UI']

/**
 * The keys are the values that the form holds in align, and their order here is the order in the
 * dropdown, below the entry for the inherited one.
 */
const ALIGN_KEYS = {
  both: 'ktDocAlignJustify',
  left: 'ktDocAlignLeft',
  center: 'ktDocAlignCenter',
  right: 'ktDocAlignRight',
} as const

const MARGIN_KEYS = { top: 'ktDocMarginTop', bottom: 'ktDocMarginBottom', left: 'ktDocMarginLeft', right: 'ktDocMarginRight' } as const

/**
 * As a Record over FormIssue it does not compile when a new issue has no text here.
 */
const ISSUE_KEYS: Record<FormIssue, ShellKey> = {
  number: 'ktDocErrNumber',
  hanging: 'ktDocErrHanging',
  marginsVertical: 'ktDocErrMarginsVertical',
  marginsHorizontal: 'ktDocErrMarginsHorizontal',
  fontLong: 'ktDocErrFontLong',
  fontChars: 'ktDocErrFontChars',
}

/**
 * The hook is called once, here, and its result is handed down to Margins and NumberInput. Thus
 * the fields write into one draft, and a margin and a font size are saved together. A second call
 * further down would have a draft of its own.
 */
export function DocumentsPane() {
  const { t } = useI18n()
  const defaults = useDocumentDefaults()
  const { form, issues, status, isBusy, canSave, type, settle, save, reset } = defaults
  const issueText = useIssueText()
  const fonts = useId()
  // A function that is called, not a component: a component defined in here would be a new type at
  // every drawing, and React would replace its input, which loses the focus while someone types.
  const numberRow = (field: NumberField, label: ShellKey): ReactNode => (
    <Row label={t(label)} issue={issueText(issues[field])}>
      {control => <NumberInput {...control} defaults={defaults} field={field} />}
    </Row>
  )
  // Without preventDefault the browser would send the form itself and load the page anew. canSave
  // is asked here too, so that a submit from elsewhere than the button keeps the same rule.
  const submit = (event: FormEvent): void => {
    event.preventDefault()
    if (canSave) save()
  }
  // The row for lines takes its label from lineRule: 'auto' counts in lines, another rule is a
  // height. When an emptied height is left, settling sets the rule back to 'auto', and the label
  // changes with it. The alignment takes just the id from its row, since no issue exists for it.
  return (
    <form className="documents-pane" noValidate autoComplete="off" onSubmit={submit}>
      <p className="settings-hint">{t('ktDocDefaultsDesc')}</p>
      <Row label={t('ktDocFont')} issue={issueText(issues.font)}>
        {control => (
          <TextField
            {...control}
            list={fonts}
            spellCheck={false}
            placeholder={INHERITED.font}
            value={form.font}
            onChange={event => type({ font: event.target.value })}
            onBlur={() => settle('font')}
          />
        )}
      </Row>
      <datalist id={fonts}>
        {FONT_OPTIONS.map(name => (
          <option key={name} value={name} />
        ))}
      </datalist>
      {numberRow('size', 'ktDocFontSize')}
      {numberRow('line', form.lineRule === 'auto' ? 'ktDocLineSpacing' : 'ktDocLineHeight')}
      <Row label={t('ktDocAlign')}>
        {({ id }) => (
          <Dropdown
            id={id}
            className={form.align ? undefined : 'documents-inherited'}
            ariaLabel={t('ktDocAlign')}
            value={form.align}
            options={[
              { value: '', label: t('ktDocInherit', { value: t(ALIGN_KEYS[INHERITED.align!]) }) },
              ...Object.entries(ALIGN_KEYS).map(([value, key]) => ({ value, label: t(key) })),
            ]}
            onPick={align => type({ align: align as DocumentForm['align'] })}
          />
        )}
      </Row>
      {numberRow('before', 'ktDocSpaceBefore')}
      {numberRow('after', 'ktDocSpaceAfter')}
      {numberRow('indent', 'ktDocLeftIndent')}
      {numberRow('first', 'ktDocFirstLine')}
      <Margins defaults={defaults} />
      <div className="settings-foot">
        <span role="status" data-status={status}>
          {status === 'saved' && (
            <>
              <Check size={16} aria-hidden /> {t('ktDocSaved')}
            </>
          )}
          {status === 'failed' && t('ktDocSaveFailed')}
        </span>
        <Button disabled={isBusy} onClick={reset}>
          {t('ktDocResetBrand')}
        </Button>
        <Button look="primary" type="submit" disabled={!canSave}>
          {t('ktDocSave')}
        </Button>
      </div>
    </form>
  )
}

/**
 * The control is drawn by a function, because it needs the id made here: the label points to it,
 * and the text of the issue has an id derived from it. Without an issue aria-describedby is
 * undefined, so it does not point to an element that is not drawn.
 */
function Row({ label, issue, children }: { label: string; issue?: string; children: (control: FieldControl) => ReactNode }) {
  const id = useId()
  return (
    <div className="documents-row">
      <div>
        <label htmlFor={id}>{label}</label>
        {issue && (
          <p id={`${id}-issue`} role="alert">
            {issue}
          </p>
        )}
      </div>
      {children({ id, 'aria-describedby': issue && `${id}-issue`, 'aria-invalid': issue !== undefined })}
    </div>
  )
}

/**
 * Two margins that leave too little room are one mistake marked on two fields, so the texts stand
 * below the whole group instead of beside a field.
 */
function Margins({ defaults }: { defaults: DocumentDefaultsForm }) {
  const { t } = useI18n()
  const { issues } = defaults
  const issueText = useIssueText()
  const id = useId()
  // The set makes one of what both sides of a pair carry: top and bottom with 'marginsVertical'
  // give one line. Sides without an issue leave an undefined in it, which the filter below takes
  // out.
  const pairs = new Set(MARGIN_SIDES.map(side => issues[side]).filter(issue => issue !== 'number'))
  // What is no number is told per side, with the name of the side. With a wrong top and a left and
  // right that do not fit, two lines result: one for the top, one for the pair. The lines differ,
  // so they can serve as keys.
  const lines = [
    ...MARGIN_SIDES.filter(side => issues[side] === 'number').map(side => `${t(MARGIN_KEYS[side])}: ${t('ktDocErrNumber')}`),
    ...[...pairs].map(issueText),
  ].filter(Boolean)
  // The element for the issues is drawn even when it is empty: aria-describedby has its target,
  // and the alert is already in the page when a text comes into it.
  return (
    <fieldset className="documents-margins" aria-describedby={`${id}-issues`}>
      <legend>{t('ktDocMargins')}</legend>
      <div>
        {MARGIN_SIDES.map(side => (
          <label key={side}>
            {t(MARGIN_KEYS[side])}
            <NumberInput defaults={defaults} field={side} aria-invalid={issues[side] !== undefined} />
          </label>
        ))}
      </div>
      <div id={`${id}-issues`} role="alert">
        {lines.map(line => (
          <p key={line}>{line}</p>
        ))}
      </div>
    </fieldset>
  )
}

/**
 * Partial, since a margin has its label around it and its issue at the fieldset, and so passes no
 * id or description.
 */
interface NumberInputProps extends Partial<FieldControl> {
  defaults: DocumentDefaultsForm
  field: NumberField
}

/**
 * Typing stores the text as it is; bounds and decimal sign are applied on leaving. Were it done at
 * every key, '0.' on the way to '0.7' would be rewritten under the user's hands.
 */
function NumberInput({ defaults: { form, type, settle }, field, ...control }: NumberInputProps) {
  return (
    <TextField
      {...control}
      inputMode="decimal"
      placeholder={inheritedText(field, form.lineRule)}
      value={form[field]}
      onChange={event => type({ [field]: event.target.value })}
      onBlur={() => settle(field)}
    />
  )
}

/**
 * An undefined issue passes through as undefined, so callers need not check first. The least width
 * in centimetres and the longest font name go along with whichever text is asked for.
 */
function useIssueText(): (issue: FormIssue | undefined) => string | undefined {
  const { t } = useI18n()
  return issue => issue && t(ISSUE_KEYS[issue], { min: numberText(MIN_BODY_CM), max: DOCUMENT_DEFAULTS_LIMITS.fontName })
}
