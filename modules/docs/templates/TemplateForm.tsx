// What a template is called, and what it is for.

import { useState } from 'react'
import { KESTRO_INPUT_MAX } from '../../../common/service-input'
import type { FileTemplateCategory, FileTemplateInput, FileTemplateKind } from '../../../main/service/records/file-templates'
import { useStrings } from '../../../page/strings'
import { Dropdown, FormDialog, TextField } from '../../../page/ui'
import { TEMPLATE_STRINGS, type TemplateTextKey } from './strings'
import { CATEGORY_KEYS, KIND_KEYS } from './words'
import './templates.css'

export interface TemplateFormProps {
  title: TemplateTextKey
  first: FileTemplateInput
  hint?: TemplateTextKey
  error?: TemplateTextKey
  isBusy: boolean
  onCancel: () => void
  onSubmit: (input: FileTemplateInput) => void
}

export function TemplateForm({ title, first, hint, error, isBusy, onCancel, onSubmit }: TemplateFormProps) {
  const t = useStrings(TEMPLATE_STRINGS)
  const [input, setInput] = useState(first)
  const change = (changes: Partial<FileTemplateInput>): void => setInput(known => ({ ...known, ...changes }))
  return (
    <FormDialog
      title={t(title)}
      cancelLabel={t('cancel')}
      submitLabel={t(isBusy ? 'saving' : 'save')}
      isIncomplete={input.title.trim() === ''}
      isChanged={input !== first}
      isBusy={isBusy}
      onCancel={onCancel}
      onSubmit={() => onSubmit(input)}
    >
      {error && (
        <p className="template-error" role="alert">
          {t(error)}
        </p>
      )}
      <label>
        {t('name')}
        <TextField
          autoFocus
          maxLength={KESTRO_INPUT_MAX.documentName}
          value={input.title}
          onChange={event => change({ title: event.target.value })}
        />
      </label>
      <label>
        {t('templateDescription')}
        <TextField
          maxLength={KESTRO_INPUT_MAX.documentName}
          value={input.description}
          onChange={event => change({ description: event.target.value })}
        />
      </label>
      <label>
        {t('templateCategory')}
        <Dropdown
          ariaLabel={t('templateCategory')}
          value={input.category}
          options={Object.entries(CATEGORY_KEYS).map(([value, key]) => ({ value, label: t(key) }))}
          onPick={category => change({ category: category as FileTemplateCategory })}
        />
      </label>
      <label>
        {t('templateKind')}
        <Dropdown
          ariaLabel={t('templateKind')}
          value={input.kind ?? ''}
          options={[
            { value: '', label: t('templateKindNone') },
            ...Object.entries(KIND_KEYS).map(([value, key]) => ({ value, label: t(key) })),
          ]}
          onPick={kind => change({ kind: kind === '' ? null : (kind as FileTemplateKind) })}
        />
      </label>
      {hint && <p>{t(hint)}</p>}
    </FormDialog>
  )
}
