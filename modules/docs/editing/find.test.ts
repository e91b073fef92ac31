/*
 * Builds small documents out of runs and fields, opens them with the find plugin, and runs a
 * search and a replacement of all matches on them. Each row of the table goes the same way: its
 * text is cut into plain words and fields, the wanted words are sought, and the last line is
 * compared with the expected one. The XML of the reopened file then shows which field instructions
 * are left.
 */
import { expect, test } from 'vitest'
import { docxBytes } from '../../../test/fakes/docx'
import { openFile, type OpenedFile } from '../../../test/fakes/docs-file'
import { liveLines } from '../model/live-text'
import { find, findPlugin, findState, replaceAllFound } from './find'

const run = (content: string): string => `<w:r>${content}</w:r>`
const words = (text: string): string => run(`<w:t xml:space="preserve">${text}</w:t>`)
const mark = (type: string): string => run(`<w:fldChar w:fldCharType="${type}"/>`)
const field = (instruction: string, text: string): string =>
  `${mark('begin')}${run(`<w:instrText xml:space="preserve"> ${instruction} </w:instrText>`)}${mark('separate')}${words(text)}${mark('end')}`
/**
 * The target of REF _Ref1. It says Rent as well, so the search meets the word twice, and only here
 * is it replaced; the reference takes over Price from it.
 */
const heading = `<w:p><w:bookmarkStart w:id="1" w:name="_Ref1"/>${words('Rent')}<w:bookmarkEnd w:id="1"/></w:p>`

const opened = async (paragraph: string): Promise<OpenedFile> =>
  openFile(await docxBytes(`${heading}<w:p>${paragraph}</w:p>`), [findPlugin()])
const search = (text: string) => find({ text, matchCase: true, wholeWords: false })

test.each([
  ['See clause 3.1, please', '3.1, p', 'four, p', 'See clause four, please'],
  ['Dear «Name»', '«Name»', 'Ms Silva', 'Dear Ms Silva'],
  ['Dear «Name»', 'Dear «N', 'To «N', 'To «Name»'],
  ['on 3 May 2026.', 'May', 'June', 'on 3 June 2026.'],
  ['a house with land', 'with land', 'alone', 'a house alone'],
  ['as in Rent and there', 'Rent', 'Price', 'as in Price and there'],
])('"%s": "%s" is found across fields, and "%s" takes its place', async (before, wanted, replacement, after) => {
  // The group in the pattern makes split keep what it cuts at: "Dear «Name»" becomes "Dear ",
  // "«Name»" and an empty string. Before "land" nothing is consumed, so the word stays whole
  // behind the cut.
  const file = await opened(
    before
      .split(/(3\.1|«Name»|3 May 2026|Rent|(?=land))/)
      .map(text => {
        if (text === '3.1') return field('REF _Gone \\r \\h', text)
        if (text === 'Rent') return field('REF _Ref1 \\h', text)
        if (text === '«Name»') return field('MERGEFIELD Name', text)
        if (text === '3 May 2026') return field('SAVEDATE \\@ "d MMMM yyyy"', text)
        return text.startsWith('land') ? `${field('XE "Land"', '')}${words(text)}` : words(text)
      })
      .join(''),
  )
  file.run(search(wanted))
  expect(findState(file.state).matches.length).toBeGreaterThan(0)
  file.run(replaceAllFound(replacement))
  expect(liveLines(file.state.doc).at(-1)).toBe(after)
  const { xml } = await file.reopened()
  // What is no word of the text stays, and a reference goes on following its clause.
  if (before.includes('land')) expect(xml).toContain('XE "Land"')
  if (before.includes('Rent')) expect(xml).toContain('REF _Ref1')
})
