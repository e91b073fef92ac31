// @vitest-environment happy-dom
import { Fragment, type Node } from 'prosemirror-model'
import { TextSelection, type Command, type Transaction } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { docxBytes } from '../../../test/fakes/docx'
import { openFile, type OpenedFile } from '../../../test/fakes/docs-file'
import { relationshipsXml } from '../../../main/office-graphics/package'
import { runTool } from '../../assistant'
import { followPlaces } from '../editing/moved-places'
import { settleChanges } from '../editing/tracking/settle-changes'
import { suggested } from '../editing/tracking/tracked-changes'
import { liveWords } from '../model/live-text'
import { formatOf } from '../records/runs'
import { answerCommentTool } from './answer-comment'
import type { Outcome } from './outcomes'
import { suggestChangesTool } from './suggest-changes'
import { toldPlace } from './told-place'
import { agreedText, asItIs, toldText, type ToldDocument } from './told-text'

/**
 * A relationship's type is this followed by a slash and the kind of the part, such as "comments",
 * so the documents below build their types from it.
 */
const R = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const W = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
/**
 * The level counts from 0, while the places in its text count from 1: "%2" is the number of level
 * 1. So "%1.%2" at level 1 shows 1.1 for the first clause below the first heading.
 */
const level = (ilvl: number, text: string, format: string): string =>
  `<w:lvl w:ilvl="${ilvl}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`
/**
 * The numbering is fixed at 1, so a document needs a numbering part with that number if its
 * clauses are to be counted. The runs go in as they are, which lets callers put comments, notes
 * and fields between the words.
 */
const clause = (ilvl: number, runs: string): string =>
  `<w:p><w:pPr><w:numPr><w:ilvl w:val="${ilvl}"/><w:numId w:val="1"/></w:numPr></w:pPr>${runs}</w:p>`
/**
 * Blanks at the edges must be preserved, since " is " stands between two runs and would otherwise
 * run into them. Nothing is escaped, so the words may not contain an ampersand or an angle
 * bracket.
 */
const t = (text: string): string => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
const cell = (text: string): string => `<w:tc><w:p>${t(text)}</w:p></w:tc>`
/**
 * Ana's changes share one author and day, which toldText then gives at the head of an entry: "Ana
 * Reis, 2026-03-02".
 */
const by = 'w:author="Ana Reis" w:date="2026-03-02T10:00:00Z"'

/**
 * The levels show "1.", "1.1" and "(a)". In what the assistant is told they read 1, 1.1 and
 * 1.1(a): the last point goes, and a letter gets the number of the clause above it.
 */
const NUMBERING = `<w:numbering ${W}><w:abstractNum w:abstractNumId="0">${level(0, '%1.', 'decimal')}${level(1, '%1.%2', 'decimal')}${level(2, '(%3)', 'lowerLetter')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`

/**
 * The contract behind most tests here: a heading, a clause with a comment, Ana's tracked change
 * and a footnote, a point, a table of two rows and an unnumbered last line. Many tests pick lines
 * of it by their index, such as 2 for the point and 3 for the first row, so a line put in between
 * would shift them.
 */
const lease = (): Promise<Uint8Array> =>
  docxBytes(
    clause(0, t('Rent')) +
      clause(
        1,
        `<w:commentRangeStart w:id="4"/>${t('The rent')}<w:commentRangeEnd w:id="4"/><w:r><w:commentReference w:id="4"/></w:r>${t(' is ')}` +
          `<w:del w:id="1" ${by}><w:r><w:delText>900</w:delText></w:r></w:del><w:ins w:id="2" ${by}>${t('950')}</w:ins>${t(' euros')}` +
          '<w:r><w:footnoteReference w:id="1"/></w:r>',
      ) +
      clause(2, t('due on the first')) +
      `<w:tbl><w:tblGrid><w:gridCol w:w="100"/><w:gridCol w:w="100"/></w:tblGrid><w:tr>${cell('Year')}${cell('Rise')}</w:tr><w:tr>${cell('2026')}${cell('2 %')}</w:tr></w:tbl>` +
      `<w:p>${t('Signed')}</w:p>`,
    {
      'word/numbering.xml': NUMBERING,
      'word/footnotes.xml': `<w:footnotes ${W}><w:footnote w:id="1"><w:p>${t('Plus charges')}</w:p></w:footnote></w:footnotes>`,
      'word/comments.xml': `<w:comments ${W}><w:comment w:id="4" w:author="Rui"><w:p>${t('Too high?')}</w:p></w:comment></w:comments>`,
      'word/_rels/document.xml.rels': `<Relationships>${['numbering', 'footnotes', 'comments'].map((part, at) => `<Relationship Id="rId${at}" Type="${R}/${part}" Target="${part}.xml"/>`).join('')}</Relationships>`,
    },
  )

test('the assistant reads a contract as people cite it, with what is still to be decided', async () => {
  const { editor } = await openFile(await lease())
  // The numbers stand in no text of the document but come from its numbering. The text already has
  // 950, and 900 appears just once, in the list of changes. That list and the comments stand
  // behind an empty line, after the notes.
  expect(toldText(editor).split('\n')).toEqual([
    '(Listed below the text: tracked changes, 1, which it has as if they were accepted; comments, 1.)',
    '1 Rent',
    '1.1 The rent is 950 euros[^1]',
    '1.1(a) due on the first',
    '| Year | Rise |',
    '| 2026 | 2 % |',
    'Signed',
    '[^1]: Plus charges',
    '',
    'Tracked changes:',
    '- Ana Reis, 2026-03-02, clause 1.1: replaced "900" by "950"',
    '',
    'Comments:',
    '- clause 1.1, on "The rent": Rui: Too high?',
  ])
})

/** Behind these words. */
function endOf(doc: Node, words: string): number {
  // A later match overwrites an earlier one, so this gives the last text node with these words,
  // and 0 where there is none. Words that are split between two nodes, as by a bold half, are not
  // found.
  let end = 0
  doc.descendants((node, at) => {
    if (node.text?.includes(words)) end = at + node.text.indexOf(words) + words.length
  })
  return end
}

/** What begins with these words. */
function selecting(from: string, letters: number): Command {
  return ({ doc, tr }, dispatch) => {
    // Zero also means "not found yet". That works because text stands inside a block, so its
    // position is at least 1. Unlike endOf, this keeps the first match.
    let place = 0
    doc.descendants((node, at) => {
      if (place === 0 && node.text?.includes(from)) place = at + node.text.indexOf(from)
    })
    // With no letters both ends are the same, and the selection is a cursor; the tests use this to
    // put the user into a paragraph.
    dispatch?.(tr.setSelection(TextSelection.create(doc, place, place + letters)))
    return place > 0
  }
}

test('"this" is the selection, or the clause at the cursor', async () => {
  const file = await openFile(await lease())
  file.run(selecting('due', 3))
  // Three letters are selected, and just these are told, with the clause they come from. A cursor
  // has no words of its own, so the whole paragraph is told. "Signed" has no number and is named
  // by its words in quotation marks.
  expect(toldPlace(file.editor)).toBe('Selected, from clause 1.1(a):\ndue')
  file.run(selecting('due', 0))
  expect(toldPlace(file.editor)).toBe('The cursor stands in clause 1.1(a): due on the first')
  file.run(selecting('Signed', 0))
  expect(toldPlace(file.editor)).toBe('The cursor stands in the paragraph "Signed": Signed')
})

async function suggestIn(file: OpenedFile, changes: unknown, given?: ToldDocument): Promise<string> {
  // A single call, of which the one result is returned. What is passed as changes goes to the tool
  // as it is, so it may be a list or one change by itself, and tests use both.
  return (await suggestInTurn(file, [changes], given))[0]!
}

/** Several calls of one answer. */
async function suggestInTurn(
  file: OpenedFile,
  calls: readonly unknown[],
  given?: ToldDocument,
  onOutcome?: (outcome: Outcome) => void,
): Promise<string[]> {
  // The real view of the opened file, with the few members around it that the tool needs. The
  // document is not recording changes, and yet what the tool does has to come out as tracked.
  const editor = {
    ...file.editor,
    snapshot: { isRecording: false },
    // A transaction becomes a tracked one under the given author before it is dispatched. The
    // comma makes the command return true whether or not there is a dispatch.
    suggest: (tr: Transaction, author: string) => file.run((state, dispatch) => (dispatch?.(suggested(tr, state, { author })), true)),
  }
  const { schema } = file.state
  // Taken once before the first call, so "<table>" stands for the first table as it was then,
  // whatever the calls have made of it since.
  const table = file.state.doc.children.find(({ type }) => type.name === 'table')
  const readHtml = (html: string): Fragment =>
    html === '<table>'
      ? Fragment.from(table)
      : Fragment.from(html.match(/(?<=<p>)[^<]+/g)?.map(words => schema.node('paragraph', null, schema.text(words))))
  // The calls share this one object, which marks them as parts of the same answer.
  const answer = {}
  const signature = {
    author: 'Assistant',
    label: '',
    readHtml,
    // The document as the model was given it. Where it is left out, a call can go by the present
    // text alone.
    given: () => given,
    answer: () => answer,
    onSuggested: () => undefined,
    onOutcome,
  }
  const tool = suggestChangesTool(editor, signature)
  const running = { stopped: new AbortController().signal, stop: () => undefined, say: () => undefined, waitForUser: async () => undefined }
  const told: string[] = []
  // One after the other, and not at once: each call has to find the document as the one before
  // left it.
  for (const changes of calls) told.push((await runTool([tool], { id: '1', name: tool.name, input: { changes } }, running)).output)
  return told
}

test('what the model wants changed becomes tracked changes of the words that differ, and it hears what was not done', async () => {
  const file = await openFile(await lease())
  // Seven changes in one call, of which four can be done. A refusal stops neither those before it
  // nor those behind it. The fourth finds "due on the" although the first has already changed the
  // end of that line, and gives the clause as well, since the tool checks the words against it.
  const told = await suggestIn(file, [
    { old: 'due on the first', new: 'due on the fifth day' },
    { old: '950 euros[^1]', new: '960 euros[^1]' },
    { old: 'Signed', add_after: ['In Lisbon'] },
    { old: 'due on the', add_after: ['paid by bank transfer'], clause: '1.1(a)' },
    { old: 'The deposit', new: 'A deposit' },
    { old: 'The rent', clause: '1.1(a)', new: 'Rent' },
    { old: 'Signed' },
  ])
  // Cut at 45 letters, so that the test holds the verdict and the place but not the advice behind
  // them.
  expect(told.split('\n').map(line => line.slice(0, 45))).toEqual([
    '1: suggested in clause 1.1(a)',
    '2: suggested in clause 1.1',
    '3: suggested in the paragraph "Signed" below ',
    '4: suggested in clause 1.1(a); the added para',
    '5: not done: the document does not say "The d',
    '6: not done: these words do not stand in clau',
    '7: not done: it has neither "new" nor "add_af',
  ])
  const lines = toldText(file.editor).split('\n')
  // The paragraph added behind 1.1(a) becomes 1.1(b) by itself, whereas the one behind "Signed"
  // stays without a number as that line is.
  expect(lines).toEqual(
    expect.arrayContaining(['1.1 The rent is 960 euros[^1]', '1.1(a) due on the fifth day', '1.1(b) paid by bank transfer', 'In Lisbon']),
  )
  // Just "first" is replaced, and "due on the" stays outside the change. So the list shows the
  // user what differs and not the whole line twice.
  expect(lines).toContainEqual(expect.stringMatching(/^- Assistant, .*clause 1.1\(a\): replaced "first" by "fifth day"$/))
  // Saving and opening again shows that the added paragraphs and their numbers are in the file and
  // not just in the editor.
  const saved = await file.reopened()
  expect(toldText(saved.editor).split('\n')).toEqual(expect.arrayContaining(['1.1(b) paid by bank transfer', 'In Lisbon']))
})

test('the model makes no note by writing its mark, and hears when one goes with the words', async () => {
  const file = await openFile(await lease())
  // A mark in new words is accepted if it stands for a note that is there or comes with a footnote
  // text. So [^9] is refused, and [^1] cannot be copied into another paragraph. Leaving a mark out
  // deletes its note, which is done, but the model is told. The last change has its words inside a
  // note, and a note takes no further one.
  const told = await suggestIn(file, [
    { old: 'due on the first', new: 'due on the first[^9]' },
    { old: 'Signed', add_after: ['In Lisbon[^1]'] },
    { old: '950 euros[^1]', new: '960 euros' },
    { old: 'due on the first', new: 'due on the first[^2]', footnote: 'Or the next working day' },
    { old: 'Plus charges', footnote: 'Of water' },
  ])
  expect(told.split('\n')).toEqual([
    expect.stringMatching(/^1: not done: \[\^9\] is no note/),
    expect.stringMatching(/^2: not done: \[\^1\] is no note/),
    '3: suggested in clause 1.1; [^1] is missing in "new", so this note is deleted',
    '4: suggested in clause 1.1(a)',
    '5: not done: headers, footers and notes have no footnotes',
  ])
  const lines = toldText((await file.reopened()).editor).split('\n')
  // The new note is still the second, although the third change has taken away the mark of the
  // first.
  expect(lines).toEqual(expect.arrayContaining(['1.1(a) due on the first[^2]', '[^2]: Or the next working day']))
})

test('new words get their comment and their footnote in the same change', async () => {
  const file = await openFile(await lease())
  const change = { old: 'due on the first', new: 'due on the third', footnote: 'Or the next working day', comment: 'As agreed' }
  // One change without a list around it is accepted. Words, footnote and comment come in a single
  // change and are answered by a single line.
  expect(await suggestIn(file, change)).toBe('1: suggested in clause 1.1(a)')
  const lines = toldText((await file.reopened()).editor).split('\n')
  expect(lines).toEqual(expect.arrayContaining(['1.1(a) due on the third[^2]', '[^2]: Or the next working day']))
  // Comments are told last, and that of the assistant comes behind Rui's, so the last line must be
  // the new one.
  expect(lines.at(-1)).toContain('As agreed')
})

test('a paragraph goes with the number that was typed before its words', async () => {
  const lines = ['A.    The owner pays.', 'B.    The tenant repairs.', '4. Notices are sent by post.', 'Clause 5 Rent']
  const file = await openFile(await docxBytes(lines.map(line => `<w:p>${t(line)}</w:p>`).join('')))
  // In the first two cases the words are all that stands behind "B." and "4.", so the number would
  // be left alone and goes with them. In "Clause 5 Rent" just the title goes: "Clause 5" still
  // heads what follows.
  const told = await suggestIn(file, [
    { old: 'The tenant repairs.', new: '' },
    { old: 'Notices are sent by post.', new: '' },
    { old: 'Rent', new: '' },
  ])
  expect(told.split('\n').map(line => line.endsWith('is deleted'))).toEqual([true, true, false])
  expect(
    agreedText(file.editor)
      .split('\n')
      .map(line => line.trim()),
  ).toEqual([lines[0], 'Clause 5'])
})

test('a heading that was copied with its number is meant, and not the words that refer to it', async () => {
  const file = await openFile(await lease())
  // This puts the words "1 Rent" into a sentence, where they stand letter for letter. In the
  // heading itself the text is just "Rent", and the 1 comes from the numbering, so a plain search
  // would find the wrong one.
  await suggestIn(file, [{ old: 'Signed', new: 'Signed as 1 Rent says' }])
  expect(await suggestIn(file, [{ old: '1 Rent', new: '1 The rent' }])).toBe('1: suggested in clause 1')
  expect(agreedText(file.editor).split('\n')[0]).toBe('1 The rent')
  const typed = await openFile(
    await docxBytes(['Clause 4', 'Secrecy.', 'Clause 6', 'As in Clause 4.'].map(text => `<w:p>${t(text)}</w:p>`).join('')),
  )
  // "Clause 4" is a heading here and is also named in a sentence. The clause given keeps the
  // change to what stands below "Clause 6", so the heading keeps its number and the reference
  // becomes 5.
  await suggestIn(typed, { old: 'Clause 4', new: 'Clause 5', clause: 'Clause 6' })
  expect(agreedText(typed.editor).split('\n')).toEqual(['Clause 4', 'Secrecy.', 'Clause 6', 'As in Clause 5.'])
})

test('several points of a list are changed and removed as they were told', async () => {
  const file = await openFile(
    await docxBytes(['keys', 'parking space', 'cellar'].map(item => clause(0, t(item))).join(''), {
      'word/numbering.xml': `<w:numbering ${W}><w:abstractNum w:abstractNumId="0">${level(0, '•', 'bullet')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
      'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${R}/numbering" Target="numbering.xml"/></Relationships>`,
    }),
  )
  // Both changes name "parking space": the first leaves it as it is, and the second removes it. So
  // the second has to be found beside a line that has just been changed.
  const told = await suggestIn(file, [
    { old: '- keys\n- parking space', new: '- two keys\n- parking space' },
    { old: '- parking space\n- cellar', new: '' },
  ])
  // A bullet is told as a hyphen, whichever sign the list shows, and is matched by it in what the
  // model gives.
  expect([told.includes('not done'), agreedText(file.editor)]).toEqual([false, '- two keys'])
})

test('changed words keep their look and what was said of them', async () => {
  // The comment spans exactly the two bold words, so replacing one of them touches both the look
  // and the place of the comment.
  const commented = `<w:commentRangeStart w:id="4"/><w:r><w:rPr><w:b/></w:rPr><w:t>The rent</w:t></w:r><w:commentRangeEnd w:id="4"/><w:r><w:commentReference w:id="4"/></w:r>`
  const file = await openFile(
    await docxBytes(`<w:p>${commented}${t(' is due')}</w:p>`, {
      'word/comments.xml': `<w:comments ${W}><w:comment w:id="4" w:author="Rui"><w:p>${t('Too high?')}</w:p></w:comment></w:comments>`,
      'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${R}/comments" Target="comments.xml"/></Relationships>`,
    }),
  )
  // "The" stays and "rent" becomes "price", and the comment then covers "The price" in the saved
  // file.
  await suggestIn(file, [{ old: 'The rent', new: 'The price' }])
  const saved = await file.reopened()
  expect(toldText(saved.editor).split('\n').at(-1)).toBe('- the paragraph "The price is due", on "The price": Rui: Too high?')
  // From 1 to one less than the size of the paragraph is all that stands in it. The deleted "rent"
  // lies within this, and yet toldPlace leaves it out.
  saved.run(
    (state, dispatch) => (dispatch?.(state.tr.setSelection(TextSelection.create(state.doc, 1, state.doc.child(0).nodeSize - 1))), true),
  )
  expect(toldPlace(saved.editor)).toBe('Selected, from the paragraph "The price is due":\nThe price is due')
})

test('a model may name clauses as people do, and copy their numbers and other quotation marks', async () => {
  // Level 1 shows just its own number here, "1.", and not that of the clause above. The assistant
  // is told "Cláusula 1.ª 1" nevertheless, which tells it apart from the first one below another
  // clause.
  const levels = level(0, 'Cláusula %1.ª', 'decimal') + level(1, '%2.', 'decimal') + level(2, '%3)', 'lowerLetter')
  const file = await openFile(
    await docxBytes(
      [
        clause(0, t('Renda')),
        clause(1, t('A renda é de 900 €, devida ao “Senhorio”.')),
        clause(2, t('por cheque')),
        clause(0, t('Prazo')),
        clause(1, t('por cheque')),
        clause(1, t('por cheque')),
      ].join(''),
      {
        'word/numbering.xml': `<w:numbering ${W}><w:abstractNum w:abstractNumId="0">${levels}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
        'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${R}/numbering" Target="numbering.xml"/></Relationships>`,
      },
    ),
  )
  // The ways in which a model may point at words: with the full number, with the number as the
  // page shows it, with straight quotation marks for curly ones, with the clause in words or as
  // "2.1". The same two words stand in three clauses, so the third change is refused until a
  // clause is given, as the fourth and fifth do.
  const told = await suggestIn(file, [
    { old: 'Cláusula 1.ª 1 A renda é de 900 €', new: 'Cláusula 1.ª 1 A renda é de 950 €' },
    { old: '1. A renda é de 950 €, devida ao "Senhorio"', new: '1. A renda é de 950 €, devida à "Senhoria"' },
    { old: 'por cheque', new: 'por débito' },
    { old: 'por cheque', new: 'por débito', clause: 'Cláusula 1.ª' },
    { old: 'por cheque', new: 'em numerário', clause: 'Cláusula 2.ª, n.º 2' },
    { old: 'por cheque', add_after: 'ou por débito', clause: '2.1' },
    { old: 'por cheque', new: '', clause: '3' },
  ])
  // Places are told as they are after the whole call. The fifth change was asked for in number 2,
  // but the sixth adds a clause above it, so it is told as 3. A refusal says where the words do
  // stand, which gives the model what it needs for the next try.
  expect(told.split('\n')).toEqual([
    '1: suggested in Cláusula 1.ª 1',
    '2: suggested in Cláusula 1.ª 1',
    expect.stringMatching(/^3: not done: these words stand in Cláusula 1.ª 1a\), Cláusula 2.ª 1, Cláusula 2.ª 2\. Say "clause"/),
    '4: suggested in Cláusula 1.ª 1a)',
    '5: suggested in Cláusula 2.ª 3',
    '6: suggested in Cláusula 2.ª 1; the added paragraphs are Cláusula 2.ª 2',
    '7: not done: these words do not stand in clause "3", but in Cláusula 2.ª 1',
  ])
  // The first line is the note on what is listed below and is skipped. The curly quotation marks
  // stay, although the model gave straight ones around the changed word.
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
  // The numbers are typed, so nothing but the text says which clause a line belongs to. The same
  // sentence stands below three headings: once with "1.", once with "2." and once with no number.
  const paragraphs = [
    'Cláusula 2.ª',
    `1. ${notice}`,
    'Cláusula 3.ª',
    '1. A renda é paga ao dia 1.',
    `2. ${notice}`,
    'Cláusula Quarta',
    notice,
  ]
  const file = await openFile(await docxBytes(paragraphs.map(text => `<w:p>${t(text)}</w:p>`).join('')))
  const change = { old: '60 dias', new: '120 dias' }
  // An ordinal in words fits one in figures: "terceira" finds "3.ª", and "4" finds "Quarta". Of
  // the two added lines, that without a number is refused, since nothing would number it here. The
  // other is done, but there are then two lines with "2.", and the last line of the answer says
  // so.
  const told = await suggestIn(file, [
    change,
    { ...change, clause: 'cláusula terceira, n.º 2' },
    { ...change, clause: '4' },
    { old: 'A renda é paga ao dia 1.', add_after: [{ text: 'É paga por transferência.' }] },
    { old: 'A renda é paga ao dia 1.', add_after: [{ text: '2. É paga por transferência.' }] },
  ])
  expect(told.split('\n').map(line => line.replace(/^\d: /, ''))).toEqual([
    expect.stringMatching(/^not done: .* below Cláusula 2.ª, 1\., .* below Cláusula 3.ª, 2\., .* below Cláusula Quarta\. Say/),
    expect.stringMatching(/^suggested in the paragraph "2\. A com/),
    expect.stringMatching(/^suggested in the paragraph "A com/),
    expect.stringMatching(/^not done: the numbers of this document are typed, as "1\."/),
    expect.stringMatching(/^suggested/),
    expect.stringMatching(/^Now "2\." follows "2\."/),
  ])
  // The first 60 in the document stands below "Cláusula 2.ª". The first change was refused, so
  // that sentence is still as it was, and the selection lies in it.
  file.run(selecting('60', 2))
  expect(await suggestIn(file, [{ old: notice, new: notice.replace('60', '90') }])).toMatch(/^1: suggested in the paragraph "1\./)
  // Three periods from one sentence: 90 where the selection was and 120 where a clause was named.
  // The added "2." stands before the old one, which keeps its number because nobody asked for
  // another.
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
  // Number, tab and words share one run, as in a list that was numbered by hand.
  const tabbed = (number: string, words: string): string => `<w:p><w:r><w:t>${number}</w:t><w:tab/><w:t>${words}</w:t></w:r></w:p>`
  const paragraphs = ['§ 2 Vergütung', '(1)|Die Frist ist 14 Tage.', '(2)|Sie ist fest.', '§ 3 Kündigung', '(1)|Die Frist ist 14 Tage.']
  // The bar in the lines above is a sign of this test for the tab; lines without it are plain
  // paragraphs. Splitting at it gives exactly the two arguments of tabbed.
  const body = paragraphs.map(line => (line.includes('|') ? tabbed(...(line.split('|') as [string, string])) : `<w:p>${t(line)}</w:p>`))
  const file = await openFile(await docxBytes(body.join('')))
  // "§ 3 Abs. 1" means the "(1)" below "§ 3", and the same words below "§ 2" keep their 14 days.
  // The added point is given with a blank behind its number.
  const told = await suggestIn(file, [
    { old: '14 Tage', new: '30 Tage', clause: '§ 3 Abs. 1' },
    { old: '(2) Sie ist fest.', add_after: ['(3) Sie ist kurz.'] },
  ])
  expect(told).not.toContain('not done')
  // The blank behind "(3)" has become a tab, so the new line stands in the same column as the two
  // above it.
  expect(agreedText(file.editor).split('\n')).toEqual([
    paragraphs[0],
    '(1)\tDie Frist ist 14 Tage.',
    '(2)\tSie ist fest.',
    '(3)\tSie ist kurz.',
    paragraphs[3],
    '(1)\tDie Frist ist 30 Tage.',
  ])
})

// Four shapes of the same answer: a line break within one item, a paragraph for each item, one
// text with empty lines, and HTML in a text. They have to end in the same four paragraphs, with no
// empty one among them.
test.each([
  [['d) ajudar.', 'Artigo 4.º\nÓrgãos', 'São dois.']],
  [['d) ajudar.', 'Artigo 4.º', 'Órgãos', 'São dois.']],
  [['d) ajudar.\n\nArtigo 4.º\nÓrgãos\nSão dois.']],
  [['<p>d) ajudar.</p><p><b>Artigo 4.º</b></p><p>Órgãos</p><p>São dois.</p>']],
])('after a point of a list comes a new article whose heading has two paragraphs, as the others have: %j', async added => {
  const aligned = (words: string, to: string): string => `<w:p><w:pPr><w:jc w:val="${to}"/></w:pPr>${t(words)}</w:p>`
  // The number and the title are two centred paragraphs, and the texts below are set to both
  // margins. Which of these looks a new paragraph has taken shows in its alignment alone.
  const article = (number: number, title: string, ...texts: string[]): string =>
    [`Artigo ${number}.º`, title].map(words => aligned(words, 'center')).join('') + texts.map(words => aligned(words, 'both')).join('')
  const file = await openFile(await docxBytes(article(3, 'Fins', 'São fins:', 'c) publicar.') + article(4, 'Quotas', 'A quota é de 20 €.')))
  // The new article is number 4, so the old one is moved on to 5 in the same call. Its heading is
  // named by two lines, which keeps it apart from the one that is being added.
  const told = await suggestIn(file, [
    { old: 'c) publicar.', new: 'c) publicar;', add_after: added },
    { old: 'Artigo 4.º\nQuotas', new: 'Artigo 5.º\nQuotas' },
  ])
  expect(told).not.toContain('not done')
  const lines: string[] = []
  // The alignment is read from the paragraph, where "both" of the file has become "justify".
  // Deleted words are left out, so "c) publicar;" is compared without its old full stop.
  file.state.doc.descendants(node => {
    if (node.isTextblock) lines.push(`${node.attrs.format.align}: ${liveWords(node)}`)
  })
  // The first three lines are the heading and opening of article 3, which nobody touches.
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
  // In the first change "like" names the paragraph whose look and level are taken: "Rent" makes a
  // heading, which counts as 2, and "The rent is" makes a clause below it, 2.1. The "2." that the
  // model typed is dropped, as the number comes by itself. The last change names a row that no
  // table has.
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
  // A form has a label in one cell and an empty paragraph in the next. That cell has no words by
  // which it could be found, so the whole row is given, with two blanks between the bars for the
  // empty one.
  const form = await openFile(
    await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid><w:tr>${cell('Name')}<w:tc><w:p/></w:tc></w:tr></w:tbl><w:p/>`),
  )
  expect(await suggestIn(form, [{ old: '| Name |  |', new: '| Name | Ana Reis |' }])).toMatch(/^1: suggested/)
  // The line break at the end is the empty paragraph behind the table.
  expect(agreedText(form.editor)).toBe('| Name | Ana Reis |\n')
  const empty = await openFile(await docxBytes('<w:p/>'))
  expect(toldPlace(empty.editor)).toMatch(/^The document has no words yet; the cursor stands in it/)
  // With empty words the place is that of the cursor. The empty line between the two sentences
  // separates paragraphs and does not become one itself.
  expect(await suggestIn(empty, [{ old: '', new: 'Dear Sirs,\n\nWe write to you.', add_after: ['Yours'] }])).toMatch(/^1: suggested/)
  const saved = await empty.reopened()
  for (const { editor } of [empty, saved]) expect(agreedText(editor)).toBe('Dear Sirs,\nWe write to you.\nYours')
})

test('a place and a look may be given by the number of a clause, where another refers to it', async () => {
  // The first text speaks of clause 2.1 but is itself clause 1.1. So "2.1" is found both as words
  // and as the number of "Two rents.", and the number has to win.
  const texts = ['Clause 2.1 comes first.', 'Two rents.'].map(text => clause(0, t('Title')) + clause(1, t(text)))
  const file = await openFile(
    await docxBytes(texts.join('') + clause(2, t('a point')), {
      'word/numbering.xml': NUMBERING,
      'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${R}/numbering" Target="numbering.xml"/></Relationships>`,
    }),
  )
  // Three ways to write a number, one for each level: 2.1 is a clause, 2.1(a) a point and "2." a
  // heading. Added behind the point 2.1(a), they come out as 2.2, 2.2(a) and 3.
  const added = ['2.1', 'clause 2.1(a)', '2.'].map(like => ({ text: `As ${like}`, like }))
  await suggestIn(file, { old: 'a point', add_after: added })
  // Here the number is the place as well as the look. "Behind it" comes directly below 2.1 at the
  // level of a point, so it becomes 2.1(a), and "a point" moves on to (b).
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
  // Number and title are one paragraph with a line break in it. The number is bold and the title
  // is not, so a new heading must take its look line by line.
  const heading = (number: number, title: string): string =>
    `<w:p><w:r><w:rPr><w:b/></w:rPr><w:t>Cláusula ${number}.ª</w:t><w:br/></w:r>${t(`(${title})`)}</w:p>`
  const notice = '2. Avisa-se com 30 dias.'
  const text = (words: string): string => `<w:p>${t(words)}</w:p>`
  const file = await openFile(
    await docxBytes(
      [heading(1, 'Objeto'), text(notice), heading(2, 'Renda'), text('1. São 900 €.'), heading(3, 'Foro'), text(notice)].join(''),
    ),
  )
  // The new clause is given as two lines with a look each, and the old second and third move on.
  // "Cláusula 2.ª" in the second change must mean the heading that was there before, and not the
  // one just added. "Cláusula 3.ª" in the third must not mean what the second has just made.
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
  // The notice stands in the first and the last clause, and the new text follows the first one,
  // since the change named that clause.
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
  // Keyed by the text of a node, so a split of the new heading into other pieces would leave these
  // two names out and fail the comparison.
  const isBold: Record<string, boolean> = {}
  editor.view.state.doc.descendants(node => {
    // Object turns a missing format into an empty one, so marks that carry none can be asked for
    // bold, too.
    if (node.isText) isBold[node.text!] = node.marks.some(({ attrs }) => Object(attrs.format).bold === true)
  })
  expect(isBold).toMatchObject({ 'Cláusula 2.ª': true, '(Caução)': false })
})

test('below a typed heading stands text that looks as it does below the others, and a heading looks like a heading', async () => {
  const heading = (text: string): string => `<w:p><w:pPr><w:jc w:val="center"/></w:pPr>${t(text)}</w:p>`
  const text = (words: string): string => `<w:p><w:pPr><w:jc w:val="both"/></w:pPr>${t(words)}</w:p>`
  const file = await openFile(
    await docxBytes(heading('Clause 1') + text('The rent is due.') + heading('Clause 2') + text('It ends in May.')),
  )
  // No look is given here, so it has to come from the words and the place. "Clause 3" reads as a
  // heading and is centred, while "Clause headings explain nothing." merely begins with the same
  // word. The text added directly below the heading "Clause 1" looks like the texts below
  // headings, and not like the heading it follows.
  await suggestIn(file, [
    { old: 'It ends in May.', add_after: ['Clause 3', 'Clause headings explain nothing.'] },
    { old: 'Clause 1', add_after: 'There is a rent.' },
  ])
  const aligned: string[] = []
  // Empty paragraphs are passed over, and the walk does not go down into a paragraph, as its text
  // has been taken whole.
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

test('a clause of several paragraphs is replaced or removed as it was copied, and no Markdown gets into a contract', async () => {
  const lines = ['Cláusula 1.ª', '1. São 900 €.', '2. Paga-se ao dia 1.', 'Cláusula 2.ª', '1. O foro é Lisboa.', 'Lisboa']
  const file = await openFile(await docxBytes(lines.map(line => `<w:p>${t(line)}</w:p>`).join('')))
  // The first change replaces two lines by HTML with a class, asterisks and bold in it, and the
  // second removes a clause that was copied with an empty line between its two. The third gives
  // three lines for two, which leaves a second "2." behind it.
  const told = await suggestIn(file, [
    { old: lines.slice(1, 3).join('\n'), new: '<p class="x">1. São **950 €**.</p>\n<p>2. Paga-se <b>ao dia 5</b>.</p>' },
    { old: lines.slice(3, 5).join('\n\n'), new: '' },
    { old: 'Cláusula 1.ª\n1. São 950 €.', new: 'Cláusula 1.ª\n1. Nada.\n2. Nada.' },
  ])
  // Three letters are cut off, which is "1: " in the first lines and "Now" in the last one. That
  // last line is the warning about the doubled number. The colon behind the second "suggested"
  // comes with the quoted words of what is deleted.
  expect(told.split('\n').map(line => line.slice(3, 13))).toEqual(['suggested ', 'suggested:', 'suggested ', ' "2." foll'])
  // Neither tags nor asterisks have reached the text.
  expect(agreedText(file.editor).split('\n')).toEqual(['Cláusula 1.ª', '1. Nada.', '2. Nada.', '2. Paga-se ao dia 5.', 'Lisboa'])
})

// The new heading will be number 2. A typed "2" before a title or a bullet is therefore dropped,
// as it would stand there twice. Other figures belong to the words and stay: a wrong number, "2
// weeks", the number of a law, or "1.5 million", which begins like a clause and is none.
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
  // A null for a property counts as one that is not given, and the one added paragraph may be an
  // object without a list around it.
  await suggestIn(file, { old: 'due on the first', new: '', html: null, add_after: { text, like: 'Rent' } })
  expect(agreedText(file.editor).split('\n')[3]).toBe(line)
})

// The typed number decides the level: "(b)" stays among the points, "1.2" goes up to the clauses
// and "2." to the headings. It then gives way to the number that comes by itself.
test.each([
  ['(b) in advance', '1.1(b) in advance'],
  ['1.2 There is a deposit', '1.2 There is a deposit'],
  ['2. There is a deposit', '2 There is a deposit'],
])('after a point of a list "%s" stands at its own level, as "%s"', async (text, line) => {
  const file = await openFile(await lease())
  await suggestIn(file, { old: 'due on the first', add_after: text })
  expect(agreedText(file.editor).split('\n')[3]).toBe(line)
})

test('words are found with a number or bullet that was told earlier, and a whole paragraph comes before a part of another', async () => {
  const file = await openFile(await lease())
  // Now there are two paragraphs with the word "Signed", one of which has nothing else in it.
  const told = await suggestIn(file, [{ old: 'Signed', add_after: 'Signed 1.2' }])
  expect(told).toMatch(/^1: suggested/)
  // The numbers before the words are none that these clauses have now: a bullet, "4.7(c)" and
  // "Clause 4". The words behind them decide, and the second change finds those that the first has
  // just made. The last one has two places to choose from and takes the paragraph that is equal as
  // a whole.
  await suggestIn(file, [
    { old: '- due on the first', new: '- due on the fifth' },
    { old: '4.7(c) due on the fifth', new: '4.7(c) due on the sixth' },
    { old: 'Clause 4 Rent', new: 'Clause 4 The rent' },
    { old: 'Signed', new: 'Agreed' },
  ])
  const lines = agreedText(file.editor).split('\n')
  expect(lines).toEqual(expect.arrayContaining(['1 The rent', '1.1(a) due on the sixth', 'Agreed', 'Signed 1.2']))
})

test('what is added between a heading and its clauses becomes one of these', async () => {
  const file = await openFile(await lease())
  // Directly behind a heading the new paragraph does not become another heading, which would be 2
  // and would take the clauses below it along. It becomes the first of those clauses instead, and
  // the old 1.1 moves on to 1.2.
  expect(await suggestIn(file, { old: '1 Rent', add_after: 'It is paid in euros' })).toContain('the added paragraphs are 1.1')
  expect(agreedText(file.editor).split('\n').slice(0, 3)).toEqual(['1 Rent', '1.1 It is paid in euros', '1.2 The rent is 950 euros[^1]'])
})

test('several lines in the place of one paragraph are paragraphs, and within one they are lines', async () => {
  const file = await openFile(await lease())
  // The same line break means two things: in a clause it begins a paragraph, which here gets a
  // number of its own, and in a cell it stays in the cell. Otherwise the second change would tear
  // the row apart.
  await suggestIn(file, [
    { old: '1.1(a) due on the first', new: '1.1(a) due on the fifth\n1.1(b) paid in euros' },
    { old: '| Year | Rise |', new: '| Year\nand month | Rise |' },
  ])
  const lines = agreedText(file.editor).split('\n')
  expect(lines.slice(2, 6)).toEqual(['1.1(a) due on the fifth', '1.1(b) paid in euros', '| Year', 'and month | Rise |'])
})

test('what follows a line of an address stands there, and what follows the first line of a heading stands below both', async () => {
  // One paragraph with line breaks in it, unlike the documents above, where a line is a paragraph.
  const lines = (...texts: string[]): string => `<w:p>${texts.map(t).join('<w:r><w:br/></w:r>')}</w:p>`
  const file = await openFile(await docxBytes(lines('Ana Reis', 'Rua Nova, 3', '4050 Porto') + lines('Lease', 'Draft')))
  // Both changes name a line that is followed by another one in the same paragraph. In the address
  // the new line comes directly behind it, before the postal code. In the heading it would part
  // the two lines, so it comes below the second.
  await suggestIn(file, [
    { old: 'Rua Nova', add_after: [{ text: '2.º Dto.' }] },
    { old: 'Lease', add_after: [{ text: 'It is 900.' }] },
  ])
  const told = ['Ana Reis', 'Rua Nova, 3', '2.º Dto.', '4050 Porto', 'Lease', 'Draft', 'It is 900.']
  expect(agreedText(file.editor).split('\n')).toEqual(told)
})

test('a paragraph becomes a list below it, whatever blanks it has and whichever numbers are given', async () => {
  const file = await openFile(await lease())
  // The blank between 30 and "days" is one that does not break. The model gives a common one in
  // the next step and has to be understood.
  file.run((state, dispatch) => (dispatch?.(state.tr.insertText(' in 30\u00a0days', endOf(state.doc, 'due on the first'))), true))
  // One point becomes three, given with bare letters though the point was told as 1.1(a). The
  // second change then finds the third by its new number. Its own "1.1(d)" is not obeyed, since
  // the numbering decides that the line stays 1.1(c).
  await suggestIn(file, [
    { old: '1.1(a) due on the first in 30 days', new: '(a) due:\n(b) on the first; and\n(c) in 30 days' },
    { old: '1.1(c) in 30 days', new: '1.1(d) in 40 days' },
  ])
  expect(agreedText(file.editor).split('\n').slice(2, 5)).toEqual(['1.1(a) due:', '1.1(b) on the first; and', '1.1(c) in 40 days'])
})

test('points in letters stand below a clause where only clauses count by themselves', async () => {
  // The numbering has a single level, so there is none below it at which points could count by
  // themselves.
  const file = await openFile(
    await docxBytes(clause(0, t('A Ré concluiu a obra.')) + clause(0, t('O Autor cala.')), {
      'word/numbering.xml': `<w:numbering ${W}><w:abstractNum w:abstractNumId="0">${level(0, '%1.º', 'decimal')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
      'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${R}/numbering" Target="numbering.xml"/></Relationships>`,
    }),
  )
  // "a)" and "b)" therefore stay in the text as they were typed, in plain paragraphs. "2.º" is
  // dropped and comes from the numbering, which also moves the old second clause on to 3.º.
  await suggestIn(file, [{ old: '1.º A Ré concluiu a obra.', new: '1.º A Ré:\na) concluiu a obra;\nb) saiu.\n2.º Está paga.' }])
  for (const { editor } of [file, await file.reopened()]) {
    expect(agreedText(editor).split('\n')).toEqual(['1.º A Ré:', 'a) concluiu a obra;', 'b) saiu.', '2.º Está paga.', '3.º O Autor cala.'])
  }
})

test('a field with a list takes only what that offers', async () => {
  // What is shown and what is stored differ: "Single" is stored as "S". The change is checked
  // against the words that are shown.
  const items = ['Single', 'Married'].map(item => `<w:listItem w:displayText="${item}" w:value="${item[0]}"/>`).join('')
  const field = `<w:sdt><w:sdtPr><w:dropDownList>${items}</w:dropDownList></w:sdtPr><w:sdtContent>${t('Choose')}</w:sdtContent></w:sdt>`
  const file = await openFile(await docxBytes(`<w:p>${t('Status: ')}${field}${t(' since')}</w:p>`))
  // "Wed" differs from the old line within the field alone, and the list does not offer it. The
  // refusal names what would do.
  expect(await suggestIn(file, [{ old: 'Status: Choose since', new: 'Status: Wed since' }])).toBe(
    '1: not done: "Wed" is none of what this field offers: "Single", "Married"',
  )
  // The first change picks an item from the list. The second lies behind the field, where any
  // words may stand.
  await suggestIn(file, [
    { old: 'Status: Choose since', new: 'Status: Married since' },
    { old: 'since', new: 'since 2020' },
  ])
  expect(agreedText(file.editor)).toBe('Status: Married since 2020')
})

test('empty lines go where a model leaves them out, and hears how to where it does not', async () => {
  // Two empty paragraphs stand before "Two", and one before each of "Three" and "Four".
  const file = await openFile(
    await docxBytes(['One', '', '', 'Two', '', 'Three', '', 'Four'].map(text => `<w:p>${t(text)}</w:p>`).join('')),
  )
  // Without the words before them the empty lines cannot be told apart from the way a model likes
  // to copy, so this is refused with advice on what to give.
  expect(await suggestIn(file, [{ old: '\n\nTwo', new: 'Two' }])).toContain('not done: only empty lines differ. To remove them, give')
  // With words on both sides it is clear that one of the two empty lines goes. In the second
  // change the model has left out the empty line between the two old paragraphs, and they are
  // found all the same.
  await suggestIn(file, [
    { old: 'One\n\n\nTwo\n\nThree', new: 'One\n\nTwo\n\nThree' },
    { old: 'Three\nFour', new: '' },
  ])
  expect(agreedText(file.editor)).toBe('One\n\nTwo\n')
})

test('paragraphs become more or fewer, and each change stands where it belongs', async () => {
  const file = await openFile(await lease())
  // Four lines for three: the clause gets another number, "It rises each year." comes between, and
  // the point keeps its place as the last line with other words. It now stands below 1.2, so it is
  // told as 1.2(a).
  await suggestIn(file, [
    {
      old: '1 Rent\n1.1 The rent is 950 euros[^1]\n1.1(a) due on the first',
      new: '1 Rent\n1.1 The rent is 960 euros[^1]\n1.2 It rises each year.\n1.2(a) due on the fifth',
    },
  ])
  const lines = ['1 Rent', '1.1 The rent is 960 euros[^1]', '1.2 It rises each year.', '1.2(a) due on the fifth']
  for (const { editor } of [file, await file.reopened()]) expect(agreedText(editor).split('\n').slice(0, 4)).toEqual(lines)
  // The way back, with empty lines between the copied paragraphs. Once the middle one is gone, the
  // point belongs to 1.1 again, and its changed word stays.
  await suggestIn(file, [{ old: lines.slice(1).join('\n\n'), new: `${lines[1]!}\n\n1.1(a) due on the fifth` }])
  expect(agreedText(file.editor).split('\n').slice(0, 4)).toEqual([...lines.slice(0, 2), '1.1(a) due on the fifth', '| Year | Rise |'])

  const letter = await openFile(await docxBytes(['Dear Sirs,', '', '', '', 'Yours', 'Ana'].map(text => `<w:p>${t(text)}</w:p>`).join('')))
  // "We agree." takes the middle one of the three empty lines, so one is left on each side. The
  // second change asks for an empty line between "Yours" and "Ana", which does not come: between
  // given lines it may merely separate them.
  await suggestIn(letter, [
    { old: 'Dear Sirs,\n\n\n\nYours', new: 'Dear Sirs,\n\nWe agree.\n\nYours' },
    { old: 'Yours\nAna', new: 'Yours\n\nAna\nEva' },
  ])
  expect(agreedText(letter.editor)).toBe('Dear Sirs,\n\nWe agree.\n\nYours\nAna\nEva')
})

test('what is made of several paragraphs takes their place, and what is added to them follows the last one', async () => {
  const lines = ['Papers', 'Deed (Ana)', 'Tax (Rui)', 'Signed']
  const file = await openFile(await docxBytes(lines.map(text => `<w:p>${t(text)}</w:p>`).join('')))
  // HTML with an empty "new" takes the place of the old paragraphs, while HTML without "new" is
  // added behind them. Where several paragraphs are named, what is added follows the last, so
  // "Map: Eva" stands below the deed and not below the title.
  const told = await suggestIn(file, [
    { old: 'Deed (Ana)\nTax (Rui)', new: '', html: '<p>Deed: Ana</p><p>Tax: Rui</p>' },
    { old: 'Papers\nDeed: Ana', new: 'All papers\nThe deed: Ana', add_after: ['Map: Eva'] },
    { old: 'Map: Eva\nTax: Rui', html: '<p>Plan: Rui</p>' },
  ])
  expect(told.split('\n')[0]).toBe('1: suggested: “Deed (Ana) Tax (Rui)” is replaced')
  expect(agreedText(file.editor).split('\n')).toEqual(['All papers', 'The deed: Ana', 'Map: Eva', 'Tax: Rui', 'Plan: Rui', 'Signed'])
})

test('a reference stays whole when another one is written beside it', async () => {
  const field = ['begin', 'separate', 'end'].map(type => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`)
  // A field in three parts: the instruction, which refers to a bookmark, and the shown words "3.º"
  // between the middle and the end. Just the shown words are part of what the model reads.
  const reference = `${field[0]}<w:r><w:instrText> REF _n \\h </w:instrText></w:r>${field[1]}${t('3.º')}${field[2]}`
  const file = await openFile(await docxBytes(`<w:p>${t('Como se diz no artigo ')}${reference}${t(', há mora.')}</w:p>`))
  const [one, both] = ['Como se diz no artigo 3.º, há mora.', 'Como se diz nos artigos 3.º e 4.º, há mora.']
  // There and back on the same file, so the second round starts from the tracked result of the
  // first. "no artigo" becomes "nos artigos" directly before the field, and the new number stands
  // directly behind it, so changed words touch it on both sides.
  for (const [old, now] of [
    [one, both],
    [both, one],
  ] as const) {
    expect(await suggestIn(file, [{ old, new: now }])).toMatch(/^1: suggested/)
    expect(agreedText(file.editor)).toBe(now)
  }
})

test('a reference still follows its clause after a model has counted on by itself, and may lead to another one', async () => {
  // The document and the new clause are declared further down. That works here because a test runs
  // after the whole module has been read.
  const file = await openFile(await supply())
  const saysClause = (clause: string): string => `The Customer pays in 60 days as clause ${clause} says.`
  // The first change moves the clause referred to from 3 to 4. The second writes that 4 itself,
  // and it must not replace the field by a typed number.
  await suggestIn(file, [NEW_CLAUSE, { old: saysClause('3'), new: saysClause('4') }])
  await suggestIn(file, [{ old: 'Nobody else pays.', add_after: ['Nor does Ana.'] }])
  // One more clause has come between, and the reference says 5 by itself, which a typed 4 would
  // not.
  expect(agreedText(file.editor).split('\n')[3]).toBe(`4 ${saysClause('5')}`)
  // A number that differs from the one shown is meant as another target. Clause 3 is now "Nor does
  // Ana.", and the reference leads there.
  await suggestIn(file, [{ old: saysClause('5'), new: saysClause('3') }])
  expect(agreedText(file.editor).split('\n')[3]).toBe(`4 ${saysClause('3')}`)
  const saved = await file.reopened()
  // In the saved file a clause is put before that target, which becomes 4, and the reference says
  // 4 as well. So it is still a field and not typed.
  await suggestIn(saved, [{ old: 'The Supplier pays the Customer in 30 days.', add_after: ['Rui pays, too.'] }])
  expect(agreedText(saved.editor).split('\n').slice(3, 5)).toEqual(['4 Nor does Ana.', `5 ${saysClause('4')}`])
})

test('a field of a template is filled in, whatever words its name has in common with them', async () => {
  const parts = ['begin', 'separate', 'end'].map(type => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`)
  // The name that the field shows has "de" in common with the date. A comparison word by word
  // would keep this and write around it, leaving pieces of the field in the sentence.
  const field = `${parts[0]}<w:r><w:instrText> MERGEFIELD Born </w:instrText></w:r>${parts[1]}${t('«Dia de anos»')}${parts[2]}`
  const file = await openFile(await docxBytes(`<w:p>${t('Nasceu em ')}${field}${t('.')}</w:p>`))
  await suggestIn(file, [{ old: 'Nasceu em «Dia de anos».', new: 'Nasceu em 5 de agosto de 1979.' }])
  for (const { editor } of [file, await file.reopened()]) expect(agreedText(editor)).toBe('Nasceu em 5 de agosto de 1979.')
})

test('a note is found as it was told, also where two say the same', async () => {
  const marks = [1, 2].map(id => `<w:p>${t('See')}<w:r><w:footnoteReference w:id="${id}"/></w:r></w:p>`)
  // The two notes have the same words, with a blank before them, and differ in their numbers
  // alone.
  const notes = [1, 2].map(id => `<w:footnote w:id="${id}"><w:p>${t(' Letter of 14 July.')}</w:p></w:footnote>`)
  const file = await openFile(
    await docxBytes(marks.join(''), {
      'word/footnotes.xml': `<w:footnotes ${W}>${notes.join('')}</w:footnotes>`,
      'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${R}/footnotes" Target="footnotes.xml"/></Relationships>`,
    }),
  )
  // The mark and colon before the words are not part of the note, but they say which one is meant.
  // Without them both would fit.
  await suggestIn(file, [{ old: '[^2]: Letter of 14 July.', new: '[^2]: Letter of 15 July.' }])
  expect(agreedText(file.editor).split('\n').slice(2)).toEqual(['[^1]: Letter of 14 July.', '[^2]: Letter of 15 July.'])
})

test('in a contract in two languages each column counts for itself, and a new row looks like the one that is named', async () => {
  const bold = (text: string): string => `<w:tc><w:p><w:r><w:rPr><w:b/></w:rPr><w:t>${text}</w:t></w:r></w:p></w:tc>`
  const row = (one: string, other: string, as = cell): string => `<w:tr>${as(one)}${as(other)}</w:tr>`
  const rows = row('1. Objeto', '1. Object', bold) + row('São obras.', 'Works.') + row('2. Foro', '', bold) + row('É o Porto.', '')
  const file = await openFile(await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid>${rows}</w:tbl><w:p/>`))
  // The empty cell on the right of the second heading is filled. Then two rows are added: the
  // first looks like the row named in "like", which is bold, and the second has no such name and
  // takes after the row it follows.
  const told = await suggestIn(file, [
    { old: '| 2. Foro |  |', new: '| 2. Foro | 2. Jurisdiction |' },
    {
      old: '| É o Porto. |  |',
      add_after: [{ text: '| 3. Lei | 3. Law |', like: '2. Foro' }, { text: '| A portuguesa. | Portuguese. |' }],
    },
  ])
  // "2." stands beside "2." in one row and "3." beside "3.". Read across they would look doubled,
  // so that no warning comes shows that the columns are counted one by one.
  expect(told).not.toMatch(/Now|not done/)
  const look: boolean[] = []
  // The first text of the first cell stands for its row: headings are bold, and texts are not.
  file.state.doc.firstChild!.forEach(({ firstChild: cell }) => look.push(formatOf(cell!.firstChild!.firstChild!.marks).bold === true))
  expect(look).toEqual([true, false, true, false, true, false])
  // Now the right column alone goes from 2 to 4, and the warning is about that one.
  expect(await suggestIn(file, [{ old: '3. Law', new: '4. Law' }])).toContain('Now "4." follows "2."')
})

test('tabs, breaks and double blanks are found as blanks, and stay unless they are named', async () => {
  // A tab, two blanks and a line break, which in the copy of a model are three simple blanks.
  const words = '<w:r><w:t>3.2</w:t><w:tab/><w:t xml:space="preserve">The rent  is (in all) 900</w:t><w:br/><w:t>euros.</w:t></w:r>'
  const file = await openFile(await docxBytes(`<w:p>${words}</w:p><w:p>${t('End')}</w:p>`))
  await suggestIn(file, [{ old: '3.2 The rent is (in all) 900 euros.', new: '3.2 The rent is (in all) 950 euros.' }])
  // Just the amount has changed. The tab, the double blank and the break are still there, although
  // the new words were given without them.
  expect(agreedText(file.editor)).toBe('3.2\tThe rent  is (in all) 950\neuros.\nEnd')
  // The double blank is written out in the old words and single in the new ones, so this time it
  // is what should change.
  await suggestIn(file, [{ old: 'The rent  is', new: 'The rent is' }])
  expect(agreedText(file.editor)).toBe('3.2\tThe rent is (in all) 950\neuros.\nEnd')
})

test('what one call adds behind the same words stands there in the order in which it was given', async () => {
  const file = await openFile(await lease())
  // Three changes add something behind the same paragraph, which meanwhile gets another word.
  // "One" was there first, so what comes later goes behind it and not directly behind "Agreed".
  // The two rows follow the same rule within the table, and the asterisks around 2027 are dropped.
  await suggestIn(file, [
    { old: 'Signed', add_after: 'One' },
    { old: 'Signed', new: 'Agreed', add_after: ['Two', 'Three'] },
    { old: 'Agreed', add_after: 'Four' },
    { old: '| 2026 | 2 % |', add_after: '| **2027** | 3 % |' },
    { old: '| 2026 | 2 % |', add_after: '| 2028 | 4 % |' },
  ])
  const lines = agreedText(file.editor).split('\n')
  // The last line is the footnote, which the text has below everything else.
  expect(lines.slice(lines.indexOf('Agreed'), -1)).toEqual(['Agreed', 'One', 'Two', 'Three', 'Four'])
  expect(lines.slice(lines.indexOf('| 2026 | 2 % |')).slice(0, 3)).toEqual(['| 2026 | 2 % |', '| 2027 | 3 % |', '| 2028 | 4 % |'])
})

/**
 * Behind it the table ends, so what is added here and is no row has to leave the table.
 */
const LAST_ROW = '| 2026 | 2 % |'

// Paragraphs without a look go on with the list that stood before the table, as 1.1(b) and 1.1(c).
// Those with one become 2 and 2.1. In the third case the row stays in the table and the paragraph
// behind it leaves. Paragraphs from HTML come as they are, without a number, and stand in the
// order of the changes.
test.each([
  [
    [
      {
        old: LAST_ROW,
        add_after: [
          { text: 'Deposit', like: 'Rent' },
          { text: 'Two rents.', like: 'The rent is' },
        ],
      },
    ],
    ['2 Deposit', '2.1 Two rents.'],
  ],
  [
    [
      { old: LAST_ROW, add_after: 'One' },
      { old: LAST_ROW, add_after: 'Two' },
    ],
    ['1.1(b) One', '1.1(c) Two'],
  ],
  [[{ old: LAST_ROW, new: '| 2026 | 3 % |', add_after: ['| 2027 | 4 % |', 'One'] }], ['1.1(b) One']],
  [
    [
      { old: LAST_ROW, add_after: 'One' },
      { old: LAST_ROW, html: '<p>Two</p><p>Three</p>' },
      { old: LAST_ROW, html: '<p>Four</p>' },
    ],
    ['1.1(b) One', 'Two', 'Three', 'Four'],
  ],
])('what is to follow a row and is none follows its table: %j', async (changes, expected) => {
  const file = await openFile(await lease())
  const told = await suggestIn(file, changes)
  expect(told).not.toMatch(/nothing|not done/)
  const lines = agreedText(file.editor).split('\n')
  // What lies between the last row of the table and "Signed".
  expect(lines.slice(lines.findLastIndex(line => line.startsWith('|')) + 1, lines.indexOf('Signed'))).toEqual(expected)
})

test('words become bold by themselves or wherever they stand, as a change to decide on, also where a model writes Markdown for it', async () => {
  const file = await openFile(
    await docxBytes(['The Seller sells to Rui.', 'Seller: 900 €', 'Buyer'].map(text => `<w:p>${t(text)}</w:p>`).join('')),
  )
  // Bold can be asked for by a look, by asterisks or by HTML, and each becomes a change of the
  // look alone. The fifth asks for what the fourth has done, so there is nothing to do. The last
  // two are refused as a whole: one mixes a look with new words, and the other names a colour and
  // a size besides bold.
  const told = await suggestIn(file, [
    { old: 'Seller', look: { bold: true }, everywhere: true },
    { old: 'Rui', new: '**Rui**' },
    { old: '900 €', html: '<p><b>900 €</b></p>' },
    { old: 'Buyer', new: '<i>Buyer</i>' },
    { old: 'Buyer', look: { italic: true } },
    { old: 'Buyer', new: 'Tenant', look: { bold: true } },
    { old: 'Buyer', look: { bold: true, color: 'red', size: 20 } },
  ])
  expect(told.split('\n').map(line => line.slice(3, 25))).toEqual([
    'suggested in 2 places',
    'suggested in the parag',
    'suggested in the parag',
    'suggested in the parag',
    'nothing to do: these w',
    'not done: "look" and "',
    'not done: "look" only ',
  ])
  const { state } = await file.reopened()
  const looks: string[] = []
  state.doc.descendants(node => {
    const { bold, italic, rPrChange } = formatOf(node.marks)
    // The author is read from the recorded change of the look, so a text that had merely been made
    // bold, with nothing to decide on, would show as undefined.
    if (bold || italic) looks.push(`${node.text}${bold ? ' bold' : ''}${italic ? ' italic' : ''} ${rPrChange?.author}`)
  })
  // In the order of the text and not of the changes: the second "Seller" stands behind "Rui".
  expect(looks).toEqual([
    'Seller bold Assistant',
    'Rui bold Assistant',
    'Seller bold Assistant',
    '900 € bold Assistant',
    'Buyer italic Assistant',
  ])
})

test('what is put back as it was leaves no change to decide on, and what others have changed stays theirs', async () => {
  // Rui has replaced May by June, and that is still undecided.
  const others = `<w:del w:id="1" w:author="Rui"><w:r><w:delText>May</w:delText></w:r></w:del><w:ins w:id="2" w:author="Rui">${t('June')}</w:ins>`
  const file = await openFile(
    await docxBytes(`<w:p>${t('The rent is ')}<w:r><w:rPr><w:b/></w:rPr><w:t>900</w:t></w:r>${t(' € from ')}${others}</w:p>`),
  )
  // A document is not altered in place but replaced by a new one, so this keeps the state before
  // the changes for the comparison.
  const before = file.state.doc
  const [higher, back] = [
    { old: 'rent is 900 €', new: 'rent is 950 € a month' },
    { old: 'rent is 950 € a month', new: 'rent is 900 €' },
  ]
  await suggestIn(file, [higher])
  expect(file.state.doc.eq(before)).toBe(false)
  await suggestIn(file, [back])
  // Equal down to the marks: neither "950" nor "a month" is left as a deleted piece, and 900 is
  // bold as before.
  expect(file.state.doc.toJSON()).toEqual(before.toJSON())
  // Going back to May would undo what Rui has suggested. But that is not the assistant's to take
  // back, so it comes as a change on top of his.
  await suggestIn(file, [{ old: 'June', new: 'May' }])
  const changes = file.state.doc.firstChild!.children.flatMap(({ text, marks }) =>
    marks.flatMap(({ type, attrs }) => (attrs.change ? `${text} ${type.name} by ${attrs.change.author}` : [])),
  )
  // "June" is a single piece of text with two marks, one of each author, and is therefore listed
  // twice. "May" stands there twice: as Rui deleted it and as the assistant puts it in.
  expect(changes).toEqual(['May deleted by Rui', 'June inserted by Rui', 'June deleted by Assistant', 'May inserted by Assistant'])
})

test('a cursor that stands somewhere picks no word out of others, but a paragraph among equal ones', async () => {
  const lines = ['Rua Nova, Lisboa', 'O foro é Lisboa.', '1. Nada mais.', '2. Nada mais.']
  const file = await openFile(await docxBytes(lines.map(text => `<w:p>${t(text)}</w:p>`).join('')))
  file.run(selecting('Rua', 0))
  // The cursor stands in the first of the two lines with "Lisboa", but that is no sign that this
  // word is meant. So the tool asks back.
  expect(await suggestIn(file, { old: 'Lisboa', new: 'Porto' })).toMatch(/^1: not done: these words stand in/)
  file.run(selecting('2. Nada', 0))
  // The same words are all that stands behind "1." and "2.". Here the cursor decides, and the line
  // in which it stands is changed.
  await suggestIn(file, { old: 'Nada mais.', new: 'Nada.' })
  expect(agreedText(file.editor).split('\n')).toEqual([...lines.slice(0, 3), '2. Nada.'])
})

test('the user is told by its words what was written into an empty line, and below the one with words in which he is', async () => {
  const file = await openFile(await docxBytes(`<w:p>${t('Lease')}</w:p><w:p/><w:p>${t('Signed')}</w:p>`))
  // The size of the first paragraph is the position directly behind it, and one more leads into
  // the empty one.
  const emptyLine = file.state.doc.child(0).nodeSize + 1
  file.run((state, dispatch) => (dispatch?.(state.tr.setSelection(TextSelection.create(state.doc, emptyLine))), true))
  const outcomes: Outcome[] = []
  // Nothing is named, so the cursor gives the place. The line is empty and is written into, and
  // the user is told the new words, as there were no old ones to name.
  await suggestInTurn(file, [[{ old: '', html: '<p>The rent is 900.</p><p>It is due in May.</p>' }]], undefined, one => outcomes.push(one))
  expect(outcomes.map(({ place }) => place())).toEqual(['“The rent is 900.”'])
  file.run(selecting('Signed', 0))
  // The line at the cursor has words this time, so the new paragraph comes below it and leaves
  // them alone.
  await suggestInTurn(file, [[{ old: '', html: '<p>In Lisbon</p>' }]], undefined, one => outcomes.push(one))
  expect(outcomes.at(-1)!.place()).toBe('“In Lisbon”')
  expect(agreedText(file.editor).split('\n').slice(-2)).toEqual(['Signed', 'In Lisbon'])
  const withTable = await openFile(await lease())
  await suggestInTurn(withTable, [[{ old: LAST_ROW, html: '<table>' }]], undefined, one => outcomes.push(one))
  // A table has no line that could name it, so the words of its cells do, one behind the other.
  expect(outcomes.at(-1)!.place()).toBe('“Year Rise 2026 2 %”')
})

test('a new table touches no other one, which programs would take for the same', async () => {
  const file = await openFile(await lease())
  const add = (old: string) => ({ old, html: '<table>' })
  // One new table comes directly behind the old one and the other directly before it, so both
  // would touch it.
  await suggestIn(file, [add(LAST_ROW), add('due on the first')])
  const kinds = file.state.doc.children.map(({ type }) => type.name)
  expect(kinds.filter(kind => kind === 'table')).toHaveLength(3)
  // Three tables, and between any two of them stands something else.
  expect(kinds.join()).not.toContain('table,table')
})

// A bold beginning is taken over when the new paragraph has one of the same kind, up to its first
// full stop or colon. A long first sentence is no such beginning, and a bold end says nothing
// about the next paragraph. Where the whole paragraph is bold, so is the new one.
test.each([
  ['**Notices.** They are written.', 'Costs. They are shared.', '**Costs.** They are shared.'],
  ['**Notices.** They are written.', 'They are also signed by both of the parties.', 'They are also signed by both of the parties.'],
  ['1.1 **Notices:** They are written.', '1.2 Costs: They are shared.', '1.2** Costs:** They are shared.'],
  ['The rent is due in **May**', 'The costs are due in June', 'The costs are due in June'],
  ['**Notices**', 'Costs', '**Costs**'],
])('after "%s" stands "%s" as "%s"', async (before, added, shown) => {
  // Splitting at the asterisks gives pieces that are plain and bold in turn, so those with an odd
  // index are the bold ones.
  const runs = before
    .split('**')
    .map((words, at) => (at % 2 ? `<w:r><w:rPr><w:b/></w:rPr><w:t xml:space="preserve">${words}</w:t></w:r>` : t(words)))
  const file = await openFile(await docxBytes(`<w:p>${runs.join('')}</w:p>`))
  await suggestIn(file, { old: before.replaceAll('**', ''), add_after: [added] })
  let found = ''
  file.state.doc.lastChild!.forEach(node => (found += formatOf(node.marks).bold ? `**${node.text}**` : node.text))
  expect(found).toBe(shown)
})

test('the model hears once typed numbers of clauses no longer count on, until it has mended them', async () => {
  const lines = [1, 2, 3].flatMap(number => [`Cláusula ${number}.ª`, `Texto ${number}.`])
  const open = async (...others: string[]): Promise<OpenedFile> =>
    openFile(await docxBytes([...lines, ...others].map(text => `<w:p>${t(text)}</w:p>`).join('')))
  // After this there are two clauses with the number 2. The next line has the changes that mend
  // it, from the last clause back, so that no number is doubled on the way.
  const added = { old: 'Texto 1.', add_after: ['Cláusula 2.ª', 'Nova.'] }
  const renumbered = [3, 2].map(number => ({ old: `Cláusula ${number}.ª`, new: `Cláusula ${number + 1}.ª` }))
  const file = await open()
  // Kept from before the first call, for both calls to go by.
  const given = asItIs(file.editor)
  const [first, second] = await suggestInTurn(
    file,
    [[added], [renumbered[0], { ...renumbered[1]!, old: 'Cláusula 2.ª\nTexto 2.', new: 'Cláusula 3.ª\nTexto 2.' }]],
    given,
  )
  expect(first).toMatch(/\nNow "Cláusula 2.ª" follows "Cláusula 2.ª". Mend/)
  expect(second).not.toContain('Now')
  // What a call leaves behind is judged at its end, so no warning comes when the same call also
  // mends the numbers.
  expect(await suggestIn(await open(), [added, ...renumbered])).not.toContain('Now')
  // A gap is told like a doubled number: without the second clause, 3 follows 1.
  expect(await suggestIn(await open(), { old: 'Cláusula 2.ª\nTexto 2.', new: '' })).toMatch(/\nNow "Cláusula 3.ª" follows "Cláusula 1.ª"/)
  const brief = await openFile(await docxBytes(`<w:p>${t('Artigo 405.º')}</w:p>`))
  // With a single number before it there is no sequence that could be broken, so a step from 405
  // to 410 passes.
  expect(await suggestIn(brief, { old: 'Artigo 405.º', add_after: ['Artigo 410.º'] })).not.toContain('Now')
  const points = await openFile(await docxBytes(['1.º A Ré deve.', '2.º E não paga.'].map(text => `<w:p>${t(text)}</w:p>`).join('')))
  expect(await suggestIn(points, { old: 'A Ré deve.', add_after: ['2.º São 900 €.'] })).toMatch(/\nNow "2.º" follows "2.º"/)
  // They never did.
  expect(await suggestIn(await open('Cláusula 7.ª'), added)).not.toContain('Now')
})

test('the model hears which typed references lead elsewhere once clauses count on by themselves, until it has mended them', async () => {
  // Five clauses that number themselves, with references typed into the last two. "Section 12" and
  // "article 9" name no clause of this document, so no answer below speaks of them.
  const points = ['Rent', 'Costs', 'Term', 'As section 3 and Section 12 say.', 'See clause 2 and article 9.']
  const file = await openFile(
    await docxBytes(points.map(text => clause(0, t(text))).join(''), {
      'word/numbering.xml': NUMBERING,
      'word/_rels/document.xml.rels': relationshipsXml([{ kind: 'numbering', target: 'numbering.xml' }]),
    }),
  )
  const leave = followPlaces()
  // Done on a copy, so the file itself still has its five clauses for the calls that follow.
  // Without the first clause 3 becomes 2, and 2 becomes 1. The clauses in which the references
  // stand are named by the numbers they still have.
  const [removed] = await suggestInTurn(await file.reopened(), [[{ old: 'Rent', new: '' }]])
  expect(removed).toMatch(/"section 3" in clause 4 becomes 2; "clause 2" in clause 5 becomes 1$/)
  // The first call puts "Deposit" in as clause 2, so both references are off by one. The second
  // mends one of them and deletes "Costs", to which the other one leads.
  const calls = [
    [{ old: 'Rent', add_after: [{ text: 'Deposit' }] }],
    [
      { old: 'As section 3', new: 'As section 4' },
      { old: 'Costs', new: '' },
    ],
  ]
  // The first state goes along as what was given, so in the second call "clause 2" still means
  // "Costs", though that is number 3 by now.
  const told = await suggestInTurn(file, calls, asItIs(file.editor))
  leave()
  // The part behind the last colon of the last line, where the references are listed.
  const misled = told.map(said => said.split('\n').at(-1)!.split(': ').at(-1)!)
  expect(misled).toEqual(['"section 3" in clause 5 becomes 4; "clause 2" in clause 6 becomes 3', '"clause 2" in clause 6 is deleted'])
})

test('a table that is given anew takes the place of the old one, and of no table of which only a row is named', async () => {
  const file = await openFile(await lease())
  const rows = ['| Year | Rise |', LAST_ROW]
  // All rows are named and "new" is empty, so the whole table goes, and the new one takes its
  // place. The user is told the old words.
  expect(await suggestIn(file, { old: rows.join('\n'), new: '', html: '<table>' })).toBe('1: suggested: “Year Rise 2026 2 %” is replaced')
  // Exactly one table may stand between the point and "Signed", before saving and after it.
  for (const { editor } of [file, await file.reopened()]) {
    expect(agreedText(editor)).toContain(['euros[^1]', '1.1(a) due on the first', ...rows, 'Signed'].join('\n'))
  }
  // Accepted or rejected, one table is left, with no empty paragraph around it that had been put
  // there to keep the two apart.
  for (const isAccepted of [true, false]) {
    const decided = await file.reopened()
    decided.run(settleChanges(isAccepted, true))
    const blocks = decided.state.doc.children.map(({ type, textContent }) => (type.name === 'table' ? 'table' : textContent))
    expect(blocks.slice(2, 5)).toEqual(['due on the first', 'table', 'Signed'])
  }
  const other = await openFile(await lease())
  // One row does not stand for its table. The old one stays complete, that row included, and the
  // new one follows with an empty line between them.
  await suggestIn(other, { old: LAST_ROW, new: '', html: '<table>' })
  expect(agreedText(other.editor).split('\n').slice(3, 9)).toEqual([...rows, '', ...rows, 'Signed'])
})

test('a paragraph that was only suggested is told as deleted, and not as a change of the next one', async () => {
  const file = await openFile(await lease())
  // Two paragraphs that nobody has accepted yet, numbered 1.1(b) and 1.1(c).
  await suggestIn(file, { old: 'due on the first', add_after: ['of each month', 'by transfer'] })
  const outcomes: Outcome[] = []
  // Deleting what was merely suggested leaves no trace at its place. The answer therefore has to
  // quote the words, or it would name the paragraph that has moved up there.
  const told = await suggestInTurn(file, [[{ old: 'of each month', new: '' }]], undefined, outcome => outcomes.push(outcome))
  expect([...told, ...outcomes.map(({ place }) => place())]).toEqual(['1: suggested: “of each month” is deleted', '“of each month”'])
  expect(agreedText(file.editor)).toContain('1.1(a) due on the first\n1.1(b) by transfer\n')
})

// What goes with the removed words: one blank and, at the end of a sentence, the comma before
// them. Between two commas just one of these goes. Brackets stay even when nothing is left in
// them. In the last case "old" goes everywhere, but not "Old", as capitals count.
test.each([
  ['Due in May, under clause 4.', 'under clause 4', 'Due in May.'],
  ['Due in May, under clause 4, by transfer.', 'under clause 4', 'Due in May, by transfer.'],
  ['The monthly rent is due.', 'monthly', 'The rent is due.'],
  ['The rent (net) is due.', 'net', 'The rent () is due.'],
  ['Only then it is due.', 'Only then', 'it is due.'],
  ['It is due today', 'today', 'It is due'],
  ['Old rent, old old fees, all old.', 'old', 'Old rent, fees, all .', true],
])('of "%s" without "%s" stays "%s"', async (text, old, left, everywhere = false) => {
  // The rows of most cases have three entries, and for them "everywhere" is false.
  const file = await openFile(await docxBytes(`<w:p>${t(text)}</w:p>`))
  await suggestIn(file, { old, new: '', everywhere })
  expect(agreedText(file.editor)).toBe(left)
})

test('lines of a cell are found without the rest of it', async () => {
  const lines = ['Drinks:', '☐ Tea', '☒ Coffee', '☐ Milk'].map(line => `<w:p>${t(line)}</w:p>`).join('')
  const file = await openFile(await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/></w:tblGrid><w:tr><w:tc>${lines}</w:tc></w:tr></w:tbl><w:p/>`))
  // The two lines in the middle are paragraphs of one cell, and a slash between them stands for
  // the break. They are found without "Drinks:" before them and "Milk" behind them, and the boxes
  // change places.
  expect(await suggestIn(file, { old: '☐ Tea / ☒ Coffee', new: '☒ Tea / ☐ Coffee' })).toMatch(/^1: suggested/)
  expect(agreedText(file.editor)).toContain('| Drinks: / ☒ Tea / ☐ Coffee / ☐ Milk |')
})

test('rows of a table are removed, the last ones with their table, and a cell that becomes empty is still there', async () => {
  // Gives the answer and what is left between the point and "Signed". Each case opens the contract
  // anew, so none builds on another.
  const left = async (...changes: object[]): Promise<[string, string]> => {
    const file = await openFile(await lease())
    const told = await suggestIn(file, changes)
    const lines = agreedText(file.editor).split('\n')
    return [told, lines.slice(3, lines.indexOf('Signed')).join('\n')]
  }
  const [head, row] = ['| Year | Rise |', '| 2026 | 2 % |']
  expect(await left({ old: row, new: '' })).toEqual(['1: suggested: “2026 2 %” is deleted', head])
  // Both rows are named and one is given again, so just the first goes, though the answer quotes
  // both.
  expect(await left({ old: `${head}\n${row}`, new: row })).toEqual(['1: suggested: “Year Rise 2026 2 %” is deleted', row])
  expect((await left({ old: `${head}\n${row}`, new: '' }))[1]).toBe('')
  // Two changes of one row each have to end like one change of both: without rows there is no
  // table either.
  expect((await left({ old: head, new: '' }, { old: row, new: '' }))[1]).toBe('')
  // One row should go and the other change, which is refused with the advice to part the two.
  expect((await left({ old: `${head}\n${row}`, new: '| 2027 | 2 % |' }))[0]).toContain('in a change of their own')
  // An empty first cell is not a missing row. The year is removed, and the bars around nothing
  // stay.
  const [told, text] = await left({ old: row, new: '|  | 2 % |' })
  expect([told.includes('deleted'), text]).toEqual([false, `${head}\n|  | 2 % |`])
})

test('a row that begins on a new page is found as it was told, and of several rows the wrong one is named', async () => {
  // A page break stands in the first cell before its words, and it must not show in what the
  // assistant is told.
  const row = (first: string): string => `<w:tr><w:tc><w:p><w:r><w:br w:type="page"/></w:r>${t(first)}</w:p></w:tc>${cell('900')}</w:tr>`
  const file = await openFile(
    await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid>${row('May')}${row('June')}</w:tbl><w:p/>`),
  )
  const rows = agreedText(file.editor).trim()
  const [first, second] = ['| May | 900 |', '| June | 900 |']
  expect(rows).toBe(`${first}\n${second}`)
  // The first change covers both rows, and the others name them as they are after it. The second
  // begins with a row that does not exist, so that row is named, and not the one behind it. In the
  // third both exist but in the other order.
  const told = await suggestIn(file, [
    { old: rows, new: rows.replaceAll('900', '950') },
    { old: `| April | 950 |\n${second.replace('900', '950')}`, new: '' },
    { old: `${second}\n${first}`.replaceAll('900', '950'), new: '' },
  ])
  expect(told.split('\n').slice(1)).toEqual([
    '2: not done: no table has the row "| April | 950 |". Copy it as it was told',
    '3: not done: these lines do not follow each other. Change them one by one',
  ])
  // The two refusals have removed nothing: just the amounts of the first change differ.
  expect(agreedText(file.editor).trim()).toBe(rows.replaceAll('900', '950'))
})

test('clauses get comments, which stand beside their words in the saved file', async () => {
  const file = await openFile(await lease())
  // A comment alone, one on words that already have Rui's, one with new words, one with added
  // paragraphs and one over two paragraphs. Where something is changed in the same step, the
  // comment belongs to the new wording. For a row there is no such place, so the last change is
  // refused.
  const told = await suggestIn(file, [
    { old: 'due on the first', comment: 'Propose the eighth.' },
    { old: 'The rent', comment: 'Who pays?' },
    { old: 'Signed', new: 'Agreed in May', comment: 'By whom?' },
    { old: 'Agreed', add_after: [{ text: 'In two copies' }, { text: 'By hand' }], comment: 'Add a date.' },
    { old: 'In two copies\nBy hand', new: 'In three copies\nBy post', comment: 'One for each.' },
    { old: '| 2026 | 2 % |', new: '| 2026 | 3 % |', comment: 'No row has one.' },
  ])
  // The third and fourth are told with the same words, since the paragraph is named as it reads
  // after the call.
  expect(told.split('\n')).toEqual([
    '1: suggested in clause 1.1(a)',
    '2: suggested in clause 1.1',
    '3: suggested in the paragraph "Agreed in May" below 1.1(a)',
    '4: suggested in the paragraph "Agreed in May" below 1.1(a)',
    '5: suggested in the paragraph "In three copies" below 1.1(a)',
    expect.stringMatching(/^6: not done/),
  ])
  const lines = toldText((await file.reopened()).editor).split('\n')
  // Listed in the order of the text. With added paragraphs the comment stays at the words they
  // follow, "Agreed", and that on two paragraphs covers the beginning of one to the end of the
  // other.
  expect(lines.slice(lines.indexOf('Comments:') + 1)).toEqual([
    '- clause 1.1, on "The rent": Rui: Too high?',
    '- clause 1.1, on "The rent": Assistant: Who pays?',
    '- clause 1.1(a), on "due on the first": Assistant: Propose the eighth.',
    '- the paragraph "Agreed in May", on "Agreed in May": Assistant: By whom?',
    '- the paragraph "Agreed in May", on "Agreed": Assistant: Add a date.',
    '- the paragraph "In three copies", on "In three copies By post": Assistant: One for each.',
  ])
})

test('a comment is answered, and only the one that is meant', async () => {
  const file = await openFile(await lease())
  const editor = {
    ...file.editor,
    suggest: (tr: Transaction, author: string) => file.run((state, dispatch) => (dispatch?.(suggested(tr, state, { author })), true)),
  }
  // The object that marks an answer is made anew here, which does no harm as one comment is
  // answered once.
  const tool = answerCommentTool(editor, { author: 'Assistant', label: '', answer: () => ({}), onOutcome: () => undefined })
  const running = { stopped: new AbortController().signal, stop: () => undefined, say: () => undefined, waitForUser: async () => undefined }
  const say = async (comment: string): Promise<string> =>
    (await runTool([tool], { id: '1', name: tool.name, input: { comment, answer: 'It is the usual rent.' } }, running)).output
  expect(await say('Too low?')).toContain('No comment says "Too low?"')
  expect(await say('Too high')).toBe('The answer stands below the comment on clause 1.1')
  // Comment and answer form one line with a dash between them, so the last five lines hold the
  // whole of both lists.
  expect(toldText(file.editor).split('\n').slice(-5)).toEqual([
    'Tracked changes:',
    '- Ana Reis, 2026-03-02, clause 1.1: replaced "900" by "950"',
    '',
    'Comments:',
    '- clause 1.1, on "The rent": Rui: Too high? — Assistant: It is the usual rent.',
  ])
})

test('the name of a party is changed wherever it stands, and no other word that begins like it', async () => {
  const sentences = ['Reis', 'Reis pays Rui, and Reis’ heirs pay him, too.', 'Reisende pay nothing.', 'REIS signs.', 'All Reises know.']
  const file = await openFile(await docxBytes(sentences.map(text => `<w:p>${t(text)}</w:p>`).join('')))
  // A whole word and its capitals count. "Reis" is found by itself, at the start of a sentence and
  // before an apostrophe, which makes three places. "REIS" needs a change of its own.
  const told = await suggestIn(file, [
    { old: 'Reis', new: 'Sá', everywhere: true },
    { old: 'REIS', new: 'SÁ', everywhere: true },
    { old: 'Rey', new: 'Sá', everywhere: true },
  ])
  // "Reises" could be the name with an ending, so the model hears of it and can decide. "Reisende"
  // is left out of that list, and both stay as they are.
  expect(told.split('\n')).toEqual([
    '1: suggested in 3 places; other forms stay as they are: "Reises" (1)',
    expect.stringContaining('2: suggested in'),
    '3: not done: the document does not say "Rey"',
  ])
  expect(agreedText(file.editor)).toBe('Sá\nSá pays Rui, and Sá’ heirs pay him, too.\nReisende pay nothing.\nSÁ signs.\nAll Reises know.')
})

test('what is changed everywhere in one clause stays in the others', async () => {
  const lines = ['Cláusula 1.ª', '1. O Cliente paga.', 'Cláusula 2.ª (Cliente)', '1. O Cliente usa.', '2. O Cliente cala.']
  const file = await openFile(await docxBytes(lines.map(text => `<w:p>${t(text)}</w:p>`).join('')))
  const change = { old: 'Cliente', new: 'Dono', everywhere: true }
  // The name stands in both clauses. In the second it is in the heading and in two points, and the
  // heading counts as part of its clause, which makes three places. There is no clause 7, so the
  // last change does nothing and tells how many places are left elsewhere.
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

/** Clause 2 refers to clause 3, whose number comes by itself. */
const supply = (): Promise<Uint8Array> => {
  // The instruction names the bookmark that clause 3 has below, so both must keep the same name.
  // The "3" is what the file has stored, and the tests expect it to follow the clause when others
  // come before it.
  const reference = `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> REF _n \\r \\h </w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r>${t('3')}<w:r><w:fldChar w:fldCharType="end"/></w:r>`
  const paragraphs = [
    clause(0, t('The Supplier pays the Customer in 30 days.')),
    clause(0, t('The Customer pays in 60 days as clause ') + reference + t(' says.')),
    clause(0, `<w:bookmarkStart w:id="1" w:name="_n"/>${t('Notices are written.')}<w:bookmarkEnd w:id="1"/>`),
  ]
  const table = `<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid><w:tr>${cell('Supplier')}${cell('Ana')}</w:tr></w:tbl><w:p/>`
  return docxBytes(paragraphs.join('') + table, {
    'word/numbering.xml': `<w:numbering ${W}><w:abstractNum w:abstractNumId="0">${level(0, '%1.', 'decimal')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
    'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${R}/numbering" Target="numbering.xml"/></Relationships>`,
  })
}

/**
 * Declared before the table of cases, which is read at once. A test further up can use it as well,
 * because it runs later.
 */
const NEW_CLAUSE = { old: 'The Supplier pays the Customer in 30 days.', add_after: ['Nobody else pays.'] }
const RENAMED = { old: 'Supplier', new: 'Seller', everywhere: true }

// The changes of one call are meant side by side and not one after the other. If the second worked
// on the result of the first, there would be Suppliers alone, and both periods would be 90 days.
// So old words, old numbers and old names are still understood, although an earlier change of the
// call has replaced them.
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
  // In the third case the model wrote clause 3 on both sides, so the reference is no change of its
  // own and moves on to 4. In the last one the numbers 1 and 3 are missing because the removed
  // clauses count until they are accepted.
  expect([told, agreedText(file.editor).trim().split('\n')]).toEqual([expect.not.stringContaining('not done'), lines])
  expect(
    agreedText((await file.reopened()).editor)
      .trim()
      .split('\n'),
  ).toEqual(lines)
})

test('a list of changes that is given again for one of them changes nothing twice', async () => {
  const file = await openFile(await supply())
  // Three changes that would show if they were done twice: words that still contain the old ones,
  // a paragraph and a row.
  const done = [
    { old: 'Notices are written.', new: 'Notices are written by hand.' },
    { old: 'Notices are written', add_after: ['They are short.'] },
    { old: '| Supplier | Ana |', add_after: ['| Customer | Rui |'] },
  ]
  // One change of the first call fails, and the model sends the whole list again with that one
  // mended. The three others are recognised and left alone, and just the last is new.
  const [, again] = await suggestInTurn(file, [
    [...done, { old: 'The Buyer', new: 'A Buyer' }],
    [...done, { old: 'The Customer pays in', new: 'The Customer shall pay in' }],
  ])
  expect(again!.split('\n').map(line => line.slice(3, 18))).toEqual([...done.map(() => 'an earlier call'), 'suggested in cl'])
  // Each addition stands there once.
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
  const given = asItIs(file.editor)
  const leave = followPlaces()
  // Adds a clause and renames the Supplier, so both the numbers and the words differ from what the
  // model has before it.
  await suggestIn(file, [NEW_CLAUSE, RENAMED], given)
  // Everything here is said in the old words and numbers. The second change even removes two
  // clauses between which a new one has come, and that one has to stay.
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
  // The place is told with the number that the clause has by now, 3, and not with the 2 that the
  // model knew. Words that were in neither text are refused as usual.
  expect(told.split('\n').map(line => line.slice(3, 25))).toEqual([
    'suggested in clause 3',
    'suggested: “1 The Supp',
    expect.stringMatching(/^suggested/),
    'not done: the document',
  ])
  expect(agreedText(file.editor).trim().split('\n')).toEqual(['2 Nobody else pays.', '4 Notices are written.', '| Seller | Rui |'])
})

test('in a form with a block for each party the right one is filled in', async () => {
  const block = `<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid><w:tr>${cell('Name')}<w:tc><w:p/></w:tc></w:tr></w:tbl>`
  // Twice the same row, once below "Landlord" and once below "Tenant", where an empty paragraph
  // stands between.
  const form = await docxBytes(`<w:p>${t('Landlord')}</w:p>${block}<w:p>${t('Tenant')}</w:p><w:p/>${block}<w:p/>`)
  // Gives the refusal, or else the name rows joined by a comma, so that one text shows which of
  // the two was filled in.
  const names = async (...changes: object[]): Promise<string> => {
    const file = await openFile(form)
    const told = await suggestIn(file, changes)
    return told.includes('not done')
      ? told
      : agreedText(file.editor)
          .match(/\| Name .*/g)!
          .join()
  }
  // The lines above go into both sides, so they say where the row is and are no change themselves.
  const fill = (name: string, above = '') => ({ old: `${above}| Name |  |`, new: `${above}| Name | ${name} |` })
  expect(await names(fill('Ana'))).toBe('1: not done: 2 rows say this. Give the lines above the right one as well, in "old" and in "new"')
  expect(await names(fill('Ana', 'Tenant\n\n'))).toBe('| Name |  |,| Name | Ana |')
  // Two changes with the same old row, and there are two such rows: the first goes to the first
  // and the second to the second.
  expect(await names(fill('Rui'), fill('Ana'))).toBe('| Name | Rui |,| Name | Ana |')
})

test('what a row skips is no cell, so nothing is written there and lost', async () => {
  // The second row leaves out its last column, so it has one cell where the table has two columns.
  const rows = `<w:tr>${cell('Name')}${cell('Ana')}</w:tr><w:tr><w:trPr><w:gridAfter w:val="1"/></w:trPr>${cell('Total')}</w:tr>`
  const file = await openFile(await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid>${rows}</w:tbl><w:p/>`))
  expect(agreedText(file.editor)).toBe('| Name | Ana |\n| Total |\n')
  // A second value would have no cell to stand in, so the change is refused and tells both counts.
  expect(await suggestIn(file, [{ old: '| Total |', new: '| Total | 900 |' }])).toMatch(/^1: not done: the row has 1 cells, and "new" 2/)
  // The added row takes the shape of the one it follows and has a single cell, too.
  await suggestIn(file, [{ old: '| Total |', new: '| Sum |', add_after: '| End |' }])
  expect(agreedText((await file.reopened()).editor)).toBe('| Name | Ana |\n| Sum |\n| End |\n')
})

test('forms are filled in where a model gives less than they have lines, and tables get new rows', async () => {
  const row = (...cells: string[]): string => `<w:tr>${cells.join('')}</w:tr>`
  // Three empty lines in one cell, told as two slashes with nothing around them.
  const lines = `<w:tc>${'<w:p/>'.repeat(3)}</w:tc>`
  // A line with words between two empty ones, told with a hyphen before it because it belongs to a
  // list.
  const dated = `<w:tc><w:p/>${clause(0, t('In Lisbon'))}<w:p/></w:tc>`
  const rows = row(cell('Address'), lines) + row(cell('Email'), '<w:tc><w:p/></w:tc>') + row(cell('Place'), dated)
  const file = await openFile(await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid>${rows}</w:tbl><w:p/>`))
  // Two lines are given where the cell has three, so the third stays empty and is not removed.
  // "Email" alone is one cell, and a bar in the new words shows that a row was meant, so the
  // refusal gives that row to copy. The last change does it, and adds a row in the same step.
  const told = await suggestIn(file, [
    { old: '| Address |  /  /  |', new: '| Address | Rua Nova 1 / Lisboa |' },
    { old: 'Email', new: 'Email | ana@reis.example' },
    { old: '| Place |  / - In Lisbon /  |', new: '| Place |  / - In Porto / Portugal |' },
    { old: '| Email | |', new: '| Email | ana@reis.example |', add_after: '| Telephone | 912 |' },
  ])
  expect(told.split('\n')[1]).toBe('2: not done: "Email" is one cell of a row. Give the whole row as "old" and as "new": | Email |  |')
  const filled = [
    '| Address | Rua Nova 1 / Lisboa /  |',
    '| Email | ana@reis.example |',
    '| Telephone | 912 |',
    '| Place |  / - In Porto / Portugal |',
    '',
  ]
  expect(agreedText(file.editor).split('\n')).toEqual(filled)
  expect(agreedText((await file.reopened()).editor).split('\n')).toEqual(filled)
})

test('nothing that the user sees is missing: headers, text boxes, and all that was deleted', async () => {
  // Three times the same sentence, long enough to show that a deleted text is told whole.
  const long = 'The tenant may end the lease at any time with three months’ notice. '.repeat(3).trim()
  const box =
    '<w:p><w:r><mc:AlternateContent><mc:Choice Requires="wps"><w:drawing><wp:inline><wp:extent cx="900000" cy="900000"/><a:graphic><a:graphicData><wps:wsp><wps:spPr/>' +
    `<wps:txbx><w:txbxContent><w:p>${t('Between Ana and Rui')}</w:p></w:txbxContent></wps:txbx><wps:bodyPr/></wps:wsp></a:graphicData></a:graphic></wp:inline></w:drawing></mc:Choice></mc:AlternateContent></w:r></w:p>`
  const { editor } = await openFile(
    await docxBytes(
      `<w:p>${t('Lease')}</w:p>${box}<w:p><w:pPr><w:rPr><w:del w:id="1" ${by}/></w:rPr></w:pPr><w:del w:id="2" ${by}><w:r><w:delText>${long}</w:delText></w:r></w:del></w:p><w:p>${t('Signed')}</w:p>` +
        '<w:sectPr><w:headerReference w:type="default" r:id="rId1"/></w:sectPr>',
      {
        'word/header1.xml': `<w:hdr ${W}><w:p>${t('Draft 3')}</w:p></w:hdr>`,
        'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${R}/header" Target="header1.xml"/></Relationships>`,
      },
    ),
  )
  const told = toldText(editor)
  // The deleted paragraph has gone from the text and stands in the list, placed by the paragraph
  // before it. A text box is told in the text with the remark that the assistant cannot change it.
  expect(told).toContain('Headers and footers:\nDraft 3')
  expect(told).toContain('[Text box, which only the user can change: Between Ana and Rui]')
  expect(told).toContain(`- Ana Reis, 2026-03-02, after the paragraph "Lease": deleted "${long}"`)
  // A playbook must not find what is no longer agreed.
  expect(agreedText(editor)).toMatch(/^Lease\n[^\n]+Ana and Rui\]\nSigned\n\nHeaders and footers:\nDraft 3$/)
})

/** "Cláusula 1.ª" comes by itself, and the title stands in a paragraph of its own below it. */
const contract = (): Promise<Uint8Array> => {
  const levels = level(0, 'Cláusula %1.ª', 'decimal') + level(1, '%2.', 'decimal')
  // The heading has no words at all, just its number. The title below it is a centred paragraph,
  // and the texts count at the next level.
  const titled = (title: string, ...texts: string[]): string =>
    clause(0, '') + `<w:p><w:pPr><w:jc w:val="center"/></w:pPr>${t(title)}</w:p>` + texts.map(text => clause(1, t(text))).join('')
  return docxBytes(
    titled('(Renda)', 'São 900 €.', 'Paga-se ao dia 1.') + titled('(Sigilo)', 'Nada se conta.') + titled('(Foro)', 'É o de Lisboa.'),
    {
      'word/numbering.xml': `<w:numbering ${W}><w:abstractNum w:abstractNumId="0">${levels}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
      'word/_rels/document.xml.rels': `<Relationships><Relationship Id="rId1" Type="${R}/numbering" Target="numbering.xml"/></Relationships>`,
    },
  )
}

/**
 * What the three cases below have to end in. The numbers of the two texts come from the numbering,
 * whether or not the model gave them.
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
  // The new clause is put behind the last text of the first one, so the old second and third move
  // on.
  const told = await suggestIn(file, [{ old: 'Paga-se ao dia 1.', add_after: added }])
  expect(told).toContain('the added paragraphs are Cláusula 2.ª')
  // A heading without words has a blank behind its number, which is cut off for the comparison.
  const lines = agreedText(file.editor)
    .split('\n')
    .map(line => line.trim())
  expect(lines.slice(3, 10)).toEqual(['Cláusula 1.ª 2 Paga-se ao dia 1.', ...CAUTION, 'Cláusula 3.ª', '(Sigilo)'])
  // The new title is a paragraph without a number, and just its look shows that it was taken for a
  // title and not for a text.
  const look = (words: string): unknown => file.state.doc.children.find(({ textContent }) => textContent === words)!.attrs.format
  expect(look('(Caução)')).toEqual(look('(Renda)'))
})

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
  // Line by line or in one piece, the heading has to be found though there are no words in it to
  // search for.
  expect(await suggestIn(file, changes)).not.toContain('not done')
  const lines = agreedText(file.editor)
    .split('\n')
    .map(line => line.trim())
  // It counts until the user accepts that.
  expect(lines.slice(3)).toEqual(['Cláusula 1.ª 2 Paga-se ao dia 1.', 'Cláusula 3.ª', '(Foro)', 'Cláusula 3.ª 1 É o de Lisboa.'])
})

test('a heading that is nothing but a number gets words, and keeps its number whatever a model says', async () => {
  const file = await openFile(await contract())
  // Words behind the number are taken and the number is not touched. Another number alone is
  // nothing that could be written, since the numbering makes it, and the same goes for an equal
  // one. Both get the answer that there is nothing to do.
  const told = await suggestIn(file, [
    { old: 'Cláusula 3.ª', new: 'Cláusula 3.ª Tribunal' },
    { old: 'Cláusula 2.ª\n(Sigilo)', new: 'Cláusula 2.ª\n(Segredo)' },
    { old: 'Cláusula 1.ª', new: 'Cláusula 4.ª' },
    { old: 'Cláusula 2.ª', new: 'Cláusula 2.ª' },
  ])
  expect(told.split('\n').map(line => line.slice(3, 12))).toEqual(['suggested', 'suggested', 'nothing t', 'nothing t'])
  const lines = agreedText(file.editor)
    .split('\n')
    .map(line => line.trim())
  // The texts have a figure and a blank in their number, as in "1.ª 1 São", and are filtered out
  // by it. Headings and titles are left.
  expect(lines.filter(line => !/\d /.test(line))).toEqual([
    'Cláusula 1.ª',
    '(Renda)',
    'Cláusula 2.ª',
    '(Segredo)',
    'Cláusula 3.ª Tribunal',
    '(Foro)',
  ])
})

test.each([
  ['the whole line', { old: 'Name: Write here.', new: 'Name: Ana Reis' }],
  ['what stands before the field', { old: 'Name:', new: 'Name: Ana Reis' }],
])('the field of a form gets its answer by %s, and no pale one', async (_, change) => {
  const field = (properties: string, run: string): string =>
    `<w:sdt><w:sdtPr>${properties}</w:sdtPr><w:sdtContent>${run}</w:sdtContent></w:sdt>`
  // The field still shows its prompt in grey. That is marked as such in its properties, so an
  // answer has to replace the prompt and not stand beside it.
  const name = field('<w:showingPlcHdr/><w:text/>', '<w:r><w:rPr><w:color w:val="808080"/></w:rPr><w:t>Write here.</w:t></w:r>')
  const box = field('<w14:checkbox><w14:checked w14:val="0"/></w14:checkbox>', t('☐'))
  const file = await openFile(await docxBytes(`<w:p>${t('Name: ')}${name}</w:p><w:p>${t('Paid: ')}${box}</w:p>`))
  await suggestIn(file, [change, { old: 'Paid: ☐', new: 'Paid: ☒' }])
  const { xml, editor } = await file.reopened()
  expect(agreedText(editor)).toBe('Name: Ana Reis\nPaid: ☒')
  // The prompt is deleted and the name inserted inside the field. Its run has no properties before
  // the text, so the grey was not taken over.
  expect(xml).toMatch(/<w:sdtContent><w:del [^]*Write here[^]*<w:ins [^>]*><w:r><w:t[^>]*>Ana Reis<\/w:t><\/w:r><\/w:ins><\/w:sdtContent>/)
  // A box has its state stored besides its sign, and both have to change together.
  expect(xml).toContain('<w14:checked w14:val="1"/>')
})

test('rows that are given again with others behind them get these', async () => {
  const rows = ['| 2026 | 2 % |', '| 2027 | 3 % |', '| 2028 | 4 % |']
  // One row is named and three are given. The first pass leaves that row as it is, and the second
  // changes it, too; in both the other two rows are added behind it.
  for (const first of [rows[0]!, '| 2026 | 1 % |']) {
    const file = await openFile(await lease())
    const change = { old: rows[0], new: [first, ...rows.slice(1)].join('\n') }
    expect(await suggestIn(file, [change])).not.toContain('not done')
    expect(agreedText(file.editor).split('\n')).toEqual(expect.arrayContaining(['| Year | Rise |', first, ...rows.slice(1)]))
  }
})

test('a clause that is written with the next numbers, as clauses were told, becomes that clause', async () => {
  // Numbers that go on from 1.1(a) are taken as such and set the level: 2 and 2.1, or 1.2. "30"
  // does not go on from anything, so it belongs to the words, and the line becomes the next point.
  // Where nothing else is expected, the lines must come out as they were given.
  for (const [added, expected] of [
    [['2 Deposit', '2.1 Two rents are due.', '2.2 They are paid back.'], undefined],
    [['1.2 It rises.', '2 Deposit'], undefined],
    [['30 Days are enough'], ['1.1(b) 30 Days are enough']],
  ] as const) {
    const file = await openFile(await lease())
    await suggestIn(file, [{ old: '1.1(a) due on the first', new: ['1.1(a) due on the first', ...added].join('\n') }])
    expect(
      agreedText(file.editor)
        .split('\n')
        .slice(3, 3 + added.length),
    ).toEqual(expected ?? added)
  }
  const file = await openFile(await lease())
  const old = ['1 Rent', '1.1 The rent is 950 euros[^1]', '1.1(a) due on the first']
  // The third line is no longer a point but a clause, so the change moves it up a level.
  await suggestIn(file, [{ old: old.join('\n'), new: [old[0], old[1], '1.2 It rises each year.'].join('\n') }])
  // Accepted first, so that the removed point no longer counts among the lines.
  file.run(settleChanges(true, true))
  expect(agreedText(file.editor).split('\n').slice(0, 3)).toEqual([old[0], old[1], '1.2 It rises each year.'])
})

test('two clauses change places, each with its lines as they were', async () => {
  const heading = (text: string): string =>
    `<w:p><w:pPr><w:jc w:val="center"/></w:pPr><w:r><w:rPr><w:b/></w:rPr><w:t>${text}</w:t></w:r></w:p>`
  // The two clauses have two lines and one, so each change gives a different number of lines than
  // it names.
  const [works, deposit] = [['1. Não há obras.', '2. As que haja ficam.'], ['A caução é de 1.900 €.']]
  const old = ['Cláusula 4.ª', '(Obras)', ...works, 'Cláusula 5.ª', '(Caução)', ...deposit]
  const file = await openFile(
    await docxBytes(
      old.map(text => (/^[C(]/.test(text) ? heading(text) : `<w:p>${t(text)}</w:p>`)).join('') + `<w:p>${t('Coimbra')}</w:p>`,
    ),
  )
  const now = ['Cláusula 4.ª', '(Caução)', ...deposit, 'Cláusula 5.ª', '(Obras)', ...works]
  // The numbers keep their places, and titles and texts are exchanged. The first change makes
  // three lines of four and the second four of three, and neither may take a line that belongs to
  // the other.
  const told = await suggestIn(file, [
    { old: old.slice(0, 4).join('\n'), new: now.slice(0, 3).join('\n') },
    { old: old.slice(4).join('\n'), new: now.slice(3).join('\n') },
  ])
  expect(told).not.toContain('not done')
  expect(agreedText(file.editor).split('\n')).toEqual([...now, 'Coimbra'])
})
