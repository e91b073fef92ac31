/*
 * Packs small sets of parts into real archives and reads them back as is done before a saved file
 * replaces the user's. Without an earlier package every part is checked in full. With one, parts
 * stored as before are skipped, changes outside the touched parts are refused, and a fault that
 * was there already is tolerated. Refusals are told apart by the code of the error.
 */
import { expect, test } from 'vitest'
import { ZipArchive } from '../../files/zip'
import { readBackPackage } from '.'

async function packed(parts: Record<string, string>): Promise<Uint8Array> {
  const archive = new ZipArchive()
  for (const [path, text] of Object.entries(parts)) archive.set(path, text)
  return archive.write()
}

const SOUND = { 'a.xml': '<a/>', 'b.xml': '<b/>' }

test('what other programs would refuse does not take the place of a file', async () => {
  // Each text breaks a rule of well-formed XML. Those with `c` elements repeat such faults inside
  // cells, so a quicker way through cells must not miss them.
  for (const xml of [
    '<a><b></a></b>',
    '<a>',
    '<a x="1" x="2"/>',
    '<a x="1"y="2"/>',
    '<a x="<"/>',
    '<a>\x01</a>',
    '<a>R&D</a>',
    '<p:a/>',
    '<a><b xmlns:p="p"/><p:c/></a>',
    '<a/><b/>',
    'text<a/>',
    '<a><!-- </a>',
    '<a><c r="A1" s="1"><v>1</v></c><c r="A2" r="A2"/></a>',
    '<a><c r="A1"><v>\x01</v></c></a>',
    '<a><c r="A1" t="inlineStr"><is><t>R&D</t></is></c></a>',
    '<a><c r="A1"><f>1</f><v>1</v></is></c></a>',
    '',
  ]) {
    // The text is passed as the message, so a failure names the case that caused it.
    await expect(
      packed({ ...SOUND, 'a.xml': xml }).then(bytes => readBackPackage(bytes)),
      xml,
    ).rejects.toMatchObject({ code: 'unreadable' })
  }
  // These look like faults but are allowed, such as a bare ampersand in a comment or a CDATA
  // section, or a closing bracket in text.
  for (const xml of [
    '\ufeff<?xml version="1.0"?>\n<!-- R&D --><p:a xmlns:p="p" p:x=\'"&amp;\' >&#xA0;<![CDATA[ <&\x20]]><b xml:space="preserve" /></p:a >\n',
    '<!DOCTYPE a [<!ENTITY b "c">]><a>&b;</a>',
    '<a><b xmlns:p="p"><p:c p:d=""/></b>></a>',
    '<a><c r="A1" s="1" t="s"><v>1</v></c><c r="B1"/><c r="C1"><f>1</f></c></a>',
    '<a><c r="A1" t="inlineStr"><is><t xml:space="preserve"> </t></is></c><c r="B1"><f>1</f><v>1</v></c><c r="C1" r:d="" xmlns:r="r"/></a>',
  ]) {
    await expect(readBackPackage(await packed({ 'a.xml': xml })), xml).resolves.toBeInstanceOf(ZipArchive)
  }
})

test('bytes that were written into a package by mistake are noticed, wherever they lie', async () => {
  const before = await packed(SOUND)
  const old = { bytes: before, touched: ['a.xml'] }
  // Only a.xml may change. In the second case b.xml differs and in the third it is lost, and both
  // count as incomplete. Leaving a touched part as it was is no fault.
  for (const [parts, code] of [
    [{ 'a.xml': '<a>1</a>', 'b.xml': '<b/>' }, undefined],
    [{ 'a.xml': '<a/>', 'b.xml': '<b>1</b>' }, 'incomplete'],
    [{ 'a.xml': '<a>1</a>' }, 'incomplete'],
  ] as const) {
    // An error becomes the result here. An archive has no code, which is what `undefined` stands
    // for in the first case.
    const result = await readBackPackage(await packed(parts), old).catch((error: unknown) => error)
    expect((result as { code?: string }).code, JSON.stringify(parts)).toBe(code)
  }
  // A copy, so that the earlier package stays intact for the comparison.
  const spoilt = Uint8Array.from(before)
  const content = Buffer.from(spoilt.buffer).indexOf('<a/>')
  // Turns the letter a into B, which leaves the markup well-formed and the recorded size and
  // checksum as they were. Only comparing the packed bytes shows that this part has to be read
  // again.
  spoilt[content + 1] = 66
  await expect(readBackPackage(spoilt, { bytes: before })).rejects.toMatchObject({ code: 'unreadable' })
})

test('a part that was malformed before may stay so', async () => {
  const bytes = await packed({ 'a.xml': '<a x="1" x="2">old</a>' })
  // The same doubled attribute is refused above, where no earlier package is given. Here the old
  // text has it too, so the save did not bring it in.
  await expect(readBackPackage(await packed({ 'a.xml': '<a x="1" x="2">new</a>' }), { bytes })).resolves.toBeDefined()
})
