// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { LEVELS, clause, numberedBy, suggestIn, suggestInTurn, textRun } from '../../../test/fakes/assisted-document'
import { openFile, type OpenedFile } from '../../../test/fakes/docs-file'
import { docxBytes } from '../../../test/fakes/docx'
import { followPlaces } from '../editing/moved-places'
import { asItIs } from './told-text'

test('the model hears once typed numbers of clauses no longer count on, until it has mended them', async () => {
  // Six paragraphs: clauses 1 to 3, each with a line of text below it. The words given as others
  // come after them.
  const lines = [1, 2, 3].flatMap(number => [`Cláusula ${number}.ª`, `Texto ${number}.`])
  const open = async (...others: string[]): Promise<OpenedFile> =>
    openFile(await docxBytes([...lines, ...others].map(text => `<w:p>${textRun(text)}</w:p>`).join('')))
  // Puts a second "Cláusula 2.ª" in front of the old one, so that the typed numbers run 1, 2, 2,
  // 3.
  const added = { old: 'Texto 1.', add_after: ['Cláusula 2.ª', 'Nova.'] }
  const renumbered = [3, 2].map(number => ({ old: `Cláusula ${number}.ª`, new: `Cláusula ${number + 1}.ª` }))
  const file = await open()
  const given = asItIs(file.editor)
  // By the second call two paragraphs read "Cláusula 2.ª", so the old one is named together with
  // the text that follows it. After that the numbers run 1, 2, 3, 4.
  const [first, second] = await suggestInTurn(
    file,
    [[added], [renumbered[0], { ...renumbered[1]!, old: 'Cláusula 2.ª\nTexto 2.', new: 'Cláusula 3.ª\nTexto 2.' }]],
    given,
  )
  expect(first).toMatch(/\nNow "Cláusula 2.ª" follows "Cláusula 2.ª". Mend/)
  expect(second).not.toContain('Now')
  // The same three changes in a single call leave nothing to mend, so the numbers are judged when
  // the call has ended and not after each change.
  expect(await suggestIn(await open(), [added, ...renumbered])).not.toContain('Now')
  expect(await suggestIn(await open(), { old: 'Cláusula 2.ª\nTexto 2.', new: '' })).toMatch(/\nNow "Cláusula 3.ª" follows "Cláusula 1.ª"/)
  const brief = await openFile(await docxBytes(`<w:p>${textRun('Artigo 405.º')}</w:p>`))
  expect(await suggestIn(brief, { old: 'Artigo 405.º', add_after: ['Artigo 410.º'] })).not.toContain('Now')
  const points = await openFile(await docxBytes(['1.º A Ré deve.', '2.º E não paga.'].map(text => `<w:p>${textRun(text)}</w:p>`).join('')))
  expect(await suggestIn(points, { old: 'A Ré deve.', add_after: ['2.º São 900 €.'] })).toMatch(/\nNow "2.º" follows "2.º"/)
  // They never did.
  expect(await suggestIn(await open('Cláusula 7.ª'), added)).not.toContain('Now')
})

test('the model hears which typed references lead elsewhere once clauses count on by themselves, until it has mended them', async () => {
  const points = ['Rent', 'Costs', 'Term', 'As section 3 and Section 12 say.', 'See clause 2 and article 9.']
  const file = await openFile(await docxBytes(points.map(text => clause(0, textRun(text))).join(''), numberedBy(LEVELS)))
  const leave = followPlaces()
  // Costs moves from 2 to 1 and Term from 3 to 2. The paragraphs that cite them are still called
  // clauses 4 and 5, because a tracked deletion counts there until it is accepted. "Section 12"
  // and "article 9" lead to no clause here and are not told.
  const [removed] = await suggestInTurn(await file.reopened(), [[{ old: 'Rent', new: '' }]])
  expect(removed).toMatch(/"section 3" in clause 4 becomes 2; "clause 2" in clause 5 becomes 1$/)
  // Deposit becomes clause 2 and moves Costs to 3 and Term to 4. The second call mends the
  // reference to Term and deletes Costs.
  const calls = [
    [{ old: 'Rent', add_after: [{ text: 'Deposit' }] }],
    [
      { old: 'As section 3', new: 'As section 4' },
      { old: 'Costs', new: '' },
    ],
  ]
  // Both answers compare with the document as first given: "clause 2" still means Costs, although
  // Deposit is the second clause after the first call.
  const told = await suggestInTurn(file, calls, asItIs(file.editor))
  leave()
  // Takes the last line of an answer, and of that only what follows its last colon.
  const misled = told.map(said => said.split('\n').at(-1)!.split(': ').at(-1)!)
  expect(misled).toEqual(['"section 3" in clause 5 becomes 4; "clause 2" in clause 6 becomes 3', '"clause 2" in clause 6 is deleted'])
})
