// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { LEVELS, cell, clause, lease, listLevel, numberedBy, suggestIn, tabbed, textRun } from '../../../test/fakes/assisted-document'
import { openFile } from '../../../test/fakes/docs-file'
import { docxBytes } from '../../../test/fakes/docx'
import { settleChanges } from '../editing/tracking/settle-changes'
import { liveWords } from '../model/live-text'
import { formatOf } from '../records/runs'
import { toldPlace } from './told-place'
import { agreedText } from './told-text'

// The same addition comes divided in four ways: with the heading as one item, with an item for
// each paragraph, as one text, and as HTML. The result has to be the same four paragraphs, however
// the words were split.
test.each([
  [['d) ajudar.', 'Artigo 4.º\nÓrgãos', 'São dois.']],
  [['d) ajudar.', 'Artigo 4.º', 'Órgãos', 'São dois.']],
  [['d) ajudar.\n\nArtigo 4.º\nÓrgãos\nSão dois.']],
  [['<p>d) ajudar.</p><p><b>Artigo 4.º</b></p><p>Órgãos</p><p>São dois.</p>']],
])('after a point of a list comes a new article whose heading has two paragraphs, as the others have: %j', async added => {
  const aligned = (words: string, to: string): string => `<w:p><w:pPr><w:jc w:val="${to}"/></w:pPr>${textRun(words)}</w:p>`
  // Number and title are two centred paragraphs and the texts are justified. Nothing is numbered
  // by a list or bold here, so alignment is the one thing that sets a heading apart.
  const article = (number: number, title: string, ...texts: string[]): string =>
    [`Artigo ${number}.º`, title].map(words => aligned(words, 'center')).join('') + texts.map(words => aligned(words, 'both')).join('')
  const file = await openFile(await docxBytes(article(3, 'Fins', 'São fins:', 'c) publicar.') + article(4, 'Quotas', 'A quota é de 20 €.')))
  // The old article 4 becomes 5 in the same call in which a new article 4 arrives. Its title
  // "Quotas" is part of the words to find, so the two cannot be mixed up.
  const told = await suggestIn(file, [
    { old: 'c) publicar.', new: 'c) publicar;', add_after: added },
    { old: 'Artigo 4.º\nQuotas', new: 'Artigo 5.º\nQuotas' },
  ])
  expect(told).not.toContain('not done')
  const lines: string[] = []
  file.state.doc.descendants(node => {
    if (node.isTextblock) lines.push(`${node.attrs.format.align}: ${liveWords(node)}`)
  })
  // The first three paragraphs, "Artigo 3.º", "Fins" and "São fins:", are skipped. "both" in the
  // file is read as "justify".
  expect(lines.slice(3)).toEqual([
    'justify: c) publicar;',
    'justify: d) ajudar.',
    'center: Artigo 4.º',
    'center: Órgãos',
    'justify: São dois.',
    'center: Artigo 5.º',
    'center: Quotas',
    'justify: A quota é de 20 €.',
  ])
})

test('a new clause has the number and the look of a clause, and forms, empty lines and empty documents are written into', async () => {
  const file = await openFile(await lease())
  // The typed "2." goes, because the list counts by itself: "2. Deposit" is shown as "2 Deposit",
  // and the text that is like a clause of the second level becomes 2.1.
  const told = await suggestIn(file, [
    {
      old: 'due on the first',
      add_after: [
        { text: '2. Deposit', like: 'Rent' },
        { text: 'It is two rents.', like: 'The rent is' },
      ],
    },
    { old: '| 2026 | 2 % |', new: '| 2027 | 3 % |' },
    { old: '| 2030 |  |', new: '| 2030 | 1 % |' },
  ])
  // A change that finds no place is reported on its own line and does not hold back the others.
  // The numbers in the first answer are those that the added paragraphs have in the document.
  expect(told.split('\n')).toEqual([
    '1: suggested in clause 1.1(a); the added paragraphs are 2, 2.1',
    expect.stringMatching(/^2: suggested/),
    expect.stringMatching(/^3: not done: no table has the row/),
  ])
  expect(agreedText(file.editor).split('\n').slice(2, 7)).toEqual([
    '1.1(a) due on the first',
    '2 Deposit',
    '2.1 It is two rents.',
    '| Year | Rise |',
    '| 2027 | 3 % |',
  ])
  const form = await openFile(
    await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid><w:tr>${cell('Name')}<w:tc><w:p/></w:tc></w:tr></w:tbl><w:p/>`),
  )
  // A row is found although one of its cells is empty, which is how the blanks of a form are
  // filled in. The newline at the end of the next expectation is the empty paragraph below the
  // table.
  expect(await suggestIn(form, [{ old: '| Name |  |', new: '| Name | Ana Reis |' }])).toMatch(/^1: suggested/)
  expect(agreedText(form.editor)).toBe('| Name | Ana Reis |\n')
  const empty = await openFile(await docxBytes('<w:p/>'))
  expect(toldPlace(empty.editor)).toMatch(/^The document has no words yet; the cursor stands in it/)
  // An empty `old` finds its place in a document without words. The blank line between the two
  // texts separates paragraphs and leaves no empty one behind, also after saving and opening
  // again.
  expect(await suggestIn(empty, [{ old: '', new: 'Dear Sirs,\n\nWe write to you.', add_after: ['Yours'] }])).toMatch(/^1: suggested/)
  const saved = await empty.reopened()
  for (const { editor } of [empty, saved]) expect(agreedText(editor)).toBe('Dear Sirs,\nWe write to you.\nYours')
})

test('a place and a look may be given by the number of a clause, where another refers to it', async () => {
  // The numbers come out as 1, 1.1, 2, 2.1 and 2.1(a). Clause 1.1 has "2.1" among its words, so a
  // search by words alone would stop at the wrong clause.
  const texts = ['Clause 2.1 comes first.', 'Two rents.'].map(text => clause(0, textRun('Title')) + clause(1, textRun(text)))
  const file = await openFile(await docxBytes(texts.join('') + clause(2, textRun('a point')), numberedBy(LEVELS)))
  // The number is given bare, with "clause" before it and with a full stop behind it. These become
  // 2.2, 2.2(a) and 3, one for the level of the clause that is named.
  const added = ['2.1', 'clause 2.1(a)', '2.'].map(like => ({ text: `As ${like}`, like }))
  await suggestIn(file, { old: 'a point', add_after: added })
  // The new paragraph goes directly behind 2.1 and takes the level of 2.1(a), so "a point" moves
  // on from (a) to (b).
  await suggestIn(file, { old: '2.1', add_after: [{ text: 'Behind it', like: '2.1(a)' }] })
  expect(agreedText(file.editor).split('\n').slice(3)).toEqual([
    '2.1 Two rents.',
    '2.1(a) Behind it',
    '2.1(b) a point',
    '2.2 As 2.1',
    '2.2(a) As clause 2.1(a)',
    '3 As 2.',
  ])
})

test('a clause between others moves them on, as they were told, and its heading has two lines as theirs', async () => {
  // Number and title share one paragraph with a line break between them, and only the number is
  // bold.
  const heading = (number: number, title: string): string =>
    `<w:p><w:r><w:rPr><w:b/></w:rPr><w:t>Cláusula ${number}.ª</w:t><w:br/></w:r>${textRun(`(${title})`)}</w:p>`
  const notice = '2. Avisa-se com 30 dias.'
  const text = (words: string): string => `<w:p>${textRun(words)}</w:p>`
  const file = await openFile(
    await docxBytes(
      [heading(1, 'Objeto'), text(notice), heading(2, 'Renda'), text('1. São 900 €.'), heading(3, 'Foro'), text(notice)].join(''),
    ),
  )
  // The notice stands in clauses 1 and 3 with the same words, so `clause` has to choose. The
  // renumberings use the numbers as they were before the call: "Cláusula 3.ª" must find "Foro",
  // not the clause that has just been renamed to 3, and "Cláusula 2.ª" must not find the one just
  // added.
  const told = await suggestIn(file, [
    {
      old: notice,
      clause: '1',
      add_after: [{ text: 'Cláusula 2.ª', like: 'Cláusula 1.ª' }, { text: '(Caução)', like: '(Objeto)' }, '1. São duas rendas.'],
    },
    { old: 'Cláusula 2.ª', new: 'Cláusula 3.ª' },
    { old: 'Cláusula 3.ª', new: 'Cláusula 4.ª' },
  ])
  expect(told).not.toContain('not done')
  expect(agreedText(file.editor)).toBe(
    [
      `Cláusula 1.ª\n(Objeto)\n${notice}`,
      'Cláusula 2.ª\n(Caução)\n1. São duas rendas.',
      'Cláusula 3.ª\n(Renda)\n1. São 900 €.',
      `Cláusula 4.ª\n(Foro)\n${notice}`,
    ].join('\n'),
  )
  const { editor } = await file.reopened()
  expect(agreedText(editor)).toBe(agreedText(file.editor))
  // This call goes by the new numbers, in which "Foro" is clause 4. The first two of the three
  // lines become one paragraph, as the headings of this contract are built.
  await suggestIn(file, [{ old: notice, clause: '4', add_after: ['Cláusula 5.ª\n(Lei)\nÉ a portuguesa.'] }])
  expect(file.state.doc.children.slice(-2).map(node => liveWords(node))).toEqual(['Cláusula 5.ª\n(Lei)', 'É a portuguesa.'])
  // This reads the copy that was reopened before the last addition, so it shows that the bold
  // number and the plain title outlast saving.
  const isBold: Record<string, boolean> = {}
  editor.view.state.doc.descendants(node => {
    if (node.isText) isBold[node.text!] = node.marks.some(({ attrs }) => Object(attrs.format).bold === true)
  })
  expect(isBold).toMatchObject({ 'Cláusula 2.ª': true, '(Caução)': false })
})

test('below a typed heading stands text that looks as it does below the others, and a heading looks like a heading', async () => {
  const heading = (text: string): string => `<w:p><w:pPr><w:jc w:val="center"/></w:pPr>${textRun(text)}</w:p>`
  const text = (words: string): string => `<w:p><w:pPr><w:jc w:val="both"/></w:pPr>${textRun(words)}</w:p>`
  const file = await openFile(
    await docxBytes(heading('Clause 1') + text('The rent is due.') + heading('Clause 2') + text('It ends in May.')),
  )
  // No `like` is given, so the words have to tell. "Clause 3" reads as a heading and is centred;
  // the sentence that also begins with "Clause" is text. What is added directly below the heading
  // "Clause 1" must not take its centring.
  await suggestIn(file, [
    { old: 'It ends in May.', add_after: ['Clause 3', 'Clause headings explain nothing.'] },
    { old: 'Clause 1', add_after: 'There is a rent.' },
  ])
  const aligned: string[] = []
  file.state.doc.descendants(node => {
    if (node.isTextblock && node.textContent) aligned.push(`${node.attrs.format.align}: ${node.textContent}`)
    return !node.isTextblock
  })
  expect(aligned).toEqual([
    'center: Clause 1',
    'justify: There is a rent.',
    'justify: The rent is due.',
    'center: Clause 2',
    'justify: It ends in May.',
    'center: Clause 3',
    'justify: Clause headings explain nothing.',
  ])
})

// A typed number goes only where it is the one that the list gives anyway. "3 Deposit" would be
// clause 2, so the 3 stays as a word, and the 2 of "2 weeks" belongs to its sentence although it
// fits. A dash at the start is dropped.
test.each([
  ['2 Deposit', '2 Deposit'],
  ['2. Deposit', '2 Deposit'],
  ['3 Deposit', '2 3 Deposit'],
  ['2 weeks are enough', '2 2 weeks are enough'],
  ['Clause headings explain nothing', '2 Clause headings explain nothing'],
  ['Article 5 CIRE applies', '2 Article 5 CIRE applies'],
  ['1.5 million is owed', '2 1.5 million is owed'],
  ['- Deposit', '2 Deposit'],
])('where clauses are numbered by themselves "%s" stands there as "%s"', async (text, line) => {
  const file = await openFile(await lease())
  // The empty `new` beside `add_after` must not delete the old words. If it did, the added line
  // would stand at index 2 and not at 3.
  await suggestIn(file, { old: 'due on the first', new: '', html: null, add_after: { text, like: 'Rent' } })
  expect(agreedText(file.editor).split('\n')[3]).toBe(line)
})

// The marker chooses the level: "(b)" stays beside (a), "1.2" goes up one level and "2." to the
// top. A dash names no level, so that text becomes the next point.
test.each([
  ['(b) in advance', '1.1(b) in advance'],
  ['- in advance', '1.1(b) in advance'],
  ['1.2 There is a deposit', '1.2 There is a deposit'],
  ['2. There is a deposit', '2 There is a deposit'],
])('after a point of a list "%s" stands at its own level, as "%s"', async (text, line) => {
  const file = await openFile(await lease())
  await suggestIn(file, { old: 'due on the first', add_after: text })
  expect(agreedText(file.editor).split('\n')[3]).toBe(line)
})

test('what is added between a heading and its clauses becomes one of these', async () => {
  const file = await openFile(await lease())
  // The addition has neither a number nor a `like`. It follows the heading and still takes the
  // level of the clauses below it, which moves the old 1.1 to 1.2.
  expect(await suggestIn(file, { old: '1 Rent', add_after: 'It is paid in euros' })).toContain('the added paragraphs are 1.1')
  expect(agreedText(file.editor).split('\n').slice(0, 3)).toEqual(['1 Rent', '1.1 It is paid in euros', '1.2 The rent is 950 euros[^1]'])
})

test('what follows a line of an address stands there, and what follows the first line of a heading stands below both', async () => {
  const lines = (...texts: string[]): string => `<w:p>${texts.map(textRun).join('<w:r><w:br/></w:r>')}</w:p>`
  const file = await openFile(await docxBytes(lines('Ana Reis', 'Rua Nova, 3', '4050 Porto') + lines('Lease', 'Draft')))
  // Both paragraphs are made of lines with breaks between them. In the address the new line goes
  // between two of them; in the heading it has to wait until "Draft" is over, or it would tear the
  // title apart.
  await suggestIn(file, [
    { old: 'Rua Nova', add_after: [{ text: '2.º Dto.' }] },
    { old: 'Lease', add_after: [{ text: 'It is 900.' }] },
  ])
  const told = ['Ana Reis', 'Rua Nova, 3', '2.º Dto.', '4050 Porto', 'Lease', 'Draft', 'It is 900.']
  expect(agreedText(file.editor).split('\n')).toEqual(told)
})

test('points in letters stand below a clause where only clauses count by themselves', async () => {
  // The list has a single level, so there is none for points in letters. They keep their typed
  // "a)" and "b)", while "2.º" becomes a counted clause and moves the last one to 3.º.
  const file = await openFile(
    await docxBytes(
      clause(0, textRun('A Ré concluiu a obra.')) + clause(0, textRun('O Autor cala.')),
      numberedBy(listLevel(0, '%1.º', 'decimal')),
    ),
  )
  await suggestIn(file, [{ old: '1.º A Ré concluiu a obra.', new: '1.º A Ré:\na) concluiu a obra;\nb) saiu.\n2.º Está paga.' }])
  for (const { editor } of [file, await file.reopened()]) {
    expect(agreedText(editor).split('\n')).toEqual(['1.º A Ré:', 'a) concluiu a obra;', 'b) saiu.', '2.º Está paga.', '3.º O Autor cala.'])
  }
})

// Asterisks stand for bold. A bold lead at the start passes to a new paragraph that has such a
// lead itself, but not to a plain sentence, and bold at the end of a paragraph passes to nothing.
// For definitions it matters whether the quotation marks are bold too. In the third row the typed
// number stays plain.
test.each([
  ['**Notices.** They are written.', 'Costs. They are shared.', '**Costs.** They are shared.'],
  ['**Notices.** They are written.', 'They are also signed by both of the parties.', 'They are also signed by both of the parties.'],
  ['1.1 **Notices:** They are written.', '1.2 Costs: They are shared.', '1.2** Costs:** They are shared.'],
  ['The rent is due in **May**', 'The costs are due in June', 'The costs are due in June'],
  ['**Notices**', 'Costs', '**Costs**'],
  ['(585) 857-1818', 'By e-mail, too', 'By e-mail, too'],
  ['“**Rent**” means 900 euros.', '“Deposit” means two rents.', '“**Deposit**” means two rents.'],
  ['**“Rent”** means 900 euros.', '"Deposit" means two rents.', '**"Deposit"** means two rents.'],
])('after "%s" stands "%s" as "%s"', async (before, added, shown) => {
  // Splitting at the asterisks puts the bold words at odd places: "**Notices.** They" gives an
  // empty text, "Notices." and " They". The space in front of the last one is lost unless the XML
  // says to preserve it.
  const runs = before
    .split('**')
    .map((words, at) => (at % 2 ? `<w:r><w:rPr><w:b/></w:rPr><w:t xml:space="preserve">${words}</w:t></w:r>` : textRun(words)))
  const file = await openFile(await docxBytes(`<w:p>${runs.join('')}</w:p>`))
  await suggestIn(file, { old: before.replaceAll('**', ''), add_after: [added] })
  let found = ''
  file.state.doc.lastChild!.forEach(node => (found += formatOf(node.marks).bold ? `**${node.text}**` : node.text))
  expect(found).toBe(shown)
})

/** "Cláusula 1.ª" comes by itself, and the title stands in a paragraph of its own below it. */
const contract = (): Promise<Uint8Array> => {
  const levels = listLevel(0, 'Cláusula %1.ª', 'decimal') + listLevel(1, '%2.', 'decimal')
  // The heading paragraph has a number and no words at all, so changes that name "Cláusula 2.ª"
  // cannot find it by its text.
  const titled = (title: string, ...texts: string[]): string =>
    clause(0, '') +
    `<w:p><w:pPr><w:jc w:val="center"/></w:pPr>${textRun(title)}</w:p>` +
    texts.map(text => clause(1, textRun(text))).join('')
  return docxBytes(
    titled('(Renda)', 'São 900 €.', 'Paga-se ao dia 1.') + titled('(Sigilo)', 'Nada se conta.') + titled('(Foro)', 'É o de Lisboa.'),
    numberedBy(levels),
  )
}

/**
 * These are the lines as they are told, where a text has the number of its clause before its own:
 * level 1 counts as "1." in the file and is told as "Cláusula 2.ª 1".
 */
const CAUTION = ['Cláusula 2.ª', '(Caução)', 'Cláusula 2.ª 1 São duas rendas.', 'Cláusula 2.ª 2 Devolve-se no fim.']

test.each([
  [
    'as other paragraphs',
    [{ text: 'Cláusula 2.ª', like: 'Cláusula 1.ª' }, { text: '(Caução)', like: '(Renda)' }, 'São duas rendas.', 'Devolve-se no fim.'],
  ],
  ['with its numbers', ['Cláusula 2.ª', '(Caução)', '1. São duas rendas.', '2. Devolve-se no fim.']],
  ['in one text', [`${CAUTION[0]}\n\n(Caução)\n\n1. São duas rendas.`, '2. Devolve-se no fim.']],
])('a clause whose heading is nothing but a number is added %s', async (_, added) => {
  const file = await openFile(await contract())
  const told = await suggestIn(file, [{ old: 'Paga-se ao dia 1.', add_after: added }])
  expect(told).toContain('the added paragraphs are Cláusula 2.ª')
  // A number without words behind it is told with a space at its end, which the trimming takes
  // away.
  const lines = agreedText(file.editor)
    .split('\n')
    .map(line => line.trim())
  // The seven lines are the paragraph before the addition, the new clause, and the start of the
  // old clause 2, which now counts as 3.
  expect(lines.slice(3, 10)).toEqual(['Cláusula 1.ª 2 Paga-se ao dia 1.', ...CAUTION, 'Cláusula 3.ª', '(Sigilo)'])
  // Centring does not show in the told text, so the formats of the new title and an old one are
  // compared.
  const look = (words: string): unknown => file.state.doc.children.find(({ textContent }) => textContent === words)!.attrs.format
  expect(look('(Caução)')).toEqual(look('(Renda)'))
})

// The clause goes either by one change for each paragraph or by one change over all three. The
// text is named once by its own number alone, "1.", and once with that of its clause.
test.each([
  [
    [
      { old: 'Cláusula 2.ª', new: '' },
      { old: '(Sigilo)', new: '' },
      { old: '1. Nada se conta.', new: '' },
    ],
  ],
  [[{ old: 'Cláusula 2.ª \n(Sigilo)\nCláusula 2.ª 1 Nada se conta.', new: '' }]],
])('a clause whose heading is nothing but a number is removed', async changes => {
  const file = await openFile(await contract())
  expect(await suggestIn(file, changes)).not.toContain('not done')
  const lines = agreedText(file.editor)
    .split('\n')
    .map(line => line.trim())
  // It counts until the user accepts that.
  expect(lines.slice(3)).toEqual(['Cláusula 1.ª 2 Paga-se ao dia 1.', 'Cláusula 3.ª', '(Foro)', 'Cláusula 3.ª 1 É o de Lisboa.'])
})

test('a heading that is nothing but a number gets words, and keeps its number whatever a model says', async () => {
  const file = await openFile(await contract())
  // The third change asks for another number and the fourth for the same one. The list gives the
  // number, so neither leaves anything to write.
  const told = await suggestIn(file, [
    { old: 'Cláusula 3.ª', new: 'Cláusula 3.ª Tribunal' },
    { old: 'Cláusula 2.ª\n(Sigilo)', new: 'Cláusula 2.ª\n(Segredo)' },
    { old: 'Cláusula 1.ª', new: 'Cláusula 4.ª' },
    { old: 'Cláusula 2.ª', new: 'Cláusula 2.ª' },
  ])
  // Cutting from 3 to 12 drops "1: " and keeps nine letters of each answer, enough to tell them
  // apart.
  expect(told.split('\n').map(line => line.slice(3, 12))).toEqual(['suggested', 'suggested', 'nothing t', 'nothing t'])
  const lines = agreedText(file.editor)
    .split('\n')
    .map(line => line.trim())
  // Lines with a digit directly before a space are the texts of the clauses and are left out.
  // "Cláusula 3.ª Tribunal" stays, because "ª" comes between.
  expect(lines.filter(line => !/\d /.test(line))).toEqual([
    'Cláusula 1.ª',
    '(Renda)',
    'Cláusula 2.ª',
    '(Segredo)',
    'Cláusula 3.ª Tribunal',
    '(Foro)',
  ])
})

// Without an expectation of their own the lines must stand as they were written. "30" does not
// continue the count, so it stays a word of point (b).
test('a clause that is written with the next numbers, as clauses were told, becomes that clause', async () => {
  for (const [added, expected] of [
    [['2 Deposit', '2.1 Two rents are due.', '2.2 They are paid back.'], undefined],
    [['1.2 It rises.', '2 Deposit'], undefined],
    [['30 Days are enough'], ['1.1(b) 30 Days are enough']],
  ] as const) {
    const file = await openFile(await lease())
    // The old paragraph is repeated at the start of `new`, so what follows it is an addition and
    // begins at index 3.
    await suggestIn(file, [{ old: '1.1(a) due on the first', new: ['1.1(a) due on the first', ...added].join('\n') }])
    expect(
      agreedText(file.editor)
        .split('\n')
        .slice(3, 3 + added.length),
    ).toEqual(expected ?? added)
  }
  const file = await openFile(await lease())
  const old = ['1 Rent', '1.1 The rent is 950 euros[^1]', '1.1(a) due on the first']
  // The point is replaced by a line with the number of a higher level, and must not stay a point
  // (a) with "1.2" among its words.
  await suggestIn(file, [{ old: old.join('\n'), new: [old[0], old[1], '1.2 It rises each year.'].join('\n') }])
  // Settling comes before reading, so the old point is gone and the final count is compared.
  file.run(settleChanges(true, true))
  expect(agreedText(file.editor).split('\n').slice(0, 3)).toEqual([old[0], old[1], '1.2 It rises each year.'])
})

test('contracts with empty lines between their clauses, and tabs behind their typed numbers, have them beside new ones', async () => {
  const lines = [
    'CLÁUSULA PRIMEIRA',
    '(Renda)',
    '1 –\tSão 900 €.',
    '2 –\tPaga-se ao dia 1.',
    '',
    'CLÁUSULA SEGUNDA',
    '(Foro)',
    'É o do Porto.',
  ]
  const open = async () => openFile(await docxBytes(lines.map(tabbed).join('')))
  const file = await open()
  const clause = ['CLÁUSULA SEGUNDA', '(Caução)', '1 – São duas rendas.', '2 – Devolve-se.']
  // The new clause comes with plain spaces and without an empty line. Tabs and spacing have to be
  // taken from the clauses that are there.
  await suggestIn(file, [
    { old: '2 – Paga-se ao dia 1.', add_after: clause },
    { old: 'CLÁUSULA SEGUNDA\n(Foro)', new: 'CLÁUSULA TERCEIRA\n(Foro)' },
  ])
  // The expected lines have an empty one in front and a tab behind each dash, as in "1 –\tSão duas
  // rendas.".
  const added = ['', ...clause.map(line => line.replace('– ', '–\t'))]
  const expected = [...lines.slice(0, 4), ...added, '', 'CLÁUSULA TERCEIRA', ...lines.slice(6)]
  expect(agreedText(file.editor).split('\n')).toEqual(expected)
  const before = await open()
  // Here the heading itself is rewritten into a whole clause and a new heading, and the text has
  // its own blank line. That one becomes the empty paragraph, and no second is put beside it.
  const now = 'CLÁUSULA SEGUNDA\n(Caução)\nSão duas rendas.\n\nCLÁUSULA TERCEIRA'
  await suggestIn(before, [{ old: 'CLÁUSULA SEGUNDA', new: now }])
  expect(agreedText(before.editor).split('\n').slice(5)).toEqual([...now.split('\n'), ...lines.slice(6)])
  const last = await open()
  // The last clause has no empty line below it, so the one between the clauses has to be made
  // before the new heading.
  await suggestIn(last, [{ old: 'É o do Porto.', add_after: ['CLÁUSULA TERCEIRA', '(Lei)', 'É a portuguesa.'] }])
  expect(agreedText(last.editor).split('\n')).toEqual([...lines, '', 'CLÁUSULA TERCEIRA', '(Lei)', 'É a portuguesa.'])
})

test('a definition that is added as the first one is no clause of its own', async () => {
  const [first, ...others] = ['1 In this lease:', '“House” means the house.', '“Rent” means 900 euros.']
  const added = '“Deposit” means two rents.'
  // Adding behind the first line and rewriting the whole passage must end alike. The neighbour
  // above is numbered and the definitions below are not; if the new one followed the neighbour
  // above, it would be clause 2 and "End" would be 3.
  for (const change of [
    { old: first, add_after: [added] },
    { old: [first, ...others].join('\n'), new: [first, added, ...others].join('\n') },
  ]) {
    const file = await openFile(
      await docxBytes(clause(0, textRun('In this lease:')) + others.map(tabbed).join('') + clause(0, textRun('End')), numberedBy(LEVELS)),
    )
    await suggestIn(file, [change])
    expect(agreedText(file.editor).split('\n')).toEqual([first, added, ...others, '2 End'])
  }
})

// Below "1 Facts" a sentence is plain text like the one that follows, but the single word "Proof"
// reads like a heading and moves "Law" to 3. Below "Notes" the next paragraph is numbered, so a
// sentence there counts as well, as 4.
test.each([
  ['1 Facts', 'The rent is 900 euros.', ['1 Facts', 'The rent is 900 euros.', 'Ana let the house.', '2 Law']],
  ['1 Facts', 'Proof', ['1 Facts', '2 Proof', 'Ana let the house.', '3 Law']],
  ['Notes', 'The key is there.', ['Notes', '4 The key is there.', '5 The map is there.']],
  ['the map', 'the plan.', ['3.1 the key', '3.2 the map', '3.3 the plan.', 'He pays.']],
])('below "%s" where text has no numbers "%s" is what it reads like', async (old, added, expected) => {
  const heading = (text: string): string => clause(0, textRun(text))
  const list = heading('Papers') + ['the key', 'the map'].map(text => clause(1, textRun(text))).join('')
  // Counted through, this gives 1 Facts, 2 Law, 3 Papers with 3.1 and 3.2, and 4 for the last
  // sentence, with texts without numbers between them.
  const body =
    heading('Facts') +
    tabbed('Ana let the house.') +
    heading('Law') +
    tabbed('He pays.') +
    list +
    tabbed('He pays.') +
    tabbed('Notes') +
    heading('The map is there.')
  const file = await openFile(await docxBytes(body, numberedBy(LEVELS)))
  await suggestIn(file, [{ old, add_after: [added] }])
  // This asks that the expected lines are there, not that they stand in this order.
  expect(agreedText(file.editor).split('\n')).toEqual(expect.arrayContaining(expected))
})

test('a new heading looks like the clause that is named by its number, and not like a text that refers to that', async () => {
  const levels = listLevel(0, 'Cláusula %1.ª', 'decimal') + listLevel(1, '%1.%2', 'decimal')
  const body = clause(0, textRun('Renda')) + clause(1, textRun('São 900 €.')) + clause(0, textRun('Foro'))
  const file = await openFile(await docxBytes(body + clause(1, textRun('Vale a Cláusula 1.ª.')), numberedBy(levels)))
  // "Cláusula 1.ª" is the number of one clause and also stands in the words of 2.1. Taken from the
  // latter, the new heading would sit at the second level and not become clause 3.
  const added = [
    { text: 'Cláusula 3.ª Lei', like: 'Cláusula 1.ª' },
    { text: '3.1 É a portuguesa.', like: '1.1' },
  ]
  await suggestIn(file, [{ old: '2.1', add_after: added }])
  expect(agreedText(file.editor).split('\n').slice(3)).toEqual(['2.1 Vale a Cláusula 1.ª.', 'Cláusula 3.ª Lei', '3.1 É a portuguesa.'])
})

test('points that a model writes with dashes are points of their clause, with a bullet where the document has some', async () => {
  const levels = listLevel(0, '%1.', 'decimal') + listLevel(1, '(%2)', 'lowerLetter')
  // The text closes the definition of the first list and opens that of a second, so the wrapping
  // around the levels has to end the second one.
  const bullets = `</w:abstractNum><w:abstractNum w:abstractNumId="1">${listLevel(0, '•', 'bullet')}`
  const parts = numberedBy(levels + bullets)
  const path = 'word/numbering.xml'
  parts[path] = parts[path]!.replace('</w:numbering>', '<w:num w:numId="2"><w:abstractNumId w:val="1"/></w:num></w:numbering>')
  const start = clause(0, textRun('Papers:')) + clause(1, textRun('the key')) + clause(0, textRun('Notices'))
  const bullet = clause(0, textRun('by hand')).replace('w:numId w:val="1"', 'w:numId w:val="2"')
  // Without a bullet in the document the dashes become points (a) and (b) of clause 2. With one
  // they become bullets. That bullet belongs to the other list, so "Notices" is clause 2 in both
  // cases.
  for (const [body, expected] of [
    [start, ['2 Notices', '2(a) by post', '2(b) by fax']],
    [bullet + start, ['2 Notices', '- by post', '- by fax']],
  ] as const) {
    const file = await openFile(await docxBytes(body, parts))
    await suggestIn(file, [{ old: '2 Notices', new: '2 Notices\n- by post\n- by fax' }])
    expect(agreedText(file.editor).split('\n').slice(-3)).toEqual(expected)
  }
})

test('schedules are named by their numbers, and text below their headings is none', async () => {
  // Moves a paragraph to the second list, which counts apart from the first.
  const other = (xml: string): string => xml.replace('w:numId w:val="1"', 'w:numId w:val="2"')
  const lists = `</w:abstractNum><w:abstractNum w:abstractNumId="1">${listLevel(0, 'Schedule %1', 'decimal')}`
  const parts = numberedBy(LEVELS + lists)
  const path = 'word/numbering.xml'
  parts[path] = parts[path]!.replace('</w:numbering>', '<w:num w:numId="2"><w:abstractNumId w:val="1"/></w:num></w:numbering>')
  const body = clause(0, textRun('Rent')) + other(clause(0, textRun('Papers'))) + clause(0, textRun('The deed is there.'))
  const file = await openFile(await docxBytes(body, parts))
  // The map follows a schedule heading but is text, so it counts in the list of the clauses as 2
  // and moves the deed to 3. "Schedule 3" is typed wrongly for a document with one schedule, and
  // the count of the list wins: it becomes Schedule 2.
  await suggestIn(file, [
    { old: 'Schedule 1 Papers', add_after: ['The map is there.'] },
    { old: 'The deed is there.', add_after: [{ text: 'Schedule 3 Fees', like: 'Schedule 1' }] },
  ])
  const expected = ['1 Rent', 'Schedule 1 Papers', '2 The map is there.', '3 The deed is there.', 'Schedule 2 Fees']
  expect(agreedText(file.editor).split('\n')).toEqual(expected)
})
