/*
 * Builds documents of one paragraph with a tracked change, reads the changes back and checks how
 * they are told in words. The translator used here joins the key and its parameters, so the
 * expected texts show which case was chosen.
 */
import { expect, test } from 'vitest'
import { PAGE_MARK } from '../../../common'
import { openFile } from '../../../test/fakes/docs-file'
import { docxBytes } from '../../../test/fakes/docx'
import type { DocsEditor } from '../editing/editor'
import { changesOf } from '../editing/review/changes'
import { changeText } from './ChangeWords'

/**
 * One author for all: a deletion and an insertion side by side are expected as one replacement.
 */
const by = 'w:id="1" w:author="Ana"'
const run = (inner: string): string => `<w:r>${inner}</w:r>`
const ins = (inner: string): string => `<w:ins ${by}>${run(inner)}</w:ins>`
const del = (text: string): string => `<w:del ${by}>${run(`<w:delText xml:space="preserve">${text}</w:delText>`)}</w:del>`
const space = (text: string): string => `<w:t xml:space="preserve">${text}</w:t>`

const NOTES = {
  'word/footnotes.xml': `<w:footnotes xmlns:w="W"><w:footnote w:id="2"><w:p>${run('<w:t>See annex 1.</w:t>')}</w:p></w:footnote></w:footnotes>`,
}

test('a change without words says what it is', async () => {
  for (const [body, expected] of [
    [`a${ins(space(' '))}`, 'changeAdded \u2423'],
    [`a${del('  ')}`, 'changeDeleted \u2423'],
    [`a${del('  ')}${ins(space(' '))}`, 'changeReplaced \u2423 \u2423'],
    [`a${del('x')}${ins(space(' '))}`, 'changeReplaced x \u2423'],
    [`a${ins(space(PAGE_MARK))}`, 'changeAdded #'],
    [`a${ins('<w:footnoteReference w:id="2"/>')}`, 'changeAdded footnote: See annex 1.'],
  ] as const) {
    // A string pattern replaces the first match alone, so the letters in the markup that follows
    // stay as they are.
    const { state, editor } = await openFile(await docxBytes(`<w:p>${body.replace('a', run('<w:t>a</w:t>'))}</w:p>`, NOTES))
    const texts = changesOf(state.doc).map(change =>
      changeText(editor as unknown as DocsEditor, change, (key, params) => [key, ...Object.values(params ?? {})].join(' ')),
    )
    // The list of one also fails when a change falls into two.
    expect(texts, body).toEqual([expected])
  }
})
