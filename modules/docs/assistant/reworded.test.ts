// @vitest-environment happy-dom
import { TextSelection } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { relationshipsXml } from '../../../main/office-graphics/package'
import { cell, lease, suggestIn, tabbed, textRun } from '../../../test/fakes/assisted-document'
import { openFile } from '../../../test/fakes/docs-file'
import { NAMESPACES, docxBytes } from '../../../test/fakes/docx'
import { formFieldOf } from '../editing/input/form-fields'
import { isDeleted } from '../model/live-text'
import { toldPlace } from './told-place'
import { agreedText, toldText } from './told-text'

// Builds small documents from raw XML, has suggestIn make a model's changes in them and compares
// what is left. agreedText gives the wording as if the tracked changes were accepted; toldText
// gives what a model is told, with notes and comments. Where a result has to survive saving, the
// file is written and opened again through `reopened` before it is compared. Much of what is
// expected here follows from `reword`: the blanks that go with removed words, the fields that stay
// whole and the answers that go into forms.
test('the model makes no note by writing its mark, and hears when one goes with the words', async () => {
  const file = await openFile(await lease())
  // The first and the fourth change quote the same words. The fourth can still find them because a
  // refused change leaves the text as it was.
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
  // The new note is told as 2 although the third change takes note 1 away in the same call.
  const lines = toldText((await file.reopened()).editor).split('\n')
  expect(lines).toEqual(expect.arrayContaining(['1.1(a) due on the first[^2]', '[^2]: Or the next working day']))
})

test('a paragraph goes with the number that was typed before its words', async () => {
  // "B." and "4." are mere numbers, so without the words behind them nothing is left and the
  // paragraph goes. "Clause 5" has a word of its own and stays.
  const lines = ['A.    The owner pays.', 'B.    The tenant repairs.', '4. Notices are sent by post.', 'Clause 5 Rent']
  const file = await openFile(await docxBytes(lines.map(line => `<w:p>${textRun(line)}</w:p>`).join('')))
  const told = await suggestIn(file, [
    { old: 'The tenant repairs.', new: '' },
    { old: 'Notices are sent by post.', new: '' },
    { old: 'Rent', new: '' },
  ])
  // Only the answer for a whole paragraph ends with "is deleted"; the third change takes one word
  // out of its line.
  expect(told.split('\n').map(line => line.endsWith('is deleted'))).toEqual([true, true, false])
  expect(
    agreedText(file.editor)
      .split('\n')
      .map(line => line.trim()),
  ).toEqual([lines[0], 'Clause 5'])
})

test('changed words keep their look and what was said of them', async () => {
  // The comment hangs on exactly "The rent", the words that are changed, so it would lose its
  // place if the new word did not take it over.
  const commented = `<w:commentRangeStart w:id="4"/><w:r><w:rPr><w:b/></w:rPr><w:t>The rent</w:t></w:r><w:commentRangeEnd w:id="4"/><w:r><w:commentReference w:id="4"/></w:r>`
  const file = await openFile(
    await docxBytes(`<w:p>${commented}${textRun(' is due')}</w:p>`, {
      'word/comments.xml': `<w:comments ${NAMESPACES}><w:comment w:id="4" w:author="Rui"><w:p>${textRun('Too high?')}</w:p></w:comment></w:comments>`,
      'word/_rels/document.xml.rels': relationshipsXml([{ kind: 'comments', target: 'comments.xml' }]),
    }),
  )
  await suggestIn(file, [{ old: 'The rent', new: 'The price' }])
  const saved = await file.reopened()
  expect(toldText(saved.editor).split('\n').at(-1)).toBe('- the paragraph "The price is due", on "The price": Rui: Too high?')
  // Selects the whole content of the first paragraph: position 0 is before it, 1 is its first
  // place inside and nodeSize - 1 its last. The deleted "rent" is still within this range, yet
  // toldPlace must leave it out.
  saved.run(
    (state, dispatch) => (dispatch?.(state.tr.setSelection(TextSelection.create(state.doc, 1, state.doc.child(0).nodeSize - 1))), true),
  )
  expect(toldPlace(saved.editor)).toBe('Selected, from the paragraph "The price is due":\nThe price is due')
})

test('a field with a list takes only what that offers', async () => {
  // Shown text and stored value differ ("Single" and "S"), so the messages can be seen to name the
  // shown one.
  const items = ['Single', 'Married'].map(item => `<w:listItem w:displayText="${item}" w:value="${item[0]}"/>`).join('')
  const field = `<w:sdt><w:sdtPr><w:dropDownList>${items}</w:dropDownList></w:sdtPr><w:sdtContent>${textRun('Choose')}</w:sdtContent></w:sdt>`
  const file = await openFile(await docxBytes(`<w:p>${textRun('Status: ')}${field}${textRun(' since')}</w:p>`))
  // The change quotes the whole line, but the refusal names "Wed" alone: reword compares what the
  // fields hold before and after the change, not the line.
  expect(await suggestIn(file, [{ old: 'Status: Choose since', new: 'Status: Wed since' }])).toBe(
    '1: not done: "Wed" is none of what this field offers: "Single", "Married"',
  )
  // The same line is found again, as the refused call has changed nothing. Words behind the field
  // are free of its list.
  await suggestIn(file, [
    { old: 'Status: Choose since', new: 'Status: Married since' },
    { old: 'since', new: 'since 2020' },
  ])
  expect(agreedText(file.editor)).toBe('Status: Married since 2020')
})

test('a reference stays whole when another one is written beside it', async () => {
  const field = ['begin', 'separate', 'end'].map(type => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`)
  // A field in Word is a row of runs: begin, instruction, separate, the result last shown, end.
  // Only "3.º" is text for the reader.
  const reference = `${field[0]}<w:r><w:instrText> REF _n \\h </w:instrText></w:r>${field[1]}${textRun('3.º')}${field[2]}`
  const file = await openFile(await docxBytes(`<w:p>${textRun('Como se diz no artigo ')}${reference}${textRun(', há mora.')}</w:p>`))
  const [one, both] = ['Como se diz no artigo 3.º, há mora.', 'Como se diz nos artigos 3.º e 4.º, há mora.']
  // There and back: first " e 4.º" is added behind the reference, then it is taken away again.
  for (const [old, now] of [
    [one, both],
    [both, one],
  ] as const) {
    // A comparison of words may see ".º e 4" as new, put in after the "3" and so inside the
    // reference. besidePieces moves it on by two characters, which makes it " e 4.º" behind the
    // whole "3.º". Without that, reword would refuse the change.
    expect(await suggestIn(file, [{ old, new: now }])).toMatch(/^1: suggested/)
    expect(agreedText(file.editor)).toBe(now)
  }
})

test('a reference at the end of its paragraph gets other words', async () => {
  const field = ['begin', 'separate', 'end'].map(type => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`)
  // Only "annex" differs from the new words, and it is a part of the field's result. No text
  // stands behind the field that could take the new word.
  const reference = `${field[0]}<w:r><w:instrText> REF _n \\h </w:instrText></w:r>${field[1]}${textRun('the annex')}${field[2]}`
  const file = await openFile(await docxBytes(`<w:p>${textRun('See ')}${reference}</w:p>`))
  expect(await suggestIn(file, [{ old: 'See the annex', new: 'See the plan' }])).toMatch(/^1: suggested/)
  expect(agreedText(file.editor)).toBe('See the plan')
})

test('a field of a template is filled in, whatever words its name has in common with them', async () => {
  const parts = ['begin', 'separate', 'end'].map(type => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`)
  // The name of the field shares "de" with the date that replaces it. If that word were kept as
  // common to both, the change would fall into pieces inside the field, and reword refuses to
  // change a part of one.
  const field = `${parts[0]}<w:r><w:instrText> MERGEFIELD Born </w:instrText></w:r>${parts[1]}${textRun('«Dia de anos»')}${parts[2]}`
  const file = await openFile(await docxBytes(`<w:p>${textRun('Nasceu em ')}${field}${textRun('.')}</w:p>`))
  await suggestIn(file, [{ old: 'Nasceu em «Dia de anos».', new: 'Nasceu em 5 de agosto de 1979.' }])
  for (const { editor } of [file, await file.reopened()]) expect(agreedText(editor)).toBe('Nasceu em 5 de agosto de 1979.')
})

test('what is put back as it was leaves no change to decide on, and what others have changed stays theirs', async () => {
  // Rui has replaced "May" by "June", and both words are still in the document, each with his
  // mark.
  const others = `<w:del w:id="1" w:author="Rui"><w:r><w:delText>May</w:delText></w:r></w:del><w:ins w:id="2" w:author="Rui">${textRun('June')}</w:ins>`
  const file = await openFile(
    await docxBytes(`<w:p>${textRun('The rent is ')}<w:r><w:rPr><w:b/></w:rPr><w:t>900</w:t></w:r>${textRun(' € from ')}${others}</w:p>`),
  )
  const before = file.state.doc
  // Each change quotes what the other one leaves, so the second undoes the first. The bold "900"
  // lies in the middle, where a lost look would show.
  const [higher, back] = [
    { old: 'rent is 900 €', new: 'rent is 950 € a month' },
    { old: 'rent is 950 € a month', new: 'rent is 900 €' },
  ]
  await suggestIn(file, [higher])
  expect(file.state.doc.eq(before)).toBe(false)
  await suggestIn(file, [back])
  // Compares the whole document with its marks, not just the words: a deletion and an insertion of
  // the same "900" would read alike but leave something to decide on.
  expect(file.state.doc.toJSON()).toEqual(before.toJSON())
  await suggestIn(file, [{ old: 'June', new: 'May' }])
  // One entry for each mark that carries a change, so a text with two of them is listed twice.
  const changes = file.state.doc.firstChild!.children.flatMap(({ text, marks }) =>
    marks.flatMap(({ type, attrs }) => (attrs.change ? `${text} ${type.name} by ${attrs.change.author}` : [])),
  )
  // "June" keeps Rui's insertion and gets a deletion by the assistant on top. The new "May" is an
  // insertion of its own; Rui's deleted one is not brought back.
  expect(changes).toEqual(['May deleted by Rui', 'June inserted by Rui', 'June deleted by Assistant', 'May inserted by Assistant'])
})

// The rows follow withGap. In the first, the words end before a full stop, so the blank and the
// comma before them go too: "Due in May." In the second a comma follows, and one of the two commas
// goes. "monthly" takes the blank behind it, "net" has none beside it. A line of an address takes
// its line break along. With `everywhere`, words don't reach back for a blank, since the same
// words in front may have taken it already; hence "all ." keeps its blank.
test.each([
  ['Due in May, under clause 4.', 'under clause 4', 'Due in May.'],
  ['Due in May, under clause 4, by transfer.', 'under clause 4', 'Due in May, by transfer.'],
  ['The monthly rent is due.', 'monthly', 'The rent is due.'],
  ['The rent (net) is due.', 'net', 'The rent () is due.'],
  ['Only then it is due.', 'Only then', 'it is due.'],
  ['It is due today', 'today', 'It is due'],
  ['Ana Reis\nRua Nova, 3\n4050 Porto', 'Rua Nova, 3', 'Ana Reis\n4050 Porto'],
  ['Ana Reis\nRua Nova, 3\n4050 Porto', 'Ana Reis', 'Rua Nova, 3\n4050 Porto'],
  ['Ana Reis\nRua Nova, 3\n4050 Porto', '4050 Porto', 'Ana Reis\nRua Nova, 3'],
  ['Old rent, old old fees, all old.', 'old', 'Old rent, fees, all .', true],
])('of "%s" without "%s" stays "%s"', async (text, old, left, everywhere = false) => {
  // The lines are breaks within one paragraph, so removing a line cannot be done by deleting a
  // paragraph.
  const lines = text.split('\n').map(textRun).join('<w:r><w:br/></w:r>')
  const file = await openFile(await docxBytes(`<w:p>${lines}</w:p>`))
  await suggestIn(file, { old, new: '', everywhere })
  expect(agreedText(file.editor)).toBe(left)
})

test.each([
  ['the whole line', { old: 'Name: Write here.', new: 'Name: Ana Reis' }],
  ['what stands before the field', { old: 'Name:', new: 'Name: Ana Reis' }],
])('the field of a form gets its answer by %s, and no pale one', async (_, change) => {
  // The two ways end alike: the whole line replaces the words in the field, while "Name:" only
  // adds words in front of it, and reword finds the field behind that place.
  const field = (properties: string, run: string): string =>
    `<w:sdt><w:sdtPr>${properties}</w:sdtPr><w:sdtContent>${run}</w:sdtContent></w:sdt>`
  // `showingPlcHdr` marks the text as a mere prompt, here in grey.
  const name = field('<w:showingPlcHdr/><w:text/>', '<w:r><w:rPr><w:color w:val="808080"/></w:rPr><w:t>Write here.</w:t></w:r>')
  const box = field('<w14:checkbox><w14:checked w14:val="0"/></w14:checkbox>', textRun('☐'))
  const file = await openFile(await docxBytes(`<w:p>${textRun('Name: ')}${name}</w:p><w:p>${textRun('Paid: ')}${box}</w:p>`))
  await suggestIn(file, [change, { old: 'Paid: ☐', new: 'Paid: ☒' }])
  const { xml, editor } = await file.reopened()
  expect(agreedText(editor)).toBe('Name: Ana Reis\nPaid: ☒')
  // Deletion and insertion both stand inside the field's content, not beside it. The new run has
  // its text right after `<w:r>`, without properties, so the grey of the prompt has not passed to
  // the answer.
  expect(xml).toMatch(/<w:sdtContent><w:del [^]*Write here[^]*<w:ins [^>]*><w:r><w:t[^>]*>Ana Reis<\/w:t><\/w:r><\/w:ins><\/w:sdtContent>/)
  // The box has a state besides its character; both must change, or the form would still count as
  // unticked.
  expect(xml).toContain('<w14:checked w14:val="1"/>')
})

test('a tab behind a number stays where a model translates the words behind it', async () => {
  const file = await openFile(await docxBytes(tabbed('(1)\tAna Reis, a tenant')))
  // The quote has a tab, the new words only a blank, and more than that differs: reword takes the
  // tab as lost in translation and keeps it.
  await suggestIn(file, [{ old: '(1)\tAna Reis, a tenant', new: '(1) Ana Reis, arrendatária' }])
  expect(agreedText(file.editor)).toBe('(1)\tAna Reis, arrendatária')
  // Here the blank in place of the tab is the only difference, so it must be what is wanted.
  await suggestIn(file, [{ old: '(1)\tAna', new: '(1) Ana' }])
  expect(agreedText(file.editor)).toBe('(1) Ana Reis, arrendatária')
})

test('the fields of older forms get their answers, in a cell of their own and behind their question', async () => {
  const mark = (type: string, data = ''): string => `<w:r><w:fldChar w:fldCharType="${type}">${data}</w:fldChar></w:r>`
  // Without a result there is no `separate` part either: `&&` covers the whole sum behind it, so
  // an empty string drops both.
  const field = (data: string, kind: string, result = ''): string =>
    mark('begin', `<w:ffData>${data}</w:ffData>`) +
    `<w:r><w:instrText> FORM${kind} </w:instrText></w:r>${result && mark('separate') + textRun(result)}${mark('end')}`
  // Two en spaces are the empty answer. They count as blank when trimmed, which lets fillField
  // take the field as still open.
  const text = field('<w:textInput/>', 'TEXT', '\u2002\u2002')
  const row = `<w:tr>${cell('Name')}<w:tc><w:p><w:r><w:tab/></w:r>${text}</w:p></w:tc></w:tr>`
  const lines = [`${textRun('Place: ')}${text}`, `${field('<w:checkBox/>', 'CHECKBOX')}${textRun(' Paid')}`]
  const body = `<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid>${row}</w:tbl>${lines.map(line => `<w:p>${line}</w:p>`).join('')}`
  const file = await openFile(await docxBytes(body))
  // The row is told with an empty second cell: neither the tab before the field nor its blanks
  // appear. The answer has to pass over that tab to get into the field.
  const told = await suggestIn(file, [
    { old: '| Name |  |', new: '| Name | Ana Reis |' },
    { old: 'Place:', new: 'Place: Porto' },
    { old: '☐ Paid', new: '☒ Paid' },
  ])
  expect(told).not.toContain('not done')
  const { state, editor } = await file.reopened()
  expect(agreedText(editor).split('\n')).toEqual(['| Name | Ana Reis |', 'Place: Porto', '☒ Paid'])
  // Collects the texts of the live form fields. agreedText alone could not tell an answer in its
  // field from the same words written beside it.
  const answers: string[] = []
  state.doc.descendants(node => {
    if (!isDeleted(node)) answers.push(formFieldOf(node)?.text ?? '')
  })
  expect(answers.filter(Boolean)).toEqual(['Ana Reis', 'Porto', '☒'])
})
