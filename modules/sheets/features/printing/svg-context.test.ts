/*
 * Prints one 2,000 by 1,000 JPEG in a browser page, first blank and then as noise, and reads back
 * from the markup which picture was really embedded.
 */
import { expect, test } from 'vitest'
import { inBrowserPage } from '../../../../test/fakes/browser-page'

test('photographs are printed as fine as paper shows them, and small pictures as they are', async () => {
  const printed = await inBrowserPage('test/fakes/svg-page.ts', page =>
    page.evaluate(async () => {
      const canvas = document.createElement('canvas')
      canvas.width = 2_000
      canvas.height = 1_000
      const pen = canvas.getContext('2d')!
      const noise = pen.createImageData(2_000, 1_000)
      // Noise hardly compresses, which makes the data URL long enough to count as large. Every
      // fourth byte is the alpha and stays at 255.
      noise.data.forEach((_, at) => (noise.data[at] = at % 4 === 3 ? 255 : (at * at) % 251))
      const load = async (src: string): Promise<HTMLImageElement> => {
        const image = new Image()
        image.src = src
        await image.decode()
        return image
      }
      const print = async (width: number): Promise<[isAsItWas: boolean, width: number, format: string]> => {
        const source = await load(canvas.toDataURL('image/jpeg', 1))
        const context = printedContext()
        context.drawImage(source, 0, 0, width, width / 2)
        const src = /href="([^"]*)"/.exec(context.markup())![1]!
        return [src === source.src, (await load(src)).naturalWidth, src.slice(5, 15)]
      }
      // The canvas is still blank here, so its URL is short and is kept at any printed size.
      const small = await print(96)
      pen.putImageData(noise, 0, 0)
      // At 96 px, 300 / 96 × 96 / 2,000 is 0.15, which leaves 300 dots. At 960 px it is 1.5, so
      // nothing is reduced.
      return [small, await print(96), await print(960)]
    }),
  )
  expect(printed).toEqual([
    [true, 2_000, 'image/jpeg'],
    [false, 300, 'image/jpeg'],
    [true, 2_000, 'image/jpeg'],
  ])
})
