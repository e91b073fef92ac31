/*
 * Checks that note texts can be changed without disturbing the XML around them. The first test
 * patches single items; the others read a whole part into records, write records over an existing
 * part, and send new notes through writing and reading. Small helpers build the XML in just the
 * form that the writer gives it, so results are compared as whole strings, and a stray change
 * anywhere makes a test fail.
 */
import { expect, test } from 'vitest'
import type { NoteRecord } from '../model'
import { patchParagraphTexts } from './item-text'
import { buildNotesXml, parseNotesXml } from './notes'

const t = (text: string): string => `<w:t xml:space="preserve">${text}</w:t>`
const run = (text: string, rPr = ''): string => `<w:r>${rPr && `<w:rPr>${rPr}</w:rPr>`}${t(text)}</w:r>`
/**
 * The attribute and the line breaks between paragraphs are there to show that everything outside
 * the patched texts survives.
 */
const item = (...paragraphs: string[]): string => `<w:x>\n${paragraphs.map(content => `<w:p w:a="1">${content}</w:p>`).join('\n')}</w:x>`

test('a new text touches only the texts that differ, or is refused', () => {
  const bold = '<w:b/>'
  // An insertion at the border of two runs touches both: the first takes "abXcd" and the second is
  // left empty. For "oee", the common start "o" and end "ee" leave units 1 to 11 to replace, which
  // touches all three runs, so the text gathers in the first. The two emoji share their first
  // half, yet the element is rewritten with the whole pair. Refused are another number of
  // paragraphs, an item without any `w:t`, and a control character that doesn't read back.
  const rows: [old: string, text: string, expected: string | undefined][] = [
    [item('<w:r><w:t>a &amp; b</w:t></w:r>'), 'a & b', item('<w:r><w:t>a &amp; b</w:t></w:r>')],
    [item(run('one') + run(' two ', bold) + run('three')), 'one TWO three', item(run('one') + run(' TWO ', bold) + run('three'))],
    [item(run('ab') + run('cd', bold)), 'abXcd', item(run('abXcd') + run('', bold))],
    [item(run('one ') + run('two ', bold) + run('three')), 'oee', item(run('oee') + run('', bold) + run(''))],
    [item(run('one'), run('two')), 'one\nthree < four', item(run('one'), run('three &lt; four'))],
    [item(run('\u{1F600}')), '\u{1F601}', item(run('\u{1F601}'))],
    [item(run('one')), 'one\ntwo', undefined],
    [item('<w:r><w:instrText>PAGE</w:instrText></w:r>'), 'one', undefined],
    [item(run('one')), 'o\u0001ne', undefined],
    [item('<w:r><w:t>a\nb</w:t></w:r>'), 'a\nb', item('<w:r><w:t>a\nb</w:t></w:r>')],
    ['<w:x/>', 'a', undefined],
  ]
  for (const [old, text, expected] of rows) expect(patchParagraphTexts(old, text), text).toBe(expected)
})

const MARK = '<w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:footnoteRef/></w:r>'
const note = (id: string, content: string): string => `<w:footnote w:id="${id}"><w:p>${content}</w:p></w:footnote>`
const SEPARATOR = '<w:footnote w:type="separator" w:id="-1"><w:p><w:r><w:separator/></w:r></w:p></w:footnote>'
const part = (...entries: string[]): string =>
  `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n<w:footnotes xmlns:w="W" mc:Ignorable="w14">${entries.join('')}</w:footnotes>`

test('notes are read with their formats, if they have any', () => {
  // The blank behind the mark is a run of its own here and has to vanish from the rich text.
  // Italic that is off, an underline without a value and the colour "auto" must not show up as
  // formats.
  const formatted = `${MARK}${run(' ')}${run('plain ')}${run('bold', '<w:b/><w:i w:val="off"/><w:u/><w:color w:val="auto"/><w:sz w:val="18"/>')}`
  const styled = '<w:pPr><w:pStyle w:val="Note"/><w:spacing w:after="0" w:line="240"/></w:pPr>'
  const xml = part(
    SEPARATOR,
    note('2', MARK + run(' One')),
    note('5', formatted),
    note('6', `${styled}<w:r><w:footnoteRef/>${t(' x')}</w:r>`),
  )
  expect(parseNotesXml(xml, 'footnote')).toEqual([
    { id: '2', text: 'One' },
    { id: '5', text: 'plain bold', richParas: [[{ text: 'plain ' }, { text: 'bold', bold: true, sizeHalfPoints: 18 }]] },
    { id: '6', text: 'x', styleId: 'Note', spacing: { afterTwips: 0, lineRawTwips: 240, lineRule: 'auto' } },
  ])
})

test('unchanged notes keep their XML, changed ones their format, and missing ones go', () => {
  const old = part(SEPARATOR, note('1', MARK + run(' One') + run(' more', '<w:b/>')), note('2', run('Two')), note('3', run('Three')))
  // Note 3 has other rich text but the same `text`, so its XML stays. Note 2 is not listed and
  // goes, and the order follows the list. In note 1 only "more" differs, so "less" lands in the
  // bold run.
  const notes: NoteRecord[] = [
    { id: '3', text: 'Three', richParas: [[{ text: 'other' }]] },
    { id: '1', text: 'One less' },
  ]
  expect(buildNotesXml('footnote', notes, old)).toBe(
    part(SEPARATOR, note('3', run('Three')), note('1', MARK + run(' One') + run(' less', '<w:b/>'))),
  )
})

test('new notes read back as they were given', () => {
  // The empty middle line must come back as an empty paragraph.
  const notes: NoteRecord[] = [
    { id: '1', text: 'One\n\nthree & "four"' },
    {
      id: '2',
      text: 'Bold',
      richParas: [[{ text: 'Bold', bold: true, italic: true, underline: true, strike: true, color: 'FF0000', sizeHalfPoints: 20 }]],
    },
  ]
  const xml = buildNotesXml('endnote', notes, undefined)
  expect(xml).toContain('<w:endnote w:type="separator" w:id="-1">')
  expect(parseNotesXml(xml, 'endnote')).toMatchObject(notes)
  // Writing the same notes over their own part changes nothing, as no text differs and the
  // separators are taken from the part.
  expect(buildNotesXml('endnote', notes, xml)).toBe(xml)
})
