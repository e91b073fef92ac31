/*
 * Checks the pure rules behind the dossier and the forms that add a subject, without rendering
 * anything. Most tests run a table of inputs and expected results through one function, often
 * passing the input as the message so that a failure names its row. Small builders make findings
 * and yearly accounts from short texts, filling in only what the rules read. The expected lists
 * are compared in full, so they fix the order of the results as well as their content.
 */
import { expect, test } from 'vitest'
import type { RegistryCheck, RegistryFlag, RegistrySection } from '../../../../main/service/records/registry'
import { lookupQuery, lookupRefusal } from '../adding/lookup'
import { EMPTY_PERSON, personErrors } from '../adding/person'
import { groupsFor } from './CompleteDialog'
import { evidenceFacts } from './evidence'
import { flagGroups } from './flag-groups'
import { sectionsBesideProfile } from './sections'

/** "code severity state": an open finding without a decision when no state is given. */
function flagsOf(...texts: string[]): RegistryFlag[] {
  // The whole text becomes the uuid, so the expected lists below can name a finding by its own
  // description. Two equal texts would therefore be one and the same id.
  return texts.map(text => {
    // In 'court info 1' the third word is no state at all: it matches neither 'gone' nor a
    // decision, and only makes the uuid unique.
    const [checkCode, severity, state] = text.split(' ')
    // A state may hold two words, as in 'gone,confirmed', so each is looked for inside it and not
    // compared with the whole.
    const decision = ['confirmed', 'false-positive'].find(known => state?.includes(known)) ?? null
    return { uuid: text, checkCode, severity, open: !state?.includes('gone'), decision } as RegistryFlag
  })
}

test('findings stand by check, the worst first; many of one check begin closed', () => {
  const { open, dismissed, closed } = flagGroups(
    flagsOf(
      'tax info',
      'court info 1',
      'court info 2',
      'court high 3',
      'court high 4',
      'court stop false-positive',
      'vies high',
      'insolvency stop confirmed',
      'vies info gone,confirmed',
      'vies info gone,false-positive',
    ),
  )
  // Court has four open findings and begins closed, while the groups of one begin open. Inside it
  // the high ones move ahead of the info ones and otherwise keep their order. Its dismissed stop
  // does not count: the group stands as high, below insolvency. A confirmed finding that is still
  // open stays among the open.
  expect(
    open.map(({ checkCode, severity, isCollapsed, flags }) => [checkCode, severity, isCollapsed, flags.map(({ uuid }) => uuid)]),
  ).toEqual([
    ['insolvency', 'stop', false, ['insolvency stop confirmed']],
    ['court', 'high', true, ['court high 3', 'court high 4', 'court info 1', 'court info 2']],
    ['vies', 'high', false, ['vies high']],
    ['tax', 'info', false, ['tax info']],
  ])
  // A false positive is dismissed whether it is still open or already gone. The closed list below
  // is left with the one that is gone but was confirmed.
  expect(dismissed.map(({ uuid }) => uuid)).toEqual(['court stop false-positive', 'vies info gone,false-positive'])
  expect(closed.map(({ uuid }) => uuid)).toEqual(['vies info gone,confirmed'])
})

test('evidence is told in the words of the register, and links lead to public registers only', () => {
  const url = 'https://www.citius.mj.pt/portal/'
  // Facts and records are flattened into one list of lines. The arrow shows that a record kept its
  // link, and the underscore makes the non-breaking spaces of the formatters visible in the
  // expected texts.
  const told = (evidence: Record<string, unknown>, lang: 'ru' | 'pt' = 'pt'): string[] => {
    const { facts, records } = evidenceFacts(evidence, lang)
    return [
      ...facts.map(({ label, value }) => `${label}: ${value}`),
      ...records.map(({ text, url: link }) => `${text}${link ? ' ↗' : ''}`),
    ].map(text => text.replaceAll('\u00A0', '_'))
  }
  // The first row sends the date before the case number and expects them the other way round, in
  // the order of the table; its unknown key is not told. Further on, a link outside the registers
  // gives no source fact, and the pledge whose url is plain http stays in the list without its
  // arrow.
  for (const [evidence, expected] of [
    [
      { date: '2026-03-05', caseNumber: ' 12/26 ', equity: -5, unknown: 'x' },
      ['Processo: 12/26', 'Data: 05/03/2026', 'Capital próprio: −5,00_€'],
    ],
    [{ status: true, year: 2025, name: ' ', subject: {} }, ['Ano: 2025']],
    [
      { registries: ['A', 7, null], matchedBy: 'inn', url },
      ['Registos: A, 7', 'Correspondência: pelo NIF', 'Abrir na fonte: citius.mj.pt'],
    ],
    [{ matchedBy: 'face', url: 'https://example.com/' }, ['Correspondência: face']],
    [{ total: 12_345 }, ['Total: 12_345,00_€']],
    [
      {
        total: 12_345,
        cases: [{ number: '7', date: '2026-01-02', court: 'Lisboa', url }, {}, 'x'],
        pledges: [{ pledgee: 'Banco', url: 'http://citius.mj.pt' }],
      },
      ['Total: 12_345', '7 · 02/01/2026 · Lisboa ↗', 'Banco'],
    ],
    [
      {
        items: [
          { name: 'IVA', total: 3 },
          { name: 'IRC', total: '3' },
        ],
      },
      ['IVA: 3,00_€'],
    ],
  ] as const)
    expect(told(evidence)).toEqual(expected)
  // The language changes the currency too, not just the label.
  expect(told({ sum: 10 }, 'ru')).toEqual(['Сумма: 10_₽'])
})

test('yearly accounts are left out only when the registry card shows every one of them', () => {
  // The row count follows the years given, so a section is complete unless the last argument
  // overrides it.
  const accounts = (years: readonly string[], more: Partial<RegistrySection> = {}): RegistrySection => ({
    id: 'pt_finances',
    title: '',
    note: null,
    sourceUrl: null,
    columns: [],
    rows: years.map(text => ({ key: `row ${text}`, cells: { year: { text, url: null } } })),
    rowCount: years.length,
    total: null,
    ...more,
  })
  // The amounts are all null on purpose: the comparison has to work from the years alone.
  const finances = [2024, 2025].map(year => ({ year, revenue: null, profit: null, assets: null, equity: null, employees: null }))
  // Blanks around a year do not matter, but '2024/2025' is no match for either year. A rowCount or
  // total of 2 beside a single row means that there are rows not seen here, so the section has to
  // stay. Another id is kept even when its years match.
  for (const [section, isShown] of [
    [accounts(['2024', ' 2025 ']), false],
    [accounts([]), false],
    [accounts(['2023']), true],
    [accounts(['2024/2025']), true],
    [accounts(['2024'], { rowCount: 2 }), true],
    [accounts(['2024'], { total: 2 }), true],
    [accounts(['2024'], { id: 'pt_publications' }), true],
  ] as const)
    expect(sectionsBesideProfile([section], { finances }).length, JSON.stringify(section.rows)).toBe(isShown ? 1 : 0)
  // Without yearly accounts in the profile even an empty section is kept, unlike the empty one
  // above, where the profile had two years.
  expect(sectionsBesideProfile([accounts([])], { finances: [] })).toHaveLength(1)
})

test('only what the register can find is sent', () => {
  // Each row holds the text, the language, the expected refusal and the query. Undefined means
  // accepted. The query is worked out for refused texts as well, and loses the prefix and inner
  // spaces of a number but keeps those of a name.
  for (const [text, lang, refusal, query] of [
    ['NIF 509 442 013', 'pt', undefined, '509442013'],
    ['123456789', 'pt', 'ktRgErrPersonNif', '123456789'],
    ['509442010', 'pt', 'ktRgErrCheckDigit', '509442010'],
    [' Alfa, Lda. ', 'pt', 'ktRgErrNifNeeded', 'Alfa, Lda.'],
    ['ИНН 7707083893', 'ru', undefined, '7707083893'],
    ['1027700132195', 'ru', 'ktRgErrOgrn', '1027700132195'],
    ['Альфа', 'ru', undefined, 'Альфа'],
  ] as const)
    expect([lookupRefusal(text, lang, true), lookupQuery(text, lang)], text).toEqual([refusal, query])
  // The same name passes above with true as the last argument, so the refusal here comes from that
  // switch and not from the text.
  expect(lookupRefusal('Альфа', 'ru', false)).toBe('ktRgErrNameSearchOff')
})

test('a person is refused at the field that the service would refuse', () => {
  // The apostrophe and the hyphen are part of the test: the first row changes nothing and expects
  // no errors.
  const valid = { ...EMPTY_PERSON, lastName: "O'Neill", firstName: 'Ана-Мария' }
  // Each row lays its changes over the valid person. 2023 was no leap year, so 29 February is
  // refused. A series without a number is reported under passport, the key for the pair. The inn
  // of ten digits fails, while twelve digits pass even with hyphens between them.
  for (const [changes, errors] of [
    [{}, {}],
    [
      { lastName: ' ', firstName: '7' },
      { lastName: 'ktRgErrNameRequired', firstName: 'ktRgErrName' },
    ],
    [{ birthDate: '2023-02-29' }, { birthDate: 'ktRgErrBirthDate' }],
    [{ birthDate: '1900-01-01', series: '45 10', number: '123456' }, {}],
    [{ series: '4510' }, { passport: 'ktRgErrPassport' }],
    [{ inn: '7707083893' }, { inn: 'ktRgErrInn' }],
    [{ inn: '5001-0073-2259' }, {}],
  ] as const)
    expect(personErrors({ ...valid, ...changes }, true), JSON.stringify(changes)).toEqual(errors)
  // With false as the second argument even a person with nothing filled in gives no errors.
  expect(personErrors(EMPTY_PERSON, false)).toEqual({})
})

test('the missing details are asked for, but an entrepreneur keeps his number', () => {
  // One code can open two groups: innOrFullName asks for both the name and the inn. The cast
  // allows checks that hold nothing but their missing codes.
  const checks = [{ missing: ['innOrFullName', 'passport'] }, { missing: ['birthDate'] }] as unknown as RegistryCheck[]
  // The groups come in a fixed order: the birth date stands before the passport, although the
  // checks name the passport first.
  expect([...groupsFor({ kind: 'person', checks })]).toEqual(['name', 'birthDate', 'passport', 'inn'])
  // The same checks give an entrepreneur neither the inn nor the passport group.
  expect([...groupsFor({ kind: 'entrepreneur', checks })]).toEqual(['name', 'birthDate'])
})
