// @vitest-environment happy-dom
// Browsers take four bytes for each pixel, of several pictures at a time, and a kilobyte for each element of a drawing: a small document
// could take all memory.

import { createCanvas } from '@napi-rs/canvas'
import { expect, test, vi } from 'vitest'
import { toBase64 } from '../../main/office-graphics/base64'
import { drawMetafile } from '../../main/office-graphics/metafile'
import { PackageArchive } from '../../main/pptx/model'
import { dataUrl, readMedia } from '../../main/slides/deck/media'
import { imageAddress } from '../../modules/markdown/preview/image-address'
import { drawnPicture, pictureElement } from '../../modules/editor'
import { TOOLS, emfBytes, endlessPng, float32, int32, plusComment } from '../fakes/pictures'
import { pptxBytes } from '../fakes/pptx'

const svg = (content: string, before = ''): string => `${before}<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`
const url = (type: string, bytes: Uint8Array): string => `data:${type};base64,${toBase64(bytes)}`

/** Ten times ten times ten … copies. */
const copies = (show: (id: string) => string): string =>
  Array.from({ length: 8 }, (_, at) => `<g id="a${at + 1}">${show(`a${at}`).repeat(10)}</g>`).join('')
const USES = copies(id => `<use href="#${id}"/>`)

/** A line shows its mark at each of its points. */
const MARKS = Array.from(
  { length: 8 },
  (_, at) => `<marker id="a${at + 1}"><path d="${'L1 1'.repeat(10)}" style="marker-mid: url('#a${at}')"/></marker>`,
).join('')

const RULED_MARKS = Array.from(
  { length: 8 },
  (_, at) =>
    `<style>@media all { .a${at} { marker: url(#a${at}) } }</style><marker id="a${at + 1}"><path class="b a${at}" d="${'L1 1'.repeat(10)}"/></marker>`,
).join('')

const ENDLESS: Record<string, [type: string, bytes: Uint8Array]> = {
  'of many pixels': ['image/png', endlessPng()],
  ...Object.fromEntries(
    Object.entries({
      'of copies': svg(USES),
      'of copies with other names': svg(copies(id => `<use xlink:href=" &#35;${id} "/>`)),
      'of marks on lines': svg(MARKS),
      'of marks that rules give to lines': svg(RULED_MARKS),
      'of marks in letters with numbers': svg(MARKS.replaceAll('url(', '&#117;rl(')),
      'of marks in letters of style sheets': svg(MARKS.replaceAll('url(', '\\75rl(')),
      'of a drawing in it': svg(`<image href="${url('image/svg+xml', Buffer.from(svg(USES)))}"/>`),
      'of copies by other names': svg(
        copies(id => `<use href="&to;${id}"/>`),
        '<!DOCTYPE svg [<!ENTITY to "#">]>',
      ),
      'of copies by a name with two meanings': svg(
        copies(id => `<use href="&to;${id}"/>`),
        '<!DOCTYPE svg [<!ENTITY to "#"><!-- <!ENTITY to "https:"> -->]>',
      ),
      'of hidden elements': svg('&a;', '<!DOCTYPE svg [<!ENTITY a "<use href=\'#a\'/>">]>'),
    }).map(([name, text]) => [name, ['image/svg+xml', Buffer.from(text)]]),
  ),
  'in other letters': ['image/svg+xml', Buffer.from(`\ufeff${svg(USES)}`, 'utf16le')],
}

test.each(Object.entries(ENDLESS))('no page shows a picture that would take gigabytes: %s', async (_, [type, bytes]) => {
  const address = url(type, bytes)
  const frame = document.createElement('div')
  expect(pictureElement({ url: address, frame: () => frame })).toBe(frame)
  expect(drawnPicture(address)).toEqual({ url: null })
  expect(imageAddress('/notes.md', address)).toBe(undefined)
  const part = `ppt/media/endless.${type === 'image/png' ? 'png' : 'svg'}`
  const archive = await PackageArchive.open(await pptxBytes({ slides: [''], parts: { [part]: bytes } }))
  for (const read of [dataUrl, readMedia]) expect(read(archive, part, 'ppt/slides/slide1.xml')).toBe(undefined)
})

test('nor one inside a drawing of another kind', async () => {
  const picture = vi.fn((bytes: Uint8Array) => TOOLS.picture(bytes))
  const seen = async (image: Uint8Array): Promise<number> => {
    const shown = Buffer.concat([int32(0, 2), float32(0, 0, 8, 8, 0, 0, 100, 100)])
    const records = [
      [0x4001, 1, int32(0, 0, 254, 254)],
      [0x4008, 0x500, Buffer.concat([int32(0, 1, 8, 8, 0, 0, 1), image])],
      [0x401a, 0, shown],
    ] as const
    await drawMetafile(emfBytes([plusComment(...records)]), { ...TOOLS, picture })
    return picture.mock.calls.length
  }
  expect(await seen(endlessPng())).toBe(0)
  expect(await seen(createCanvas(8, 8).toBuffer('image/png'))).toBe(1)
})

test('drawings with copies and colours of their own are shown, also those that name themselves or their place', () => {
  const names = '<!DOCTYPE svg [<!ENTITY ns_svg "http://www.w3.org/2000/svg"> <!ENTITY st0 "fill:url(#b);stroke:#999999;">]>'
  const content = `<path style="&st0;"/><g id="a"><use href="#a"/><rect fill="url(#b)" export-filename="C:\\Cases\\20261231\\logo.png"/></g><linearGradient id="b"/>${'<use href="#a"/>'.repeat(1_000)}`
  const address = `data:image/svg+xml,${encodeURIComponent(svg(content, names))}`
  expect(drawnPicture(address)).toEqual({ url: address })
})
