/*
 * Saves lists of notes into small workbooks held in memory and compares the parts that come out,
 * mostly letter by letter. Each case builds an archive, with stored parts where it needs them, and
 * saves into it once or several times; a later save works on what the earlier one left, so the
 * order of the saves matters. The cases go from new notes through edited, moved and removed ones
 * to drawings shared with other shapes, and end with conversations and their answers.
 */
import { expect, test } from 'vitest'
import { packageProblems } from '../../../../test/fakes/package-problems'
import { openXlsx, saveInto, type ZipArchive } from '../../../../test/fakes/saved-workbook'
import { relationshipsXml } from '../../../../test/fakes/xlsx'
import type { Note } from '.'

const SHEET = 'xl/worksheets/sheet1.xml'
const RELS = 'xl/worksheets/_rels/sheet1.xml.rels'
const COMMENTS = 'xl/comments1.xml'
const BOXES = 'xl/drawings/vmlDrawing1.vml'

/**
 * Rows and columns count from zero, so row 2 in the fixed column 1 is cell B3.
 */
const note = (row: number, text: string, author = 'Ann'): Note => ({ row, column: 1, author, text })
/**
 * The list is complete: a stored note that is missing from it is to be deleted, and no arguments
 * mean that all go.
 */
const notes = (...all: Note[]) => ({ noteStates: [{ sheetName: 'Data', notes: all }] })
const workbook = (after = '', parts: Record<string, string> = {}): Promise<ZipArchive> =>
  openXlsx({ sheets: { Data: `<sheetData/>${after}`, Other: '' }, parts })
/**
 * Cuts each comment down to its address, author number and first piece of text, as in "B4 1 d".
 * The number must have a single digit.
 */
const textsIn = (xml = ''): string[] =>
  Array.from(xml.matchAll(/<comment ref="(.*?)" authorId="(.)">.*?<t [^>]*>([^<]*)/gs), found => found.slice(1).join(' '))

test('notes stand in their cells with authors and boxes, and go without a trace', async () => {
  const archive = await workbook()
  // Every part is kept as text, to be compared once the notes are gone again.
  const before = await Promise.all(archive.entries().map(({ path }) => archive.text(path)))
  // The first text holds a line break, a tag and a control character that XML cannot hold, which
  // has to come out as "_x000B_".
  await saveInto(archive, notes(note(2, 'a\n<b>\u000B'), note(0, 'c'), note(3, 'd', 'Bob')))
  expect(await packageProblems(archive)).toEqual([])
  expect(textsIn(await archive.text(COMMENTS))).toEqual(['B3 0 a\n&lt;b&gt;_x000B_', 'B1 0 c', 'B4 1 d'])
  const boxes = (await archive.text(BOXES))!
  // A new part starts at 1025 and counts up by one for each box.
  expect(Array.from(boxes.matchAll(/ id="(_x0000_s\d+)"/g), ([, id]) => id)).toEqual(['_x0000_s1025', '_x0000_s1026', '_x0000_s1027'])
  // For row 2 and column 1 the box starts one column to the right, at 2, and in the same row. With
  // three columns and four rows it ends at column 5 and row 6.
  expect(boxes).toContain('<x:Anchor>2,15,2,2,5,15,6,2</x:Anchor><x:AutoFill>False</x:AutoFill><x:Row>2</x:Row><x:Column>1</x:Column>')
  const rels = await archive.text(RELS)

  // The second save has to use the stored parts again: no entry comes or goes, and the
  // relationships stay as they were.
  const again = await saveInto(archive, notes(note(9, 'new')))
  expect([again.addedEntries, again.removedEntries, await archive.text(RELS)]).toEqual([[], [], rels])
  expect(textsIn(await archive.text(COMMENTS))).toEqual(['B10 0 new'])

  await saveInto(archive, notes())
  const after = await Promise.all(archive.entries().map(({ path }) => archive.text(path)))
  // Taken out of both sides, so that a difference in the calculation settings or in the content
  // type of the boxes does not count.
  const told = (texts: (string | undefined)[]): (string | undefined)[] =>
    texts.map(text => text?.replace(/<calcPr [^>]*>|<Default Extension="vml"[^>]*>/, ''))
  expect(told(after)).toEqual(told(before))
  // With no comments part and an empty list, nothing at all may be written.
  expect((await saveInto(archive, notes())).touchedEntries).toEqual([])
})

test('whoever writes a note changes no other: it keeps its letters, its box, and whether it is always seen', async () => {
  // Two runs, the first one bold, and an attribute that a rebuilt comment would not have: they
  // show whether the stored markup was kept.
  const said = (ref: string, author: number, text: string): string =>
    `<comment ref="${ref}" authorId="${author}" xr:uid="{${ref}}"><text><r><rPr><b/></rPr><t>Bob &amp; Co:</t></r><r><t>\n${text}</t></r></text></comment>`
  // The row is the last digit of the id, so rows 0, 5 and 6 have the ids 1020, 1025 and 1026.
  const box = (row: number): string =>
    `<v:shape id="_x0000_s102${row}" style="width:300pt"><x:ClientData ObjectType="Note"><x:Visible/><x:Row>${row}</x:Row><x:Column>1</x:Column></x:ClientData></v:shape>`
  const start = '<comments xmlns="M" xmlns:xr="R">'
  const archive = await workbook('<legacyDrawing r:id="rId2"/>', {
    [RELS]: relationshipsXml(['rId1', 'comments', '../comments1.xml'], ['rId2', 'vmlDrawing', '../drawings/vmlDrawing1.vml']),
    [COMMENTS]: `${start}<authors><author>Ann</author><author>Bob &amp; Co</author></authors><commentList>${said('B1', 1, 'kept')}${said('B6', 0, 'gone')}${said('B7', 1, 'old')}</commentList></comments>`,
    [BOXES]: `<xml>${[0, 5, 6].map(box).join('')}</xml>`,
  })
  // B1 stays as it is, B7 gets a new last line, B3 is new, and B6 is missing and so has to go. The
  // list is not sorted by row, and the part follows its order.
  await saveInto(archive, notes(note(0, 'Bob & Co:\nkept', 'Bob & Co'), note(6, 'Bob & Co:\nnew', 'Bob & Co'), note(2, 'added')))
  const plain = (ref: string, author: number, text: string): string =>
    `<comment ref="${ref}" authorId="${author}"><text><t xml:space="preserve">${text}</t></text></comment>`
  // Just the run whose letters differ is written again, which gives it the attribute for white
  // space. The author number goes from 1 to 0, because Bob now comes first in the list.
  const changed = said('B7', 0, 'new').replace('<t>\n', '<t xml:space="preserve">\n')
  const written = [said('B1', 0, 'kept'), changed, plain('B3', 1, 'added')]
  expect(await archive.text(COMMENTS)).toContain(
    `${start}<authors><author>Bob &amp; Co</author><author>Ann</author></authors><commentList>${written.join('')}</commentList></comments>`,
  )
  // The box of row 5 is cut out and the others stay letter by letter. The new one follows the
  // highest id left, 1026, and so gets 1027.
  expect(await archive.text(BOXES)).toMatch(
    new RegExp(`^<xml [^>]*>${box(0)}${box(6)}<v:shape id="_x0000_s1027"[^]*<x:Row>2</x:Row>[^]*</v:shape></xml>$`),
  )
})

test('notes that have gone along with their cells keep their letters, boxes and conversations', async () => {
  const said = (ref: string): string => `<comment ref="${ref}" authorId="0"><text><r><rPr><b/></rPr><t>tc</t></r></text></comment>`
  // The anchor is passed in as text, so that its spacing can tell one box from another.
  const box = (row: number, anchor: string): string =>
    `<v:shape style="width:300pt"><x:ClientData ObjectType="Note"><x:Anchor>${anchor}</x:Anchor><x:Row>${row}</x:Row><x:Column>1</x:Column></x:ClientData></v:shape>`
  const thread = (ref: string): string => `<threadedComment ref="${ref}" id="{1}"><text>said</text></threadedComment>`
  const archive = await workbook('<legacyDrawing r:id="rId2"/>', {
    [RELS]: relationshipsXml(
      ['rId1', 'comments', '../comments1.xml'],
      ['rId2', 'vmlDrawing', '../drawings/vmlDrawing1.vml'],
      ['rId3', 'threadedComment', '../threadedComments/threadedComment1.xml'],
    ),
    [COMMENTS]: `<comments><authors><author>tc=1</author></authors><commentList>${said('B1')}${said('B6')}</commentList></comments>`,
    [BOXES]: `<xml>${box(0, '2, 15, 0, 2, 5, 15, 4, 2')}${box(5, '2,15,5,2,5,15,9,2')}</xml>`,
    'xl/threadedComments/threadedComment1.xml': `<ThreadedComments>${thread('B1')}${thread('B6')}</ThreadedComments>`,
  })
  // One takes the place of the other, which is gone, and a new one its own.
  await saveInto(archive, notes({ ...note(5, 'tc', 'tc=1'), was: { row: 0, column: 1 } }, note(0, 'new')))
  // The moved note is first in the list, so its author keeps number 0 and the author of the new
  // one gets 1.
  expect(await archive.text(COMMENTS)).toContain(`<commentList>${said('B6')}<comment ref="B1" authorId="1">`)
  // Five rows down, the anchor's rows 0 and 4 become 5 and 9, while columns and offsets stay. The
  // spaces after the commas prove that this is the box from row 0, since the one that stood in row
  // 5 has none.
  expect(await archive.text(BOXES)).toContain(`>${box(5, '2, 15, 5, 2, 5, 15, 9, 2')}<v:shape `)
  // The new note in B1 stands for no conversation, so one thread is left, under its new address.
  expect(await archive.text('xl/threadedComments/threadedComment1.xml')).toBe(`<ThreadedComments>${thread('B6')}</ThreadedComments>`)
})

test('pictures of a page header and buttons on the sheet keep their shapes', async () => {
  const picture = '<xml><v:shape id="LH" o:spid="_x0000_s1025"/></xml>'
  const button = '<v:shape id="_x0000_s1030"><x:ClientData ObjectType="Button"/></v:shape>'
  // A note's box without row and column matches no note and has to go. Its "br" is not closed, so
  // the part must be read without insisting on well-formed XML.
  const old = '<v:shape id="_x0000_s1025"><br><x:ClientData ObjectType="Note"/></v:shape>'
  const parts = {
    [RELS]: relationshipsXml(['rId1', 'vmlDrawing', '../drawings/header.vml'], ['rId2', 'vmlDrawing', '../drawings/buttons.vml']),
    'xl/drawings/header.vml': picture,
  }
  // The sheet names the header's drawing alone. The other part is related to it but not named, so
  // it must not be taken for the boxes.
  const withHeader = await workbook('<legacyDrawingHF r:id="rId1"/>', { ...parts, 'xl/drawings/buttons.vml': '<xml/>' })
  await saveInto(withHeader, notes(note(0, 'a')))
  expect(await withHeader.text('xl/drawings/header.vml')).toBe(picture)
  // The comments are related first and get rId3, the boxes then rId4. The new element has to stand
  // before the one for the header.
  expect(await withHeader.text(SHEET)).toContain('<legacyDrawing r:id="rId4"/><legacyDrawingHF r:id="rId1"/>')

  const drawing = '<legacyDrawing r:id="rId2"/><legacyDrawingHF r:id="rId1"/>'
  const withButton = await workbook(drawing, { ...parts, 'xl/drawings/buttons.vml': `<xml>${old}${button}</xml>` })
  await saveInto(withButton, notes(note(0, 'a')))
  const boxes = await withButton.text('xl/drawings/buttons.vml')
  // The old box is gone, the button stays in front, and the new box takes the id after the
  // button's 1030.
  expect(boxes).toMatch(/^<xml [^>]*><v:shape id="_x0000_s1030">.*<\/v:shape><v:shape id="_x0000_s1031".*<\/v:shape><\/xml>$/)
  await saveInto(withButton, notes())
  // The button still counts as a shape, so part and reference outlive the last note. The root
  // keeps the namespaces added for the new box.
  expect(await withButton.text('xl/drawings/buttons.vml')).toMatch(new RegExp(`^<xml [^>]*>${button}</xml>$`))
  expect(await withButton.text(SHEET)).toContain(drawing)
})

test('boxes whose vocabularies have names of their own, each in its own shape, are told apart and get new ones beside them', async () => {
  // The prefix "xvml" stands for the namespace that new boxes call "x", so comparing prefixes
  // would miss these boxes.
  const box = (row: number): string =>
    `<v:shape id="_x0000_s${row}" xmlns:v="urn:schemas-microsoft-com:vml"><xvml:ClientData ObjectType="Note" xmlns:xvml="urn:schemas-microsoft-com:office:excel"><xvml:Row>${row}</xvml:Row><xvml:Column>1</xvml:Column></xvml:ClientData></v:shape>`
  const archive = await workbook('<legacyDrawing r:id="rId2"/>', {
    [RELS]: relationshipsXml(['rId2', 'vmlDrawing', '../drawings/vmlDrawing1.vml']),
    [BOXES]: `<xml>${box(3)}${box(4)}</xml>`,
  })
  const added = {
    ...notes(note(4, 'a'), note(7, 'b')),
    structuralOps: [{ sheetName: 'Data', ops: [{ kind: 'insert-rows' as const, index: 0, count: 1 }] }],
  }
  await saveInto(archive, added)
  const boxes = (await archive.text(BOXES))!
  // The new box relies on all three prefixes being declared at the root, where the stored part had
  // none.
  expect(boxes).toMatch(/^<xml (?=[^>]*xmlns:v=)(?=[^>]*xmlns:o=)[^>]*xmlns:x=/)
  // Row 4 keeps a stored box, known by its prefix, row 7 gets a new one, and the other stored box
  // is gone.
  expect(boxes.match(/\w+:Row>\d+/g)).toEqual(['xvml:Row>4', 'x:Row>7'])
})

test('a sheet that names the boxes of its notes among alternatives gets no second part for them', async () => {
  const named = '<mc:AlternateContent><mc:Choice Requires="v"><legacyDrawing r:id="rId2"/></mc:Choice></mc:AlternateContent>'
  const archive = await workbook(named, {
    [RELS]: relationshipsXml(['rId2', 'vmlDrawing', '../drawings/vmlDrawing1.vml']),
    [BOXES]: '<xml/>',
  })
  await saveInto(archive, notes(note(0, 'a')))
  expect([(await archive.text(SHEET))!.match(/<legacyDrawing /g), archive.has('xl/drawings/vmlDrawing2.vml')]).toEqual([
    ['<legacyDrawing '],
    false,
  ])
  await saveInto(archive, notes())
  // The wrapper goes with the reference inside it, once no shapes are left.
  expect(await archive.text(SHEET)).not.toContain('AlternateContent')
  expect(await packageProblems(archive)).toEqual([])
})

test('a conversation goes with the note that stands for it', async () => {
  const conversation = (ref: string): string => `<threadedComment ref="${ref}"><text>t</text></threadedComment>`
  const threads = 'xl/threadedComments/threadedComment1.xml'
  // B2 has two entries, so that a thread is seen to go as a whole.
  const archive = await workbook('', {
    [RELS]: relationshipsXml(['rId1', 'threadedComment', '../threadedComments/threadedComment1.xml']),
    [threads]: `<ThreadedComments>${conversation('B1')}${conversation('B2')}${conversation('B2')}</ThreadedComments>`,
  })
  // The start "tc=" of its author marks the note in B1 as standing for a conversation. The one in
  // B2 has an ordinary author, so both entries there go.
  await saveInto(archive, notes(note(0, 'a', 'tc={1}'), note(1, 'b')))
  expect(await archive.text(threads)).toBe(`<ThreadedComments>${conversation('B1')}</ThreadedComments>`)
  await saveInto(archive, notes())
  // With no conversation left, the part itself is removed and not left empty.
  expect(archive.has(threads)).toBe(false)
})

test('an answer goes on with its conversation, in the name of who has written it', async () => {
  const [threads, persons] = ['xl/threads.xml', 'xl/persons/person.xml']
  const said = '<threadedComment ref="B1" personId="{a}" id="{1}"><text>Paid?</text></threadedComment>'
  const archive = await openXlsx({
    sheets: { Data: '' },
    related: [['p', 'person', 'persons/person.xml']],
    parts: {
      [RELS]: relationshipsXml(['rId1', 'threadedComment', '../threads.xml']),
      [threads]: `<ThreadedComments>${said}</ThreadedComments>`,
      [persons]: '<personList><person displayName="Ana" id="{a}"/></personList>',
    },
  })
  const answer = (id: string, author: string, text: string) => ({ id, author, date: '2026-03-01T10:00:00.00Z', text })
  // One author is unknown and has a sign to escape, the other is already among the persons.
  await saveInto(
    archive,
    notes({ ...note(0, 'a', 'tc={1}'), answers: [answer('{2}', 'Rui & Co', 'No <yet>'), answer('{3}', 'Ana', 'Now')] }),
  )
  // Both answers name "{1}" as their parent, the entry that opened the thread, and not each other.
  // The date loses its "Z".
  const written = (id: string, person: string, text: string) =>
    `<threadedComment ref="B1" dT="2026-03-01T10:00:00.00" personId="${person}" id="${id}" parentId="{1}"><text>${text}</text></threadedComment>`
  // The new person takes the id of the answer, "{2}", while Ana is found by her name and keeps
  // "{a}".
  expect(await archive.text(threads)).toBe(
    `<ThreadedComments>${said}${written('{2}', '{2}', 'No &lt;yet&gt;')}${written('{3}', '{a}', 'Now')}</ThreadedComments>`,
  )
  expect(await archive.text(persons)).toContain(
    '<person displayName="Rui &amp; Co" id="{2}" userId="Rui &amp; Co" providerId="None"/></personList>',
  )
})
