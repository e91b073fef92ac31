// A thread that asks for far too much memory at once ends the whole program with it, so no font inside a presentation may lead it there.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { relationshipsXml } from '../../main/office-graphics/package'
import { fakeFont } from '../fakes/font'
import { SLIDE_NAMESPACES, pptxBytes, shapeXml } from '../fakes/pptx'
import { openSlidesDesk, type SlidesDesk } from '../fakes/slides-desk'

const FACES = 1_000
const NAMES = 3_000
const LONGEST_NAME = 32_000

let desk: SlidesDesk
beforeAll(async () => {
  desk = await openSlidesDesk()
})
afterAll(() => desk.dispose())

test('a presentation of 11 kB whose font has gigabytes of names is shown', async () => {
  const embedded = '<p:embeddedFont><p:font typeface="Endless"/><p:regular r:id="rId3"/></p:embeddedFont>'
  const presentation =
    `<p:presentation ${SLIDE_NAMESPACES}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>` +
    '<p:sldIdLst><p:sldId id="256" r:id="rId2"/></p:sldIdLst><p:sldSz cx="12192000" cy="6858000"/>' +
    `<p:notesSz cx="6858000" cy="9144000"/><p:embeddedFontLst>${embedded}</p:embeddedFontLst></p:presentation>`
  const place = '<a:xfrm><a:off x="0" y="0"/><a:ext cx="3000000" cy="1000000"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom>'
  const text = '<a:p><a:r><a:rPr><a:latin typeface="Endless"/></a:rPr><a:t>Offer</a:t></a:r></a:p>'
  const bytes = await pptxBytes({
    slides: [shapeXml({ text, spPr: place })],
    parts: {
      'ppt/presentation.xml': presentation,
      'ppt/_rels/presentation.xml.rels': relationshipsXml([
        { kind: 'slideMaster', target: 'slideMasters/slideMaster1.xml' },
        { kind: 'slide', target: 'slides/slide1.xml' },
        { kind: 'font', target: 'fonts/font1.fntdata' },
      ]),
      'ppt/fonts/font1.fntdata': endlessFont(),
    },
    types: { 'ppt/fonts/font1.fntdata': 'application/x-fontdata' },
  })
  const tab = await desk.openTab(desk.file('endless.pptx', bytes))
  expect(await tab.ask('openDeck')).not.toBe(null)
  expect(JSON.stringify(await tab.draw('s_1'))).toContain('Offer')
})

/** A collection whose faces are all the same one, whose names are parts of one long text. */
function endlessFont(): Buffer {
  const texts = 6 + 12 * NAMES
  const names = Buffer.concat([Buffer.alloc(texts), Buffer.alloc(2 * LONGEST_NAME, '\0a')])
  names.writeUInt16BE(NAMES, 2)
  names.writeUInt16BE(texts, 4)
  for (let name = 0; name < NAMES; name++) {
    const record = [3, 1, 0x409, 1, 2 * (LONGEST_NAME - name), 0]
    for (const [field, value] of record.entries()) names.writeUInt16BE(value, 6 + 12 * name + 2 * field)
  }
  const face = fakeFont({ tables: { name: names } })
  const start = 12 + 4 * FACES
  for (let record = 12; record < 12 + 16 * face.readUInt16BE(4); record += 16) {
    face.writeUInt32BE(face.readUInt32BE(record + 8) + start, record + 8)
  }
  const head = Buffer.alloc(start)
  head.write('ttcf')
  head.writeUInt32BE(FACES, 8)
  for (let at = 12; at < start; at += 4) head.writeUInt32BE(start, at)
  return Buffer.concat([head, face])
}
