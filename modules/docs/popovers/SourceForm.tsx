import { useState, type FormEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, Dropdown, TextField } from '../../../page/ui'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import type { Source } from '../editing/contents/sources'

const KINDS: readonly [type: string, key: DocsKey][] = [
  ['Book', 'sourceBook'],
  ['JournalArticle', 'sourceArticle'],
  ['Case', 'sourceCase'],
  ['InternetSite', 'website'],
  ['Report', 'sourceReport'],
  ['Misc', 'sourceOther'],
]
const FIELDS = [
  ['author', 'author'],
  ['title', 'title'],
  ['year', 'sourceYear'],
  ['publisher', 'sourcePublisher'],
  ['url', 'address'],
] as const satisfies readonly [keyof Source, DocsKey][]

export interface SourceFormProps {
  /** Missing for a new one. */
  source?: Source
  onPut: (source: Omit<Source, 'tag'>) => void
  onCancel: () => void
}

export function SourceForm({ source, onPut, onCancel }: SourceFormProps) {
  const t = useStrings(DOCS_STRINGS)
  const [fields, setFields] = useState<Omit<Source, 'tag'>>(source ?? { type: 'Book', author: '', title: '', year: '' })
  const known = KINDS.map(([value, key]) => ({ value, label: t(key) }))
  const kinds = known.some(({ value }) => value === fields.type) ? known : [...known, { value: fields.type, label: fields.type }]
  const onSubmit = (event: FormEvent): void => {
    event.preventDefault()
    if (fields.title.trim()) onPut(fields)
  }
  return (
    <form className="place-form" onSubmit={onSubmit}>
      <Dropdown ariaLabel={t('sourceKind')} value={fields.type} options={kinds} onPick={type => setFields({ ...fields, type })} />
      {FIELDS.map(([name, key], index) => (
        <TextField
          key={name}
          autoFocus={index === 0}
          dir="auto"
          aria-label={t(key)}
          placeholder={t(key)}
          value={fields[name] ?? ''}
          onChange={event => setFields({ ...fields, [name]: event.target.value })}
        />
      ))}
      <div className="place-form-actions">
        <Button type="submit" look="primary" size="small" disabled={!fields.title.trim()}>
          {t('apply')}
        </Button>
        <Button size="small" onClick={onCancel}>
          {t('cancel')}
        </Button>
      </div>
    </form>
  )
}
