// The details of a person as they are typed. What the service would refuse is told at its field; its rules are those of the request.

import { registryCreateInput } from '../../../../common/service-input'
import type { ShellKey } from '../../strings'
import { isValidInn } from '../identifiers'

/**
 * Serves as the starting state and as the source of PersonEntry, so a field added here is at once
 * part of the type and of isSamePerson.
 */
export const EMPTY_PERSON = { lastName: '', firstName: '', middleName: '', birthDate: '', series: '', number: '', inn: '' }
export type PersonEntry = typeof EMPTY_PERSON

/**
 * Series and number share the key 'passport'. A missing key means the field is fine.
 */
export type PersonErrors = Partial<Record<'lastName' | 'firstName' | 'middleName' | 'birthDate' | 'passport' | 'inn', ShellKey>>

/**
 * Asks about each part alone, so that a refusal can be told at its own field. Without needsName,
 * an empty name is left to the rules of the request.
 */
export function personErrors(entry: PersonEntry, needsName: boolean): PersonErrors {
  const { lastName, firstName, middleName, birthDate, series, number, inn } = entry
  const errors: PersonErrors = {}
  for (const [field, value] of Object.entries({ lastName, firstName, middleName })) {
    if (needsName && field !== 'middleName' && !value.trim()) errors[field as 'lastName'] = 'ktRgErrNameRequired'
    else if (isRefused({ [field]: value })) errors[field as 'lastName'] = 'ktRgErrName'
  }
  if (isRefused({ birthDate })) errors.birthDate = 'ktRgErrBirthDate'
  if (isRefused({ passport: { series, number } })) errors.passport = 'ktRgErrPassport'
  const digits = innDigits(inn)
  // An empty INN is fine. One that is typed needs exactly 12 digits and right check digits, so the
  // 10 digits of a company's are refused.
  if (digits && !(/^\d{12}$/.test(digits) && isValidInn(digits))) errors.inn = 'ktRgErrInn'
  return errors
}

/**
 * Letters are left in, so that personErrors refuses them: "12-34 5a" gives "12345a".
 */
export function innDigits(inn: string): string {
  return inn.replace(/[.\s-]/g, '')
}

export function isSamePerson(entry: PersonEntry, other: PersonEntry): boolean {
  return (Object.keys(entry) as (keyof PersonEntry)[]).every(field => entry[field].trim() === other[field].trim())
}

/**
 * Works because the request's rules judge the fields they are given and do not insist on the
 * others.
 */
function isRefused(fields: object): boolean {
  return registryCreateInput({ kind: 'person', ...fields }) === null
}
