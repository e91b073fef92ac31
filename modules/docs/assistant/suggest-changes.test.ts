// @vitest-environment happy-dom
import { TextSelection } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { LAST_ROW, lease, selecting, suggestIn, suggestInTurn, textRun } from '../../../test/fakes/assisted-document'
import { openFile } from '../../../test/fakes/docs-file'
import { docxBytes } from '../../../test/fakes/docx'
import { formatOf } from '../records/runs'
import type { Outcome } from './outcomes'
import { agreedText, toldText } from './told-text'

// Seven changes go in with one call and are tried one after the other, so each meets the document
// as the ones before have left it. The answer has a line for each in the order given. A change
// that cannot be made costs its own line and not the others: the first four are done, the last
// three are not.
test('what the model wants changed becomes tracked changes of the words that differ, and it hears what was not done', async () => {
  const file = await openFile(await lease())
  // The fourth names "due on the", which the first has left standing: "due on the first" has
  // become "due on the fifth day" by then. "The rent" in the sixth does exist, but in 1.1 and not
  // in 1.1(a), so a wrong clause is refused rather than passed over.
  const told = await suggestIn(file, [
    { old: 'due on the first', new: 'due on the fifth day' },
    { old: '950 euros[^1]', new: '960 euros[^1]' },
    { old: 'Signed', add_after: ['In Lisbon'] },
    { old: 'due on the', add_after: ['paid by bank transfer'], clause: '1.1(a)' },
    { old: 'The deposit', new: 'A deposit' },
    { old: 'The rent', clause: '1.1(a)', new: 'Rent' },
    { old: 'Signed' },
  ])
  // Comparing 45 letters of a line is enough to tell the cases apart, and leaves the advice behind
  // them free to be worded otherwise.
  expect(told.split('\n').map(line => line.slice(0, 45))).toEqual([
    '1: suggested in clause 1.1(a)',
    '2: suggested in clause 1.1',
    '3: suggested in the paragraph "Signed" below ',
    '4: suggested in clause 1.1(a); the added para',
    '5: not done: the document does not say "The d',
    '6: not done: these words do not stand in clau',
    '7: not done: it has neither "new" nor "add_af',
  ])
  // The paragraph added behind 1.1(a) takes over its numbering and becomes 1.1(b), though nobody
  // gave a number.
  const lines = toldText(file.editor).split('\n')
  expect(lines).toEqual(
    expect.arrayContaining(['1.1 The rent is 960 euros[^1]', '1.1(a) due on the fifth day', '1.1(b) paid by bank transfer', 'In Lisbon']),
  )
  // The change is recorded for the words that differ: "due on the" is in both wordings, so what is
  // left is "first" against "fifth day".
  expect(lines).toContainEqual(expect.stringMatching(/^- Assistant, .*clause 1.1\(a\): replaced "first" by "fifth day"$/))
  const saved = await file.reopened()
  expect(toldText(saved.editor).split('\n')).toEqual(expect.arrayContaining(['1.1(b) paid by bank transfer', 'In Lisbon']))
})

// The lease has a footnote [^1] already, which makes the new one [^2]. All is read from the
// reopened file, so the note and the comment have to survive saving as well.
test('new words get their comment and their footnote in the same change', async () => {
  const file = await openFile(await lease())
  const change = { old: 'due on the first', new: 'due on the third', footnote: 'Or the next working day', comment: 'As agreed' }
  expect(await suggestIn(file, change)).toBe('1: suggested in clause 1.1(a)')
  const lines = toldText((await file.reopened()).editor).split('\n')
  expect(lines).toEqual(expect.arrayContaining(['1.1(a) due on the third[^2]', '[^2]: Or the next working day']))
  expect(lines.at(-1)).toContain('As agreed')
})

// "Signed" and "Agreed" are one paragraph, renamed halfway through the call. What is added later
// has to go behind what the same call added before: inserting directly behind the paragraph would
// give Four, Two, Three, One. The rows for 2027 and 2028 follow the same rule, and the asterisks
// around 2027 are read as bold and not as text.
test('what one call adds behind the same words stands there in the order in which it was given', async () => {
  const file = await openFile(await lease())
  await suggestIn(file, [
    { old: 'Signed', add_after: 'One' },
    { old: 'Signed', new: 'Agreed', add_after: ['Two', 'Three'] },
    { old: 'Agreed', add_after: 'Four' },
    { old: '| 2026 | 2 % |', add_after: '| **2027** | 3 % |' },
    { old: '| 2026 | 2 % |', add_after: '| 2028 | 4 % |' },
  ])
  const lines = agreedText(file.editor).split('\n')
  // The last line is cut off since it does not belong to what was added; the rest must match
  // exactly, so a paragraph too many would show.
  expect(lines.slice(lines.indexOf('Agreed'), -1)).toEqual(['Agreed', 'One', 'Two', 'Three', 'Four'])
  expect(lines.slice(lines.indexOf('| 2026 | 2 % |')).slice(0, 3)).toEqual(['| 2026 | 2 % |', '| 2027 | 3 % |', '| 2028 | 4 % |'])
})

test('words become bold by themselves or wherever they stand, as a change to decide on, also where a model writes Markdown for it', async () => {
  const file = await openFile(
    await docxBytes(['The Seller sells to Rui.', 'Seller: 900 €', 'Buyer'].map(text => `<w:p>${textRun(text)}</w:p>`).join('')),
  )
  // The second to fourth give the same words back with Markdown or HTML around them, which counts
  // as a change of look. The fifth finds "Buyer" italic already through the fourth. The sixth
  // mixes "look" with new words, and the seventh asks for a colour and a size: both are refused as
  // a whole, their bold included.
  const told = await suggestIn(file, [
    { old: 'Seller', look: { bold: true }, everywhere: true },
    { old: 'Rui', new: '**Rui**' },
    { old: '900 €', html: '<p><b>900 €</b></p>' },
    { old: 'Buyer', new: '<i>Buyer</i>' },
    { old: 'Buyer', look: { italic: true } },
    { old: 'Buyer', new: 'Tenant', look: { bold: true } },
    { old: 'Buyer', look: { bold: true, color: 'red', size: 20 } },
  ])
  // The first three letters are the number, its colon and a blank; the 22 behind them are
  // compared.
  expect(told.split('\n').map(line => line.slice(3, 25))).toEqual([
    'suggested in 2 places',
    'suggested in the parag',
    'suggested in the parag',
    'suggested in the parag',
    'nothing to do: these w',
    'not done: "look" and "',
    'not done: "look" only ',
  ])
  // The author in rPrChange shows that the look is a tracked change and not written straight into
  // the text. The list also proves what did not happen: "Buyer" is italic and not bold, and "sells
  // to" has no entry.
  const { state } = await file.reopened()
  const looks: string[] = []
  state.doc.descendants(node => {
    const { bold, italic, rPrChange } = formatOf(node.marks)
    if (bold || italic) looks.push(`${node.text}${bold ? ' bold' : ''}${italic ? ' italic' : ''} ${rPrChange?.author}`)
  })
  expect(looks).toEqual([
    'Seller bold Assistant',
    'Rui bold Assistant',
    'Seller bold Assistant',
    '900 € bold Assistant',
    'Buyer italic Assistant',
  ])
})

// An empty "old" stands for the cursor. In an empty line the text is written there; in a line with
// words it goes below, so "Signed" stays whole and "In Lisbon" follows it.
test('the user is told by its words what was written into an empty line, and below the one with words in which he is', async () => {
  const file = await openFile(await docxBytes(`<w:p>${textRun('Lease')}</w:p><w:p/><w:p>${textRun('Signed')}</w:p>`))
  // The size of the first block is the position at which the second begins; one more steps inside
  // that empty paragraph, where a text cursor can stand.
  const emptyLine = file.state.doc.child(0).nodeSize + 1
  file.run((state, dispatch) => (dispatch?.(state.tr.setSelection(TextSelection.create(state.doc, emptyLine))), true))
  const outcomes: Outcome[] = []
  await suggestInTurn(file, [[{ old: '', html: '<p>The rent is 900.</p><p>It is due in May.</p>' }]], undefined, one => outcomes.push(one))
  // Two paragraphs are written, but the place is named by the first of them. It is a function,
  // asked here after the change is made.
  expect(outcomes.map(({ place }) => place())).toEqual(['“The rent is 900.”'])
  file.run(selecting('Signed', 0))
  await suggestInTurn(file, [[{ old: '', html: '<p>In Lisbon</p>' }]], undefined, one => outcomes.push(one))
  expect(outcomes.at(-1)!.place()).toBe('“In Lisbon”')
  expect(agreedText(file.editor).split('\n').slice(-2)).toEqual(['Signed', 'In Lisbon'])
  const withTable = await openFile(await lease())
  await suggestInTurn(withTable, [[{ old: LAST_ROW, html: '<table>' }]], undefined, one => outcomes.push(one))
  expect(outcomes.at(-1)!.place()).toBe('“Year Rise 2026 2 %”')
})

// The paragraph to be removed was itself no more than a suggestion of an earlier call. Its place
// can still be told by its words after it has gone, and the numbers close up: "by transfer" moves
// from 1.1(c) to 1.1(b).
test('a paragraph that was only suggested is told as deleted, and not as a change of the next one', async () => {
  const file = await openFile(await lease())
  await suggestIn(file, { old: 'due on the first', add_after: ['of each month', 'by transfer'] })
  const outcomes: Outcome[] = []
  const told = await suggestInTurn(file, [[{ old: 'of each month', new: '' }]], undefined, outcome => outcomes.push(outcome))
  expect([...told, ...outcomes.map(({ place }) => place())]).toEqual(['1: suggested: “of each month” is deleted', '“of each month”'])
  expect(agreedText(file.editor)).toContain('1.1(a) due on the first\n1.1(b) by transfer\n')
})

// An empty "new" together with "html" does not remove a single paragraph: the HTML goes behind it
// and the answer says how to get rid of the old words. The second call does just that, with the
// empty "new" alone, and only then is "Rui buys." the first line.
test('a model that wants something in the place of a paragraph hears that the paragraph stays, and how it goes', async () => {
  const file = await openFile(await docxBytes(['Ana sells to Rui.', 'Signed'].map(text => `<w:p>${textRun(text)}</w:p>`).join('')))
  const told = await suggestIn(file, { old: 'Ana sells to Rui.', new: '', html: '<p>Rui buys.</p>' })
  expect(told).toMatch(/^1: suggested after .*; the words of "old" stay. To remove them, /)
  await suggestIn(file, { old: 'Ana sells to Rui.', new: '' })
  expect(agreedText(file.editor)).toBe('Rui buys.\nSigned')
})

test('clauses get comments, which stand beside their words in the saved file', async () => {
  const file = await openFile(await lease())
  // The fifth gives two paragraphs as two lines, and its comment spans both. The sixth wants a
  // comment on a row of a table, which is refused.
  const told = await suggestIn(file, [
    { old: 'due on the first', comment: 'Propose the eighth.' },
    { old: 'The rent', comment: 'Who pays?' },
    { old: 'Signed', new: 'Agreed in May', comment: 'By whom?' },
    { old: 'Agreed', add_after: [{ text: 'In two copies' }, { text: 'By hand' }], comment: 'Add a date.' },
    { old: 'In two copies\nBy hand', new: 'In three copies\nBy post', comment: 'One for each.' },
    { old: '| 2026 | 2 % |', new: '| 2026 | 3 % |', comment: 'No row has one.' },
    { old: '1 Rent', new: '1 What the tenant pays for the house each month' },
  ])
  expect(told.split('\n')).toEqual([
    '1: suggested in clause 1.1(a)',
    '2: suggested in clause 1.1',
    '3: suggested in the paragraph "Agreed in May" below 1.1(a)',
    '4: suggested in the paragraph "Agreed in May" below 1.1(a)',
    '5: suggested in the paragraph "In three copies" below 1.1(a)',
    expect.stringMatching(/^6: not done/),
    '7: suggested in clause 1',
  ])
  const lines = toldText((await file.reopened()).editor).split('\n')
  // Comments are listed by where they stand in the document and not by when they were made: "Who
  // pays?" on 1.1 comes before the eighth on 1.1(a), though it was given second. The one by Rui
  // was in the lease before.
  expect(lines.slice(lines.indexOf('Comments:') + 1)).toEqual([
    '- clause 1.1, on "The rent": Rui: Too high?',
    '- clause 1.1, on "The rent": Assistant: Who pays?',
    '- clause 1.1(a), on "due on the first": Assistant: Propose the eighth.',
    '- the paragraph "Agreed in May", on "Agreed in May": Assistant: By whom?',
    '- the paragraph "Agreed in May", on "Agreed": Assistant: Add a date.',
    '- the paragraph "In three copies", on "In three copies By post": Assistant: One for each.',
  ])
})

// Three places are the first line, "Reis pays" and "Reis’ heirs", where the apostrophe ends the
// word. "Reises" is left alone but named in the answer, so that the model can decide on it. "REIS"
// needs a change of its own because capitals count.
test('the name of a party is changed wherever it stands, and no other word that begins like it', async () => {
  const sentences = ['Reis', 'Reis pays Rui, and Reis’ heirs pay him, too.', 'Reisende pay nothing.', 'REIS signs.', 'All Reises know.']
  const file = await openFile(await docxBytes(sentences.map(text => `<w:p>${textRun(text)}</w:p>`).join('')))
  const told = await suggestIn(file, [
    { old: 'Reis', new: 'Sá', everywhere: true },
    { old: 'REIS', new: 'SÁ', everywhere: true },
    { old: 'Rey', new: 'Sá', everywhere: true },
  ])
  expect(told.split('\n')).toEqual([
    '1: suggested in 3 places; other forms stay as they are: "Reises" (1)',
    expect.stringContaining('2: suggested in'),
    '3: not done: the document does not say "Rey"',
  ])
  expect(agreedText(file.editor)).toBe('Sá\nSá pays Rui, and Sá’ heirs pay him, too.\nReisende pay nothing.\nSÁ signs.\nAll Reises know.')
})

// The clause is given by the words of its heading and reaches over the numbered paragraphs below:
// the heading, 1. and 2. make the 3 places. When the second change looks for "Cliente", these have
// become "Dono", so just the one in the first clause is left and the answer speaks of 1 other.
test('what is changed everywhere in one clause stays in the others', async () => {
  const lines = ['Cláusula 1.ª', '1. O Cliente paga.', 'Cláusula 2.ª (Cliente)', '1. O Cliente usa.', '2. O Cliente cala.']
  const file = await openFile(await docxBytes(lines.map(text => `<w:p>${textRun(text)}</w:p>`).join('')))
  const change = { old: 'Cliente', new: 'Dono', everywhere: true }
  const told = await suggestIn(file, [
    { ...change, clause: 'Cláusula 2.ª' },
    { ...change, clause: '7' },
  ])
  expect(told.split('\n')).toEqual([
    '1: suggested in 3 places',
    '2: not done: "Cliente" does not stand in clause "7", but in 1 other places',
  ])
  expect(agreedText(file.editor).split('\n')).toEqual([
    ...lines.slice(0, 2),
    ...lines.slice(2).map(line => line.replace('Cliente', 'Dono')),
  ])
})

// The first call meets a document without words and writes into it plainly. The next two belong to
// the same answer and find it as that answer left it, so they write plainly too: the told text has
// no list of changes behind it. The later call is another answer, and its change from June to July
// is tracked.
test('what an answer writes into an empty document is no suggestion, also in several calls, and what the next one changes is', async () => {
  const file = await openFile(await docxBytes('<w:p/>'))
  await suggestInTurn(file, [
    [{ old: '', html: '<p>Clause 1</p><p>The rent is 900.</p>' }],
    [{ old: 'The rent is 900.', add_after: ['Clause 2', 'It is due in May.'] }],
    [{ old: 'in May', new: 'in June' }],
  ])
  expect(toldText(file.editor).trim()).toBe('Clause 1\nThe rent is 900.\nClause 2\nIt is due in June.')
  await suggestIn(file, [{ old: 'in June', new: 'in July' }])
  expect(toldText(file.editor)).toContain('replaced "June" by "July"')
})
