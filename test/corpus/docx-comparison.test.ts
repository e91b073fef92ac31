// Real documents against copies that somebody has edited: accepting everything in the comparison gives the copy, rejecting it the document.
// All others are checked by `npm run verify docx-compare`.

import { expect, test } from 'vitest'
import { compareDocx } from '../../main/docx'
import { sentBack, settledWords } from './docx-versions'
import { corpusFiles, readCorpusFile } from './files'

const CHANGE = { author: 'Ana', date: '2027-01-01T09:00:00Z' }

test.each(corpusFiles('docx', /^(?:everything|fields|foot|endnotes|head|numbering|pictures|sections|table-(?!huge)|tracked).*\.docx$/))(
  '%s',
  async name => {
    const old = readCorpusFile('docx', name)
    const now = await sentBack(old, 1, { withColumns: true })
    const { bytes } = await compareDocx(old, now, CHANGE)
    expect(await settledWords(bytes, true)).toEqual(await settledWords(now, true))
    expect(await settledWords(bytes, false)).toEqual(await settledWords(old, true))
  },
)
