/*
 * Checks how register data is put into words for the Russian and the Portuguese register: dates,
 * amounts, plurals, status labels, identifiers and the progress of checks. Most tests run a table
 * of inputs through pure functions and compare both languages side by side, with the input as the
 * message on failure. The last two cover the way in: first whether a number's check digit holds,
 * then how a typed text is sorted into a number, a wrong number or a name. Partial objects are
 * cast to the record types, so they carry just the fields that the functions under test need.
 */
import { expect, test } from 'vitest'
import type { RegistryCheck, RegistryProfile, RegistrySubject } from '../../../main/service/records/registry'
import { pluralWord, registryDay, registryMoment, registryMoney, registryNumber } from './formats'
import { isValidInn, isValidNif, isValidNipc, isValidOgrn, resolveLookupTarget } from './identifiers'
import { checkProgress, nextAttemptAt, subjectIds } from './subjects'
import {
  SEVERITY_WORDS,
  checkLabel,
  missingWord,
  profileStatusTone,
  profileStatusWord,
  registryWord,
  subjectStatusTone,
  subjectStatusWord,
} from './words'

/** Spaces that do not break are written as "_". */
const shown = (text: string): string => text.replaceAll('\u00A0', '_')

test('dates are those of the country of the register', () => {
  // A bare date is not shifted, but a moment is moved to the register's time zone: 21:30 UTC is
  // 00:30 of the next day in Moscow and still the same day in Lisbon in March. Text that is no
  // date comes back unchanged, even when it begins like one.
  for (const [value, ru, pt] of [
    ['2024-03-05', '05.03.2024', '05/03/2024'],
    ['2024-03-05T21:30:00Z', '06.03.2024', '05/03/2024'],
    ['5 March', '5 March', '5 March'],
    ['2024-03-05Tx', '2024-03-05Tx', '2024-03-05Tx'],
    [null, '', ''],
  ] as const)
    expect([registryDay(value, 'ru'), registryDay(value, 'pt')], String(value)).toEqual([ru, pt])
  expect(registryMoment('2024-03-05T09:07:00Z', 'ru')).toBe('05.03.2024, 12:07 МСК')
  // Lisbon is an hour ahead of UTC in summer, so 23:07 on 5 July becomes 00:07 on the 6th.
  expect(registryMoment('2024-07-05T23:07:00Z', 'pt')).toBe('06/07/2024, 00:07 (hora de Lisboa)')
  expect([registryMoment('soon', 'pt'), registryMoment(null, 'pt')]).toEqual(['soon', ''])
})

test('amounts and numbers are written as the register does', () => {
  // Whole rouble amounts have no decimals and broken ones have two, while euros have two in either
  // case. The minus is the typographic sign, not a hyphen, and a value that is no number becomes a
  // dash.
  for (const [value, ru, pt] of [
    [1000, '1_000_₽', '1_000,00_€'],
    [1_234_567.5, '1_234_567,50_₽', '1_234_567,50_€'],
    [-5, '−5_₽', '−5,00_€'],
    [0, '0_₽', '0,00_€'],
    [Number.NaN, '—', '—'],
    [null, '—', '—'],
  ] as const)
    expect([shown(registryMoney(value, 'ru')), shown(registryMoney(value, 'pt'))], String(value)).toEqual([ru, pt])
  // A plain Portuguese number is grouped from five digits on, so 1234 stays together, although the
  // money format above does split 1000.
  expect([registryNumber(1234, 'pt'), registryNumber(12_345.5, 'pt'), registryNumber(1234, 'ru')].map(shown)).toEqual([
    '1234',
    '12_345,5',
    '1_234',
  ])
  expect(registryNumber(null, 'pt')).toBe('—')
})

test('words agree with their number', () => {
  // The forms stand for one, few and many. 21 takes the form of 1, but 11 and 12 take the last
  // form despite their final digits.
  const russian = [1, 21, 3, 5, 11, 12].map(count => pluralWord('флаг|флага|флагов', count, 'ru'))
  expect(russian).toEqual(['флаг', 'флаг', 'флага', 'флагов', 'флагов', 'флагов'])
  expect([0, 1, 2].map(count => pluralWord('flag|flags', count, 'en'))).toEqual(['flags', 'flag', 'flags'])
})

test('what a later service may say is shown too', () => {
  expect([subjectStatusWord('clean', 'pt'), subjectStatusTone('clean')]).toEqual(['Sem riscos relevantes identificados', 'ok'])
  // An unknown code is handled differently by each function: the subject status shows the code
  // itself, the profile status a general phrase, and a check a general label.
  expect([subjectStatusWord('paused', 'pt'), subjectStatusTone('paused')]).toEqual(['paused', 'muted'])
  expect([profileStatusWord('paused', 'pt'), profileStatusTone('paused')]).toEqual(['Estado desconhecido', 'muted'])
  expect([checkLabel('fssp_legal', 'pt'), checkLabel('new', 'pt')]).toEqual([
    'Исполнительные производства (ФССП)',
    'Verificação no registo',
  ])
  expect(missingWord('address', 'ru')).toBe('сведения о субъекте')
  expect(['stop', 'critical'].map(code => registryWord(SEVERITY_WORDS, code, 'pt'))).toEqual(['Impeditivo', 'critical'])
})

test('a subject tells its numbers, and how far its checks are', () => {
  // The subject's own tax number is used, while its null registration number is filled from the
  // profile, which is also where the KPP comes from.
  const subject = { kind: 'entrepreneur', taxId: '7', regNumber: null, profile: { regNumber: '3', kpp: '1' } as RegistryProfile }
  expect(subjectIds(subject as RegistrySubject, 'ru')).toEqual(['ИНН 7', 'ОГРНИП 3', 'КПП 1'])
  expect(subjectIds({ ...subject, taxId: '', profile: null } as RegistrySubject, 'pt')).toEqual([])

  const check = (status: RegistryCheck['status'], at: string | null = null) => ({ status, nextAttemptAt: at }) as RegistryCheck
  const checks = [check(null), check('done'), check('failed'), check('unavailable', '2026-10-02T08:00:00Z'), check('unavailable', '')]
  // Of the five checks the one with a null status is not counted, which leaves 4, and just the
  // done one is answered. Failed and unavailable checks raise the total alone.
  expect(checkProgress({ checks })).toEqual({ answered: 1, total: 4 })
  expect(nextAttemptAt({ checks })).toBe('2026-10-02T08:00:00Z')
  expect([checkProgress({ checks: [check(null)] }), nextAttemptAt({ checks: [] })]).toEqual([{ answered: 0, total: 0 }, null])
})

test('numbers with a wrong check digit are told', () => {
  // Separators are accepted in an INN but not in a NIF. A 12-digit INN ends in two check digits,
  // so one wrong number alters the last digit and another the one before it. 214826376 passes as a
  // NIF but not as a NIPC, which is the narrower kind.
  for (const [isValid, right, wrong] of [
    [isValidInn, ['5263179847', '526317984047', '5263 179-847'], ['5263179848', '526317984048', '526317984057', '52631798']],
    [isValidOgrn, ['1025263179842', '314526317984126'], ['1025263179843', '314526317984127', '99999999999999']],
    [isValidNif, ['514826371', '214826376'], ['514826372', '014826370', '414826375', '514 826 371']],
    [isValidNipc, ['514826371'], ['214826376', '514826372']],
  ] as const) {
    // Filtering instead of testing one by one makes a failure list the offending numbers.
    expect(right.filter(number => !isValid(number))).toEqual([])
    expect(wrong.filter(number => isValid(number))).toEqual([])
  }
})

test('a typed text is a number, a wrong number or a name', () => {
  // The contour decides which numbers are known: 5263179847 is an INN without one and invalid
  // under pt. A label is removed just when labelled is true; otherwise the whole text is a name.
  // Text without digits, or with a word that is no label, is a name too, and blank text gives
  // undefined.
  for (const [text, labelled, contour, target] of [
    ['  inn: 5263179847 ', true, undefined, 'inn 5263179847'],
    ['  inn: 5263179847 ', true, 'pt', 'invalid 5263179847'],
    ['inn: 5263179847', false, undefined, 'name inn: 5263179847'],
    ['NIF 514 826 371', true, 'pt', 'nif 514826371'],
    ['PT514826371', true, 'pt', 'nif 514826371'],
    ['№ 5263179847', true, undefined, 'inn 5263179847'],
    [': 514826371', true, 'pt', 'nif 514826371'],
    ['№ 5263179847', false, undefined, 'name № 5263179847'],
    ['# -', true, 'pt', 'name # -'],
    ['ОГРН 1025263179842', true, undefined, 'ogrn 1025263179842'],
    ['Empresa 514826371', true, 'pt', 'name Empresa 514826371'],
    ['INN -', true, 'pt', 'name INN -'],
    ['12', true, 'pt', 'invalid 12'],
    [' \u00A0', true, 'pt', undefined],
  ] as const) {
    const found = resolveLookupTarget(text, { labelled, contour })
    expect(found && `${found.kind} ${found.value}`, text).toBe(target)
  }
})
