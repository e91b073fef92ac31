// The fields for a person's details: a new check shows all, a dossier those that its checks still need.

import { useId } from 'react'
import { KESTRO_INPUT_MAX, REGISTRY_MIN_BIRTH_DATE } from '../../../../common/service-input'
import { useI18n, type ShellKey } from '../../strings'
import { TextField } from '../../../ui'
import { FormField } from '../../patterns'
import type { PersonEntry, PersonErrors } from './person'
import './adding.css'

/**
 * What is shown or hidden together: 'name' stands for three fields and 'passport' for two, while
 * the other groups are one field each.
 */
export type PersonGroup = 'name' | 'birthDate' | 'passport' | 'inn'

export interface PersonFieldsProps {
  entry: PersonEntry
  errors: PersonErrors
  /**
   * Fields outside these groups are not drawn, but their values and errors may still be in entry
   * and errors.
   */
  groups: ReadonlySet<PersonGroup>
  /**
   * Gets only the field that changed, so the caller has to merge it into the entry and keep the
   * rest.
   */
  onChange: (changes: Partial<PersonEntry>) => void
}

/**
 * The literal types from "as const" let each field index both the entry and the errors. A new name
 * field must therefore exist in both.
 */
const NAMES = [
  { field: 'lastName', label: 'ktRgLastName', isRequired: true },
  { field: 'firstName', label: 'ktRgFirstName', isRequired: true },
  { field: 'middleName', label: 'ktRgMiddleName', isRequired: false },
] as const

/**
 * Keeps no state: every value comes from entry, and every keystroke goes out through onChange. The
 * limits on the inputs only guide typing; whether a value is acceptable is decided by
 * personErrors. The INN field takes 14 characters although 12 digits are wanted, which leaves room
 * for separators that innDigits removes later.
 */
export function PersonFields({ entry, errors, groups, onChange }: PersonFieldsProps) {
  const { t } = useI18n()
  // Passes undefined through, so a field without an error gets no text at all.
  const textOf = (key: ShellKey | undefined): string | undefined => key && t(key)
  return (
    <div className="person-fields">
      {groups.has('name') &&
        NAMES.map(({ field, label, isRequired }) => (
          <FormField key={field} label={t(label)} isRequired={isRequired} error={textOf(errors[field])}>
            {control => (
              <TextField
                {...control}
                maxLength={KESTRO_INPUT_MAX.registryPersonName}
                autoComplete="off"
                value={entry[field]}
                onChange={event => onChange({ [field]: event.target.value })}
              />
            )}
          </FormField>
        ))}
      {groups.has('birthDate') && (
        <FormField label={t('ktRgBirthDate')} error={textOf(errors.birthDate)}>
          {control => (
            <TextField
              {...control}
              type="date"
              min={REGISTRY_MIN_BIRTH_DATE}
              max={new Date().toISOString().slice(0, 10)}
              value={entry.birthDate}
              onChange={event => onChange({ birthDate: event.target.value })}
            />
          )}
        </FormField>
      )}
      {groups.has('passport') && <PassportFields entry={entry} error={textOf(errors.passport)} onChange={onChange} />}
      {groups.has('inn') && (
        <FormField label={t('ktRgPersonInn')} error={textOf(errors.inn)}>
          {control => (
            <TextField
              {...control}
              inputMode="numeric"
              maxLength={14}
              autoComplete="off"
              value={entry.inn}
              onChange={event => onChange({ inn: event.target.value })}
            />
          )}
        </FormField>
      )}
    </div>
  )
}

/**
 * Each length is one more than the digits wanted, 4 and 6, so that a space fits: "45 10" takes all
 * 5 characters. The filter below keeps digits and spaces and drops the rest, so "45 10x" becomes
 * "45 10".
 */
const PASSPORT = [
  { field: 'series', label: 'ktRgPassportSeries', maxLength: 5 },
  { field: 'number', label: 'ktRgPassportNumber', maxLength: 7 },
] as const

/** Hidden as they are typed. */
function PassportFields({ entry, error, onChange }: Pick<PersonFieldsProps, 'entry' | 'onChange'> & { error?: string }) {
  // The two halves share one error, since they are judged together: both inputs are marked invalid
  // and the message is shown once below them.
  const { t } = useI18n()
  // Keeps the note's id distinct when these fields are drawn more than once in a document.
  const id = useId()
  return (
    <fieldset className="form-field passport-fields" aria-describedby={`${id}-note`}>
      <legend>{t('ktRgPassport')}</legend>
      <div>
        {PASSPORT.map(({ field, label, maxLength }) => (
          <TextField
            key={field}
            type="password"
            inputMode="numeric"
            autoComplete="off"
            aria-label={t(label)}
            aria-invalid={error !== undefined}
            placeholder={t(label)}
            maxLength={maxLength}
            value={entry[field]}
            onChange={event => onChange({ [field]: event.target.value.replace(/[^\d\s]/g, '') })}
          />
        ))}
      </div>
      {error && <p role="alert">{error}</p>}
      <p id={`${id}-note`}>{t('ktRgPassportPrivacy')}</p>
    </fieldset>
  )
}
