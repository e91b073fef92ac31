// A few of the public Word documents, for what each has brought out: whatever people change in them, all else stays as it was.
// `npm run verify public` has another program read them all.

import { afterAll, expect, test } from 'vitest'
import { docxToText } from '../../main/docx'
import { ZipArchive } from '../../main/files/zip'
import { pageBrowser } from '../fakes/browser-page'
import { changedWordDocuments } from '../fakes/word-changes'
import { corpusFiles, readCorpusFile } from './files'

const DOCUMENTS: Record<string, string> = {
  'docx4j__DrawingML_GraphicData_wps.docx': 'pictures that nothing refers to',
  'docx4j__NumberingIndents-OUT.docx': 'vocabularies with numbers for names',
  'docx4j__images-jpg then png2.docx': 'the same in its styles alone',
  'docx4j__header-no-rels.docx': 'vocabularies by their older names, in headers',
  'poi__FancyFoot.docx': 'the same in footers',
  'poi__MultipleCoreProperties.docx': 'the same in lists',
  'poi__WordWithAttachments.docx': 'the same in comments',
  'poi__endnotes.docx': 'the same in notes',
  'poi__bug65738.docx': 'the same in several of these',
}

const browser = pageBrowser()
afterAll(browser.end)

const known = new Set(corpusFiles('public/docx', /\.docx$/))

test.for(Object.entries(DOCUMENTS).filter(([name]) => known.has(name)))('%s, %s', async ([name]) => {
  const bytes = readCorpusFile('public/docx', name)
  const before = await lettersOf(bytes)
  const changes: string[] = []
  for (const { change, bytes: saved, problems, otherText } of await changedWordDocuments(browser, bytes)) {
    expect(problems, change).toEqual([])
    expect(otherText(before, await lettersOf(saved)), change).toBeUndefined()
    changes.push(change)
  }
  expect(changes).toEqual(expect.arrayContaining(['nothing', 'word', 'bold', 'enter']))
})

/** Of the text and of the headers. Signs and numbers of lists, headings and cells come with a new paragraph or row as well. */
async function lettersOf(bytes: Uint8Array): Promise<string> {
  const archive = ZipArchive.open(bytes)
  const headers = archive.entries().filter(({ path }) => /^word\/header\d*\.xml$/.test(path))
  const texts = await Promise.all(headers.map(async ({ path }) => (await archive.text(path))!.replaceAll(/<[^>]*>/g, '')))
  return [await docxToText(bytes), ...texts].join('').replaceAll(/\P{L}/gu, '')
}
