// A private person to check, typed by hand.

import { useState, type FormEvent } from 'react'
import { registryCreateInput } from '../../../../common/service-input'
import { useI18n } from '../../strings'
import { Button } from '../../../ui'
import { ProblemNotice } from '../problems'
import { PersonFields, type PersonGroup } from './PersonFields'
import { EMPTY_PERSON, innDigits, personErrors, type PersonErrors } from './person'
import { useCreation, type AddingProps } from './use-creation'

/**
 * A new check may need any of the details, so no group is left out here.
 */
const ALL_GROUPS: ReadonlySet<PersonGroup> = new Set(['name', 'birthDate', 'passport', 'inn'])

export function PersonForm({ isCheckLeft, ...adds }: AddingProps & { isCheckLeft: boolean }) {
  const { t } = useI18n()
  // Starts from the shared EMPTY_PERSON, which is never changed in place: each edit makes a new
  // object.
  const [entry, setEntry] = useState(EMPTY_PERSON)
  const [errors, setErrors] = useState<PersonErrors>({})
  const { problem, create } = useCreation(adds)
  const [isSending, setSending] = useState(false)
  // Also asked in submit, because an aria-disabled button does not keep the form from being
  // submitted.
  const isOff = isSending || !isCheckLeft

  const submit = async (event: FormEvent): Promise<void> => {
    event.preventDefault()
    if (isOff) return
    // A new person needs a last and a first name, hence true; the other details may stay empty as
    // far as the service allows.
    const found = personErrors(entry, true)
    // Set even when nothing is wrong, so that the messages of an earlier try go away.
    setErrors(found)
    const { series, number, inn, ...names } = entry
    // Built before the passport is cleared from the entry, so what is sent still has it. The two
    // halves are nested, and the INN goes as taxId without separators.
    const input = registryCreateInput({ kind: 'person', ...names, passport: { series, number }, taxId: innDigits(inn) })
    // The second condition covers a request that is refused as a whole although no single field
    // is.
    if (Object.keys(found).length > 0 || !input) return
    // Once it is sent, the page does not keep it.
    setEntry(known => ({ ...known, series: '', number: '' }))
    setSending(true)
    await create(input)
    setSending(false)
  }

  return (
    <form className="person-form" autoComplete="off" noValidate onSubmit={event => void submit(event)}>
      <p className="form-note">
        {t('ktRgNameHint')} {t('ktRgDetailsHint')}
      </p>
      <PersonFields entry={entry} errors={errors} groups={ALL_GROUPS} onChange={changes => setEntry(known => ({ ...known, ...changes }))} />
      <ProblemNotice problem={problem} />
      <Button look="primary" type="submit" aria-disabled={isOff}>
        {t(isSending ? 'ktRgChecking' : 'ktRgPersonSubmit')}
      </Button>
      {!isCheckLeft && <p className="form-note">{t('ktRgExhausted')}</p>}
    </form>
  )
}
