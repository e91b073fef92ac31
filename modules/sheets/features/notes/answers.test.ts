/*
 * Writes a note over a threaded conversation, saves, opens the file again and reads what
 * conversation is left. One case goes on below what was said, the other changes it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'

import { openSheetsDesk, type SheetsDesk } from '../../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../../test/fakes/sheets-editor'
import { buildXlsx, relationshipsXml } from '../../../../test/fakes/xlsx'
import type { Desk } from '../../desk/desk'
import { setNote } from './NoteEditor'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('what is written below a conversation answers it; whoever changes what others have said has a note', async () => {
  // The person's id leads to "Ana" in the list of persons, which makes the conversation "Ana:
  // Paid?".
  const said = '<threadedComment ref="A1" personId="{a}" id="{1}"><text>Paid?</text></threadedComment>'
  const workbook = await buildXlsx({
    sheets: { A: '' },
    related: [['p', 'person', 'persons/person.xml']],
    parts: {
      'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(
        ['c', 'comments', '../comments1.xml'],
        ['t', 'threadedComment', '../threads.xml'],
      ),
      'xl/comments1.xml':
        '<comments><authors><author>tc={1}</author></authors><commentList><comment ref="A1" authorId="0"><text><t>old</t></text></comment></commentList></comments>',
      'xl/threads.xml': `<ThreadedComments>${said}</ThreadedComments>`,
      'xl/persons/person.xml': '<personList><person displayName="Ana" id="{a}"/></personList>',
    },
  })
  const conversationAfter = async (text: string): Promise<string | undefined> => {
    // Each call starts from the same workbook, so the first text does not reach the second case.
    const path = desk.file('talk.xlsx', workbook)
    const editor = await openSheetsEditor(desk, path)
    // Stands in for a desk with just what setNote needs. Its t returns the key, hence "author" as
    // the one who answers.
    setNote({ editor, entry: { commit: () => true }, t: (key: string) => key } as unknown as Desk, { row: 0, column: 0 }, text)
    await saveSheetsEditor(editor)
    const [note] = (await openSheetsEditor(desk, path)).book.feature(editor.sheet, 'notes')
    return note?.conversation
  }
  expect(await conversationAfter('Ana: Paid?\nYes')).toBe('Ana: Paid?\nauthor: Yes')
  // "Paid" does not begin with the whole conversation, so a plain note takes its place.
  expect(await conversationAfter('Paid')).toBeUndefined()
})
