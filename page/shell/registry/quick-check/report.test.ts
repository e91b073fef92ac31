/*
 * Builds counterparty reports field by field and checks the HTML document and the status words and
 * notes made from them. A test lays the fields it cares about over a nearly empty brief report,
 * turns the result into an HTML string in English or Russian, and reads headings, alert or cells
 * back out of that string. Status tones and the coverage note are asked for directly, without a
 * document. The tests share no changing state, so their order does not matter.
 */
import { expect, test } from 'vitest'
import { createI18n, type Lang } from '../../../../common'
import type { CounterpartyReport } from '../../../../main/service/records/counterparty-report'
import type { Texts } from '../../../strings'
import { SHELL_STRINGS, type ShellKey } from '../../strings'
import { buildCounterpartyReportHtml } from './report-document'
import { coverageNote, registryStatusWord, statusTone } from './report-words'

const translate = createI18n(SHELL_STRINGS)
const textsOf =
  (lang: Lang): Texts<ShellKey> =>
  (key, params) =>
    translate(lang, key, params)

/**
 * Apart from the name and tax number, facts that are not given are unknown: null or an empty list.
 * Fields such as finances and contracts are absent here, which is a different case from null. The
 * entity has its own parameter because one passed inside fields would replace the default entity
 * whole.
 */
function reportOf(fields: Partial<CounterpartyReport> = {}, entity: Partial<CounterpartyReport['entity']> = {}): CounterpartyReport {
  return {
    entity: {
      type: 'company',
      fullName: null,
      shortName: 'ООО «А & Б»',
      inn: '7707083893',
      ogrn: null,
      kpp: null,
      status: null,
      regDate: null,
      address: null,
      okved: null,
      charterCapital: null,
      contacts: { phones: [], emails: [], website: null },
      ...entity,
    },
    level: 'brief',
    checkedAt: 'yesterday',
    head: null,
    founders: [],
    licenses: [],
    employees: null,
    registries: null,
    risk: null,
    factors: null,
    recommendation: null,
    taxArrears: null,
    bailiffs: null,
    sources: [],
    ...fields,
  }
}

const htmlOf = (report: CounterpartyReport, lang: Lang = 'en'): string => buildCounterpartyReportHtml(report, textsOf(lang), lang)
const headings = (html: string): string[] => [...html.matchAll(/<h2>(.*?)<\/h2>/g)].map(([, text]) => text!)

test('a bad status never looks like a good one', () => {
  // Both inactive and NOT_ACTIVE contain the word active, so a plain search for that word would
  // show them as good.
  for (const [status, tone] of [
    ['active', 'ok'],
    ['inactive', 'bad'],
    ['NOT_ACTIVE', 'bad'],
    ['bankrupt', 'bad'],
    ['liquidated', 'bad'],
    ['reorganizing', 'muted'],
    [null, 'muted'],
  ] as const)
    expect(statusTone(registryStatusWord(status, 'en')), String(status)).toBe(tone)
  // The tone is derived from the word, not the code, so it may differ by language: reorganizing is
  // muted in English and a warning in Russian.
  expect(['inactive', 'active', 'reorganizing'].map(status => statusTone(registryStatusWord(status, 'ru')))).toEqual(['bad', 'ok', 'warn'])
})

test('the alert names the bankruptcy, not the source that found none', () => {
  const factor = (score: string, description: string | null) => ({ type: 'Bankruptcy', name: '', score, description })
  const alertOf = (...factors: NonNullable<CounterpartyReport['factors']>) =>
    /<p data-role="alert">(.*?)<\/p>/.exec(htmlOf(reportOf({ factors })))?.[1]
  // The harmless factor stands first, so picking the first one of this type would give the wrong
  // text.
  expect(alertOf(factor('positive', 'не найдено'), factor('negative', 'дело А40-1/26'))).toBe('Банкротство: дело А40-1/26')
  expect(alertOf(factor('negative', null))).toBe('Банкротство: выявлено')
  expect(alertOf(factor('attention', 'проверить'))).toBeUndefined()
})

test('sections are numbered as they appear, and what a source did not tell is said', () => {
  expect(headings(htmlOf(reportOf()))).toEqual(['1. Registry card', '2. Requisites for the contract'])
  const full = htmlOf(
    reportOf({ level: 'full', recommendation: 'Ok', finances: null, contracts: [], fedresurs: null, missing: ['pledges'] }),
  )
  // The recommendation adds a section at the front, which moves the registry card from 1 to 2.
  expect(headings(full)).toEqual([
    '1. Вывод проверки',
    '2. Registry card',
    '3. Requisites for the contract',
    '4. Financial statements',
    '5. Enforcement proceedings',
    '6. Court cases (registry data)',
    '7. State contracts',
    '8. Inspections',
    '9. Сообщения Федресурса',
    '10. Limits of the check',
  ])
  // Null finances mean that no answer came, while an empty list of contracts is an answer that
  // found nothing.
  expect(full).toContain('Financial statements</h2><p data-role="note">the source did not answer</p>')
  expect(full).toContain('State contracts</h2><p data-role="note">none in the source</p>')
})

test('texts of the report cannot become markup, and amounts are whole roubles', () => {
  const html = htmlOf(reportOf({ registries: ['Rsmp', 'Sanction'], taxArrears: { total: 1_234_567.6, year: 2025, items: [] } }), 'ru')
  expect(html).toContain('<h1>ООО «А &amp; Б»</h1>')
  // 1,234,567.6 is rounded up to 1 234 568, with spaces that do not break between the groups and
  // before the sign.
  expect(html).toContain('<td>1\u00A0234\u00A0568\u00A0₽ (2025)</td>')
  // The first piece is all that precedes the first heading, the second is the registry card.
  const [summary, card] = html.split('<h2>')
  expect([summary!.includes('Реестр субъектов МСП'), card!.includes('Реестр субъектов МСП; Санкционные списки')]).toEqual([false, true])
  expect(htmlOf(reportOf({}, { shortName: '<img src=x>' }))).not.toContain('<img')
})

test('the limits of a check are told', () => {
  const sources = ['ok', 'error', 'disabled', 'error'].map(status => ({ status }))
  // Two of the four sources have the status error and one is disabled, hence 2 and 1. A missing
  // item without a word of its own, such as other, is shown by its code.
  expect(coverageNote(reportOf({ sources, missing: ['pledges', 'other'] }), textsOf('en'))).toBe(
    'Проверка не покрывает: залоги, other. Sources that did not answer: 2. Sources not connected on this server: 1.',
  )
  expect(coverageNote(reportOf(), textsOf('en'))).toBe('')
})
