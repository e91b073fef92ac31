// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { relationshipsXml } from '../../../main/office-graphics/package'
import { clause, lease, listLevel, numberedBy, selecting, suggestIn, textRun } from '../../../test/fakes/assisted-document'
import { openFile } from '../../../test/fakes/docs-file'
import { NAMESPACES, docxBytes } from '../../../test/fakes/docx'
import { agreedText, toldText } from './told-text'

test('a heading that was copied with its number is meant, and not the words that refer to it', async () => {
  const file = await openFile(await lease())
  // A sentence that refers to the heading has to be there first, or "1 Rent" would have no rival
  // for the next step to choose against.
  await suggestIn(file, [{ old: 'Signed', new: 'Signed as 1 Rent says' }])
  // Read as given, "1 Rent" is found inside that sentence, because the heading's own text is only
  // "Rent" and its number comes from the list. With the number taken off, the words are the whole
  // heading, and paragraphs that match as a whole are tried before those that match in part.
  expect(await suggestIn(file, [{ old: '1 Rent', new: '1 The rent' }])).toBe('1: suggested in clause 1')
  expect(agreedText(file.editor).split('\n')[0]).toBe('1 The rent')
  const typed = await openFile(
    await docxBytes(['Clause 4', 'Secrecy.', 'Clause 6', 'As in Clause 4.'].map(text => `<w:p>${textRun(text)}</w:p>`).join('')),
  )
  // The whole paragraph "Clause 4" is the likeliest reading, but it does not stand in clause 6.
  // The search then goes on to the next reading, in which the words are a part of a paragraph, and
  // there only the reference is left.
  await suggestIn(typed, { old: 'Clause 4', new: 'Clause 5', clause: 'Clause 6' })
  expect(agreedText(typed.editor).split('\n')).toEqual(['Clause 4', 'Secrecy.', 'Clause 6', 'As in Clause 5.'])
})

test('a model may name clauses as people do, and copy their numbers and other quotation marks', async () => {
  // The lowest level shows its letter alone, so the name "Cláusula 1.ª 1a)" is put together from
  // all three levels.
  const levels = listLevel(0, 'Cláusula %1.ª', 'decimal') + listLevel(1, '%2.', 'decimal') + listLevel(2, '%3)', 'lowerLetter')
  const file = await openFile(
    await docxBytes(
      [
        clause(0, textRun('Renda')),
        clause(1, textRun('A renda é de 900 €, devida ao “Senhorio”.')),
        clause(2, textRun('por cheque')),
        clause(0, textRun('Prazo')),
        clause(1, textRun('por cheque')),
        clause(1, textRun('por cheque')),
      ].join(''),
      numberedBy(levels),
    ),
  )
  // The changes build on each other: the second one looks for the 950 that the first has written.
  // The third names no clause while "por cheque" still stands in three paragraphs, so it must fail
  // without stopping those behind it.
  const told = await suggestIn(file, [
    { old: 'Cláusula 1.ª 1 A renda é de 900 €', new: 'Cláusula 1.ª 1 A renda é de 950 €' },
    { old: '1. A renda é de 950 €, devida ao "Senhorio"', new: '1. A renda é de 950 €, devida à "Senhoria"' },
    { old: 'por cheque', new: 'por débito' },
    { old: 'por cheque', new: 'por débito', clause: 'Cláusula 1.ª' },
    { old: 'por cheque', new: 'em numerário', clause: 'Cláusula 2.ª, n.º 2' },
    { old: 'por cheque', add_after: 'ou por débito', clause: '2.1' },
    { old: 'por cheque', new: '', clause: '3' },
  ])
  // Places are named as they are numbered after all the changes. The fifth one asked for n.º 2 and
  // is told as 3, since the sixth put a paragraph above it. A failure keeps what was true at its
  // turn: the third lists three places, and the last only the one where "por cheque" was left.
  expect(told.split('\n')).toEqual([
    '1: suggested in Cláusula 1.ª 1',
    '2: suggested in Cláusula 1.ª 1',
    expect.stringMatching(/^3: not done: these words stand in Cláusula 1.ª 1a\), Cláusula 2.ª 1, Cláusula 2.ª 2\. Say "clause"/),
    '4: suggested in Cláusula 1.ª 1a)',
    '5: suggested in Cláusula 2.ª 3',
    '6: suggested in Cláusula 2.ª 1; the added paragraphs are Cláusula 2.ª 2',
    '7: not done: these words do not stand in clause "3", but in Cláusula 2.ª 1',
  ])
  // The new words came with straight quotation marks, and the curly ones of the document stay. The
  // added paragraph brought no number and gets its 2 from the list.
  expect(toldText(file.editor).split('\n').slice(1, 8)).toEqual([
    'Cláusula 1.ª Renda',
    'Cláusula 1.ª 1 A renda é de 950 €, devida à “Senhoria”.',
    'Cláusula 1.ª 1a) por débito',
    'Cláusula 2.ª Prazo',
    'Cláusula 2.ª 1 por cheque',
    'Cláusula 2.ª 2 ou por débito',
    'Cláusula 2.ª 3 em numerário',
  ])
})

test('clauses with typed numbers are named like all others, and of words that stand twice the selected ones are meant', async () => {
  const notice = 'A comunicação é feita com 60 dias de antecedência.'
  const paragraphs = [
    'Cláusula 2.ª',
    `1. ${notice}`,
    'Cláusula 3.ª',
    '1. A renda é paga ao dia 1.',
    `2. ${notice}`,
    'Cláusula Quarta',
    notice,
  ]
  const file = await openFile(await docxBytes(paragraphs.map(text => `<w:p>${textRun(text)}</w:p>`).join('')))
  const change = { old: '60 dias', new: '120 dias' }
  // The same words stand below three headings. A clause may be given by an ordinal in words for
  // "3.ª", or by the figure 4 for "Quarta", where no number is typed before the sentence itself.
  const told = await suggestIn(file, [
    change,
    { ...change, clause: 'cláusula terceira, n.º 2' },
    { ...change, clause: '4' },
    { old: 'A renda é paga ao dia 1.', add_after: [{ text: 'É paga por transferência.' }] },
    { old: 'A renda é paga ao dia 1.', add_after: [{ text: '2. É paga por transferência.' }] },
  ])
  // Two of the places begin alike, so each is told with the headings it stands below. The last
  // line belongs to no single change: it warns that the typed "2." now comes twice.
  expect(told.split('\n').map(line => line.replace(/^\d: /, ''))).toEqual([
    expect.stringMatching(/^not done: .* below Cláusula 2.ª, 1\., .* below Cláusula 3.ª, 2\., .* below Cláusula Quarta\. Say/),
    expect.stringMatching(/^suggested in the paragraph "2\. A com/),
    expect.stringMatching(/^suggested in the paragraph "A com/),
    expect.stringMatching(/^not done: the numbers of this document are typed, as "1\."/),
    expect.stringMatching(/^suggested/),
    expect.stringMatching(/^Now "2\." follows "2\."/),
  ])
  file.run(selecting('60', 2))
  // The sentence is given without its typed number, so it is a part of the paragraph, and "1. "
  // has to stay before it.
  expect(await suggestIn(file, [{ old: notice, new: notice.replace('60', '90') }])).toMatch(/^1: suggested in the paragraph "1\./)
  // Typed numbers do not count on by themselves, so the old "2." keeps its number behind the new
  // one.
  expect(agreedText(file.editor).split('\n')).toEqual([
    'Cláusula 2.ª',
    `1. ${notice.replace('60', '90')}`,
    'Cláusula 3.ª',
    '1. A renda é paga ao dia 1.',
    '2. É paga por transferência.',
    `2. ${notice.replace('60', '120')}`,
    'Cláusula Quarta',
    notice.replace('60', '120'),
  ])
})

test('numbers in brackets are named as people do, and what is added has a tab behind its number where the others have one', async () => {
  // The tab is an element of its own between two texts, while the model below writes a blank in
  // its place.
  const tabbed = (number: string, words: string): string => `<w:p><w:r><w:t>${number}</w:t><w:tab/><w:t>${words}</w:t></w:r></w:p>`
  const paragraphs = ['§ 2 Vergütung', '(1)|Die Frist ist 14 Tage.', '(2)|Sie ist fest.', '§ 3 Kündigung', '(1)|Die Frist ist 14 Tage.']
  const body = paragraphs.map(line =>
    line.includes('|') ? tabbed(...(line.split('|') as [string, string])) : `<w:p>${textRun(line)}</w:p>`,
  )
  const file = await openFile(await docxBytes(body.join('')))
  // "14 Tage" stands in two paragraphs numbered (1), and only the section tells them apart. "(2)
  // Sie ist fest." is found although a tab stands there, as the blanks between its words match any
  // white space.
  const told = await suggestIn(file, [
    { old: '14 Tage', new: '30 Tage', clause: '§ 3 Abs. 1' },
    { old: '(2) Sie ist fest.', add_after: ['(3) Sie ist kurz.'] },
  ])
  expect(told).not.toContain('not done')
  expect(agreedText(file.editor).split('\n')).toEqual([
    paragraphs[0],
    '(1)\tDie Frist ist 14 Tage.',
    '(2)\tSie ist fest.',
    '(3)\tSie ist kurz.',
    paragraphs[3],
    '(1)\tDie Frist ist 30 Tage.',
  ])
})

test('words are found with a number or bullet that was told earlier, and a whole paragraph comes before a part of another', async () => {
  const file = await openFile(await lease())
  // This puts "Signed" at the start of a second paragraph as well, so that the later change of
  // "Signed" has both a whole paragraph and a part of one to choose from.
  const told = await suggestIn(file, [{ old: 'Signed', add_after: 'Signed 1.2' }])
  expect(told).toMatch(/^1: suggested/)
  // Neither "-" nor "4.7(c)" is the number of the paragraph, which is 1.1(a). Such words are tried
  // once more without what was told before them, so the first two changes reach the same paragraph
  // one after the other: first, fifth, sixth.
  await suggestIn(file, [
    { old: '- due on the first', new: '- due on the fifth' },
    { old: '4.7(c) due on the fifth', new: '4.7(c) due on the sixth' },
    { old: 'Clause 4 Rent', new: 'Clause 4 The rent' },
    { old: 'Signed', new: 'Agreed' },
  ])
  const lines = agreedText(file.editor).split('\n')
  expect(lines).toEqual(expect.arrayContaining(['1 The rent', '1.1(a) due on the sixth', 'Agreed', 'Signed 1.2']))
})

test('a note is found as it was told, also where two say the same', async () => {
  const marks = [1, 2].map(id => `<w:p>${textRun('See')}<w:r><w:footnoteReference w:id="${id}"/></w:r></w:p>`)
  const notes = [1, 2].map(id => `<w:footnote w:id="${id}"><w:p>${textRun(' Letter of 14 July.')}</w:p></w:footnote>`)
  const file = await openFile(
    await docxBytes(marks.join(''), {
      'word/footnotes.xml': `<w:footnotes ${NAMESPACES}>${notes.join('')}</w:footnotes>`,
      'word/_rels/document.xml.rels': relationshipsXml([{ kind: 'footnotes', target: 'footnotes.xml' }]),
    }),
  )
  // Both notes have the same words, so the mark alone decides. Words that begin with a note mark
  // count only where that mark is the note's own and can be taken off: "[^2]:" does not come off
  // at note 1.
  await suggestIn(file, [{ old: '[^2]: Letter of 14 July.', new: '[^2]: Letter of 15 July.' }])
  // The first two lines are the paragraphs that carry the marks.
  expect(agreedText(file.editor).split('\n').slice(2)).toEqual(['[^1]: Letter of 14 July.', '[^2]: Letter of 15 July.'])
})

test('tabs, breaks and double blanks are found as blanks, and stay unless they are named', async () => {
  const words = '<w:r><w:t>3.2</w:t><w:tab/><w:t xml:space="preserve">The rent  is (in all) 900</w:t><w:br/><w:t>euros.</w:t></w:r>'
  const file = await openFile(await docxBytes(`<w:p>${words}</w:p><w:p>${textRun('End')}</w:p>`))
  // The words match across the tab, the double blank and the line break, and only 900 changes. The
  // brackets must be escaped in the pattern: as a group, "(in all)" would match "in all" without
  // them and miss the text.
  await suggestIn(file, [{ old: '3.2 The rent is (in all) 900 euros.', new: '3.2 The rent is (in all) 950 euros.' }])
  expect(agreedText(file.editor)).toBe('3.2\tThe rent  is (in all) 950\neuros.\nEnd')
  // Here the double blank is given just as it stands, so the single one in the new words is a
  // change that is meant.
  await suggestIn(file, [{ old: 'The rent  is', new: 'The rent is' }])
  expect(agreedText(file.editor)).toBe('3.2\tThe rent is (in all) 950\neuros.\nEnd')
})

test('a cursor that stands somewhere picks no word out of others, but a paragraph among equal ones', async () => {
  const lines = ['Rua Nova, Lisboa', 'O foro é Lisboa.', '1. Nada mais.', '2. Nada mais.']
  const file = await openFile(await docxBytes(lines.map(text => `<w:p>${textRun(text)}</w:p>`).join('')))
  // The cursor is in the first paragraph, but "Lisboa" is only a part of it. An empty selection
  // counts only where the words are all of a paragraph, so both places remain and the change is
  // refused.
  file.run(selecting('Rua', 0))
  expect(await suggestIn(file, { old: 'Lisboa', new: 'Porto' })).toMatch(/^1: not done: these words stand in/)
  // "Nada mais." is all of the paragraph but for the typed "2.", which is left out of account, so
  // here the cursor decides between the two.
  file.run(selecting('2. Nada', 0))
  await suggestIn(file, { old: 'Nada mais.', new: 'Nada.' })
  expect(agreedText(file.editor).split('\n')).toEqual([...lines.slice(0, 3), '2. Nada.'])
})
