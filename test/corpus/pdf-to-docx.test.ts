import { expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { startTags, readAttr } from '../../main/office-graphics/markup'
import { extractIrDocument } from '../../main/pdf/layout'
import { rebuildDocx } from '../../main/pdf/to-docx'
import { packageProblems } from '../fakes/package-problems'
import { testPdfium } from '../fakes/pdfium'
import { corpusFiles, readCorpusFile } from './files'

const fonts = { isFamilyInstalled: () => true, advanceWidths: () => null, familyVerticalMetrics: async () => null }

for (const name of corpusFiles('pdf', /^(?!broken|encrypted|book).*\.pdf$/))
  test(`${name} becomes a whole Word document`, async () => {
    const { bytes } = await rebuildDocx(await extractIrDocument(readCorpusFile('pdf', name), { pdfium: await testPdfium() }), { fonts })
    const archive = ZipArchive.open(bytes)
    expect(await packageProblems(archive, {})).toEqual([])
    const ids = startTags((await archive.text('word/document.xml'))!, 'wp:docPr').map(tag => readAttr(tag, 'id'))
    expect(new Set(ids).size).toBe(ids.length)
  })
