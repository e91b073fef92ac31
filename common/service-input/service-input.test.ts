/*
 * Checks what leaves the input functions for given requests, mostly as tables of pairs that
 * `expectShaped` runs through one function at a time. The functions are reached through the index,
 * so its exported names are tested along with them. The rows sit largely at the edges: the last
 * value that passes next to the first that is cut, replaced by a default or refused. Which of
 * these three happens differs between functions, and a change of a limit or default shows up here
 * as a changed row.
 */
import { expect, test } from 'vitest'
import * as input from '.'

/**
 * In lower case, the spelling that is sent; the tests derive the upper-case form from it.
 */
const UUID = '0f8fad5b-d9cb-469f-a165-70867728950e'

/** Rows of what a page gives and what is sent; null where nothing is. */
function expectShaped(shape: (value: unknown) => unknown, rows: readonly (readonly [given: unknown, sent: unknown])[]): void {
  // The given value is the message of the assertion, so a failure names its row.
  for (const [given, sent] of rows) expect(shape(given), JSON.stringify(given)).toEqual(sent)
}

test('an id has one spelling, and what is no id is never sent', () => {
  // Numbers and their digits are the same id. Ten digits are the most, so 4294967295 passes and
  // 12345678901 does not; `042` fails because a leading zero would be a second spelling of 42.
  expectShaped(input.documentId, [
    [UUID.toUpperCase(), UUID],
    [42, '42'],
    ['4294967295', '4294967295'],
    ['042', null],
    [0, null],
    [-1, null],
    [1.5, null],
    [12_345_678_901, null],
    [`${UUID}0`, null],
    [`../${UUID}`, null],
    [null, null],
  ])
  // A record may carry both kinds of id: the UUID is tried before the number.
  expect(input.documentIdOf({ id: 42, uuid: UUID })).toBe(UUID)
  // Unlike documents, projects have no numeric ids, so `42` is refused.
  expectShaped(input.projectUuid, [
    [UUID.toUpperCase(), UUID],
    ['42', null],
  ])
  expectShaped(input.counterpartyId, [
    ['77 07-083893', '7707083893'],
    ['none', null],
  ])
})

test('requests about documents are brought into their limits', () => {
  // A page number may come as text, is rounded down and is at least 1: 2.7 gives 2, and 0.4 gives
  // 1. A search that is no text becomes empty.
  expectShaped(input.cloudDocsQuery, [
    [
      { page: 2.7, search: 7 },
      { page: 2, search: '' },
    ],
    [
      { page: '3', search: 'x'.repeat(300) },
      { page: 3, search: 'x'.repeat(200) },
    ],
    [{ page: 0.4 }, { page: 1, search: '' }],
    [null, { page: 1, search: '' }],
  ])
  // Shared by the three rows: `onlyMine` is false both when it is missing and when it is `yes`.
  const search = { query: 'penalty', onlyMine: false }
  // 50 is lowered to the 20 of `libraryLimit`, -1 is replaced by the default of 8, and a fraction
  // is kept, unlike in the lists of the registry.
  expectShaped(input.librarySearchInput, [
    [
      { query: 'penalty', limit: 50, onlyMine: 'yes' },
      { ...search, limit: 20 },
    ],
    [
      { query: 'penalty', limit: 2.5 },
      { ...search, limit: 2.5 },
    ],
    [
      { query: 'penalty', limit: -1 },
      { ...search, limit: 8 },
    ],
  ])
  // Here a numeric id may come as text, and optional fields that are wrong turn into null or `off`
  // without refusing the request.
  expectShaped(input.draftingStartInput, [
    [
      { instructions: 'Write', libraryTemplateId: '7', projectUuid: 'x', enrichment: 'all' },
      { instructions: 'Write', libraryTemplateId: 7, templateDocumentId: null, projectUuid: null, enrichment: 'off', continueTaskId: null },
    ],
  ])
  // A line break in a title becomes a blank. An unknown category falls back to `contract`, an
  // unknown kind to null.
  expectShaped(input.fileTemplateInput, [
    [
      { title: 'Lease\n2. Loan', category: 'will', kind: 'will' },
      { title: 'Lease 2. Loan', description: '', category: 'contract', kind: null },
    ],
  ])
  expectShaped(input.skipRuleIds, [
    [
      ['a', '', 7, 'b'],
      ['a', 'b'],
    ],
    ['a', []],
  ])
  // Equal ids are not merged, so 70 of them show the cut at 60.
  expect(input.skipRuleIds(Array(70).fill('a'))).toHaveLength(60)
})

test('a subject is created from right fields, or not at all', () => {
  // Holds edge values that must pass: a typographic apostrophe, a hyphen between Cyrillic letters
  // and the earliest birth date.
  const person = { kind: 'person', lastName: 'O’Neill', firstName: 'Анна-Мария', birthDate: '1900-01-01' }
  // Blank fields vanish from the result, whereas `taxId: null` refuses it: there is nothing to
  // clear in a new subject. 31 April has the right form but is no day.
  expectShaped(input.registryCreateInput, [
    [{ kind: 'organization' }, { kind: 'organization' }],
    [
      { kind: 'organization', taxId: ' 7707083893 ', name: '', regNumber: ' ' },
      { kind: 'organization', taxId: '7707083893' },
    ],
    [person, person],
    [
      { ...person, passport: { series: '45 10', number: '123-456' } },
      { ...person, passport: { series: '4510', number: '123456' } },
    ],
    [{ ...person, passport: { series: '', number: '' } }, person],
    [{ ...person, passport: { series: '451', number: '123456' } }, null],
    [{ ...person, lastName: 'Ivanov 2' }, null],
    [{ ...person, birthDate: '1899-12-31' }, null],
    [{ ...person, birthDate: '2001-04-31' }, null],
    [{ ...person, birthDate: '9999-01-01' }, null],
    [{ kind: 'organization', taxId: '1'.repeat(21) }, null],
    [{ kind: 'organization', taxId: null }, null],
    [{ kind: 'company' }, null],
  ])
})

test('a change of a subject may clear fields, but not the name', () => {
  // In the third row the wrong middle name refuses the valid clearing of the tax number, too. The
  // last row has only fields that a patch does not read, so nothing is left to send.
  expectShaped(input.registryPatchInput, [
    [
      { birthDate: null, passport: null, lastName: 'Silva' },
      { lastName: 'Silva', birthDate: null, passport: null },
    ],
    [{ firstName: null }, null],
    [{ taxId: null, middleName: '7' }, null],
    [{ name: 'Other', kind: 'person' }, null],
  ])
})

test('checks, decisions and pages of the registry', () => {
  // The codes are trimmed, merged and rid of what is no text. 41 different codes are one more than
  // a run takes.
  expectShaped(input.registryRunInput, [
    [{}, {}],
    [
      { codes: [' a ', 'b', 'a', '', 7], force: true },
      { codes: ['a', 'b'], force: true },
    ],
    [{ codes: [''] }, null],
    [{ codes: 'a' }, null],
    [{ codes: Array.from({ length: 41 }, (_, index) => `c${index}`) }, null],
  ])
  // A blank comment is left out of a confirmation but is not enough for a false positive.
  // `decision: null` is sent, while a missing decision is refused.
  expectShaped(input.registryDecisionInput, [
    [{ decision: 'confirmed', comment: ' ' }, { decision: 'confirmed' }],
    [
      { decision: 'false-positive', comment: ' a namesake ' },
      { decision: 'false-positive', comment: 'a namesake' },
    ],
    [{ decision: 'false-positive' }, null],
    [{ decision: null }, { decision: null }],
    [{}, null],
  ])
  // 500 is lowered to 100, but 2.5 falls back to the default of 50. An offset below zero starts at
  // 0, and one that is too large stops at the highest 32-bit number.
  expectShaped(input.registryListQuery, [
    [
      { limit: 500, offset: -5, kind: 'x', search: ' ab ' },
      { search: 'ab', limit: 100, offset: 0 },
    ],
    [
      { limit: 2.5, offset: 1e12, kind: 'person' },
      { kind: 'person', limit: 50, offset: 2_147_483_647 },
    ],
  ])
  expectShaped(input.registryCheckInput, [
    [
      { kind: 'person', taxId: '7707083893', name: ' A ' },
      { kind: 'organization', taxId: '7707083893', name: 'A' },
    ],
    [{ kind: 'entrepreneur' }, null],
  ])
  // The leading blank of the second row must not cost a letter: all 200 are the letter a.
  expectShaped(input.registryQuery, [
    [' a ', null],
    [` ${'a'.repeat(250)}`, 'a'.repeat(200)],
  ])
  expectShaped(input.registrySectionId, [
    ['court_cases', 'court_cases'],
    ['../x', null],
  ])
})

test('only pages of the public registries are opened', () => {
  // A subdomain of a listed host passes, a name that merely ends in the same letters does not. In
  // the fifth row the listed name stands before the `@`, where it is a user name, and the host is
  // `evil.example`.
  expectShaped(input.isRegistryUrl, [
    ['https://kad.arbitr.ru/Card/1', true],
    ['https://bankrot.fedresurs.ru', true],
    ['http://fedresurs.ru', false],
    ['https://notfedresurs.ru', false],
    ['https://fedresurs.ru@evil.example', false],
    [`https://fedresurs.ru/${'a'.repeat(2048)}`, false],
  ])
})

test('a file that cannot be a certificate is not uploaded', () => {
  // The size is judged before the type, as `a.txt` with 0 bytes shows. `constructor` is a property
  // that plain objects inherit, so a lookup of extensions must not find it. The last rows have an
  // Office lock file, a dot that belongs to the folder, and a name with nothing before its dot.
  for (const [path, sizeBytes, issue] of [
    ['C:\\My.files\\certidao.PDF', 400, null],
    ['a.pdf', 300, 'too-small'],
    ['a.txt', 0, 'too-small'],
    ['a.pdf', 60_000_000, 'too-large'],
    ['a.exe', 1000, 'type'],
    ['a.constructor', 1000, 'type'],
    ['/tmp/~$a.docx', 5000, 'type'],
    ['/tmp.pdf/a', 1000, 'type'],
    ['.pdf', 1000, 'type'],
  ] as const)
    expect(input.certidaoFileIssue(path, sizeBytes), path).toBe(issue)
  expect(input.CERTIDAO_EXTENSIONS).toHaveLength(30)
})

test('of the look of new documents every field counts by itself, and margins and indents by what they leave', () => {
  // Every field is at an accepted value; the first line may hang by the whole left indent, 720
  // against -720, but not further.
  const all = {
    font: 'Garamond',
    sizeHalfPoints: 24,
    lineTwips: 276,
    lineRule: 'auto',
    align: 'both',
    spaceBeforeTwips: 0,
    spaceAfterTwips: 120,
    leftIndentTwips: 720,
    firstLineIndentTwips: -720,
    margins: { top: 1440, right: 1440, bottom: 1440, left: 1701 },
  }
  // A wrong field is dropped and the others stay; null comes back when none is left. Margins are
  // judged in opposite pairs: 8000 and 8000 drop top and bottom but keep the left one, and 5000
  // with 5466 is the widest pair that still fits.
  expectShaped(input.shapeDocumentDefaults, [
    [all, all],
    [
      { font: ' Garamond ', sizeHalfPoints: 24.4, lineTwips: 13.4, lineRule: 'multiple' },
      { font: 'Garamond', sizeHalfPoints: 24 },
    ],
    [{ font: 'x'.repeat(32), sizeHalfPoints: 3276.6, align: 'both' }, { align: 'both' }],
    [{ font: 'Gara"mond', leftIndentTwips: 500, firstLineIndentTwips: -720 }, { leftIndentTwips: 500 }],
    [{ firstLineIndentTwips: -1, lineTwips: '240' }, null],
    [{ margins: { top: 8000, bottom: 8000, left: 0 } }, { margins: { left: 0 } }],
    [{ margins: { top: 8000 } }, { margins: { top: 8000 } }],
    [{ margins: { left: 5000, right: 5466 } }, { margins: { left: 5000, right: 5466 } }],
    [{ margins: { left: 5000, right: 5467 } }, null],
    [[all], null],
    [null, null],
  ])
})

test('a playbook is cut to what the service keeps, but accepted rules are never a part of those chosen', () => {
  // Over the limits in both ways, 75 rules and titles of 250 letters, with a severity that is not
  // in the list.
  const rules = Array.from({ length: 75 }, (_, index) => ({ id: `r${index}`, title: 'x'.repeat(250), fallback: '', severity: 'critical' }))
  // `Organization` with a capital is not the known scope and becomes `personal`. An id given as
  // text and a fractional version are not taken.
  const playbook = input.playbookInput({ title: 'A', scope: 'Organization', rules, sourcePlaybookId: '7', expectedVersion: 2.5 })
  expect(playbook).toMatchObject({ scope: 'personal', sourcePlaybookId: null, contractType: '' })
  // Asked with `in`, because the key itself has to be absent, not merely undefined.
  expect('expectedVersion' in playbook).toBe(false)
  expect(playbook.rules).toHaveLength(60)
  expect(playbook.rules[0]).toEqual({
    id: 'r0',
    clauseType: '',
    title: 'x'.repeat(200),
    position: '',
    fallback: null,
    redLine: null,
    severity: 'medium',
    guidance: null,
  })
  expect(input.playbookInput({ sourcePlaybookId: 7, expectedVersion: 2 })).toMatchObject({ sourcePlaybookId: 7, expectedVersion: 2 })
  // 120 ids pass whole, and one more refuses the list, in contrast to the rules above, which are
  // cut to 60.
  expect(input.acceptedRuleIds(Array(120).fill('a'))).toHaveLength(120)
  expect(input.acceptedRuleIds(Array(121).fill('a'))).toBeNull()
})
