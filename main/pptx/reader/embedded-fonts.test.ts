/*
 * Builds a presentation in memory, plants four font faces in its package and checks which of them
 * the reader hands back. Each face takes another way through the unwrapping: one plain, one
 * scrambled, one flagged as compressed and one with a wrong total size, so only the first two may
 * come out.
 */
import { expect, test } from 'vitest'
import { pptxBytes } from '../../../test/fakes/pptx'
import { relationshipsXml } from '../../office-graphics/package'
import { listEmbeddedFonts, openPptx } from '.'

const FONT = new Uint8Array([0, 1, 0, 0, 9])

/** The font data last, in the rest of the record. */
function eot(flags: number, { size = 105, data = FONT } = {}): Uint8Array {
  // The data fills the last 5 of the 105 bytes, since the reader counts it from the end. The
  // default size is therefore true, and any other stands for damage.
  const bytes = new Uint8Array(105)
  const header = new DataView(bytes.buffer)
  header.setUint32(0, size, true)
  header.setUint32(4, data.length, true)
  header.setUint32(12, flags, true)
  bytes.set(data, 100)
  return bytes
}

test('fonts are taken out of their wrapping, and damaged ones are left out', async () => {
  // The 11 zeros bring the plain font to 16 bytes, the least that the reader accepts.
  const faces: [name: string, bytes: Uint8Array][] = [
    ['regular', new Uint8Array([...FONT, ...new Uint8Array(11)])],
    ['bold', eot(0x10000000, { data: FONT.map(byte => byte ^ 0x50) })],
    ['italic', eot(4)],
    ['boldItalic', eot(0, { size: 104 })],
  ]
  const font = `<p:embeddedFont><p:font typeface="A"/>${faces.map(([name], index) => `<p:${name} r:id="rId${index}"/>`).join('')}</p:embeddedFont>`
  const opened = await openPptx(await pptxBytes({ slides: [''] }))
  expect(listEmbeddedFonts(opened.archive)).toEqual([])
  const xml = opened.archive.readText('ppt/presentation.xml')!
  opened.archive.writeText('ppt/presentation.xml', xml.replace('<p:sldSz', `<p:embeddedFontLst>${font}</p:embeddedFontLst><p:sldSz`))
  const rels = relationshipsXml(faces.map(([name], index) => ({ id: `rId${index}`, kind: 'font', target: `fonts/${name}.fntdata` })))
  opened.archive.writeText('ppt/_rels/presentation.xml.rels', rels)
  for (const [name, bytes] of faces) opened.archive.entries.set(`ppt/fonts/${name}.fntdata`, bytes)
  expect(listEmbeddedFonts(opened.archive)).toEqual([
    { typeface: 'A', style: 'regular', sfnt: faces[0]![1] },
    { typeface: 'A', style: 'bold', sfnt: FONT },
  ])
})
