// Real pictures in EMF, WMF and TIFF look as an office program of others prints them, seen from some steps away.

import { extname } from 'node:path'
import { createCanvas, loadImage, type Image } from '@napi-rs/canvas'
import { ZipArchive } from '../../main/files/zip'
import { drawMetafile, drawTiff, type Canvas } from '../../main/office-graphics/metafile'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { docxBytes } from '../../test/fakes/docx'
import { TOOLS } from '../../test/fakes/pictures'
import type { Office } from '../readers/office'
import { pdfPictures } from '../readers/pdf-pictures'

/** Both are shown in a square of this many pixels, and compared by the darkness of its cells. */
const SIDE = 480
const CELL = 20
/** Of full darkness, on average of all cells that either shows. */
const MOST_APART = 0.15

/** What the other program draws otherwise. */
const OTHERWISE: Record<string, string> = {
  'tiff-big-tiff.tif': 'nothing is shown',
  'tiff-float-32.tif': 'nothing is shown',
  'tiff-multipage.tiff': 'the first image is shown, not the largest',
  'tiff-rotated-by-tag.tif': 'the orientation is passed over',
  'everything-in-one.docx/word/media/image1.emf': 'black behind an icon',
  'everything-in-one.docx/word/media/image3.emf': 'black behind an icon',
  'everything-in-one.docx/word/media/image4.emf': 'black behind an icon',
}

interface Picture {
  name: string
  bytes: Uint8Array
}

export async function verify(office: Office): Promise<string[]> {
  const pictures = await realPictures()
  const { pdf } = await office.print(await documentOf(pictures), 'docx')
  const problems: string[] = []
  for (const [index, shown] of pdfPictures(pdf, 96, { area: { width: SIDE, height: SIDE } }).entries()) {
    const { name, bytes } = pictures[index]!
    const drawn = /\.tiff?$/.test(name) ? drawTiff(bytes, TOOLS) : await drawMetafile(bytes, TOOLS, { width: SIDE, height: SIDE, scale: 1 })
    const apart = drawn ? distance(cellsOf(drawn), cellsOf(await loadImage(shown))) : 1
    console.log(`  ${apart.toFixed(2)} ${[name, OTHERWISE[name]].filter(Boolean).join(': ')}`)
    if (apart > MOST_APART && !(name in OTHERWISE)) problems.push(`${name} looks otherwise: ${apart.toFixed(2)}`)
  }
  return problems
}

/** Those of the collection, and those inside its documents, once each. */
async function realPictures(): Promise<Picture[]> {
  const pictures = corpusFiles('pictures', /^[^/]*\.(?:emf|wmf|tiff?)$/).map(name => ({ name, bytes: readCorpusFile('pictures', name) }))
  for (const kind of ['docx', 'xlsx', 'pptx']) {
    for (const file of corpusFiles(kind, new RegExp(`^[^/]*\\.${kind}$`))) {
      const bytes = readCorpusFile(kind, file)
      // Encrypted documents are no archives.
      if (bytes[0] !== 0x50) continue
      const zip = ZipArchive.open(bytes)
      for (const { path } of zip.entries().filter(entry => /\.(?:em[fz]|wm[fz]|tiff?)$/.test(entry.path))) {
        const picture = new Uint8Array((await zip.bytes(path))!)
        if (!pictures.some(known => Buffer.compare(known.bytes, picture) === 0)) pictures.push({ name: `${file}/${path}`, bytes: picture })
      }
    }
  }
  return pictures
}

/** Each on a page of its own, in the upper left corner. */
function documentOf(pictures: readonly Picture[]): Promise<Uint8Array> {
  const [twips, emu] = [SIDE * 15, SIDE * 9525]
  const paragraphs = pictures.map(
    (_, index) =>
      `<w:p><w:pPr><w:pageBreakBefore/><w:spacing w:before="0" w:after="0"/></w:pPr><w:r><w:drawing><wp:inline distT="0" distB="0" distL="0" distR="0"><wp:extent cx="${emu}" cy="${emu}"/><wp:docPr id="${index + 1}" name="${index}"/><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/picture"><pic:pic><pic:nvPicPr><pic:cNvPr id="0" name=""/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill><a:blip r:embed="rId${index}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="${emu}" cy="${emu}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>`,
  )
  const page = `<w:sectPr><w:pgSz w:w="${twips + 600}" w:h="${twips + 600}"/><w:pgMar w:top="0" w:right="0" w:bottom="0" w:left="0" w:header="0" w:footer="0" w:gutter="0"/></w:sectPr>`
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/image'
  const media = pictures.map(({ name, bytes }, index) => [`media/${index}${extname(name)}`, bytes] as const)
  const relationships = media.map(([target], index) => `<Relationship Id="rId${index}" Type="${type}" Target="${target}"/>`)
  return docxBytes(paragraphs.join('') + page, {
    ...Object.fromEntries(media.map(([target, bytes]) => [`word/${target}`, bytes])),
    'word/_rels/document.xml.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${relationships.join('')}</Relationships>`,
    '_rels/.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="emf" ContentType="image/x-emf"/><Default Extension="wmf" ContentType="image/x-wmf"/><Default Extension="tif" ContentType="image/tiff"/><Default Extension="tiff" ContentType="image/tiff"/><Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
  })
}

/** How dark each cell is on white paper, from 0 to 1. */
function cellsOf(picture: Canvas | Image): number[] {
  const count = SIDE / CELL
  const context = createCanvas(SIDE, SIDE).getContext('2d')
  context.fillStyle = '#ffffff'
  context.fillRect(0, 0, SIDE, SIDE)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture as Image, 0, 0, SIDE, SIDE)
  const { data } = context.getImageData(0, 0, SIDE, SIDE)
  const cells = Array.from({ length: count * count }, () => 0)
  for (let at = 0; at < data.length; at += 4) {
    const [x, y] = [(at / 4) % SIDE, Math.floor(at / 4 / SIDE)]
    cells[Math.floor(y / CELL) * count + Math.floor(x / CELL)]! += (765 - data[at]! - data[at + 1]! - data[at + 2]!) / 765 / CELL ** 2
  }
  return cells
}

function distance(a: readonly number[], b: readonly number[]): number {
  const shown = a.flatMap((cell, index) => (Math.max(cell, b[index]!) > 0.02 ? [Math.abs(cell - b[index]!)] : []))
  return shown.reduce((sum, cell) => sum + cell, 0) / Math.max(1, shown.length)
}
