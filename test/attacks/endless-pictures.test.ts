// @vitest-environment happy-dom
// Browsers take four bytes for each pixel, of several pictures at a time: a small document with a dozen of these would take all memory.

import { expect, test } from 'vitest'
import { toBase64 } from '../../main/office-graphics/base64'
import { PackageArchive } from '../../main/pptx/model'
import { dataUrl, readMedia } from '../../main/slides/deck/media'
import { imageAddress } from '../../modules/markdown/preview/image-address'
import { drawnPicture, pictureElement } from '../../modules/shared'
import { endlessPng } from '../fakes/pictures'
import { pptxBytes } from '../fakes/pptx'

test('no page shows a picture that would take gigabytes', async () => {
  const url = `data:image/png;base64,${toBase64(endlessPng())}`
  const frame = document.createElement('div')
  expect(pictureElement({ url, frame: () => frame })).toBe(frame)
  expect(drawnPicture(url)).toEqual({ url: null })
  expect(imageAddress('/notes.md', url)).toBe(undefined)
  const part = 'ppt/media/endless.png'
  const archive = await PackageArchive.open(await pptxBytes({ slides: [''], parts: { [part]: endlessPng() } }))
  for (const read of [dataUrl, readMedia]) expect(read(archive, part, 'ppt/slides/slide1.xml')).toBe(undefined)
})
