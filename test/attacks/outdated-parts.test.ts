// File managers show a picture of the first page, which many office files hold. After a change it would tell everybody what stood there,
// as a signature would tell that somebody has signed the new text.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { parseDocx } from '../../main/docx'
import { saveDocx } from '../../main/docx/write'
import { ZipArchive } from '../../main/files/zip'
import { addRelationships } from '../../main/office-graphics/package'
import { openPptx, savePptx } from '../../main/pptx'
import { writeWorkbook } from '../../main/hosts/sheets/saving/write-workbook'
import { docxBytes } from '../fakes/docx'
import { pptxBytes } from '../fakes/pptx'
import { testFolder } from '../fakes/test-folder'
import { buildXlsx, relationshipsXml } from '../fakes/xlsx'

const folder = testFolder()
const PREVIEW = 'docProps/thumbnail.jpeg'
const KIND = 'http://schemas.openxmlformats.org/package/2006/relationships/metadata/thumbnail'
const ORIGIN = '_xmlsignatures/origin.sigs'
const SIGNATURE = '_xmlsignatures/sig1.xml'
const SIGNED = 'http://schemas.openxmlformats.org/package/2006/relationships/digital-signature'

async function signedWithPreview(bytes: Uint8Array): Promise<Uint8Array> {
  const zip = ZipArchive.open(bytes)
  zip.set(PREVIEW, 'the old first page')
  zip.set(ORIGIN, '')
  zip.set('_xmlsignatures/_rels/origin.sigs.rels', relationshipsXml(['rId1', `${SIGNED}/signature`, 'sig1.xml']))
  zip.set(SIGNATURE, '<Signature/>')
  const related = [
    { id: 'preview', kind: KIND, target: PREVIEW },
    { id: 'signed', kind: `${SIGNED}/origin`, target: ORIGIN },
  ]
  zip.set('_rels/.rels', addRelationships((await zip.text('_rels/.rels'))!, related))
  return zip.write()
}

test.each<[string, () => Promise<Uint8Array>, (opened: Uint8Array) => Promise<Uint8Array>]>([
  [
    'document',
    () => docxBytes('<w:p/>', { '_rels/.rels': relationshipsXml(['rId1', 'officeDocument', 'word/document.xml']) }),
    async opened => saveDocx(await parseDocx(opened), []),
  ],
  [
    'presentation',
    () => pptxBytes({ slides: [''] }),
    async opened => {
      const deck = await openPptx(opened)
      deck.deck.slides[0]!.structureDirty = true
      return savePptx(deck)
    },
  ],
  [
    'workbook',
    () => buildXlsx({ sheets: { A: '' } }),
    async opened => {
      const [sourcePath, targetPath] = [join(folder, 'old.xlsx'), join(folder, 'new.xlsx')]
      writeFileSync(sourcePath, opened)
      const { touchedEntries } = await writeWorkbook({ sourcePath, targetPath, changes: [], isForUser: true })
      expect(touchedEntries).toContain(PREVIEW)
      return readFileSync(targetPath)
    },
  ],
])('a changed %s holds no picture of what it was, and no signature', async (_, make, change) => {
  const zip = ZipArchive.open(await change(await signedWithPreview(await make())))
  expect(zip.entries().filter(({ path }) => path === PREVIEW || path.startsWith('_xmlsignatures'))).toEqual([])
  expect(await zip.text('_rels/.rels')).not.toMatch(/thumbnail|signature/)
})
