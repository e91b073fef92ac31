// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { cell, clause, listLevel, numberedBy, suggestIn, suggestInTurn, textRun } from '../../../test/fakes/assisted-document'
import { openFile } from '../../../test/fakes/docs-file'
import { docxBytes } from '../../../test/fakes/docx'
import { followPlaces } from '../editing/moved-places'
import { agreedText, asItIs } from './told-text'

/** Clause 2 refers to clause 3, whose number comes by itself. */
const supply = (): Promise<Uint8Array> => {
  // `REF _n` points to the bookmark around the third clause; the "3" is only the result stored
  // with the field, which has to follow when that clause moves.
  const reference = `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> REF _n \\r \\h </w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r>${textRun('3')}<w:r><w:fldChar w:fldCharType="end"/></w:r>`
  const paragraphs = [
    clause(0, textRun('The Supplier pays the Customer in 30 days.')),
    clause(0, textRun('The Customer pays in 60 days as clause ') + reference + textRun(' says.')),
    clause(0, `<w:bookmarkStart w:id="1" w:name="_n"/>${textRun('Notices are written.')}<w:bookmarkEnd w:id="1"/>`),
  ]
  // The numbers of the clauses come from the list and are not in their text. The empty paragraph
  // behind the table is why later tests trim the text before they split it.
  const table = `<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid><w:tr>${cell('Supplier')}${cell('Ana')}</w:tr></w:tbl><w:p/>`
  return docxBytes(paragraphs.join('') + table, numberedBy(listLevel(0, '%1.', 'decimal')))
}

/**
 * Moves each clause behind the first on by one: clause 2 becomes 3, and clause 3 becomes 4.
 */
const NEW_CLAUSE = { old: 'The Supplier pays the Customer in 30 days.', add_after: ['Nobody else pays.'] }

const RENAMED = { old: 'Supplier', new: 'Seller', everywhere: true }

test('a reference still follows its clause after a model has counted on by itself, and may lead to another one', async () => {
  const file = await openFile(await supply())
  const saysClause = (clause: string): string => `The Customer pays in 60 days as clause ${clause} says.`
  // The new clause already turns the reference from 3 into 4. The model has counted on by itself
  // and writes 4, too; this must neither count twice nor turn the field into plain text.
  await suggestIn(file, [NEW_CLAUSE, { old: saysClause('3'), new: saysClause('4') }])
  // Shows that the reference is still alive: another clause before its target makes it 5, though
  // nobody has written that number.
  await suggestIn(file, [{ old: 'Nobody else pays.', add_after: ['Nor does Ana.'] }])
  expect(agreedText(file.editor).split('\n')[3]).toBe(`4 ${saysClause('5')}`)
  // Now the number is meant as another target: clause 3 is "Nor does Ana." at this point, not the
  // clause about notices.
  await suggestIn(file, [{ old: saysClause('5'), new: saysClause('3') }])
  expect(agreedText(file.editor).split('\n')[3]).toBe(`4 ${saysClause('3')}`)
  const saved = await file.reopened()
  // One more clause in front moves "Nor does Ana." to 4, and the reference goes with it. So the
  // new target has been saved, not just the digit.
  await suggestIn(saved, [{ old: 'The Supplier pays the Customer in 30 days.', add_after: ['Rui pays, too.'] }])
  expect(agreedText(saved.editor).split('\n').slice(3, 5)).toEqual(['4 Nor does Ana.', `5 ${saysClause('4')}`])
})

// Applied one after the other to the changing text, the first case would turn both parties into
// "Supplier", and the second would make 90 days of the 30. In the third the model writes clause 3
// as it was told, which is 4 by then. In the fourth, "Supplier" in the new words means the party
// now called "Seller". In the last, the clause added between the two removed ones stays, and the
// numbers 2 and 4 show that paragraphs with a tracked deletion still count.
test.each([
  [
    'parties change places',
    [
      { old: 'Supplier', new: 'Customer', everywhere: true },
      { old: 'Customer', new: 'Supplier', everywhere: true },
    ],
    [
      '1 The Customer pays the Supplier in 30 days.',
      '2 The Supplier pays in 60 days as clause 3 says.',
      '3 Notices are written.',
      '| Customer | Ana |',
    ],
  ],
  [
    'each of two periods becomes the next longer one',
    [
      { old: '30 days', new: '60 days', everywhere: true },
      { old: '60 days', new: '90 days', everywhere: true },
    ],
    [
      '1 The Supplier pays the Customer in 60 days.',
      '2 The Customer pays in 90 days as clause 3 says.',
      '3 Notices are written.',
      '| Supplier | Ana |',
    ],
  ],
  [
    'a sentence refers to a clause whose number has moved on',
    [NEW_CLAUSE, { old: 'The Customer pays in 60 days as clause 3 says.', new: 'The Customer pays in 90 days as clause 3 says.' }],
    [
      '1 The Supplier pays the Customer in 30 days.',
      '2 Nobody else pays.',
      '3 The Customer pays in 90 days as clause 4 says.',
      '4 Notices are written.',
      '| Supplier | Ana |',
    ],
  ],
  [
    'a party has got another name',
    [
      RENAMED,
      { old: 'The Supplier pays the Customer in 30 days.', new: 'The Supplier pays the Customer at once.' },
      { old: '| Supplier | Ana |', new: '| Supplier | Rui |' },
    ],
    [
      '1 The Seller pays the Customer at once.',
      '2 The Customer pays in 60 days as clause 3 says.',
      '3 Notices are written.',
      '| Seller | Rui |',
    ],
  ],
  [
    'clauses that were changed are removed as they were told',
    [
      RENAMED,
      NEW_CLAUSE,
      { old: '1 The Supplier pays the Customer in 30 days.\n2 The Customer pays in 60 days as clause 3 says.', new: '' },
      { old: '| Supplier | Ana |', add_after: ['| Customer | Rui |'] },
    ],
    ['2 Nobody else pays.', '4 Notices are written.', '| Seller | Ana |', '| Customer | Rui |'],
  ],
])('changes of one call mean the text as it was told: %s', async (_, changes, lines) => {
  const file = await openFile(await supply())
  const told = await suggestIn(file, changes)
  // Both are compared at once, so that a failure shows the answers to the changes next to the
  // text.
  expect([told, agreedText(file.editor).trim().split('\n')]).toEqual([expect.not.stringContaining('not done'), lines])
  expect(
    agreedText((await file.reopened()).editor)
      .trim()
      .split('\n'),
  ).toEqual(lines)
})

test('a list of changes that is given again for one of them changes nothing twice', async () => {
  const file = await openFile(await supply())
  // The second change quotes words that are still there after the first one, so a repeated call
  // would find them again and add a second "They are short."
  const done = [
    { old: 'Notices are written.', new: 'Notices are written by hand.' },
    { old: 'Notices are written', add_after: ['They are short.'] },
    { old: '| Supplier | Ana |', add_after: ['| Customer | Rui |'] },
  ]
  // "The Buyer" is nowhere in the text, so the first call is done only in part, and the model
  // gives the whole list again with that change replaced.
  const [, again] = await suggestInTurn(file, [
    [...done, { old: 'The Buyer', new: 'A Buyer' }],
    [...done, { old: 'The Customer pays in', new: 'The Customer shall pay in' }],
  ])
  // Cuts off the number ("1: ") and keeps the next 15 characters, just enough for "an earlier
  // call".
  expect(again!.split('\n').map(line => line.slice(3, 18))).toEqual([...done.map(() => 'an earlier call'), 'suggested in cl'])
  expect(agreedText(file.editor).trim().split('\n').slice(1)).toEqual([
    '2 The Customer shall pay in 60 days as clause 3 says.',
    '3 Notices are written by hand.',
    '4 They are short.',
    '| Supplier | Ana |',
    '| Customer | Rui |',
  ])
})

test('a second call finds what the model was given before the first one', async () => {
  const file = await openFile(await supply())
  // Taken before any change. Both calls get this same text, so the second one may quote names and
  // numbers that the first has made out of date.
  const given = asItIs(file.editor)
  // Has to begin before the first call and last until the second is done, as the places must be
  // followed across both.
  const leave = followPlaces()
  await suggestIn(file, [NEW_CLAUSE, RENAMED], given)
  const told = await suggestIn(
    file,
    [
      { old: 'The Customer pays in 60 days as clause 3 says.', new: 'The Customer pays in 90 days as clause 3 says.' },
      { old: '1 The Supplier pays the Customer in 30 days.\n2 The Customer pays in 60 days as clause 3 says.', new: '' },
      { old: '| Supplier | Ana |', new: '| Supplier | Rui |' },
      { old: 'The Buyer', new: 'A Buyer' },
    ],
    given,
  )
  leave()
  // The clause was told as 2, but the answer names 3, where it stands after the first call. Words
  // that were not in the given text are still refused.
  expect(told.split('\n').map(line => line.slice(3, 25))).toEqual([
    'suggested in clause 3',
    'suggested: “1 The Supp',
    expect.stringMatching(/^suggested/),
    'not done: the document',
  ])
  // The clause with the 90 days is gone, since the next change of the same call removes it. In the
  // row only the name differs, so "Seller" from the first call stays.
  expect(agreedText(file.editor).trim().split('\n')).toEqual(['2 Nobody else pays.', '4 Notices are written.', '| Seller | Rui |'])
})
