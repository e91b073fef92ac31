// Cross-references and bookmarks, through the file and back.

import { joinTextblockBackward } from 'prosemirror-commands'
import { TextSelection, type Command, type EditorState } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { docxBytes } from '../../../../test/fakes/docx'
import { after } from '../../../../test/fakes/docs-document'
import { LOST_REFERENCE, openFile, type OpenedFile } from '../../../../test/fakes/docs-file'
import { newParagraph } from '../input/keys'
import { insertNote } from '../notes'
import { bookmarkPlaces } from '../../model/bookmarks'
import { addBookmark, bookmarkName } from './bookmarks'
import { crossReferences } from './reference-text'
import { settleChanges } from '../tracking/settle-changes'
import { recorded } from '../tracking/tracked-changes'
import { findTargets, insertReference, referenceTargets, type Target } from './targets'

/**
 * Declared on the root of both hand-written parts, numbering and footnotes, as their elements
 * carry the w: prefix.
 */
const W = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
/**
 * Levels are counted from 0, but the placeholders in the text from 1: the level with ilvl 1 prints
 * its own count as %2.
 */
const level = (ilvl: number, text: string, format: string): string =>
  `<w:lvl w:ilvl="${ilvl}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`
/**
 * The third level prints nothing but its letter. A full number such as 2.1(a) stands nowhere in
 * the file and has to be put together from the levels above. The clauses below name numId 1, which
 * leads to abstractNumId 0.
 */
const NUMBERING =
  `<w:numbering ${W}><w:abstractNum w:abstractNumId="0">${level(0, '%1.', 'decimal')}${level(1, '%1.%2', 'decimal')}` +
  `${level(2, '(%3)', 'lowerLetter')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`
/**
 * A docx finds its parts through relationships, so the numbering has to be linked from the
 * document as well as be there.
 */
const RELATIONSHIP =
  '<Relationships><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/numbering" Target="numbering.xml"/></Relationships>'

const clause = (ilvl: number, text: string): string =>
  `<w:p><w:pPr><w:numPr><w:ilvl w:val="${ilvl}"/><w:numId w:val="1"/></w:numPr></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
/**
 * The clauses count 1, 2, 2.1 and 2.1(a). The last paragraph is in no list, so a reference in it
 * stands outside all clauses and gets the whole number. The gap before its full stop is where the
 * references go.
 */
const contract = (): Promise<Uint8Array> =>
  docxBytes(
    `${clause(0, 'Supply and liability')}${clause(0, 'Liability')}${clause(1, 'Nothing limits it')}${clause(2, 'for fraud')}` +
      '<w:p><w:r><w:t>See clause .</w:t></w:r></w:p>',
    { 'word/numbering.xml': NUMBERING, 'word/_rels/document.xml.rels': RELATIONSHIP },
  )

/**
 * Without xml:space, blanks at either end of the text may be dropped, and tests look for words
 * such as "The " with their blank.
 */
const words = (text: string): string => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`

/** With the cursor behind the first of these words. */
const behind =
  (words: string): Command =>
  (state, dispatch) => {
    // 0 stands for "not found yet", which no hit can be, as text begins inside a paragraph, at 1
    // or later. Case counts, and the words have to be in one text node. In the contract,
    // "Liability" passes over "Supply and liability" (22 with its two ends), so its text node is
    // at 23 and the cursor comes to 23 + 0 + 9 = 32.
    let place = 0
    state.doc.descendants((node, at) => {
      const index = node.isText ? node.text!.indexOf(words) : -1
      if (index >= 0 && place === 0) place = at + index + words.length
    })
    dispatch?.(state.tr.setSelection(TextSelection.create(state.doc, place)))
    return place > 0
  }
/**
 * The text stored in the field, not one worked out here, so that a test sees what the plugins have
 * written.
 */
const references = ({ doc }: EditorState): string[] => crossReferences(doc).map(({ fields }) => fields.text)
/**
 * The best hit alone. The tests search by number as well as by words, and a search without a hit
 * fails as soon as the test reads from the result.
 */
const target = (file: OpenedFile, text: string): Target => findTargets(referenceTargets(file.editor), text)[0]!

test('a reference names its clause, follows it at once, and does both after the document was saved', async () => {
  const file = await openFile(await contract())
  expect(target(file, '2.1(a)').words).toBe('for fraud')
  // Clause 1, "Supply and liability", has these letters too and comes first in the document. The
  // clause that begins with them is still preferred.
  expect(target(file, 'liab').number).toBe('2')
  file.run(behind('See clause '), insertReference(target(file, 'fraud')))
  expect(references(file.state)).toEqual(['2.1(a)'])

  // A copy of the first clause at the very front moves the numbers behind it up by one, so 2.1(a)
  // becomes 3.1(a).
  const insertBefore: Command = ({ doc, tr }, dispatch) => (dispatch?.(tr.insert(0, doc.child(0))), true)
  file.run(insertBefore)
  expect(references(file.state)).toEqual(['3.1(a)'])

  const reopened = await file.reopened()
  expect(reopened.xml).toMatch(/ REF _Ref\d+ \\r \\h /)
  expect(references(reopened.state)).toEqual(['3.1(a)'])
  // The saved text alone would pass the check above. A second insertion shows that the field and
  // its bookmark were read as a living reference, too.
  reopened.run(insertBefore)
  expect(references(reopened.state)).toEqual(['4.1(a)'])
})

test('a paragraph of a schedule is named by its own number, which would run into that of the schedule', async () => {
  const levels = level(0, 'Schedule %1', 'decimal') + level(1, '%2.', 'decimal')
  // The greedy pattern reaches from the first level to the last closing tag, so all three levels
  // give way to these two. That works because NUMBERING has no line breaks, which the dot would
  // not match.
  const numbering = NUMBERING.replace(/<w:lvl .*<\/w:lvl>/, levels)
  const parts = { 'word/numbering.xml': numbering, 'word/_rels/document.xml.rels': RELATIONSHIP }
  const schedule = clause(0, 'Warranties') + clause(1, 'Title') + clause(1, 'Accounts')
  const file = await openFile(await docxBytes(`${schedule}<w:p><w:r><w:t>See paragraph .</w:t></w:r></w:p>`, parts))
  expect(target(file, 'accounts').number).toBe('Schedule 1 2')
  // The reference stands outside the schedule. There referenceText gives the bare "2" for the
  // switch \n, while \r would give the whole "Schedule 1 2". "Accounts" is 2 because "Title" is 1.
  file.run(behind('See paragraph '), insertReference(target(file, 'accounts')), insertReference(target(file, 'warranties')))
  expect(references(file.state)).toEqual(['2', 'Schedule 1'])
  expect(references((await file.reopened()).state)).toEqual(['2', 'Schedule 1'])
})

test('a clause that is deleted, also if that is not accepted yet, cannot be named', async () => {
  const file = await openFile(await contract())
  file.run((state, dispatch) => {
    const first = state.tr.delete(0, state.doc.firstChild!.nodeSize)
    // Recorded as a tracked change, the deleted clause stays in the document and goes on counting:
    // the others are still 2, 2.1 and 2.1(a), not 1, 1.1 and 1.1(a). It is just not offered as a
    // target.
    dispatch?.(recorded(first, state, { author: 'Ana' }))
    return true
  })
  expect(referenceTargets(file.editor).map(({ number }) => number)).toEqual(['2', '2.1', '2.1(a)'])
})

test('a note is found by its words', async () => {
  const file = await openFile(await contract())
  const type: Command = ({ tr }, dispatch) => (dispatch?.(tr.insertText('Annex 2 applies')), true)
  // No cursor is set between the last two commands: the text has to land in the new note, where
  // inserting it leaves the cursor.
  file.run(behind('Nothing'), insertNote('footnote', file.editor.shown), type)
  expect(target(file, 'annex')).toMatchObject({ kind: 'footnote', number: '1', words: 'Annex 2 applies' })
})

test('a reference to the mark of a note, as some programs write it, follows the number', async () => {
  // The bookmark encloses a note mark and no words. With none of the switches \r, \n and \w,
  // referenceText looks for words first, finds none, and then takes the number of the note.
  const mark = '<w:bookmarkStart w:id="1" w:name="_RefF1"/><w:r><w:footnoteReference w:id="2"/></w:r><w:bookmarkEnd w:id="1"/>'
  const sign = (type: string): string => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const field = `${sign('begin')}<w:r><w:instrText> REF _RefF1 \\h </w:instrText></w:r>${sign('separate')}${words('1')}${sign('end')}`
  const note = '<w:footnote w:id="2"><w:p><w:r><w:t>Varela</w:t></w:r></w:p></w:footnote>'
  const body = `<w:p>${words('Opinion')}</w:p><w:p>${words('As held')}${mark}${words(', see note ')}${field}</w:p>`
  const file = await openFile(await docxBytes(body, { 'word/footnotes.xml': `<w:footnotes ${W}>${note}</w:footnotes>` }))
  // The id 2 in the file is not the number of the note, which is 1 as the first in the text. A new
  // note in the paragraph before makes it 2.
  file.run(behind('Opinion'), insertNote('footnote', file.editor.shown))
  expect(references(file.state)).toEqual(['2'])
})

test('a reference goes on naming its clause when a line is begun above that, or when the clause joins another', async () => {
  const start: Command = ({ doc, selection, tr }, dispatch) => {
    dispatch?.(tr.setSelection(TextSelection.create(doc, selection.$from.start())))
    return true
  }
  const type =
    (text: string): Command =>
    ({ tr }, dispatch) => (dispatch?.(tr.insertText(text)), true)
  // Parts the line, joins it again and parts it once more, so the bookmark has to go there, back
  // and there again. selectBefore is declared further down, which is fine, as the tests run after
  // the whole module was read.
  const begunAbove = [start, newParagraph, joinTextblockBackward, newParagraph, selectBefore, type('Orders')]
  // "Liability" is clause 2 at first. A line begun above it takes the 2 and makes it 3; one begun
  // behind it changes nothing; joined with the clause before, its words belong to clause 1.
  for (const [edits, expected] of [
    [[start, newParagraph, selectBefore, type('Orders')], '3'],
    [begunAbove, '3'],
    [[newParagraph, type('Orders')], '2'],
    [[start, joinTextblockBackward], '1'],
  ] as const) {
    const file = await openFile(await contract())
    file.run(behind('See clause '), insertReference(target(file, '2')), behind('Liability'), ...edits)
    expect(references(file.state)).toEqual([expected])
    const reopened = await file.reopened()
    // Parting a paragraph must neither copy the bookmark to both halves nor lose it.
    expect(reopened.xml.match(/<w:bookmarkStart/g)).toHaveLength(1)
    reopened.run(({ doc, tr }, dispatch) => (dispatch?.(tr.insert(0, doc.child(0))), true))
    expect(references(reopened.state)).toEqual([String(Number(expected) + 1)])
  }
})

test('a bookmark encloses the same words when its paragraph joins another, and when that is parted again', async () => {
  const [start, end] = ['<w:bookmarkStart w:id="1" w:name="price"/>', '<w:bookmarkEnd w:id="1"/>']
  // Hides the outer helper on purpose of comparison: xml:space is stripped from the saved file
  // below, so the expected runs must not have it.
  const words = (text: string): string => `<w:r><w:t>${text}</w:t></w:r>`
  const atSecond: Command = ({ doc, tr }, dispatch) => {
    dispatch?.(tr.setSelection(TextSelection.create(doc, doc.child(0).nodeSize + 1)))
    return true
  }
  const field = '<w:p><w:fldSimple w:instr="REF price"><w:r><w:t>900 euros</w:t></w:r></w:fldSimple></w:p>'
  // The end of the bookmark may also stand between two paragraphs, behind the one whose words it
  // encloses. Both forms have to come out alike.
  for (const second of [`<w:p>${start}${words('900 euros')}${end}</w:p>`, `<w:p>${start}${words('900 euros')}</w:p>${end}`]) {
    const file = await openFile(await docxBytes(`<w:p>${words('Price')}</w:p>${second}${field}`))
    file.run(atSecond, joinTextblockBackward)
    const joined = await file.reopened()
    const plain = joined.xml.replaceAll(/ xml:space="preserve"| w:id="\d+"/g, '')
    // Once joined, the bookmark must begin behind the five letters of "Price" and not at the start
    // of the paragraph, which behindWords sees to.
    expect(plain).toContain(`${words('Price')}<w:bookmarkStart w:name="price"/>${words('900 euros')}`)
    // The cursor still stands where the two were joined, so this parts them at the same place.
    file.run(newParagraph)
    expect((await file.reopened()).xml.replaceAll(/ xml:space="preserve"| w:id="\d+"/g, '')).toContain(
      `<w:p><w:bookmarkStart w:name="price"/>${words('900 euros')}`,
    )
  }
})

test('a reference follows its clause when that is moved while changes are tracked, whichever way these are decided', async () => {
  const file = await openFile(await contract())
  file.run(behind('See clause '), insertReference(target(file, '1')))
  file.run((state, dispatch) => {
    const [clause, next] = state.doc.children
    // The second position counts in the document without the first clause: there the next one
    // begins at 0 and ends at its own size.
    const moved = state.tr.delete(0, clause!.nodeSize).insert(next!.nodeSize, clause!)
    dispatch?.(recorded(moved, state, { author: 'Ana' }))
    return true
  })
  // Both copies are there while the change is undecided: the deleted one counts as 1, "Liability"
  // as 2 and the inserted one as 3. The bookmark has gone to the copy that still has words.
  expect(references(file.state)).toEqual(['3'])
  for (const [isAccepted, expected] of [
    [true, '2'],
    [false, '1'],
  ] as const) {
    // A state is not changed by what is made from it, so both decisions start from the same
    // undecided document. Accepting leaves the clause behind "Liability", as 2; rejecting leaves
    // it in front, as 1.
    const decided = after(file.state, settleChanges(isAccepted, true))
    expect(references(decided)).toEqual([expected])
  }
})

const write =
  (words: string): Command =>
  ({ tr }, dispatch) => {
    dispatch?.(tr.insertText(words))
    return true
  }

test('a reference stays with its words when a clause is written in front of them and split off', async () => {
  const file = await openFile(await contract())
  file.run(behind('See clause '), insertReference(target(file, 'nothing')))
  expect(references(file.state)).toEqual(['2.1'])
  const atStart: Command = ({ selection, doc, tr }, dispatch) => {
    dispatch?.(tr.setSelection(TextSelection.create(doc, selection.$from.start())))
    return true
  }
  // Written in two steps, so that the place where the old words begin has to be carried over more
  // than one transaction. After the split "Orders are in writing." is 2.1 and the old words are
  // 2.2.
  file.run(behind('Nothing'), atStart, write('Orders '), write('are in writing.'), newParagraph)
  expect(references(file.state)).toEqual(['2.2'])
  // From here on the clause has words of its own in front of the old ones, and is still the same.
  file.run(write('But '), behind('But '), newParagraph)
  expect(references(file.state)).toEqual(['2.3'])
  // This time the split is inside the old words. "Nothing limits" comes first and keeps the
  // reference, while " it" becomes the next clause.
  file.run(behind('limits'), newParagraph)
  expect(references(file.state)).toEqual(['2.3'])
})

test('a reference whose clause is gone says so, and names it again when it comes back', async () => {
  const file = await openFile(await contract())
  file.run(behind('See clause '), insertReference(target(file, 'nothing')))
  const { doc } = file.state
  const at = doc.child(0).nodeSize + doc.child(1).nodeSize
  // Taken after the reference was made, so the node has the bookmark in its attributes and brings
  // it back when it is inserted again.
  const clause = doc.child(2)
  file.run(({ tr }, dispatch) => {
    dispatch?.(tr.delete(at, at + clause.nodeSize))
    return true
  })
  expect(references(file.state)).toEqual([LOST_REFERENCE])
  // With no place for the bookmark, referenceText gives nothing, so the reopened document leaves
  // the saved words as they are.
  expect(references((await file.reopened()).state)).toEqual([LOST_REFERENCE])
  file.run(({ tr }, dispatch) => {
    dispatch?.(tr.insert(0, clause))
    return true
  })
  // At the very front there is no first-level clause before it, and the missing level counts as 1.
  expect(references(file.state)).toEqual(['1.1'])
})

/** The line above the cursor. */
const selectBefore: Command = ({ doc, selection, tr }, dispatch) => {
  // The position before a paragraph, less one, is the end of the one above. There has to be a
  // paragraph above.
  dispatch?.(tr.setSelection(TextSelection.create(doc, selection.$from.before() - 1)))
  return true
}

test('a bookmark encloses the selected words, also after the text before them was changed and saved again', async () => {
  const file = await openFile(await contract())
  const select: Command = ({ doc, selection, tr }, dispatch) => {
    dispatch?.(tr.setSelection(TextSelection.create(doc, selection.from - 'limits'.length, selection.from)))
    return true
  }
  // The digit in front goes, as a name has to begin with a letter, and a comma with its blank
  // becomes a single underscore.
  expect(bookmarkName(' 2nd limit, old ')).toBe('nd_limit_old')
  file.run(behind('Nothing limits'), select, addBookmark('limit'))
  // Inserts at the start of the paragraph that holds the bookmark, thus in front of the marked
  // words, which must be found again further back.
  const type =
    (text: string): Command =>
    (state, dispatch) => (dispatch?.(state.tr.insertText(text, bookmarkPlaces(state.doc).get('limit')!.at + 1)), true)
  file.run(type('Truly: '))
  const reopened = await file.reopened()
  reopened.run(type('Yes. '))
  const again = await reopened.reopened()
  // Strips the tags except the one that begins the bookmark. The "<" left behind "Nothing " shows
  // that it begins exactly there.
  expect(again.xml.replaceAll(/<[^<>]*(?<!w:name="limit"\/)>/g, '')).toContain('Yes. Truly: Nothing <')
  const [, enclosed] = /w:name="limit"\/>(.*?)<w:bookmarkEnd/s.exec(again.xml)!
  expect(enclosed!.replaceAll(/<[^<>]*>/g, '')).toBe('limits')

  // A reference to it says these words, and not all of the clause.
  again.run(behind('See clause '), insertReference(target(again, 'limit')))
  expect(references(again.state)).toEqual(['limits'])
})

test('a reference follows the words of a bookmark in a cell', async () => {
  const price = `<w:bookmarkStart w:id="1" w:name="price"/>${words('900')}<w:bookmarkEnd w:id="1"/>`
  const field = (type: string): string => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const reference = `${field('begin')}<w:r><w:instrText> REF price \\h </w:instrText></w:r>${field('separate')}${words('900')}${field('end')}`
  const table = `<w:tbl><w:tblPr/><w:tblGrid/><w:tr><w:tc><w:tcPr/><w:p>${words('EUR ')}${price}</w:p></w:tc></w:tr></w:tbl>`
  const file = await openFile(await docxBytes(`${table}<w:p>${words('Rent: ')}${reference}</w:p>`))
  const type: Command = ({ tr }, dispatch) => (dispatch?.(tr.insertText('5')), true)
  // The cursor comes between "90" and the last "0", so 900 becomes 9050. The change is inside the
  // bookmark, and the reference has to take it over.
  file.run(behind('90'), type)
  expect(references(file.state)).toEqual(['9050'])
  const reopened = await file.reopened()
  expect(references(reopened.state)).toEqual(['9050'])
  expect(reopened.xml).toMatch(/w:name="price"\/><w:r><w:t[^>]*>9050<\/w:t><\/w:r><w:bookmarkEnd/)
})

test('a bookmark stays around its words when the text before and behind them changes between two saves', async () => {
  const start = '<w:bookmarkStart w:id="1" w:name="_Ref1"/>'
  const file = await openFile(
    await docxBytes(`<w:p>${words('The ')}${start}${words('rent')}<w:bookmarkEnd w:id="1"/>${words(' is due')}</w:p>`),
  )
  const type =
    (text: string): Command =>
    (state, dispatch) => (dispatch?.(state.tr.insertText(text)), true)
  // The first text is typed right where the bookmark begins and has to stay outside it.
  file.run(behind('The '), type('whole '), behind('is due'), type(' every month'))
  const { xml } = await file.reopened()
  // The brackets have to be put in before the remaining tags are stripped, or the marks would go
  // with them.
  const marked = xml.replaceAll(/<w:bookmarkStart[^<>]*>/g, '[').replaceAll(/<w:bookmarkEnd[^<>]*>/g, ']')
  expect(marked.replaceAll(/<[^<>]*>/g, '')).toBe('The whole [rent] is due every month')
})

test('the place of the last edit, which other programs mark, stands in the file once when its paragraph is parted', async () => {
  const mark = '<w:bookmarkStart w:id="1" w:name="_GoBack"/><w:bookmarkEnd w:id="1"/>'
  const file = await openFile(await docxBytes(`<w:p><w:r><w:t>The rent</w:t></w:r>${mark}</w:p>`))
  // The mark is empty and stands at the end of the paragraph, so no enclosed words tell to which
  // half it belongs. What counts is that it is written once.
  file.run(behind('The'), newParagraph)
  expect((await file.reopened()).xml.match(/<w:bookmarkStart/g)).toHaveLength(1)
})

test('a bookmark over several paragraphs goes on over them when one that it begins or ends in is parted', async () => {
  const [start, end] = ['<w:bookmarkStart w:id="1" w:name="a"/>', '<w:bookmarkEnd w:id="1"/>']
  const body = `<w:p>${words('The ')}${start}${words('rent')}</w:p><w:p>${words('is due')}${end}${words(' here')}</w:p>`
  // A slash is the end of a paragraph. Parting behind "The rent" leaves an empty paragraph within
  // the bookmark, hence the two slashes in a row.
  for (const [place, expected] of [
    ['The re', 'The [re/nt/is due] here/'],
    ['The rent', 'The [rent//is due] here/'],
    ['is', 'The [rent/is/ due] here/'],
  ] as const) {
    const file = await openFile(await docxBytes(body))
    file.run(behind(place), newParagraph)
    const { xml } = await file.reopened()
    const marked = xml
      .replaceAll(/<w:bookmarkStart[^<>]*>/g, '[')
      .replaceAll(/<w:bookmarkEnd[^<>]*>/g, ']')
      .replaceAll('</w:p>', '/')
    // The place is given as the message, so that a failure tells which of the cases it was.
    expect(marked.replaceAll(/<[^<>]*>/g, ''), place).toBe(expected)
  }
})

test('a bookmark of the file stays around its words, wherever it begins and ends', async () => {
  const [start, end] = ['<w:bookmarkStart w:id="1" w:name="a"/>', '<w:bookmarkEnd w:id="1"/>']
  const [the, rent, is] = ['The', 'rent', 'is'].map(text => `<w:r><w:t>${text}</w:t></w:r>`) as [string, string, string]
  const type: Command = (state, dispatch) => (dispatch?.(state.tr.insertText('!')), true)
  // Text typed at the end of the marked paragraph belongs to the bookmark when that ends behind
  // the paragraph or in the next one. An empty bookmark stays empty and in front of its word. The
  // ends of paragraphs do not show in the expected texts, as they are stripped with the other
  // tags.
  for (const [words, body, expected] of [
    ['rent', `<w:p>${the}${start}${rent}</w:p>${end}<w:p>${is}</w:p>`, 'The[rent!]is'],
    ['rent', `<w:p>${the}${start}${rent}</w:p><w:p>${is}${end}</w:p>`, 'The[rent!is]'],
    ['is', `<w:p>${the}${start}${rent}</w:p><w:p>${end}${is}</w:p>`, 'The[rent]is!'],
    ['rent', `<w:p>${the}${start}${end}${rent}</w:p>`, 'The[]rent!'],
    ['is', `<w:tbl><w:tr><w:tc><w:p>${the}${start}${rent}${end}${is}</w:p></w:tc></w:tr></w:tbl>`, 'The[rent]is!'],
  ] as const) {
    const file = await openFile(await docxBytes(body))
    file.run(behind(words), type)
    const { xml } = await file.reopened()
    const marked = xml.replaceAll(/<w:bookmarkStart[^<>]*>/g, '[').replaceAll(/<w:bookmarkEnd[^<>]*>/g, ']')
    expect(marked.replaceAll(/<[^<>]*>/g, '')).toBe(expected)
  }
})
