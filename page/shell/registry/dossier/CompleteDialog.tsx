// Details of a person that some checks wait for. Once they are saved, the checks begin.

import { useState } from 'react'
import type { RegistryPatchInput } from '../../../../common/service-input'
import type { RegistryResult, RegistryRun, RegistrySubject } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { FormDialog } from '../../../ui'
import { PersonFields, type PersonGroup } from '../adding/PersonFields'
import { EMPTY_PERSON, innDigits, isSamePerson, personErrors, type PersonEntry, type PersonErrors } from '../adding/person'
import { answerOf } from '../../requests'
import { ProblemNotice, problemOf, type Problem } from '../problems'

/**
 * Asks for the missing details, stores them with a patch, then starts a run and hands both results
 * to the caller. The missing keys of the checks decide which groups of fields are shown, and the
 * same groups limit what is sent. A refused patch keeps the dialog open with its problem, while a
 * refused run still ends in onSaved, because the details are stored by then.
 */
export interface CompleteDialogProps {
  subject: RegistrySubject
  onCancel: () => void
  /** The details are saved, also when the checks did not begin. */
  onSaved: (subject: RegistrySubject, run: RegistryResult<RegistryRun>) => void
}

export function CompleteDialog({ subject, onCancel, onSaved }: CompleteDialogProps) {
  const { t } = useI18n()
  // Both values are fixed at the first render. If the subject is renewed while the dialog is open,
  // the fields stay in place and isChanged still compares with what the user was first shown.
  const [initial] = useState(() => entryOf(subject))
  const [groups] = useState(() => groupsFor(subject))
  const [entry, setEntry] = useState(initial)
  const [errors, setErrors] = useState<PersonErrors>({})
  const [problem, setProblem] = useState<Problem>()
  const [isSaving, setSaving] = useState(false)

  const save = async (): Promise<void> => {
    const found = personErrors(entry, groups.has('name'))
    setErrors(found)
    if (Object.keys(found).length > 0) return
    // Once it is sent, the page does not keep it.
    setEntry(known => ({ ...known, series: '', number: '' }))
    setSaving(true)
    setProblem(undefined)
    // Reads the entry of the render in which save was called, so the passport still goes out
    // although the state was blanked above.
    const saved = await answerOf(kestroRegistry.patch(subject.uuid, changesOf(entry, groups)))
    if (!saved.ok) {
      // The user can try again, but the passport fields are blank by now.
      setSaving(false)
      return setProblem(problemOf(saved))
    }
    const run = await answerOf(kestroRegistry.run(subject.uuid, {}))
    // The subject that comes with the run is the later one. Without a run, the answer of the patch
    // is the latest known.
    onSaved(run.ok ? run.value.subject : saved.value, run)
  }
  return (
    <FormDialog
      title={t('ktRgCompleteTitle')}
      cancelLabel={t('ktRgCancel')}
      submitLabel={t(isSaving ? 'ktRgSaving' : 'ktRgCompleteSubmit')}
      isChanged={!isSamePerson(entry, initial)}
      isBusy={isSaving}
      onCancel={onCancel}
      onSubmit={() => void save()}
    >
      <p>{t('ktRgCompleteHint')}</p>
      <PersonFields entry={entry} errors={errors} groups={groups} onChange={changes => setEntry(known => ({ ...known, ...changes }))} />
      <ProblemNotice problem={problem} />
    </FormDialog>
  )
}

/**
 * Null turns into an empty string, as text fields need. Passport and INN are not filled in from
 * the subject and keep what EMPTY_PERSON gives them.
 */
function entryOf({ lastName, firstName, middleName, birthDate }: RegistrySubject): PersonEntry {
  return {
    ...EMPTY_PERSON,
    lastName: lastName ?? '',
    firstName: firstName ?? '',
    middleName: middleName ?? '',
    birthDate: birthDate ?? '',
  }
}

/** By the INN a sole entrepreneur is identified, so the service takes no other one. */
export function groupsFor({ kind, checks }: Pick<RegistrySubject, 'kind' | 'checks'>): ReadonlySet<PersonGroup> {
  const missing = new Set(checks.flatMap(check => check.missing))
  const isPerson = kind === 'person'
  // One key can open two groups: a person with only 'innOrFullName' missing gets the name and the
  // INN, a sole entrepreneur with the same key only the name.
  const wanted: [PersonGroup, boolean][] = [
    ['name', missing.has('fullName') || missing.has('innOrFullName')],
    ['birthDate', missing.has('birthDate')],
    ['passport', isPerson && missing.has('passport')],
    ['inn', isPerson && ['inn', 'taxId', 'innOrFullName'].some(key => missing.has(key))],
  ]
  return new Set(wanted.filter(([, isWanted]) => isWanted).map(([group]) => group))
}

/**
 * Leaves out groups that were not shown and optional fields left blank, so a blank never goes out
 * as a new value. With birthDate and inn shown and only the INN filled in, the patch holds taxId
 * alone. The passport is sent as soon as one of its two parts is filled.
 */
function changesOf(entry: PersonEntry, groups: ReadonlySet<PersonGroup>): RegistryPatchInput {
  const { lastName, firstName, middleName, birthDate, series, number, inn } = entry
  return {
    ...(groups.has('name') && { lastName, firstName, ...(middleName.trim() && { middleName }) }),
    ...(groups.has('birthDate') && birthDate && { birthDate }),
    ...(groups.has('passport') && (series || number) && { passport: { series, number } }),
    ...(groups.has('inn') && inn.trim() && { taxId: innDigits(inn) }),
  }
}
