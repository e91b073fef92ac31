// Pictures that no browser reads, in the real program: in the window, and in the exported PDF.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { inflateSync } from 'node:zlib'
import { createCanvas } from '@napi-rs/canvas'
import { PDFDocument, PDFName, PDFRawStream } from '@pdfme/pdf-lib'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { forReading } from '../../common'
import { ZipArchive } from '../../main/files/zip'
import { pictureSize } from '../../main/office-graphics/pictures'
import { docxBytes } from '../fakes/docx'
import { emfBytes, tiffBytes, wmfBytes } from '../fakes/pictures'
import { pptxBytes } from '../fakes/pptx'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'
import { buildXlsx, relationshipsXml } from '../fakes/xlsx'

const folder = testFolder()
const document = join(folder, 'letter.docx')
const moved = join(folder, 'moved.docx')
let program: StartedProgram

const picture = (id: string): string =>
  `<w:p><w:r><w:drawing><wp:inline><wp:extent cx="952500" cy="476250"/><a:graphic><a:graphicData uri="picture"><pic:pic><pic:blipFill><a:blip r:embed="${id}"/></pic:blipFill><pic:spPr><a:xfrm><a:ext cx="952500" cy="476250"/></a:xfrm></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>`

/** Red, green and blue areas, and one file that is cut off. */
const MEDIA = {
  'logo.emf': emfBytes([
    [37, 0x80000008],
    [39, 1, 0, 0x0000ff, 0],
    [37, 1],
    [43, 0, 0, 100, 100],
  ]),
  'drawing.wmf': wmfBytes([
    [0x2fa, 5, 0, 0, 0, 0],
    [0x12d, 0],
    [0x2fc, 0, -256, 0, 0],
    [0x12d, 1],
    [0x41b, 100, 100, 0, 0],
  ]),
  'scan.tiff': tiffBytes({ width: 1, height: 1, data: Buffer.from('0000ff', 'hex') }),
  'broken.emf': emfBytes([]).subarray(0, 40),
}

beforeAll(async () => {
  const names = Object.keys(MEDIA)
  const relationships = names.map(
    (name, index) =>
      `<Relationship Id="rId${index}" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/image" Target="media/${name}"/>`,
  )
  const parts = Object.fromEntries(Object.entries(MEDIA).map(([name, bytes]) => [`word/media/${name}`, bytes]))
  const body = names.map((_, index) => picture(`rId${index}`)).join('')
  const rels = `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${relationships.join('')}</Relationships>`
  writeFileSync(document, await docxBytes(body, { ...parts, 'word/_rels/document.xml.rels': rels }))
  // The program may write only what was there before its start.
  writeFileSync(join(folder, 'photograph.pptx'), await pptxBytes({ slides: [''] }))
  writeFileSync(join(folder, 'photograph.docx'), await docxBytes('<w:p/>'))
  writeFileSync(join(folder, 'photograph.xlsx'), await buildXlsx({ sheets: { A: '' } }))
  const withText = (wrap: string): string => onPage(wrap).replace('</w:p>', AGREED.slice('<w:p>'.length))
  writeFileSync(moved, await withScan(withText('<wp:wrapNone/>') + withText('<wp:wrapSquare wrapText="bothSides"/>') + AGREED.repeat(30)))
  program = await startProgram({ userData: folder })
})

afterAll(() => program?.stop())

const AGREED = '<w:p><w:r><w:t>Read and agreed</w:t></w:r></w:p>'

/** A scan at a place of its page. */
function onPage(wrap: string): string {
  const place = (axis: string, emu: number): string =>
    `<wp:position${axis} relativeFrom="page"><wp:posOffset>${emu}</wp:posOffset></wp:position${axis}>`
  return picture('rId0')
    .replace('<wp:inline>', `<wp:anchor>${place('H', 952_500)}${place('V', 1_905_000)}${wrap}`)
    .replace('</wp:inline>', '</wp:anchor>')
}

function withScan(body: string): Promise<Uint8Array> {
  const rels = `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId0" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/image" Target="media/a.tiff"/></Relationships>`
  return docxBytes(body, { 'word/media/a.tiff': MEDIA['scan.tiff'], 'word/_rels/document.xml.rels': rels })
}

/** From the corner of the page. */
function places(page: Frame): Promise<number[][]> {
  return page.locator('.text img[src]').evaluateAll(images => {
    const paper = globalThis.document.querySelector('.page')!.getBoundingClientRect()
    return images.map(image => {
      const { left, top } = image.getBoundingClientRect()
      return [Math.round(left - paper.left), Math.round(top - paper.top)]
    })
  })
}

test('a logo, a drawing and a scan are shown and printed; a damaged picture is a frame', async () => {
  const page = await program.open(document)
  const colours = (): Promise<string[]> =>
    page.locator('.text img').evaluateAll(images =>
      images.map(image => {
        const context = new OffscreenCanvas(1, 1).getContext('2d')!
        context.drawImage(image as HTMLImageElement, 0, 0, 1, 1)
        return context.getImageData(0, 0, 1, 1).data.slice(0, 3).join(' ')
      }),
    )
  await expect.poll(colours).toEqual(['255 0 0', '0 255 0', '0 0 255'])
  const frame = page.locator('.text .placeholder')
  expect(await frame.evaluate(element => [element.clientWidth, element.clientHeight])).toEqual([98, 48])

  await program.choose('File', 'Export as PDF…')
  await program.enterPath(join(folder, 'letter.pdf'))
  await program.page('pdf')
  expect(await picturesIn(join(folder, 'letter.pdf'))).toEqual(['400 × 200: ff0000', '400 × 200: 00ff00', '1 × 1: 0000ff'])
})

test('a picture over the text stands where its page wants it, however far down its paragraph is', async () => {
  const path = join(folder, 'signed.docx')
  const alone = onPage('<wp:wrapNone/>')
  const withText = alone.replace('</w:p>', '<w:r><w:t>Signature</w:t></w:r></w:p>')
  writeFileSync(path, await withScan(AGREED.repeat(20) + alone + AGREED.repeat(3) + withText))
  const page = await program.open(path)
  await expect
    .poll(() => places(page))
    .toEqual([
      [100, 200],
      [100, 200],
    ])
})

test('a picture that is dragged stands where it is dropped, and there once more when the saved letter is opened again', async () => {
  const page = await program.open(moved)
  await expect
    .poll(() => places(page))
    .toEqual([
      [100, 200],
      [100, 200],
    ])
  const { mouse } = program.window
  for (let count = 0; count < 2; count++) {
    // The other one has gone further down.
    const picture = page.locator('.text img[src]').first()
    await picture.click()
    const { x, y } = (await picture.boundingBox())!
    await mouse.move(x + 30, y + 10)
    await mouse.down()
    await mouse.move(x + 80, y + 130, { steps: 5 })
    await mouse.up()
  }
  // Text flows around the second, which keeps its side.
  const there = [
    [150, 320],
    [100, 320],
  ]
  const sorted = async (one: Frame): Promise<number[][]> => (await places(one)).toSorted(([a = 0], [b = 0]) => b - a)
  await expect.poll(() => sorted(page)).toEqual(there)
  await program.save()
  await program.closeTab()
  const again = await program.open(moved)
  await expect.poll(() => sorted(again)).toEqual(there)
})

test('of photographs below each other the one that is pressed is selected, and stays so', async () => {
  const path = join(folder, 'photographs.docx')
  writeFileSync(path, await withScan(AGREED + picture('rId0').repeat(3) + AGREED))
  const page = await program.open(path)
  // The browser takes some selections back, and only a little later.
  for (let count = 0; count < 8; count++) {
    await page.locator('.text p').last().click()
    await page.locator('.text img[src]').nth(1).click()
    await page.evaluate(() => new Promise(done => void setTimeout(done, 100)))
    expect(await page.locator('.ProseMirror-selectednode').count()).toBe(1)
  }
  await program.press('Delete')
  await expect.poll(() => page.locator('.text img[src]').count()).toBe(2)
  expect(await page.locator('.text p').allInnerTexts()).toEqual(['Read and agreed', 'Read and agreed'])
})

test('a drawing on a sheet is shown', async () => {
  const path = join(folder, 'sheet.xlsx')
  const marker = (name: string, place: number): string =>
    `<xdr:${name}><xdr:col>${place}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${place}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`
  const drawing = `<xdr:wsDr><xdr:twoCellAnchor>${marker('from', 0)}${marker('to', 9)}<xdr:pic><xdr:nvPicPr><xdr:cNvPr id="2" name="Logo"/><xdr:cNvPicPr/></xdr:nvPicPr><xdr:blipFill><a:blip r:embed="rId1"/></xdr:blipFill><xdr:spPr/></xdr:pic><xdr:clientData/></xdr:twoCellAnchor></xdr:wsDr>`
  const parts = {
    'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'drawing', '../drawings/drawing1.xml']),
    'xl/drawings/drawing1.xml': drawing,
    'xl/drawings/_rels/drawing1.xml.rels': relationshipsXml(['rId1', 'image', '../media/logo.emf']),
  }
  const zip = ZipArchive.open(await buildXlsx({ sheets: { A: '<sheetData/><drawing r:id="rId1"/>' }, parts }))
  zip.set('xl/media/logo.emf', MEDIA['logo.emf'])
  writeFileSync(path, await zip.write())
  const page = await program.open(path)
  const colour = (): Promise<string> =>
    page
      .locator('.grid canvas')
      .first()
      .evaluate(canvas => {
        const { data } = (canvas as HTMLCanvasElement).getContext('2d')!.getImageData(200, 100, 1, 1)
        return data.slice(0, 3).join(' ')
      })
  await expect.poll(colour).toBe('255 0 0')
})

test('a picture that is dropped on a sheet stands there, and goes by one undo', async () => {
  const path = join(folder, 'empty.xlsx')
  writeFileSync(path, await buildXlsx({ sheets: { A: '' } }))
  const page = await program.open(path)
  const grid = page.locator('.grid')
  const name = page.locator('.name-box input')
  await expect.poll(() => name.inputValue()).toBe('A1')
  await grid.evaluate(async element => {
    const { left, top } = element.getBoundingClientRect()
    const dataTransfer = new DataTransfer()
    const logo = new OffscreenCanvas(40, 20)
    logo.getContext('2d')
    dataTransfer.items.add(new File([await logo.convertToBlob()], 'logo.png', { type: 'image/png' }))
    const where = { clientX: left + 400, clientY: top + 300 }
    element.dispatchEvent(new DragEvent('drop', { ...where, dataTransfer, bubbles: true, cancelable: true }))
  })
  await expect.poll(() => name.inputValue()).toBe('Picture 1')
  await program.press('Control+z')
  await expect.poll(() => name.inputValue()).toMatch(/^[D-G]1\d$/)
})

test('a photograph of a phone that was held upright stands so in the file', async () => {
  const exif = Buffer.from('457869660000' + '4d4d002a00000008' + '0001' + '0112000300000001' + '00060000' + '00000000', 'hex')
  const jpeg = createCanvas(300, 200).toBuffer('image/jpeg')
  const head = Buffer.from([0xff, 0xd8, 0xff, 0xe1, 0, exif.length + 2])
  const photograph = Buffer.concat([head, exif, jpeg.subarray(2)])
  writeFileSync(join(folder, 'phone.jpg'), photograph)
  const dropOn = (target: string) => (page: Frame) =>
    page
      .locator(target)
      .first()
      .evaluate(async (element, data) => {
        const { left, top, width } = element.getBoundingClientRect()
        const dataTransfer = new DataTransfer()
        const file = Uint8Array.from(atob(data), letter => letter.charCodeAt(0))
        dataTransfer.items.add(new File([file], 'phone.jpg', { type: 'image/jpeg' }))
        const where = { clientX: left + width / 2, clientY: top + 120 }
        element.dispatchEvent(new DragEvent('drop', { ...where, dataTransfer, bubbles: true, cancelable: true }))
      }, photograph.toString('base64'))
  const chooseFile = async (page: Frame): Promise<void> => {
    await page.getByRole('button', { name: 'Insert', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Picture…' }).click()
    await program.enterPath(join(folder, 'phone.jpg'))
  }
  for (const [name, insert] of [
    ['photograph.pptx', dropOn('.slide-canvas')],
    ['photograph.docx', dropOn('.text')],
    ['photograph.xlsx', chooseFile],
  ] as const) {
    const path = join(folder, name)
    const page = await program.open(path)
    await insert(page)
    const sizes = async (): Promise<unknown[]> => {
      const zip = ZipArchive.open(readFileSync(path))
      const photographs = zip.entries().filter(entry => /\/media\/.*\.jpe?g$/.test(entry.path))
      return Promise.all(photographs.map(async entry => pictureSize(forReading((await zip.bytes(entry.path))!))))
    }
    await page.getByRole('status').getByText('Unsaved changes', { exact: true }).waitFor()
    await program.save()
    expect(await sizes(), name).toEqual([{ width: 200, height: 300 }])
  }
})

async function picturesIn(path: string): Promise<string[]> {
  const pdf = await PDFDocument.load(readFileSync(path))
  return pdf.context.enumerateIndirectObjects().flatMap(([, object]) => {
    if (!(object instanceof PDFRawStream) || object.dict.get(PDFName.of('Subtype')) !== PDFName.of('Image')) return []
    const [width, height] = ['Width', 'Height'].map(side => String(object.dict.get(PDFName.of(side))))
    return [`${width} × ${height}: ${inflateSync(object.contents).subarray(0, 3).toString('hex')}`]
  })
}
